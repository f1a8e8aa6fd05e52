#include "proc/detail/raw_noise/purple_fringes.h"

#include <algorithm>
#include <array>

#include "base/vectorised.h"
#include "proc/operation_tiles.h"

namespace zel {
namespace {

constexpr int32_t kReach = 8;  // from a pixel to either side of its edge; seams may be nearly as wide
// Green from which a place begins to count as very bright, and how much more makes it count fully.
constexpr int32_t kBright = 8192, kBrightRamp = 4096;

struct Colours {
  Plane<const uint16_t> red, green, blue;
};

// The pixels of a row and those up to kReach before and behind them, along the row or down the columns.
struct Line {
  std::array<const uint16_t*, 2 * kReach + 1> green;
  std::array<const uint16_t*, 3> red, blue;  // the first, the middle and the last
};

inline float Larger(float a, float b) { return a > b ? a : b; }
inline float GreenPerRed(int32_t green, int32_t red) { return static_cast<float>(green) / static_cast<float>(red + 1); }

ZEL_VECTORISED void LimitAlong(const Line line, uint16_t* red, uint16_t* blue, int32_t count) {
#pragma GCC ivdep
  for (int32_t x = 0; x < count; ++x) {
    uint16_t darkest = line.green[0][x], brightest = darkest;
#pragma GCC unroll 16
    for (size_t i = 1; i < line.green.size(); ++i) {
      const uint16_t other = line.green[i][x];
      darkest = other < darkest ? other : darkest, brightest = other > brightest ? other : brightest;
    }
    // An edge at which at least half of the light goes counts fully, one that loses a quarter not at all.
    const int32_t edge = std::min(brightest - kBright, 3 * brightest / 4 - darkest);
    const int32_t share = edge < 0 ? 0 : edge > kBrightRamp ? kBrightRamp : edge;
    const int32_t green = line.green[kReach][x], first = line.green.front()[x], last = line.green.back()[x];
    // Red alone is no seam of a lens, and what has less red beside its green than both sides is a blue thing.
    const float usual = Larger(GreenPerRed(first, line.red[0][x]), GreenPerRed(last, line.red[2][x]));
    const float lack = static_cast<float>(green) - Larger(usual, 1) * static_cast<float>(line.red[1][x]);
    const int32_t violet = line.blue[1][x] - green - static_cast<int32_t>(8 * Larger(lack, 0));
    const auto limited = [&](const std::array<const uint16_t*, 3>& colour, int32_t sofar) {
      const int32_t before = colour[0][x] - first, behind = colour[2][x] - last, own = colour[1][x];
      const int32_t sides = before > behind ? before : behind;
      const int32_t excess = own - green - (sides > 0 ? sides : 0), most = excess < 2 * violet ? excess : 2 * violet;
      const int32_t value = own - (most > 0 ? most : 0) * share / kBrightRamp;
      return static_cast<uint16_t>(value < sofar ? value : sofar);
    };
    red[x] = limited(line.red, red[x]);
    blue[x] = limited(line.blue, blue[x]);
  }
}

// From column x of row y on, in steps of (dx, dy); a step beyond the picture ends at its edge.
Line LineAt(const Colours& in, int32_t x, int32_t y, int32_t dx, int32_t dy) {
  const auto at = [&](Plane<const uint16_t> plane, int32_t i) {
    return plane.ClampedRow(y + i * dy) + ClampIndex(x + i * dx, plane.width());
  };
  Line line{.green = {},
            .red = {at(in.red, -kReach), at(in.red, 0), at(in.red, kReach)},
            .blue = {at(in.blue, -kReach), at(in.blue, 0), at(in.blue, kReach)}};
  for (int32_t i = -kReach; i <= kReach; ++i) line.green[static_cast<size_t>(i + kReach)] = at(in.green, i);
  return line;
}

void LimitRow(const Colours& in, int32_t left, int32_t right, int32_t y, uint16_t* red, uint16_t* blue) {
  LimitAlong(LineAt(in, left, y, 0, 1), red + left, blue + left, right - left);
  const int32_t innerEnd = std::min(right, in.green.width() - kReach);
  for (int32_t x = left; x < right;) {
    const int32_t count = x >= kReach && x < innerEnd ? innerEnd - x : 1;
    LimitAlong(LineAt(in, x, y, 1, 0), red + x, blue + x, count);
    x += count;
  }
}

}  // namespace

bool WantsFringeCorrection(CZelPropertyServer& run) { return run.GetOr(prop::PurpleFringeCorrection, 0) == 1; }

ZelError PurpleFringeOperation(const OperationCall& call) {
  CZelImage& picture = call.output;
  if (picture.planeCount < 3 || picture.bitsPerSample != 16) return kZelError_NullPointer;
  const Plane<uint16_t> red = picture.Samples<uint16_t>(0), blue = picture.Samples<uint16_t>(2);
  const int32_t width = red.width(), height = red.height();
  // Tiles read the colours of their neighbours as they were.
  const size_t samples = static_cast<size_t>(width) * static_cast<size_t>(height);
  const auto memory = MakePlaneBuffer<uint16_t>(2 * samples);
  const Plane<uint16_t> oldRed(memory.get(), ptrdiff_t{width} * 2, width, height);
  const Plane<uint16_t> oldBlue(memory.get() + samples, ptrdiff_t{width} * 2, width, height);
  Check(ParallelRows(height, [&](int32_t top, int32_t bottom) {
    for (int32_t y = top; y < bottom; ++y)
      std::copy_n(red[y], width, oldRed[y]), std::copy_n(blue[y], width, oldBlue[y]);
  }));
  const Colours in{oldRed, picture.Samples<const uint16_t>(1), oldBlue};
  struct NoTools {};
  return ForEachTile<NoTools>(call, AreaOf(call), [&](const Tile& tile, NoTools&) {
    for (int32_t y = tile.y; y < tile.y + tile.height; ++y)
      LimitRow(in, tile.x, tile.x + tile.width, y, red[y], blue[y]);
  });
}

}  // namespace zel
