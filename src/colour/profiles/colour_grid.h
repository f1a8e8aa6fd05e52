// Colours through three-dimensional grids, interpolated in tetrahedra with integers: the raw profiles of the presets
// and the grids of the image server. A grid holds one plane of points^3 values for each output channel; the first input
// channel varies slowest.
#pragma once

#include <cstdint>

#include "base/plane.h"
#include "colour/profiles/profile.h"
#include "image/image.h"

constexpr uint32_t kZelGrid10Bytes = 3 * 10 * 10 * 10 * 4;
constexpr uint32_t kZelGrid17Bytes = 3 * 17 * 17 * 17 * 4;

namespace zel {

// One colour. The 10-point grid takes 9 bits of 16; the signed one takes 15 bits and gives a luma and two differences.
void LookupGrid10(uint16_t& r, uint16_t& g, uint16_t& b, const uint32_t* grid);
void LookupGrid17U16(int32_t& r, int32_t& g, int32_t& b, const uint32_t* grid);
void ZelInterpolateColorGrid17(int32_t& r, int32_t& g, int32_t& b, const int32_t* grid);

// Whole planes of 16-bit samples, on all workers.
struct ZelRgbPlanes {
  Plane<uint16_t> r, g, b;
};
void ApplyGrid10ToPlanes(const ZelRgbPlanes& planes, const uint32_t* grid);
void ApplyGrid17ToPlanes(const ZelRgbPlanes& planes, const uint32_t* grid);

// What follows the grid: an output range on 14 bits and, for HDR pictures, the way from the PQ code back to light.
struct ZelOutputRange {
  uint32_t fromPq;
  double referenceLuminance;
  uint32_t low, high;
};
// 1, or 0 for a missing picture or grid, another layout than 16-bit planes, or a range that is empty.
uint32_t ConvertPlanesThroughGridAndRange(CZelImage* image, const uint32_t* grid, int32_t lowInput, int32_t highInput,
                                          const ZelOutputRange& range);

// The grid of doubles that the preset builders make, and its 16-bit form as a profile (red varies fastest there).
struct ZelGridRecord33 {
  static constexpr uint32_t kPoints = 33, kNodes = kPoints * kPoints * kPoints, kBytes = 3 * kNodes * 8;
  uint32_t channels, points, byteSize, word12;
  double values[3][kNodes];  // 0 to 255
};
constexpr uint32_t kZelGrid33Bytes = 3 * ZelGridRecord33::kNodes * 2;
// The bytes of such a profile, applied to whole planes on all workers.
void ApplyGrid33ToPlanes(const ZelRgbPlanes& planes, const uint16_t* grid);
// Null for a record of other sizes.
ZelRef<CZelProfile> ZelConvertLutToGrid16(const ZelGridRecord33* record);

// Seventeen knots of a curve with the slopes between them, as kZelPropertyRunCurveSegments1 holds them.
struct ZelSegmentRecord {
  static constexpr int kKnots = 17;
  uint32_t words[4];  // word 1: whether the segments count
  uint32_t x[kKnots];
  int32_t slope[kKnots];  // mantissa
  int32_t shift[kKnots];
  uint32_t quarterY[kKnots];
};
static_assert(sizeof(ZelSegmentRecord) == 288);

// 96 without an output record or for a row above 4; nothing is written then.
ZelError ZelResampleCurveAtKnots(uint32_t mode, const ZelSegmentRecord& a, const ZelSegmentRecord& b, uint16_t row,
                                 ZelSegmentRecord* out);

// Where the red, green and blue samples of a picture start; false for layouts without them. One-channel pictures give
// their plane three times.
bool ZelSelectRgbSamples(const CZelImage& image, uint8_t* (&samples)[3]);

}  // namespace zel
