#include "proc/detail/raw_noise/linear_noise.h"

#include <cmath>
#include <new>

#include "base/luminance.h"
#include "base/vectorised_widest.h"
#include "proc/colour/luminance_rows.h"
#include "proc/detail/raw_noise/luminance_shrinkage.h"

namespace zel {
namespace {

constexpr int32_t kMargin = LinearNoiseFilter::kMargin;
constexpr int32_t kRounds = 4;
constexpr int32_t kGuard = 1 << (kRounds - 1);  // entries beside a row: they are read, and no pixel depends on them
constexpr int32_t kPitch = LinearNoiseFilter::kWidest + 2 * (kMargin + kGuard);
static_assert((1 << kRounds) - 1 <= kMargin && LuminanceShrinkage::kReach < kMargin);
static_assert(LinearNoiseFilter::kWidest + 2 * kMargin <= LuminanceShrinkage::kWidest);

// What counts as noise at the highest level, in standard deviations of the sensor's. Later rounds on colour meet less
// noise, and must spare more of the picture.
constexpr double kLuminanceLimit = 3.0;
constexpr double kColourLimits[kRounds] = {4.4, 2.8, 1.5, 0.7};
constexpr float kLuminanceEdge = 0.15f;  // how much a squared step of luminance counts beside one of colour

// Of the square roots of the light, on which noise is the same everywhere: luminance, and blue and red less it.
struct ColourRow {
  alignas(32) float y[kPitch], u[kPitch], v[kPitch];
};

}  // namespace

struct LinearNoiseFilter::Rings {
  ColourRow row;                               // on its way through the rounds
  ColourRow smoothed[4 * (1 << kRounds) - 4];  // along the row: four rows for each pixel of a round's step
  alignas(32) float light[kPitch];
  LuminanceShrinkage luminance;

  ColourRow& Smoothed(int32_t step, int32_t y) { return smoothed[4 * step - 4 + (y & (4 * step - 1))]; }
};

namespace {

constexpr float kRed = kLuminanceRed / 4096.0f, kGreen = kLuminanceGreen / 4096.0f, kBlue = kLuminanceBlue / 4096.0f;

template <class T>
struct Colours {
  T *red, *green, *blue;
};
template <class T>
Colours<T> RowOf(const LinearNoiseFilter::Planes& planes, int32_t y) {
  return {planes[0][y], planes[1][y], planes[2][y]};
}

// What the variance of the noise is multiplied by to give a limit; never quite 0, which would divide 0 by 0.
float Strictness(double highest, double level) {
  return static_cast<float>(std::max(highest * highest * level / NoiseLevels::kMost, 1e-3));
}

ZEL_VECTORISED void LoadLuminance(Colours<const uint16_t> from, float* to, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) to[x] = kRed * from.red[x] + kGreen * from.green[x] + kBlue * from.blue[x];
}

ZEL_VECTORISED_WIDEST void LoadRoots(Colours<const uint16_t> from, float pedestal, ColourRow& to, int32_t width) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const float red = std::sqrt(from.red[x] + pedestal), blue = std::sqrt(from.blue[x] + pedestal);
    const float y = kRed * red + kGreen * std::sqrt(from.green[x] + pedestal) + kBlue * blue;
    to.y[kGuard + x] = y, to.u[kGuard + x] = blue - y, to.v[kGuard + x] = red - y;
  }
}

// The colours of `roots`, made as bright as `light`. Multiplying keeps strong colours pure, where adding would carry
// the grain of the luminance into their darkest channel.
ZEL_VECTORISED_WIDEST void Store(const ColourRow& roots, const float* light, float pedestal, Colours<uint16_t> to,
                                 int32_t width, int32_t highest) {
#pragma GCC ivdep
  for (int32_t x = 0; x < width; ++x) {
    const int32_t at = kGuard + kMargin + x;
    const float y = roots.y[at], u = roots.u[at], v = roots.v[at];
    const float greenRoot = y - (kRed / kGreen * v + kBlue / kGreen * u);
    const float red = (y + v) * (y + v), green = greenRoot * greenRoot, blue = (y + u) * (y + u);
    const float gain = (light[kMargin + x] + pedestal) / (kRed * red + kGreen * green + kBlue * blue);
    const auto sample = [&](float value) {
      const auto rounded = static_cast<int32_t>(value * gain - pedestal + 0.5f);
      return static_cast<uint16_t>(rounded < 0 ? 0 : rounded > highest ? highest : rounded);
    };
    to.red[x] = sample(red), to.green[x] = sample(green), to.blue[x] = sample(blue);
  }
}

// Each pixel trades a quarter of its difference with the two that lie `shift` before and behind it in these rows, less
// where the square of that is more than `limit`. Both sides of a trade come to the same amount.
ZEL_VECTORISED_WIDEST void Smooth(const ColourRow& before, const ColourRow& middle, const ColourRow& behind,
                                  int32_t shift, float limit, ColourRow& to, int32_t width) {
  const float bound = limit * limit;
#pragma GCC ivdep
  for (int32_t x = kGuard; x < kGuard + width; ++x) {
    const float y = middle.y[x], u = middle.u[x], v = middle.v[x];
    float newY = y, newU = u, newV = v;
    const auto trade = [&](const ColourRow& other, int32_t at) {
      const float dy = other.y[at] - y, du = other.u[at] - u, dv = other.v[at] - v;
      const float distance = du * du + dv * dv + kLuminanceEdge * dy * dy;
      const float share = 0.25f * bound / (bound + distance * distance);
      newY += share * dy, newU += share * du, newV += share * dv;
    };
    trade(before, x - shift);
    trade(behind, x + shift);
    to.y[x] = newY, to.u[x] = newU, to.v[x] = newV;
  }
}

}  // namespace

const LinearNoiseFilter::Planes& LinearNoiseFilter::Input(int32_t width, int32_t height) {
  const int32_t columns = width + 2 * kMargin, rows = height + 2 * kMargin;
  const size_t size = static_cast<size_t>(columns) * static_cast<size_t>(rows);
  uint16_t* samples = samples_.Get(3 * size);
  for (size_t c = 0; c < 3; ++c) input_[c] = {samples + c * size, ptrdiff_t{columns} * 2, columns, rows};
  return input_;
}

void LinearNoiseFilter::Filter(const LinearNoiseSettings& settings, Point place, int32_t highest, const Planes& out) {
  if (!rings_) rings_ = new (memory_.Get(1)) Rings{};
  Rings& r = *rings_;
  const auto [levels, noise, mostRounds] = settings;
  const int32_t width = input_[0].width(), rounds = levels.colour > 0 ? std::min(mostRounds, kRounds) : 0;
  const float strictness = Strictness(kLuminanceLimit, levels.luminance);
  const SensorNoise luminanceLimit{noise.perValue * strictness, noise.floor * strictness};
  // With the pedestal added, the variance of a value is in proportion to it, and that of its root a constant.
  const float pedestal = noise.floor / noise.perValue, rootVariance = noise.perValue / 4;
  const auto oddColumn = static_cast<int32_t>(place.x & 1);  // blocks start at even places of the whole picture
  const auto input = [this](int32_t y) { return RowOf<const uint16_t>(input_, y); };
  // A row is finished when this many more came in.
  const int32_t colourLag = (1 << rounds) - 1, lag = std::max(colourLag, LuminanceShrinkage::kReach);
  const int32_t top = kMargin, bottom = input_[0].height() - kMargin;

  for (int32_t y = top - lag; y < bottom + lag; ++y) {
    if (levels.luminance > 0 && y >= top - LuminanceShrinkage::kReach && y < bottom + LuminanceShrinkage::kReach) {
      LoadLuminance(input(y), r.light, width);
      r.luminance.Add(y, r.light + oddColumn, width - oddColumn, (place.y + y) & 1, luminanceLimit);
    }
    int32_t at = y - (lag - colourLag);
    LoadRoots(input(at), pedestal, r.row, width);
    for (int32_t round = 0; round < rounds; ++round) {
      const int32_t step = 1 << round;
      const float limit = rootVariance * Strictness(kColourLimits[round], levels.colour);
      Smooth(r.row, r.row, r.row, step, limit, r.Smoothed(step, at), width);
      at -= step;
      Smooth(r.Smoothed(step, at - step), r.Smoothed(step, at), r.Smoothed(step, at + step), 0, limit, r.row, width);
    }
    if (at < top) continue;

    LoadLuminance(input(at), r.light, width);
    if (levels.luminance > 0) r.luminance.Clean(at, r.light + oddColumn, width - oddColumn);
    const Colours<uint16_t> to = RowOf<uint16_t>(out, at - top);
    Store(r.row, r.light, pedestal, to, out[0].width(), highest);
    FillLuminance(to.red, to.green, to.blue, out[3][at - top], out[0].width());
  }
}

}  // namespace zel
