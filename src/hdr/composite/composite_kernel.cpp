#include "hdr/composite/composite_kernel.h"

#include "base/vectorised.h"
#include "hdr/planes.h"

namespace zel::hdr {

ZEL_VECTORISED void CompositeRow(const uint16_t* first, const uint16_t* second, uint16_t* out, int32_t count,
                                 Composite how) {
  const auto each = [=](auto combine) {
    for (int32_t x = 0; x < count; ++x) out[x] = combine(first[x], second[x]);
  };
  const double strength = how.percent / 100, share = std::clamp(strength, 0.0, 1.0);
  switch (how.mode) {
    case CompositeMode::Sum:
      return each([](uint16_t a, uint16_t b) {
        const auto room = static_cast<uint16_t>(~a);
        return static_cast<uint16_t>(a + (b < room ? b : room));
      });
    case CompositeMode::Mix:  // never leaves the range
      return each([=](uint16_t a, uint16_t b) {
        return static_cast<uint16_t>(static_cast<int32_t>(b * share + a * (1 - share)));
      });
    case CompositeMode::Maximum:
      return each([](uint16_t a, uint16_t b) { return a > b ? a : b; });
    case CompositeMode::Minimum:
      return each([](uint16_t a, uint16_t b) { return a < b ? a : b; });
    case CompositeMode::LightBlend:
      return each([=](uint16_t a, uint16_t b) {
        const double x = a / kFullScale, y = b / kFullScale;
        const double darker = 2 * x * y, lighter = 1 - 2 * (1 - x) * (1 - y);
        return ToCode(((1 - strength) * x + strength * (y < 0.5 ? darker : lighter)) * kFullScale);
      });
    case CompositeMode::Multiply:
      return each([=](uint16_t a, uint16_t b) {
        const double x = a / kFullScale, y = b / kFullScale;
        return ToCode((y * x * strength + x * (1 - strength)) * kFullScale);
      });
  }
}

}  // namespace zel::hdr
