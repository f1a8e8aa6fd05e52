// Converts the pixels of a picture in place from one colour profile to another, on all workers. The profiles come from
// CZelColorProfileManager. A picture whose conversion fails is left as it was.
#pragma once

#include <cstdint>

#include "colour/profiles/profile.h"
#include "image/image.h"

namespace zel {

// `format` is 1 for pictures from thumbnails. `rendering` 1 asks for perceptual colours, anything else for relative
// colorimetric ones. `selector` chooses the module (0 or not).
// 1 when the picture was converted, else 0. A source that is a grid is applied as such, to 16-bit planes.
uint32_t MatchImageColours(CZelImage* image, CZelProfile* source, CZelProfile* destination, uint32_t format,
                           uint32_t rendering, uint32_t selector);

// From source to destination, or with a second middle profile from source to the first one, whose numbers then count as
// colours of the second, to destination. A grid in the place of the source or the second middle profile is applied as
// such. Answers like MatchImageColours.
uint32_t MatchImageColoursByMapping(CZelImage* image, CZelProfile* source, CZelProfile* firstMiddle,
                                    CZelProfile* secondMiddle, CZelProfile* destination, uint32_t format,
                                    uint32_t selector);

// Shows in `destination` how the picture would look in `simulation`.
uint32_t MatchImageColoursWithSimulation(CZelImage* image, CZelProfile* source, CZelProfile* destination,
                                         CZelProfile* simulation, uint32_t format, uint32_t rendering,
                                         uint32_t selector);

}  // namespace zel
