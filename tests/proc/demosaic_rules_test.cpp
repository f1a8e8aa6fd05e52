// Fast demosaicing, sample by sample as its rules are written: developed pictures are compared byte for byte, so
// vectors must not change a bit.
#include <gtest/gtest.h>

#include <algorithm>

#include "proc/raw/demosaic/demosaic_directional.h"
#include "proc/raw/demosaic/demosaic_fast.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/raw_values.h"
#include "tests/support/sample_picture.h"

namespace zel {
namespace {

using Colours = ZelHalfDemosaicOptions::Colours;

// Any samples, with flat parts and negative ones.
struct RandomMosaic {
  // The seed is fixed and unsigned arithmetic wraps, so the samples are the same in every run and
  // on every platform.
  RandomMosaic(int32_t width, int32_t height)
      : width(width), height(height), samples(static_cast<size_t>(width * height)) {
    uint32_t random = 5;
    for (size_t i = 0; i < samples.size(); ++i) {
      random = random * 1664525 + 1013904223;
      const auto any = static_cast<int32_t>(random >> 17);
      // In each 97 samples the first 20 are flat; of the others, those at multiples of 31 are zero
      // or negative, down to -2047, and the rest span 0 to 32767.
      samples[i] = static_cast<int16_t>(i % 97 < 20 ? 9000 : i % 31 == 0 ? -any / 16 : any);
    }
  }
  int32_t operator()(int32_t y, int32_t x) const { return samples[static_cast<size_t>(y * width + x)]; }
  // The row distance is in bytes, two for each sample.
  Plane<const int16_t> plane() const { return {samples.data(), width * ptrdiff_t{2}, width, height}; }
  int32_t width, height;
  std::vector<int16_t> samples;
};

// The planes point into the vectors, which must not be resized afterwards. Samples that a
// demosaicer leaves out stay 0.
struct Planes {
  Planes(int32_t width, int32_t height) {
    for (int c = 0; c < 4; ++c) {
      memory[c].resize(static_cast<size_t>(width * height));
      planes[c] = {memory[c].data(), width * ptrdiff_t{2}, width, height};
    }
  }
  std::vector<uint16_t> memory[4];
  Plane<uint16_t> planes[4];
};

TEST(DemosaicRules, FastPicturesFollowThemToTheLastBit) {
  // The 146 columns from 2 to 147 are not a multiple of 8 or 16, so a loop that takes that many at
  // once also has a remainder to handle.
  const RandomMosaic i(151, 42);
  const int32_t black[3] = {1000, 900, 800};
  for (const bool luminance : {false, true}) {
    Planes out(i.width, i.height);
    // An empty fourth plane asks for no luminance.
    if (!luminance) out.planes[3] = {};
    for (int32_t y = 2; y < 40; y += 2) DemosaicFastRowPair(i.plane(), out.planes, y, 2, 148, black);
    for (int32_t y = 2; y < 40; ++y) {
      for (int32_t x = 2; x < 148; ++x) {
        const int32_t across = i(y, x - 1) + i(y, x + 1), down = i(y - 1, x) + i(y + 1, x);
        const int32_t corners = i(y - 1, x - 1) + i(y - 1, x + 1) + i(y + 1, x - 1) + i(y + 1, x + 1);
        int32_t r = i(y, x), g = i(y, x), b = i(y, x);
        // Green lies where row and column are both even or both odd, red in even rows and blue in
        // odd rows. A green site thus has red on one axis and blue on the other, while red and
        // blue sites find each other at the corners.
        if (y % 2 == 0 && x % 2 == 0) r = across / 2, b = down / 2;
        if (y % 2 == 0 && x % 2 == 1) g = (across + down) / 4, b = corners / 4;
        if (y % 2 == 1 && x % 2 == 0) g = (across + down) / 4, r = corners / 4;
        if (y % 2 == 1 && x % 2 == 1) r = down / 2, b = across / 2;
        // Black comes off after the averaging, and the luminance below uses the values already
        // stopped at 0.
        r = std::max(r - black[0], 0), g = std::max(g - black[1], 0), b = std::max(b - black[2], 0);
        // The weights add up to 4096, so grey keeps its value.
        const int32_t wanted[4] = {r, g, b, (1224 * r + 2404 * g + 468 * b) / 4096};
        for (int c = 0; c < (luminance ? 4 : 3); ++c)
          ASSERT_EQ(out.planes[c][y][x], wanted[c]) << c << " " << x << " " << y;
      }
    }
  }
}

void ExpectHalfPixel(const RandomMosaic& i, const HalfDemosaic& how, int32_t y, int32_t x,
                     const Plane<uint16_t> (&out)[4]) {
  // Larger cells are sampled at their middle: with a cell of 4 and y = 3, r0 is 14. It stays even
  // for these cell sizes, so r0, c0 is a green site.
  const int32_t offset = how.cell == 2 ? 0 : how.cell / 2, r0 = how.cell * y + offset, c0 = how.cell * x + offset;
  int32_t value[3];
  // The wanted point lies between the two greens, a quarter of the way from the nearest red to the
  // next in both directions: 3/4 x 3/4 = 9/16 for the nearest, and 8 rounds the sum.
  value[0] = (9 * i(r0, c0 + 1) + 3 * i(r0, c0 - 1) + 3 * i(r0 + 2, c0 + 1) + i(r0 + 2, c0 - 1) + 8) / 16;
  value[1] = (i(r0, c0) + i(r0 + 1, c0 + 1)) / 2;
  // The two greens of the cell count double and two further ones once, which makes 6.
  if (how.sixGreens) value[1] = (2 * (i(r0, c0) + i(r0 + 1, c0 + 1)) + i(r0, c0 + 2) + i(r0 + 2, c0) + 3) / 6;
  value[2] = (9 * i(r0 + 1, c0) + 3 * i(r0 + 1, c0 + 2) + 3 * i(r0 - 1, c0) + i(r0 - 1, c0 + 2) + 8) / 16;
  int32_t open[3], p[3];
  for (int c = 0; c < 3; ++c) {
    open[c] = std::clamp((value[c] - how.black[c]) * how.gain[c] / 1024, 0, 65535);
    p[c] = std::min(open[c], how.highest);
  }
  // At half size the luminance comes from colours cut at the highest value; larger cells use them
  // before that cut.
  const int32_t* y3 = how.cell == 2 ? p : open;
  const int32_t luminance = (4928 * y3[0] + 9600 * y3[1] + 1856 * y3[2]) / 16384;
  int32_t wanted[4] = {p[0], p[1], p[2], luminance};
  if (how.colours == Colours::YUV) {
    wanted[0] = luminance;
    // The weights of each difference add up to 0, so grey gives 0. Negative results are compared
    // as their 16-bit pattern.
    wanted[1] = (8192 * y3[2] - 5440 * y3[1] - 2752 * y3[0]) / 16384;
    wanted[2] = (8192 * y3[0] - 6848 * y3[1] - 1344 * y3[2]) / 16384;
  }
  for (int c = 0; c < (how.colours == Colours::RGBY ? 4 : 3); ++c)
    ASSERT_EQ(out[c][y][x], static_cast<uint16_t>(wanted[c])) << c << " " << x << " " << y;
}

TEST(DemosaicRules, ReducedPicturesFollowThemToTheLastBit) {
  const RandomMosaic mosaic(400, 64);
  for (const int32_t cell : {2, 4, 8}) {
    for (const Colours colours : {Colours::YUV, Colours::RGB, Colours::RGBY}) {
      for (const bool sixGreens : {false, true}) {
        HalfDemosaic how{cell, {1024, 1000, 980}, {2048, 1024, 1600}, sixGreens ? 20000 : 16383, sixGreens, colours};
        Planes out(mosaic.width / cell, mosaic.height / cell);
        // The margin of two cells keeps the neighbours at r0 - 1 and r0 + 2 inside the mosaic.
        const Rect rect{2, 2, mosaic.width / cell - 4, mosaic.height / cell - 4};
        DemosaicHalfRows(mosaic.plane(), out.planes, rect, how);
        for (auto y = static_cast<int32_t>(rect.y); y < rect.bottom(); ++y)
          for (auto x = static_cast<int32_t>(rect.x); x < rect.right(); ++x)
            ExpectHalfPixel(mosaic, how, y, x, out.planes);
      }
    }
  }
}

TEST(DemosaicRules, FullQualityIsTheSameOnEveryProcessor) {
  const RandomMosaic mosaic(1001, 50);
  Planes out(mosaic.width, mosaic.height);
  DirectionalDemosaic().Fill(mosaic.plane(), {0, 0}, out.planes);
  // One number stands for all four planes. Each sample is mixed in by exclusive or and a
  // multiplication that wraps, so a changed bit or a changed order alters it; a deliberate change
  // of the results needs a new number.
  uint32_t sum = 2166136261u;
  for (const auto& plane : out.memory)
    for (const uint16_t sample : plane) sum = (sum ^ sample) * 16777619u;
  EXPECT_EQ(sum, 2894113735u);
}

}  // namespace
}  // namespace zel
