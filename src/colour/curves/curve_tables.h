// Integer lookup tables of tone curves: what a develop run looks its pixels up in, built from one curve block.
#pragma once

#include <cstdint>

#include "colour/curves/curve_records.h"

// The kinds of table, as the process data number them. Behind each: entries and what they hold.
enum ZelCurveKind : uint32_t {
  kZelCurveKind_12Bit = 0x2E0400,        // 1024, 0..1023
  kZelCurveKind_ByRange = 0x2E0401,      // 1024, 0..1023
  kZelCurveKind_Signed = 0x2E0402,       // 2 x 1024, -1023..1023, indexed by a signed value + 1024
  kZelCurveKind_Points = 0x2E0403,       // 1024 from at most 10 points
  kZelCurveKind_12BitWide = 0x2E0500,    // 32768, 0..65535
  kZelCurveKind_ByRangeWide = 0x2E0501,  // 32768, 0..32767
  kZelCurveKind_SignedWide = 0x2E0502,   // 2 x 32768, -32767..32767, indexed by a signed value + 32768
  kZelCurveKind_PointsWide = 0x2E0503,   // 65536 from at most 10 points
  kZelCurveKind_14Bit = 0x2E0505,        // 16384, 0..16383
};

namespace zel {

// Builds the table of one curve. False leaves the table untouched: no block, an unknown kind, a point count that the
// kind does not allow, or a table that is smaller than the kind needs.
bool ZelBuildCurveTable(uint32_t modelId, uint32_t kind, const ZelCurveBlock* block, int32_t* table,
                        uint32_t tableBytes);

// Darkens the shadows (0 to -5) and lifts the highlights (0 to 5) of a finished table of `length` entries, whose
// values lie below `lookupSize`.
void ReshapeShadowHighlight(int32_t* table, double highlight, double shadow, int32_t length, int32_t lookupSize);

// A lookup of `size` entries through rising points that never falls; false when the points do not rise.
bool BuildMonotoneSplineLut(const double* x, const double* y, int32_t pointCount, int32_t size, uint16_t* lut);

}  // namespace zel

struct ZelCurvePoint32 {
  int32_t x, y;
};
// A table of `entries` values below `maximum` through the points, never falling. Rounds when asked, else truncates.
void ZelBuildSplineCurveTable(const ZelCurvePoint32* points, uint32_t pointCount, uint32_t* table, uint32_t entries,
                              uint32_t maximum, bool rounding);
