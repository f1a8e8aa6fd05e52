// The kernels for particular cameras and settings. All of them round towards zero.
#include "base/luminance.h"
#include "base/vectorised.h"
#include "proc/raw/recipe/raw_recipe_hooks.h"
#include "proc/raw/recipe/region_colours.h"

using namespace zel;
using namespace zel::recipe;

namespace {

// How much colour the kernel with the colour matrix leaves by brightness, in 1/1024.
constexpr std::array<uint16_t, 4096> kColourGain = [] {
  // Knots of a falling curve, joined by straight lines. Their x values must rise strictly, since
  // each step divides by x1 - x0, and y may stay level or fall but not rise, because the rounding
  // below is made for falling lines.
  constexpr int32_t points[][2] = {{1682, 1024}, {1683, 1023}, {1700, 1020}, {1792, 1000}, {2048, 934},
                                   {2304, 834},  {2560, 677},  {2816, 479},  {3072, 272},  {3328, 87},
                                   {3400, 45},   {3490, 4},    {3498, 1},    {3499, 0},    {4096, 0}};
  std::array<uint16_t, 4096> table{};
  for (int32_t i = 0; i <= 1682; ++i) table[static_cast<size_t>(i)] = 1024;
  for (size_t k = 1; k < std::size(points); ++k) {
    const auto [x0, y0] = points[k - 1];
    const auto [x1, y1] = points[k];
    // Taking x1 - x0 from the doubled product rounds a falling step to the nearest whole number.
    // Between (1683, 1023) and (1700, 1020), x = 1686 gives (-18 - 17) / 34 = -1 and so 1022,
    // while x = 1685 gives -29 / 34 = 0 and stays at 1023. The second condition keeps the last
    // knot, 4096, from being written past the table.
    for (int32_t x = x0 + 1; x <= x1 && x < 4096; ++x)
      table[static_cast<size_t>(x)] =
          static_cast<uint16_t>(y0 + (2 * (y1 - y0) * (x - x0) - (x1 - x0)) / (2 * (x1 - x0)));
  }
  return table;
}();

// Regions are worked out at a coarser scale than the block holds: differences are halved and
// luminance is quartered for Move, then the differences are doubled again. The low bits are lost
// even where Move changes nothing, so a difference of -7 comes back as -6 and a luminance of 4099
// as 4096.
inline void MoveByRegions(const ZelRawRecipeKernelParams& p, const RegionColours& regions, Block& b, const Place& at) {
  const auto [wr, wg, wb] = p.regionWeights;
  const auto times = [](int32_t weight, int32_t value) {  // wraps as the products in the record's own arithmetic do
    return static_cast<uint32_t>(weight) * static_cast<uint32_t>(value);
  };
  int32_t luminance[kBlock], weighted[kBlock];
  for (int32_t i = 0; i < at.count; ++i) {
    const uint32_t sum = times(wr, b.c[0][i]) + times(wg, b.c[1][i]) + times(wb, b.c[2][i]);
    // The wrapped sum is read as signed before it is divided: 0xFFFFFF00 gives -1, where an
    // unsigned division would give 16777215.
    weighted[i] = static_cast<int32_t>(sum) / 256;
    luminance[i] = b.luminance[i] >> 2;
    b.u[i] /= 2, b.v[i] /= 2;
  }
  regions.Move(b.u, b.v, luminance, weighted, at.count);
  for (int32_t i = 0; i < at.count; ++i) b.u[i] *= 2, b.v[i] *= 2, b.luminance[i] &= ~3;
}
// MoveByRegions hands a whole block to Move in one call.
static_assert(kBlock <= RegionColours::kMost);

// Differences are signed but the planes are not, so a negative one is stored modulo 65536: -1
// becomes 65535. Whoever reads planes 1 and 2 has to take them as signed 16-bit values.
void WriteDifferences(const Block& b, const Place& at) {
  for (int32_t i = 0; i < at.count; ++i) {
    at.out[0][i] = static_cast<uint16_t>(b.luminance[i]);
    at.out[1][i] = static_cast<uint16_t>(b.u[i]);
    at.out[2][i] = static_cast<uint16_t>(b.v[i]);
  }
}

// The output planes serve as scratch space here. WriteBalanced leaves the balanced channels in
// them, the loop turns these into luminance and differences within the block, and only then does
// WriteDifferences overwrite the planes.
void WriteBalancedDifferences(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  WriteBalanced(p, b, at);
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t red = at.out[0][i], green = at.out[1][i], blue = at.out[2][i];
    b.luminance[i] = std::min((LuminanceTimes4096(red, green, blue) + 2048) / 4096, 65535);
    // The 1 added to blue is worth 2048, half the divisor. A grey of 1000 gives (2050048 -
    // 2048000) / 4096, which is 0.
    b.u[i] = Limit(((blue + 1) * 2048 - 1357 * green - 691 * red) / 4096, -32768, 32767);
    b.v[i] = Limit(((red + 1) * 2048 - 1715 * green - 334 * blue) / 4096, -32768, 32767);
  }
  WriteDifferences(b, at);
}

// The order of the steps matters, as they all pass their results on in the same block. The gain
// plane is applied twice, before the luminance curve and again after the colours are faded, and
// each time a limit follows. With kHooked only the two tone steps change.
template <bool kHooked>
void DevelopPacked(const ZelRawRecipeKernelParams& p, const RegionColours& regions, Block& b, const Place& at) {
  if (p.whiteBalanceOnly) return WriteBalancedDifferences(p, b, at);
  Balance(p, b, at);
  FindFade<false>(p, b, at);
  JoinLuminance<false>(b, at);
  BalanceJoined(p, b, at);
  ApplyGainPlane<false>(b, at);
  LimitRebuilt(b, at);
  kHooked ? DevelopLuminanceWithHook(p, b, at) : DevelopLuminance(p, b, at);
  FadeColours<false>(p, b, at);
  ApplyGainPlane<false>(b, at);
  LimitFaded(b, at);
  kHooked ? ApplySecondToneWithHook(p, b, at) : ApplySecondTone(p, b, at);
  TakeDifferences<false>(p, b, at);
  GainChroma<false, 8>(p, b, at);
  CrossChroma<false>(p, b, at, 13);
  // Needs the differences and luminance of the steps above, and also the channels still left in
  // b.c for its weighted sum. SuppressHighlights then works on the moved differences.
  MoveByRegions(p, regions, b, at);
  SuppressHighlights(p, b, at);
  WriteDifferences(b, at);
}

// From 15 bits to 16, which is all the curve that the linear kernel has.
template <bool kHooked>
void Double(const ZelRawRecipeKernelParams& p, uint32_t stage, Block& b, const Place& at) {
  // Limiting comes first, so negative values become 0 and the doubling cannot overflow. The outer
  // limit matters for 32768 alone, which would otherwise give 65536.
  const auto doubleAll = [&] {
    for (auto& channel : b.c)
      for (int32_t i = 0; i < at.count; ++i) channel[i] = std::min(2 * Limit(channel[i], 0, 32768), 65535);
  };
  if constexpr (kHooked) {
    // Constructed while the block still holds the values before doubling; ReplaceChannels has to
    // come after it, or the doubling would act on the replaced channels.
    const Answers answers(p, stage, b, at);
    doubleAll();
    answers.ReplaceChannels(b, at);
  } else {
    doubleAll();
  }
}

// Luminance and colour take separate ways. The joined channels are doubled and used for luminance
// alone; then b.c is filled afresh from b.balanced, doubled a second time and turned into
// differences.
template <bool kHooked>
void DevelopLinear(const ZelRawRecipeKernelParams& p, Block& b, const Place& at) {
  Balance(p, b, at);
  JoinLuminance<false>(b, at);
  BalanceJoined(p, b, at);
  Double<kHooked>(p, kZelSPStage_Luminance, b, at);
  const auto [yr, yg, yb] = p.luminance;
  for (int32_t i = 0; i < at.count; ++i)
    b.luminance[i] = Limit((yr * b.c[0][i] + yg * b.c[1][i] + yb * b.c[2][i] + 2048) / 4096, 0, 65535);
  const auto [wr, wg, wb] = p.base;
  const auto [offsetRed, offsetGreen, offsetBlue] = p.addToneOffsets ? p.toneOffsets : std::array<int32_t, 3>{};
  for (int32_t i = 0; i < at.count; ++i) {
    // In 64 bits, so that the products with the weights do not overflow before the results are
    // limited.
    const int64_t red = b.balanced[0][i], green = b.balanced[1][i], blue = b.balanced[2][i];
    const int64_t dr = red - green, db = blue - green;
    const auto limited = [](int64_t value) { return std::clamp<int64_t>(value, -kRawLevels, kRawLevels); };
    const int64_t c1 = limited((p.redFromRed * dr + p.redFromBlue * db) / 1024);
    const int64_t c2 = limited((p.blueFromRed * dr + p.blueFromBlue * db) / 1024);
    const int64_t base = (wb * blue + wg * green + wr * red) / 1024;
    b.c[0][i] = static_cast<int32_t>(limited(base + c1));
    // Works out to base - c1 / 2 - 3 * c2 / 16. With base 1000, c1 200 and c2 160 it is (12042240
    // - 4915200) / 8192 = 870, that is 1000 - 100 - 30.
    b.c[1][i] = static_cast<int32_t>(limited(((8 * base - c2) * 1536 - 4096 * (base + c1)) / 8192));
    b.c[2][i] = static_cast<int32_t>(limited(base + c2));
  }
  Double<kHooked>(p, kZelSPStage_Colour, b, at);
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t red = b.c[0][i] + offsetRed, green = b.c[1][i] + offsetGreen, blue = b.c[2][i] + offsetBlue;
    // The weights taken off add up to 2048 in both lines, so equal channels give differences of
    // exactly 0. The offsets are already in, after the limit in Double, hence the limit here.
    b.u[i] = Limit((blue * 2048 - 1360 * green - 688 * red) / 4096, -32768, 32767);
    b.v[i] = Limit((red * 2048 - 1712 * green - 336 * blue) / 4096, -32768, 32767);
  }
  WriteColours(b, at);
}

// The colour matrix as rows that give luminance, blue and red difference.
struct DifferenceMatrix {
  int32_t y[3], u[3], v[3];
  explicit DifferenceMatrix(const std::array<int32_t, 9>& m) {
    for (size_t i = 0; i < 3; ++i) {
      // Column i of the matrix: what input channel i adds to red, green and blue. Folding the step
      // to luminance and differences into it saves a second matrix for each pixel. All three rows
      // come out about four times as large as the matrix.
      const int32_t red = m[i], green = m[3 + i], blue = m[6 + i];
      y[i] = (4897 * red + 9611 * green + 1875 * blue) / 4096;
      u[i] = (8192 * blue - 2764 * red - 5427 * green) / 4096;
      v[i] = (8192 * red - 6859 * green - 1332 * blue) / 4096;
    }
  }
};

// Takes each pixel from input to output in one go and leaves the block unused. Channels are
// rebuilt and gained, the matrix gives luminance and differences, colour is reduced by brightness,
// and the way back to red, green and blue ends in the tone tables and the output mix.
inline void DevelopByMatrix(const ZelRawRecipeKernelParams& p, const DifferenceMatrix& m, Block&, const Place& at) {
  const int32_t cap = std::min(p.limits.rebuilt, 131072), chromaCap = p.limits.exposure[1];
  const auto dot = [](const int32_t(&row)[3], int64_t red, int64_t green, int64_t blue) {
    // Half of the 128 that callers divide by: a sum of 192 becomes 256 / 128 = 2.
    return red * row[0] + green * row[1] + blue * row[2] + 64;
  };
  for (int32_t i = 0; i < at.count; ++i) {
    const int32_t red = at.in[0][i], green = at.in[1][i], blue = at.in[2][i], y = 256 * at.luminance[i];
    const int32_t dr = red - green, db = blue - green;
    // Moves the pixel to the given luminance but keeps the distances between channels. Red 200,
    // green and blue 100 with luminance 150 give 219, 119 and 119. The weights are in 1/256, which
    // is why y was multiplied by 256.
    const int32_t joined[3] = {std::max((179 * dr - 29 * db + y) / 256, 0), std::max((y - 77 * dr - 29 * db) / 256, 0),
                               std::max((227 * db - 77 * dr + y) / 256, 0)};
    int32_t c[3];
    for (size_t k = 0; k < 3; ++k) {
      const int64_t gained = std::min<int64_t>(int64_t{joined[k]} * p.chromaGains[k] / p.chromaDivisor, cap);
      c[k] = static_cast<int32_t>(std::min<int64_t>(gained * p.scale / 512, cap));
    }
    int64_t luminance = dot(m.y, c[0], c[1], c[2]) / 128;
    if (at.detail) luminance += at.detail[i];
    luminance = std::clamp<int64_t>(luminance, 0, 65535);

    const int64_t sum = std::min(c[0], chromaCap) + 2 * int64_t{std::min(c[2], chromaCap)} + std::min(c[1], chromaCap);
    // With all three channels at 8000 and an exposureGain of 1024, the sum of 32000 leads to entry
    // 2000, which leaves 946/1024 of the colour. The clamp keeps the index inside the table.
    const int32_t left =
        kColourGain[static_cast<size_t>(std::clamp<int64_t>(sum / 16 * p.exposureGain / 1024, 0, 4095))];
    const int64_t u = left * (dot(m.u, c[0], c[1], c[2]) / 128) / 1024;
    const int64_t v = left * (dot(m.v, c[0], c[1], c[2]) / 128) / 1024;
    const int64_t back[3] = {(16384 * luminance + 22969 * v - 15 * u + 8192) / 16384,
                             (16386 * luminance - 11702 * v - 5653 * u + 8192) / 16384,
                             (16383 * luminance + 2 * (14509 * u - v) + 8192) / 16384};
    size_t place[3];
    for (size_t k = 0; k < 3; ++k) {
      int64_t value = std::clamp<int64_t>(back[k], 0, 65535);
      // A gain of 16384 leaves the value as it is. A larger one can lift it above 65535, so the
      // index is limited after this.
      if (at.gain) value = value * at.gain[i] >> 14;
      place[k] = static_cast<size_t>(std::min<int64_t>(value / 2, kRawLevels));
    }
    const auto mixed = [&](const RawToneTable& tone, size_t row) {
      int64_t sums = 4;
      // Dividing by 64 here and by 8 below makes 512 a weight of one: 1000 * 512 / 64 + 4 = 8004,
      // and 8004 / 8 = 1000.
      for (size_t k = 0; k < 3; ++k) sums += int64_t{tone[place[k]]} * p.outputMix[3 * row + k] / 64;
      return sums / 8;
    };
    // Each output sends all three channels through its own curve and then mixes them. Red and blue
    // fall back to firstTone, which must be set in any case.
    int64_t out[3] = {mixed(p.redTone ? *p.redTone : *p.firstTone, 0), mixed(*p.firstTone, 1),
                      mixed(p.blueTone ? *p.blueTone : *p.firstTone, 2)};
    // A pixel without colour must stay neutral, yet the luminance weights above differ: 40000
    // comes back as 40000, 40005 and 39998. The curves and the mix can part them further, so all
    // three outputs take the rounded mean.
    if (u == 0 && v == 0) std::fill(out, out + 3, (out[0] + out[1] + out[2] + 1) / 3);
    for (size_t k = 0; k < 3; ++k) at.out[k][i] = static_cast<uint16_t>(std::clamp<int64_t>(out[k], 0, 65535));
  }
}

ZEL_VECTORISED void DevelopPackedArea(const ZelRawRecipeKernelParams& p, const ZelRawRecipePlanes& planes, Rect area,
                                      RegionColours regions) {
  ForBlocks(p, planes, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 0,
            [&](Block& b, const Place& at) { DevelopPacked<false>(p, regions, b, at); });
}

}  // namespace

void ZelRawRecipePackedKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const Rect& area) {
  ZelRawRecipeKernelParams p = params;
  // Changes go into copies, as the caller's parameters and planes are const. The shared steps then
  // see an exposure of 100 percent and no detail or offset plane.
  p.exposurePercent = 100;
  ZelRawRecipePlanes read = planes;
  read.detail = {};
  read.offset = {};
  const RegionColours regions(p.regions);
  if (!p.pixelHook) return DevelopPackedArea(p, read, area, regions);
  ForBlocks(p, read, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 0,
            [&](Block& b, const Place& at) { DevelopPacked<true>(p, regions, b, at); });
}

void ZelRawRecipeLinearKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const Rect& area) {
  ZelRawRecipeKernelParams p = params;
  // The whole set of limits is replaced: these three let every int32_t through, and members not
  // named fall back to their defaults instead of keeping the caller's values.
  p.limits = {.whiteBalance = INT32_MAX, .balanced = INT32_MAX, .rebuilt = INT32_MAX};
  const auto develop = p.pixelHook ? DevelopLinear<true> : DevelopLinear<false>;
  ForBlocks(p, planes, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 0,
            [&](Block& b, const Place& at) { develop(p, b, at); });
}

void ZelRawRecipeChromaKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const Rect& area) {
  // Derived once for the whole area. Unlike the other two kernels, DevelopByMatrix has no step
  // that asks a hook.
  const DifferenceMatrix matrix(params.colourMatrix);
  ForBlocks(params, planes, area, static_cast<int32_t>(area.x), static_cast<int32_t>(area.right()), 0,
            [&](Block& b, const Place& at) { DevelopByMatrix(params, matrix, b, at); });
}
