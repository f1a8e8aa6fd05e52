#include "imageserver/presets/preset_refresh.h"

#include <algorithm>
#include <cmath>

#include "camera/raw_levels.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/presets/preset_blocks.h"

using namespace zel;

namespace {

constexpr uint32_t kCurrentLookset = 0xFFFFFFFF;

ZelPropertyID PlaceOf(uint32_t lookset, ICZelPropertyContainer& stored) {
  if (lookset == kCurrentLookset) lookset = stored.GetOr(prop::LooksetID, lookset);
  return ZelLooksetPropertyId(static_cast<int32_t>(lookset));
}

void RevertDetails(CZelImageServer& s, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  for (const uint32_t lookset : kZelPresetOrder) {
    if (std::find(s.revertedPresets.begin(), s.revertedPresets.end(), lookset) == s.revertedPresets.end()) continue;
    const ZelPropertyID place = PlaceOf(lookset, stored);
    ZelPresetBlock captured, own;
    if (!ReadPresetBlock(*s.atCapture, place, &captured) || !ReadPresetBlock(view, place, &own)) continue;
    own.sharpnessStrength = captured.sharpnessStrength;
    own.sharpnessFineness = captured.sharpnessFineness;
    own.sharpnessThreshold = captured.sharpnessThreshold;
    own.outputSharpness = captured.outputSharpness;
    (void)WriteRecord(*s.memory, place, own);
  }
  s.revertedPresets.clear();
}

// Levels count from the exposure base of the photo that they were made for.
void RebaseLevels(ZelPresetLevels& levels, uint32_t base, uint32_t pastedBase) {
  if (!ZelHasBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto)) return;
  const auto [lower, upper] = ZelHalfStopLevelRange(base, levels.level1, levels.white);
  levels.middle *= static_cast<double>(base) / pastedBase;
  levels.middle = levels.middle <= lower ? lower : std::min(levels.middle, upper);
  levels.bitDepth = ZelClearBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto);
}

void RebasePastedLevels(CZelImageServer& s) {
  const uint32_t pastedBase = std::exchange(s.pastedExposureBase, 0);
  uint32_t base = 0;
  if (pastedBase == 0 || !s.parse || s.parse->Get(prop::ExposureBase, &base) != kZelError_None) return;
  ZelLevelRecord record{};
  if (ReadRecord(*s.memory, kZelPropertyLevelRecord, &record)) {
    RebaseLevels(record.levels, base, pastedBase);
    (void)WriteRecord(*s.memory, kZelPropertyLevelRecord, record);
  }
  for (const uint32_t lookset : kZelPresetOrder) {
    const ZelPropertyID place = ZelLooksetPropertyId(static_cast<int32_t>(lookset));
    ZelPresetBlock block;
    if (!ReadPresetBlock(*s.memory, place, &block)) continue;
    RebaseLevels(block.levels, base, pastedBase);
    (void)WriteRecord(*s.memory, place, block);
  }
}

// A custom preset belongs to its photo: of a pasted one only some settings are taken over.
void MergeCustomPreset(CZelImageServer& s, ICZelPropertyContainer& stored) {
  ZelPresetBlock block, own;
  if (!ReadPresetBlock(*s.memory, kZelPropertyPresetBlockCustom, &block)) return;
  const bool replaced = ZelHasBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  const bool pasted = std::exchange(s.pastedPreset, false);
  if (!replaced && !pasted) return;
  const ZelPresetBlock kept = block;
  const bool hasOwn = ReadPresetBlock(stored, kZelPropertyPresetBlockCustom, &own);
  if (hasOwn && replaced) block = own;
  block.outputSharpness = kept.outputSharpness;
  block.contrast = kept.contrast;
  block.color1 = kept.color1;
  block.color2 = kept.color2;
  block.sharpnessStrength = kept.sharpnessStrength;
  if (hasOwn && !replaced) {
    block.outputSharpness = own.outputSharpness;
    block.sharpnessStrength = own.sharpnessStrength;
    block.sharpnessFineness = own.sharpnessFineness;
    block.sharpnessThreshold = own.sharpnessThreshold;
  }
  block.levels.bitDepth = ZelClearBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  (void)WriteRecord(*s.memory, kZelPropertyPresetBlockCustom, block);
}

void StoreEarlySettings(CZelImageServer& s, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  for (const uint32_t lookset : kZelPresetOrder) {
    const ZelPropertyID place = PlaceOf(lookset, stored);
    ZelPresetBlock block;
    bool changed = false;
    if (!ReadPresetBlock(view, place, &block)) continue;
    for (const ZelEarlyPresetValue& early : s.earlyPresets)
      if (static_cast<uint32_t>(early.lookset) == lookset)
        changed |= ZelSetPresetBlockField(block, early.id, static_cast<uint32_t>(early.bytes.size()),
                                          early.bytes.data()) == kZelError_None;
    if (changed) (void)s.memory->SetPropertyData(place, 0, sizeof block, &block);
  }
  s.earlyPresets.clear();
}

}  // namespace

ZelLevelRange ZelHalfStopLevelRange(uint32_t exposureBase, double black, double white) {
  const double base = exposureBase;
  double floor = -5;
  for (uint32_t limit = 128; exposureBase > limit && floor > -11; limit *= 2) --floor;
  const double lowest = black > 0 ? std::max(std::log2(black / base), floor) : floor;
  return {std::exp2(lowest + 0.5) * base, white * std::exp2(-0.5)};
}

void RefreshPresets(CZelImageServer& server, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  if (ZelIsRawFileKind(server.fileKind)) {
    RevertDetails(server, stored, view);
    RebasePastedLevels(server);
    MergeCustomPreset(server, stored);
  }
  if (!server.earlyPresets.empty()) StoreEarlySettings(server, stored, view);
}
