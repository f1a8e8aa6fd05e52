// Looksets that the user registered in the camera: a block in the maker note holds two scrambled colour grids for each.
#pragma once

#include <optional>
#include <span>

#include "container/maker_note/preset_grid.h"

namespace zel {

// How the grids are scrambled. The library knows no tables; without them no grid can be read, and the shot develops
// with the standard Lookset.
struct PresetScrambling {
  std::span<const uint8_t> tableA, tableB;
  uint8_t constant = 0;
  uint32_t seeds[2][2] = {};  // for blocks of the first kind and all later ones, for grid 1 and 2
};

// Scrambles and descrambles.
void DescrambleMakerNoteBlock(std::span<uint8_t> bytes, uint32_t seed, const PresetScrambling& scrambling);

struct PresetGrids {
  MakerNoteLooksetGrid sRGB, other;
};
// `slot` is 0x41, 0x42 or 0x43, `style` the Lookset on which the preset builds. Nothing when a grid cannot be read.
std::optional<PresetGrids> DecodeMakerNotePresets(ByteView block, uint32_t slot, uint32_t style, uint32_t modelID,
                                                  const PresetScrambling& scrambling = {});
// The same for the large blocks alone.
std::optional<PresetGrids> DecodeLargeMakerNotePresets(ByteView block, uint32_t slot, uint32_t style, uint32_t modelID,
                                                       const PresetScrambling& scrambling = {});

}  // namespace zel
