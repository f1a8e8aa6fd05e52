#include "pipeline/jpeg_develop_server.h"

#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

ZelError CZelDevelopServerJpeg::Crop(const Work& work, Image& output) const {
  double scale = 1;
  if (work.input && IsEmbedded(run().values.imageSource)) {
    // Other programs replace these pictures, and the file may go on telling the old size.
    scale = static_cast<double>(work.input->ValidWidth()) / SourceSizeOf(run(), kZelSizeIndex_Stored).width;
  } else if (work.input && work.input->processSequenceType == kZelProcessSequenceType_Decode) {
    scale = work.input->scale;
  }
  output = CropDecodedImage(work.input, work.area, scale);
  return output ? kZelError_None : kZelError_OutOfMemory;
}

ZelError CZelDevelopServerJpeg::ProcessNormal(const Work& work, Image& output) {
  if (const ZelError error = Crop(work, output); error != kZelError_None) return error;
  switch (run().values.imageSource) {
    case kZelImageSrc_Preview:
    case kZelImageSrc_DCFThumbnail:
      return kZelError_None;  // shown as they are
    case kZelImageSrc_Thumbnail:
      return ZelRunJpegDevelopChain(server(), *output, output);
    default:
      break;
  }
  if (const ZelError error = ZelRunJpegNoiseReduction(server(), *output, output); error != kZelError_None) return error;
  if (const ZelError error = ZelRunJpegDevelopChain(server(), *output, output); error != kZelError_None) return error;
  return ZelReplayDustDeleteData(server(), output, run().values.sourceArea);
}

ZelError CZelDevelopServerJpeg::ProcessFastPreview(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) {
    if (const ZelError error = Crop(work, output); error != kZelError_None) return error;
    return ZelRunJpegNoiseReduction(server(), *output, output);
  }
  if (!work.input) return kZelError_PartMissing;
  // The input is the first level's picture, which may be smaller than the source.
  output = CropDecodedImageWithMargins(*work.input, work.area);
  if (!output) return kZelError_OutOfMemory;
  if (const ZelError error = ZelRunJpegDevelopChain(server(), *output, output); error != kZelError_None) return error;
  return ZelReplayDustDeleteData(server(), output, run().values.sourceArea);
}

ZelError CZelDevelopServerJpeg::ProcessRGBHistogram(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) return Crop(work, output);
  if (!work.input) return kZelError_PartMissing;
  return ZelRunJpegDevelopChain(server(), *work.input, output);
}

ZelError CZelDevelopServerJpeg::ProcessCopyStamp(const Work& work, Image& output) {
  if (!work.input) return kZelError_OutOfMemory;
  if (work.level == kZelProcessLV_1st) {
    if (const ZelError error = Crop(work, output); error != kZelError_None) return error;
    if (const ZelError error = ZelRunJpegNoiseReduction(server(), *output, output); error != kZelError_None)
      return error;
    return ZelRunJpegDevelopChain(server(), *output, output);
  }
  return FinishStamped(work, StampInput::Whole, output);
}

ZelError CZelDevelopServerJpeg::ProcessExpComposite(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) return ProcessNormal(work, output);
  output = Image::Retain(work.input);
  return kZelError_None;
}

ZelError CZelDevelopServerJpeg::ProcessPartAdjustment(const Work& work, Image& output) {
  if (work.level == kZelProcessLV_1st) {
    Work stage = work;
    Image first;
    if (work.input && work.input->processSequenceType == kZelProcessSequenceType_Decode) {
      if (const ZelError error = ProcessFastPreview(stage, first); error != kZelError_None) return error;
      // As the host would hand it back. A picture of the source's own size is the source itself.
      if (const double scale = run().values.requestScale; first->scale != scale) first->scale = scale;
      stage.input = first.get();
    }
    stage.level = kZelProcessLV_2nd;
    return ProcessFastPreview(stage, output);
  }
  return AdjustParts(work, output);
}
