/*
 * Checks the luminance and chrominance noise filters on generated pictures, then the processing
 * step that runs them. The kernels work in place on planes of 16-bit samples, so a test filters a
 * duplicate and keeps the noisy picture for comparison. PlainLuminance computes the luma filter
 * slowly from its formulas and serves as the reference for the fast one. Other tests measure what
 * is left of noise, edges and colour stripes. The last one goes through CZelJpegNRProc and checks
 * that settings, bit depth and thread count lead to the expected picture.
 */
#include "proc/detail/jpeg_noise.h"

#include <gtest/gtest.h>

#include <cmath>

#include "proc/colour/luma_chroma.h"
#include "proc/detail/chrominance_noise.h"
#include "proc/detail/luminance_noise.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

// The planes point into the image, so a filter that gets them changes the image itself, which has
// to outlive them.
ColourPlanes<uint16_t> PlanesOf(const CZelImage& image) {
  return {image.Samples<uint16_t>(0), image.Samples<uint16_t>(1), image.Samples<uint16_t>(2)};
}

// A grey picture with noise: the same in all channels, or another one in each.
CZelImage::Ref Noisy(tagZelSize size, int32_t grey, int32_t noise, bool coloured) {
  auto image = CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  // A fixed start gives the same noise in every run, which the exact comparisons and tolerances
  // below depend on.
  uint32_t state = 12345;
  for (int32_t y = 0; y < static_cast<int32_t>(size.height); ++y) {
    for (uint32_t x = 0; x < size.width; ++x) {
      for (uint32_t c = 0; c < 3; ++c) {
        // For grey noise the state moves on only at the first channel, so the other two repeat its
        // value.
        if (coloured || c == 0) state = state * 1664525 + 1013904223;
        // The remainder lies between 0 and 2 * noise, so the offset runs from -noise to noise, and
        // noise 0 gives a flat picture. The low 8 bits are dropped because they repeat quickly in
        // such a generator. The caller must choose grey and noise so that the sum fits 16 bits.
        const int32_t value = grey + static_cast<int32_t>((state >> 8) % static_cast<uint32_t>(2 * noise + 1)) - noise;
        image->Samples<uint16_t>(c)[y][x] = static_cast<uint16_t>(value);
      }
    }
  }
  return image;
}

template <class Value>
double Deviation(const CZelImage& image, Value&& value) {
  double sum = 0, squares = 0;
  const double count = static_cast<double>(image.width) * image.height;
  for (uint32_t y = 0; y < image.height; ++y) {
    for (uint32_t x = 0; x < image.width; ++x) {
      const double v = value(ToLumaChroma(static_cast<int32_t>(SampleAt(image, x, y, 0)),
                                          static_cast<int32_t>(SampleAt(image, x, y, 1)),
                                          static_cast<int32_t>(SampleAt(image, x, y, 2))));
      sum += v, squares += v * v;
    }
  }
  // The variance is the mean square less the squared mean. On a flat picture rounding can push it
  // just below zero, and the root would then be NaN, hence the limit.
  return std::sqrt(std::max(squares / count - sum / count * (sum / count), 0.0));
}
constexpr auto kLuma = [](const LumaChroma& c) { return static_cast<double>(c.y); };
constexpr auto kRed = [](const LumaChroma& c) { return static_cast<double>(c.v); };

// The luma filter as it is defined, pixel by pixel and in double precision.
class PlainLuminance {
 public:
  // Builds three levels of luma: full size, half and quarter. At reads the first one and goes on
  // to the coarser ones only where the picture is calm enough.
  PlainLuminance(const CZelImage& image, double gain) : gain_(gain) {
    levels_[0] = {static_cast<int>(image.width), static_cast<int>(image.height), {}};
    for (uint32_t y = 0; y < image.height; ++y) {
      for (uint32_t x = 0; x < image.width; ++x) {
        const auto at = [&](uint32_t c) { return static_cast<int>(SampleAt(image, x, y, c)); };
        // The weights add up to 4096, so grey keeps its value; 2048 rounds before the shift.
        levels_[0].samples.push_back((871 * at(0) + 2929 * at(1) + 296 * at(2) + 2048) >> 12);
      }
    }
    for (int k = 1; k < 3; ++k) {
      const Level& finer = levels_[k - 1];
      Level& level = levels_[k];
      // Sizes round up, so 531 columns become 266 and then 133, and the last odd column is not
      // lost.
      level.width = (finer.width + 1) / 2, level.height = (finer.height + 1) / 2;
      for (int y = 0; y < level.height; ++y) {
        for (int x = 0; x < level.width; ++x) {
          int sum = 0;
          // Weights of 1, 2, 1 in both directions add up to 16, around the finer pixel (2x + 1, 2y
          // + 1). At the right and bottom edge this can lie outside the finer level, where
          // Level::At repeats the border.
          for (int j = -1; j <= 1; ++j)
            for (int i = -1; i <= 1; ++i)
              sum += (2 - std::abs(i)) * (2 - std::abs(j)) * finer.At(2 * x + 1 + i, 2 * y + 1 + j);
          level.samples.push_back(sum >> 4);
        }
      }
    }
  }

  int At(int x, int y) const {
    const Level& luma = levels_[0];
    const int centre = luma.At(x, y);
    // The weights over the 5 x 5 window add up to 84 for mean, which leaves out the centre, to 100
    // for near, where the centre has 16, and to 64 for wide.
    double mean = 0, deviation = 0, near = 16 * centre, wide = 0;
    for (int j = -2; j <= 2; ++j) {
      for (int i = -2; i <= 2; ++i) {
        const int q = luma.At(x + i, y + j), ring = std::max(std::abs(i), std::abs(j)),
                  steps = std::abs(i) + std::abs(j);
        if (ring == 2) mean += 4 * q;
        if (ring == 1) mean += (steps == 2 ? 3 : 2) * q, near += (steps == 2 ? 9 : 12) * q;
        wide += (ring < 2 ? 4 : steps == 4 ? 1 : 2) * q;
      }
    }
    mean /= 84, near /= 100, wide /= 64;
    for (int j = -2; j <= 2; ++j)
      for (int i = -2; i <= 2; ++i)
        if (i || j) deviation += std::abs(luma.At(x + i, y + j) - mean) / 24;
    // The profile is indexed by brightness in 14 bits. A mean of 20500 gives k = 5125, hence bin
    // 20 and 5 of the 256 steps to the next value.
    const int k = static_cast<int>(mean * 16383 / 65535 + 0.5);
    const double noise = (Profile(k) * gain_ + 8) / 16;
    int result = Blend(centre, noise, deviation, near, wide);
    double limit = noise * 10 / 19;
    // A coarser level is used only while the limit exceeds the deviation found so far. Coarse
    // replaces that deviation with its own and the limit halves, so the quarter level depends on
    // what the half level saw.
    for (int level = 1; level < 3 && limit > deviation; ++level, limit /= 2)
      result = Coarse(levels_[level], x, y, 1 << level, limit, result, &deviation);
    return result;
  }

 private:
  struct Level {
    int width = 0, height = 0;
    std::vector<int> samples;
    int At(int x, int y) const {
      return samples[static_cast<size_t>(ClampIndex(y, height) * width + ClampIndex(x, width))];
    }
  };

  static int Profile(int k) {  // the part of the profile that the test picture needs
    // Covers bins 18 to 25, of which the last serves only as the upper end of interpolation. That
    // suits means from about 18430 to 25600; a test with another grey needs more values.
    constexpr int kValues[] = {10058, 10152, 10219, 10261, 10279, 10274, 10247, 10199};
    const int bin = k >> 8, at = bin - 18;
    EXPECT_TRUE(at >= 0 && at < 7) << bin;
    return (256 * kValues[at] + 128 + (k & 255) * (kValues[at + 1] - kValues[at])) >> 8;
  }
  static int Blend(double value, double noise, double deviation, double near, double wide) {
    // Without deviation r is 1 and the result is the middle of value and wide. With deviation
    // equal to noise r is 0.5, its eighth power almost vanishes, and the result is about a quarter
    // of near and three quarters of value. The old value thus keeps at least half the weight.
    const double r = noise / (noise + deviation);
    return static_cast<int>((((std::pow(r, 8) * (wide - near)) + near) * r + (2 - r) * value) / 2);
  }
  static int Coarse(const Level& level, int x, int y, int scale, double noise, double value, double* deviation) {
    // Finds the coarse sample before the pixel and the distance from it in quarters. At scale 4
    // coarse sample i sits on pixel 4i + 3, so x = 10 gives ax = 1 (pixel 7) and px = 3.
    const int ax = (x - scale + 1) / scale, ay = (y - scale + 1) / scale;
    const int px = (x + 1) % scale * (4 / scale), py = (y + 1) % scale * (4 / scale);
    // A pixel exactly on a coarse sample needs one neighbour on each side, so 3 columns; between
    // two samples there are 4. The mean and the deviation therefore cover 9 to 16 samples.
    const int columns = px ? 2 : 1, rows = py ? 2 : 1;
    double mean = 0, wide = 0, apart = 0;
    // Each row of weights adds up to 12 whatever the position, which is where the 144 comes from.
    const int wx[] = {4 - px, 4, 4, px}, wy[] = {4 - py, 4, 4, py};
    const int count = (columns + 2) * (rows + 2);
    for (int j = -1; j <= 2; ++j)
      for (int i = -1; i <= 2; ++i) wide += wx[i + 1] * wy[j + 1] * level.At(ax + i, ay + j) / 144.0;
    for (int j = -1; j <= rows; ++j)
      for (int i = -1; i <= columns; ++i) mean += static_cast<double>(level.At(ax + i, ay + j)) / count;
    for (int j = -1; j <= rows; ++j)
      for (int i = -1; i <= columns; ++i) apart += std::abs(level.At(ax + i, ay + j) - mean) / count;
    const double near = ((4 - px) * (4 - py) * level.At(ax, ay) + px * (4 - py) * level.At(ax + 1, ay) +
                         (4 - px) * py * level.At(ax, ay + 1) + px * py * level.At(ax + 1, ay + 1)) /
                        16.0;
    *deviation = apart;
    return Blend(value, noise, apart, near, wide);
  }

  const double gain_;
  Level levels_[3];
};

}  // namespace

TEST(LuminanceNoise, EqualsItsDefinition) {
  for (const auto& [noise, strength, gain, percent] :
       {std::tuple{1200, 10.0, 24.0, 100}, {9000, 10.0, 24.0, 100}, {9000, 3.7, 24.0, 37}, {9000, 15.5, 26.75, 100}}) {
    const auto image = Noisy({531, 103}, 20500, noise / 6, false);
    const PlainLuminance plain(*image, gain);
    const auto smooth = image->Duplicate();
    ASSERT_EQ(ReduceLuminanceNoise(PlanesOf(*smooth), strength), kZelError_None);
    int different = 0;
    for (int y = 0; y < 103; ++y)
      for (int x = 0; x < 531; ++x) {
        // Below strength 10 the filtered value is mixed with the original: 3.7 takes 37 percent of
        // it. At 15.5 the gain grows instead, from 24 to 26.75. The picture is grey, so the first
        // channel can stand for luma.
        const int expected = (plain.At(x, y) * percent + image->Samples<uint16_t>(0)[y][x] * (100 - percent)) / 100;
        different += std::abs(smooth->Samples<uint16_t>(0)[y][x] - expected) > 2;
      }
    EXPECT_LE(different, 5) << strength;
  }
}

TEST(LuminanceNoise, SmoothsNoiseAndKeepsEdgesAndFlatParts) {
  const auto noisy = Noisy({200, 150}, 25000, 800, false), smooth = noisy->Duplicate();
  ASSERT_EQ(ReduceLuminanceNoise(PlanesOf(*smooth), 10), kZelError_None);
  EXPECT_LT(Deviation(*smooth, kLuma), 0.5 * Deviation(*noisy, kLuma));

  const auto flat = Noisy({120, 110}, 40000, 0, false), same = flat->Duplicate();
  // The right half becomes 10000, which puts a step of 30000 between columns 59 and 60. More than
  // half of it must survive.
  for (uint32_t c = 0; c < 3; ++c)
    for (int32_t y = 0; y < 110; ++y) std::fill_n(same->Samples<uint16_t>(c)[y] + 60, 60, uint16_t{10000});
  const auto edge = same->Duplicate();
  ASSERT_EQ(ReduceLuminanceNoise(PlanesOf(*edge), 10), kZelError_None);
  EXPECT_NEAR(SampleAt(*edge, 20, 50), 40000, 1);
  EXPECT_GT(SampleAt(*edge, 59, 50), SampleAt(*edge, 60, 50) + 15000);
  const auto weak = noisy->Duplicate();
  // So weak a strength must leave every sample as it was, unlike in the chrominance filter, which
  // still smooths at 0.05.
  ASSERT_EQ(ReduceLuminanceNoise(PlanesOf(*weak), 0.05), kZelError_None);
  ExpectSameImage(*weak, *noisy);
}

TEST(ChrominanceNoise, SmoothsColoursAndKeepsBrightness) {
  const auto noisy = Noisy({200, 150}, 25000, 1500, true);
  for (const double strength : {0.05, 10.0}) {
    const auto smooth = noisy->Duplicate();
    ASSERT_EQ(ReduceChrominanceNoise(PlanesOf(*smooth), strength), kZelError_None);
    EXPECT_LT(Deviation(*smooth, kRed), 0.5 * Deviation(*noisy, kRed)) << strength;
    for (uint32_t x = 0; x < 200; ++x) {
      const auto luma = [x](const CZelImage& image) {
        return LumaOf(static_cast<int32_t>(SampleAt(image, x, 77, 0)), static_cast<int32_t>(SampleAt(image, x, 77, 1)),
                      static_cast<int32_t>(SampleAt(image, x, 77, 2)));
      };
      EXPECT_NEAR(luma(*smooth), luma(*noisy), 12);
    }
  }
  // Grey stays grey but for the rounding on the way.
  const auto flat = Noisy({100, 100}, 40000, 0, false);
  ASSERT_EQ(ReduceChrominanceNoise(PlanesOf(*flat), 25), kZelError_None);
  for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(SampleAt(*flat, 50, 50, c), 40000, 30);
}

// Stripes of colour that are wider than the fixed smoothing: only neighbours within the tolerance can flatten them.
TEST(ChrominanceNoise, TheStrengthSaysWhichColoursMix) {
  // The stripe is 10 pixels wide, the window 23 or 27.
  for (const auto& [strength, kept] : {std::pair{3.0, 1.0}, {10.0, 10.0 / 23}, {15.0, 10.0 / 27}}) {
    const auto image = Noisy({200, 150}, 25000, 0, false);
    for (int32_t y = 0; y < 150; ++y)
      for (int32_t x = 0; x < 200; ++x) image->Samples<uint16_t>(0)[y][x] = x / 10 % 2 ? 35000 : 25000;
    ASSERT_EQ(ReduceChrominanceNoise(PlanesOf(*image), strength), kZelError_None);
    double redness = 0;  // in the middle of a red stripe
    // Averages 110 rows and stays 20 away from the top and bottom, so the borders have no
    // influence.
    for (uint32_t y = 20; y < 130; ++y)
      redness += (static_cast<double>(SampleAt(*image, 115, y, 0)) - SampleAt(*image, 115, y, 1)) / 110;
    EXPECT_NEAR(redness, 10000 * kept, 350) << strength;
  }
}

TEST(JpegNoise, FollowsTheSettingsForEveryDepthAndThreadCount) {
  const auto image = SampleImage({300, 200});
  const auto reduce = [](FakeRun run, CZelImage& picture, int32_t threads = -1) {
    run.values().developThreadCount = threads;
    const auto step = MakeZel<CZelJpegNRProc>(run);
    EXPECT_EQ(step->Execute(&picture), kZelError_None);
    // The result is retained because the step that produced it ends with this function.
    return CZelImage::Ref::Retain(step->outputImage());
  };
  const FakeRun off{{kZelPropertyLuminanceNoiseReduction, -1.0}, {kZelPropertyChrominanceNoiseReduction, 0.0}};
  const FakeRun both{{kZelPropertyLuminanceNoiseReduction, 5.0}, {kZelPropertyChrominanceNoiseReduction, 12.0}};
  // With both reductions off the step hands back the very same picture instead of a copy; a
  // picture only 99 pixels wide passes through likewise.
  EXPECT_EQ(reduce(off, *image).get(), image.get());
  const auto small = SampleImage({99, 300});
  EXPECT_EQ(reduce(both, *small).get(), small.get());

  const auto expected = reduce(both, *image, 1);
  // Splitting the work must not show: several threads have to match a single one exactly.
  for (const int32_t threads : {2, 16}) ExpectSameImage(*reduce(both, *image, threads), *expected);
  ExpectSameImage(*image, *SampleImage({300, 200}));
  const auto bytes = SampleImage({300, 200}, kZelColorModel_RGB, kZelPixelOrder_Interleaved, 8);
  const auto narrow = reduce(both, *bytes);
  EXPECT_EQ(narrow->bitsPerSample, 8u);
  // Rounding to 8 bits rules out an exact match, so only the mean distance along one row is
  // limited, on the 8-bit scale.
  double apart = 0;
  for (uint32_t x = 0; x < 300; ++x)
    apart += std::abs(static_cast<double>(SampleAt(*narrow, x, 99)) - SampleAt(*expected, x, 99) / 256.0);
  EXPECT_LT(apart / 300, 2);
  EXPECT_EQ(MakeZel<CZelJpegNRProc>(both)->Execute(SampleImage({300, 200}, kZelColorModel_Three).get()),
            kZelError_NullPointer);
}
