// The luminance of a colour, with the weights of ITU-R BT.601. Stored curves and tables were made for one rounding
// each, and the three differ in their results: whoever needs luminance picks one, and nobody merges them.
#pragma once

#include <cstdint>

namespace zel {

// In parts of 4096.
inline constexpr int32_t kLuminanceRed = 1224, kLuminanceGreen = 2404, kLuminanceBlue = 468;

template <class Int>
constexpr Int LuminanceTimes4096(Int red, Int green, Int blue) {
  return kLuminanceRed * red + kLuminanceGreen * green + kLuminanceBlue * blue;
}

// Rounded down, towards zero (which differs for negative colours), and to the nearest.
template <class Int>
constexpr Int LuminanceFloor(Int red, Int green, Int blue) {
  return LuminanceTimes4096(red, green, blue) >> 12;
}
template <class Int>
constexpr Int LuminanceTruncated(Int red, Int green, Int blue) {
  return LuminanceTimes4096(red, green, blue) / 4096;
}
template <class Int>
constexpr Int LuminanceRounded(Int red, Int green, Int blue) {
  return (LuminanceTimes4096(red, green, blue) + 2048) >> 12;
}

// Without any rounding.
constexpr double Luminance(double red, double green, double blue) { return 0.299 * red + 0.587 * green + 0.114 * blue; }

}  // namespace zel
