#include "imageserver/parameters/develop_request.h"

#include "imageserver/rules/limited_mode.h"
#include "pipeline/work_kinds.h"
#include "run/computed_properties.h"
#include "run/develop_predicates.h"
#include "run/geometry/output_geometry.h"
#include "run/geometry/reduction.h"

namespace zel {
namespace {

// A click is developed like the picture that it was made in. Hosts show the full view as a preview, and smaller
// pictures finished, unless they ask for those in levels too.
kZelProcessSequenceType SequenceToRun(const ZelDevelopRequest& request) {
  if (request.sequence != kZelProcessSequenceType_RGBClick) return request.sequence;
  const bool isPreview = request.source == kZelImageSrc_FullView || request.level != kZelProcessLV_All;
  return isPreview ? kZelProcessSequenceType_FastPreview : kZelProcessSequenceType_Normal;
}

// How far a picture is reduced while it is developed; the rest is done when it gets its size. A full view keeps at
// least half of its size. Thumbnails and second levels, which go on from a finished picture, do so only where dust is
// deleted.
kZelProcessRatio RatioOf(const PhotoState& photo, const ZelDevelopRequest& request) {
  const bool isThumbnail = request.source == kZelImageSrc_Thumbnail || request.source == kZelImageSrc_DCFThumbnail;
  CZelCombinedRecipe settings(LayersOf(photo, request));
  const auto* dust = settings.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  const bool deletesDust = dust && dust->HasDustDeleteRecord();
  const bool atLeastHalf = (!isThumbnail && request.level != kZelProcessLV_2nd) || deletesDust;
  uint32_t ratio = 0;
  Check(ZelSelectProcessRatio(request.rect, request.outputSize.width, &ratio, nullptr, atLeastHalf));
  return static_cast<kZelProcessRatio>(ratio);
}

// What becomes of the light of an HDR picture. Retouching goes on from a picture for which that is decided, unless it
// was left as it is. What was kept for HDR output cannot be made ordinary any more.
uint32_t HdrSubModeOf(const ZelDevelopRequest& request, std::optional<uint32_t> wanted) {
  const uint32_t before = request.input ? request.input->hdrSubMode : uint32_t{kHdrAsItIs};
  const uint32_t asked = wanted.value_or(before);
  if (!IsRetouching(request.sequence) || before == kHdrAsItIs) return asked;
  if (before == kHdrKept && asked == kHdrToSdr) throw CZelException(kZelError_NotSupported);
  return before;
}

}  // namespace

ZelLayers LayersOf(const PhotoLayers& photo, const ZelDevelopRequest& request) {
  ZelLayers layers = photo.layers();
  if (request.info && request.info->recipe) layers.memory = request.info->recipe.get();
  if (request.recipe) layers.memory = request.recipe;
  return layers;
}

tagZelSize ShownSize(const ZelLayers& layers, kZelImageSrc source) {
  const ZelPropertyID id = ZelSizePropertyOfSource(source == kZelImageSrc_Unknown ? kZelImageSrc_FullView : source);
  // Pictures that lie ready in the file are turned, but neither corrected nor straightened.
  const ZelSizeIndex index = ZelIsEmbeddedImageSource(source) ? kZelSizeIndex_StoredTurned : kZelSizeIndex_Full;
  tagZelSize size{};
  Check(ZelGetComputedPropertyData(layers, id, index, sizeof size, &size));
  if (size.width == 0 || size.height == 0) throw CZelException(kZelError_DataMissing);
  return size;
}

int32_t ThreadCountOf(const CZelProcessImageInfo::Values& wanted) {
  return wanted.threadCount >> 28 == 0xF ? -1 : static_cast<int32_t>(wanted.threadCount);
}

RunValues ValuesOf(const PhotoState& photo, const ZelDevelopRequest& request) {
  const auto wanted = request.wanted();
  const CZelImage* input = request.input;
  RunValues values{
      .imageSource = input && input->imageSource >= 0 ? static_cast<kZelImageSrc>(input->imageSource) : request.source,
      .sequenceType = SequenceToRun(request),
      .requestedSequenceType = request.sequence,
      .level = request.level,
      .ratio = RatioOf(photo, request),
      .sourceRect = request.rect,
      .outputSize = request.outputSize,
      .developQuality = photo.facts.isRaw() ? wanted.developQuality.value_or(kFullQuality) : kFullQuality,
      .hdrSubMode = HdrSubModeOf(request, wanted.hdrQuality),
      .threadPriority = wanted.threadPriority.value_or(kUsualPriority),
      .developThreadCount = ThreadCountOf(wanted),
      .simdPriority = wanted.simdPriority,
      .looksetProfile = photo.looksetProfile,
      .libraryLimitedMode = LimitedModeOfLibrary(photo.modes),
      .eightBitOutput = wanted.imageMemoryMode != 0,
      .keepSourceDepth = request.keepSourceDepth,
      .ownSource = request.ownSource,
      .packageFile = photo.facts.package};
  if (request.isOfMergedPicture() && input) {  // the first level has chosen the size
    values.ratio = static_cast<kZelProcessRatio>(input->processRatio);
    values.freeScale = input->scale;
  }
  // The demosaicing for half of the size and less has one quality. Small RAW files need none, and the legacy engine has
  // its own.
  if (photo.facts.isRaw() && !photo.facts.smallRaw && !photo.usesLegacyEngine() &&
      values.imageSource == kZelImageSrc_FullView && values.ratio != kZelProcessRatio_Full)
    values.developQuality = kReducedQuality;
  return values;
}

}  // namespace zel
