#include "hdr/merge/exposures.h"

#include <algorithm>
#include <cmath>

#include "hdr/photo_values.h"

namespace zel::hdr {
namespace {

// Zeros when the photo tells no value. A failed read is thrown, as the shot would be merged at a wrong exposure.
template <class T>
T ReadIfTold(CZelObject& photo, Property<T> property) {
  T value{};
  IfHeld(photo.Get(property, &value));
  return value;
}

double ReadFraction(CZelObject& photo, Property<tagZelRational> property) {
  const tagZelRational value = ReadIfTold(photo, property);
  return value.denominator == 0 ? 0 : static_cast<double>(value.numerator) / static_cast<uint32_t>(value.denominator);
}

}  // namespace

double ComputeHdrExposureValue(CZelObject& photo) {
  constexpr double kMeterConstant = 12.07487964630127;
  const double time = ReadFraction(photo, prop::ExposureTime), told = ReadFraction(photo, prop::FNumber);
  const double fNumber = told > 0 ? told : 1;  // a lens without contacts tells none; it stays the same in a bracket
  const uint32_t iso = ReadIfTold(photo, prop::ISOSpeed);
  return time > 0 && iso >= 1 ? std::log2(iso * time / (fNumber * fNumber * kMeterConstant)) : 1.0;
}

ExposureRange FindHdrExposureRange(std::span<const double> values) {
  const auto [darkest, brightest] = std::ranges::minmax(values);
  ExposureRange range{darkest, brightest, brightest};
  for (const double value : values)
    if (value != darkest && value != brightest) range.middle = value;
  return range;
}

double ComputeHdrExposureFactor(double value, const ExposureRange& range) {
  constexpr double kLimit = 10;
  const double shift = range.brightest > kLimit  ? range.brightest - kLimit
                       : range.darkest < -kLimit ? range.darkest + kLimit
                                                 : 0;
  return std::exp2(value - shift);
}

}  // namespace zel::hdr
