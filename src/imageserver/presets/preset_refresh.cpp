#include "imageserver/presets/preset_refresh.h"

#include "imageserver/presets/pasted_levels.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/state/layer_values.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// kNoLookset: the host had chosen none, so the stored one counts.
ZelPropertyID BlockIdOf(uint32_t lookset, ICZelPropertyContainer& stored) {
  return ZelLooksetPropertyId(lookset == kNoLookset ? stored.GetOr(prop::LooksetID, kNoLookset) : lookset);
}

void TakeSharpness(ZelPresetBlock& to, const ZelPresetBlock& from) {
  to.sharpnessStrength = from.sharpnessStrength;
  to.sharpnessFineness = from.sharpnessFineness;
  to.sharpnessThreshold = from.sharpnessThreshold;
  to.outputSharpness = from.outputSharpness;
}

// Where the host has set sharpness back, the block gets that of the shot and keeps the rest.
void RevertSharpness(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  for (const uint32_t lookset : photo.pending.revertedPresets) {
    const ZelPropertyID id = BlockIdOf(lookset, stored);
    ZelPresetBlock captured, block;
    if (!ReadPresetBlock(*photo.atCapture, id, &captured) || !ReadPresetBlock(view, id, &block)) continue;
    TakeSharpness(block, captured);
    IfHeld(photo.memory->WriteRecord(id, block));
  }
  photo.pending.revertedPresets.clear();
}

// A custom preset can come before the photo is read. What it lacks it gets from the photo's own one.
void CompleteCustomPreset(PhotoState& photo, ICZelPropertyContainer& stored) {
  ZelPresetBlock brought, own;
  if (!ReadPresetBlock(*photo.memory, prop::PresetBlockCustom, &brought)) return;
  if (!ReadPresetBlock(stored, prop::PresetBlockCustom, &own)) own = brought;
  const bool isOfPresetFile = ZelHasBitDepthFlag(brought.levels.bitDepth, kZelLevelsToReplace);
  if (isOfPresetFile) {  // it brings contrast, colours and the strength of sharpness only
    ZelPresetBlock complete = own;
    complete.contrast = brought.contrast;
    complete.color1 = brought.color1;
    complete.color2 = brought.color2;
    complete.sharpnessStrength = brought.sharpnessStrength;
    complete.outputSharpness = brought.outputSharpness;
    complete.levels.bitDepth = ZelClearBitDepthFlag(own.levels.bitDepth, kZelLevelsToReplace);
    IfHeld(photo.memory->WriteRecord(prop::PresetBlockCustom, complete));
  } else if (photo.pending.pastedPreset) {  // it brings all but sharpness
    ZelPresetBlock complete = brought;
    TakeSharpness(complete, own);
    IfHeld(photo.memory->WriteRecord(prop::PresetBlockCustom, complete));
  }
  photo.pending.pastedPreset = false;
}

void StoreEarlySettings(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  for (const ZelEarlyPresetValue& early : photo.pending.earlyPresets) {
    const ZelPropertyID id = BlockIdOf(static_cast<uint32_t>(early.lookset), stored);
    const auto size = static_cast<uint32_t>(early.bytes.size());
    ZelPresetBlock block;
    if (ReadPresetBlock(view, id, &block) &&
        ZelSetPresetBlockField(block, early.id, size, early.bytes.data()) == kZelError_None)
      photo.memory->SetIfHeld(id, block);
  }
  photo.pending.earlyPresets.clear();
}

// The steps above change blocks, but rules and comparisons ask the single settings. Those that differ from the block of
// the Lookset in use are brought up to date; the others stay untouched, as writing them would make them edits.
void CopyLooksetBlockToSettings(CZelRecipe& memory, ICZelPropertyContainer& view) {
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(view.GetOr(prop::LooksetID, kNoLookset)), &block)) return;
  block.levels.bitDepth = view.GetOr(prop::LevelRecord, {}).levels.bitDepth;  // no setting, so never a difference
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) {
    const std::vector<uint8_t> single = ReadBytes(view, id);
    std::vector<uint8_t> value = single;
    const auto size = static_cast<uint32_t>(value.size());
    if (size != 0 && ZelGetPresetBlockField(block, id, size, value.data()) == kZelError_None && value != single)
      IfHeld(memory.SetPropertyData(id, 0, size, value.data()));
  }
}

}  // namespace

void RefreshPresets(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  const bool isRaw = photo.facts.isRaw();
  if (isRaw) {
    RevertSharpness(photo, stored, view);
    FitPastedLevels(photo);
    CompleteCustomPreset(photo, stored);
  }
  StoreEarlySettings(photo, stored, view);
  if (isRaw) CopyLooksetBlockToSettings(*photo.memory, view);
}

}  // namespace zel
