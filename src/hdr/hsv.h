// Hue, saturation and value, for the search for ghosts and for vivid colours. Everything counts from 0 to 1. Written
// without branches, so that loops over pixels can use vectors.
#pragma once

#include <cmath>

namespace zel::hdr {

struct Rgb {
  double red, green, blue;
};
struct Hsv {
  double hue, saturation, value;
};

inline double ClampUnit(double value) {
  const double above = value > 0 ? value : 0;
  return above < 1 ? above : 1;
}

inline Hsv RgbToHsv(double red, double green, double blue) {
  const double higher = red > green ? red : green, lower = red < green ? red : green;
  const double value = higher > blue ? higher : blue, spread = value - (lower < blue ? lower : blue);
  const double redGap = (value - red) / spread, greenGap = (value - green) / spread, blueGap = (value - blue) / spread;
  const double aroundRed = blueGap - greenGap, aroundGreen = 2 + redGap - blueGap, aroundBlue = 4 + greenGap - redGap;
  const double notRed = green == value ? aroundGreen : aroundBlue;
  const double turn = (red == value ? aroundRed : notRed) / 6;
  // Grey makes the hue not-a-number, which is limited to 0.
  return {ClampUnit(turn + (turn < 0 ? 1.0 : 0.0)), ClampUnit(spread / value) * (value != 0 ? 1.0 : 0.0),
          ClampUnit(value)};
}

// Each channel is full over a third of the circle, lowest over the opposite third, and changes evenly in between.
inline Rgb HsvToRgb(const Hsv& colour) {
  const double sixths = colour.hue * 6;
  const auto lowered = [&colour](double by) { return colour.value * (1 - colour.saturation * ClampUnit(by)); };
  return {lowered(2 - std::abs(sixths - 3)), lowered(std::abs(sixths - 2) - 1), lowered(std::abs(sixths - 4) - 1)};
}

}  // namespace zel::hdr
