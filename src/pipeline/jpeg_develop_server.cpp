#include "pipeline/jpeg_develop_server.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/fixed_chains.h"
#include "proc/detail/luminance_noise.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

using Image = CZelDevelopServer::Image;

namespace {

// One side of a part and of what is taken out for it, in pixels of the source.
struct Side {
  int32_t start, length;
  int32_t before;  // pixels of the result in front of the part
};

// The filters against noise look at what lies around a pixel, and leave pictures alone that are too small for them.
// They work in blocks of pixels of the result: those of a part are to be those of the whole picture.
Side WithSurroundings(int32_t start, int32_t length, uint32_t whole, double scale) {
  constexpr int32_t kReach = 32, kBlock = 4;
  const int32_t at = ToInt(std::floor(start * scale)), all = ToInt(std::floor(whole * scale));
  const int32_t last = std::min(ToInt(std::ceil((start + length) * scale)) + kReach, all);
  const int32_t first = std::max(std::min(at - kReach, last - kLeastNoiseSize), 0) / kBlock * kBlock;
  const int32_t count = std::min(std::max(last, first + kLeastNoiseSize), all) - first;
  const int32_t before = ToInt((at - first) / scale), begin = start - before;
  return {begin, std::clamp(ToInt(count / scale), before + length, ToInt(whole) - begin), at - first};
}

}  // namespace

double CZelDevelopServerJpeg::ScaleOfSource(const Work& work) const {
  if (work.input && IsEmbedded(run().values.imageSource)) {
    // Other programs replace these pictures, and the file may go on telling the old size.
    return static_cast<double>(work.input->ValidWidth()) / SourceSizeOf(run(), kZelSizeIndex_Stored).width;
  }
  return work.input && work.input->processSequenceType == kZelProcessSequenceType_Decode ? work.input->scale : 1;
}

Image CZelDevelopServerJpeg::Crop(const Work& work) const {
  return CropDecodedImage(work.input, work.area, ScaleOfSource(work));
}

Image CZelDevelopServerJpeg::CropWithoutNoise(const Work& work) const {
  if (!work.input ||
      (run().GetOr(prop::LuminanceNoiseReduction, 0) == 0 && run().GetOr(prop::ChrominanceNoiseReduction, 0) == 0))
    return Crop(work);
  const double sourceScale = ScaleOfSource(work), scale = work.area.scale / sourceScale;
  const tagZelRect part = FindArea(*work.input, work.area, sourceScale);
  const Side x = WithSurroundings(part.x, part.width, work.input->ValidWidth(), scale),
             y = WithSurroundings(part.y, part.height, work.input->ValidHeight(), scale);
  const Image image =
      ZelRunJpegNoiseReduction(server(), *CutOut(work.input, {x.start, y.start, x.length, y.length}, scale));
  const tagZelSize size = ScaledSize(part, scale);
  if (size.width == image->ValidWidth() && size.height == image->ValidHeight()) return image;
  tagZelRect inner{x.before, y.before, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  Image cut = image->CreatePartialImage(inner, 0, 0, true, false, false);
  cut->workingCopy = 1;
  return cut;
}

Image CZelDevelopServerJpeg::ProcessNormal(const Work& work) {
  if (IsEmbedded(run().values.imageSource)) return Crop(work);  // shown as they are
  if (run().values.imageSource == kZelImageSrc_Thumbnail) return ZelRunJpegDevelopChain(server(), *Crop(work));
  return ZelReplayDustDeleteData(server(), ZelRunJpegDevelopChain(server(), *CropWithoutNoise(work)));
}

Image CZelDevelopServerJpeg::ProcessFastPreview(const Work& work) {
  if (work.level == kZelProcessLV_1st) return CropWithoutNoise(work);
  // The input is the first level's picture, which may be smaller than the source.
  const Image crop = CropDecodedImageWithMargins(work.Input(), work.area);
  if (IsEmbedded(run().values.imageSource)) return crop;
  return ZelReplayDustDeleteData(server(), ZelRunJpegDevelopChain(server(), *crop));
}

Image CZelDevelopServerJpeg::ProcessRGBHistogram(const Work& work) {
  return work.level == kZelProcessLV_1st ? Crop(work) : ZelRunJpegDevelopChain(server(), work.Input());
}

Image CZelDevelopServerJpeg::ProcessCopyStamp(const Work& work) {
  work.Input(kZelError_OutOfMemory);
  if (work.level != kZelProcessLV_1st) return FinishStamped(work, StampInput::Whole);
  return ZelRunJpegDevelopChain(server(), *CropWithoutNoise(work));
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
    // With the scale that the host would hand back. It is not written needlessly, as `first` may be the source itself.
    if (const double scale = run().values.requestScale; first->scale != scale) first->scale = scale;
    stage.input = first.get();
  }
  stage.level = kZelProcessLV_2nd;
  return ProcessFastPreview(stage);
}
