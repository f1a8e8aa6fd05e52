// The processor feature word. Only SSE2 selects anything: it chooses between two sets of formulas that differ by one
// in rare samples, and other processors than x86 take the same set. Whether AVX2 carries them out is asked for
// separately and never changes a result.
#pragma once

#include <cstdint>

namespace zel::codec {

enum : uint32_t {
  kJpegFeatureMmx = 1,
  kJpegFeatureSse = 2,
  kJpegFeatureSse2 = 4,
  kJpegFeatureExtendedMmx = 8,
  kJpegFeature3DNow = 16,
  kJpegFeatureExtended3DNow = 32,
  kJpegFeatureSse3 = 64,
};

// Probed once per process; SSE2 alone on other processors than x86, so that pictures are the same everywhere.
uint32_t JpegFeatureWord();
bool HasAvx2();

}  // namespace zel::codec
