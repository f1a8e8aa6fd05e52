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

constexpr int32_t kRounds = 3;
constexpr int32_t kRadiusSteps = 256;
constexpr int32_t kShortReach = 4;
constexpr double kReachPerSigma = 2.5;
constexpr int32_t kBlock = 16;  // samples of a row that count as equally far from the centre

// A Gaussian narrower than a sample cannot simply be read off at whole steps. These taps weaken each frequency that the
// plane holds as the Gaussian does.
Taps TapsOfGaussian(double sigma, int32_t reach) {
  constexpr int32_t kFrequencies = 32;
  std::array<double, std::tuple_size_v<Taps>> taps{};
  for (int32_t f = 0; f < kFrequencies; ++f) {
    const double w = (f + 0.5) * std::numbers::pi / kFrequencies, contrast = std::exp(-sigma * sigma * w * w / 2);
    for (int32_t k = 0; k <= reach; ++k) taps[static_cast<size_t>(k)] += contrast * std::cos(k * w);
  }
  double sum = taps[0];
  for (size_t k = 1; k < taps.size(); ++k) sum += 2 * taps[k];
  Taps rounded{1};
  for (size_t k = 1; k < taps.size(); ++k) {
    rounded[k] = static_cast<float>(std::round(taps[k] / sum * 65536) / 65536);
    rounded[0] -= 2 * rounded[k];
  }
  return rounded;
}

// A piece of the mosaic with as much around it as all rounds reach, small enough to stay in the cache. Neighbours of
// one colour are two samples apart, so the four planes are worked on together.
template <int32_t kReach>
struct Tile {
  static constexpr int32_t kWidth = 256, kHeight = 160;
  static constexpr int32_t kSpread = 2 * kReach;  // in one round
  static constexpr int32_t kAbove = kRounds * kSpread, kBeside = (kAbove + kBlock - 1) / kBlock * kBlock;
  static constexpr int32_t kColumns = kWidth + 2 * kBeside, kRows = kHeight + 2 * kAbove, kBlocks = kColumns / kBlock;

  // The first and last columns reach into the neighbouring rows. What they get from there never arrives in the middle.
  float lost[kSpread + kRows * kColumns + kSpread];  // the samples; then what one more blur would take from them
  float blurred[kRows * kColumns];
  float regained[kRows * kColumns];
  const Taps* taps[kRows * kBlocks];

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
      const Taps taps = *tile.taps[block];
#pragma GCC ivdep
      for (int32_t i = block * kBlock; i < (block + 1) * kBlock; ++i)
        tile.blurred[i] = Blurred<kReach, 2>(lost + i, taps);
    }
    for (int32_t block = (top + T::kSpread) * T::kBlocks; block < (bottom - T::kSpread) * T::kBlocks; ++block) {
      const Taps taps = *tile.taps[block];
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

ZEL_VECTORISED void StoreRow(const uint16_t* recorded, const float* regained, float amount, int32_t fullLevel,
                             uint16_t* out, int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    const int32_t sample = recorded[i];
    const auto restored = static_cast<int32_t>(static_cast<float>(sample) + amount * regained[i] + 0.5f);
    out[i] = static_cast<uint16_t>(sample >= fullLevel ? sample : std::min(std::max(restored, 0), fullLevel));
  }
}

}  // namespace

Deconvolution::Deconvolution(const LensBlur& blur, const Sensor& sensor, double amount)
    : blur_(blur), sensor_(sensor), amount_(amount) {
  std::array<double, kRadiusSteps + 1> sigmas;
  for (size_t i = 0; i < sigmas.size(); ++i)
    sigmas[i] = SigmaInPlane(static_cast<double>(i) * kLensRadius / kRadiusSteps);
  reach_ = std::ranges::max(sigmas) * kReachPerSigma <= kShortReach ? kShortReach : kMostReach;
  for (const double sigma : sigmas) taps_.push_back(TapsOfGaussian(sigma, reach_));
}

// Limited to the blur that the taps can hold.
double Deconvolution::SigmaInPlane(double millimetres) const {
  return std::min(blur_.SigmaAt(millimetres) / 1000 / (2 * sensor_.pitch), kMostReach / kReachPerSigma);
}

double Deconvolution::HighestGainAt(double millimetres) const {
  const double phase = SigmaInPlane(millimetres) * std::numbers::pi;
  const double lost = 1 - std::exp(-phase * phase);  // of the finest pattern, along the diagonal
  return 1 + amount_ * (lost + lost * lost + lost * lost * lost);
}

template <int32_t kReach>
ZelError Deconvolution::RestoreTiles(Plane<const uint16_t> from, Plane<uint16_t> to, const Rect& area) const {
  using T = Tile<kReach>;
  const auto areaLeft = static_cast<int32_t>(area.x), areaRight = static_cast<int32_t>(area.right());
  const auto areaTop = static_cast<int32_t>(area.y), areaBottom = static_cast<int32_t>(area.bottom());
  const int32_t firstLeft = areaLeft / kBlock * kBlock;
  const int32_t across = (areaRight - firstLeft + T::kWidth - 1) / T::kWidth;
  const int32_t down = (areaBottom - areaTop + T::kHeight - 1) / T::kHeight;
  const double stepsPerSample = sensor_.pitch / kLensRadius * kRadiusSteps;

  const auto load = [&](T& tile, int32_t left, int32_t top, int32_t rows) {
    for (int32_t row = 0; row < rows; ++row) {
      LoadRow(from.MirroredRow(top + row), from.width(), left, tile.LostRow(row), T::kColumns);
      const double dy = top + row - sensor_.centre.y;
      for (int32_t block = 0; block < T::kBlocks; ++block) {
        const double dx = left + (block + 0.5) * kBlock - sensor_.centre.x;
        const int32_t step = ToInt(std::sqrt(dx * dx + dy * dy) * stepsPerSample + 0.5);
        tile.taps[row * T::kBlocks + block] = &taps_[static_cast<size_t>(std::min(step, kRadiusSteps))];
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
      const int32_t first = std::max(left, areaLeft), count = std::min(left + T::kWidth, areaRight) - first;
      for (int32_t y = 0; y < height; ++y)
        StoreRow(from[top + y] + first, &tile.regained[(T::kAbove + y) * T::kColumns + T::kBeside + first - left],
                 static_cast<float>(amount_), sensor_.fullLevel, to[top + y] + first, count);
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
