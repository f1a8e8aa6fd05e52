/*
 * Makes colour profiles and grids from users' presets and from changes along the hue axes. A
 * preset is read first, for its version decides the path: version 1 holds finished tables, later
 * ones are put together into a ColourFormula. Each source can become a profile for a colour space
 * or a grid of 33 points. Null is the answer whenever a preset cannot be read, a needed part is
 * missing or there is nothing to change.
 */
#include "colour/looks/user_profiles.h"

#include <algorithm>
#include <cmath>

#include "colour/looks/own_looks.h"
#include "colour/profiles/grid_profile.h"
#include "platform/profiledata/colour_formula.h"

namespace zel {
namespace {

using Preset = CZelCustomLKData;

// What a preset of version 2 to 4 does to colours. Only the matrix must be there.
std::optional<ColourFormula> FormulaOf(const Preset& preset, bool srgb) {
  if (preset.version < 2) return {};
  const auto curves = [&](uint32_t tag) {
    const ByteView block = preset.GetBlock(tag);
    // A block that is absent or of another size counts as default curves. One of the right size
    // that does not read makes the whole formula fail.
    return block.size() == ChannelCurves::kBytes ? ChannelCurves::Read(block) : ChannelCurves();
  };
  const auto hues = [&](uint32_t tag, uint32_t quadruples) {
    ByteView block = preset.GetBlock(tag);
    return block.empty() ? HueTable() : HueTable::Read(block, {.mostQuadruples = quadruples, .packed = false});
  };
  // Version 2 has neither middle curves nor first hues, so defaults take their places.
  const bool extended = preset.version >= 3;
  const auto matrix = ColourMatrix::Read(preset.GetBlock(srgb ? Preset::kRowsTag1 : Preset::kRowsTag2));
  const auto first = curves(Preset::kBlockATag), last = curves(Preset::kBlockBTag);
  const auto middle = extended ? curves(Preset::kBlockCTag) : ChannelCurves();
  const auto firstHues = extended ? hues(srgb ? Preset::kDataETag1 : Preset::kDataETag2, 5) : HueTable();
  const auto secondHues = hues(srgb ? Preset::kDataDTag1 : Preset::kDataDTag2, 4);
  if (!first || !matrix || !middle || !firstHues || !secondHues || !last) return {};
  return ColourFormula{*first, *matrix, *middle, *firstHues, *secondHues, *last};
}

// Presets of version 1 are a table for each colour space.
ByteView TableBlockOf(const Preset& preset, bool srgb) {
  const Preset::Bytes& table = preset.tables[srgb ? 0 : 1];
  return table ? ByteView(*table) : ByteView();
}

std::optional<HueTable> HueTableOf(ZelHueAxisChanges axes) {
  // Tested before rounding, so a saturation of 0.04 still gives a table although it rounds to 0.
  if (std::ranges::all_of(axes, [](const auto& a) { return a.hue == 0 && a.saturation == 0 && a.luminance == 0; }))
    return {};
  const auto whole = [](double value) { return std::isfinite(value) ? std::trunc(value + 0.5) : 0; };
  // Hues become whole numbers and the other two tenths: 12.6 gives 13 and 0.26 gives 0.3. Values
  // that are not finite become 0.
  for (auto& [hue, saturation, luminance] : axes)
    hue = whole(hue), saturation = whole(saturation * 10) / 10, luminance = whole(luminance * 10) / 10;
  return HueTable(HueAxesWith(axes));
}

}  // namespace

ZelRef<CZelProfile> BuildLooksetProfileFromCustomPreset(uint32_t colourSpace, Preset& preset) {
  if (preset.ReadCustomPresetFile() != kZelError_None) return nullptr;
  // From here on the table's own colour space counts; the argument has only chosen which of the
  // two tables is read.
  if (preset.version == 1) return WrapPresetProfile(TableBlockOf(preset, colourSpace == kSrgbSpace));
  const auto formula = FormulaOf(preset, colourSpace == kSrgbSpace);
  return formula ? MakeGridProfile(PresetSpaceOf(colourSpace), *formula) : nullptr;
}

ZelRef<CZelProfile> BuildLooksetGridFromCustomPreset(uint32_t colourSpace, Preset& preset) {
  if (preset.ReadCustomPresetFile() != kZelError_None) return nullptr;
  // No space is handed on to the grid; the argument only selects the tables or blocks.
  if (preset.version == 1) return ConvertPresetGrid17(TableBlockOf(preset, colourSpace == kSrgbSpace));
  const auto formula = FormulaOf(preset, colourSpace == kSrgbSpace);
  return formula ? MakeGrid33(*formula) : nullptr;
}

ZelRef<CZelProfile> WrapPresetProfile(ByteView block) {
  const auto read = PresetTableBlock::Read(block);
  return read ? MakeGridProfile(PresetSpaceOf(read->colourSpace), read->table) : nullptr;
}

ZelRef<CZelProfile> ConvertPresetGrid17(ByteView block) {
  const auto read = PresetTableBlock::Read(block);
  // Asks for 10 points or more, which WrapPresetProfile does not, so a small table can give a
  // profile but no grid.
  return read && read->table.points() >= 10 ? MakeGrid33(read->table) : nullptr;
}

ZelRef<CZelProfile> BuildColorAdjustProfile(uint32_t colourSpace, const ZelHueAxisChanges& axes) {
  const auto table = HueTableOf(axes);
  // Unlike the presets above, the colour space goes on as given, without PresetSpaceOf.
  return table ? MakeGridProfile(colourSpace, *table) : nullptr;
}

ZelRef<CZelProfile> BuildColorAdjustGrid(const ZelHueAxisChanges& axes) {
  const auto table = HueTableOf(axes);
  return table ? MakeGrid33(*table) : nullptr;
}

}  // namespace zel
