// Moves a pair of colour differences by where it lies: up to three regions, each a range of hues, of distances from
// grey and of luminances, with soft edges. Camera models bring them as a record of 65 words.
#pragma once

#include <cstdint>

struct ZelColourPair {
  int32_t blue, red;
};

// The pair lies in -16384..16383, before and after; both luminances on 0..16383.
ZelColourPair ZelEvalPackedCoefficients(const int32_t record[65], ZelColourPair pair, int32_t luminance,
                                        int32_t weightedLuminance);
