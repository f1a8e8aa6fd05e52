// The red, green and blue samples of a picture in any layout, row by row.
#pragma once

#include <cstdint>
#include <optional>

#include "image/image.h"

namespace zel {

template <class T>
struct ColourRow {
  T *r, *g, *b;
  int32_t width;
  int32_t step;  // samples from one pixel to the next
};

template <class T>
class ColourChannels {
 public:
  // Nothing when one of the three is missing.
  static std::optional<ColourChannels> Of(const CZelImage& image) {
    constexpr uint32_t kRed = 6;
    ColourChannels channels;
    for (uint32_t c = 0; c < 3; ++c) {
      if (!(channels.start_[c] = image.GetChannelPointerByCode(kRed + c))) return {};
    }
    channels.rowBytes_ = image.rowBytes;
    channels.width_ = static_cast<int32_t>(image.width);
    channels.step_ = static_cast<int32_t>(image.GetBytesPerPixel() / sizeof(T));
    return channels;
  }

  ColourRow<T> Row(int32_t y) const {
    const auto at = [&](int c) { return reinterpret_cast<T*>(start_[c] + rowBytes_ * static_cast<size_t>(y)); };
    return {at(0), at(1), at(2), width_, step_};
  }

 private:
  uint8_t* start_[3] = {};
  size_t rowBytes_ = 0;
  int32_t width_ = 0, step_ = 1;
};

}  // namespace zel
