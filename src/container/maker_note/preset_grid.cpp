/*
 * Unpacks a cube of packed luma and chroma numbers into planes of red, green and blue behind a
 * header of five numbers. For each point PackedIndex finds the stored number, whose ten-bit parts
 * are scaled, converted with one of two sets of coefficients, rounded and limited.
 */
#include "container/maker_note/preset_grid.h"

#include <algorithm>

namespace zel {
namespace {

struct Coefficients {
  double redFromV, greenFromU, greenFromV, blueFromU;
};
constexpr Coefficients kFirst = {1.40160739, 0.34400018, 0.71439421, 1.722};
constexpr Coefficients kSecond = {1.40234375, 0.34375, 0.71484375, 1.7734375};

// Where a point stands in the packed grid. That of 10 points is stored in eight blocks of 5 x 5 x 5.
uint32_t PackedIndex(uint32_t i, uint32_t j, uint32_t k, uint32_t points) {
  if (points != 10) return (i * points + j) * points + k;
  // Blocks begin 129, 257 and 513 numbers apart along k, j and i, so the last point (9, 9, 9) is
  // at 124 + 899 = 1023 and 1024 numbers are needed, not 1000.
  return 25 * (i % 5) + 5 * (j % 5) + k % 5 + 513 * (i / 5) + 257 * (j / 5) + 129 * (k / 5);
}

// Moves bit 9 into the sign and drops higher bits, so callers need no mask: 0x3FF gives -1, 0x200
// gives -512.
double SignedTenBits(uint32_t bits) { return static_cast<int32_t>(bits << 22) >> 22; }

}  // namespace

MakerNoteLooksetGrid UnpackPresetGrid(ByteView packed, uint32_t kind, uint32_t points, GridConversion conversion) {
  const size_t count = size_t{points} * points * points;
  MakerNoteLooksetGrid grid(5 + 3 * count);
  std::ranges::copy(std::initializer_list<uint32_t>{1, kind, 3, points, static_cast<uint32_t>(12 * count)},
                    grid.begin());
  const Coefficients& c = conversion.second ? kSecond : kFirst;
  const double scale = conversion.halved ? 0.5 : 1, maximum = conversion.maximum;
  // Limiting comes before the conversion, as a negative number must not be turned into an unsigned
  // one.
  const auto store = [maximum](double value) { return static_cast<uint32_t>(std::clamp(value + 0.5, 0.0, maximum)); };
  uint32_t* red = grid.data() + 5;
  for (uint32_t k = 0; k < points; ++k)
    for (uint32_t j = 0; j < points; ++j)
      for (uint32_t i = 0; i < points; ++i, ++red) {
        // Numbers past the end of the data count as 0, which comes out black.
        const uint32_t point = packed.GetOr<uint32_t>(4 * PackedIndex(i, j, k, points), 0);
        const double y = scale * (point >> 20 & 0x3FF), u = scale * SignedTenBits(point >> 10),
                     v = scale * SignedTenBits(point);
        red[0] = store(y + c.redFromV * v);
        red[count] = store(y - c.greenFromU * u - c.greenFromV * v);
        red[2 * count] = store(y + c.blueFromU * u);
      }
  return grid;
}

}  // namespace zel
