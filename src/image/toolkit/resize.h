// Toolkit pictures at other sizes: formats 0, 2, 254 and 255. Sources without pixels and other formats throw 3.
#pragma once

#include "image/toolkit/toolkit_image.h"

namespace zel {

// Any size: averages areas where both sides shrink, else doubles and halves until one last interpolation is enough.
ToolkitImage ResizeToolkitImage(const ToolkitImage& source, uint32_t width, uint32_t height);

// ---- what it is made of ----
ToolkitImage ReduceToolkitImageByArea(const ToolkitImage& source, uint32_t width, uint32_t height);
ToolkitImage HalveToolkitImageWidth(const ToolkitImage& source);
ToolkitImage HalveToolkitImageHeight(const ToolkitImage& source);
ToolkitImage ResizeToolkitImageStepwiseBicubic(const ToolkitImage& source, uint32_t width, uint32_t height);
ToolkitImage ResizeToolkitImageStepwiseBilinear(const ToolkitImage& source, uint32_t width, uint32_t height);
// Twice the size; the source's pixels reappear at the even places.
ToolkitImage UpscaleToolkitImage2x(const ToolkitImage& source);
ToolkitImage ResampleToolkitImageBilinear(const ToolkitImage& source, uint32_t width, uint32_t height);
ToolkitImage ResampleToolkitImageBicubic(const ToolkitImage& source, uint32_t width, uint32_t height);
// Takes formats 8 and 10 too.
ToolkitImage ResampleToolkitImageNearest(const ToolkitImage& source, uint32_t width, uint32_t height);

// ---- to a size that is not larger on either side ----
ToolkitImage ShrinkToolkitImage(const ToolkitImage& source, uint32_t width, uint32_t height);
ToolkitImage ShrinkToolkitImageByHalving(const ToolkitImage& source, uint32_t width, uint32_t height);

}  // namespace zel
