// Small, smooth copies of a plane, and the way back from them to the size of a picture.
#pragma once

#include "base/plane.h"
#include "run/geometry/picture_window.h"

namespace zel {

// The planes of `source` at the size of those of `destination`, by halving with a filter between the halvings.
// Throws 96 for an empty side.
void ReducePlanes(const CZelImage& source, CZelImage& destination, bool smoothResult);

// Binomial filters. The first needs two planes of one size.
void Smooth3x3(Plane<const uint16_t> in, Plane<uint16_t> out);
void Smooth5x5(Plane<uint16_t> plane);

// Fills a picture with what a coarse plane of the whole photo shows at its place; 0 beside the photo.
void PlaceBicubic(Plane<const uint16_t> coarse, const PictureWindow& window, Plane<uint16_t> out);

}  // namespace zel
