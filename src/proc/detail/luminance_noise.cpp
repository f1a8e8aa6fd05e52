#include "proc/detail/luminance_noise.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/plane_memory.h"
#include "base/vectorised.h"
#include "proc/detail/noise_strength.h"

namespace zel {
namespace {

// Luma at one size, with its edge repeated outwards so that no window needs a test. The right side has some more room
// for the vectors that end there.
class LumaLevel {
 public:
  static constexpr int32_t kBorder = 2, kLeft = 4, kRight = 10;

  LumaLevel(int32_t width, int32_t height)
      : width(width),
        height(height),
        stride_(width + kLeft + kRight),
        memory_(
            MakePlaneBuffer<uint16_t>(static_cast<uint64_t>(stride_) * static_cast<uint64_t>(height + 2 * kBorder))) {}

  const int32_t width, height;
  // `y` from -2 to height + 1.
  uint16_t* Row(int32_t y) const { return memory_.get() + ptrdiff_t{stride_} * (y + kBorder) + kLeft; }

  // Call it after all rows are written.
  void RepeatEdges() const {
    for (int32_t y = 0; y < height; ++y) {
      uint16_t* row = Row(y);
      std::fill_n(row - kLeft, kLeft, row[0]);
      std::fill_n(row + width, kRight, row[width - 1]);
    }
    for (int32_t i = 1; i <= kBorder; ++i) {
      std::copy_n(Row(0) - kLeft, stride_, Row(-i) - kLeft);
      std::copy_n(Row(height - 1) - kLeft, stride_, Row(height - 1 + i) - kLeft);
    }
  }

 private:
  const int32_t stride_;
  const PlaneBuffer<uint16_t> memory_;
};

ZEL_VECTORISED void FillLuma(const uint16_t* r, const uint16_t* g, const uint16_t* b, uint16_t* luma, int32_t width) {
  for (int32_t x = 0; x < width; ++x)
    luma[x] = static_cast<uint16_t>((871 * r[x] + 2929 * g[x] + 296 * b[x] + 2048) >> 12);
}

// Half the size; each sample stands between two of the finer rows and columns.
ZEL_VECTORISED void HalveRow(const uint16_t* above, const uint16_t* row, const uint16_t* below, uint16_t* to,
                             int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    const int32_t i = 2 * x + 1;
    const auto sum = [i](const uint16_t* r) { return r[i - 1] + 2 * r[i] + r[i + 1]; };
    to[x] = static_cast<uint16_t>((sum(above) + 2 * sum(row) + sum(below)) >> 4);
  }
}

// How noisy a brightness is, from black to white.
constexpr int32_t kProfile[65] = {
    0,    2026,  3184,  4124,  4928,  5635,  6263,  6826,  7329,  7781,  8185,  8546, 8866, 9148, 9394, 9607, 9787,
    9937, 10058, 10152, 10219, 10261, 10279, 10274, 10247, 10199, 10131, 10043, 9938, 9814, 9674, 9519, 9348, 9162,
    8964, 8752,  8527,  8292,  8045,  7789,  7522,  7247,  6963,  6671,  6373,  6067, 5755, 5438, 5116, 4789, 4458,
    4124, 3787,  3447,  3105,  2761,  2416,  2070,  1724,  1378,  1032,  687,   343,  0,    0};

std::vector<float> NoiseByBrightness(double strength) {
  constexpr double kGains[21] = {24,   24, 24,   24, 24,   24, 24,   24, 24,   24, 24,
                                 24.5, 25, 25.5, 26, 26.5, 27, 27.5, 28, 28.5, 29};
  const double gain = BetweenLevels(kGains, strength);
  std::vector<float> noise(16384);
  for (int32_t k = 0; k < 16384; ++k) {
    const int32_t bin = k >> 8, rest = k & 255;
    const int32_t value = (256 * kProfile[bin] + 128 + rest * (kProfile[bin + 1] - kProfile[bin])) >> 8;
    noise[static_cast<size_t>(k)] = static_cast<float>((value * gain + 8) / 16);
  }
  return noise;
}

// What one size tells about each pixel of a block: how far its surroundings deviate, and two smoothed values. Entry i
// belongs to column `start + i`.
constexpr int32_t kBlock = 256;
struct Surroundings {
  float deviation[kBlock], near[kBlock], wide[kBlock];
};

// Four rows of a coarser level around the place of a pixel, which lies `phase` quarters below the second one.
struct CoarseRows {
  const uint16_t* rows[4];
  int32_t phase;
};

template <int kPhase, bool kFourRows>
inline void Look(const CoarseRows& place, int32_t first, int32_t count, float* deviation, float* near, float* wide) {
  const uint16_t *a = place.rows[0] + first, *b = place.rows[1] + first, *c = place.rows[2] + first,
                 *d = place.rows[3] + first;
  const auto phase = static_cast<float>(place.phase);
  constexpr bool kFourColumns = kPhase != 0;
  constexpr float kCount = (kFourRows ? 4 : 3) * (kFourColumns ? 4 : 3);
  const auto down = [=](int32_t i) {  // weights of a box of three, moved by the phase
    return (4 - phase) * a[i] + 4.0f * (b[i] + c[i]) + phase * d[i];
  };
  const auto between = [=](int32_t i) { return (4 - phase) * b[i] + phase * c[i]; };
  const auto sum = [=](int32_t i) { return a[i] + b[i] + c[i] + (kFourRows ? d[i] : 0); };
  for (int32_t i = 0; i < count; ++i) {
    near[i] = ((4 - kPhase) * between(i) + kPhase * between(i + 1)) / 16;
    wide[i] = ((4 - kPhase) * down(i - 1) + 4 * (down(i) + down(i + 1)) + kPhase * down(i + 2)) / 144;
    const float mean = static_cast<float>(sum(i - 1) + sum(i) + sum(i + 1) + (kFourColumns ? sum(i + 2) : 0)) / kCount;
    const auto apart = [=](const uint16_t* r) {
      const float three = std::fabs(r[i - 1] - mean) + std::fabs(r[i] - mean) + std::fabs(r[i + 1] - mean);
      return kFourColumns ? three + std::fabs(r[i + 2] - mean) : three;
    };
    deviation[i] = (apart(a) + apart(b) + apart(c) + (kFourRows ? apart(d) : 0)) / kCount;
  }
}

// kPhases pixels stand between two samples of the coarser level.
template <int kPhases, bool kFourRows>
inline void LookAtAll(const CoarseRows& place, int32_t first, int32_t pixels, Surroundings& result) {
  const int32_t count = (pixels + kPhases - 1) / kPhases;
  float parts[3][kPhases][kBlock / kPhases];
  Look<0, kFourRows>(place, first, count, parts[0][0], parts[1][0], parts[2][0]);
  if constexpr (kPhases == 2) {
    Look<2, kFourRows>(place, first, count, parts[0][1], parts[1][1], parts[2][1]);
  } else {
    Look<1, kFourRows>(place, first, count, parts[0][1], parts[1][1], parts[2][1]);
    Look<2, kFourRows>(place, first, count, parts[0][2], parts[1][2], parts[2][2]);
    Look<3, kFourRows>(place, first, count, parts[0][3], parts[1][3], parts[2][3]);
  }
  float* const to[] = {result.deviation, result.near, result.wide};
  for (int k = 0; k < 3; ++k)
    for (int32_t i = 0; i < count; ++i)
      for (int p = 0; p < kPhases; ++p) to[k][i * kPhases + p] = parts[k][p][i];
}

ZEL_VECTORISED void LookAtHalf(const CoarseRows& place, int32_t first, int32_t pixels, Surroundings& result) {
  place.phase ? LookAtAll<2, true>(place, first, pixels, result) : LookAtAll<2, false>(place, first, pixels, result);
}
ZEL_VECTORISED void LookAtQuarter(const CoarseRows& place, int32_t first, int32_t pixels, Surroundings& result) {
  place.phase ? LookAtAll<4, true>(place, first, pixels, result) : LookAtAll<4, false>(place, first, pixels, result);
}

struct Block {
  const uint16_t* rows[5];  // luma around the pixels
  int32_t count;
  const float* noise;
  int32_t percent;  // of the smoothed luma in the result
  const Surroundings *half, *quarter;
};

// The quieter the surroundings against the noise to be expected, the more of the smoothed values.
inline float Towards(float value, float noise, float deviation, float near, float wide) {
  const float r = noise / (noise + deviation), r2 = r * r, r4 = r2 * r2;
  // A mean of samples: it needs no limits.
  return static_cast<float>(static_cast<int32_t>(((r4 * r4 * (wide - near) + near) * r + (2 - r) * value) / 2));
}

// How much darker each pixel becomes.
ZEL_VECTORISED void SmoothLuma(Block block, int32_t* darker) {
  const uint16_t *a = block.rows[0], *b = block.rows[1], *c = block.rows[2], *d = block.rows[3], *e = block.rows[4];
  const Surroundings &half = *block.half, &quarter = *block.quarter;
  float means[kBlock], noises[kBlock];
  const auto five = [](const uint16_t* r, int32_t i) { return r[i - 2] + r[i - 1] + r[i] + r[i + 1] + r[i + 2]; };
  const auto direct = [=](int32_t i) { return b[i] + c[i - 1] + c[i + 1] + d[i]; };
  const auto diagonal = [=](int32_t i) { return b[i - 1] + b[i + 1] + d[i - 1] + d[i + 1]; };
  const auto outer = [=](int32_t i) {
    return five(a, i) + five(e, i) + b[i - 2] + b[i + 2] + c[i - 2] + c[i + 2] + d[i - 2] + d[i + 2];
  };
  for (int32_t i = 0; i < block.count; ++i)
    means[i] = static_cast<float>(4 * outer(i) + 3 * diagonal(i) + 2 * direct(i)) / 84;
  for (int32_t i = 0; i < block.count; ++i)
    noises[i] = block.noise[static_cast<int32_t>(means[i] * (16383.0f / 65535.0f) + 0.5f)];
  for (int32_t i = 0; i < block.count; ++i) {
    const float mean = means[i], noise = noises[i];
    const auto apart = [=](int32_t value) { return std::fabs(static_cast<float>(value) - mean); };
    const auto row = [=](const uint16_t* r) {
      return apart(r[i - 2]) + apart(r[i - 1]) + apart(r[i + 1]) + apart(r[i + 2]);
    };
    const float deviation =
        (row(a) + apart(a[i]) + row(b) + apart(b[i]) + row(c) + row(d) + apart(d[i]) + row(e) + apart(e[i])) / 24;
    const int32_t luma = c[i], corners = a[i - 2] + a[i + 2] + e[i - 2] + e[i + 2];
    const float near = static_cast<float>(16 * luma + 12 * direct(i) + 9 * diagonal(i)) / 100;
    const float wide =
        static_cast<float>(4 * (luma + direct(i) + diagonal(i)) + 2 * (outer(i) - corners) + corners) / 64;

    const float fine = Towards(luma, noise, deviation, near, wide);
    const float halfNoise = noise * (10.0f / 19), quarterNoise = noise * (5.0f / 19);
    const float middle = Towards(fine, halfNoise, half.deviation[i], half.near[i], half.wide[i]);
    const float coarse = Towards(middle, quarterNoise, quarter.deviation[i], quarter.near[i], quarter.wide[i]);
    // Whole numbers blended with 0 or 1: a condition here would keep the loop from using vectors.
    const float deep = quarterNoise > half.deviation[i] ? 1.0f : 0.0f, any = halfNoise > deviation ? 1.0f : 0.0f;
    const float deepest = middle + deep * (coarse - middle);
    const auto smooth = static_cast<int32_t>(fine + any * (deepest - fine));
    darker[i] = luma - (smooth * block.percent + luma * (100 - block.percent)) / 100;
  }
}

ZEL_VECTORISED void Darken(uint16_t* samples, const int32_t* darker, int32_t count) {
  for (int32_t i = 0; i < count; ++i) samples[i] = Clamp16(samples[i] - darker[i]);
}

// The coarser samples around row or column `at`; the first ones count as if they stood behind the first sample.
constexpr int32_t AnchorOf(int32_t at, int32_t phases) { return (at - (phases - 1)) / phases; }

CoarseRows RowsAround(const LumaLevel& level, int32_t y, int32_t phases) {
  const int32_t anchor = AnchorOf(y, phases);
  return {{level.Row(anchor - 1), level.Row(anchor), level.Row(anchor + 1), level.Row(anchor + 2)},
          (y + 1) % phases * (4 / phases)};
}

// The columns in front of the first coarse sample look at those behind it, as AnchorOf has it for rows.
void TakeLeftEdgeFromFirstAnchor(Surroundings& first, int32_t phases) {
  for (float* values : {first.deviation, first.near, first.wide})
    for (int32_t x = 0; x < phases - 1; ++x) values[x + 1] = values[x + 1 + phases];
}

// The blocks begin one pixel left of the picture, where both coarser levels have a sample.
void SmoothRow(const ColourPlanes<uint16_t>& picture, const LumaLevel& full, const LumaLevel& half,
               const LumaLevel& quarter, const float* noise, int32_t percent, int32_t y) {
  Surroundings atHalf, atQuarter;
  int32_t darker[kBlock];
  const CoarseRows halfRows = RowsAround(half, y, 2), quarterRows = RowsAround(quarter, y, 4);
  for (int32_t start = -1; start < full.width; start += kBlock) {
    const int32_t count = std::min(kBlock, full.width - start);
    LookAtHalf(halfRows, (start - 1) / 2, count, atHalf);
    LookAtQuarter(quarterRows, (start - 3) / 4, count, atQuarter);
    const int32_t skip = start < 0 ? 1 : 0;
    if (skip) {
      TakeLeftEdgeFromFirstAnchor(atHalf, 2);
      TakeLeftEdgeFromFirstAnchor(atQuarter, 4);
    }
    Block block{{}, count, noise, percent, &atHalf, &atQuarter};
    for (int32_t i = 0; i < 5; ++i) block.rows[i] = full.Row(y - 2 + i) + start;
    SmoothLuma(block, darker);
    for (size_t c = 0; c < 3; ++c)
      if (c == 0 || picture[c][y] != picture[0][y])  // a grey picture has one plane
        Darken(picture[c][y] + start + skip, darker + skip, count - skip);
  }
}

}  // namespace

ZelError ReduceLuminanceNoise(const ColourPlanes<uint16_t>& picture, double strength) {
  const int32_t width = picture[0].width(), height = picture[0].height();
  const int32_t percent = std::min(ToInt(10 * strength), 100);
  if (width < kLeastNoiseSize || height < kLeastNoiseSize || percent <= 0) return kZelError_None;

  const LumaLevel full(width, height), half((width + 1) / 2, (height + 1) / 2);
  const LumaLevel quarter((half.width + 1) / 2, (half.height + 1) / 2);
  ZelError error = ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) FillLuma(picture[0][y], picture[1][y], picture[2][y], full.Row(y), width);
  });
  full.RepeatEdges();
  for (const auto& levels : {std::pair{&full, &half}, {&half, &quarter}}) {
    auto *const finer = levels.first, *const coarser = levels.second;
    if (error != kZelError_None) return error;
    error = ParallelRows(coarser->height, [&](int32_t begin, int32_t end) {
      for (int32_t y = begin; y < end; ++y)
        HalveRow(finer->Row(2 * y), finer->Row(2 * y + 1), finer->Row(2 * y + 2), coarser->Row(y), coarser->width);
    });
    coarser->RepeatEdges();
  }
  if (error != kZelError_None) return error;
  const std::vector<float> noise = NoiseByBrightness(strength);
  return ParallelRows(height, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) SmoothRow(picture, full, half, quarter, noise.data(), percent, y);
  });
}

}  // namespace zel
