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

bool IsFirstLevelOfPreview(const ZelDevelopRequest& request) {
  return ZelIsFastPreviewFirstLevel(request.sequence, request.level);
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

bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }

// ---- sizes ----
// Later levels of a preview measure the first one by a single scale, so it needs the proportions of the area that it
// shows, and is developed in them. Only half previews, which hosts know in any proportions, are brought to those of
// their area when a later level goes on from them.

bool HasProportionsOf(const tagZelSize& area, const tagZelSize& size) {
  const double width = area.width, height = area.height;
  return std::abs(size.width * height - size.height * width) <= width + height;  // but for rounding
}

// `size` where it has the proportions of `area`, else the smallest one that has them and whose long and short side are
// no shorter.
tagZelSize InProportion(const tagZelSize& size, const tagZelSize& area) {
  if (HasProportionsOf(area, size) || size.height == 0) return size;  // one without a height is refused later
  const double width = area.width, height = area.height;
  const double scale = std::max(std::max(size.width, size.height) / std::max(width, height),
                                std::min(size.width, size.height) / std::min(width, height));
  return {std::max(RoundToInt<uint32_t>(width * scale), 1u), std::max(RoundToInt<uint32_t>(height * scale), 1u)};
}

// The size that a host asks for in a half preview. If it has the proportions of the turned photo it is turned back, as
// a first level is not turned yet.
tagZelSize AskedBeforeTurning(const PhotoMoment& photo, const ZelDevelopRequest& request, const tagZelSize& area) {
  const tagZelSize asked = request.outputSize, turnedBack{asked.height, asked.width};
  const bool isQuarterTurned = CZelCombinedRecipe(LayersOf(photo, request)).GetOr(prop::Orientation, 0) % 180 != 0;
  return isQuarterTurned && !HasProportionsOf(area, asked) && HasProportionsOf(area, turnedBack) ? turnedBack : asked;
}

// A host can want first levels to be developed at full size and reduced once they are finished.
bool IsReducedWhenFinished(const ZelDevelopRequest& request) {
  constexpr uint32_t kReduceFinished = 1;
  return request.level == kZelProcessLV_1st && request.info->values.imageReductionMode == kReduceFinished;
}

struct Sizes {
  tagZelSize developed{};
  tagZelSize resized{};  // what the host gets in the end; with a side of 0 nothing is resized
};

// For a request that shows `area`. `whole`, the size of all of the photo, counts for half previews only.
Sizes SizesOf(const PhotoMoment& photo, const ZelDevelopRequest& request, const tagZelSize& area,
              const tagZelSize& whole) {
  const tagZelSize asked = request.outputSize;
  const bool isFirstLevel = IsFirstLevelOfPreview(request);
  // Half previews are developed at half the size of the whole photo, also where they show a part: hosts know it so.
  if (isFirstLevel && ZelIsFastHalfPreviewSequence(request.sequence))
    return {.developed = {std::max(whole.width / 2, 1u), std::max(whole.height / 2, 1u)},
            .resized = AskedBeforeTurning(photo, request, area)};
  if (asked.width == 0) return {.developed = area};  // the host left it open
  if (request.sequence == kZelProcessSequenceType_HDRComposite && !IsSame(asked, area))
    throw CZelException(kZelError_NotSupported);  // hosts know HDR composites at full size only
  const tagZelSize size = isFirstLevel ? InProportion(asked, area) : asked;
  if (IsReducedWhenFinished(request)) return {.developed = area, .resized = size};
  return {.developed = size};
}

// What a later level goes on from.
Image InputInProportion(CZelImage* input) {
  if (!input || !ZelIsFastPreviewFirstLevel(input->processSequenceType, input->processLevel))
    return Image::Retain(input);
  const CZelImage::DevelopRecord& record = input->develop;
  const tagZelSize area{RoundToInt<uint32_t>(record.requestedRect.width),
                        RoundToInt<uint32_t>(record.requestedRect.height)};
  const tagZelSize size{input->ValidWidth(), input->ValidHeight()}, restored = InProportion(size, area);
  // A level that the host has cut or resized since is taken as it is.
  const bool isUnchanged = size.width == record.outputWidth && size.height == record.outputHeight;
  if (!isUnchanged || IsSame(size, restored)) return Image::Retain(input);
  Image level = input->CreateResizedImage(restored, 0);
  level->scale = static_cast<double>(restored.width) / area.width;
  return level;
}

Image Develop(PhotoMoment& photo, const ZelDevelopRequest& request) {
  ZelDevelopRequest complete = request;  // leaves nothing open
  const bool isFirstLevel = IsFirstLevelOfPreview(request);
  ZelRef<CZelRecipe> withoutGeometry;
  if (isFirstLevel) {
    withoutGeometry = WithoutGeometry(*LayersOf(photo, request).memory);
    complete.recipe = withoutGeometry.get();
  }
  // The size of the whole picture, for previews and for what the host left open. This refuses a picture that the file
  // lacks.
  const tagZelRect& rect = request.rect;
  const bool showsAll = rect.x == 0 && rect.y == 0 && rect.width == 0 && rect.height == 0;
  tagZelSize whole{};
  if (showsAll || request.outputSize.width == 0 || isFirstLevel)
    whole = ShownSize(LayersOf(photo, complete), request.source);
  if (showsAll) complete.rect = {0, 0, static_cast<int32_t>(whole.width), static_cast<int32_t>(whole.height)};
  const tagZelSize area{static_cast<uint32_t>(complete.rect.width), static_cast<uint32_t>(complete.rect.height)};

  const auto [developed, resized] = SizesOf(photo, request, area, whole);
  complete.outputSize = developed;
  const Image input = InputInProportion(request.input);
  complete.input = input.get();
  Image output = DevelopInStages(photo, complete);
  if (!output) return nullptr;

  if (resized.width != 0 && resized.height != 0 && !IsSame({output->ValidWidth(), output->ValidHeight()}, resized)) {
    output = output->CreateResizedImage(resized, 0);
    output->scale = static_cast<double>(resized.width) / area.width;
    output->develop.outputWidth = resized.width;
    output->develop.outputHeight = resized.height;
    if (IsReducedWhenFinished(request)) {
      Check(ZelSelectProcessRatio(complete.rect, resized.width, &output->processRatio, nullptr, /*atLeastHalf=*/false));
    } else {
      output->processRatio = kZelProcessRatio_Full;  // a half preview says so at any size: hosts know it so
    }
  }
  // A source keeps the kind by which requests with arrays of pictures find it.
  const bool isSource =
      request.sequence == kZelProcessSequenceType_Decode || request.sequence == kZelProcessSequenceType_CVX;
  if (!isSource) output->imageKind = kImageKind_Main;
  output->workingCopy = 0;
  return output;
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
  // The first level of a picture for clicks is an ordinary preview: only the later one leaves out the host's curves and
  // colours.
  if (asked.sequence == kZelProcessSequenceType_RGBClick && asked.level == kZelProcessLV_1st)
    request.sequence = kZelProcessSequenceType_FastPreview;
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
    picture = Develop(photo, request);
    return kZelError_None;
  });
  // Another program moved the picture while it was read: what came of that, an error too, does not count. The photo
  // knows the new place now.
  if (readsElsewhere && PictureHasMoved(photo)) return RunProcessImage(photo, asked);
  Check(error);
  return picture;
}
