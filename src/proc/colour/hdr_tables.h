// The tables behind the way from a picture in HDR process mode to an ordinary one.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

// A tone curve in linear light for a peak: key in cd/m2, then 18 x and 18 y from 0 to 1.
struct ZelHdrToneCurve {
  double peak;
  double x[18], y[18];
};

namespace zel {

void ZelGetHdrToneCurvePoints(double peak, ZelHdrToneCurve* curve);

// From 14-bit light to a value on 12 bits, for pictures with 8-bit samples and a 10-bit peak code.
constexpr int kHdr8BitEntries = 16384;
void ZelGetHdr8BitToneTable(uint32_t peakCode, int32_t table[kHdr8BitEntries]);

// The 14-bit light of an 8-bit code.
const std::array<int32_t, 256>& Hdr8BitLight();
// From wide colours to luma and colour differences: three planes of 17^3 nodes, red varying slowest.
const std::array<int32_t, 3 * 4913>& HdrColourGrid();
// The light in cd/m2 of every 16-bit code.
const std::array<double, 65536>& PqLight();

}  // namespace zel
