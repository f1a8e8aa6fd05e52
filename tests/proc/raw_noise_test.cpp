/*
 * Tests the noise reduction of mosaics and single planes on 16-bit pictures built in memory. The
 * filters work in place through the view that plane() gives, so a test that needs the input must
 * copy it, or work out its expectation, before the call. The range filter is compared sample by
 * sample with a slow version of its rule and then judged by what it does to bright dots, stars and
 * lines. The wavelet filters are judged by the stripes they leave and by flat or nearly clipped
 * pictures.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "proc/detail/bayer_noise.h"
#include "proc/detail/wavelet_noise.h"
#include "tests/support/sample_picture.h"

namespace zel {
namespace {

// Rows follow each other without padding, so a plane row is width * 2 bytes. The view points into
// samples and is valid while the Mosaic lives and samples isn't resized.
struct Mosaic {
  Mosaic(int32_t width, int32_t height, uint16_t value = 0)
      : width(width), height(height), samples(static_cast<size_t>(width) * static_cast<size_t>(height), value) {}
  uint16_t& At(int32_t x, int32_t y) {
    return samples[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
  }
  Plane<uint16_t> plane() { return {samples.data(), width * ptrdiff_t{2}, width, height}; }
  int32_t width, height;
  std::vector<uint16_t> samples;
};

Mosaic NoisyMosaic(int32_t width, int32_t height) {
  Mosaic mosaic(width, height);
  test::SamplePicture(width, height, 1).CopyChannel(0, mosaic.plane());
  uint32_t random = 1;
  // Brings the picture down to 14 bits and replaces about one sample in 256, those where the top
  // byte of random is 0, by any 14-bit value. The fixed start value makes every run the same.
  for (uint16_t& sample : mosaic.samples) {
    random = random * 1664525 + 1013904223;
    sample = static_cast<uint16_t>(sample >> 2);
    if (random >> 24 == 0) sample = static_cast<uint16_t>(random >> 10 & 16383);
  }
  return mosaic;
}

// The rule as one reads it, sample by sample.
Mosaic PlainRangeFilter(Mosaic& in, const BayerNoiseCall& call) {
  // Starts as a copy because the columns from 2 * pairs on stay as they are: at width 64 pairs is
  // 30, so columns 60 to 63 are not filtered.
  Mosaic out = in;
  const double s = call.bits12 ? 0.25 : 0.5, p0 = call.parameters.signalScale, p1 = call.parameters.toleranceScale;
  const double a = p0 * s * (p0 * s), b = p1 * p1 / (p0 * p0);
  const int pairs = (in.width - 2) / 2 - 1;
  for (int y = 0; y < in.height; ++y) {
    for (int x = 0; x < 2 * pairs; ++x) {
      // Rows are clamped to the first or last row of the same parity, so a sample is compared with
      // its own colour even at the top and bottom.
      const int top = y % 2, bottom = in.height - 2 + top, c = in.At(x, y);
      const int rows[5] = {std::max(y - 4, top), std::max(y - 2, top), y, std::min(y + 2, bottom),
                           std::min(y + 4, bottom)};
      // Here the window of four columns to each side isn't used, and the filter looks up and down
      // only. At widths 9 and 10 that is true of every filtered column.
      const bool edge = x < 4 || x >= 2 * (pairs - 2);
      int mean = 0;
      std::vector<int> counted;
      if (edge) {
        mean = (in.At(x, rows[1]) + 2 * c + in.At(x, rows[3])) >> 2;
        for (const int row : rows) counted.push_back(in.At(x, row));
      } else {
        for (int i = 1; i <= 3; ++i)
          for (int j = -2; j <= 2; j += 2) mean += in.At(x + j, rows[i]);
        // Nine samples plus the centre once more make ten.
        mean = (mean + c) / 10;
        for (const int row : rows)
          for (int j = -4; j <= 4; j += 2) counted.push_back(in.At(x + j, row));
      }
      // The row and column parity give a position from 0 to 3, and the exclusive or with pattern -
      // 1 turns it into the index of the level.
      const int level = static_cast<int>(call.levels[(2 * top + x % 2) ^ (call.pattern - 1)] * 0.8);
      const auto tolerance = static_cast<int64_t>(std::max(1.0, std::max(0, mean - level) * a) * b);
      int close = 0, above = 0, below = 0;
      // Differences are compared squared. A sample equal to c is close, unless the tolerance is 0;
      // then it counts as below.
      for (const int v : counted) ++(int64_t{v - c} * (v - c) < tolerance ? close : v > c ? above : below);
      const auto other = [&](int row) { return in.At(x, std::clamp(row, 1 - top, in.height - 1 - top)); };
      // Samples one and three away in the same direction share a colour. A star lifts the near
      // ones over the far ones, while a single defective sample leaves rise at 0.
      const int rise = edge ? 0
                            : in.At(x - 1, y) + in.At(x + 1, y) + other(y - 1) + other(y + 1) - in.At(x - 3, y) -
                                  in.At(x + 3, y) - other(y - 3) - other(y + 3);
      const bool star = c > mean && 3 * rise > 2 * (c - mean);
      // The weight is the percentage of the mean. If all 25 samples are close it is 4; if c is
      // close to none but itself it is 100, and the mean replaces it. Stars and samples with
      // others on both sides also get 4 and hardly change.
      const int weight = (below >= 2 && above >= 2) || star ? 4 : close == 0 ? 100 : 100 / close;
      out.At(x, y) = static_cast<uint16_t>(((100 - weight) * c + weight * mean) / 100);
    }
  }
  return out;
}

TEST(BayerNoise, EqualsThePlainRule) {
  for (const double tolerance : {50.0, 3.0, 0.0}) {
    for (const bool bits12 : {false, true}) {
      for (const int32_t width : {9, 10, 64, 401}) {
        Mosaic mosaic = NoisyMosaic(width, 120);
        BayerNoiseCall call;
        call.parameters.toleranceScale = tolerance;
        call.bits12 = bits12;
        for (int i = 0; i < 4; ++i) call.levels[i] = static_cast<uint16_t>(1000 + 2000 * i);
        // The four widths and two depths together reach all four patterns, and the levels differ,
        // so a wrong index shows.
        call.pattern = 1 + static_cast<uint32_t>(width + bits12) % 4;
        const Mosaic expected = PlainRangeFilter(mosaic, call);
        ASSERT_EQ(BayerRangeFilterNR(mosaic.plane(), call), kZelError_None);
        ASSERT_EQ(mosaic.samples, expected.samples) << tolerance << " " << bits12 << " " << width;
      }
    }
  }
}

TEST(BayerNoise, RemovesASingleBrightSample) {
  Mosaic mosaic(64, 64, 4000);
  mosaic.At(30, 30) = 16000;
  ASSERT_EQ(BayerRangeFilterNR(mosaic.plane(), {}), kZelError_None);
  // With no close neighbour the sample becomes the mean, (8 * 4000 + 2 * 16000) / 10 = 6400.
  EXPECT_LT(mosaic.At(30, 30), 6500);
  EXPECT_EQ(mosaic.At(33, 33), 4000);

  // A night shot has many, among noise that may lift the samples beside them.
  Mosaic night(512, 512);
  std::mt19937 random(1);
  std::normal_distribution<> noise(600, 100);
  for (uint16_t& sample : night.samples) sample = static_cast<uint16_t>(std::clamp(noise(random), 0.0, 16383.0));
  for (int32_t y = 8; y < 500; y += 12)
    for (int32_t x = 8; x < 500; x += 12) night.At(x, y) = 2600;
  ASSERT_EQ(BayerRangeFilterNR(night.plane(), {}), kZelError_None);
  // There are 41 x 41 = 1681 dots, and 1800 lies twelve deviations above the noise, so what is
  // counted is dots that survived.
  EXPECT_LT(std::ranges::count_if(night.samples, [](uint16_t sample) { return sample > 1800; }), 20);
}

TEST(BayerNoise, LeavesAStar) {
  for (const double size : {0.7, 1.0}) {
    Mosaic mosaic(64, 64);
    for (int y = 0; y < 64; ++y)
      for (int x = 0; x < 64; ++x) {
        const double light = 8000 * std::exp(-(std::pow(x - 30.3, 2) + std::pow(y - 30.2, 2)) / (2 * size * size));
        mosaic.At(x, y) = static_cast<uint16_t>(500 + light * ((x + y) % 2 ? 0.5 : 1));  // green has the most
      }
    const Mosaic before = mosaic;
    ASSERT_EQ(BayerRangeFilterNR(mosaic.plane(), {}), kZelError_None);
    // A weight of 4 moves a bright sample by at most 4 percent of its value, which the 0.04 allows
    // for.
    for (size_t i = 0; i < mosaic.samples.size(); ++i)
      ASSERT_NEAR(mosaic.samples[i], before.samples[i], 50 + 0.04 * before.samples[i]) << size;
  }
}

TEST(BayerNoise, LeavesNarrowLinesInBothDirections) {
  // The lines are two samples wide, so they touch both colours of a row or column. Both pictures
  // must give the same values with x and y exchanged.
  Mosaic upright(64, 64, 500), lying = upright;
  for (int i = 0; i < 64; ++i)
    for (const int across : {30, 31}) upright.At(across, i) = lying.At(i, across) = 8000;
  for (Mosaic* mosaic : {&upright, &lying}) ASSERT_EQ(BayerRangeFilterNR(mosaic->plane(), {}), kZelError_None);
  for (const int across : {29, 30, 31, 32}) {
    EXPECT_EQ(upright.At(across, 32), lying.At(32, across)) << across;
    EXPECT_NEAR(upright.At(across, 32), across == 30 || across == 31 ? 8000 : 500, 400) << across;
  }
}

// The spread of column means: what one sees as stripes.
double Stripes(Mosaic& mosaic, int step) {
  // The standard deviation of the column means, as the root of the mean square less the squared
  // mean. A step of 2 stays within one colour. Rounding can take the difference just below 0 in a
  // flat picture, hence the max before the root.
  double sum = 0, squares = 0;
  int count = 0;
  for (int x = 8; x < mosaic.width - 8; x += step, ++count) {
    double mean = 0;
    for (int y = 48; y < mosaic.height - 16; y += step) mean += mosaic.At(x, y);
    mean /= (mosaic.height - 64) / step;
    sum += mean, squares += mean * mean;
  }
  return std::sqrt(std::max(0.0, squares / count - sum / count * sum / count));
}

TEST(WaveletNoise, TakesStripesOutOfAFlatPicture) {
  // Every column, or pair of columns with step 2, gets a fixed offset that looks random: with
  // height 40, pair 1 gets 2531 % 40 = 11 and so holds 3011.
  const auto striped = [](int step, int height) {
    Mosaic mosaic(250, 401, 3000);
    for (int y = 0; y < mosaic.height; ++y)
      for (int x = 0; x < mosaic.width; ++x)
        mosaic.At(x, y) = static_cast<uint16_t>(3000 + (x / step * 40503 >> 4) % height);
    return mosaic;
  };
  Mosaic mosaic = striped(2, 40);
  const double before = Stripes(mosaic, 2);
  ASSERT_EQ(WaveletNoiseReduceRaw(mosaic.plane()), kZelError_None);
  EXPECT_LT(Stripes(mosaic, 2), before * 0.8);

  Mosaic plane = striped(1, 8);
  const double beforePlane = Stripes(plane, 1);
  ASSERT_EQ(WaveletNoiseReduce(plane.plane()), kZelError_None);
  EXPECT_LT(Stripes(plane, 1), beforePlane * 0.8);
}

TEST(WaveletNoise, TakesOutFaintStripesAndNothingStronger) {
  // The stripes swing by the given amount around 2000, and left is what remains of it: 10 goes
  // entirely in a mosaic, whereas a plane keeps 2 of 4 and all of 10.
  const struct {
    bool raw;
    int stripe, left;
  } cases[] = {{true, 10, 0}, {false, 4, 2}, {false, 10, 10}};
  for (const auto& c : cases) {
    const int step = c.raw ? 2 : 1;
    Mosaic mosaic(64 * step, 64 * step);
    for (int y = 0; y < mosaic.height; ++y)
      for (int x = 0; x < mosaic.width; ++x)
        mosaic.At(x, y) = static_cast<uint16_t>(2000 + (x / step % 2 ? c.stripe : -c.stripe));
    ASSERT_EQ(c.raw ? WaveletNoiseReduceRaw(mosaic.plane()) : WaveletNoiseReduce(mosaic.plane()), kZelError_None);
    EXPECT_EQ(mosaic.At(33 * step, 40 * step), 2000 + c.left) << c.raw << ' ' << c.stripe;
  }
}

TEST(WaveletNoise, ClippedPlacesStayBright) {
  for (const auto reduce : {WaveletNoiseReduceRaw, WaveletNoiseReduce}) {
    // The ramp reaches 65535 at column 107. A result above that would wrap to a small number,
    // which the minimum below would show.
    Mosaic ramp(256, 256);
    for (int y = 0; y < 256; ++y)
      for (int x = 0; x < 256; ++x) ramp.At(x, y) = static_cast<uint16_t>(std::min(65000 + 5 * x + x % 3, 65535));
    ASSERT_EQ(reduce(ramp.plane()), kZelError_None);
    EXPECT_GT(*std::ranges::min_element(ramp.samples), 64000);
  }
}

TEST(WaveletNoise, KeepsWhatHasNoStripes) {
  // Widths and heights down to 1 leave no room for a filter's neighbours, and the samples must
  // still come back unchanged.
  for (const int width : {1, 3, 17, 250}) {
    for (const int height : {1, 2, 9, 401}) {
      Mosaic flat(width, height, 5000);
      ASSERT_EQ(WaveletNoiseReduceRaw(flat.plane()), kZelError_None);
      ASSERT_EQ(WaveletNoiseReduce(flat.plane()), kZelError_None);
      EXPECT_TRUE(std::ranges::all_of(flat.samples, [](uint16_t v) { return v == 5000; })) << width << " x " << height;
    }
  }
}

}  // namespace
}  // namespace zel
