// Makes one sharp picture of shots that were focused at different distances: aligns a shot, finds where it is the
// sharpest so far, and blends it in there. Keeps nothing between calls; results never depend on the workers. Throws 3.
#pragma once

#include <array>
#include <optional>

#include "base/geometry.h"
#include "base/plane.h"

namespace zel::stacking {

// Red, green and blue. All planes of one call have one size.
using Rgb = std::array<Plane<const uint16_t>, 3>;
using RgbOut = std::array<Plane<uint16_t>, 3>;
using Gain = std::array<double, 3>;

// Where a place of the reference lies in the shot, both counted in pixels from their centres.
struct Transform {
  double xx = 1, xy = 0, x0 = 0;
  double yx = 0, yy = 1, y0 = 0;

  tagZelFPoint operator()(double x, double y) const { return {xx * x + xy * y + x0, yx * x + yy * y + y0}; }
};

// Shift, rotation and scale, found from `start` on. Nothing for pictures that are flat or do not show the same.
std::optional<Transform> Align(const Rgb& reference, const Rgb& shot, const Transform& start);
// The upright rectangle of reference pixels that lie inside the shot.
Rect CoveredArea(const Transform& transform, Size size);
// What makes each channel of the shot as bright as the reference.
Gain MeasureGain(const Rgb& reference, const Rgb& shot, const Transform& transform, const Rect& area);

void ApplyGain(const Rgb& shot, const Gain& gain, const RgbOut& out);
// The shot in the place of the reference. Beyond the shot its edge goes on: a black border would count as sharp.
void Warp(const Rgb& shot, const Transform& transform, const Gain& gain, const RgbOut& out);

// `mask` becomes the weight of the aligned shot, 0 to 65535 and 0 outside the area. `best` is the greatest sharpness so
// far, without planes for the first shot, and `newBest` that with this shot.
void SelectSharp(const Rgb& shot, const Rect& area, Plane<const uint16_t> best, Plane<uint16_t> mask,
                 Plane<uint16_t> newBest);
bool Contributes(Plane<const uint16_t> mask, const Rect& area);
// Weights of 0 and 65535 copy exactly, so that a long series loses nothing.
void Blend(Plane<const uint16_t> mask, const Rgb& stack, const Rgb& shot, const RgbOut& out);

}  // namespace zel::stacking
