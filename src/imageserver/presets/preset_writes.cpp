#include "imageserver/presets/preset_writes.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "property/looksets.h"
#include "run/computed_properties.h"

namespace zel {
namespace {

void KeepForLater(std::vector<ZelEarlyPresetValue>& waiting, ZelEarlyPresetValue value) {
  const auto known = std::ranges::find_if(
      waiting, [&](const auto& earlier) { return earlier.lookset == value.lookset && earlier.id == value.id; });
  if (known != waiting.end()) {
    *known = std::move(value);
  } else {
    waiting.push_back(std::move(value));
  }
}

}  // namespace

bool TakeLooksetSettings(PhotoState& photo, uint32_t lookset) {
  CZelCombinedRecipe view(photo.recipes());
  bool offered = true;
  if (lookset == kLooksetCustom) offered = view.HasValue(kZelPropertyCustomLookset);
  if (IsUserLookset(lookset)) offered = lookset == photo.parse->GetOr(prop::AsShotLooksetID, kNoLookset);
  if (lookset == kLooksetFine) offered = photo.parse->GetOr(prop::OffersFineLookset, 0) != 0;
  if (lookset == kLookset135) offered = photo.parse->GetOr(prop::OffersLookset135, 0) != 0;
  if (!offered || (IsLooksetWithoutHDRMode(lookset) && IsDevelopedInHDRMode(photo))) return false;
  if (ZelPresetBlock block{}; view.ReadRecord(ZelLooksetPropertyId(lookset), &block))
    ZelApplyPresetBlockToRecipe(*photo.memory, block);
  return true;
}

ZelError WritePresetParameter(PhotoState& photo, ZelPropertyID id, uint32_t size, const void* data) {
  if (!photo.status.parsed) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (const uint32_t lookset : ZelPresetTargetList(photo.memory->GetOr(prop::LooksetID, kNoLookset)))
      KeepForLater(photo.pending.earlyPresets, {static_cast<int32_t>(lookset), id, {bytes, bytes + size}});
    return kZelError_None;
  }
  uint32_t lookset = 0;
  if (const ZelError error = ZelGetComputedPropertyData(photo.layers(), prop::LooksetID, 0, sizeof lookset, &lookset);
      error != kZelError_None)
    return error;
  for (const uint32_t target : ZelPresetTargetList(lookset)) {
    const ZelPropertyID place = ZelLooksetPropertyId(target);
    ZelPresetBlock block{};
    CZelCombinedRecipe view(photo.layers());
    if (!view.ReadRecord(place, &block)) return kZelError_DataMissing;
    ZelError error = ZelSetPresetBlockField(block, id, size, data);
    if (error == kZelError_None) error = photo.memory->SetPropertyData(place, 0, sizeof block, &block);
    if (error != kZelError_None) return error;
  }
  return kZelError_None;
}

}  // namespace zel
