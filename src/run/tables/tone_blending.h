// Newer cameras keep more above the white level than a tone table made for that level shows. Two tables are made, for
// the white level and for another one, and blended over the scale of the input.
#pragma once

#include <cstdint>
#include <span>

namespace zel {

// On 12 bits; white may lie above the scale.
struct ToneLevels {
  uint32_t black, middle, white;
};

// The white level of the second main table.
uint32_t StretchedWhite(uint32_t white);
// The white level of the second table from 12 to 14 bits.
uint32_t LimitedWhite(const ToneLevels& levels, int32_t exposureBase, uint32_t modelIndex);

// How much the first table counts at an input of 13 bits, in percent.
double BlendWeight(double input);

// The result takes the place of the first table.
void BlendToneTables(std::span<uint32_t> first, std::span<const uint32_t> second);
// The same from the second to the first table between the middle and the white level; the result never falls.
void BlendDepthTables(std::span<uint32_t> first, std::span<const uint32_t> second, const ToneLevels& levels);

}  // namespace zel
