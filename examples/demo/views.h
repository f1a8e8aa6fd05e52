// What the photos of the demo show, and what lenses and sensors do to it. All of it is light, as a sensor counts it.
#pragma once

#include <array>

#include "tests/support/lens_shots.h"

namespace zel::test {

struct View {
  uint32_t width, height;
  std::vector<uint16_t> light;  // red, green and blue side by side

  static View Lake(uint32_t width, uint32_t height, double grain);

  View Dimmed(double stops) const;
  View Blurred(double sigma) const;
  View Enlarged(double scale) const;                         // about the centre, as a lens does that is focused nearer
  View Through(const Optics& optics, uint32_t pitch) const;  // pitch in nanometres
  View OnItsSide() const;                                    // its right edge lies at the top

  View BehindAWindow() const;  // whose bars are straight
  View WithDust(std::span<const std::array<int, 2>> places) const;
  // The sigmas tell how far the flowers, and the view behind them, are out of focus.
  View BehindFlowers(double nearSigma, double farSigma) const;
};

// The noise of the light itself, at this ISO speed.
void AddNoise(std::vector<uint16_t>& mosaic, uint32_t iso);

}  // namespace zel::test
