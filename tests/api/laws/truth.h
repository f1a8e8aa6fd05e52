// What a picture has to look like, and whether it does.
#pragma once

#include <functional>

#include "tests/api/laws/host.h"

namespace zel::test::laws {

constexpr double kSameArea = 6;  // codes of 255 for the mean colour of an area

// The colour at a place that runs from 0 to 1 across and down; negative where there is nothing to compare with.
using Truth = std::function<double(double x, double y, int32_t channel)>;

inline Truth TruthOf(const Picture& picture) {
  return [&picture](double x, double y, int32_t channel) {
    const double px = x * picture.width - 0.5, py = y * picture.height - 0.5;
    const auto left = static_cast<int32_t>(std::floor(px)), top = static_cast<int32_t>(std::floor(py));
    const auto row = [&](int32_t at) {
      return std::lerp(picture.At(left, at, channel), picture.At(left + 1, at, channel), px - left);
    };
    return std::lerp(row(top), row(top + 1), py - top);
  };
}

// By the mean colours of 6 x 6 areas, and of the outermost pixels beside them: a frame would hide in a larger area.
inline testing::AssertionResult Shows(const Picture& picture, const Truth& truth, double tolerance = kSameArea) {
  if (!picture) return testing::AssertionFailure() << "no picture: code " << picture.error;
  constexpr int32_t kAreas = 6;
  if (std::min(picture.width, picture.height) < 60) tolerance *= 1.5;
  const auto areaOf = [](int32_t at, int32_t size) {
    return static_cast<size_t>(at == 0 ? 0 : at == size - 1 ? kAreas + 1 : 1 + at * kAreas / size);
  };
  for (int32_t c = 0; c < 3; ++c) {
    struct {
      double off = 0, count = 0;
    } areas[kAreas + 2][kAreas + 2];
    for (int32_t y = 0; y < picture.height; ++y)
      for (int32_t x = 0; x < picture.width; ++x)
        if (const double wanted = truth((x + 0.5) / picture.width, (y + 0.5) / picture.height, c); wanted >= 0) {
          auto& area = areas[areaOf(y, picture.height)][areaOf(x, picture.width)];
          area.off += picture.At(x, y, c) - wanted;
          ++area.count;
        }
    for (size_t row = 0; row < kAreas + 2; ++row)
      for (size_t column = 0; column < kAreas + 2; ++column) {
        const auto [off, count] = areas[row][column];
        const bool edge = row % (kAreas + 1) == 0 || column % (kAreas + 1) == 0;
        if (count >= 4 && std::abs(off / count) > (edge ? 4 : 1) * tolerance)
          return testing::AssertionFailure()
                 << "channel " << c << " of area " << column << ", " << row << " is off by " << off / count;
      }
  }
  return testing::AssertionSuccess();
}

}  // namespace zel::test::laws
