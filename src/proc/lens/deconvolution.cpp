#include "proc/lens/deconvolution.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "lens/radial_distortion.h"

namespace zel {
namespace {

using Taps = Deconvolution::Taps;
using Blur = Deconvolution::Blur;

constexpr int32_t kRounds = 3;
constexpr int32_t kRadiusSteps = 256;
constexpr int32_t kShortReach = 4;
constexpr double kReachPerSigma = 2.5;
constexpr int32_t kBlock = 16;  // samples of a row that count as equally far from the centre
constexpr int32_t kTileWidth = 256;
constexpr int32_t kAround = 3;  // samples to each side among which detail has to stand out of the noise

// Of a frequency that the blur weakens by the part `lost`.
double Regained(double lost) { return lost + lost * lost + lost * lost * lost; }

// A Gaussian narrower than a sample cannot simply be read off at whole steps. These taps weaken each frequency that the
// plane holds as the Gaussian does.
Blur BlurOfGaussian(double sigma, int32_t reach) {
  constexpr size_t kFrequencies = 32;
  std::array<double, std::tuple_size_v<Taps>> taps{};
  std::array<double, kFrequencies> contrasts;
  for (size_t f = 0; f < kFrequencies; ++f) {
    const double w = (static_cast<double>(f) + 0.5) * std::numbers::pi / kFrequencies;
    contrasts[f] = std::exp(-sigma * sigma * w * w / 2);
    for (int32_t k = 0; k <= reach; ++k) taps[static_cast<size_t>(k)] += contrasts[f] * std::cos(k * w);
  }
  double noise = 0;
  for (const double across : contrasts)
    for (const double down : contrasts) noise += std::pow(Regained(1 - across * down), 2);
  double sum = taps[0];
  for (size_t k = 1; k < taps.size(); ++k) sum += 2 * taps[k];
  Blur blur{{1}, static_cast<float>(std::round(noise / (kFrequencies * kFrequencies) * 1024) / 1024)};
  for (size_t k = 1; k < taps.size(); ++k) {
    blur.taps[k] = static_cast<float>(std::round(taps[k] / sum * 65536) / 65536);
    blur.taps[0] -= 2 * blur.taps[k];
  }
  return blur;
}

// A piece of the mosaic with as much around it as all rounds reach, small enough to stay in the cache. Neighbours of
// one colour are two samples apart, so the four planes are worked on together.
template <int32_t kReach>
struct Tile {
  static constexpr int32_t kWidth = kTileWidth, kHeight = 160;
  static constexpr int32_t kSpread = 2 * kReach;  // in one round
  static constexpr int32_t kAbove = (kRounds + 1) * kSpread, kBeside = (kAbove + kBlock - 1) / kBlock * kBlock;
  static constexpr int32_t kColumns = kWidth + 2 * kBeside, kRows = kHeight + 2 * kAbove, kBlocks = kColumns / kBlock;

  // The first and last columns reach into the neighbouring rows. What they get from there never arrives in the middle.
  // `lost` holds the samples, then what one more blur would take from them, and at the end how strong detail is beside
  // the noise; `blurred` at the end the samples again.
  float lost[kSpread + kRows * kColumns + kSpread];
  float blurred[kRows * kColumns];
  float regained[kRows * kColumns];
  const Blur* blurs[kRows * kBlocks];

  float* LostRow(int32_t row) { return lost + kSpread + row * kColumns; }
};

template <int32_t kReach, int32_t kStep>
inline float Blurred(const float* middle, const Taps& taps) {
  float sum = taps[0] * middle[0];
#pragma GCC unroll 8
  for (int32_t k = 1; k <= kReach; ++k) sum += taps[static_cast<size_t>(k)] * (middle[-k * kStep] + middle[k * kStep]);
  return sum;
}

template <int32_t kReach>
inline void RunRounds(Tile<kReach>& tile, int32_t rows) {
  using T = Tile<kReach>;
  float* const lost = tile.LostRow(0);
  for (int32_t round = 0; round < kRounds; ++round) {
    const int32_t top = round * T::kSpread, bottom = rows - top;
    for (int32_t block = top * T::kBlocks; block < bottom * T::kBlocks; ++block) {
      const Taps taps = tile.blurs[block]->taps;
#pragma GCC ivdep
      for (int32_t i = block * kBlock; i < (block + 1) * kBlock; ++i)
        tile.blurred[i] = Blurred<kReach, 2>(lost + i, taps);
    }
    for (int32_t block = (top + T::kSpread) * T::kBlocks; block < (bottom - T::kSpread) * T::kBlocks; ++block) {
      const Taps taps = tile.blurs[block]->taps;
#pragma GCC ivdep
      for (int32_t i = block * kBlock; i < (block + 1) * kBlock; ++i) {
        lost[i] -= Blurred<kReach, 2 * T::kColumns>(tile.blurred + i, taps);
        tile.regained[i] += lost[i];
      }
    }
  }
}
ZEL_VECTORISED void RunRoundsOf(Tile<kShortReach>& tile, int32_t rows) { RunRounds(tile, rows); }
ZEL_VECTORISED void RunRoundsOf(Tile<Deconvolution::kMostReach>& tile, int32_t rows) { RunRounds(tile, rows); }

ZEL_VECTORISED void LoadRow(const uint16_t* row, int32_t width, int32_t left, float* to, int32_t count) {
  const int32_t first = std::clamp(-left, 0, count), last = std::clamp(width - left, first, count);
  for (int32_t i = 0; i < first; ++i) to[i] = row[MirrorIndex(left + i, width)];
  for (int32_t i = first; i < last; ++i) to[i] = row[left + i];
  for (int32_t i = last; i < count; ++i) to[i] = row[MirrorIndex(left + i, width)];
}

// How strong what was regained is beside the noise that is expected in it.
ZEL_VECTORISED void CompareWithNoise(const float* recorded, const float* regained, const Blur* const* blurs,
                                     const Deconvolution::Sensor sensor, float* strength, int32_t blocks) {
  for (int32_t block = 0; block < blocks; ++block) {
    const float noise = blurs[block]->noise;
    for (int32_t i = block * kBlock; i < (block + 1) * kBlock; ++i) {
      const float light = (recorded[i - 2] + recorded[i] + recorded[i + 2]) / 3 - sensor.black;
      const float variance = sensor.noiseFloor + sensor.noisePerValue * (light > 0 ? light : 0);
      strength[i] = regained[i] * regained[i] / (noise * variance + 1e-3f);
    }
  }
}

// Detail comes back where it stands out of the noise; what is hardly stronger would become grain.
ZEL_VECTORISED void StoreRow(const float* recorded, const float* regained, const float* strength, int32_t columns,
                             float amount, int32_t fullLevel, uint16_t* out, int32_t count) {
  constexpr int32_t kWindow = 2 * kAround + 1;
  float sums[kTileWidth + 2 * kAround];
  for (int32_t i = 0; i < count + 2 * kAround; ++i) {
    float sum = 0;
#pragma GCC unroll 8
    for (int32_t k = -kAround; k <= kAround; ++k) sum += strength[i - kAround + k * columns];
    sums[i] = sum;
  }
  for (int32_t i = 0; i < count; ++i) {
    float sum = 0;
#pragma GCC unroll 8
    for (int32_t k = 0; k < kWindow; ++k) sum += sums[i + k];
    const float above = (sum / (kWindow * kWindow) - 1.5f) / 2, share = above < 0 ? 0 : above > 1 ? 1 : above;
    const auto sample = static_cast<int32_t>(recorded[i]);
    const auto restored = static_cast<int32_t>(recorded[i] + amount * share * regained[i] + 0.5f);
    out[i] = static_cast<uint16_t>(sample >= fullLevel ? sample : std::min(std::max(restored, 0), fullLevel));
  }
}

// In each of some columns the darkest sample so far, and what was regained there.
struct Darkest {
  static constexpr int32_t kMost = kTileWidth + 4 * Deconvolution::kMostReach;
  float recorded[kMost], regained[kMost];

  Darkest() { std::ranges::fill(recorded, 65536.0f), std::ranges::fill(regained, 0.0f); }
  // Seams reach into even areas: of samples about as dark, the one counts that the filter darkens least.
  void Add(const float* otherRecorded, const float* otherRegained, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
      const float sample = otherRecorded[i], change = otherRegained[i], least = recorded[i], itsChange = regained[i];
      const bool darker = sample - change / 8 < least - itsChange / 8;
      recorded[i] = darker ? sample : least;
      regained[i] = darker ? change : itsChange;
    }
  }
};

// Beside light that filled the sensor the filter would draw black seams. As far as the blur reaches, no sample gets
// darker there than the darkest one of its colour becomes: a wall below the sky keeps its level, and a twig before it
// gets its depth back.
ZEL_VECTORISED void SpareSeams(const float* recorded, const float* regained, int32_t columns, int32_t spread,
                               float amount, float fullLevel, uint16_t* out, int32_t count) {
  const int32_t all = count + 2 * spread;
  float brightest[Darkest::kMost] = {};
  Darkest upright, around;
  for (int32_t k = -spread; k <= spread; ++k) {
    const float* const other = recorded + k * columns - spread;
    for (int32_t i = 0; i < all; ++i) brightest[i] = other[i] > brightest[i] ? other[i] : brightest[i];
    if (k % 2 == 0) upright.Add(other, regained + k * columns - spread, all);
  }
  for (int32_t k = 0; k <= 2 * spread; k += 2) around.Add(upright.recorded + k, upright.regained + k, count);
  for (int32_t i = 0; i < count; ++i) {
    const float high = *std::max_element(brightest + i, brightest + i + 2 * spread + 1);
    const auto least = static_cast<int32_t>(around.recorded[i] + amount * std::min(around.regained[i], 0.0f));
    if (high >= fullLevel && out[i] < least) out[i] = static_cast<uint16_t>(least);
  }
}

}  // namespace

Deconvolution::Deconvolution(const LensBlur& blur, const Sensor& sensor, double amount)
    : blur_(blur), sensor_(sensor), amount_(amount) {
  std::array<double, kRadiusSteps + 1> sigmas;
  for (size_t i = 0; i < sigmas.size(); ++i)
    sigmas[i] = SigmaInPlane(static_cast<double>(i) * kLensRadius / kRadiusSteps);
  reach_ = std::ranges::max(sigmas) * kReachPerSigma <= kShortReach ? kShortReach : kMostReach;
  for (const double sigma : sigmas) blurs_.push_back(BlurOfGaussian(sigma, reach_));
}

// Limited to the blur that the taps can hold.
double Deconvolution::SigmaInPlane(double millimetres) const {
  return std::min(blur_.SigmaAt(millimetres) / 1000 / (2 * sensor_.pitch), kMostReach / kReachPerSigma);
}

double Deconvolution::HighestGainAt(double millimetres) const {
  const double phase = SigmaInPlane(millimetres) * std::numbers::pi;
  return 1 + amount_ * Regained(1 - std::exp(-phase * phase));  // of the finest pattern, along the diagonal
}

template <int32_t kReach>
ZelError Deconvolution::RestoreTiles(Plane<const uint16_t> from, Plane<uint16_t> to, const Rect& area) const {
  using T = Tile<kReach>;
  const auto areaLeft = static_cast<int32_t>(area.x), areaRight = static_cast<int32_t>(area.right());
  const auto areaTop = static_cast<int32_t>(area.y), areaBottom = static_cast<int32_t>(area.bottom());
  const int32_t firstLeft = areaLeft / kBlock * kBlock;
  const int32_t across = (areaRight - firstLeft + T::kWidth - 1) / T::kWidth;
  const int32_t down = (areaBottom - areaTop + T::kHeight - 1) / T::kHeight;
  const auto amount = static_cast<float>(amount_), fullLevel = static_cast<float>(sensor_.fullLevel);
  const double stepsPerSample = sensor_.pitch / kLensRadius * kRadiusSteps;

  const auto load = [&](T& tile, int32_t left, int32_t top, int32_t rows) {
    for (int32_t row = 0; row < rows; ++row) {
      LoadRow(from.MirroredRow(top + row), from.width(), left, tile.LostRow(row), T::kColumns);
      const double dy = top + row - sensor_.centre.y;
      for (int32_t block = 0; block < T::kBlocks; ++block) {
        const double dx = left + (block + 0.5) * kBlock - sensor_.centre.x;
        const int32_t step = ToInt(std::sqrt(dx * dx + dy * dy) * stepsPerSample + 0.5);
        tile.blurs[row * T::kBlocks + block] = &blurs_[static_cast<size_t>(std::min(step, kRadiusSteps))];
      }
    }
    std::fill_n(tile.lost, T::kSpread, 0.0f);
    std::fill_n(tile.LostRow(rows), T::kSpread, 0.0f);
    std::fill_n(tile.regained, rows * T::kColumns, 0.0f);
  };
  return ParallelRows(across * down, [&](int32_t begin, int32_t end) {
    Scratch<T> memory;
    T& tile = *memory.Get(1);
    for (int32_t i = begin; i < end; ++i) {
      const int32_t left = firstLeft + i % across * T::kWidth, top = areaTop + i / across * T::kHeight;
      const int32_t height = std::min(T::kHeight, areaBottom - top);
      load(tile, left - T::kBeside, top - T::kAbove, height + 2 * T::kAbove);
      RunRoundsOf(tile, height + 2 * T::kAbove);
      bool holdsFull = false;
      for (int32_t row = T::kAbove - T::kSpread; row < T::kAbove + height + T::kSpread; ++row) {
        float* const recorded = tile.blurred + row * T::kColumns;
        LoadRow(from.MirroredRow(top - T::kAbove + row), from.width(), left - T::kBeside, recorded, T::kColumns);
        holdsFull = holdsFull || *std::max_element(recorded, recorded + T::kColumns) >= fullLevel;
        CompareWithNoise(recorded, tile.regained + row * T::kColumns, tile.blurs + row * T::kBlocks, sensor_,
                         tile.LostRow(row), T::kBlocks);
      }
      const int32_t first = std::max(left, areaLeft), count = std::min(left + T::kWidth, areaRight) - first;
      for (int32_t y = 0; y < height; ++y) {
        const int32_t at = (T::kAbove + y) * T::kColumns + T::kBeside + first - left;
        uint16_t* const out = to[top + y] + first;
        const float *const recorded = tile.blurred + at, *const regained = tile.regained + at;
        StoreRow(recorded, regained, tile.LostRow(0) + at, T::kColumns, amount, sensor_.fullLevel, out, count);
        if (holdsFull) SpareSeams(recorded, regained, T::kColumns, T::kSpread, amount, fullLevel, out, count);
      }
    }
  });
}

ZelError Deconvolution::Restore(Plane<const uint16_t> from, Plane<uint16_t> to, const Rect& area) const {
  const Rect inside = area.Intersect({0, 0, from.width(), from.height()});
  if (inside.width <= 0 || inside.height <= 0) return kZelError_None;
  return reach_ == kShortReach ? RestoreTiles<kShortReach>(from, to, inside)
                               : RestoreTiles<kMostReach>(from, to, inside);
}

}  // namespace zel
