// Automatic brightness of RAW data. A photo whose middle tones are dark gets brighter as a whole, and what is dark
// after that a little more; white stays. The gains lie in a bilateral grid (Chen, Paris and Durand 2007), by place and
// level, which is built on the shrink image and read at any size. The newest cameras can lift the dark tones further,
// or by that alone, with a row of built-in curves.
#pragma once

#include "proc/operations.h"
#include "run/geometry/picture_window.h"

namespace zel {

// From a balanced mosaic, or from red, green, blue and luminance, and the balanced shrink image as the second source,
// to the same with one gain for all channels of a pixel. Colours may be changed in place, a mosaic not.
ZelError AutomaticLightingOperation(const OperationCall& call);

// The settings ask for it, and the camera has it done to its RAW data; others get a profile.
bool WantsAutomaticLighting(CZelPropertyServer& run);
// The operation for the first source of `call`, with the shrink image of the run. Marks the output.
ZelError ApplyAutomaticLighting(OperationCall call);
// Does the same to a work plane of luminance, whose samples are `scale` times those of RAW data. In place.
void BrightenLuminance(CZelPropertyServer& run, CZelImage& luminance, const PictureWindow& window, double scale);

}  // namespace zel
