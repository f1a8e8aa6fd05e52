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

// kNoLookset stands for the Lookset of a photo for which the host has chosen none: the stored one.
ZelPropertyID BlockIdOf(uint32_t lookset, ICZelPropertyContainer& stored) {
  return ZelLooksetPropertyId(lookset == kNoLookset ? stored.GetOr(prop::LooksetID, kNoLookset) : lookset);
}

void TakeSharpness(ZelPresetBlock& to, const ZelPresetBlock& from) {
  to.sharpnessStrength = from.sharpnessStrength;
  to.sharpnessFineness = from.sharpnessFineness;
  to.sharpnessThreshold = from.sharpnessThreshold;
  to.outputSharpness = from.outputSharpness;
}

// Sharpness was set back alone: the rest of these blocks stays, so they get it here, where the blocks as shot are
// known. Any other setting takes its whole block back.
void RevertSharpness(PhotoLayers& photo, PendingWork& pending, ICZelPropertyContainer& stored,
                     ICZelPropertyContainer& view) {
  for (const uint32_t lookset : pending.revertedPresets) {
    const ZelPropertyID id = BlockIdOf(lookset, stored);
    ZelPresetBlock captured, block;
    if (!ReadPresetBlock(*photo.atCapture, id, &captured) || !ReadPresetBlock(view, id, &block)) continue;
    TakeSharpness(block, captured);
    IfHeld(photo.memory->WriteRecord(id, block));
  }
  pending.revertedPresets.clear();
}

// The lowest black, in stops from the exposure base: -5 to -11.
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
  // Where the limits cross, the lower one counts.
  levels.middle = levels.middle <= lower ? lower : std::min(levels.middle, upper);
  levels.bitDepth = ZelClearBitDepthFlag(levels.bitDepth, kZelLevelsOfOtherPhoto);
}

// The legacy engine has no middle level of its own. It takes
//   middle = darkest + share * (white - darkest).
// Where that is less than half a stop from one end, the middle is set half a stop from that end, and the same equation
// tells the other end.
void FitLevelsToLegacyEngine(ZelPresetLevels& levels, uint32_t exposureBase) {
  constexpr double kFull = 16383;
  const double halfStop = std::sqrt(2.0);
  // The levels count on 14 bits, the exposure base on as many as they tell.
  const double base = kFull * exposureBase / (std::exp2(levels.bitDepth) - 1);
  const double lowest = std::exp2(LowestStop(base)) * base;
  const double share = base / (kFull - lowest);  // the exposure base as a part of the longest way from black to white
  const auto darkestFor = [&](double black) { return black != 0 ? black : lowest; };  // 0 counts as the lowest stop

  double white = std::clamp(levels.white, 0.0, kFull), black = std::clamp(levels.level1, 0.0, kFull);
  double darkest = darkestFor(black);
  double middle = darkest + share * (white - darkest);
  // Black can lie above white, and then it lies above the middle too.
  const bool isNearWhite = white < halfStop * std::max(darkest, middle);
  if (isNearWhite) {
    middle = white / halfStop;
    black = middle - (white - middle) * share / (1 - share);
    darkest = darkestFor(black);
  }
  const bool isNearBlack = middle < halfStop * darkest;
  if (isNearBlack) {
    middle = halfStop * darkest;
    white = middle + (middle - darkest) * (1 - share) / share;
  }
  const bool isSolved = std::isfinite(black) && std::isfinite(middle) && std::isfinite(white);
  if (!isSolved) return;  // as for a bit depth of 0
  const double shrink = std::min(kFull / white, 1.0);
  levels.level1 = std::max(black * shrink, 0.0);  // the equation can tell a black below 0
  levels.middle = middle * shrink;
  levels.white = std::min(white, kFull);
}

void RebasePastedLevels(PhotoLayers& photo, uint32_t pastedBase) {
  if (pastedBase == 0) return;  // nothing was pasted
  const uint32_t base = photo.parse->GetOr(prop::ExposureBase, 1200);
  const bool legacy = HasLegacyEngineModel(*photo.parse);
  ChangeLevels(*photo.memory, [&](ZelPresetLevels& levels) {
    RebaseLevels(levels, base, pastedBase);
    if (legacy) FitLevelsToLegacyEngine(levels, base);
  });
}

// A custom preset that came before the photo was read meets the photo's own. From a preset file it has contrast,
// colours and the strength of sharpening; a pasted one has everything but sharpness.
void MergeCustomPreset(CZelRecipe& memory, PendingWork& pending, ICZelPropertyContainer& stored) {
  ZelPresetBlock block, own;
  if (!ReadPresetBlock(memory, prop::PresetBlockCustom, &block)) return;
  const bool isFromPresetFile = ZelHasBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  if (!isFromPresetFile && !pending.pastedPreset) return;
  const bool hasOwn = ReadPresetBlock(stored, prop::PresetBlockCustom, &own);
  if (hasOwn && isFromPresetFile) {
    own.contrast = block.contrast;
    own.color1 = block.color1;
    own.color2 = block.color2;
    own.sharpnessStrength = block.sharpnessStrength;
    own.outputSharpness = block.outputSharpness;
    block = own;
  } else if (hasOwn) {
    TakeSharpness(block, own);
  }
  block.levels.bitDepth = ZelClearBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  IfHeld(memory.WriteRecord(prop::PresetBlockCustom, block));
  pending.pastedPreset = false;
}

void StoreEarlySettings(CZelRecipe& memory, PendingWork& pending, ICZelPropertyContainer& stored,
                        ICZelPropertyContainer& view) {
  for (const ZelEarlyPresetValue& early : pending.earlyPresets) {  // as written: two Looksets can have the same block
    const ZelPropertyID id = BlockIdOf(static_cast<uint32_t>(early.lookset), stored);
    ZelPresetBlock block;
    if (ReadPresetBlock(view, id, &block) &&
        ZelSetPresetBlockField(block, early.id, static_cast<uint32_t>(early.bytes.size()), early.bytes.data()) ==
            kZelError_None)
      memory.SetIfHeld(id, block);
  }
  pending.earlyPresets.clear();
}

// Rules and comparisons ask the single settings, which a change of the block does not reach. So those that differ from
// the block of the Lookset in use are brought up to date.
void CopyLooksetBlockToSettings(CZelRecipe& memory, ICZelPropertyContainer& view) {
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(view.GetOr(prop::LooksetID, kNoLookset)), &block)) return;
  block.levels.bitDepth = view.GetOr(prop::LevelRecord, {}).levels.bitDepth;  // a different one alone is no edit
  for (const ZelPropertyID id : kSettingsWith<OfLookset>) {
    const std::vector<uint8_t> single = ReadBytes(view, id);
    std::vector<uint8_t> value = single;
    const auto size = static_cast<uint32_t>(value.size());
    if (size != 0 && ZelGetPresetBlockField(block, id, size, value.data()) == kZelError_None && value != single)
      IfHeld(memory.SetPropertyData(id, 0, size, value.data()));
  }
}

}  // namespace

ZelLevelRange zel::ZelHalfStopLevelRange(uint32_t exposureBase, double black, double white) {
  const double base = exposureBase;
  const double floor = LowestStop(base);
  const double lowest = black > 0 ? std::max(std::log2(black / base), floor) : floor;
  return {std::exp2(lowest + 0.5) * base, white * std::exp2(-0.5)};
}

void zel::RefreshPresets(PhotoState& photo, ICZelPropertyContainer& stored, ICZelPropertyContainer& view) {
  if (photo.facts.isRaw()) {
    RevertSharpness(photo, photo.pending, stored, view);
    RebasePastedLevels(photo, photo.pending.pastedExposureBase);
    photo.pending.pastedExposureBase = 0;
    MergeCustomPreset(*photo.memory, photo.pending, stored);
  }
  if (!photo.pending.earlyPresets.empty()) StoreEarlySettings(*photo.memory, photo.pending, stored, view);
  if (photo.facts.isRaw()) CopyLooksetBlockToSettings(*photo.memory, view);
}
