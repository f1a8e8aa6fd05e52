// Correction tables by radius in pixels of the picture at hand, from the points that some cameras put into their files.
// Each is as long as the points reach, and empty when the record has none that can be used.
#pragma once

#include <span>
#include <vector>

#include "base/bytes.h"
#include "lens/compact_lens_records.h"

namespace zel {

// The distorted radius as a part of the undistorted one, for each pixel; `curve` is one of the two of the entry.
std::vector<double> BuildRadiusScaleTable(const ZelCompactLensEntry& entry,
                                          const ZelCompactLensEntry::Distortion& curve);
// The same for each tenth of a pixel.
std::vector<double> BuildDistortionTable(const ZelDistortionCurveData& curve);
// How much light the lens lets through, for each pixel of a picture at this scale.
std::vector<double> BuildVignettingTable(const ZelCompactLensEntry::Light& curve, double scale);

// Gains over 4096 steps from the centre to the corner, from two blocks of a maker note: radii, and values with their
// strength. False without a curve; the gains are then not written.
bool BuildVignettingGainTableFromMakerNote(std::span<double, 4096> gains, ByteView radii, ByteView values);

}  // namespace zel
