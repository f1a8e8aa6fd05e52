// Levels and gains between the scales on which cameras, settings and tables keep them.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel {

// The published curve between light and its coded signal (SMPTE ST 2084). They fill tables; kernels read those.
double PqToLinear(int32_t code);     // 16-bit code to cd/m2, 0 to 10000
double LinearToPq(int32_t eighths);  // eighths of a cd/m2 (up to 80000) to a signal from 0 to 1

// A level of `bits` bits on another scale; 0 stays 0 and the highest stays the highest.
uint32_t ScaleLevelTo12Bit(uint32_t bits, uint32_t level);
uint32_t ScaleLevelTo14Bit(uint32_t bits, uint32_t level);
uint32_t ScaleLevelTo16Bit(uint32_t bits, uint32_t level);

// Gains {e, g1 ... g5} in 1/4096 after a shift by e bits, in the order in which the callers take them: g1, g3, g2, then
// g4 and g5, which may be null.
void ConvertGainsToFixed12(const double (&gains)[6], uint32_t* first, uint32_t* second, uint32_t* third,
                           uint32_t* fourth = nullptr, uint32_t* fifth = nullptr);

// 33 gains (1024 = 1.0) from the centre of a picture to its farthest corner, at steps of equal area, from a profile
// that reaches `radius` mm. The pixel pitch is in 1/1000 um. 96 for a radius that is none.
ZelError BuildRadialGainTable33(const double (&profile)[10], double radius, uint32_t width, uint32_t height,
                                double centreX, double centreY, int32_t pitch, double (&table)[33]);

// Where the colour pattern of a sensor starts; 0, 0 for an unknown code.
struct CfaPhase {
  uint32_t column, row;
};
CfaPhase GetCfaPhase(uint32_t patternCode);

}  // namespace zel
