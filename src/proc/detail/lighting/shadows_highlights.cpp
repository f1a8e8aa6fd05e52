#include "proc/detail/lighting/shadows_highlights.h"

#include <cmath>
#include <vector>

#include "base/look_up.h"
#include "base/vectorised_widest.h"
#include "proc/detail/lighting/ohyear_luminance.h"
#include "proc/detail/lighting/stops.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"

namespace zel {
namespace {

// Light is counted from a little below black, so that the noise of deep shadows is no contrast.
constexpr float kFloor = 1.0f / 512;
// The table of gains reaches from the floor to a stop above white.
constexpr int32_t kLowestStop = -9, kEntriesPerStop = 256, kEntries = 10 * kEntriesPerStop;

// For each step of the two settings, at the most; and how many steps count.
constexpr double kLiftStops = 0.3, kHoldStops = 0.08, kMostSteps = 6;

double Steps(double setting) { return setting > 0 ? std::min(setting, kMostSteps) : 0; }

std::vector<int32_t> GainsByBase(CZelPropertyServer& run) {
  const double lift = kLiftStops * Steps(run.GetOr(prop::Shadow, 0));
  const double hold = kHoldStops * Steps(-run.GetOr(prop::Highlight, 0));
  std::vector<int32_t> gains(kEntries);
  for (int32_t i = 0; i < kEntries; ++i) {
    const double base = kLowestStop + (i + 0.5) / kEntriesPerStop;
    const double stops = lift * Ramp(base, -1.5, -6.5) - hold * Ramp(base, -2.5, -0.3);
    gains[static_cast<size_t>(i)] = static_cast<int32_t>(std::round(kNeutralGain * std::exp2(stops)));
  }
  return gains;
}

struct Scales {
  float white, full;  // from samples to parts of white, and of what fills the sensor
};

// The coarse pictures give the base where the pixel differs from them by texture only. Near an edge they differ from
// each other too, and the pixel counts for itself, so that no halo is drawn.
inline float BaseOf(float own, float coarse, float coarsest) {
  constexpr float kTexture = 0.8f, kEdge = 0.25f;  // in stops
  const float first = coarse - own, second = coarsest - coarse;
  const float edge = second * second * (1 / (kEdge * kEdge));
  const float distance = first * first * (1 / (kTexture * kTexture)) * (1 + std::min(edge, 15.0f));
  return own + Likeness(distance) * (first + 0.5f * Likeness(edge) * second);
}

ZEL_VECTORISED_WIDEST void GainRow(const uint16_t* fine, const uint16_t* coarse, const uint16_t* coarsest,
                                   Scales scales, const int32_t* table, uint16_t* __restrict out, int32_t width) {
  constexpr int32_t kBlock = 256;
  int32_t gains[kBlock];
  for (int32_t start = 0; start < width; start += kBlock) {
    const int32_t count = std::min(kBlock, width - start);
    for (int32_t i = 0; i < count; ++i) {
      const int32_t x = start + i;
      const float base = BaseOf(Stops(fine[x] * scales.white + kFloor), Stops(coarse[x] * scales.white + kFloor),
                                Stops(coarsest[x] * scales.white + kFloor));
      gains[i] = std::clamp(static_cast<int32_t>((base - kLowestStop) * kEntriesPerStop), 0, kEntries - 1);
    }
    LookUp(table, gains, count);
    for (int32_t i = 0; i < count; ++i) {
      // Where the sensor was full there is nothing to bring back: white would turn grey, and pink by its cut channels.
      // A shorter ramp would draw an edge into the glow around a low sun.
      const float gain = static_cast<float>(gains[i]), full = Ramp(fine[start + i] * scales.full, 0.6f, 0.99f);
      out[start + i] = static_cast<uint16_t>(static_cast<int32_t>(gain + full * (kNeutralGain - gain)));
    }
  }
}

}  // namespace

bool AdjustsShadowsOrHighlights(CZelPropertyServer& run) {
  return run.GetOr(prop::Shadow, 0) > 0 || run.GetOr(prop::Highlight, 0) < 0;
}

ZelError ShadowHighlightOperation(const OperationCall& call) {
  Plane<const uint16_t> in[3];
  for (size_t i = 0; i < 3; ++i) {
    if (!call.sources[i] || !HaveSameSize(*call.sources[i], call.output)) return kZelError_NullPointer;
    if (!(in[i] = LuminancePlane(*call.sources[i]))) return kZelError_NullPointer;
  }
  const Plane<uint16_t> out = LuminancePlane(call.output);
  if (!out) return kZelError_NullPointer;

  const double white = std::max(DoubledWhiteLevel(call.run, INT32_MAX), 1);
  const double full = 2 * SensorLevel(call.run) * std::max(ExposureFactor(call.run), 1) / 512;
  const Scales scales{static_cast<float>(1 / white), static_cast<float>(1 / full)};
  const std::vector<int32_t> gains = GainsByBase(call.run);
  return ReportedRows(call, out.height(), 32, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      GainRow(in[0][y], in[1][y], in[2][y], scales, gains.data(), out[y], out.width());
  });
}

}  // namespace zel
