// What the plain and the wide form of the resampling share.
#pragma once

#include "proc/lens/resampling.h"

namespace zel::resampling {

inline constexpr int32_t kRun = RadialLookup::kRun;  // pixels of a row that are mapped together

// The weights of six neighbours as polynomials in the part of the way from the third to the fourth, highest power
// first. Two more weigh nothing and fill a vector.
alignas(32) inline constexpr float kTapPolynomials[4][8] = {{-0.125f, 0.625f, -0.75f, 0.75f, -0.625f, 0.125f},
                                                            {0.125f, -0.5f, 0.75f, -1.5f, 1.375f, -0.25f},
                                                            {0, -0.125f, -1, 1.75f, -0.75f, 0.125f},
                                                            {0, 0, 1, 0, 0, 0}};
inline float TapWeight(int tap, float part) {
  const auto& c = kTapPolynomials;
  return ((c[0][tap] * part + c[1][tap]) * part + c[2][tap]) * part + c[3][tap];
}

// Where a run of new pixels lies in the old picture.
struct Places {
  static constexpr int32_t kBlack = -16;  // as a column

  int32_t column[kRun], row[kRun];  // of the neighbour to the upper left
  float right[kRun], down[kRun];    // the parts of the way to the next
  float rowWeights[6][kRun];
};

// Samples with six taps from pixel `first` of the run on, as long as eight columns and six rows around a place lie in
// the picture; tells where it stopped. Only for processors with AVX2.
template <class T>
int32_t SampleInsideAvx2(const MappedPlanes<T>& planes, const Places& places, int32_t first, int32_t count,
                         T* const (&out)[4]);
// The same results, sixteen pixels at a time where the angle is small. Only for processors with AVX-512.
int32_t SampleInsideAvx512(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t first, int32_t count,
                           uint16_t* const (&out)[4]);
// As SampleInsideAvx2 and SampleInsideAvx512 for the linear mix.
template <class T>
int32_t MixInsideAvx2(const MappedPlanes<T>& planes, const Places& places, int32_t first, int32_t count,
                      T* const (&out)[4]);
int32_t MixInsideAvx512(const MappedPlanes<uint16_t>& planes, const Places& places, int32_t first, int32_t count,
                        uint16_t* const (&out)[4]);

}  // namespace zel::resampling
