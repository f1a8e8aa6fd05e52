#include "proc/lens/radial_gain.h"

#include <algorithm>

#include "base/vectorised_widest.h"

namespace zel {

ZEL_VECTORISED_WIDEST void RadialGainsOfRow(RadialLookup gain, float x, float y, float* gains, int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    const float across = x + static_cast<float>(i);
    gains[i] = std::sqrt(across * across + y * y);
  }
  for (int32_t i = 0; i < count; i += gain.kRun) gain.LookUp(gains + i, std::min(gain.kRun, count - i));
}

ZEL_VECTORISED_WIDEST void ApplyGains(const float* gains, const uint16_t* in, uint16_t* out, int32_t count) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) {
    const auto value = static_cast<int32_t>(static_cast<float>(in[i]) * gains[i] + 0.5f);
    out[i] = static_cast<uint16_t>(std::min(std::max(value, 0), 65535));
  }
}

ZEL_VECTORISED void ApplyGainsAboveBlack(const float* gains, const int16_t* in, int16_t* out, int32_t count,
                                         int32_t evenBlack, int32_t oddBlack) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) {
    const int32_t black = i & 1 ? oddBlack : evenBlack;
    const float light = static_cast<float>(in[i] - black) * gains[i];
    // Noise lies on both sides of black, and is rounded the same way on both.
    const int32_t value = static_cast<int32_t>(light + std::copysign(0.5f, light)) + black;
    out[i] = static_cast<int16_t>(std::min(std::max(value, -32768), 32767));
  }
}

}  // namespace zel
