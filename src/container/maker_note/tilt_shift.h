// Lenses that are shifted or tilted against the sensor: where their optical centre lies in the picture. Come here after
// a file was read, and whenever the size changes in which its RAW data are used.
#pragma once

#include <cstdint>

#include "property/property_container.h"

namespace zel {

// Stores the offset of the optical centre in pixels and what depends on it.
void ZelCalcTiltShiftGeometry(CZelPropertyContainer& data);

// Brings kZelPropertyLensCorrectionOffsets from the size in which they were recorded to the one in use, of
// which `factor` is the scale. They change in place: hand in the recorded ones every time, or they drift.
void ZelRescaleLensOffsets(CZelPropertyContainer& data, double factor);

// How much of the chromatic-aberration correction counts when the centre lies so far away, in percent.
double TiltShiftAberrationAmount(double radius, uint32_t lensId);

// kZelPropertyPixelPitch, once the size of the main image is known.
void StorePixelPitch(CZelPropertyContainer& data);

}  // namespace zel
