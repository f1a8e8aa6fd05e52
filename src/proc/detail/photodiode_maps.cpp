#include "proc/detail/photodiode_maps.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "base/error.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/vectorised.h"

namespace zel {
namespace {

// Blocks are matched on cells of two by two pixels. They are three tiles wide and high, so that neighbours overlap.
constexpr int32_t kTileCells = 4, kTilePixels = 2 * kTileCells;
constexpr int32_t kReach = 4;  // in cells; one more than a map can tell, for the parabola
constexpr int32_t kShifts = 2 * kReach + 1;
// Differences of some ten levels between neighbours are noise, however well they match.
constexpr float kNoiseOfBlock = 9 * kTileCells * kTileCells * 100.0f;

struct Tile {
  std::array<float, kShifts> mismatch{};
  bool full = false;
};
struct Match {
  int32_t shift = 0, certainty = 0;  // as the maps hold them
};

ZEL_VECTORISED void SubtractRow(const uint16_t* both, const uint16_t* half, int32_t evenBlack, int32_t oddBlack,
                                uint16_t* other, int32_t width) {
  for (int32_t x = 0; x < width; ++x) other[x] = Clamp16(both[x] - half[x] + (x & 1 ? oddBlack : evenBlack));
}

// How the green changes along a row of cells. Slopes do not care that one half of the light is brighter than the other.
ZEL_VECTORISED void GreenSlopes(const uint16_t* upper, const uint16_t* lower, float* slopes, int32_t cells) {
  for (int32_t x = 1; x < cells - 1; ++x)
    slopes[x] = static_cast<float>(upper[2 * x + 2] + lower[2 * x + 3] - upper[2 * x - 2] - lower[2 * x - 1]);
}

ZEL_VECTORISED void AddMismatch(const float* first, const float* second, float* sums, int32_t cells) {
  for (int32_t x = 0; x < cells; ++x) sums[x] += (first[x] - second[x]) * (first[x] - second[x]);
}

// Compares rows of tiles; one for each worker.
class TileMatcher {
 public:
  TileMatcher(const PhotodiodePictures& pictures, int32_t columns)
      : pictures_(pictures),
        cells_(pictures.both.width() / 2),
        stride_(columns * kTileCells),
        first_(static_cast<size_t>(stride_ + 2 * kReach)),
        second_(first_.size()),
        sums_(static_cast<size_t>(kShifts * stride_)) {}

  void Compare(int32_t tileRow, Tile* tiles) {
    std::ranges::fill(sums_, 0.0f);
    const int32_t bottom = std::min((tileRow + 1) * kTilePixels, pictures_.both.height() & ~1);
    for (int32_t y = tileRow * kTilePixels; y < bottom; y += 2) {
      CompareCells(y);
      const uint16_t *upper = pictures_.both[y], *lower = pictures_.both[y + 1];
      for (int32_t x = 0; x < cells_; ++x)
        if (std::max(upper[2 * x], lower[2 * x + 1]) >= pictures_.full) tiles[x / kTileCells].full = true;
    }
    for (int32_t shift = 0; shift < kShifts; ++shift) {
      const float* sums = sums_.data() + shift * stride_;
      for (int32_t x = 0; x < stride_; x += kTileCells)
        tiles[x / kTileCells].mismatch[static_cast<size_t>(shift)] =
            std::accumulate(sums + x, sums + x + kTileCells, 0.0f);
    }
  }

 private:
  void CompareCells(int32_t y) {
    float *first = first_.data() + kReach, *second = second_.data() + kReach;
    GreenSlopes(pictures_.first[y], pictures_.first[y + 1], first, cells_);
    GreenSlopes(pictures_.second[y], pictures_.second[y + 1], second, cells_);
    // Each picture moves half of the way, so that a match belongs to the place between them.
    for (int32_t shift = -kReach; shift <= kReach; ++shift)
      AddMismatch(first + shift / 2, second - (shift - shift / 2), sums_.data() + (shift + kReach) * stride_, stride_);
  }

  const PhotodiodePictures& pictures_;
  const int32_t cells_, stride_;
  std::vector<float> first_, second_, sums_;
};

Match MatchOfBlock(Plane<const Tile> tiles, int32_t column, int32_t row) {
  std::array<float, kShifts> mismatch{};
  for (int32_t y = row - 1; y <= row + 1; ++y) {
    for (int32_t x = column - 1; x <= column + 1; ++x) {
      const Tile& tile = tiles.ClampedRow(y)[ClampIndex(x, tiles.width())];
      if (tile.full) return {};
      for (size_t i = 0; i < mismatch.size(); ++i) mismatch[i] += tile.mismatch[i];
    }
  }
  const auto best = static_cast<size_t>(std::ranges::min_element(mismatch) - mismatch.begin());
  if (best == 0 || best == kShifts - 1) return {};  // flat, or further apart than can be seen
  const float before = mismatch[best - 1], least = mismatch[best], after = mismatch[best + 1];
  const float fraction = (before - after) / (2 * (before + after - 2 * least));  // `before` is above `least`
  const double pixels = 2 * (static_cast<double>(best) - kReach + fraction);

  // By chance the best shift is up to a third better than the usual one.
  const float usual = std::accumulate(mismatch.begin(), mismatch.end(), 0.0f) / kShifts;
  const double certainty = ((usual - least) / (usual + kNoiseOfBlock) - 0.35) * 2;
  if (certainty <= 0) return {};
  return {std::clamp(RoundToInt(pixels * 127 / kLargestPhotodiodeShift), -127, 127),
          std::min(RoundToInt(certainty * 255), 255)};
}

// The two tiles between whose centres a pixel lies, and the share of the second one in 16ths.
struct Between {
  int32_t first, second, share;
  Between(int32_t pixel, int32_t tiles) {
    const int32_t place = 2 * pixel + 1 + kTilePixels;  // in halves of pixels, from the centre of tile -1
    first = ClampIndex(place / (2 * kTilePixels) - 1, tiles);
    second = ClampIndex(place / (2 * kTilePixels), tiles);
    share = place % (2 * kTilePixels);
  }
  int32_t Mix(int32_t a, int32_t b) const { return a * (16 - share) + b * share; }
};
static_assert(2 * kTilePixels == 16);

template <class T>
void Spread(Plane<const Match> matches, int32_t Match::*value, Plane<T> map) {
  Check(ParallelRows(map.height(), [&](int32_t begin, int32_t end) {
    std::vector<int32_t> mixed(static_cast<size_t>(matches.width()));
    const int32_t* row = mixed.data();
    for (int32_t y = begin; y < end; ++y) {
      const Between down(y, matches.height());
      for (int32_t i = 0; i < matches.width(); ++i)
        mixed[static_cast<size_t>(i)] = down.Mix(matches[down.first][i].*value, matches[down.second][i].*value);
      T* out = map[y];
      for (int32_t x = 0, width = map.width(), tiles = matches.width(); x < width; ++x) {
        const Between across(x, tiles);
        out[x] = static_cast<T>((across.Mix(row[across.first], row[across.second]) + 128) >> 8);
      }
    }
  }));
}

template <class T>
Plane<T> PlaneOf(std::vector<T>& values, int32_t width, int32_t height) {
  values.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
  return {values.data(), width * static_cast<ptrdiff_t>(sizeof(T)), width, height};
}

}  // namespace

void TakeOtherHalf(Plane<const uint16_t> both, Plane<const uint16_t> half, const CellValues& black,
                   Plane<uint16_t> other) {
  const auto level = [](int32_t value) { return int32_t{Clamp16(value)}; };
  Check(ParallelRows(other.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      SubtractRow(both[y], half[y], level(y & 1 ? black.blue : black.green1), level(y & 1 ? black.green2 : black.red),
                  other[y], other.width());
  }));
}

void MeasurePhotodiodeShifts(const PhotodiodePictures& pictures, Plane<int8_t> shift, Plane<uint8_t> certainty) {
  const int32_t columns = (shift.width() + kTilePixels - 1) / kTilePixels;
  const int32_t rows = (shift.height() + kTilePixels - 1) / kTilePixels;
  std::vector<Tile> allTiles;
  const Plane<Tile> tiles = PlaneOf(allTiles, columns, rows);
  Check(ParallelRows(rows, [&](int32_t begin, int32_t end) {
    TileMatcher matcher(pictures, columns);
    for (int32_t row = begin; row < end; ++row) matcher.Compare(row, tiles[row]);
  }));

  std::vector<Match> allMatches;
  const Plane<Match> matches = PlaneOf(allMatches, columns, rows);
  Check(ParallelRows(rows, [&](int32_t begin, int32_t end) {
    for (int32_t row = begin; row < end; ++row)
      for (int32_t column = 0; column < columns; ++column) matches[row][column] = MatchOfBlock(tiles, column, row);
  }));
  Spread(Plane<const Match>(matches), &Match::shift, shift);
  Spread(Plane<const Match>(matches), &Match::certainty, certainty);
}

}  // namespace zel
