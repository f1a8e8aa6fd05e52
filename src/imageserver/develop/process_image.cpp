#include "imageserver/develop/process_image.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/request_names.h"
#include "core/clone.h"
#include "image/image_kind.h"
#include "image/rows.h"
#include "imageserver/develop/staged_develop.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/settings/recipes.h"
#include "pipeline/work_kinds.h"
#include "property/image_area_record.h"
#include "run/computed_properties.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;

bool IsNothing(const tagZelRect& rect) { return rect.x == 0 && rect.y == 0 && rect.width == 0 && rect.height == 0; }
tagZelSize SizeOf(const tagZelRect& rect) {
  return {static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
}
bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }

bool HasProportionsOf(const tagZelSize& area, const tagZelSize& size) {
  const double width = area.width, height = area.height;
  return std::abs(size.width * height - size.height * width) <= width + height;  // but for rounding
}

// ---- sizes of the first level of a preview ----
// Later levels measure it by one scale, so it needs the proportions of the area that it shows:
// - A usual preview is developed in such a size (InProportion).
// - A half preview is developed in half the size of the whole photo. One that shows only a part has that part stretched
//   to this size; hosts know it so. Then it is resized to what the host asked for, if anything. Both can distort it, so
//   the next level begins by giving it its proportions back (WithProportionsRestored).

// `asked` where it has the proportions of `area`, else the smallest size that has them and whose long and short side
// are no shorter than asked.
tagZelSize InProportion(const tagZelSize& asked, const tagZelSize& area) {
  if (HasProportionsOf(area, asked) || asked.height == 0) return asked;  // one without a height is refused later
  const double width = area.width, height = area.height;
  const double scale = std::max(std::max(asked.width, asked.height) / std::max(width, height),
                                std::min(asked.width, asked.height) / std::min(width, height));
  return {std::max(RoundToInt<uint32_t>(width * scale), 1u), std::max(RoundToInt<uint32_t>(height * scale), 1u)};
}

Image WithProportionsRestored(CZelImage* input) {
  Image level = Image::Retain(input);
  if (!input || !ZelIsFastPreviewFirstLevel(input->processSequenceType, input->processLevel)) return level;
  const CZelImage::DevelopRecord& record = input->develop;
  const tagZelSize area{RoundToInt<uint32_t>(record.requestedRect.width),
                        RoundToInt<uint32_t>(record.requestedRect.height)};
  const tagZelSize size{input->ValidWidth(), input->ValidHeight()}, wanted = InProportion(size, area);
  // A level that the host has cut or resized since is taken as it is.
  const bool isUnchanged = size.width == record.outputWidth && size.height == record.outputHeight;
  if (!isUnchanged || IsSame(size, wanted)) return level;
  level = input->CreateResizedImage(wanted, 0);
  level->scale = static_cast<double>(wanted.width) / area.width;
  return level;
}

// The first level of a fast preview shows the picture as it lies on the sensor; the later ones correct it.
ZelRef<CZelRecipe> WithoutGeometry(const CZelPropertyContainer& memory) {
  auto recipe = ZelRef<CZelRecipe>::Retain(As<CZelRecipe>(memory.Clone().get()));
  recipe->SetIfHeld(prop::FineRotation, 0);
  recipe->SetIfHeld(prop::Orientation, 0);
  recipe->SetIfHeld(prop::DistortionCorrection, 0);
  recipe->SetStateIfHeld(prop::DistortionCorrection, 0);
  recipe->SetIfHeld(prop::FocalLengthOverrideFraction, 0);
  recipe->SetIfHeld(prop::DistortionMode, 0);
  return recipe;
}

class ImageRequest {
 public:
  ImageRequest(PhotoMoment& photo, const ZelDevelopRequest& request) : photo_(photo), request_(request) {}
  Image Run();

 private:
  bool IsFirstLevelOfPreview() const { return ZelIsFastPreviewFirstLevel(request_.sequence, request_.level); }
  bool IsFirstLevelOfHalfPreview() const {
    return IsFirstLevelOfPreview() && ZelIsFastHalfPreviewSequence(request_.sequence);
  }
  void Complete();

  PhotoMoment& photo_;
  ZelDevelopRequest request_;
  ZelRef<CZelRecipe> withoutGeometry_;  // the recipe of a first level
  tagZelSize halfOfPhoto_{};            // of `request_.source`; known for first levels of previews
};

// Whatever the host left open means all of the picture that it asks for, at the size in which that is developed.
void ImageRequest::Complete() {
  // The first level of a picture for clicks is an ordinary preview: only the later one leaves out the host's curves and
  // colours.
  if (request_.sequence == kZelProcessSequenceType_RGBClick && request_.level == kZelProcessLV_1st)
    request_.sequence = kZelProcessSequenceType_FastPreview;
  bool isQuarterTurned = false;
  if (IsFirstLevelOfPreview()) {
    const ZelLayers layers = LayersOf(photo_, request_);
    isQuarterTurned = CZelCombinedRecipe(layers).GetOr(prop::Orientation, 0) % 180 != 0;  // which the recipe loses
    withoutGeometry_ = WithoutGeometry(*layers.memory);
    request_.recipe = withoutGeometry_.get();
  }
  const bool whole = IsNothing(request_.rect), anySize = request_.outputSize.width == 0;
  if (whole || anySize || IsFirstLevelOfPreview()) {
    const tagZelSize full = ShownSize(LayersOf(photo_, request_), request_.source);
    halfOfPhoto_ = {std::max(full.width / 2, 1u), std::max(full.height / 2, 1u)};
    if (whole) request_.rect = {0, 0, static_cast<int32_t>(full.width), static_cast<int32_t>(full.height)};
    if (anySize) request_.outputSize = SizeOf(request_.rect);
  }
  const tagZelSize area = SizeOf(request_.rect), asked = request_.outputSize;
  if (IsFirstLevelOfHalfPreview()) {
    // A host may have asked for the size at which it shows a turned photo.
    const tagZelSize turnedBack{asked.height, asked.width};
    if (isQuarterTurned && !HasProportionsOf(area, asked) && HasProportionsOf(area, turnedBack))
      request_.outputSize = turnedBack;
  } else if (IsFirstLevelOfPreview()) {
    request_.outputSize = InProportion(asked, area);
  }
}

Image ImageRequest::Run() {
  const bool hostGaveSize = request_.outputSize.width != 0 && request_.outputSize.height != 0;
  Complete();
  const tagZelSize area = SizeOf(request_.rect), wanted = request_.outputSize;
  if (request_.sequence == kZelProcessSequenceType_HDRComposite && !IsSame(area, wanted))
    throw CZelException(kZelError_NotSupported);  // hosts know HDR composites at full size only
  const Image input = WithProportionsRestored(request_.input);
  request_.input = input.get();

  // A host can want first levels to be developed at full size and reduced in the end. A half preview keeps its own size
  // then, and only tells another ratio.
  constexpr uint32_t kReduceFinished = 1;
  const bool isHalf = IsFirstLevelOfHalfPreview();
  const bool reducesFinished =
      request_.level == kZelProcessLV_1st && request_.info->values.imageReductionMode == kReduceFinished;
  if (isHalf) {
    request_.outputSize = halfOfPhoto_;
  } else if (reducesFinished) {
    request_.outputSize = area;
  }
  Image output = DevelopInStages(photo_, request_);
  if (!output) return nullptr;

  const bool isResized = hostGaveSize && (isHalf || reducesFinished);  // else the host takes what was developed
  if (isResized && !IsSame({output->ValidWidth(), output->ValidHeight()}, wanted)) {
    output = output->CreateResizedImage(wanted, 0);
    output->scale = static_cast<double>(wanted.width) / area.width;
    output->develop.outputWidth = wanted.width;
    output->develop.outputHeight = wanted.height;
    if (reducesFinished) {
      Check(ZelSelectProcessRatio(request_.rect, wanted.width, &output->processRatio, nullptr, /*atLeastHalf=*/false));
    } else {
      output->processRatio = kZelProcessRatio_Full;  // a half preview without that mode: hosts know it so
    }
  }
  // A source keeps the kind by which requests with arrays of pictures find it.
  const bool isSource =
      request_.sequence == kZelProcessSequenceType_Decode || request_.sequence == kZelProcessSequenceType_CVX;
  if (!isSource) output->imageKind = kImageKind_Main;
  output->workingCopy = 0;
  return output;
}

int32_t WorkersForRequest(const PhotoState& photo, const ZelDevelopRequest& request) {
  const CZelProcessImageInfo::Values& wanted = request.info->values;
  const int32_t threads = ThreadCountOf(wanted);
  const int32_t workers = WorkersFor(wanted.threadPriority.value_or(kUsualPriority), threads);
  if (threads >= 0) return workers;  // the host has chosen
  tagZelSize size{};
  const ZelError error = ZelGetComputedPropertyData(LayersOf(photo, request), ZelSizePropertyOfSource(request.source),
                                                    kZelSizeIndex_Stored, sizeof size, &size);
  return error != kZelError_None ? workers : std::min(workers, WorkersForSize({size.width, size.height}));
}

// A file without a picture that can be developed may still have a thumbnail to show.
bool HasPicture(const PhotoState& photo) {
  if (photo.status.developable && photo.parse->HasValue(prop::ImageArea)) return true;
  ZelImageAreaRecord thumbnail{};
  return photo.parse->Get(prop::ThumbnailImageArea, &thumbnail) == kZelError_None && thumbnail.present != 0 &&
         thumbnail.validWidth != 0 && thumbnail.validHeight != 0;
}

// Settings of a request count as if the host had given them to the photo. Those without a RAW size or a frame leave
// that of the photo.
void TakeSettings(PhotoMoment& photo, const CZelRecipe& given) {
  const auto settings = CloneOf(given);
  settings->SetFileKind(kZelFileKind_Unknown);  // they may come from a RAW file or another one
  for (const ZelPropertyID id : {kZelPropertyRawSizeCode, kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection})
    if (!settings->HasValue(id)) photo.memory->CopyIfHeld(*settings, id);
  const ZelError error = ReplaceRecipe(photo, settings.get());
  if (error == kZelError_NotSupported) return;  // some files have no settings, but still a small picture to show
  Check(error);
  Check(Refresh(photo));
}

}  // namespace

Image zel::RunProcessImage(PhotoState& photo, const ZelDevelopRequest& request) {
  PhotoMoment moment(photo);
  return RunProcessImage(moment, request);
}

Image zel::RunProcessImage(PhotoMoment& photo, const ZelDevelopRequest& asked) {
  if (!HasPicture(photo)) throw CZelException(kZelError_NotAnImage);
  // DecodeSource, which reads the full view, makes sure by itself that the file still holds the photo. All that a
  // develop reads elsewhere is checked here.
  const bool readsElsewhere = asked.source != kZelImageSrc_FullView || !photo.status.developable ||
                              (!asked.input && !WorkKindOf(asked.sequence).startsFromSource);
  if (readsElsewhere) RequireSeenPicture(photo);
  ZelDevelopRequest request = asked;
  ZelRef<CZelProcessImageInfo> withSettingsOfPhoto;
  if (asked.info->recipe) {
    TakeSettings(photo, *asked.info->recipe);
    withSettingsOfPhoto = CloneOf(*asked.info);
    withSettingsOfPhoto->recipe = photo.memory;  // the given ones, as far as the file takes them
    request.info = withSettingsOfPhoto.get();
  }
  const WorkerLimit limit(WorkersForRequest(photo, request));
  Image picture;
  const ZelError error = Guarded([&] {
    picture = ImageRequest(photo, request).Run();
    return kZelError_None;
  });
  // Another program moved the picture while it was read: what came of that, an error too, does not count. The photo
  // knows the new place now.
  if (readsElsewhere && PictureHasMoved(photo)) return RunProcessImage(photo, asked);
  Check(error);
  return picture;
}
