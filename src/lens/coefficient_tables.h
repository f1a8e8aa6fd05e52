// The curves behind the lens correction tables: from the points of a lens to one entry for each step of radius. Entries
// of cameras that send the points themselves join them by straight lines, older ones by splines through six points.
#pragma once

#include <span>
#include <vector>

#include "lens/lens_records.h"

namespace zel {

// Straight lines between the points; the last one goes on to the end. Before the first point its value holds, or with
// `fromOrigin` the line from 0.
void FillPiecewiseLinearTable(std::span<const double> x, std::span<const double> y, std::span<double> table,
                              bool fromOrigin = false);

// Each fills a table of ZelLensTableEntries; false when there are too few points.
bool BuildVignettingCoefficients(const ZelLensEntry& entry, std::span<int32_t> table);
bool BuildDistortionCoefficients(const ZelLensEntry& entry, uint32_t modelId, std::span<int32_t> table);
enum class ZelAberrationColour { Red, Blue };
bool BuildChromaticAberrationCoefficients(const ZelLensEntry& entry, ZelAberrationColour colour,
                                          std::span<int32_t> table);

}  // namespace zel
