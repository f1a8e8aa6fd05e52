/*
 * Turns splines into integer tables and passes tables through a lookup. SampleTable evaluates a
 * block of doubles at a time, which ToIntegers scales, limits and truncates.
 */
#include "colour/curves/spline_sampling.h"

#include "base/vectorised.h"

namespace zel {
namespace {

ZEL_VECTORISED void ToIntegers(const double* values, double scale, double offset, double low, double high,
                               int32_t count, int32_t* out) {
  for (int32_t i = 0; i < count; ++i) {
    double v = values[i] * scale + offset;
    // Written so that a NaN becomes `low`; limiting has to come before the cast, which is
    // undefined for values outside int32_t.
    v = v > low ? v : low;
    v = v < high ? v : high;
    out[i] = static_cast<int32_t>(v);
  }
}

}  // namespace

void SampleTable(const Spline& spline, double start, double step, double scale, double offset, int32_t low,
                 int32_t high, std::span<int32_t> table, bool damped) {
  constexpr size_t kBlock = 2048;
  std::array<double, kBlock> values;
  for (size_t at = 0; at < table.size(); at += kBlock) {
    const size_t count = std::min(kBlock, table.size() - at);
    // Each block starts from its own index, so no rounding error is carried from block to block.
    spline.Sample(start + static_cast<double>(at) * step, step, std::span(values.data(), count), damped);
    ToIntegers(values.data(), scale, offset, low, high, static_cast<int32_t>(count), table.data() + at);
  }
}

void ApplyLut(std::span<const uint16_t> lut, int32_t* table, int32_t length) {
  // `lut` must not be empty, or the upper bound of the clamp would be -1. Negative entries take
  // lut[0].
  const auto last = static_cast<int32_t>(lut.size()) - 1;
  for (int32_t i = 1; i < length; ++i) table[i] = lut[static_cast<size_t>(std::clamp(table[i], 0, last))];
}

}  // namespace zel
