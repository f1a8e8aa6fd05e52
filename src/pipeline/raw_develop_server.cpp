#include "pipeline/raw_develop_server.h"

#include <algorithm>

#include "base/luminance.h"
#include "base/parallel.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "pipeline/finish_geometry.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

ZEL_VECTORISED void AddLuminance(const uint16_t* const (&in)[3], uint16_t* const (&out)[4], int32_t width) {
  const uint16_t *red = in[0], *green = in[1], *blue = in[2];
  uint16_t *outRed = out[0], *outGreen = out[1], *outBlue = out[2], *luminance = out[3];
  for (int32_t x = 0; x < width; ++x) {
    const uint32_t r = red[x], g = green[x], b = blue[x];
    outRed[x] = static_cast<uint16_t>(r), outGreen[x] = static_cast<uint16_t>(g), outBlue[x] = static_cast<uint16_t>(b);
    luminance[x] = static_cast<uint16_t>(LuminanceFloor(r, g, b));
  }
}

// Demosaicing looks at the samples around a pixel. Where a mosaic ends with the picture, it goes on as in a mirror;
// nearly all sensors see more than the picture.
ZelRef<CZelImage> WithSamplesAround(ZelRef<CZelImage> mosaic) {
  constexpr int32_t kReach = 24;  // at an eighth of the size
  const tagZelFRect& valid = mosaic->validRect;
  if (valid.x >= kReach && valid.y >= kReach && valid.x + valid.width + kReach <= mosaic->width &&
      valid.y + valid.height + kReach <= mosaic->height)
    return mosaic;
  // Even, so that the cells of the colour filter stay in step.
  const auto most = static_cast<int32_t>(std::min(mosaic->width, mosaic->height) - 1) & ~1;
  const int32_t margin = std::min(kReach, most);
  CZelImage::Margins margins{margin, margin, margin, margin};
  auto bordered = mosaic->CreateMirrorBorderedImage(margins);
  bordered->SetValidRect(valid.x + margin, valid.y + margin, valid.width, valid.height);
  bordered->workingCopy = 1;
  return bordered;
}

// The four planes that the RAW recipe works on, of a picture in colour.
ZelRef<CZelImage> MakeCompositeInput(const CZelImage& picture) {
  auto made = NewWorkingPicture(picture, kZelColorModel_RGBPlus);
  Plane<const uint16_t> in[3];
  for (uint32_t c = 0; c < 3; ++c)
    in[c] = {reinterpret_cast<const uint16_t*>(picture.GetChannelPointerByCode(kZelChannel_Red + c)), picture.rowBytes,
             static_cast<int32_t>(picture.width), static_cast<int32_t>(picture.height)};
  Check(ParallelRows(static_cast<int32_t>(made->height), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      uint16_t* out[4];
      for (uint32_t c = 0; c < 4; ++c) out[c] = made->Samples<uint16_t>(c)[y];
      AddLuminance({in[0][y], in[1][y], in[2][y]}, out, in[0].width());
    }
  }));
  return made;
}

}  // namespace

ZelError CZelRawDevelopServer::RunGraph(const GraphPair& pair, CZelImage& source, Image& output) const {
  const bool newest = ZelIsGen100GroupModel(run().GetOr(prop::ModelID, 0));
  const auto sequencer = MakeZel<CZelGraphSequencer>(server(), &source, newest ? pair.newest : pair.usual);
  if (const ZelError error = sequencer->Run(); error != kZelError_None) return error;
  output = Image::Retain(sequencer->GetOutputImage());
  return output ? kZelError_None : kZelError_OutOfMemory;
}

ZelError CZelRawDevelopServer::CropAndRun(const Work& work, const GraphPair& pair, Image& output) const {
  if (!work.input) return kZelError_OutOfMemory;
  Image crop = CropDecodedImage(work.input, work.area, ScaleOfDecoded(*work.input));
  if (!crop) return kZelError_OutOfMemory;
  if (crop->colorModel == kZelColorModel_Mosaic) crop = WithSamplesAround(std::move(crop));
  return RunGraph(pair, *crop, output);
}

ZelError CZelRawDevelopServer::Develop(const Work& work, bool composite, Image& output) {
  if (const ZelError error = CropAndRun(work, composite ? graphs().composite1st : graphs().normal, output);
      error != kZelError_None)
    return error;
  return ReplaysDust() ? ZelReplayDustDeleteData(server(), output, run().values.sourceArea) : kZelError_None;
}

CZelDevelopServer::Image CZelRawDevelopServer::StagedInput(CZelImage& input) const {
  if (input.colorModel != kZelColorModel_RGB && input.colorModel != kZelColorModel_BGR &&
      input.colorModel != kZelColorModel_RGBPlus)
    throw CZelException(kZelError_NotSupported);
  Image image = input.bitsPerSample == 16 ? Image::Retain(&input) : input.CreateConverted16Bit();
  if (!image->IsPlanar()) {
    if (image.get() == &input) image = input.Duplicate();
    Check(image->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  }
  return image;
}

ZelError CZelRawDevelopServer::ProcessExpComposite(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) return Develop(work, true, output);
  if (!work.input) return kZelError_PartMissing;
  // The first level gave the picture its size: below that of the graph, it is to be sharpened less.
  const RunValues& values = run().values;
  const double scale = values.outputSize.width / static_cast<double>(std::max(values.sourceRect.width, 1));
  if (scale < ZelProcessRatioScale(values.ratio)) WorkAtScale(scale);
  const Image input = MakeCompositeInput(*StagedInput(*work.input));
  return RunGraph(graphs().composite2nd, *input, output);
}

CZelDevelopServer::Image CZelRawDevelopServer::CropForSecondStage(const Work& work, CZelImage& input) {
  return CropDecodedImageWithMargins(input, work.area);
}

ZelError CZelRawDevelopServer::RunSecondStage(const Work& work, Image& output) {
  if (!work.input) return kZelError_PartMissing;
  const Image input = StagedInput(*work.input);
  const Image crop = CropForSecondStage(work, *input);
  return crop ? RunGraph(graphs().fast2nd, *crop, output) : kZelError_OutOfMemory;
}

ZelError CZelRawDevelopServer::ProcessFastPreview(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) return CropAndRun(work, graphs().fast1st, output);
  if (const ZelError error = RunSecondStage(work, output); error != kZelError_None) return error;
  return ReplaysDust() ? ZelReplayDustDeleteData(server(), output, run().values.sourceArea) : kZelError_None;
}

ZelError CZelRawDevelopServer::RunBothStages(const Work& work, bool decoded, Image& output) {
  Work stage = work;
  Image first;
  if (decoded) {
    if (const ZelError error = CropAndRun(work, graphs().fast1st, first); error != kZelError_None) return error;
    // As the host would hand it back.
    first->scale = run().values.requestScale;
    stage.input = first.get();
  }
  return RunSecondStage(stage, output);
}

ZelError CZelRawDevelopServer::ProcessCopyStamp(const Work& work, Image& output) {
  if (!work.input) return kZelError_PartMissing;
  if (work.level == kZelProcessLV_1st)
    return RunBothStages(work, work.input->colorModel == kZelColorModel_Mosaic, output);
  return FinishStamped(work, StampInput::Cropped, output);
}

ZelError CZelRawDevelopServer::ProcessPartAdjustment(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) {
    if (!work.input) return kZelError_PartMissing;
    StageRun preview(run());  // steps prepare for one
    preview.values.sequenceType = kZelProcessSequenceType_FastPreview;
    const bool decoded = work.input->colorModel == kZelColorModel_Mosaic ||
                         work.input->processSequenceType == kZelProcessSequenceType_Decode;
    const ZelError error = RunBothStages(work, decoded, output);
    return error == kZelError_None ? ZelReplayDustDeleteData(server(), output, run().values.sourceArea) : error;
  }
  return AdjustParts(work, output);
}
