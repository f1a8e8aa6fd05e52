// A shot with dual photodiodes. The two halves of the lens see a patterned wall, whose left half is out of focus in one
// direction and whose right half in the other; the rows of the last quarter are even on the left and too bright on the
// right.
#pragma once

#include <cmath>

#include "tests/support/raw_photo.h"

namespace zel::test {

struct DualPhoto {
  static constexpr uint32_t kWidth = 384, kHeight = 256, kPatternRows = 192;
  // How far to the right the first half of the light sees the wall from the second.
  static constexpr double kLeftShift = 3, kRightShift = -1.4;

  static double Light(double x, double y) {
    if (y >= kPatternRows) return x < kWidth / 2 ? 0.3 : 1.0;
    return 0.3 + 0.06 * (std::sin(0.41 * x + 0.13 * y) + std::sin(0.23 * x - 0.31 * y) + std::sin(0.67 * x + 0.07 * y));
  }

  // `side` is 1 for the first half, -1 for the second.
  static std::vector<uint16_t> Half(double side) {
    std::vector<uint16_t> light;
    for (uint32_t y = 0; y < kHeight; ++y)
      for (uint32_t x = 0; x < kWidth; ++x) {
        const double shift = x < kWidth / 2 ? kLeftShift : kRightShift;
        light.insert(light.end(), 3, static_cast<uint16_t>(32767 * Light(x - side * shift / 2, y)));
      }
    return MosaicOfLight(light, kWidth, kHeight);
  }

  // The picture begins at this column of the sensor.
  static PhotoFile File(uint32_t left = 0, uint32_t modelID = Sensor::kModelID) {
    Or3Options options;
    options.shot = ShotOf(kWidth, kHeight);
    options.shot.modelID = modelID;
    options.shot.border[0] = left;
    options.mosaic = Half(1);
    options.secondMosaic = Half(-1);
    for (size_t i = 0; i < options.mosaic.size(); ++i)
      options.mosaic[i] =
          static_cast<uint16_t>(std::min(options.mosaic[i] + options.secondMosaic[i] - Sensor().black, 16383));
    return Or3Photo(options);
  }
};

}  // namespace zel::test
