// The four kinds of pixels that toolkit kernels are written for, as types. Only the kernels include this.
#pragma once

#include <algorithm>
#include <cmath>

#include "base/error.h"
#include "image/toolkit/toolkit_image.h"

namespace zel::toolkit {

template <class T, int kCount, bool kSignedTail>
struct PixelKind {
  using Sample = T;
  static constexpr int kSamples = kCount;
  static constexpr int32_t kMost = sizeof(T) == 1 ? 255 : 65535;
  static constexpr bool IsSigned(int sample) { return kSignedTail && sample >= 3; }
  static constexpr int32_t Lowest(int sample) { return IsSigned(sample) ? -32768 : 0; }
  static constexpr int32_t Highest(int sample) { return IsSigned(sample) ? 32767 : kMost; }
  static int32_t Load(const T* pixel, int sample) {
    return IsSigned(sample) ? static_cast<int16_t>(pixel[sample]) : static_cast<int32_t>(pixel[sample]);
  }
  // To the nearest whole number inside the range. Signed samples need the floor: cutting towards zero would lift them.
  static T Round(double value, int sample) {
    const double up = std::clamp<double>(value, Lowest(sample), Highest(sample)) + 0.5;
    return static_cast<T>(static_cast<int32_t>(IsSigned(sample) ? std::floor(up) : up));
  }
};

// Calls kernel(PixelKind) for the format; throws 3 for the others.
template <class Kernel>
auto WithKind(uint16_t format, Kernel&& kernel) {
  switch (format) {
    case kToolkitPixelFormat_BGR8:
      return kernel(PixelKind<uint8_t, 3, false>());
    case kToolkitPixelFormat_BGR16:
      return kernel(PixelKind<uint16_t, 3, false>());
    case kToolkitPixelFormat_Four16:
      return kernel(PixelKind<uint16_t, 4, false>());
    case kToolkitPixelFormat_Five16:
      return kernel(PixelKind<uint16_t, 5, true>());
    default:
      throw CZelException(kZelError_OutOfMemory);
  }
}

inline void RefuseEmpty(const ToolkitImage& image) {
  if (image.width == 0 || image.height == 0 || !image.data) throw CZelException(kZelError_OutOfMemory);
}

}  // namespace zel::toolkit
