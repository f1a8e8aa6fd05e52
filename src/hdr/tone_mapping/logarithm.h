// Logarithm and power for loops over pixels. Those of the C library keep a loop from using vectors, and differ in the
// last bit between processors; these are plain arithmetic, and right to some 14 digits.
#pragma once

#include <bit>
#include <cstdint>
#include <numbers>

namespace zel::hdr {

// c[0] + c[1] x + c[2] x^2 ...
template <class... More>
constexpr double Polynomial(double x, double first, More... more) {
  if constexpr (sizeof...(more) == 0)
    return first;
  else
    return first + x * Polynomial(x, more...);
}

// The natural logarithm of a positive number; 0 gives about -709.
inline double Log(double x) {
  // x = mantissa * 2^exponent, with a mantissa between the roots of 1/2 and 2.
  constexpr uint64_t kOne = std::bit_cast<uint64_t>(1.0),
                     kRootOfHalf = std::bit_cast<uint64_t>(std::numbers::sqrt2 / 2);
  constexpr uint64_t kMantissaBits = (uint64_t{1} << 52) - 1;
  const uint64_t bits = std::bit_cast<uint64_t>(x) + (kOne - kRootOfHalf);
  const double exponent = std::bit_cast<double>(bits >> 52 | std::bit_cast<uint64_t>(0x1p52)) - (0x1p52 + 1023);
  const double mantissa = std::bit_cast<double>((bits & kMantissaBits) + kRootOfHalf);
  const double s = (mantissa - 1) / (mantissa + 1);
  return exponent * std::numbers::ln2 +
         s * Polynomial(s * s, 2.0, 2.0 / 3, 2.0 / 5, 2.0 / 7, 2.0 / 9, 2.0 / 11, 2.0 / 13, 2.0 / 15);
}

// e to the power of x, which is limited to -700 to 700.
inline double Exp(double x) {
  const double above = x > -700 ? x : -700, limited = above < 700 ? above : 700;
  // Adding this rounds to a whole number, which then stands in the lowest bits.
  constexpr double kRounder = 0x1.8p52;
  const double rounded = limited * std::numbers::log2e + kRounder;
  const double rest = limited - (rounded - kRounder) * std::numbers::ln2;
  return std::bit_cast<double>((std::bit_cast<uint64_t>(rounded) + 1023) << 52) *
         Polynomial(rest, 1.0, 1.0, 1.0 / 2, 1.0 / 6, 1.0 / 24, 1.0 / 120, 1.0 / 720, 1.0 / 5040, 1.0 / 40320,
                    1.0 / 362880, 1.0 / 3628800, 1.0 / 39916800);
}

inline double Power(double base, double exponent) { return Exp(Log(base) * exponent); }

}  // namespace zel::hdr
