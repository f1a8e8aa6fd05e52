#include "proc/raw/demosaic/demosaic_directional.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "base/vectorised_widest.h"
#include "proc/colour/luminance_rows.h"

// Rows flow through the stages below, each a few rows behind the one before it. They are kept as their even and their
// odd columns, because every other sample has the same colour: entry k of such a half row stands for column 2k or
// 2k + 1. Every stage runs over the whole half row, borders included; what it makes of the outermost entries is
// meaningless, and no pixel depends on it.

namespace zel {
namespace {

constexpr int32_t kBorder = 8;  // entries beside those that are asked for
constexpr int32_t kGuard = 8;   // entries beside the border: they are read, and stay 0
constexpr int32_t kPitch = DirectionalDemosaic::kWidest / 2 + 2 * (kBorder + kGuard);
static_assert(2 * kBorder > DirectionalDemosaic::kReach && kPitch % 8 == 0);

// Tuned on photos.
constexpr float kBendShare = 0.9f;     // of the bend of one colour that the other is taken to have
constexpr float kOwnGuess = 0.62f;     // of the difference at a sample beside that at its neighbour
constexpr float kEdgeShare = 0.15f;    // of the change of the mosaic itself in the change along a direction
constexpr float kSlopeInertia = 320;   // squared bends below this say nothing about the slope
constexpr float kMostCarried = 0.8f;   // of green that the second round may decide
constexpr float kDisagreement = 4.5f;  // how soon unlike bends stop that round
constexpr float kTiny = 1e-3f;

// The last rows of a quantity. With one half it exists only where red or blue was measured.
template <int32_t kRows, int32_t kHalves>
struct Ring {
  alignas(32) float entries[kRows][kHalves][kPitch];
};

// A sample in an even or an odd column, and through it those around it.
template <int32_t kColumn>
struct Site {
  int32_t y, k;

  template <int32_t kRows, int32_t kHalves>
  float& operator()(Ring<kRows, kHalves>& ring, int32_t dx = 0, int32_t dy = 0) const {
    return ring.entries[(y + dy) & (kRows - 1)][(kColumn + dx) & (kHalves - 1)][kGuard + k + ((kColumn + dx) >> 1)];
  }
};

// How much the colours bend around a sample: products of the Laplacians of green and of the measured colour.
template <int32_t kRows>
struct Bends {
  Ring<kRows, 1> both, green, unlike;
};

}  // namespace

struct DirectionalDemosaic::Rings {
  Ring<32, 2> root;                      // of the mosaic
  Ring<8, 2> across, down;               // green less the other colour of the row, and of the column
  Ring<4, 2> changeAcross, changeDown;   // of `across` and `down`
  Ring<16, 2> weightAcross, weightDown;  // large where the change is small
  Ring<16, 1> firstGreen;
  Bends<16> bends;
  Bends<1> columnBends;  // summed over five rows of the same colour
  Ring<8, 1> slope;      // how far the measured colour follows green
  Ring<8, 1> green;
  Ring<4, 1> opposite;  // blue where red was measured, and the other way round
};

namespace {

using Rings = DirectionalDemosaic::Rings;

inline float Limit(float value, float low, float high) { return value < low ? low : value > high ? high : value; }

// A row whose red or blue samples lie in the even (0) or the odd columns (1).
template <int32_t kColour>
struct Row {
  int32_t y, entries;

  template <int32_t kColumn, class Work>
  void Each(Work work) const {
#pragma GCC ivdep
    for (int32_t k = 0; k < entries; ++k) work(Site<kColumn>{y, k});
  }
  template <class Work>
  void EachColour(Work work) const {
    Each<kColour>(work);
  }
  template <class Work>
  void EachGreen(Work work) const {
    Each<1 - kColour>(work);
  }
};

// Row y of the mosaic from column `left` on.
inline void LoadRoots(Rings& r, Plane<const int16_t> mosaic, int32_t y, int32_t left, int32_t entries) {
  const int16_t* row = mosaic.MirroredRow(y);
  const int32_t width = mosaic.width();
  const auto load = [&](int32_t k, int16_t even, int16_t odd) {
    Site<0>{y, k}(r.root) = std::sqrt(static_cast<float>(even > 0 ? even : 0));
    Site<1>{y, k}(r.root) = std::sqrt(static_cast<float>(odd > 0 ? odd : 0));
  };
  const auto mirrored = [&](int32_t k) {
    load(k, row[MirrorIndex(left + 2 * k, width)], row[MirrorIndex(left + 2 * k + 1, width)]);
  };
  const int32_t begin = std::clamp(-left / 2, 0, entries), end = std::clamp((width - left) / 2, begin, entries);
  for (int32_t k = 0; k < begin; ++k) mirrored(k);
  const int16_t* inside = row + std::min(left + 2 * begin, width);
#pragma GCC ivdep
  for (int32_t k = 0; k < end - begin; ++k) load(begin + k, inside[2 * k], inside[2 * k + 1]);
  for (int32_t k = end; k < entries; ++k) mirrored(k);
}

// The colour that a sample lacks is the mean of its two neighbours, bent as its own colour bends.
inline void FindDifferences(Rings& r, auto row) {
  const auto find = [&r](auto at, float sign) {
    const float own = at(r.root);
    const auto lacking = [&](int32_t dx, int32_t dy) {
      const float bend = 2 * own - (at(r.root, -2 * dx, -2 * dy) + at(r.root, 2 * dx, 2 * dy));
      return 0.5f * (at(r.root, -dx, -dy) + at(r.root, dx, dy)) + kBendShare / 4 * bend;
    };
    at(r.across) = sign * (lacking(1, 0) - own);
    at(r.down) = sign * (lacking(0, 1) - own);
  };
  row.EachColour([&](auto at) { find(at, 1); });
  row.EachGreen([&](auto at) { find(at, -1); });
}

inline void FindChanges(Rings& r, auto row) {
  const auto find = [&r](auto at) {
    const auto step = [&](auto& ring, int32_t dx, int32_t dy) {
      return std::abs(at(ring, -dx, -dy) - at(ring, dx, dy));
    };
    at(r.changeAcross) = step(r.across, 1, 0) + kEdgeShare * step(r.root, 1, 0);
    at(r.changeDown) = step(r.down, 0, 1) + kEdgeShare * step(r.root, 0, 1);
  };
  row.EachColour(find);
  row.EachGreen(find);
}

inline void FindWeights(Rings& r, auto row) {
  const auto find = [&](auto& change, auto& weight) {
    row.template Each<0>([&](auto at) {  // both halves at once: they share two of their three columns
      const auto column = [&](int32_t dx) { return at(change, dx, -1) + at(change, dx, 0) + at(change, dx, 1); };
      const float shared = column(0) + column(1) + kTiny, even = shared + column(-1), odd = shared + column(2);
      at(weight, 0) = 1 / (even * even);
      at(weight, 1) = 1 / (odd * odd);
    });
  };
  find(r.changeAcross, r.weightAcross);
  find(r.changeDown, r.weightDown);
}

// The weighted mean of guess(dx, dy) over the four directions.
inline float MixDirections(Rings& r, auto at, auto guess) {
  const float north = at(r.weightDown, 0, -1), south = at(r.weightDown, 0, 1);
  const float west = at(r.weightAcross, -1, 0), east = at(r.weightAcross, 1, 0);
  return ((north * guess(0, -1) + south * guess(0, 1)) + (west * guess(-1, 0) + east * guess(1, 0))) /
         ((north + south) + (west + east));
}

inline void GuessGreen(Rings& r, auto row) {
  row.EachColour([&r](auto at) {
    at(r.firstGreen) = at(r.root) + MixDirections(r, at, [&](int32_t dx, int32_t dy) {
                         auto& differences = dx ? r.across : r.down;
                         return kOwnGuess * at(differences) + (1 - kOwnGuess) * at(differences, dx, dy);
                       });
  });
}

inline void FindBends(Rings& r, auto row) {
  row.EachColour([&r](auto at) {
    const auto laplacian = [&](auto& ring) {
      return 4 * at(ring) - ((at(ring, -2, 0) + at(ring, 2, 0)) + (at(ring, 0, -2) + at(ring, 0, 2)));
    };
    const float green = laplacian(r.firstGreen), own = laplacian(r.root);
    at(r.bends.both) = green * own;
    at(r.bends.green) = green * green;
    at(r.bends.unlike) = (green - own) * (green - own);
  });
}

// Over five samples of the same colour.
inline float SumOfFive(auto at, auto& ring, int32_t dx, int32_t dy) {
  return (at(ring, -4 * dx, -4 * dy) + at(ring, -2 * dx, -2 * dy)) + at(ring) +
         (at(ring, 2 * dx, 2 * dy) + at(ring, 4 * dx, 4 * dy));
}

inline void RefineGreen(Rings& r, auto row) {
  row.EachColour([&r](auto at) { at(r.columnBends.both) = SumOfFive(at, r.bends.both, 0, 1); });
  row.EachColour([&r](auto at) { at(r.columnBends.green) = SumOfFive(at, r.bends.green, 0, 1); });
  row.EachColour([&r](auto at) { at(r.columnBends.unlike) = SumOfFive(at, r.bends.unlike, 0, 1); });
  row.EachColour([&r](auto at) {
    const float both = SumOfFive(at, r.columnBends.both, 1, 0), green = SumOfFive(at, r.columnBends.green, 1, 0);
    const float unlike = kDisagreement * SumOfFive(at, r.columnBends.unlike, 1, 0);
    const float slope = Limit((both + kSlopeInertia) / (green + kSlopeInertia), -0.5f, 2);
    const float follows = 1 / Limit(slope, 0.7f, 2);
    const float carried = MixDirections(r, at, [&](int32_t dx, int32_t dy) {
      return at(r.firstGreen, 2 * dx, 2 * dy) + follows * (at(r.root) - at(r.root, 2 * dx, 2 * dy));
    });
    const float share = kMostCarried * green * green / (green * green + unlike * unlike + kTiny);
    at(r.slope) = slope;
    at(r.green) = at(r.firstGreen) + share * (carried - at(r.firstGreen));
  });
}

// From the four samples on the diagonals, and the eight beyond them for the bend.
inline void FindOppositeColour(Rings& r, auto row) {
  row.EachColour([&r](auto at) {
    const auto corners = [&](auto& ring, int32_t dx, int32_t dy) {
      return (at(ring, -dx, -dy) + at(ring, dx, -dy)) + (at(ring, -dx, dy) + at(ring, dx, dy));
    };
    const auto between = [&](auto& ring) {
      return (10 * corners(ring, 1, 1) - (corners(ring, 3, 1) + corners(ring, 1, 3))) / 32;
    };
    at(r.opposite) = between(r.root) + corners(r.slope, 1, 1) / 4 * (at(r.green) - between(r.green));
  });
}

inline uint16_t LightOf(float root) {
  const float limited = Limit(root, 0, 181.018f);  // squared it is 32767 and a bit
  return static_cast<uint16_t>(std::min(static_cast<int32_t>(limited * limited + 0.5f), 32767));
}

struct ColourRows {
  uint16_t *red, *green, *blue;
};

// `count` pairs of columns from entry `first` on.
template <int32_t kColour>
inline void WritePairs(Rings& r, int32_t y, int32_t first, int32_t count, ColourRows to) {
  constexpr int32_t kGreen = 1 - kColour;
  uint16_t *const ofRow = kColour ? to.red : to.blue, *const ofColumn = kColour ? to.blue : to.red;
#pragma GCC ivdep
  for (int32_t k = 0; k < count; ++k) {
    const Site<kColour> measured{y, first + k};
    const Site<kGreen> at{y, first + k};
    const float green = at(r.root);
    const float detail = green - MixDirections(r, at, [&](int32_t dx, int32_t dy) { return at(r.green, dx, dy); });
    const float rowColour =
        MixDirections(r, at, [&](int32_t dx, int32_t dy) { return dx ? at(r.root, dx, 0) : at(r.opposite, 0, dy); });
    const float columnColour =
        MixDirections(r, at, [&](int32_t dx, int32_t dy) { return dy ? at(r.root, 0, dy) : at(r.opposite, dx, 0); });
    ofRow[2 * k + kColour] = LightOf(measured(r.root));
    ofRow[2 * k + kGreen] = LightOf(rowColour + (at(r.slope, -1, 0) + at(r.slope, 1, 0)) / 2 * detail);
    to.green[2 * k + kColour] = LightOf(measured(r.green));
    to.green[2 * k + kGreen] = LightOf(green);
    ofColumn[2 * k + kColour] = LightOf(measured(r.opposite));
    ofColumn[2 * k + kGreen] = LightOf(columnColour + (at(r.slope, 0, -1) + at(r.slope, 0, 1)) / 2 * detail);
  }
}

template <int32_t kColour>
inline void WriteRow(Rings& r, Row<kColour> row, ColourRows to, int32_t width) {
  WritePairs<kColour>(r, row.y, kBorder, width / 2, to);
  if (width % 2 == 0) return;
  uint16_t red[2], green[2], blue[2];  // the last column has no partner
  WritePairs<kColour>(r, row.y, kBorder + width / 2, 1, {red, green, blue});
  to.red[width - 1] = red[0], to.green[width - 1] = green[0], to.blue[width - 1] = blue[0];
}

ZEL_VECTORISED_WIDEST void RunStages(Rings& r, Plane<const int16_t> mosaic, int32_t left, int32_t top,
                                     const Plane<uint16_t> (&out)[4]) {
  constexpr int32_t kReach = DirectionalDemosaic::kReach;
  const int32_t width = out[0].width(), entries = ((width + 1) / 2 + 2 * kBorder + 7) / 8 * 8;
  for (int32_t loaded = top - kReach; loaded < top + out[0].height() + kReach; ++loaded) {
    // A stage whose rows depend on `reach` rows of the mosaic to either side.
    const auto stage = [&](int32_t reach, auto work) {
      const int32_t y = loaded - reach;
      if (y < top - kReach + reach) return;
      y & 1 ? work(Row<0>{y, entries}) : work(Row<1>{y, entries});
    };
    LoadRoots(r, mosaic, loaded, left - 2 * kBorder, entries);
    stage(2, [&](auto row) { FindDifferences(r, row); });
    stage(3, [&](auto row) { FindChanges(r, row); });
    stage(4, [&](auto row) { FindWeights(r, row); });
    stage(5, [&](auto row) { GuessGreen(r, row); });
    stage(7, [&](auto row) { FindBends(r, row); });
    stage(11, [&](auto row) { RefineGreen(r, row); });
    stage(14, [&](auto row) { FindOppositeColour(r, row); });
    stage(kReach, [&](auto row) {
      const ColourRows to{out[0][row.y - top], out[1][row.y - top], out[2][row.y - top]};
      WriteRow(r, row, to, width);
      if (out[3]) FillLuminance(to.red, to.green, to.blue, out[3][row.y - top], width);
    });
  }
}

}  // namespace

void DirectionalDemosaic::Fill(Plane<const int16_t> mosaic, Point corner, const Plane<uint16_t> (&out)[4]) {
  if (!rings_) rings_ = new (memory_.Get(1)) Rings{};
  RunStages(*rings_, mosaic, static_cast<int32_t>(corner.x), static_cast<int32_t>(corner.y), out);
}

}  // namespace zel
