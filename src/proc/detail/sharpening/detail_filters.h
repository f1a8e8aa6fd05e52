// The filters that prepare the search for detail. They work on a tile of the picture that stays in the cache.
#pragma once

#include <vector>

#include "base/plane.h"
#include "base/scratch.h"
#include "camera/sharpening_block.h"
#include "run/property_server.h"

namespace zel::sharpening {

inline constexpr int32_t kTileWidth = 1024, kTileHeight = 64;
// How far the filters reach together. Every plane of a tile has these columns and rows around it, at negative places
// and beyond its size.
inline constexpr int32_t kReachX = 8, kReachY = 4;
// From one row of such a plane to the next, in samples.
inline constexpr int32_t kTileStride = kTileWidth + 2 * kReachX;

using TilePlane = Plane<uint16_t>;

// Planes that the block does not ask for are empty.
struct Tile {
  int32_t x = 0, y = 0;  // in the picture
  TilePlane level;       // the luminance on the scale of the tone table
  TilePlane gain;        // for shadows and highlights
  TilePlane horizontalLow, verticalLow;
  TilePlane horizontalHigh, rapc, activity;  // signed
};

// The sum of seven samples that lie `step` apart. A block can hold any weights; sums that do not fit wrap.
template <class Sample>
inline int32_t Weigh(const Sample* centre, ptrdiff_t step, const ZelSharpTaps& taps) {
  uint32_t sum = 0;
#pragma GCC unroll 7
  for (ptrdiff_t i = 0; i < 7; ++i)
    sum += static_cast<uint32_t>(taps[static_cast<size_t>(i)]) * static_cast<uint32_t>(centre[(i - 3) * step]);
  return static_cast<int32_t>(sum);
}

// Memory for the planes of one tile after the other.
class TileMemory {
 public:
  TilePlane Take(size_t which, int32_t width, int32_t height);

 private:
  Scratch<uint16_t> planes_;
};

class DetailFilters {
 public:
  // Throws 13 without the tone table of the run, 12 for a filter whose weights add up to 0.
  DetailFilters(CZelPropertyServer& run, const ZelSharpeningBlock& block);

  // The tile that begins at x, y. Beyond its edges the picture goes on as in a mirror. `gain` may be empty.
  Tile Filter(Plane<const uint16_t> luminance, Plane<const uint16_t> gain, int32_t x, int32_t y,
              TileMemory& memory) const;

 private:
  void BuildLevelTables(CZelPropertyServer& run);
  void ToLevels(const Tile& tile) const;
  void FindRapc(const Tile& tile, TileMemory& memory) const;
  void FindActivity(const Tile& tile, TileMemory& memory) const;

  const ZelSharpeningBlock& block_;
  const bool linearTone_, needsHighPass_;
  const bool averagesRowAbove_;  // the activity of some cameras lags by a row
  int64_t exposure_ = 512;
  int32_t horizontalDivisor_ = 1;
  std::vector<uint16_t> levelOfExposed_, levelOfSample_;
};

}  // namespace zel::sharpening
