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

using Image = CZelDevelopServer::Image;

namespace {

// The list is made at the first append, so a caller whose develop adds nothing keeps a null
// reference and not an empty list.
void Append(ZelRef<CZelImageArray>& images, ZelRef<CZelImage> image) {
  if (!images) images = MakeZel<CZelImageArray>();
  images->Append(std::move(image));
}

enum class Finish { None, Geometry, Resize, All };
// None means that the picture is handed on as the operation left it, not turned or resized, since
// a later level still works on it. For part adjustment, a finished second level gets the geometry
// and any other finished level gets the resize.
Finish FinishOf(uint32_t sequence, uint32_t level) {
  if (!WorkKindOf(sequence).finished.Has(level)) return Finish::None;
  if (sequence != kZelProcessSequenceType_PartAdjustment) return Finish::All;
  return level == kZelProcessLV_2nd ? Finish::Geometry : Finish::Resize;  // the finish is split between its levels
}

// The first level of staged work, which the later ones go on from: it keeps the scale at which it was developed.
bool IsFirstStage(uint32_t sequence, uint32_t level) {
  return level == kZelProcessLV_1st && FinishOf(sequence, level) == Finish::None;
}

// An HDR picture that is being retouched may have become an ordinary one already.
bool GoesOnFromOrdinary(const CZelImage* input, uint32_t sequence, uint32_t level) {
  return input && input->hdrMode == 0 && IsRetouching(sequence) && level != kZelProcessLV_1st;
}

// Some hosts want the whole picture with the asked area marked in it.
bool WantsWholeImage(CZelPropertyServer& run) {
  const RunValues& values = run.values;
  // The asked rectangle and the output must have the same size, because RunDevelop marks the area
  // by setting sourceRect, in unscaled pixels, as the valid rectangle of the whole picture. A
  // request for 3000 x 2000 pixels with an output of 1500 x 1000 is therefore developed as an
  // ordinary crop.
  return run.GetOr(prop::DevelopWholeImage, 0) != 0 && values.sequenceType == kZelProcessSequenceType_Normal &&
         values.ratio == kZelProcessRatio_Full &&
         static_cast<uint32_t>(values.sourceRect.width) == values.outputSize.width &&
         static_cast<uint32_t>(values.sourceRect.height) == values.outputSize.height &&
         values.imageSource != kZelImageSrc_Thumbnail && values.imageSource != kZelImageSrc_DCFThumbnail;
}

}  // namespace

Image CZelDevelopServer::DecodeSource() {
  const Image source = Decode();
  // Embedded pictures already have finished colours, so they only go from their own colour space
  // to the requested one. A null answer of the decoder is passed on without running the chain.
  return source && IsEmbedded(run().values.imageSource) ? ZelRunEmbeddedImageColorChain(server_, *source) : source;
}

// Guarded turns what Decode throws into an error code. A stop is reported before that code is
// looked at, so a stopped decode neither starts the second try nor hands out a partial picture as
// a success.
ZelError CZelDevelopServer::DecodeWholeSource(Image& output) {
  const ZelError error = Guarded([&] {
    output = Decode();
    return kZelError_None;
  });
  // A decoder that was stopped may answer whatever it makes of its unfinished work.
  if (const ZelError stopped = run().reports.stopCode(); stopped != kZelError_None) return stopped;
  // The second try sees zero halvings and so can't come here again, which ends the recursion after
  // one step. The inner call also describes its output while the halvings are zero, so the record
  // of a plain decode tells scale 1 and not the reduced one.
  if (run().values.sourceHalvings != 0 && (error == kZelError_NotAnImage || error == kZelError_NotSupported)) {
    StageRun whole(run());  // progressive files decode as a whole only
    whole.values.sourceHalvings = 0;
    return DecodeWholeSource(output);
  }
  if (error != kZelError_None) return error;
  if (!output) return kZelError_OutOfMemory;
  // The caller gets samples of its own, not a window into memory that belongs to another picture.
  if (output->IsView()) output = output->Duplicate();
  DescribeOutput(1.0, *output);
  return kZelError_None;
}

Image CZelDevelopServer::DevelopBySequenceType(const Work& work) {
  const uint32_t sequence = run().values.sequenceType;
  // This has to come before the switch, because the steps read the sharpness from the run when the
  // operations below build their chains.
  if (run().values.imageSource == kZelImageSrc_Thumbnail) {  // too small for sharpening
    run().SetStateIfHeld(prop::SharpnessMode, 0);
    run().SetIfHeld(prop::OutputSharpness, 0);
  }
  CacheShrinkImage(work.input);
  switch (sequence) {
    case kZelProcessSequenceType_Normal:
      return DevelopNormally(work);
    case kZelProcessSequenceType_Decode:
      return run().values.keepSourceDepth ? DecodeSource() : ConvertOutputBitDepth(DecodeSource());
    case kZelProcessSequenceType_CVX:
      return ProcessCVX(work);
    case kZelProcessSequenceType_LensPreview:
      return ProcessLensPreview(work);
    case kZelProcessSequenceType_CopyStamp:
      return ProcessCopyStamp(work);
    case kZelProcessSequenceType_RGBHistogram:
      return ProcessRGBHistogram(work);
    case kZelProcessSequenceType_RAWHistogram:
      return ProcessRAWHistogram(work);
    case kZelProcessSequenceType_ExpComposite:
    case kZelProcessSequenceType_HDRComposite:
      return ProcessExpComposite(work);
    case kZelProcessSequenceType_PartAdjustment:
      return ProcessPartAdjustment(work);
    default:
      // Fast previews have several sequence types, so a predicate finds them instead of a case. A
      // type that is unknown to both ends in NotSupported.
      if (ZelIsFastPreviewSequence(sequence)) return ProcessFastPreview(work);
      throw CZelException(kZelError_NotSupported);
  }
}

// The order is fixed: geometry, then part adjustments, then copy stamps, and the resize last, so
// that the replays meet an upright picture that doesn't have its output size yet. Stamps depend
// only on whether the pass brings sources for them, not on the finish.
Image CZelDevelopServer::FinishDeveloped(const StampSources* stamps, Image image) {
  const uint32_t sequence = run().values.sequenceType;
  const Finish finish = FinishOf(sequence, run().values.level);
  if (finish == Finish::All || finish == Finish::Geometry) {
    image = CorrectDistortionAndRotate(server_, std::move(image));
    // The legacy engine does not sharpen.
    if (sequence != kZelProcessSequenceType_RGBHistogram && IsRawDevelop(run()) &&
        run().GetOr(prop::IsLegacyEngineModel, 0) != 0) {
      StepChain chain(server_);
      chain.Add<CZelSharpnessProc>();
      image = chain.Run(*image);
    }
  }
  // FinishOf never answers All for part adjustment work, so the adjustments aren't replayed here
  // on a picture that was just made by that operation.
  if (finish == Finish::All) image = ZelReplayPartAdjustments(server_, std::move(image), nullptr, parts_);
  if (stamps) image = ReplayCopyStamps(std::move(image), stamps);
  return finish == Finish::All || finish == Finish::Resize ? ResizeToOutputSize(std::move(image)) : image;
}

// Must run after the resize, because the scale is told from the width that the picture has by
// then. inputScale is what the input had and is used where the picture did not get the output
// width.
void CZelDevelopServer::DescribeOutput(double inputScale, CZelImage& image) const {
  const RunValues& values = run().values;
  const uint32_t sequence = values.sequenceType, level = values.level;
  const tagZelRect& asked = values.sourceRect;
  const double width = static_cast<uint32_t>(asked.width), height = static_cast<uint32_t>(asked.height);
  image.imageSource = values.imageSource;
  image.processSequenceType = sequence;
  image.processLevel = level;
  image.processRatio = values.ratio;
  if (sequence == kZelProcessSequenceType_Decode) {
    // Each halving divides the scale by two: two halvings give 1 / 4 = 0.25.
    image.scale = 1.0 / (1u << values.sourceHalvings);
  } else if (IsFirstStage(sequence, level)) {
    image.scale = values.requestScale;
  } else {
    // An asked width of 6000 with an output and a valid width of 1500 gives 0.25. The test for a
    // positive width keeps the division below from a zero divisor.
    const bool resized = image.ValidWidth() == values.outputSize.width && width > 0;
    image.scale = resized ? values.outputSize.width / width : inputScale;
  }
  image.develop.sourceSize = SourceSizeOf(run(), kZelSizeIndex_Full);
  // The rectangle is kept in source pixels, not in those of the output, so that a later request
  // can be compared with it at any scale.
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
  // A run without this setting leaves the mode that the picture already has.
  image.hdrMode = run().GetOr(prop::HDRMode, image.hdrMode);
  image.hdrSubMode = run().values.hdrSubMode;
  const auto levels = ZelCalcHdrPqLevels(run());
  // The added half rounds to the nearest code: 722.7 becomes 723. Zero says that no levels could
  // be calculated.
  image.hdrPeakCode = levels ? ToInt<uint32_t>(levels->maxCode + 0.5) : 0;
}

// A picture with HDR output becomes an ordinary one where the request wants that.
Image CZelDevelopServer::MakeOrdinary(Image output) const {
  // HEIF pictures are converted whatever their hdrMode says; others need mode 1. The fields that
  // DescribeHdr writes must be up to date by now.
  if (run().values.hdrSubMode != kHdrToSdr || (output->hdrMode != 1 && FileKindOf(run()) != kZelFileKind_HEIF))
    return output;
  // The conversion changes the samples in place, so a view is copied first; otherwise the picture
  // that it looks into would change as well.
  if (output->IsView()) output = output->Duplicate();
  Check(ConvertHDRProcessMode(output.get(), 0));
  return output;
}

// A picture that keeps its HDR output gets a record of its brightness.
void CZelDevelopServer::AppendHdrRecord(Images* images) const {
  ZelHdrImageRecord record{};
  // The record is built last, after the cheap tests, and a failure to build it just means that
  // none is appended.
  if (!images || run().values.hdrSubMode != kHdrKept ||
      !(IsRawDevelop(run()) || FileKindOf(run()) == kZelFileKind_HEIF) || !ZelBuildHdrImageRecord(run(), record))
    return;
  // The list holds nothing but pictures, so the record travels as one: a single row of 8-bit
  // samples, as wide as the record has bytes. The property ID tells the receiver that these are
  // not pixels, and the bytes have to be read back with the same structure layout.
  auto carrier = CZelImage::Create({sizeof record, 1}, kZelColorModel_Mono, kZelPixelOrder_Planar, false, 8);
  carrier->attachedPropertyID = kZelPropertyRunHDRInformation;
  std::memcpy(carrier->planes[0], &record, sizeof record);
  Append(*images, std::move(carrier));
}

// Prepares the input, lets DevelopBySequenceType make the picture, then finishes and describes it.
// A null answer of the operation is passed on as null. A pass that makes a stamp source leaves
// after the finish, without depth conversion, description or HDR handling.
Image CZelDevelopServer::RunDevelop(CZelImage* input, CZelObject* extra, Images* images, uint32_t gpuMode,
                                    const Pass& pass) {
  const RunValues& values = run().values;
  const uint32_t sequence = values.sequenceType, level = values.level;
  if (input && !pass.makesStampSource && !HoldsRequest(*input)) throw CZelException(kZelError_NullPointer);
  Work work{.level = level, .input = input, .area = MeasureRequest(nullptr), .extra = extra};
  // Cloud work skips everything that follows, the finish and the description included, and leaves
  // gpuMode at its default.
  if (run().GetOr(prop::RunCloudImageMode, 0) == kZelCloudImage) return DevelopBySequenceType(work);
  work.gpuMode = gpuMode;

  // Held in an optional so that the changed values can be dropped before the end of the function,
  // when the asked rectangle is needed again.
  std::optional<StageRun> whole;
  if (!pass.makesStampSource && WantsWholeImage(run())) {
    const tagZelSize full = SourceSizeOf(run(), kZelSizeIndex_Full), source = SourceSizeOf(run(), kZelSizeIndex_Stored);
    whole.emplace(run());
    whole->values.sourceRect = {0, 0, static_cast<int32_t>(full.width), static_cast<int32_t>(full.height)};
    whole->values.outputSize = full;
    const tagZelFPoint size{static_cast<double>(source.width), static_cast<double>(source.height)};
    const Area everything{.rect = {0, 0, size.x, size.y}, .size = size};
    // Measured only after the stage has its new rectangle and output size, since the measurement
    // goes by the run's values.
    work.area = MeasureRequest(&everything);
  }

  // Owns the picture behind the bare pointer work.input when this function has decoded or
  // converted it, and so must live until the operation is done.
  Image decoded;
  if (!input && WorkKindOf(sequence).decodesByItself) {
    decoded = DecodeSource();
    work.input = decoded.get();
  }
  // A source keeps the depth of its file until the crop widens it; the later levels of staged work have no crop.
  const bool ownSource = work.input && (decoded || values.ownSource);
  if (ownSource && sequence != kZelProcessSequenceType_Normal && level != kZelProcessLV_1st) {
    // Retain takes a reference of its own, because the input may belong to the caller, who keeps
    // the unconverted picture.
    decoded = ConvertOutputBitDepth(Image::Retain(work.input));
    work.input = decoded.get();
  }
  // The scale and the maps are taken from the input now, because the input may be gone by the time
  // they are used.
  const double inputScale = work.input ? work.input->scale : 1.0;
  const Images maps = whole && images ? FindMapsForMask(work.input) : nullptr;
  Image output = DevelopBySequenceType(work);
  if (!output) return nullptr;
  if (sequence == kZelProcessSequenceType_Normal && output->colorModel == kZelColorModel_RGBPlus &&
      run().GetOr(prop::RunDemosaicOnly, 0) == 1)
    output = ZelConvertRGBYOutputToRGB(server_, *output);
  // Done before FinishDeveloped, so that the mark goes through the same correction, turn and
  // resize as the picture around it.
  if (FinishOf(sequence, level) != Finish::None) MarkLensCentre(run(), output, work.area.trimFactor);
  // Frees the decoded source before the finish needs memory for its own pictures. From here on
  // work.input may point to a released picture and must not be used.
  decoded = nullptr;
  const Images mask = maps ? MakeMask(*maps, *output) : nullptr;
  output = FinishDeveloped(pass.stamps, std::move(output));
  if (pass.makesStampSource) return output;
  if (whole) {
    // Ending the stage first makes the values tell the asked rectangle again; before that they
    // describe the whole picture.
    whole.reset();
    output->SetValidRect(values.sourceRect);
  }
  if (sequence == kZelProcessSequenceType_Normal || (ownSource && IsFirstStage(sequence, level)))
    output = ConvertOutputBitDepth(std::move(output));
  DescribeOutput(inputScale, *output);
  // Has to stand between its neighbours: DescribeOutput has just written the run's HDR mode, and
  // MakeOrdinary would go by it and convert a picture that is ordinary already.
  if (GoesOnFromOrdinary(input, sequence, level)) output->hdrMode = 0;
  if (WorkKindOf(sequence).shown.Has(level)) output = MakeOrdinary(std::move(output));
  if (sequence == kZelProcessSequenceType_Normal) AppendHdrRecord(images);
  // There is a mask only where maps were found, and these are looked for only if the caller passed
  // a list, so images is not null here.
  if (mask)
    for (const Image& image : *mask) Append(*images, image);
  return output;
}
