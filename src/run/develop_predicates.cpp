/*
 * Answers small yes-or-no questions about a develop from its camera model, file kind and settings,
 * and finds a picture in an array; nothing is kept between calls.
 */
#include "run/develop_predicates.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "property/setting_rules.h"
#include "run/model_object.h"
#include "run/property_server.h"

using namespace zel;

bool ZelIsLegacyEngineModel(uint32_t modelId) { return ZelGetModelEngineKind(modelId) == 2; }

bool ZelIsCoreDevelopedRaw(uint32_t fileKind, uint32_t modelId) {
  return ZelIsRawFileKind(fileKind) && !ZelIsLegacyEngineModel(modelId);
}

bool ZelIsModelIndexAtLeast23Or76(uint32_t modelId) {
  // An index of 50 passes for a system camera, whose bound is 23, and fails for the rest, whose
  // bound is 76.
  return GetModelIndex(modelId) >= (ZelIsSystemCameraModel(modelId) ? 23u : 76u);
}

bool ZelIsModelIndexAtLeast79(uint32_t modelId, uint32_t flag) { return flag != 0 && GetModelIndex(modelId) >= 79; }

bool zel::DevelopsInLimitedMode(ICZelPropertyContainer& run) {
  return RunValuesOf(run).libraryLimitedMode != 0 || run.GetOr(prop::CachedImageLimitedMode, 0) != 0;
}

bool ZelUsesSecondPhotodiodes(ICZelPropertyContainer& settings) {
  // Without such an image the switches of the group do not count, even when one is on.
  if (settings.GetOr(prop::HasDualPhotodiodeImage, 0) == 0) return false;
  return std::ranges::any_of(kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>,
                             [&](ZelPropertyID id) { return settings.IsOn(id); });
}

CZelImage* ZelFindImageInArray(const CZelImageArray* images, uint32_t kind) {
  if (!images) return nullptr;
  // Empty entries are skipped, also with kind 0.
  for (const auto& image : *images)
    if (image && (kind == 0 || image->imageKind == kind)) return image.get();
  return nullptr;
}
