/*
 * Checks how coloured moire is turned down, first in the arithmetic on single blocks and then in
 * whole runs of the step. The test pictures carry a tint of known strength, so the result can be
 * worked out by hand: a block whose weight lies between the low and high limits of its strength is
 * brought down to the low limit, and a weight outside them is left alone. Whole runs go through
 * Reduced, which executes the step and keeps its output, and TintAt measures the tint that
 * remains.
 */
#include "proc/detail/colour_moire.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

// Grey pixels that are alternately tinted red and green: the second weight of a 16 x 16 block is 16 times the tint.
CZelImage::Ref Tinted(tagZelSize size, double tint, uint32_t bits = 16) {
  auto image = CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, false, bits);
  // Red and green move by the same step in opposite directions, so the change has a length of
  // sqrt(2) steps; the division makes that length equal to the tint.
  const double step = tint / std::sqrt(2.0);
  for (uint32_t c = 0; c < 3; ++c) {
    for (uint32_t y = 0; y < size.height; ++y) {
      for (uint32_t x = 0; x < size.width; ++x) {
        const double value = 0.5 + (c == 2 ? 0 : ((x + y) % 2 ? step : -step) * (c == 0 ? 1 : -1));
        if (bits == 8)
          image->Samples<uint8_t>(c)[static_cast<int32_t>(y)][x] = static_cast<uint8_t>(value * 255);
        else
          image->Samples<uint16_t>(c)[static_cast<int32_t>(y)][x] = static_cast<uint16_t>(value * 65535);
      }
    }
  }
  return image;
}

// Red and green lie two steps apart and a step is tint / sqrt(2), so dividing by sqrt(2) once more
// gives back the tint that Tinted was asked for.
double TintAt(const CZelImage& image, uint32_t x, uint32_t y) {
  const double full = image.bitsPerSample == 8 ? 255 : 65535;
  return std::abs(static_cast<double>(SampleAt(image, x, y, 0)) - SampleAt(image, x, y, 1)) / full / std::sqrt(2.0);
}

FakeRun Level(uint32_t level) { return FakeRun{{kZelPropertyColorMoireReduction, level}}; }

CZelImage::Ref Reduced(const FakeRun& run, CZelImage& image) {
  const auto step = MakeZel<CZelColorMoireReductionProc>(run);
  EXPECT_EQ(step->Execute(&image), kZelError_None);
  // Retained because the step goes out of scope here, while the callers still read the picture.
  return CZelImage::Ref::Retain(step->outputImage());
}

}  // namespace

TEST(MoireBlocks, OnlyColoursWithinTheBandAreTurnedDown) {
  const MoireStrength strength = MoireStrengthOf(1, 1);
  const struct {
    // The band is 0.3 to 1.0. A weight of 0.5 lies inside and is scaled by 0.3 / 0.5 = 0.6; 0.2
    // and 1.2 lie outside and keep the factor 1.
    double weight, factor;
  } cases[] = {{0.2, 1}, {0.31, 0.3 / 0.31}, {0.5, 0.6}, {0.99, 0.3 / 0.99}, {1.2, 1}};
  for (const auto& c : cases) {
    const auto image = Tinted({16, 16}, c.weight / 16);
    const ColourPlanes<const uint16_t> planes{image->Samples<uint16_t>(0), image->Samples<uint16_t>(1),
                                              image->Samples<uint16_t>(2)};
    ColourProducts tiles[3];
    ProductsOfTiles(planes, 0, 16, tiles);
    const ColourMix mix = MoireMixOf(tiles[1], strength);
    for (int i = 0; i < 3; ++i) {
      EXPECT_NEAR(mix.m[0][i] + mix.m[1][i] + mix.m[2][i], 1, 1e-4);  // grey stays
      // Subtracting the green row from the red one shows what the mix does to the tint: its
      // direction (1, -1, 0) must survive, scaled by the factor.
      const float tint = mix.m[0][i] - mix.m[1][i];
      EXPECT_NEAR(tint, c.factor * (i == 0 ? 1 : i == 1 ? -1 : 0), 2e-3) << c.weight;
    }
  }
  // A block without colour products has no weight to scale, so the mix must leave it as it is.
  const ColourMix black = MoireMixOf({}, strength);
  EXPECT_EQ(black.m[0][0], 1);
  EXPECT_EQ(black.m[0][1], 0);
}

TEST(MoireBlocks, WindowsOfOverlappingBlocksAddUp) {
  for (const int32_t block : {2, 16, 64, 512}) {
    const auto window = MoireWindow(block);
    const int32_t half = block / 2;
    for (int32_t y = 0; y < half; ++y) {
      for (int32_t x = 0; x < half; ++x) {
        const auto at = [&](int32_t i, int32_t j) { return window[static_cast<size_t>(i * block + j)]; };
        // Blocks start half a block apart, so four windows meet at a pixel. Their sum may fall
        // short of 4096 by 4, one unit for each weight, but may not exceed it.
        const int sum = at(y, x) + at(y, x + half) + at(y + half, x) + at(y + half, x + half);
        EXPECT_TRUE(sum <= 4096 && sum >= 4092) << block;
      }
    }
  }
}

TEST(ColorMoire, FollowsTheSettings) {
  // The weight is 16 x 0.04 = 0.64, inside the band of level 1, so a tint of 0.3 / 16 must remain.
  const auto image = Tinted({70, 50}, 0.04);
  // Levels outside 1 to 5 hand on the input itself, not a copy, hence the comparison of pointers.
  for (const uint32_t level : {0u, 6u, 0xFFFFFFFFu}) EXPECT_EQ(Reduced(Level(level), *image).get(), image.get());
  EXPECT_EQ(Reduced({}, *image).get(), image.get());

  const auto reduced = Reduced(Level(1), *image);
  for (const auto& [x, y] : {std::pair{0u, 0u}, {33u, 20u}, {69u, 49u}}) {
    EXPECT_NEAR(TintAt(*reduced, x, y), 0.3 / 16, 1e-3);
    EXPECT_NEAR(SampleAt(*reduced, x, y, 2), 32767, 40);
  }
  ExpectSameImage(*image, *Tinted({70, 50}, 0.04));
  EXPECT_NEAR(TintAt(*Reduced(Level(1), *Tinted({70, 50}, 0.04, 8)), 30, 30), 0.3 / 16, 0.008);

  const auto plain = Tinted({70, 50}, 0.1);  // too strong for moire
  ExpectSameImage(*Reduced(Level(1), *plain), *plain);

  // Column 9 lies just outside the valid part and must stay as it was; column 10 is the first
  // inside and must already be fully reduced.
  image->SetValidRect(10, 10, 30, 30);
  const auto part = Reduced(Level(1), *image);
  EXPECT_EQ(SampleAt(*part, 9, 20), SampleAt(*image, 9, 20));
  EXPECT_NEAR(TintAt(*part, 10, 10), 0.3 / 16, 1e-3);
}

TEST(ColorMoire, SameBytesForEveryThreadCountSizeAndPlace) {
  for (const tagZelSize size : {tagZelSize{333, 187}, {1, 1}, {3, 70}}) {
    const auto image = SampleImage(size);
    const auto expected = Reduced(Level(5), *image);
    for (const int32_t threads : {1, 7, 16}) {
      FakeRun run = Level(5);
      run.values().developThreadCount = threads;
      // With workingCopy set the step writes into its input, so each thread count needs a fresh
      // duplicate.
      const auto own = image->Duplicate();
      own->workingCopy = 1;
      EXPECT_EQ(Reduced(run, *own).get(), own.get());
      ExpectSameImage(*own, *expected);
    }
    for (const uint32_t ratio : {2u, 3u, 4u}) {
      FakeRun run = Level(1);
      run.values().ratio = static_cast<kZelProcessRatio>(ratio);
      EXPECT_NEAR(SampleAt(*Reduced(run, *image), 0, 0), SampleAt(*image, 0, 0), 3000);
    }
  }
}

TEST(ColorMoire, TheHighestLevelTakesWideStripesAndLeavesPlainGreyBesideThem) {
  // The high limit divided by the side of the block is the same for both sizes: 1.0 / 16 = 4.0 /
  // 64.
  for (const auto& [level, reduction, block, low, high] :
       {std::tuple{1, 1u, 16, 0.3, 1.0}, {3, 2u, 16, 0.225, 1.0}, {5, 1u, 64, 0.3, 4.0}, {2, 5u, 64, 1.2, 4.0}}) {
    const MoireStrength strength = MoireStrengthOf(level, reduction);
    EXPECT_EQ(std::tuple(strength.block, strength.low, strength.high), std::tuple(block, low, high));
  }
  const auto image = CZelImage::Create({512, 512}, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  for (int32_t y = 0; y < 512; ++y)
    for (int32_t x = 0; x < 512; ++x) {
      // The stripes repeat every 6 pixels in red and, reversed, in blue, while green stays flat.
      // At whole x the sine reaches 0.866, so red and green differ by up to 2598 before the step.
      const double wave = y < 256 ? 0 : 3000 * std::sin(2 * M_PI * x / 6);
      for (const uint32_t c : {0u, 1u, 2u})
        image->Samples<uint16_t>(c)[y][x] = static_cast<uint16_t>(30000 + wave * (1.0 - c));
    }
  const auto reduced = Reduced(Level(5), *image);
  for (uint32_t x = 200; x < 212; ++x) {
    EXPECT_NEAR(SampleAt(*reduced, x, 400, 0), SampleAt(*reduced, x, 400, 1), 400);
    // Row 232 is 24 rows above the stripes, less than half a block of 64, so blocks that reach
    // into them also cover it; grey must still come out exact.
    EXPECT_EQ(SampleAt(*reduced, x, 232, 1), 30000u);
  }
}
