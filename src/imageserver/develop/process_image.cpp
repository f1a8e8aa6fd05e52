#include "imageserver/develop/process_image.h"

#include <algorithm>

#include "camera/request_names.h"
#include "core/clone.h"
#include "image/image_kind.h"
#include "image/rows.h"
#include "imageserver/develop/picture_sizes.h"
#include "imageserver/develop/staged_develop.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/settings/recipes.h"
#include "pipeline/work_kinds.h"
#include "property/image_area_record.h"
#include "run/computed_properties.h"
#include "run/geometry/output_geometry.h"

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

Image Develop(PhotoMoment& photo, const ZelDevelopRequest& request) {
  ZelDevelopRequest complete = request;  // leaves nothing open
  const bool isFirstLevel = ZelIsFastPreviewFirstLevel(request.sequence, request.level);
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
  output = Resized(complete, resized, std::move(output));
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
  ZelRef<CZelProcessImageInfo> ownInfo;
  if (!asked.info) {
    ownInfo = MakeZel<CZelProcessImageInfo>();
    ownInfo->progress = asked.progress;
  } else if (asked.info->recipe) {
    TakeSettings(photo, *asked.info->recipe);
    ownInfo = CloneOf(*asked.info);
    ownInfo->recipe = photo.memory;  // the given ones, as far as the file takes them
  }
  if (ownInfo) request.info = ownInfo.get();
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
