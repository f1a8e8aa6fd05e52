/*
 * Carries colours through grids of 10, 17 and 33 points and makes the 33-point grid profile. For
 * the two smaller sizes Locate turns a colour into four nodes with weights. Single colours sum
 * these in 64 bits straight from the planar grid; whole pictures first have the grid rearranged
 * and limited by Interleave, then sum 32-bit vectors row by row on the workers, with no further
 * look at overflow. ZelResampleCurveAtKnots stands apart and works out curve segments.
 */
#include "colour/profiles/colour_grid.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/colour_cube.h"
#include "base/levels.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "base/vectorised.h"
#include "colour/integer_division.h"

namespace zel {
namespace {

// Where a colour lies between the nodes: the corner of its cell, the way along the three axes from the largest fraction
// to the smallest, and the weights of the four nodes passed.
struct Tetrahedron {
  int32_t node[4];
  // None is negative and together they make 1 << bits, so a weighted sum is the colour times that
  // number.
  int32_t weight[4];
};

// `lastCell` may be at most points - 2, or the far nodes would lie outside the grid. With 10
// points and 6 bits the colour 100, 40, 10 lies in cell 1, 0, 0 with the fractions 36, 40, 10.
// Green goes first, then red, then blue: nodes 100, 110, 210, 211 with the weights 24, 4, 26, 10,
// together 64.
inline Tetrahedron Locate(int32_t r, int32_t g, int32_t b, int32_t points, int32_t bits, int32_t lastCell) {
  const int32_t mask = (1 << bits) - 1;
  const auto cell = [&](int32_t v) { return std::min(std::max(v >> bits, 0), lastCell); };
  int32_t f1 = r & mask, f2 = g & mask, f3 = b & mask;
  int32_t s1 = points * points, s2 = points, s3 = 1;
  const auto order = [](int32_t& fa, int32_t& fb, int32_t& sa, int32_t& sb) {
    const bool swap = fa < fb;
    const int32_t high = swap ? fb : fa, low = swap ? fa : fb, first = swap ? sb : sa, second = swap ? sa : sb;
    fa = high, fb = low, sa = first, sb = second;
  };
  // Two exchanges bring the smallest fraction to the end; the third is needed because the second
  // may have moved a larger one into the middle.
  order(f1, f2, s1, s2);
  order(f2, f3, s2, s3);
  order(f1, f2, s1, s2);
  const int32_t base = (cell(r) * points + cell(g)) * points + cell(b);
  return {{base, base + s1, base + s1 + s2, base + s1 + s2 + s3}, {(1 << bits) - f1, f1 - f2, f2 - f3, f3}};
}

template <class Value>
int64_t Weighted(const Tetrahedron& t, const Value* plane) {
  int64_t sum = 0;
  for (int i = 0; i < 4; ++i) sum += int64_t{plane[t.node[i]]} * t.weight[i];
  return sum;
}

// Limits the scaled sum while it still has 64 bits, so that nothing wraps in the narrowing. With 6
// fraction bits and a multiplier of 4, nodes of 128 give 128 * 64 * 4 = 32768, and nodes of 256
// give 65536, cut to 65535 by kFull.
template <class Value>
void LookUp(int32_t (&out)[3], const Tetrahedron& t, const Value* grid, int32_t points, int64_t multiplier,
            int64_t divisor, const int32_t (&low)[3], const int32_t (&high)[3]) {
  for (int c = 0; c < 3; ++c) {
    const int64_t sum = Weighted(t, grid + c * points * points * points) * multiplier / divisor;
    out[c] = static_cast<int32_t>(std::clamp<int64_t>(sum, low[c], high[c]));
  }
}

constexpr int32_t kZero[3] = {0, 0, 0}, kFull[3] = {65535, 65535, 65535};

// For whole planes: each node's three values side by side, one load for a corner.
struct alignas(16) Node {
  int32_t value[4];
};
using Nodes = std::vector<Node>;

// `limit` has to suit the fraction bits of the row loop that reads the nodes: kLimit17 times 4096
// and kLimit10 times 64 * 4 both stay just below 2^31.
Nodes Interleave(const uint32_t* grid, int32_t points, uint32_t limit) {
  const int32_t count = points * points * points;
  Nodes nodes(static_cast<size_t>(count));
  for (int32_t i = 0; i < count; ++i) {
    for (int c = 0; c < 3; ++c)
      nodes[static_cast<size_t>(i)].value[c] = static_cast<int32_t>(std::min(grid[c * count + i], limit));
  }
  return nodes;
}

typedef int32_t Vector __attribute__((vector_size(16)));

inline Vector Interpolate(const Node* nodes, const Tetrahedron& t) {
  const auto at = [&](int i) { return *reinterpret_cast<const Vector*>(nodes[t.node[i]].value) * t.weight[i]; };
  return at(0) + at(1) + at(2) + at(3);
}

// Needs no lower limit, since the nodes come from unsigned values and no weight is negative.
inline uint16_t Limited(int32_t value) { return static_cast<uint16_t>(value < 65535 ? value : 65535); }

// Samples fall to 9 bits, so 65535 becomes 511: cell 7 with the fraction 63. The ninth node of an
// axis is thus the last one reached.
ZEL_VECTORISED void ApplyGrid10Row(uint16_t* r, uint16_t* g, uint16_t* b, int32_t width, const Node* nodes) {
  for (int32_t x = 0; x < width; ++x) {
    const Vector sum = Interpolate(nodes, Locate(r[x] >> 7, g[x] >> 7, b[x] >> 7, 10, 6, 7)) * 4;
    r[x] = Limited(sum[0]);
    g[x] = Limited(sum[1]);
    b[x] = Limited(sum[2]);
  }
}

// `before` and `after` may be null: tables for what happens to each channel in front of and behind the grid.
ZEL_VECTORISED void ApplyGrid17Row(uint16_t* r, uint16_t* g, uint16_t* b, int32_t width, const Node* nodes,
                                   const uint16_t* before, const uint16_t* after) {
  for (int32_t x = 0; x < width; ++x) {
    const int32_t vr = before ? before[r[x]] : r[x], vg = before ? before[g[x]] : g[x],
                  vb = before ? before[b[x]] : b[x];
    const Vector sum = Interpolate(nodes, Locate(vr, vg, vb, 17, 12, 15)) >> 12;
    const uint16_t lr = Limited(sum[0]), lg = Limited(sum[1]), lb = Limited(sum[2]);
    r[x] = after ? after[lr] : lr;
    g[x] = after ? after[lg] : lg;
    b[x] = after ? after[lb] : lb;
  }
}

// The largest values whose sums fit 32 bits. They lie far above all that a preset holds.
constexpr uint32_t kLimit17 = (1u << 31) / 4096 - 1, kLimit10 = (1u << 31) / 64 / 4 - 1;

}  // namespace

bool ZelSelectRgbSamples(const CZelImage& image, uint8_t* (&samples)[3]) {
  const uint32_t model = image.colorModel, bytes = image.bitsPerSample / 8;
  const bool reversed = model == 3;
  if (image.IsPlanar()) {
    if (model == 4 || model == 0 || model > 12) return false;
    const bool three = model == 2 || model == 3 || model == 5;
    for (int c = 0; c < 3; ++c) samples[c] = image.planes[three ? (reversed ? 2 - c : c) : 0];
  } else {
    if ((model != 2 && model != 3) || !image.planes[0]) return false;
    for (uint32_t c = 0; c < 3; ++c) samples[c] = image.planes[0] + (reversed ? 2 - c : c) * bytes;
  }
  return samples[0] && samples[1] && samples[2];
}

void LookupGrid10(uint16_t& r, uint16_t& g, uint16_t& b, const uint32_t* grid) {
  int32_t out[3];
  LookUp(out, Locate(r >> 7, g >> 7, b >> 7, 10, 6, 7), grid, 10, 4, 1, kZero, kFull);
  r = static_cast<uint16_t>(out[0]);
  g = static_cast<uint16_t>(out[1]);
  b = static_cast<uint16_t>(out[2]);
}

void LookupGrid17U16(int32_t& r, int32_t& g, int32_t& b, const uint32_t* grid) {
  int32_t out[3];
  LookUp(out, Locate(r, g, b, 17, 12, 15), grid, 17, 1, 4096, kZero, kFull);
  r = out[0], g = out[1], b = out[2];
}

// With 11 fraction bits the weights make 2048, so the result is 64 times the node: 100 becomes
// 6400. The first output stops at 0, the other two are signed.
void ZelInterpolateColorGrid17(int32_t& r, int32_t& g, int32_t& b, const int32_t* grid) {
  constexpr int32_t kLow[3] = {0, -32768, -32768}, kHigh[3] = {32767, 32767, 32767};
  int32_t out[3];
  LookUp(out, Locate(r, g, b, 17, 11, 15), grid, 17, 1, 32, kLow, kHigh);
  r = out[0], g = out[1], b = out[2];
}

// Red alone sets the loops, so green and blue need at least its rows and width. The workers share
// one rearranged grid and only read it.
void ApplyGrid10ToPlanes(const ZelRgbPlanes& p, const uint32_t* grid) {
  const Nodes nodes = Interleave(grid, 10, kLimit10);
  Check(ParallelRows(p.r.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) ApplyGrid10Row(p.r[y], p.g[y], p.b[y], p.r.width(), nodes.data());
  }));
}

void ApplyGrid17ToPlanes(const ZelRgbPlanes& p, const uint32_t* grid) {
  const Nodes nodes = Interleave(grid, 17, kLimit17);
  Check(ParallelRows(p.r.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      ApplyGrid17Row(p.r[y], p.g[y], p.b[y], p.r.width(), nodes.data(), nullptr, nullptr);
    }
  }));
}

void ApplyGrid33ToPlanes(const ZelRgbPlanes& p, const uint16_t* grid) {
  const ColourCube cube([&](int32_t r, int32_t g, int32_t b) {
    const uint16_t* node = grid + 3 * ((b * ColourCube::kPoints + g) * ColourCube::kPoints + r);
    return ColourCube::Colour{node[0], node[1], node[2]};
  });
  if (cube.ChangesNothing()) return;
  Check(ParallelRows(p.r.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) cube.Convert(p.r[y], p.g[y], p.b[y], p.r.width());
  }));
}

uint32_t ConvertPlanesThroughGridAndRange(CZelImage* image, const uint32_t* grid, int32_t lowInput, int32_t highInput,
                                          const ZelOutputRange& range) {
  uint8_t* samples[3];
  if (!image || !grid || !image->IsPlanar() || image->bitsPerSample != 16 || !ZelSelectRgbSamples(*image, samples)) {
    return 0;
  }
  // Widened first, as the difference of two 32-bit numbers can overflow. A negative range passes;
  // 0 is refused because the table divides by it.
  const int64_t inputRange = int64_t{highInput} - lowInput;
  if (inputRange == 0 || (range.fromPq && !(range.referenceLuminance > 0))) return 0;

  // Each channel goes the same way before and behind the grid, so two tables hold all of it.
  std::vector<uint16_t> before(65536), after(65536);
  const int64_t low = std::min(range.low, 16383u), high = std::min(range.high, 16383u);
  for (int64_t v = 0; v < 65536; ++v) {
    // Stretches the input so that 49152 already reaches the top: 24576 becomes 32767.
    before[static_cast<size_t>(v)] = static_cast<uint16_t>(std::min<int64_t>(v * 65535 / 49152, 65535));
    // Lays the output between low and high, both brought from 14 to 16 bits. With low 1024, high
    // 15360 and an input range of 16383, 0 gives 4096 and 65535 gives 4096 + 57346 = 61442.
    int64_t value = std::clamp<int64_t>(low * 65535 / 16383 + (high - low) * v / inputRange, 0, 65535);
    if (range.fromPq) {
      // A light equal to referenceLuminance comes to 65536 and is cut to 65535, while still a
      // double, as is anything brighter.
      value = static_cast<int64_t>(
          std::min(PqToLinear(static_cast<int32_t>(value)) * 65536 / range.referenceLuminance, 65535.0));
    }
    after[static_cast<size_t>(v)] = static_cast<uint16_t>(value);
  }
  const Nodes nodes = Interleave(grid, 17, kLimit17);
  Check(ParallelRows(static_cast<int32_t>(image->height), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      const auto row = [&](int c) {
        return reinterpret_cast<uint16_t*>(samples[c] + size_t{image->rowBytes} * static_cast<size_t>(y));
      };
      ApplyGrid17Row(row(0), row(1), row(2), static_cast<int32_t>(image->width), nodes.data(), before.data(),
                     after.data());
    }
  }));
  return 1;
}

ZelRef<CZelProfile> ZelConvertLutToGrid16(const ZelGridRecord33* record) {
  using Record = ZelGridRecord33;
  if (!record || record->channels != 3 || record->points != Record::kPoints || record->byteSize != Record::kBytes) {
    return nullptr;
  }
  ZelRef<CZelData> data = CZelData::Create(kZelGrid33Bytes);
  if (!data) return nullptr;
  constexpr uint32_t n = Record::kPoints;
  for (uint32_t node = 0; node < Record::kNodes; ++node) {
    // Turns the order of the axes round: node 1, one step of blue, moves to place 33 * 33 = 1089.
    const uint32_t i = node / (n * n), j = node / n % n, k = node % n, reversed = (k * n + j) * n + i;
    for (uint32_t c = 0; c < 3; ++c) {
      StoreAs(data->data() + (reversed * 3 + c) * 2, ToInt<uint16_t>(record->values[c][node] / 255 * 65535));
    }
  }
  return MakeZel<CZelProfile>(std::move(data), CZelProfile::Kind::Grid33);
}

// Mode 1 reads the chosen row at a level that `a` sets and adds the curve of `b`; other modes take
// the row at the fixed knots and ignore both. Of the four words only word 1 is written.
ZelError ZelResampleCurveAtKnots(uint32_t mode, const ZelSegmentRecord& a, const ZelSegmentRecord& b, uint16_t row,
                                 ZelSegmentRecord* out) {
  constexpr int n = ZelSegmentRecord::kKnots;
  constexpr int64_t kKnots[n] = {0,    64,   128,  256,  512,  768,   1024,  1536, 2048,
                                 2560, 3072, 4096, 6144, 8192, 12288, 16383, 16383};
  constexpr int64_t kSteps[] = {0, 16, 64, 96, 160};  // the rows fall by these to 0; row 0 is level
  if (!out || row >= std::size(kSteps)) return kZelError_NullPointer;
  const auto value = [&](int i) -> int64_t { return row == 0 ? 512 : kSteps[row] * std::max(15 - i, 0); };

  int64_t x[n], y[n];
  for (int i = 0; i < n; ++i) {
    x[i] = kKnots[i];
    y[i] = std::min<int64_t>(value(i), 4095);
    if (mode != 1) continue;
    const auto stored = [](uint32_t word) { return static_cast<int64_t>(std::min(word, 1u << 20)); };
    // 1024 counts as a factor of one, so a quarterY of 128 leaves x as it is and 0 halves it.
    const int64_t level = (4 * stored(a.quarterY[i]) + 512) * stored(a.x[i]) / 1024;
    const auto above = std::upper_bound(std::begin(kKnots), std::end(kKnots), level) - std::begin(kKnots);
    int64_t base = value(i);
    // Level 1000 in row 1 lies between the knots 768 and 1024, so the base is (160 * 24 + 144 *
    // 232) / 256 = 145. Knot j lies strictly above the level, which keeps the divisor from being
    // 0.
    if (above > 0 && above < n && b.x[i] < 16383) {
      const auto j = static_cast<int>(above);
      base = (value(j - 1) * (kKnots[j] - level) + value(j) * (level - kKnots[j - 1])) / (kKnots[j] - kKnots[j - 1]);
    }
    x[i] = stored(b.x[i]);
    y[i] = std::min<int64_t>(base + 4 * stored(b.quarterY[i]), 4095);
  }

  out->words[1] = 1;
  for (int i = 0; i < n; ++i) {
    int64_t slope = 0;
    int32_t shift = 0;
    if (i + 1 < n) {
      const int64_t dx = x[i + 1] - x[i], rise = (y[i + 1] - y[i]) * 2048;
      slope = dx == 0 ? rise : DivideRounded(rise, dx);
      shift = 7;
      // Halves the slope towards -512 to 511 and lowers the shift each time, so that slope / 2^(4
      // + shift) stays the rise per step, but for rounding. At the fixed knots row 4 first falls
      // 160 over 64: -5120 becomes -320 with shift 3, and -320 / 128 = -2.5.
      for (int k = 0; k < 8 && (slope >= 512 || slope <= -513); ++k, --shift) slope /= 2;
    }
    out->x[i] = static_cast<uint32_t>(x[i]);
    out->slope[i] = static_cast<int32_t>(slope);
    out->shift[i] = shift;
    out->quarterY[i] = static_cast<uint32_t>(y[i] / 4);
  }
  return kZelError_None;
}

}  // namespace zel
