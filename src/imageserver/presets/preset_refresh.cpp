#include "imageserver/presets/preset_refresh.h"

#include <algorithm>
#include <cmath>

#include "camera/raw_levels.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/state/layer_values.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

ZelPropertyID PlaceOf(uint32_t lookset, ICZelPropertyContainer& stored) {
  if (lookset == kNoLookset) lookset = stored.GetOr(prop::LooksetID, lookset);
  return ZelLooksetPropertyId(lookset);
}

void RevertDetails(PhotoLayers& photo, PendingWork& pending, ICZelPropertyContainer& stored,
                   ICZelPropertyContainer& view) {
  for (const uint32_t lookset : kZelPresetOrder) {
    if (std::ranges::count(pending.revertedPresets, lookset) == 0) continue;
    const ZelPropertyID place = PlaceOf(lookset, stored);
    ZelPresetBlock captured, own;
    if (!ReadPresetBlock(*photo.atCapture, place, &captured) || !ReadPresetBlock(view, place, &own)) continue;
    own.sharpnessStrength = captured.sharpnessStrength;
    own.sharpnessFineness = captured.sharpnessFineness;
    own.sharpnessThreshold = captured.sharpnessThreshold;
    own.outputSharpness = captured.outputSharpness;
    IfHeld(photo.memory->WriteRecord(place, own));
  }
  pending.revertedPresets.clear();
}

// How many stops below the exposure base black lies.
double LowestStop(double base) {
  double stop = -5;
  for (double limit = 128; base > limit && stop > -11; limit *= 2) --stop;
  return stop;
}

// Levels count from the exposure base of the photo that they were made for.
void RebaseLevels(ZelPresetLevels& levels, uint32_t base, uint32_t pastedBase) {
  if (!ZelHasBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto)) return;
  const auto [lower, upper] = ZelHalfStopLevelRange(base, levels.level1, levels.white);
  levels.middle *= static_cast<double>(base) / pastedBase;
  levels.middle = levels.middle <= lower ? lower : std::min(levels.middle, upper);  // where both cross, the lower one
  levels.bitDepth = ZelClearBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto);
}

// The legacy engine has no middle level of its own: it lies at a fixed share between black and white, and these give
// way where it comes nearer to them than half a stop.
void FitLevelsToLegacyEngine(ZelPresetLevels& levels, uint32_t exposureBase) {
  constexpr double kFull = 16383;
  const double halfStop = std::sqrt(2.0);
  const double base = kFull * exposureBase / (std::exp2(levels.bitDepth) - 1);
  const double lowest = std::exp2(LowestStop(base)) * base;
  const double share = base / (kFull - lowest);
  double white = std::clamp(levels.white, 0.0, kFull), black = std::clamp(levels.level1, 0.0, kFull);
  const bool hadBlack = black != 0;
  const double start = hadBlack ? black : lowest;

  double middle = (white - start) * share + start;
  if (white < halfStop * std::max(start, middle)) {
    middle = white / halfStop;
    black = middle - (white - middle) * share / (1 - share);
  }
  if (const double floor = black != 0 ? black : lowest; middle < halfStop * floor) {
    middle = halfStop * floor;
    white = middle + (middle - (hadBlack ? black : lowest)) * (1 - share) / share;
  }
  const double shrink = std::min(kFull / white, 1.0);
  const bool hasRoom = std::isfinite(black) && std::isfinite(middle) && std::isfinite(white);
  if (!hasRoom) return;
  levels.level1 = std::max(black * shrink, 0.0);
  levels.middle = middle * shrink;
  levels.white = std::min(white, kFull);
}

void RebasePastedLevels(PhotoLayers& photo, uint32_t pastedBase) {
  uint32_t base = 0;
  if (pastedBase == 0 || !photo.parse || photo.parse->Get(prop::ExposureBase, &base) != kZelError_None) return;
  const bool legacy = HasLegacyEngineModel(*photo.parse);
  ChangeLevels(*photo.memory, [&](ZelPresetLevels& levels) {
    RebaseLevels(levels, base, pastedBase);
    if (legacy) FitLevelsToLegacyEngine(levels, base);
  });
}

// A custom preset that came before the photo was read meets the photo's own. Of one that is marked to be replaced, as
// from a look file, only contrast, colour and the strength of sharpening stay; a pasted one replaces all but sharpness.
void MergeCustomPreset(CZelRecipe& memory, PendingWork& pending, ICZelPropertyContainer& stored) {
  ZelPresetBlock block, own;
  if (!ReadPresetBlock(memory, prop::PresetBlockCustom, &block)) return;
  const bool replaced = ZelHasBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  if (!replaced && !pending.pastedPreset) return;
  const bool hasOwn = ReadPresetBlock(stored, prop::PresetBlockCustom, &own);
  if (hasOwn && replaced) {
    own.outputSharpness = block.outputSharpness;
    own.contrast = block.contrast;
    own.color1 = block.color1;
    own.color2 = block.color2;
    own.sharpnessStrength = block.sharpnessStrength;
    block = own;
  } else if (hasOwn) {
    block.outputSharpness = own.outputSharpness;
    block.sharpnessStrength = own.sharpnessStrength;
    block.sharpnessFineness = own.sharpnessFineness;
    block.sharpnessThreshold = own.sharpnessThreshold;
  }
  block.levels.bitDepth = ZelClearBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  IfHeld(memory.WriteRecord(prop::PresetBlockCustom, block));
  pending.pastedPreset = false;
}

void StoreEarlySettings(CZelRecipe& memory, PendingWork& pending, ICZelPropertyContainer& stored,
                        ICZelPropertyContainer& view) {
  for (const uint32_t lookset : kZelPresetOrder) {
    const ZelPropertyID place = PlaceOf(lookset, stored);
    ZelPresetBlock block;
    bool changed = false;
    if (!ReadPresetBlock(view, place, &block)) continue;
    for (const ZelEarlyPresetValue& early : pending.earlyPresets)
      if (static_cast<uint32_t>(early.lookset) == lookset)
        changed |= ZelSetPresetBlockField(block, early.id, static_cast<uint32_t>(early.bytes.size()),
                                          early.bytes.data()) == kZelError_None;
    if (changed) memory.SetIfHeld(place, block);
  }
  pending.earlyPresets.clear();
}

// Rules, comparisons and whoever gets the settings ask the single values, which stay behind when the Lookset or its
// block is set back.
void FollowLookset(CZelRecipe& memory, ICZelPropertyContainer& view) {
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, PlaceOf(kNoLookset, view), &block)) return;
  block.levels.bitDepth = view.GetOr(prop::LevelRecord, {}).levels.bitDepth;  // alone it makes no edit
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) {
    const std::vector<uint8_t> single = ReadBytes(view, id);
    std::vector<uint8_t> value = single;
    const auto size = static_cast<uint32_t>(value.size());
    if (size != 0 && ZelGetPresetBlockField(block, id, size, value.data()) == kZelError_None && value != single)
      IfHeld(memory.SetPropertyData(id, 0, size, value.data()));
  }
}

}  // namespace

ZelLevelRange ZelHalfStopLevelRange(uint32_t exposureBase, double black, double white) {
  const double base = exposureBase;
  const double floor = LowestStop(base);
  const double lowest = black > 0 ? std::max(std::log2(black / base), floor) : floor;
  return {std::exp2(lowest + 0.5) * base, white * std::exp2(-0.5)};
}

void zel::RefreshPresets(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  if (photo.facts.isRaw()) {
    RevertDetails(photo, photo.pending, stored, view);
    RebasePastedLevels(photo, photo.pending.pastedExposureBase);
    photo.pending.pastedExposureBase = 0;
    MergeCustomPreset(*photo.memory, photo.pending, stored);
  }
  if (!photo.pending.earlyPresets.empty()) StoreEarlySettings(*photo.memory, photo.pending, stored, view);
  if (photo.facts.isRaw()) FollowLookset(*photo.memory, view);
}
