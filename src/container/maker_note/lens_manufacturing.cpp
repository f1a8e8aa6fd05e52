/*
 * Turns the measured deviations of a lens into numbers for red, blue and the centre of light. One
 * check of the size at the start covers the fixed places read after it. Each colour is then scaled
 * and accepted or zeroed as a whole, and the centres are limited. Debug values may be laid over
 * the result afterwards, and they also work on a correction that no record has filled.
 */
#include "container/maker_note/lens_manufacturing.h"

#include <algorithm>
#include <cmath>

namespace zel {
namespace {

// Reaches beyond the last byte read here, 583, so the single reads need no checks of their own.
constexpr size_t kShortest = 634;
constexpr size_t kLightCenter = 582;
constexpr int kLightCenterShift = -6;
constexpr double kFarthestCenter = 0.005;

// Numbers of 16 bits, each with the power of two, from another place, that belongs to it.
struct Value {
  // The number is a signed 16-bit value times two to the power of a signed byte: 16384 with -15
  // gives 0.5.
  uint16_t offset, shiftOffset;
  double ZelLensManuCorrection::*field;
};
using Correction = ZelLensManuCorrection;
constexpr Value kRed[] = {{8, 530, &Correction::R_H},
                          {10, 531, &Correction::R_V},
                          {32, 534, &Correction::R_c1},
                          {34, 535, &Correction::R_c2},
                          {36, 536, &Correction::R_c3}};
constexpr Value kBlue[] = {{12, 532, &Correction::B_H},
                           {14, 533, &Correction::B_V},
                           {38, 537, &Correction::B_c1},
                           {40, 538, &Correction::B_c2},
                           {42, 539, &Correction::B_c3}};

// A colour counts only when all its numbers are fractions.
void TakeColour(ByteView record, const Value (&values)[5], Correction* out) {
  const auto shiftOf = [record](const Value& value) { return record.Get<int8_t>(value.shiftOffset); };
  // A single power of 0 or more sets all five numbers of the colour to 0. The other colour is
  // judged on its own.
  const bool valid = std::ranges::all_of(values, [&](const Value& value) { return shiftOf(value) < 0; });
  for (const Value& value : values)
    out->*value.field = valid ? std::ldexp(record.Get<int16_t>(value.offset), shiftOf(value)) : 0;
}

}  // namespace

bool DecodeLensManufactData(ByteView record, ZelLensManuCorrection* out) {
  if (record.size() < kShortest) return false;
  TakeColour(record, kRed, out);
  TakeColour(record, kBlue, out);
  // Limits the centres alone, so 0.02 becomes 0.005; the coefficients stay as computed. It has to
  // follow both colours, which write these fields.
  for (double* center : {&out->R_H, &out->R_V, &out->B_H, &out->B_V})
    *center = std::clamp(*center, -kFarthestCenter, kFarthestCenter);
  // Signed bytes in steps of 1/64: 32 gives 0.5, and the range is -2 to just under 2.
  out->G_H = std::ldexp(record.Get<int8_t>(kLightCenter), kLightCenterShift);
  out->G_V = std::ldexp(record.Get<int8_t>(kLightCenter + 1), kLightCenterShift);
  // Tells that a record was decoded, even if one or both colours were set to zero.
  out->valid = 1;
  return true;
}

void ApplyManufacturingOverrides(const ZelLensDebugSettings& settings, ZelLensManuCorrection* out) {
  const auto& set = settings.manufacturingCorrection;
  const std::pair<double, double*> values[] = {{set.R_H, &out->R_H},   {set.R_V, &out->R_V},   {set.R_c1, &out->R_c1},
                                               {set.R_c2, &out->R_c2}, {set.R_c3, &out->R_c3}, {set.B_H, &out->B_H},
                                               {set.B_V, &out->B_V},   {set.B_c1, &out->B_c1}, {set.B_c2, &out->B_c2},
                                               {set.B_c3, &out->B_c3}, {set.G_H, &out->G_H},   {set.G_V, &out->G_V}};
  // A setting of 0 means that nothing was set, so the recorded number stays. The valid mark is not
  // changed here.
  for (const auto& [value, field] : values)
    if (value != 0) *field = value;
}

}  // namespace zel
