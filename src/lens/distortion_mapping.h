// Points and rectangles between the distortion-corrected picture and the captured one, by the radial model of a lens.
#pragma once

#include "ZelCore.h"
#include "property/property_container.h"

// What describes the lens of one picture. Without a table nothing moves.
struct ZelLensMapping {
  uint32_t pitch = 6550;           // nanometres
  double amount = 0;               // percent
  double scale = 1.0;              // between the frames
  const int32_t* table = nullptr;  // 26,289 entries: forward part, from 14,000 on the inverse part

  bool MovesPoints() const { return table && amount != 0; }
};

// Corrected to captured.
ZelError ZelMapPointByDistortion(const ZelLensMapping& lens, tagZelSize corrected, tagZelSize captured,
                                 const tagZelFPoint& point, tagZelFPoint* result);
// Captured to corrected; `search` finds the point by trial.
ZelError ZelMapPointByInverseDistortion(const ZelLensMapping& lens, tagZelSize captured, tagZelSize corrected,
                                        const tagZelFPoint& point, tagZelFPoint* result, bool search);
// The captured area behind a rectangle of the corrected frame.
ZelError ZelMapRectByDistortion(const ZelLensMapping& lens, const tagZelFRect& rect, const tagZelFPoint& captured,
                                ICZelPropertyContainer& settings, tagZelFRect* result);
// The size that correction gives a picture; `scale` is what the frame changes by.
ZelError ZelCalcDistortionCorrectedSize(const ZelLensMapping& lens, const tagZelFPoint& captured,
                                        ICZelPropertyContainer& settings, tagZelFPoint* corrected, double* scale);
