/*
 * Finds weak colours in blocks of a picture and turns them down to a lower weight. ProductsOfTiles
 * sums the products of the channels over square tiles, and these sums can be added up to those of
 * a block. MoireMixOf splits them into three independent colours and returns the matrix that
 * shrinks the ones between the limits from MoireStrengthOf. BlendMoireBlocks applies four such
 * matrices to each pixel, with weights such as MoireWindow makes. Both sample depths are measured
 * and blended on the same scale, so the same limits hold for them.
 */
#include "proc/detail/moire_blocks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/vectorised.h"

namespace zel {
namespace {

constexpr MoireStrength kLevels[] = {{16, 0.3, 1.0}, {32, 0.6, 2.0}, {32, 0.45, 2.0}, {64, 0.6, 4.0}, {64, 0.3, 4.0}};

template <class T>
constexpr int kShift = sizeof(T) == 1 ? 8 : 0;

constexpr int32_t kColumns = 256;  // a multiple of every tile size
struct ColumnSums {
  uint64_t s[6][kColumns];
};

template <class T>
inline void AddRow(const T* r, const T* g, const T* b, int32_t count, ColumnSums& sums) {
  uint64_t *rr = sums.s[0], *rg = sums.s[1], *rb = sums.s[2], *gg = sums.s[3], *gb = sums.s[4], *bb = sums.s[5];
#pragma GCC ivdep
  for (int32_t x = 0; x < count; ++x) {
    // Unsigned 32 bits just hold 65535 * 65535 = 4294836225, where an int would overflow. Only the
    // sums need 64 bits.
    const uint32_t red = r[x], green = g[x], blue = b[x];
    rr[x] += red * red, rg[x] += red * green, rb[x] += red * blue;
    gg[x] += green * green, gb[x] += green * blue, bb[x] += blue * blue;
  }
}
ZEL_VECTORISED void AddProducts(const uint16_t* r, const uint16_t* g, const uint16_t* b, int32_t count,
                                ColumnSums& sums) {
  AddRow(r, g, b, count, sums);
}
ZEL_VECTORISED void AddProducts(const uint8_t* r, const uint8_t* g, const uint8_t* b, int32_t count, ColumnSums& sums) {
  AddRow(r, g, b, count, sums);
}

template <class T>
ColourProducts Total(const ColumnSums& sums, int32_t first, int32_t count) {
  // Scales samples so that 65535 is 1.0. For 8 bits this is 65535 / 256, which matches the shift
  // by 8 in Blend.
  constexpr double kFull = 65535.0 / (1 << kShift<T>);
  ColourProducts products;
  for (int k = 0; k < 6; ++k) {
    uint64_t total = 0;
    for (int32_t x = first; x < first + count; ++x) total += sums.s[k][x];
    products.sums[k] = static_cast<double>(total) / (kFull * kFull);
  }
  return products;
}

// The first sample is not repeated, the last one is.
constexpr int32_t Inside(int32_t i, int32_t count) {
  // With 100 samples, -1 gives 1, 100 gives 99 and 101 gives 98. If the picture is smaller than a
  // tile, the mirrored index can still be outside, hence the clamp.
  return ClampIndex(i < 0 ? -i : i >= count ? 2 * count - i - 1 : i, count);
}

// Turns the plane of two axes so that their product in `a` vanishes.
void Rotate(double (&a)[3][3], double (&axes)[3][3], int p, int q) {
  // One step of the Jacobi method; a[p][q] must not be 0. Of the two possible angles this takes
  // the smaller one, at most 45 degrees. {{2, 1}, {1, 2}} gives z = 0 and tangent 1, and leaves 1
  // and 3 on the diagonal.
  const double z = (a[q][q] - a[p][p]) / (2 * a[p][q]);
  const double tangent = (z < 0 ? -1 : 1) / (std::abs(z) + std::sqrt(z * z + 1));
  const double c = 1 / std::sqrt(tangent * tangent + 1), s = tangent * c;
  for (auto& row : a) {
    const double x = row[p], y = row[q];
    row[p] = c * x - s * y, row[q] = s * x + c * y;
  }
  for (int i = 0; i < 3; ++i) {
    const double x = a[p][i], y = a[q][i];
    a[p][i] = c * x - s * y, a[q][i] = s * x + c * y;
  }
  // The same turn keeps column k of `axes` the colour that belongs to a[k][k].
  for (auto& row : axes) {
    const double x = row[p], y = row[q];
    row[p] = c * x - s * y, row[q] = s * x + c * y;
  }
}

template <class T>
inline void Blend(const ColourPlanes<const T>& from, const ColourPlanes<T>& to, const MoireCover& cover) {
  constexpr int shift = kShift<T>;
  const int32_t width = from[0].width(), height = from[0].height();
  const ColourMix a = cover.mixes[0], b = cover.mixes[1], c = cover.mixes[2], d = cover.mixes[3];
  for (int32_t y = 0; y < height; ++y) {
    const T *red = from[0][y], *green = from[1][y], *blue = from[2][y];
    T *toRed = to[0][y], *toGreen = to[1][y], *toBlue = to[2][y];
    const ptrdiff_t row = ptrdiff_t{cover.weightStep} * y;
    const uint16_t *wa = cover.weights[0] + row, *wb = cover.weights[1] + row, *wc = cover.weights[2] + row,
                   *wd = cover.weights[3] + row;
#pragma GCC ivdep  // both pictures may be the same
    for (int32_t x = 0; x < width; ++x) {
      const auto r = static_cast<float>(red[x] << shift), g = static_cast<float>(green[x] << shift),
                 l = static_cast<float>(blue[x] << shift);
      // Only the change is blended, so that a pixel which no block moves stays exactly as it is.
      const auto change = [=](const ColourMix& mix, int channel, float old, int32_t weight) {
        const float v = r * mix.m[0][channel] + g * mix.m[1][channel] + l * mix.m[2][channel];
        return ((v < 0 ? 0 : v < 65535 ? v : 65535) - old) * static_cast<float>(weight);
      };
      const auto all = [=](int channel, float old) {
        const float sum = change(a, channel, old, wa[x]) + change(b, channel, old, wb[x]) +
                          change(c, channel, old, wc[x]) + change(d, channel, old, wd[x]);
        // Adds half a step before the fraction is cut off: 0.5 for 16 bits, 128 for 8 bits. An
        // unmoved 8-bit sample of 200 becomes 51200 + 128, and >> 8 gives 200 again.
        const auto rounded = static_cast<int32_t>(old + sum / 4096 + (1 << shift) / 2.0f);
        return static_cast<T>(std::clamp(rounded, 0, 65535) >> shift);
      };
      const T newRed = all(0, r), newGreen = all(1, g), newBlue = all(2, l);
      toRed[x] = newRed, toGreen[x] = newGreen, toBlue[x] = newBlue;
    }
  }
}
ZEL_VECTORISED void Blend16(const ColourPlanes<const uint16_t>& from, const ColourPlanes<uint16_t>& to,
                            const MoireCover& cover) {
  Blend<uint16_t>(from, to, cover);
}
ZEL_VECTORISED void Blend8(const ColourPlanes<const uint8_t>& from, const ColourPlanes<uint8_t>& to,
                           const MoireCover& cover) {
  Blend<uint8_t>(from, to, cover);
}

}  // namespace

MoireStrength MoireStrengthOf(int32_t level, uint32_t reduction) {
  MoireStrength strength = kLevels[std::clamp(level, 1, 5) - 1];
  const auto scale = [&](int32_t numerator, int32_t denominator) {
    strength.block = strength.block * numerator / denominator;
    strength.low = strength.low * numerator / denominator;
    strength.high = strength.high * numerator / denominator;
  };
  // Reductions 2 to 4 scale by 1/2, 1/4 and 1/8, 5 to 7 by 2, 4 and 8; others leave the level as
  // it is. The limits must follow the block, since weights grow with its side.
  if (reduction >= 2 && reduction <= 4) scale(1, 1 << (reduction - 1));
  if (reduction >= 5 && reduction <= 7) scale(1 << (reduction - 4), 1);
  return strength;
}

template <class T>
void ProductsOfTiles(const ColourPlanes<const T>& picture, int32_t y, int32_t size, ColourProducts* tiles) {
  const int32_t width = picture[0].width(), height = picture[0].height(), whole = width / size;
  ColumnSums sums;
  // Both kColumns and whole * size are multiples of the tile size, so no tile is split between two
  // strips.
  for (int32_t start = 0; start < whole * size; start += kColumns) {
    const int32_t count = std::min(kColumns, whole * size - start);
    sums = {};
    for (int32_t j = y; j < y + size; ++j) {
      const int32_t row = Inside(j, height);
      AddProducts(picture[0][row] + start, picture[1][row] + start, picture[2][row] + start, count, sums);
    }
    for (int32_t x = 0; x < count; x += size) tiles[1 + (start + x) / size] = Total<T>(sums, x, size);
  }
  const auto atEdge = [&](int32_t tile) {
    sums = {};
    for (int32_t j = y; j < y + size; ++j) {
      const int32_t row = Inside(j, height);
      for (int32_t i = 0; i < size; ++i) {
        const int32_t column = Inside(tile * size + i, width);
        AddRow(picture[0][row] + column, picture[1][row] + column, picture[2][row] + column, 1, sums);
      }
    }
    tiles[1 + tile] = Total<T>(sums, 0, 1);
  };
  // tiles[0] is the tile left of the picture. A width of 100 with tiles of 32 needs 6 entries:
  // that one, three whole tiles, one partly mirrored and one beyond the right edge.
  atEdge(-1);
  for (int32_t tile = whole; tile <= (width + size - 1) / size; ++tile) atEdge(tile);
}
template void ProductsOfTiles(const ColourPlanes<const uint16_t>&, int32_t, int32_t, ColourProducts*);
template void ProductsOfTiles(const ColourPlanes<const uint8_t>&, int32_t, int32_t, ColourProducts*);

// The weights of a block's colours are the square roots of the eigenvalues of its products, the colours themselves the
// eigenvectors. Changing a weight stretches every pixel along that colour.
ColourMix MoireMixOf(const ColourProducts& block, const MoireStrength& strength) {
  const auto& s = block.sums;
  double a[3][3] = {{s[0], s[1], s[2]}, {s[1], s[3], s[4]}, {s[2], s[4], s[5]}};
  double axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  constexpr double kTiny = 1e-9;  // errors of the result are its square
  constexpr std::pair<int, int> kPlanes[] = {{0, 1}, {0, 2}, {1, 2}};
  bool turned = true;
  // A turn in one plane can bring back products in another, so sweeps go on until one finds
  // nothing to turn.
  for (int sweep = 0; sweep < 30 && turned; ++sweep) {
    turned = false;
    for (const auto& [p, q] : kPlanes) {
      // Also skips a product of exactly 0, as in a black block, by which Rotate would divide.
      if (std::abs(a[p][q]) <= kTiny * std::max(std::abs(a[p][p]), std::abs(a[q][q]))) continue;
      Rotate(a, axes, p, q);
      turned = true;
    }
  }
  int strongest = 0;
  for (int k = 1; k < 3; ++k)
    if (a[k][k] > a[strongest][strongest]) strongest = k;

  double mix[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  ColourMix result;
  for (int k = 0; k < 3; ++k) {
    // Rounding can leave an eigenvalue slightly below 0, whose root would be NaN.
    const double weight = std::sqrt(std::max(a[k][k], 0.0));
    // The strongest colour is never changed, even if its weight lies between the limits.
    if (k == strongest || weight <= strength.low || weight >= strength.high) continue;
    result.changes = true;
    // Shrinks along one axis and leaves the other two alone. With low 0.3 and a weight of 0.6 the
    // factor is -0.5: half of that colour goes, and its weight becomes 0.3.
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) mix[i][j] += (strength.low / weight - 1) * axes[i][k] * axes[j][k];
  }
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) result.m[i][j] = static_cast<float>(mix[i][j]);
  return result;
}

std::vector<uint16_t> MoireWindow(int32_t block) {
  const double half = block / 2;
  std::vector<uint16_t> window(static_cast<size_t>(block) * static_cast<size_t>(block));
  for (int32_t i = 0; i < block; ++i) {
    // Makes each weight 4096 * (row's distance from the edge) * (column's distance) / half
    // squared, measured from pixel centres. A block of 16 has 16 in its corners and 3600 at its
    // centre. With blocks half a block apart, one pixel gets 16 + 240 + 240 + 3600 = 4096; cutting
    // off fractions can only lower such a sum.
    const double q = half / ((half - std::abs(half - i - 0.5)) / half * 4096);
    for (int32_t j = 0; j < block; ++j)
      window[static_cast<size_t>(i * block + j)] = static_cast<uint16_t>((half - std::abs(half - j - 0.5)) / q);
  }
  return window;
}

// The header only declares the template, so a sample type without a specialization here would not
// link.
template <>
void BlendMoireBlocks(const ColourPlanes<const uint16_t>& from, const ColourPlanes<uint16_t>& to,
                      const MoireCover& cover) {
  Blend16(from, to, cover);
}
template <>
void BlendMoireBlocks(const ColourPlanes<const uint8_t>& from, const ColourPlanes<uint8_t>& to,
                      const MoireCover& cover) {
  Blend8(from, to, cover);
}

}  // namespace zel
