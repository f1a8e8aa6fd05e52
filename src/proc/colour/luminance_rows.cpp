/*
 * Computes one luminance sample per column from three separate colour rows; all four rows must
 * hold at least `width` samples. The exported function merely passes its arguments to the
 * vectorised loop.
 */
#include "proc/colour/luminance_rows.h"

#include "base/luminance.h"
#include "base/vectorised.h"

namespace zel {
namespace {

ZEL_VECTORISED void Fill(const uint16_t* red, const uint16_t* green, const uint16_t* blue, uint16_t* luminance,
                         int32_t width) {
  for (int32_t x = 0; x < width; ++x)
    luminance[x] = static_cast<uint16_t>(LuminanceFloor<int32_t>(red[x], green[x], blue[x]));
}

}  // namespace

void FillLuminance(const uint16_t* red, const uint16_t* green, const uint16_t* blue, uint16_t* luminance,
                   int32_t width) {
  Fill(red, green, blue, luminance, width);
}

}  // namespace zel
