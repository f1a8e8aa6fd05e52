#include "proc/lens/radial_shift.h"

#include <algorithm>
#include <cstring>

#include "base/vectorised_widest.h"

namespace zel {
namespace {

constexpr int32_t kRun = RadialLookup::kRun;  // pixels that go through the loops together

struct Between {
  int32_t first;  // of two neighbours
  float part;     // of the way to the second
};

// Whole pixels and parts stay apart, or the parts would get coarser with the size of the picture.
inline Between Moved(int32_t index, float by, int32_t count) {
  const float whole = std::floor(by);
  const int32_t first = index + static_cast<int32_t>(whole);
  const float part = first < 0 ? 0.0f : first > count - 2 ? 1.0f : by - whole;
  return {std::min(std::max(first, 0), count - 2), part};
}

ZEL_VECTORISED_WIDEST void ShiftRun(RadialShift how, Plane<const uint16_t> from, int32_t left, int32_t y, int32_t count,
                                    uint16_t* out) {
  const auto firstX = static_cast<float>(left - how.centre.x), dy = static_cast<float>(y - how.centre.y);
  float shift[kRun], perRadius[kRun];
  for (int32_t i = 0; i < count; ++i) {
    const float dx = firstX + static_cast<float>(i);
    shift[i] = std::sqrt(dx * dx + dy * dy);
    perRadius[i] = 1 / std::max(shift[i], 0.001f);
  }
  how.shift.LookUp(shift, count);

  int32_t offset[kRun];  // planes hold fewer than 2^31 samples
  float right[kRun], down[kRun];
  const auto stride = static_cast<int32_t>(from.rowBytes() / 2);
  for (int32_t i = 0; i < count; ++i) {
    const float dx = firstX + static_cast<float>(i), stretch = shift[i] * perRadius[i];
    const Between across = Moved(left + i, dx * stretch, from.width()), along = Moved(y, dy * stretch, from.height());
    offset[i] = along.first * stride + across.first;
    right[i] = across.part, down[i] = along.part;
  }

  uint32_t upper[kRun], lower[kRun];  // two neighbours in each
#pragma GCC unroll 4
  for (int32_t i = 0; i < count; ++i) {
    std::memcpy(&upper[i], from[0] + offset[i], sizeof upper[i]);
    std::memcpy(&lower[i], from[1] + offset[i], sizeof lower[i]);
  }

  for (int32_t i = 0; i < count; ++i) {
    const auto mix = [part = right[i]](uint32_t pair) {
      const auto first = static_cast<float>(static_cast<int32_t>(pair & 0xFFFF));
      return first + (static_cast<float>(static_cast<int32_t>(pair >> 16)) - first) * part;
    };
    const float above = mix(upper[i]), value = above + (mix(lower[i]) - above) * down[i];
    out[i] = static_cast<uint16_t>(std::min(static_cast<int32_t>(value + 0.5f), 32767));
  }
}

ZEL_VECTORISED void FollowChange(const uint16_t* before, const uint16_t* after, int32_t share, uint16_t* luminance,
                                 int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    const int32_t value = luminance[i] + (((after[i] - before[i]) * share + 2048) >> 12);
    luminance[i] = static_cast<uint16_t>(std::min(std::max(value, 0), 65535));
  }
}

}  // namespace

void ShiftRowRadially(const RadialShift& how, Plane<const uint16_t> from, int32_t y, uint16_t* out,
                      uint16_t* luminance) {
  for (int32_t left = 0; left < from.width(); left += kRun)
    ShiftRun(how, from, left, y, std::min(kRun, from.width() - left), out + left);
  if (luminance) FollowChange(from[y], out, how.luminanceShare, luminance, from.width());
}

}  // namespace zel
