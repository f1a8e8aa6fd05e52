// The steps against noise in RAW pictures, held against plain forms of their filters.
#include <gtest/gtest.h>

#include <random>

#include "proc/colour/luma_chroma.h"
#include "proc/detail/raw_noise/after_gamma_pony.h"
#include "proc/detail/raw_noise/colour_median.h"
#include "proc/detail/raw_noise/medians.h"
#include "proc/detail/raw_noise/pony.h"
#include "proc/detail/raw_noise/small_raw_noise.h"
#include "proc/raw/demosaic/demosaic_full.h"
#include "step/step_chain.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_picture.h"

namespace zel {
namespace {

using Image = ZelRef<CZelImage>;

// Each plane within `spread` of its mean.
Image RandomPicture(uint32_t width, uint32_t height, uint32_t model, std::array<int, 4> means, int spread) {
  // The size is the seed, so a size gives the same noise in each run and a failure can be
  // repeated. With a spread of 32768 the samples cover all 16 bits; the one value past the end,
  // 32768, wraps to -32768.
  auto image = CZelImage::Create({width, height}, model, kZelPixelOrder_Planar, true, 16);
  std::mt19937 random(width * 100 + height);
  for (uint32_t c = 0; c < image->planeCount; ++c)
    for (int32_t y = 0; y < static_cast<int32_t>(height); ++y)
      for (uint32_t x = 0; x < width; ++x)
        image->Samples<int16_t>(c)[y][x] =
            static_cast<int16_t>(means[c] + std::uniform_int_distribution(-spread, spread)(random));
  return image;
}

// Both levels and the quality are what the noise steps react to. Quality 2 is the one at which the
// tests here expect the colour median to work.
test::FakeRun RunWith(double luminance, double colour, uint32_t quality = 2) {
  test::FakeRun run{{prop::LuminanceNoiseReduction, luminance}, {prop::ChrominanceNoiseReduction, colour}};
  run.values().developQuality = quality;
  return run;
}

// Runs a single step in a chain of its own. A step that has nothing to do gives back the input
// itself, so callers can compare addresses.
template <class Step, class... Arguments>
Image Apply(const test::FakeRun& run, const Image& input, Arguments... arguments) {
  StepChain chain(run.server());
  chain.Add<Step>(arguments...);
  return chain.Run(*input);
}

// Compares the bits as unsigned samples, which serves signed planes just as well. The number of
// planes is taken from the expected picture.
void ExpectSame(const Image& image, const Image& expected) {
  for (uint32_t c = 0; c < expected->planeCount; ++c)
    test::ExpectSamePicture(image->Samples<uint16_t>(c), expected->Samples<uint16_t>(c));
}

// Positions outside the picture are moved to the nearest edge pixel, so the plain filters can read
// past the border. The result is a reference, through which they also write.
int16_t& At(const Image& image, uint32_t c, int32_t x, int32_t y) {
  const Plane<int16_t> plane = image->Samples<int16_t>(c);
  return plane.ClampedRow(y)[ClampIndex(x, plane.width())];
}

// The window has an odd number of values, so there is one in the middle: 2 across and 1 down give
// 15 values and take number 7 of the sorted list, counted from 0.
int Median(int32_t across, int32_t down, auto value) {
  std::vector<int> values;
  for (int32_t dy = -down; dy <= down; ++dy)
    for (int32_t dx = -across; dx <= across; ++dx) values.push_back(value(dx, dy));
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// A copy of `in` in which work(out, x, y) changed the pixels inside a rim.
Image Filtered(const Image& in, int32_t rimX, int32_t rimY, auto work) {
  // Filters read from the old picture and write to the copy, so a changed pixel does not influence
  // its neighbours. The bounds are signed: a picture smaller than its rims makes the loops end at
  // once and stays as it was.
  const Image out = in->Duplicate();
  for (int32_t y = rimY; y < static_cast<int32_t>(in->height) - rimY; ++y)
    for (int32_t x = rimX; x < static_cast<int32_t>(in->width) - rimX; ++x) work(out, x, y);
  return out;
}

TEST(Medians, AreThoseOfASort) {
  for (const uint32_t width : {1u, 2u, 3u, 4u, 5u, 6u, 17u, 21u, 64u, 1030u, 2100u}) {
    const Image in = RandomPicture(width, 5, kZelColorModel_RGB, {}, 32768), out = in->Duplicate();
    const auto rows = in->Samples<const int16_t>(0);
    // The middle row of five is filtered, so both windows have real rows above and below. The 3x3
    // result goes to plane 1 and the 5x5 result to plane 2, which lets the loop below use the
    // reach as the plane number.
    ZelMedian3x3Row(rows[1], rows[2], rows[3], rows.width(), &At(out, 1, 0, 2));
    ZelMedian5x5Row({rows[0], rows[1], rows[2], rows[3], rows[4]}, rows.width(), &At(out, 2, 0, 2));
    for (const int32_t reach : {1, 2}) {
      const auto c = static_cast<uint32_t>(reach);
      for (int32_t x = 0; x < rows.width(); ++x) {
        const int median = Median(reach, reach, [&](int32_t dx, int32_t dy) { return At(in, 0, x + dx, 2 + dy); });
        // Pixels closer to the left or right edge than the reach have no full window and must keep
        // what was there. With widths below 3 or 5 that is the whole row.
        ASSERT_EQ(At(out, c, x, 2), x < reach || x >= rows.width() - reach ? At(in, c, x, 2) : median) << width;
      }
    }
  }
}

TEST(ColourMedian, TakesTheMedianOfDifferencesToGreen) {
  // Widths from 1 to 70 and heights from 1 to 5 include pictures smaller than the window of 5 by
  // 3, where the edge pixels are repeated.
  for (uint32_t width = 1; width <= 70; ++width) {
    const Image in = RandomPicture(width, 1 + width % 5, kZelColorModel_RGBPlus, {}, 32768);
    const Image expected = Filtered(in, 0, 0, [&](const Image& out, int32_t x, int32_t y) {
      for (const uint32_t c : {0u, 2u}) {
        const int median = Median(2, 1, [&](int32_t dx, int32_t dy) {
          // Differences are limited to signed 16 bits before the median is taken. For red at
          // -30000 and green at 10000 the difference is -32768 and not -40000.
          return std::clamp(At(in, c, x + dx, y + dy) - At(in, 1, x + dx, y + dy), -32768, 32767);
        });
        // Green plus the median is limited to 0 to 32767, so negative input does not come out
        // negative. Green itself is left alone.
        At(out, c, x, y) = static_cast<int16_t>(std::clamp(At(in, 1, x, y) + median, 0, 32767));
      }
    });
    in->workingCopy = 1;  // it must stay all the same
    const Image before = in->Duplicate();
    ExpectSame(Apply<CZelMedianProc>(RunWith(0, 0), in), expected);
    ExpectSame(in, before);
  }
}

TEST(ColourMedian, RestsAtOtherQualitiesAndSizesAndRefusesOtherLayouts) {
  const Image in = RandomPicture(9, 9, kZelColorModel_RGB, {}, 100);
  // At the qualities 0 and 4, and with a reduced RAW size, the step must pass on the same object.
  // The 8-bit picture is not passed on but refused.
  for (const uint32_t quality : {0u, 4u}) EXPECT_EQ(Apply<CZelMedianProc>(RunWith(0, 0, quality), in).get(), in.get());
  const test::FakeRun reduced = RunWith(0, 0);
  Check(reduced->Set(prop::RawSizeCode, 2));
  EXPECT_EQ(Apply<CZelMedianProc>(reduced, in).get(), in.get());
  EXPECT_THROW(Apply<CZelMedianProc>(RunWith(0, 0), in->CreateConverted8Bit()), CZelException);
}

// The Pony step at full size, one filter after the other.
Image PlainPony(const Image& in, double luminance, double colour, int32_t top) {
  const auto width = static_cast<int32_t>(in->width), height = static_cast<int32_t>(in->height);
  const Image medians = Filtered(in, 1, 2, [&](const Image& out, int32_t x, int32_t y) {
    // The columns next to the edge have room for a 3x3 window but not for a 5x5 one.
    const bool inside = x >= 2 && x < width - 2;
    for (uint32_t c = 0; c < 3; ++c) {
      const int32_t reach = c > 0 && colour >= 15 ? 2 : 1;
      // The weight is the median's share in percent. A 5x5 median replaces the sample, or leaves
      // it in the outer column; a 3x3 one replaces it there. Elsewhere colour level 10 gives 75
      // percent and luminance level 20 gives 100.
      const int weight = reach == 2 ? 100 * inside
                         : !inside  ? 100
                         : c        ? 50 + ToInt(2.5 * colour)
                                    : ToInt(5 * luminance);
      const int median = Median(reach, reach, [&](int32_t dx, int32_t dy) { return At(in, c, x + dx, y + dy); });
      At(out, c, x, y) = static_cast<int16_t>((median * weight + At(in, c, x, y) * (100 - weight)) / 100);
    }
  });
  const auto steps = MakeRandomSteps(11);
  const Image picked = Filtered(medians, 12, 12, [&](const Image& out, int32_t x, int32_t y) {
    // Two neighbouring entries of the table are used per pixel, across and down. The place depends
    // on the position in the picture, so the choice is the same in each run. The clamps keep the
    // other pixel off the rim.
    const auto place = static_cast<size_t>(x + y * width) % 8192;
    const int32_t otherX = std::clamp(x + steps[place], 13, width - 13);
    const int32_t otherY = std::clamp(y + steps[place + 1], 13, height - 13);
    const auto step = [&](uint32_t c) { return std::abs(At(medians, c, otherX, otherY) - At(medians, c, x, y)); };
    const int middle = top * 880 / 1048;  // the pictures are in the upper half of the curve
    // The tolerance rises with the luminance, from about the middle value at half brightness to
    // about the top at full. For a top of 172 the middle is 144, and a luminance of 13800 gives 28
    // * 349 / 512 + 144 - 4 = 159.
    const int tolerance = (top - middle) * (At(medians, 0, x, y) * 1023 / 16383 - 512) / 512 + middle - 4;
    if (step(1) + step(2) > tolerance) return;
    // Where the luminances differ by more than the tolerance, the pixel keeps part of its own
    // colour: 4 too many keep half of it, 8 or more all of it.
    const int own = std::clamp(step(0) - tolerance, 0, 8) * 128;
    for (const uint32_t c : {1u, 2u})
      At(out, c, x, y) =
          static_cast<int16_t>(((1024 - own) * At(medians, c, otherX, otherY) + own * At(medians, c, x, y)) / 1024);
  });
  if (colour <= 10) return picked;
  // Weights of 1, 2 and 1 along one direction, on the colours. A pixel with a very bright
  // neighbour in that direction is left out, so highlights do not bleed their colour.
  const auto smoothed = [](const Image& from, int32_t rimX, int32_t rimY, int32_t dx, int32_t dy) {
    return Filtered(from, rimX, rimY, [&](const Image& out, int32_t x, int32_t y) {
      if (At(from, 0, x - dx, y - dy) > 14000 || At(from, 0, x + dx, y + dy) > 14000) return;
      for (const uint32_t c : {1u, 2u})
        At(out, c, x, y) = static_cast<int16_t>(
            (At(from, c, x - dx, y - dy) + 2 * At(from, c, x, y) + At(from, c, x + dx, y + dy)) / 4);
    });
  };
  // First across, then down on the result. The second pass has its own rims and reaches columns
  // that the first one left alone.
  return smoothed(smoothed(picked, 12, 12, 1, 0), 0, 4, 0, 1);
}

TEST(Pony, IsItsFiltersOneAfterTheOther) {
  const auto steps = MakeRandomSteps(11);
  // The two values are 7 and 8. The remainder by 23 less 11 keeps the steps between -11 and 11.
  EXPECT_EQ(steps[0], 41 % 23 - 11);
  EXPECT_EQ(steps[7], 686 % 23 - 11);
  struct Case {
    double luminance, colour, offset;
    int32_t top, spread;
  };
  // The colour levels with their offsets are 4.1, 10, 14 and 15. So the first two end before the
  // smoothing, the third has it with 3x3 medians, and the last has it with 5x5 medians. Its
  // luminance level, 18 + 4, is cut to 20.
  for (const Case c :
       {Case{0, 4.1, 0, 172, 200}, {4.1, 10, 0, 400, 500}, {1, 10, 4, 1528, 1500}, {18, 11, 4, 1940, 3000}}) {
    SCOPED_TRACE(c.colour + c.offset);
    // With the wider spreads the luminance lies on both sides of 14000, so the smoothing meets
    // pixels it must skip as well as those it must change.
    const Image in = RandomPicture(90, 150, kZelColorModel_Three, {13800, -300, 200}, c.spread);
    const test::FakeRun run = RunWith(c.luminance, c.colour);
    Check(run->Set(prop::ISOSpeed, 102400));  // all of that is noise, and nothing a star
    ExpectSame(Apply<CZelPonyProc>(run, in, c.offset),
               PlainPony(in, std::min(c.luminance + c.offset, 20.0), c.colour + c.offset, c.top));
  }
}

TEST(Pony, ConvertsThumbnailsAndFiltersThemAtAnyLevel) {
  test::FakeRun run = RunWith(0, 0);
  run.values().imageSource = kZelImageSrc_Thumbnail;
  struct Case {
    uint32_t side, border;
  };
  // A picture of 7 pixels gets no border, while 8 and 17 get one that is a pixel narrower than
  // themselves. The valid area starts behind the border.
  for (const auto [side, border] : {Case{7, 0}, {8, 7}, {17, 16}}) {
    const Image in = RandomPicture(side, side, kZelColorModel_RGB, {4000, 4000, 4000}, 500);
    const Image out = Apply<CZelPonyProc>(run, in);
    ASSERT_EQ(out->colorModel, kZelColorModel_Three);
    ASSERT_EQ(out->width, side + 2 * border);
    ASSERT_EQ(out->ValidX(), border);
    const LumaChroma pixel = ToLumaChroma(At(in, 0, 3, 4), At(in, 1, 3, 4), At(in, 2, 3, 4));
    const auto shift = static_cast<int32_t>(border);
    EXPECT_EQ(At(out, 0, 3 + shift, 4 + shift), pixel.y);
    // The luminance comes through the conversion unchanged at level 0. The colour does so just in
    // the picture without a border, so equality here tells whether the filter has run.
    EXPECT_EQ(At(out, 1, 3 + shift, 4 + shift) == pixel.u, border == 0);
    EXPECT_EQ(Apply<CZelPonyProc>(run, out).get(), out.get());
  }
}

TEST(AfterGammaPony, SmoothsTheDifferencesOfColours) {
  const Image in = RandomPicture(40, 90, kZelColorModel_RGB, {}, 32768);  // pure colours among them
  Image expected = Filtered(in, 0, 0, [&](const Image& out, int32_t x, int32_t y) {
    // The picture after the gamma curve is unsigned, so the sample must be read that way before
    // the conversion. The colour differences made from it are signed again.
    const auto sample = [&](uint32_t c) { return static_cast<uint16_t>(At(in, c, x, y)); };
    const LumaChroma colour = ToLumaChroma(sample(0), sample(1), sample(2));
    for (uint32_t c = 0; c < 3; ++c)
      At(out, c, x, y) = static_cast<int16_t>(std::array{colour.y, colour.u, colour.v}[c]);
  });
  for (const int32_t down : {0, 1}) {
    // The picture is replaced after Filtered has returned, so within a pass the lambda still reads
    // the state before it. Across comes first, then down.
    expected = Filtered(expected, 4, 4, [&](const Image& out, int32_t x, int32_t y) {
      for (const uint32_t c : {1u, 2u}) {
        int sum = 0, i = -3;
        // The seven weights add up to 64, the divisor below. The expression moves across when down
        // is 0 and down when it is 1.
        for (const int weight : {3, 8, 13, 16, 13, 8, 3})
          sum += weight * At(expected, c, x + i * !down, y + i * down), ++i;
        At(out, c, x, y) = static_cast<int16_t>(sum / 64);
      }
    });
  }
  expected = Filtered(expected, 0, 0, [&](const Image& out, int32_t x, int32_t y) {
    const Rgb16 colour = FromLumaChroma(static_cast<uint16_t>(At(out, 0, x, y)), At(out, 1, x, y), At(out, 2, x, y));
    for (uint32_t c = 0; c < 3; ++c)
      At(out, c, x, y) = static_cast<int16_t>(std::array{colour.r, colour.g, colour.b}[c]);
  });
  ExpectSame(Apply<CZelAfterGammaPonyProc>(RunWith(0, 10), in), expected);
  // The colour level decides alone: just below 10 the step rests, even with the highest luminance
  // level.
  EXPECT_EQ(Apply<CZelAfterGammaPonyProc>(RunWith(20, 9.99), in).get(), in.get());

  // Pure red and blue are the extremes of the colour differences. In an even picture smoothing
  // changes nothing, so what is lost here is lost by limits or rounding; 65535 is stored as -1 and
  // read back unsigned.
  for (const std::array<int, 4> pure : {std::array{65535, 0, 0, 0}, {0, 0, 65535, 0}}) {
    const Image out = Apply<CZelAfterGammaPonyProc>(RunWith(0, 10), RandomPicture(12, 12, kZelColorModel_RGB, pure, 0));
    for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(static_cast<uint16_t>(At(out, c, 6, 6)), pure[c], 20);
  }
}

TEST(SmallRawNoise, KeepsEvenColoursAndGivesThemTheirLuminance) {
  // The fourth plane goes in as 2000 and must come out as the luminance: (1224 * 8000 + 2404 *
  // 2000 + 468 * 1500) / 4096 is 3735 without its fraction. The colours must not move, whatever
  // the level.
  const std::array<int, 4> colour{8000, 2000, 1500, 3735};
  const Image in = RandomPicture(40, 40, kZelColorModel_RGBPlus, {8000, 2000, 1500, 2000}, 0);
  for (const double level : {0.0, 20.0})
    ExpectSame(Apply<CZelSRAWNoiseReductionProc>(RunWith(level, level), in),
               RandomPicture(40, 40, kZelColorModel_RGBPlus, colour, 0));
}

TEST(SmallRawNoise, IsWeakerAtTheLowestQualityButNotFromAreaToArea) {
  const Image in = RandomPicture(40, 40, kZelColorModel_RGBPlus, {4000, 4000, 4000}, 100);
  // At quality 0 the levels 16 and 12 act like 4 and 8 at quality 1. The same run is used three
  // times, because a step that wrote the weaker levels back would be weaker still in the next
  // area.
  const test::FakeRun run = RunWith(16, 12, 0);
  for (int area = 0; area < 3; ++area)
    ExpectSame(Apply<CZelSRAWNoiseReductionProc>(run, in), Apply<CZelSRAWNoiseReductionProc>(RunWith(4, 8, 1), in));
}

template <class Step>
void ExpectAnySizeAndLevel(uint32_t model) {
  // A negative level and one that is no number count as 0, and one that is far too high counts as
  // 20.
  const std::pair<double, double> levels[] = {{-5, 0}, {std::nan(""), 0}, {1e300, 20}};  // and what they count as
  for (const uint32_t width : {1u, 2u, 5u, 8u, 9u, 25u, 26u, 40u}) {
    for (const uint32_t height : {1u, 4u, 8u, 25u, 33u}) {
      const Image in = RandomPicture(width, height, model, {}, 32768);
      for (const auto& [wild, tame] : levels) {
        // Both runs get the same picture and the same further settings, so a difference can only
        // come from the way the level is limited. The small sizes check that no filter needs more
        // pixels than there are.
        const test::FakeRun runs[] = {RunWith(wild, wild), RunWith(tame, tame)};
        for (const test::FakeRun& run : runs) Check(run->Set(prop::PurpleFringeCorrection, 1));
        ExpectSame(Apply<Step>(runs[0], in), Apply<Step>(runs[1], in));
      }
    }
  }
}

TEST(RawNoiseSteps, TakeAnySizeAndAnyLevel) {
  // Each step is given the colour model it works on, filled with samples from the whole 16-bit
  // range.
  ExpectAnySizeAndLevel<CZelInterpolateFullHQProc>(kZelColorModel_Mosaic);
  ExpectAnySizeAndLevel<CZelPonyProc>(kZelColorModel_Three);
  ExpectAnySizeAndLevel<CZelAfterGammaPonyProc>(kZelColorModel_RGB);
  ExpectAnySizeAndLevel<CZelSRAWNoiseReductionProc>(kZelColorModel_RGBPlus);
}

}  // namespace
}  // namespace zel
