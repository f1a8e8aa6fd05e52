// How much smaller than the full picture a request is developed, and where its processing window starts.
#pragma once

#include "ZelCore.h"
#include "run/run_values.h"

// The largest reduction (full, half, quarter, eighth) that still serves `targetWidth`; half at most when `atLeastHalf`.
// `scaled` receives the rectangle at that scale.
ZelError ZelSelectProcessRatio(const tagZelRect& source, uint32_t targetWidth, uint32_t* ratio, tagZelFRect* scaled,
                               bool atLeastHalf);

// 1 to 4: full to eighth; 5, 6, 7: enlarged some 2, 4 or 8 times.
uint32_t ZelSelectReductionLevel(const zel::RunValues& run);

// The origin of a processing window around `point`, with a margin; `clipped` receives what lies outside the picture.
tagZelPoint ZelCalcPaddedOrigin(const tagZelPoint& tile, const tagZelFPoint& point, tagZelPoint* clipped, bool even,
                                bool wide);
// A gain in 1/1024 on a scale from 0 to 100.
double ZelMapGainToPercent(int32_t gain, uint32_t modelIndex, uint32_t iso);
