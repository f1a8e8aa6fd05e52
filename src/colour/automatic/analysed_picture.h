// The pixels of a picture that a host hands in to be measured: planes or side by side, in any order of colours.
#pragma once

#include <algorithm>
#include <mutex>
#include <vector>

#include "base/parallel.h"
#include "colour/profiles/colour_grid.h"
#include "image/image.h"

namespace zel {

using Histogram = std::vector<int64_t>;

template <class Sample>
class AnalysedPicture {
 public:
  // Throws 96 for samples of another size, and for a picture without red, green and blue.
  explicit AnalysedPicture(const CZelImage& image) : image_(image) {
    if (image.bitsPerSample != 8 * sizeof(Sample) || !ZelSelectRgbSamples(image, samples_))
      throw CZelException(kZelError_NullPointer);
  }

  // Calls visit(r, g, b) for those pixels from `left` up to `right` (exclusive) that the picture has.
  template <class Visit>
  void VisitRow(int64_t y, int64_t left, int64_t right, Visit&& visit) const {
    if (y < 0 || y >= image_.height) return;
    const int64_t step = image_.GetBytesPerPixel(), row = y * image_.rowBytes;
    const int64_t end = row + std::min<int64_t>(right, image_.width) * step;
    const uint8_t *r = samples_[0], *g = samples_[1], *b = samples_[2];
    for (int64_t at = row + std::max<int64_t>(left, 0) * step; at < end; at += step)
      visit(uint32_t{LoadAs<Sample>(r + at)}, uint32_t{LoadAs<Sample>(g + at)}, uint32_t{LoadAs<Sample>(b + at)});
  }

  // Calls count(bins, r, g, b) for each pixel of the valid rectangle, on all workers, and adds their bins up.
  template <class Count>
  Histogram CountValidPixels(size_t binCount, Count&& count) const {
    Histogram all(binCount);
    std::mutex mutex;
    const int64_t left = image_.ValidX(), top = image_.ValidY(), right = left + image_.ValidWidth();
    const auto rows = static_cast<int32_t>(std::min(image_.ValidHeight(), image_.height));
    Check(ParallelRows(rows, [&](int32_t begin, int32_t end) {
      std::vector<uint32_t> own(binCount);
      uint32_t* const bins = own.data();
      for (int32_t y = begin; y < end; ++y)
        VisitRow(top + y, left, right, [&](uint32_t r, uint32_t g, uint32_t b) { count(bins, r, g, b); });
      const std::lock_guard lock(mutex);
      for (size_t i = 0; i < binCount; ++i) all[i] += own[i];
    }));
    return all;
  }

 private:
  const CZelImage& image_;
  uint8_t* samples_[3];
};

}  // namespace zel
