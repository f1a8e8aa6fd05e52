// Pictures that are turned by any angle: where points go, how much room the turned picture needs, and the largest
// upright rectangle of a given shape inside it. Angles are in degrees, counter-clockwise where y points up.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel {

double DegreesToRadians(double degrees);

// The size of the upright box around a turned picture; nothing for null outputs and negative sizes.
void GetRotatedBoundingSize(double* width, double* height, int32_t pictureWidth, int32_t pictureHeight, double angle);

void RotateFPoint(tagZelFPoint* out, const tagZelFPoint& point, const tagZelFPoint& centre, double angle);

// Turns four points and answers the box around them; the box may be null.
void RotateQuadBoundingBox(const tagZelFPoint (&points)[4], const tagZelFPoint& centre, double angle,
                           tagZelFPoint (&out)[4], tagZelFRect* box);

// The largest rectangle with width : height = aspect.x : aspect.y around the centre of a turned picture, in the
// coordinates of the box around it. An aspect that is none (from a damaged file) becomes that of the picture; neither
// side gets shorter than 8.
void FitAspectRectInRotatedImage(tagZelRect* out, int32_t pictureWidth, int32_t pictureHeight, double angle,
                                 const tagZelFPoint& aspect);

}  // namespace zel
