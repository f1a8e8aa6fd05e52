// The tables of the lens corrections, by distance from the optical centre: 4095 steps are 21.635 mm, the way from the
// centre to the corner of a 36 x 24 mm picture.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "lens/lens_description.h"
#include "lens/lens_records.h"
#include "lens/radial_distortion.h"

enum class ZelLensTable : uint32_t { Vignetting = 0xF0001, Distortion = 0xF0002, ChromaticAberration = 0xF0003 };

namespace zel {

// Entries of each table. Vignetting holds the relative illumination in millionths, the aberration how much farther
// out red, then blue, was recorded, in millionths of a millimetre. Distortion holds the relative change of an
// undistorted radius, and from entry 14,000 on the undistorted radius that belongs to a distorted one, in 1/100,000
// steps.
constexpr uint32_t ZelLensTableEntries(ZelLensTable kind) {
  return kind == ZelLensTable::Vignetting ? 14000 : kind == ZelLensTable::Distortion ? 26289 : 28000;
}

// False when there are no points for this correction; the table is then not written.
bool BuildLensCorrectionParams(ICZelPropertyContainer& source, ZelLensTable kind, const ZelLensDescription& description,
                               std::span<int32_t> table);

// How far the corner of a picture lies from the centre of the lens when the camera moved one against the other; -1 when
// it did not.
int32_t GetCorrectionAreaCornerRadius(ICZelPropertyContainer& source, ZelLensTable kind);
// For the newest cameras: makes the points reach exactly to that corner.
void ExtendCorrectionPointsToImageCorner(ICZelPropertyContainer& source, ZelLensTable kind, uint32_t modelId,
                                         ZelLensEntry* entry);

// Takes an amount off each value with 16-bit wrap-around; what lies above 16384 then becomes 16384. 0 without values.
uint32_t SubtractClampU16(uint16_t* values, uint32_t count, uint16_t amount);

}  // namespace zel
