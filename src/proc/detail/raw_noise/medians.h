// Medians of small windows of signed samples, a row at a time.
#pragma once

#include <cstdint>

// Write the columns 1 to width - 2, and 2 to width - 3.
void ZelMedian3x3Row(const int16_t* above, const int16_t* row, const int16_t* below, int32_t width, int16_t* out);
void ZelMedian5x5Row(const int16_t* const (&rows)[5], int32_t width, int16_t* out);

namespace zel {

// One row of red or blue whose difference to green is the median of those in three rows and five columns. Differences
// and sums stop at the limits of 16 bits, results at 0; the outermost columns stand in for those that are missing.
void MedianFilterRow(const int16_t* const (&colour)[3], const int16_t* const (&green)[3], int32_t width, int16_t* out);

}  // namespace zel
