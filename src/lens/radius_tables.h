// Correction tables by radius in pixels of the picture at hand, from the points that some cameras put into their files.
// Each is as long as the points reach, and empty when the record has none that can be used.
#pragma once

#include <span>
#include <vector>

#include "base/bytes.h"
#include "lens/coefficient_tables.h"

namespace zel {

// The radius at which a colour belongs, as a part of the radius at which it lies; from kZelPropertyCompactLensEntry.
std::vector<double> BuildChromaticAberrationTable(ByteView compactLensEntry, ZelAberrationColour colour, double scale);
// The distorted radius as a part of the undistorted one, for each tenth of a pixel; from
// kZelPropertyCompactDistortionCurve.
std::vector<double> BuildDistortionTable(ByteView distortionCurve, double scale);

// Gains over 4096 steps from the centre to the corner, from two blocks of a maker note: radii, and values with their
// strength. False without a curve; the gains are then not written.
bool BuildVignettingGainTableFromMakerNote(std::span<double, 4096> gains, ByteView radii, ByteView values);

}  // namespace zel
