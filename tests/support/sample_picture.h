// Pictures for tests and benches: SamplePicture makes one of any size that compresses like a photo (some 2.3 bits for
// a pixel at JPEG quality 90), always the same for the same arguments. ExpectSamePicture compares planes and names the
// first pixel that differs.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <vector>

#include "base/parallel.h"
#include "base/plane.h"

namespace zel::test {

class SamplePicture {
 public:
  SamplePicture(int32_t width, int32_t height, int32_t channels = 3, uint32_t seed = 1)
      : width_(width),
        height_(height),
        channels_(channels),
        seed_(seed),
        samples_(static_cast<size_t>(width) * height * channels) {
    (void)ParallelRows(height, [this](int32_t begin, int32_t end) {
      for (int32_t y = begin; y < end; ++y) FillRow(y);
    });
  }

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  int32_t channels() const { return channels_; }
  uint16_t At(int32_t x, int32_t y, int32_t channel) const {
    return samples_[(static_cast<size_t>(y) * width_ + x) * channels_ + channel];
  }

  // The samples of a pixel side by side, rows without padding. 8-bit samples are the high bytes.
  const std::vector<uint16_t>& Interleaved16() const { return samples_; }
  std::vector<uint8_t> Interleaved8() const {
    std::vector<uint8_t> bytes(samples_.size());
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(samples_[i] >> 8);
    return bytes;
  }
  // One channel, written into a plane of the same size (or a smaller one: its top left part).
  void CopyChannel(int32_t channel, Plane<uint16_t> to) const { Copy(channel, to, 0); }
  void CopyChannel(int32_t channel, Plane<uint8_t> to) const { Copy(channel, to, 8); }

 private:
  template <class T>
  void Copy(int32_t channel, Plane<T> to, int shift) const {
    for (int32_t y = 0; y < to.height(); ++y)
      for (int32_t x = 0; x < to.width(); ++x) to[y][x] = static_cast<T>(At(x, y, channel) >> shift);
  }

  static uint32_t Hash(uint32_t x, uint32_t y, uint32_t z) {
    uint32_t h = x * 0x9E3779B1u ^ y * 0x85EBCA77u ^ z * 0xC2B2AE3Du;
    h = (h ^ (h >> 15)) * 0x2C1B3C6Du;
    h = (h ^ (h >> 12)) * 0x297A2D39u;
    return h ^ (h >> 15);
  }
  // Smooth hills, -32768 to 32767, that change over 1 << bits pixels.
  static int32_t Hills(int32_t x, int32_t y, int bits, uint32_t seed) {
    const int32_t cellX = x >> bits, cellY = y >> bits;
    auto ease = [bits](int32_t v) {  // 0 to 1024
      const int32_t t = ((v & ((1 << bits) - 1)) << 10) >> bits;
      return (t * t >> 10) * (3072 - 2 * t) >> 10;
    };
    auto corner = [&](int32_t dx, int32_t dy) {
      return static_cast<int32_t>(Hash(cellX + dx, cellY + dy, seed) & 0xFFFF) - 32768;
    };
    const int32_t tx = ease(x), ty = ease(y);
    const int32_t top = corner(0, 0) + ((corner(1, 0) - corner(0, 0)) / 32 * tx >> 5);
    const int32_t bottom = corner(0, 1) + ((corner(1, 1) - corner(0, 1)) / 32 * tx >> 5);
    return top + ((bottom - top) / 32 * ty >> 5);
  }
  void FillRow(int32_t y) {
    uint16_t* out = samples_.data() + static_cast<size_t>(y) * width_ * channels_;
    for (int32_t x = 0; x < width_; ++x) {
      const int32_t shape = Hills(x, y, 8, seed_);
      int32_t light = 30000 + Hills(x, y, 9, seed_ + 1) / 3 + (shape > 4000 ? 9000 : 0);  // things with hard edges
      light += Hills(x, y, 5, seed_ + 2) / 8 +
               (shape > 0 ? Hills(x, y, 2, seed_ + 3) / 3 : Hills(x, y, 2, seed_ + 3) / 9);  // surfaces
      for (int32_t c = 0; c < channels_; ++c) {
        const auto grain = static_cast<int32_t>(Hash(x, y, seed_ + 16 + c) % 5200) - 2600;
        const int32_t value = light + Hills(x, y, 7, seed_ + 8 + c) / 5 + grain;
        *out++ = static_cast<uint16_t>(value < 0 ? 0 : value > 65535 ? 65535 : value);
      }
    }
  }

  int32_t width_, height_, channels_;
  uint32_t seed_;
  std::vector<uint16_t> samples_;
};

// Interleaved pictures: as planes whose width counts every sample.
template <class T>
void ExpectSamePicture(Plane<T> actual, Plane<T> expected, int tolerance = 0) {
  ASSERT_EQ(actual.width(), expected.width());
  ASSERT_EQ(actual.height(), expected.height());
  for (int32_t y = 0; y < actual.height(); ++y) {
    for (int32_t x = 0; x < actual.width(); ++x) {
      ASSERT_LE(std::abs(static_cast<int64_t>(actual[y][x]) - static_cast<int64_t>(expected[y][x])), tolerance)
          << "at column " << x << ", row " << y << ": " << +actual[y][x] << ", expected " << +expected[y][x];
    }
  }
}

}  // namespace zel::test
