/*
 * Finds the property that holds the preset block of a Lookset, and reads blocks and bit depths so
 * that odd input ends in defaults. An unknown Lookset gives the id 0, which ReadPresetBlock takes
 * as a block that is not there, so callers can pass the result of the lookup straight on. Nothing
 * is kept between calls: each answer comes from the settings handed in and, for the blocks to
 * write, from the process-wide choice of settings per Lookset.
 */
#include "imageserver/presets/preset_blocks.h"

#include <algorithm>

#include "base/numbers.h"
#include "property/looksets.h"
#include "property/process_wide.h"

namespace zel {

ZelPropertyID ZelLooksetPropertyId(uint32_t lookset) {
  constexpr struct {  // each also stands in ZelPresetTargetList
    uint32_t lookset;
    ZelPropertyID block;
  } kBlocks[] = {{kLooksetUser1, kZelPropertyPresetBlockUser},
                 {kLooksetUser2, kZelPropertyPresetBlockUser},
                 {kLooksetUser3, kZelPropertyPresetBlockUser},
                 {kLooksetStandard, kZelPropertyPresetBlockStandard},
                 {kLooksetPortrait, kZelPropertyPresetBlockPortrait},
                 {kLooksetLandscape, kZelPropertyPresetBlockLandscape},
                 {kLooksetNeutral, kZelPropertyPresetBlockNeutral},
                 {kLooksetExact, kZelPropertyPresetBlockExact},
                 {kLooksetMonochrome, kZelPropertyPresetBlockMonochrome},
                 {kLookset135, kZelPropertyPresetBlock135},
                 {kLooksetFine, kZelPropertyPresetBlockFine},
                 {kLooksetAsShot, kZelPropertyPresetBlockAsShot},
                 {kLooksetCustom, kZelPropertyPresetBlockCustom}};
  for (const auto& known : kBlocks)
    if (known.lookset == lookset) return known.block;
  return static_cast<ZelPropertyID>(0);
}

ZelPropertyID BlockOfChosenLookset(ICZelPropertyContainer& settings) {
  return ZelLooksetPropertyId(settings.GetOr(prop::LooksetID, kLooksetAsShot));
}

std::vector<ZelPropertyID> BlocksToWrite(ICZelPropertyContainer& settings) {
  if (ZelGetSettingsPerLookset() != 0) return {BlockOfChosenLookset(settings)};
  return {kSettingsWith<PresetBlock>.begin(), kSettingsWith<PresetBlock>.end()};
}

bool HoldsPresetBlock(ICZelPropertyContainer& settings) {
  return std::ranges::any_of(kSettingsWith<PresetBlock>, [&](ZelPropertyID id) { return settings.HasValue(id); });
}

bool ReadPresetBlock(ICZelPropertyContainer& settings, ZelPropertyID id, ZelPresetBlock* block) {
  *block = {};
  block->levels = kZelDefaultPresetLevels;
  return id != 0 && settings.ReadRecord(id, block);
}

double PlainBitDepth(double bitDepth) {
  constexpr double kBeyondMarks = 0x80000000;  // the depth and its marks lie below
  // Written as a negation so that NaN, for which both comparisons are false, also gets the
  // default.
  if (!(bitDepth >= 0 && bitDepth < kBeyondMarks)) return kZelDefaultPresetLevels.bitDepth;
  const double plain =
      ZelClearBitDepthFlag(ZelClearBitDepthFlag(bitDepth, kZelLevelsToReplace), kZelLevelsOfOtherPhoto);
  // A mark without a depth leaves 0 here. That would make the scale 2^0 - 1 = 0, by which
  // FitLevelsToLegacyEngine divides.
  return ToInt(plain) == 0 ? kZelDefaultPresetLevels.bitDepth : plain;
}

}  // namespace zel
