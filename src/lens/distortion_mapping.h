// Rectangles of the distortion-corrected picture in the captured one, by the radial model of a lens, and its size.
#pragma once

#include <span>

#include "ZelCore.h"
#include "property/property_container.h"

// What describes the lens of one picture. Without a table nothing moves.
struct ZelLensMapping {
  uint32_t pitch = 6550;           // nanometres
  double amount = 0;               // percent
  double scale = 1.0;              // between the frames
  const int32_t* table = nullptr;  // 26,289 entries: forward part, from 14,000 on the inverse part
  // Compact cameras record a curve of their own: the scale for each tenth of a pixel of radius.
  std::span<const double> curve = {};
};

// The captured area behind a rectangle of the corrected frame.
ZelError ZelMapRectByDistortion(const ZelLensMapping& lens, const tagZelFRect& rect, const tagZelFPoint& captured,
                                ICZelPropertyContainer& settings, tagZelFRect* result);

// The same through scales by radius alone: one for each pixel, or for each tenth of a pixel.
enum class ZelRadiusUnit { Pixel, TenthOfPixel };
ZelError ZelMapRectByRadius(std::span<const double> scales, ZelRadiusUnit unit, const tagZelFRect& rect,
                            const tagZelFPoint& captured, tagZelFRect* result);
// The same between the scales of two curves; `amount` is a fraction of the way to the second. An empty first table
// stands for scales of 1.
ZelError ZelMapRectByDistortionPair(std::span<const double> first, std::span<const double> second, double amount,
                                    const tagZelFRect& rect, const tagZelFPoint& captured, tagZelFRect* result);

// What the scales of a picture with these half sides are multiplied by to keep its border filled; 1 where that would
// take more than 5 %.
double ZelCalcBorderScale(std::span<const double> scales, const tagZelFPoint& half);

// The size that correction gives a picture; `scale` is what the frame changes by.
ZelError ZelCalcDistortionCorrectedSize(const ZelLensMapping& lens, const tagZelFPoint& captured,
                                        ICZelPropertyContainer& settings, tagZelFPoint* corrected, double* scale);
