// What the automatic brightness measures in a finished picture of 8 bits; picture_brightness.h makes curves of it.
#pragma once

#include "colour/automatic/analysed_picture.h"

namespace zel {

// Black and white are never nearer to each other than this.
inline constexpr int32_t kBvxLeastRange = 30;
// The levels of a picture that shows nothing to go by.
inline constexpr int32_t kBvxUsualBlack = 15, kBvxUsualWhite = 245;

struct BvxJpegStatistics {
  int32_t mean;           // of all but the brightest pixels
  int32_t cast;           // 0 to 100: how strongly the bright places are coloured, as in a sunset
  int32_t black, white;   // without the last few pixels at either end
  int32_t measuredWhite;  // before the two were moved apart
  int32_t subject;        // the mean level of what lies below the first deep valley of the histogram
};

// Of the valid rectangle. Throws 96 for anything but 8 bits of red, green and blue.
BvxJpegStatistics ComputeBvxJpegStatistics(const CZelImage& image);

int32_t EstimateSubjectLevel(std::span<const int64_t, 256> luminance);

}  // namespace zel
