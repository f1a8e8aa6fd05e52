#include "hdr/merge/merge_driver.h"

#include <atomic>

#include "core/clone.h"
#include "hdr/alignment/align_frames.h"
#include "hdr/merge/exposures.h"
#include "hdr/merge/merge_core.h"
#include "hdr/photo_values.h"
#include "run/run_values.h"

namespace zel::hdr {
namespace {

// Stages 1 to 3 are the shots.
constexpr uint32_t kStageStart = 0, kStageAligning = 4, kStageMerged = 5;
constexpr uint32_t kStartPercent = 5, kDevelopPercent = 50;

struct Shot {
  ICZelImageServer* photo;
  double exposure;
};

// The darkest shot changes places with the first.
std::vector<Shot> OrderedShots(std::span<const ZelRef<ICZelImageServer>> photos, ExposureRange& range) {
  std::vector<Shot> shots;
  std::vector<double> exposures;
  for (const auto& photo : photos)
    shots.push_back({photo.get(), exposures.emplace_back(ComputeHdrExposureValue(*photo))});
  range = FindHdrExposureRange(exposures);
  for (Shot& shot : shots)
    if (shot.exposure == range.darkest) std::swap(shot, shots.front());
  return shots;
}

// Aligned shots lose a margin, in which some of them show nothing; others share the smallest width and height.
Size ComputeHdrMergeSize(std::span<const MergeFrame> frames, bool aligned) {
  Size size = frames.front().picture.size();
  if (aligned) {
    int64_t& longer = size.width <= size.height ? size.height : size.width;
    int64_t& shorter = size.width <= size.height ? size.width : size.height;
    const double shape = static_cast<double>(shorter) / static_cast<double>(longer);
    longer -= 2 * ToInt(static_cast<double>(longer) * 0.022222222222222223);
    shorter = ToInt(shape * static_cast<double>(longer));
  } else {
    for (const MergeFrame& frame : frames)
      size = {std::min(size.width, frame.picture.size().width), std::min(size.height, frame.picture.size().height)};
  }
  if (size.empty() || std::max(size.width, size.height) > UINT16_MAX) throw CZelException(kZelError_NullPointer);
  return size;
}

class Merge {
 public:
  explicit Merge(const MergeRequest& request)
      : request_(request),
        aligning_(request.align && request.photos.size() >= 2),
        shots_(OrderedShots(request.photos, range_)) {
    info_->progress = {OnDevelopProgress, 2, this};
    info_->values.hdrQuality = kHdrToSdr;  // HDR codes mean other light and colours
  }

  ZelHdrMergeResult Run();

 private:
  static uint32_t OnDevelopProgress(uint32_t percent, void* context, uint32_t* stop);
  void Checkpoint(uint32_t stage, uint32_t percent);
  void CheckDevelop(ZelError error) const { Check(stopped_ ? kZelError_Stopped : error); }
  void AddFrame(const Shot& shot);
  CZelImage::Ref DevelopFirstLevel(ICZelImageServer& photo);
  ColourPicture DevelopSecondLevel(ICZelImageServer& photo, CZelImage& first, CZelProcessImageInfo& info);
  Rect AreaOf(ICZelImageServer& photo);
  ZelRef<CZelProcessImageInfo> InfoWithExposure(ICZelImageServer& photo, double stops) const;
  bool Align();

  const MergeRequest& request_;
  const bool aligning_;
  ExposureRange range_;
  const std::vector<Shot> shots_;
  const ZelRef<CZelProcessImageInfo> info_ = MakeZel<CZelProcessImageInfo>();
  uint32_t stage_ = 0, percent_ = 0;  // of the last checkpoint
  std::atomic<bool> stopped_{false};
  Size wholeDarkest_;
  Rect areaOfDarkest_;
  std::vector<MergeFrame> frames_;
  std::vector<ZelHdrAlignFrame> alignFrames_;
};

// Each of the two or three develops of a shot begins at the last checkpoint.
uint32_t Merge::OnDevelopProgress(uint32_t percent, void* context, uint32_t* stop) {
  auto& merge = *static_cast<Merge*>(context);
  const auto span = static_cast<uint32_t>(kDevelopPercent / ((merge.request_.align ? 3 : 2) * merge.shots_.size()));
  if (!merge.stopped_ && merge.request_.progress(merge.stage_, merge.percent_ + span * percent / 100))
    merge.stopped_ = true;
  *stop = merge.stopped_;
  return 0;
}

void Merge::Checkpoint(uint32_t stage, uint32_t percent) {
  stage_ = stage, percent_ = percent;
  if (request_.progress(stage, percent)) throw CZelException(kZelError_Stopped);
}

CZelImage::Ref Merge::DevelopFirstLevel(ICZelImageServer& photo) {
  const tagZelRect whole = Rect::Of(PictureSizeOf(photo, kSizeAsShown)).Record();
  CZelImage::Ref image;
  CheckDevelop(photo.ProcessImageEx(kZelImageSrc_FullView, kZelProcessSequenceType_HDRComposite, kZelProcessLV_1st,
                                    whole, {static_cast<uint32_t>(whole.width), static_cast<uint32_t>(whole.height)},
                                    info_.get(), image));
  if (!image) throw CZelException(kZelError_OutOfMemory);
  return image;
}

ColourPicture Merge::DevelopSecondLevel(ICZelImageServer& photo, CZelImage& first, CZelProcessImageInfo& info) {
  CZelImage::Ref image;
  CheckDevelop(photo.ProcessImageWithImageEx(first, kZelProcessSequenceType_HDRComposite, kZelProcessLV_2nd,
                                             ValidAreaOf(first).Record(), {first.ValidWidth(), first.ValidHeight()},
                                             &info, image));
  if (!image) throw CZelException(kZelError_OutOfMemory);
  return ColourPicture::Of(*image, AreaOf(photo));
}

// Shots to be aligned all get the crop of the darkest: with their own they could lie too far apart to be matched.
Rect Merge::AreaOf(ICZelImageServer& photo) {
  const Size whole = PictureSizeOf(photo, kSizeAsShown);
  if (frames_.empty()) wholeDarkest_ = whole, areaOfDarkest_ = TrimRectOf(photo);
  return aligning_ && whole == wholeDarkest_ ? areaOfDarkest_ : TrimRectOf(photo);
}

// The exposure is part of the request: set on the photo and taken back, it would leave the photo edited.
ZelRef<CZelProcessImageInfo> Merge::InfoWithExposure(ICZelImageServer& photo, double stops) const {
  auto info = MakeZel<CZelProcessImageInfo>();
  info->progress = info_->progress;
  info->values = info_->values;
  Check(info->ReplaceRecipe(nullptr));
  Check(photo.GetMemoryRecipe(*info->recipe));
  Check(info->recipe->Set(prop::ExposureCompensation, stops));
  return info;
}

void Merge::AddFrame(const Shot& shot) {
  // A photo that cannot take the colour space is merged in its own.
  if (shot.photo->GetOr(prop::ColorSpace, 1) != request_.colorSpace)
    IfPossible(shot.photo->Set(prop::ColorSpace, request_.colorSpace));
  // Several requests make one frame: a setting that changes between them is for the next picture.
  const auto moment = CloneOf(*shot.photo);
  ICZelImageServer& photo = *moment;

  const double factor = ComputeHdrExposureFactor(shot.exposure, range_);
  const CZelImage::Ref first = DevelopFirstLevel(photo);
  // As exposed: a dark shot that its user has lifted would lose the highlights that it alone holds.
  const bool raw = IsRaw(photo);
  const ColourPicture picture = DevelopSecondLevel(photo, *first, raw ? *InfoWithExposure(photo, 0) : *info_);
  if (aligning_) {
    // RAW shots are compared at one brightness, to which they can be developed; others only as they are.
    const AlignRole role = frames_.empty()                  ? AlignRole::Reference
                           : shot.exposure == range_.middle ? AlignRole::Middle
                                                            : AlignRole::Other;
    alignFrames_.push_back(CreateHdrAlignFrame(
        raw ? DevelopSecondLevel(photo, *first, *InfoWithExposure(photo, range_.middle - shot.exposure)) : picture,
        role, raw ? std::nullopt : std::optional(factor)));
  }
  const FrameKind kind = shot.exposure == range_.darkest     ? FrameKind::Dark
                         : shot.exposure == range_.brightest ? FrameKind::Bright
                                                             : FrameKind::Middle;
  frames_.push_back({picture, factor, kind});
}

bool Merge::Align() {
  constexpr int32_t kLeastSide = 112;
  std::vector<ZelHdrAlignFrame> alignFrames = std::move(alignFrames_);
  const ColourPicture& first = frames_.front().picture;
  if (!aligning_ || std::min(first.width(), first.height()) < kLeastSide) return false;
  Checkpoint(kStageAligning, kDevelopPercent);
  std::vector<ColourPicture*> pictures;
  for (MergeFrame& frame : frames_) pictures.push_back(&frame.picture);
  return ZelAlignHdrImages(std::move(alignFrames), pictures);
}

ZelHdrMergeResult Merge::Run() {
  Checkpoint(kStageStart, kStartPercent);
  const auto count = static_cast<uint32_t>(shots_.size());
  for (uint32_t i = 0; i < count; ++i) {
    Checkpoint(i + 1, kStartPercent + i * (kDevelopPercent / count));
    AddFrame(shots_[i]);
  }
  const bool aligned = Align();
  ReturnKeptPlanes();  // memory peaks now, and what the develops left is too small to hold radiance
  ZelHdrMergeResult result = MergeHdrFrames(frames_, ComputeHdrMergeSize(frames_, aligned));
  result.aligned = aligned;
  Checkpoint(kStageMerged, 80);
  frames_.clear();
  Checkpoint(kStageMerged, 100);
  return result;
}

}  // namespace

ZelHdrMergeResult ZelMergeHdrImages(const MergeRequest& request) {
  if (request.photos.empty() || request.photos.size() > kMostFrames) throw CZelException(kZelError_IndexOutOfRange);
  return Merge(request).Run();
}

}  // namespace zel::hdr
