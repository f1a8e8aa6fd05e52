// Splines as integer tables, in blocks that stay in the cache. For the table builders of this room.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "base/spline.h"

namespace zel {

// table[i] = trunc(spline(start + i * step) * scale + offset) within low..high; `high` wins when low lies above it.
void SampleTable(const Spline& spline, double start, double step, double scale, double offset, int32_t low,
                 int32_t high, std::span<int32_t> table, bool damped = false);

inline void SampleRounded(const Spline& spline, double start, double step, int32_t low, int32_t high,
                          std::span<int32_t> table) {
  SampleTable(spline, start, step, 1.0, 0.5, low, high, table);
}

inline void SampleTruncated(const Spline& spline, double start, double step, int32_t low, int32_t high,
                            std::span<int32_t> table) {
  SampleTable(spline, start, step, 1.0, 0.0, low, high, table);
}

// Every entry but the first becomes lut[entry], values past the end taking the last.
void ApplyLut(std::span<const uint16_t> lut, int32_t* table, int32_t length);

}  // namespace zel
