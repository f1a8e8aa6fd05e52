// Toolkit pictures turned and smoothed. What cannot be done throws 3.
#pragma once

#include "image/toolkit/toolkit_image.h"

namespace zel {

// Clockwise, by 0 to 3 quarters.
ToolkitImage RotateToolkitImage(const ToolkitImage& source, uint32_t quarters);
// radius 1 to 200. Formats other than 0, 2, 8 and 10 come back unchanged.
ToolkitImage GaussianBlurToolkitImage(const ToolkitImage& source, int32_t radius);
// The mean of each pixel and its four neighbours, the pixel counting twice. Formats 0 and 2, sides of 5 and more.
ToolkitImage SmoothToolkitImage5Point(const ToolkitImage& source);

}  // namespace zel
