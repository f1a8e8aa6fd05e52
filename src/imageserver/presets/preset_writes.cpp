/*
 * Brings a host's choice of a Lookset and changes of its settings into the memory recipe. Once the
 * file is read, a choice copies the Lookset's block into the settings in use, and a change is
 * written into each target block. Before that, changes queue in the photo's pending state, from
 * where StoreEarlySettings moves them into the blocks.
 */
#include "imageserver/presets/preset_writes.h"

#include <algorithm>

#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "property/looksets.h"

namespace zel {
namespace {

void KeepForLater(std::vector<ZelEarlyPresetValue>& waiting, ZelEarlyPresetValue value) {
  std::erase_if(waiting,
                [&](const auto& earlier) { return earlier.lookset == value.lookset && earlier.id == value.id; });
  waiting.push_back(std::move(value));  // the last one written counts
}

bool OffersLookset(const PhotoState& photo, uint32_t lookset) {
  if (IsLooksetWithoutHDRMode(lookset) && IsDevelopedInHDRMode(photo)) return false;
  switch (lookset) {
    case kLooksetUser1:
    case kLooksetUser2:
    case kLooksetUser3:
      // Without a Lookset as shot the answer is kNoLookset, which equals none of the three.
      return lookset == photo.parse->GetOr(prop::AsShotLooksetID, kNoLookset);
    case kLookset135:
      return photo.parse->GetOr(prop::OffersLookset135, 0) != 0;
    case kLooksetFine:
      return photo.parse->GetOr(prop::OffersFineLookset, 0) != 0;
    case kLooksetCustom:
      // A preset file puts its Lookset into the memory recipe, so asking the parsed file alone
      // would miss it.
      return CZelCombinedRecipe(photo.recipes()).HasValue(kZelPropertyCustomLookset);
    default:
      return true;
  }
}

}  // namespace

bool TakeLooksetSettings(PhotoState& photo, uint32_t lookset) {
  if (!OffersLookset(photo, lookset)) return false;
  ZelPresetBlock block{};
  if (CZelCombinedRecipe(photo.recipes()).ReadRecord(ZelLooksetPropertyId(lookset), &block))
    ZelApplyPresetBlockToRecipe(*photo.memory, block);
  return true;
}

ZelError WritePresetParameter(PhotoState& photo, ZelPropertyID id, uint32_t size, const void* data) {
  if (!photo.status.parsed) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    const uint32_t chosen = photo.memory->GetOr(prop::LooksetID, kNoLookset);  // kNoLookset: the one the file will tell
    for (const uint32_t lookset : ZelPresetTargetList(chosen))
      KeepForLater(photo.pending.earlyPresets, {static_cast<int32_t>(lookset), id, {bytes, bytes + size}});
    // The id and size are not tested yet: StoreEarlySettings passes over a value that the block
    // refuses.
    return kZelError_None;
  }
  CZelCombinedRecipe view(photo.layers());
  uint32_t inUse = 0;
  if (const ZelError error = view.Get(prop::LooksetID, &inUse); error != kZelError_None) return error;
  for (const uint32_t lookset : ZelPresetTargetList(inUse)) {
    const ZelPropertyID blockId = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block{};
    if (!view.ReadRecord(blockId, &block)) return kZelError_DataMissing;  // a RAW photo has all of them
    ZelError error = ZelSetPresetBlockField(block, id, size, data);
    // The view supplied the whole block, so the fields that the host did not touch keep their
    // values.
    if (error == kZelError_None) error = photo.memory->SetPropertyData(blockId, 0, sizeof block, &block);
    if (error != kZelError_None) return error;
  }
  return kZelError_None;
}

}  // namespace zel
