// Small decisions that many paths of a develop share. Those that depend on the camera model alone stand in
// camera/model_groups.h.
#pragma once

#include "image/image_array.h"
#include "property/preset_records.h"

// Needs the engine of older cameras, which is a module of its own.
bool ZelIsLegacyEngineModel(uint32_t modelId);
// A RAW file that this engine develops itself.
bool ZelIsCoreDevelopedRaw(uint32_t fileKind, uint32_t modelId);
// The request is for a picture that lies ready in the file.
constexpr bool ZelIsEmbeddedImageSource(kZelImageSrc source) {
  return source == kZelImageSrc_Preview || source == kZelImageSrc_DCFThumbnail;
}
constexpr bool ZelIsExtendedISO(uint32_t iso) { return iso >= 204800; }

bool ZelIsModelIndexAtLeast23Or76(uint32_t modelId);  // 23 for cameras with interchangeable lenses
bool ZelIsModelIndexAtLeast79(uint32_t modelId, uint32_t flag);

// The settings use the second half of the pixels of a shot that has them.
bool ZelUsesSecondPhotodiodes(ICZelPropertyContainer& settings);

// The first picture of this kind (CZelImage::imageKind); with kind 0 the first one at all. Null when there is none.
CZelImage* ZelFindImageInArray(const CZelImageArray* images, uint32_t kind);

namespace zel {

// The library or the photo asks for it.
bool DevelopsInLimitedMode(ICZelPropertyContainer& run);

// Its mosaic gets no white balance.
inline bool IsInfraredShot(ICZelPropertyContainer& settings) {
  constexpr uint32_t kInfraredPattern = 5;
  return settings.GetOr(prop::ColorFilterPattern, 0) == kInfraredPattern;
}

// By the block of its camera model, instead of the finished picture.
inline bool SharpensRawData(ICZelPropertyContainer& settings) {
  return settings.IsOn(prop::SharpnessMode) && settings.GetOr(prop::SharpnessMode, 0) == kSharpenRawData;
}

}  // namespace zel
