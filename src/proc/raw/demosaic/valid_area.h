// The valid area of a picture that was made smaller, moved and cut until it lies inside. However narrow, it keeps a
// pixel.
#pragma once

#include "ZelCore.h"

namespace zel {

constexpr tagZelFRect FitValidArea(tagZelFRect area, double width, double height) {
  const auto fit = [](double& start, double& length, double size) {
    if (start < 0) start = 0;
    if (start > size - 1) start = size - 1;
    if (length > 0 && length < 1) length = 1;
    if (length > size) length = size;
    if (start + length > size) start = size - length;
    if (start < 0) start = 0;
    if (length < 0) length = 0;
  };
  fit(area.x, area.width, width);
  fit(area.y, area.height, height);
  return area;
}

}  // namespace zel
