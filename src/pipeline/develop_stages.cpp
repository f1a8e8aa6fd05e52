// One develop: decodes the source where there is none, calls the operation for the kind of work and finishes what it
// made: upright, in the size and depth that were asked for, with a record of the request.
#include <cstring>

#include "camera/request_names.h"
#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "pipeline/lens_centre_marker.h"
#include "pipeline/work_kinds.h"
#include "proc/colour/hdr_levels.h"
#include "proc/colour/image_conversions.h"
#include "proc/detail/output_sharpness.h"
#include "run/geometry/output_geometry.h"
#include "run/request_settings.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

void Append(ZelRef<CZelImageArray>& images, ZelRef<CZelImage> image) {
  if (!images) images = MakeZel<CZelImageArray>();
  images->Append(std::move(image));
}

enum class Finish { None, Geometry, Resize, All };
Finish FinishOf(uint32_t sequence, uint32_t level) {
  if (!WorkKindOf(sequence).finished.Has(level)) return Finish::None;
  if (sequence != kZelProcessSequenceType_PartAdjustment) return Finish::All;
  return level == kZelProcessLV_2nd ? Finish::Geometry : Finish::Resize;  // its levels share the finish
}

// The first level of staged work, which the later ones go on from: it keeps the scale at which it was developed.
bool IsFirstStage(uint32_t sequence, uint32_t level) {
  return level == kZelProcessLV_1st && FinishOf(sequence, level) == Finish::None;
}

// The picture that is retouched may have been made an ordinary one already.
bool GoesOnFromOrdinary(const CZelImage* input, uint32_t sequence, uint32_t level) {
  return input && input->hdrMode == 0 && IsRetouching(sequence) && level != kZelProcessLV_1st;
}

}  // namespace

ZelError CZelDevelopServer::DecodeSource(Image& output) {
  if (const ZelError error = Decode(output); error != kZelError_None) return error;
  if (output && IsEmbedded(run().values.imageSource)) return ZelRunEmbeddedImageColorChain(server_, *output, output);
  return kZelError_None;
}

ZelError CZelDevelopServer::DecodeWholeSource(Image& output) {
  const ZelError error = Guarded([&] { return Decode(output); });
  // A decoder that was stopped may answer whatever it makes of its unfinished work.
  if (const ZelError stopped = run().reports.stopCode(); stopped != kZelError_None) return stopped;
  if (run().values.sourceHalvings != 0 && (error == kZelError_NotAnImage || error == kZelError_NotSupported)) {
    StageRun whole(run());  // progressive files decode as a whole only
    whole.values.sourceHalvings = 0;
    return DecodeWholeSource(output);
  }
  if (error != kZelError_None) return error;
  if (!output) return kZelError_OutOfMemory;
  if (output->IsView()) output = output->Duplicate();
  DescribeOutput(kZelProcessSequenceType_Decode, kZelProcessLV_All, 1.0, *output);
  return kZelError_None;
}

ZelError CZelDevelopServer::DevelopBySequenceType(uint32_t sequence, const Work& work, Image& output,
                                                  uint32_t gpuMode) {
  if (run().values.imageSource == kZelImageSrc_Thumbnail) {  // too small for sharpening
    run().SetStateIfHeld(prop::SharpnessMode, 0);
    run().SetIfHeld(prop::OutputSharpness, 0);
  }
  if (const ZelError error = CacheOhyearShrinkImage(work.input); error != kZelError_None) return error;
  switch (sequence) {
    case kZelProcessSequenceType_Normal:
      return DevelopNormally(work, output, gpuMode);
    case kZelProcessSequenceType_Decode:
      if (const ZelError error = DecodeSource(output); error != kZelError_None) return error;
      if (!run().values.keepSourceDepth) ConvertOutputBitDepth(output);
      return kZelError_None;
    case kZelProcessSequenceType_CVX:
      return ProcessCVX(work, output);
    case kZelProcessSequenceType_LensPreview:
      return ProcessLensPreview(work, output);
    case kZelProcessSequenceType_CopyStamp:
      return ProcessCopyStamp(work, output);
    case kZelProcessSequenceType_RGBHistogram:
      return ProcessRGBHistogram(work, output);
    case kZelProcessSequenceType_RAWHistogram:
      return ProcessRAWHistogram(work, output);
    case kZelProcessSequenceType_ExpComposite:
    case kZelProcessSequenceType_HDRComposite:
      return ProcessExpComposite(work, output);
    case kZelProcessSequenceType_PartAdjustment:
      return ProcessPartAdjustment(work, output);
    default:
      return ZelIsFastPreviewSequence(sequence) ? ProcessFastPreview(work, output) : kZelError_NotSupported;
  }
}

ZelError CZelDevelopServer::FinishDeveloped(uint32_t sequence, const Work& work, const Pass& pass, Image& image) {
  const Finish finish = FinishOf(sequence, work.level);
  if (finish == Finish::All || finish == Finish::Geometry) {
    if (const ZelError error = CorrectDistortionAndRotate(server_, image, run().values.sourceArea);
        error != kZelError_None)
      return error;
    // The legacy engine does not sharpen.
    if (sequence != kZelProcessSequenceType_RGBHistogram && IsRawDevelop(run()) &&
        run().GetOr(prop::IsLegacyEngineModel, 0) != 0) {
      StepChain chain(server_);
      chain.Add<CZelSharpnessProc>();
      Check(chain.Run(*image, image));
    }
  }
  if (finish == Finish::All) {
    if (const ZelError error = ZelReplayPartAdjustments(server_, image, nullptr, parts_); error != kZelError_None)
      return error;
  }
  if (pass.stamps) {
    if (const ZelError error = ReplayCopyStamps(image, pass.stamps); error != kZelError_None) return error;
  }
  if (finish == Finish::All || finish == Finish::Resize) ResizeToOutputSize(image);
  return kZelError_None;
}

void CZelDevelopServer::DescribeOutput(uint32_t sequence, uint32_t level, double inputScale, CZelImage& image) const {
  const RunValues& values = run().values;
  const tagZelRect& asked = values.sourceRect;
  const double width = static_cast<uint32_t>(asked.width), height = static_cast<uint32_t>(asked.height);
  image.imageSource = values.imageSource;
  image.processSequenceType = sequence;
  image.processLevel = level;
  image.processRatio = values.ratio;
  if (sequence == kZelProcessSequenceType_Decode) {
    image.scale = 1.0 / (1u << values.sourceHalvings);
  } else if (IsFirstStage(sequence, level)) {
    image.scale = values.requestScale;
  } else {
    const bool resized = image.ValidWidth() == values.outputSize.width && width > 0;
    image.scale = resized ? values.outputSize.width / width : inputScale;
  }
  image.develop.sourceSize = SourceSizeOf(run(), kZelSizeIndex_Full);
  image.develop.requestedRect =
      ZelIsFastPreviewFirstLevel(sequence, level)
          ? ShownPart(asked, image.develop.sourceSize)
          : tagZelFRect{static_cast<double>(asked.x), static_cast<double>(asked.y), width, height};
  image.develop.outputWidth = values.outputSize.width;
  image.develop.outputHeight = values.outputSize.height;
  const bool heif = FileKindOf(run()) == kZelFileKind_HEIF;
  if (sequence != kZelProcessSequenceType_Decode && (IsRawDevelop(run()) || heif)) DescribeHdr(image);
}

// What the conversion to an ordinary picture goes by.
void CZelDevelopServer::DescribeHdr(CZelImage& image) const {
  image.hdrMode = run().GetOr(prop::HDRMode, image.hdrMode);
  image.hdrSubMode = run().values.hdrSubMode;
  const auto levels = ZelCalcHdrPqLevels(run());
  image.hdrPeakCode = levels ? ToInt<uint32_t>(levels->maxCode + 0.5) : 0;
}

// A picture with HDR output becomes an ordinary one where the request wants that.
void CZelDevelopServer::MakeOrdinary(Image& output) const {
  if (run().values.hdrSubMode != 1 || (output->hdrMode != 1 && FileKindOf(run()) != kZelFileKind_HEIF)) return;
  if (output->IsView()) output = output->Duplicate();
  Check(ConvertHDRProcessMode(output.get(), 0));
}

// Or it tells beside it how bright it is.
void CZelDevelopServer::AppendHdrRecord(ZelRef<CZelImageArray>* images) const {
  ZelHdrImageRecord record{};
  if (!images || run().values.hdrSubMode != 2 || !(IsRawDevelop(run()) || FileKindOf(run()) == kZelFileKind_HEIF) ||
      !ZelBuildHdrImageRecord(run(), record))
    return;
  auto carrier = CZelImage::Create({sizeof record, 1}, kZelColorModel_Mono, kZelPixelOrder_Planar, false, 8);
  carrier->attachedPropertyID = kZelPropertyRunHDRInformation;
  std::memcpy(carrier->planes[0], &record, sizeof record);
  Append(*images, std::move(carrier));
}

ZelError CZelDevelopServer::RunDevelop(CZelImage* input, Image& output, CZelObject* extra,
                                       ZelRef<CZelImageArray>* images, uint32_t gpuMode, const Pass& pass) {
  const RunValues& values = run().values;
  const uint32_t sequence = values.sequenceType, level = values.level;
  if (input && !pass.makesStampSource && !HoldsRequest(*input)) return kZelError_NullPointer;
  Work work{.level = level, .input = input, .area = MeasureRequest(nullptr), .extra = extra};
  if (run().GetOr(prop::RunCloudImageMode, 0) == kZelCloudImage)
    return DevelopBySequenceType(sequence, work, output, 0);

  // Some hosts want the whole picture with the asked area marked in it.
  const tagZelRect asked = values.sourceRect;
  const bool wholeImage = !pass.makesStampSource && run().GetOr(prop::DevelopWholeImage, 0) != 0 &&
                          sequence == kZelProcessSequenceType_Normal && values.ratio == kZelProcessRatio_Full &&
                          static_cast<uint32_t>(asked.width) == values.outputSize.width &&
                          static_cast<uint32_t>(asked.height) == values.outputSize.height &&
                          values.imageSource != kZelImageSrc_Thumbnail &&
                          values.imageSource != kZelImageSrc_DCFThumbnail;
  std::optional<StageRun> whole;
  if (wholeImage) {
    whole.emplace(run());
    const tagZelSize full = SourceSizeOf(run(), kZelSizeIndex_Full), source = SourceSizeOf(run(), kZelSizeIndex_Stored);
    whole->values.sourceRect = {0, 0, static_cast<int32_t>(full.width), static_cast<int32_t>(full.height)};
    whole->values.outputSize = full;
    const tagZelFPoint size{static_cast<double>(source.width), static_cast<double>(source.height)};
    const Area everything{.rect = {0, 0, size.x, size.y}, .size = size};
    work.area = MeasureRequest(&everything);
  }

  Image decoded;
  if (!input && WorkKindOf(sequence).decodesByItself) {
    if (const ZelError error = DecodeSource(decoded); error != kZelError_None) return error;
    work.input = decoded.get();
  }
  // A source keeps the depth of its file until the crop widens it; the later levels of staged work have no crop.
  const bool ownSource = work.input && (decoded || values.ownSource);
  if (ownSource && sequence != kZelProcessSequenceType_Normal && level != kZelProcessLV_1st) {
    decoded = Image::Retain(work.input);
    ConvertOutputBitDepth(decoded);
    work.input = decoded.get();
  }
  const double inputScale = work.input ? work.input->scale : 1.0;
  Images maps, mask;
  if (wholeImage && images) Check(FindMapsForMask(work.input, maps));
  if (const ZelError error = DevelopBySequenceType(sequence, work, output, gpuMode); error != kZelError_None)
    return error;
  if (!output) return kZelError_None;
  if (sequence == kZelProcessSequenceType_Normal && output->colorModel == kZelColorModel_RGBPlus &&
      run().GetOr(prop::RunDemosaicOnly, 0) == 1) {
    if (const ZelError error = ZelConvertRGBYOutputToRGB(server_, *output, output); error != kZelError_None)
      return error;
  }
  if (FinishOf(sequence, level) != Finish::None) MarkLensCentre(run(), output, work.area.trimFactor);
  if (decoded) decoded = nullptr, work.input = nullptr;
  if (maps) Check(MakeMask(*maps, *output, mask));
  if (const ZelError error = FinishDeveloped(sequence, work, pass, output); error != kZelError_None) return error;
  if (pass.makesStampSource) return kZelError_None;
  if (wholeImage) {
    whole.reset();
    output->SetValidRect(asked);
  }
  if (sequence == kZelProcessSequenceType_Normal || (ownSource && IsFirstStage(sequence, level)))
    ConvertOutputBitDepth(output);
  DescribeOutput(sequence, level, inputScale, *output);
  if (GoesOnFromOrdinary(input, sequence, level)) output->hdrMode = 0;
  if (WorkKindOf(sequence).shown.Has(level)) MakeOrdinary(output);
  if (sequence == kZelProcessSequenceType_Normal) AppendHdrRecord(images);
  if (mask)
    for (const Image& image : *mask) Append(*images, image);
  return kZelError_None;
}
