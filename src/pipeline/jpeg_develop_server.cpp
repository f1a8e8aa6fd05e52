#include "pipeline/jpeg_develop_server.h"

#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

using Image = CZelDevelopServer::Image;

Image CZelDevelopServerJpeg::Crop(const Work& work) const {
  double scale = 1;
  if (work.input && IsEmbedded(run().values.imageSource)) {
    // Other programs replace these pictures, and the file may go on telling the old size.
    scale = static_cast<double>(work.input->ValidWidth()) / SourceSizeOf(run(), kZelSizeIndex_Stored).width;
  } else if (work.input && work.input->processSequenceType == kZelProcessSequenceType_Decode) {
    scale = work.input->scale;
  }
  return CropDecodedImage(work.input, work.area, scale);
}

Image CZelDevelopServerJpeg::ProcessNormal(const Work& work) {
  Image image = Crop(work);
  if (IsEmbedded(run().values.imageSource)) return image;  // shown as they are
  if (run().values.imageSource == kZelImageSrc_Thumbnail) return ZelRunJpegDevelopChain(server(), *image);
  image = ZelRunJpegNoiseReduction(server(), *image);
  image = ZelRunJpegDevelopChain(server(), *image);
  return ZelReplayDustDeleteData(server(), std::move(image));
}

Image CZelDevelopServerJpeg::ProcessFastPreview(const Work& work) {
  if (work.level == kZelProcessLV_1st) return ZelRunJpegNoiseReduction(server(), *Crop(work));
  // The input is the first level's picture, which may be smaller than the source.
  const Image crop = CropDecodedImageWithMargins(work.Input(), work.area);
  return ZelReplayDustDeleteData(server(), ZelRunJpegDevelopChain(server(), *crop));
}

Image CZelDevelopServerJpeg::ProcessRGBHistogram(const Work& work) {
  return work.level == kZelProcessLV_1st ? Crop(work) : ZelRunJpegDevelopChain(server(), work.Input());
}

Image CZelDevelopServerJpeg::ProcessCopyStamp(const Work& work) {
  work.Input(kZelError_OutOfMemory);
  if (work.level != kZelProcessLV_1st) return FinishStamped(work, StampInput::Whole);
  const Image image = ZelRunJpegNoiseReduction(server(), *Crop(work));
  return ZelRunJpegDevelopChain(server(), *image);
}

Image CZelDevelopServerJpeg::ProcessExpComposite(const Work& work) {
  return work.level == kZelProcessLV_1st ? ProcessNormal(work) : Image::Retain(work.input);
}

Image CZelDevelopServerJpeg::ProcessPartAdjustment(const Work& work) {
  if (work.level != kZelProcessLV_1st) return AdjustParts(work);
  Work stage = work;
  Image first;
  if (work.input && work.input->processSequenceType == kZelProcessSequenceType_Decode) {
    first = ProcessFastPreview(stage);
    // As the host would hand it back. A picture of the source's own size is the source itself.
    if (const double scale = run().values.requestScale; first->scale != scale) first->scale = scale;
    stage.input = first.get();
  }
  stage.level = kZelProcessLV_2nd;
  return ProcessFastPreview(stage);
}
