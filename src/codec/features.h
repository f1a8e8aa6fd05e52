// The processor feature word. Only SSE2 selects anything: it chooses between two sets of formulas that differ by one
// in rare samples. Whether AVX2 carries them out is asked for separately and never changes a result.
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

// Probed once per process; 0 on other processors than x86.
uint32_t JpegFeatureWord();
bool HasAvx2();

}  // namespace zel::codec
