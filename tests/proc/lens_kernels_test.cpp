// The kernels of the lens corrections at their limits; tests/api shows what they do to photos.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "camera/model_table.h"
#include "proc/lens/deconvolution.h"
#include "proc/lens/radial_gain.h"
#include "proc/lens/radial_shift.h"
#include "proc/lens/resampling.h"
#include "proc/lens/vignetting.h"
#include "tests/support/fake_run.h"

using namespace zel;
using namespace zel::test;

namespace {

// Without a byte to spare, so that the sanitizers see any step beyond it.
template <class T>
struct Samples {
  // Seed 0 leaves all samples at zero; other seeds give repeatable noise over the range of T.
  Samples(int32_t width, int32_t height, uint32_t seed = 0)
      : width(width), height(height), values(size_t(width) * size_t(height)) {
    std::minstd_rand random(seed);
    for (T& value : values) value = seed == 0 ? 0 : static_cast<T>(random() >> 8);
  }
  // The plane points into values and has no padding between rows, so it is valid only as long as
  // this object.
  Plane<T> plane() { return {values.data(), static_cast<ptrdiff_t>(width * sizeof(T)), width, height}; }

  int32_t width, height;
  std::vector<T> values;
};

// A rectangle too large to exclude any point a test can reach.
constexpr tagZelFRect kEverywhere{-1e9, -1e9, 2e9, 2e9};

template <class T>
void ExpectBothFormsAgree(int32_t width, int32_t height, int32_t count, double slope) {
  // The scale falls with the square of the index, for example to 0.975 at 50, so the mapping is
  // curved and not just turned.
  const RadialTable barrel(100, 0.5, [](size_t i) { return 1 - 1e-5 * static_cast<double>(i * i); });
  // The 301 columns run from -150 to about 147 around the centre, while the frame ends at 140 on
  // both sides. Each row therefore holds points outside the frame, and with the small sources many
  // outside the picture too.
  const PictureMapping mapping{.start = {-150, -40},
                               .column = {0.99, slope},
                               .row = {-slope, 0.99},
                               .frame = {-140, -50, 280, 100},
                               .scales = barrel.lookup(),
                               .centre = {width / 2.0, height / 2.0},
                               .pixels = {1, 1},
                               .seen = kEverywhere};
  std::vector<Samples<T>> from, wide, plain;
  // One target starts with noise and the other with zeros, so a pixel that either form fails to
  // write shows up as a difference.
  for (int32_t c = 0; c < count; ++c)
    from.emplace_back(width, height, c + 1), wide.emplace_back(301, 50, 9), plain.emplace_back(301, 50);
  using enum Interpolation;
  for (const auto& [wideForm, plainForm] : {std::pair{SixTaps, SixTapsPlain}, {Bilinear, BilinearPlain}}) {
    for (auto* to : {&wide, &plain}) {
      MappedPlanes<T> planes{.from = {}, .to = {}, .count = count};
      for (size_t c = 0; c < from.size(); ++c) planes.from[c] = from[c].plane(), planes.to[c] = (*to)[c].plane();
      SampleMappedRows(planes, mapping, to == &wide ? wideForm : plainForm, 0, 50);
    }
    for (size_t c = 0; c < from.size(); ++c) EXPECT_EQ(wide[c].values, plain[c].values) << width << " x " << height;
  }
}

TEST(Resampling, TheWideFormRepeatsThePlainOneAtAnySize) {
  // The sizes go down to a single pixel, where six taps reach past the picture on both sides.
  for (const auto& [width, height] : {std::pair{240, 60}, {8, 6}, {7, 40}, {5, 5}, {1, 1}}) {
    for (const double slope : {0.0, -0.03, 0.1, 0.6}) {  // the wide forms fetch in other ways at steep ones
      ExpectBothFormsAgree<uint16_t>(width, height, 3, slope);
      ExpectBothFormsAgree<uint16_t>(width, height, 4, slope);
      ExpectBothFormsAgree<uint8_t>(width, height, 3, slope);
    }
  }
}

TEST(Resampling, SixTapsKeepFineDetailThatALinearMixSoftens) {
  const auto wave = [](double x, double y) { return 30000 + 10000 * std::sin(x) * std::cos(0.8 * y); };
  Samples<uint16_t> from(40, 40), to(20, 20);
  for (int32_t y = 0; y < 40; ++y)
    for (int32_t x = 0; x < 40; ++x) from.plane()[y][x] = static_cast<uint16_t>(wave(x, y));
  // All mapped points lie between 4.7 and 26.9 across and 8.2 and 30.5 down, so six taps stay
  // inside the 40 x 40 source and borders add no error.
  const PictureMapping mapping{.start = {8.5, 8.2},
                               .column = {0.97, 0.2},
                               .row = {-0.2, 0.97},
                               .frame = kEverywhere,
                               .scales = {},
                               .centre = {},
                               .pixels = {1, 1},
                               .seen = kEverywhere};
  const auto worstError = [&](Interpolation interpolation) {
    // Each target pixel is compared with the wave at the exact point it was mapped from, so the
    // error is that of interpolation and rounding alone.
    SampleMappedRows<uint16_t>({{from.plane()}, {to.plane()}, 1}, mapping, interpolation, 0, 20);
    double worst = 0;
    for (int32_t y = 0; y < 20; ++y)
      for (int32_t x = 0; x < 20; ++x)
        worst = std::max(worst, std::abs(to.plane()[y][x] - wave(mapping.PointOf(x, y).x, mapping.PointOf(x, y).y)));
    return worst;
  };
  // The wave swings by 10000, so six taps may miss it by 5 percent at most, while the linear mix
  // must be off by more than 15 percent somewhere.
  EXPECT_LT(worstError(Interpolation::SixTaps), 500);
  EXPECT_GT(worstError(Interpolation::Bilinear), 1500);
}

TEST(RadialShift, StaysInsideThePlaneWhateverTheTable) {
  // The huge shifts point far outside the plane, and NaN must not turn into an index.
  for (const double shift : {0.0, 1e30, -1e30, std::nan("")})
    for (const auto& [width, height] : {std::pair{2, 2}, {301, 3}}) {
      const RadialTable table(2, 1, [shift](size_t) { return shift; });
      Samples<uint16_t> from(width, height, 1), to(width, height);
      for (uint16_t& value : from.values) value /= 2;
      for (int32_t y = 0; y < height; ++y)
        ShiftRowRadially({table.lookup(), {1, 1}, 0}, from.plane(), y, to.plane()[y], nullptr);
      if (width > 2) {
        // The negated comparison is true for 0 and also for NaN, so both must leave the samples
        // unchanged, while shifts of 1e30 either way must change them. In the plane of width 2
        // only the memory access is put to the test.
        EXPECT_EQ(to.values == from.values, !(std::abs(shift) > 0)) << shift;
      }
    }
}

TEST(RadialGain, CountsFromBlackAndStopsAtTheLimits) {
  const float gains[] = {2, 2, 2, 16384, 16384};
  int16_t mosaic[] = {600, 600, 400, 30000, -30000};
  // Black alternates between 500 and 100 along the row, and the gain works on the distance from
  // it: 600 becomes 500 + 2 * 100 = 700, but 100 + 2 * 500 = 1100 at the next sample. A value
  // below black moves further down, from 400 to 300. Input and output may be the same row.
  ApplyGainsAboveBlack(gains, mosaic, mosaic, 5, 500, 100);
  EXPECT_EQ(std::to_array(mosaic), (std::array<int16_t, 5>{700, 1100, 300, 32767, -32768}));
  uint16_t colour[] = {100, 40000, 0, 65535, 0};
  // Here the gain counts from zero: 40000 doubled stops at 65535, and 0 stays 0 even with a gain
  // of 16384.
  ApplyGains(gains, colour, colour, 5);
  EXPECT_EQ(std::to_array(colour), (std::array<uint16_t, 5>{200, 65535, 0, 65535, 0}));
}

TEST(Vignetting, LeavesWhatItsTableCallsDarkAndPicturesOfOthers) {
  FakeRun run{
      {kZelPropertyVignettingCorrection, 100.0}, {kZelPropertyModelID, 0x80000355u}, {kZelPropertyPixelPitch, 60000u}};
  const auto picture = CZelImage::Create({64, 4}, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < 4; ++c) std::fill_n(picture->Samples<uint16_t>(c)[0], 64, 1000);
  EXPECT_EQ(MakeZel<CZelVignettingCorrectionProc>(run)->Execute(picture.get()), kZelError_NotInitialized) << "no table";

  std::vector<int32_t> light(14000);
  // Only the first 300 entries hold light; the rest are 0. Column 10 falls on the first part and
  // is doubled, while column 60 falls on the zeros and keeps its 1000.
  std::fill_n(light.begin(), 300, 500000);
  run->processData()
      ->slot(ZelCacheSlot::VignettingTable)
      .SetObject(CZelData::CreateFrom(light.data(), 4 * light.size()));
  const auto step = MakeZel<CZelVignettingCorrectionProc>(run);
  ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
  for (uint32_t c = 0; c < 4; ++c) {
    EXPECT_EQ(step->outputImage()->Samples<uint16_t>(c)[0][10], 2000);
    EXPECT_EQ(step->outputImage()->Samples<uint16_t>(c)[0][60], 1000);
    // The step writes to a picture of its own, so the input still holds its old samples.
    EXPECT_EQ(picture->Samples<uint16_t>(c)[0][10], 1000);
  }
}

TEST(Vignetting, OfRecentCompactCamerasAddsTheirOwnGainsAboutTheirOwnCentre) {
  std::array<double, 4096> gains;
  // The gain at entry i is 1 + i / 1000, so a result tells which entry was used.
  for (size_t i = 0; i < gains.size(); ++i) gains[i] = 1 + static_cast<double>(i) / 1000;
  FakeRun run{{kZelPropertyVignettingCorrection, 100.0},
              {kZelPropertyModelID, GetModelIdFromIndex(92)},
              {kZelPropertyFocalLength, 10.0},
              {kZelPropertyPixelPitch, 52833u},  // ten steps of the tables
              {kZelPropertyRecordedPixelPitch, 52833u},
              {kZelPropertyRunCenter, tagZelFPoint{9.5, 9.5}},
              {kZelPropertyHasVignettingCurve, 1u},
              {kZelPropertyVignettingGains, gains},
              {kZelPropertyLensCorrectionOffsets, std::array{20, 4, 0, 0, 0, 0, 0, 0}},
              {kZelPropertyVignettingCenterShift, std::array<int16_t, 4>{3, -1, 2, -2}}};
  // The same light everywhere doubles each sample, so differences along the row can come only from
  // the gains above.
  const std::vector<int32_t> light(14000, 500000);
  run->processData()
      ->slot(ZelCacheSlot::VignettingTable)
      .SetObject(CZelData::CreateFrom(light.data(), 4 * light.size()));
  const auto picture = CZelImage::Create({64, 32}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  std::fill_n(picture->Samples<uint16_t>(0)[11], 64, 1000);
  const auto step = MakeZel<CZelVignettingCorrectionProc>(run);
  ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
  const uint16_t* row = step->outputImage()->Samples<uint16_t>(0)[11];
  // Column 35 is the centre, where entry 0 adds nothing to the doubling. Columns 15 and 55 are 20
  // pixels away, at ten steps each entry 200, so 1000 * 2 * 1.2 = 2400 on both sides. An error in
  // the offset or the shift would make them unequal.
  EXPECT_EQ(row[35], 2000);
  EXPECT_EQ(row[15], 2400);
  EXPECT_EQ(row[55], 2400);
}

TEST(Deconvolution, AnyAreaGetsTheSameSamplesAndFullOnesStay) {
  constexpr int32_t kFull = 15000;
  for (const double sigma : {9.0, 1e300}) {
    LensBlur blur;
    blur.sigmas = {3, 4, 5, 6, 7, 8, sigma, sigma, sigma, sigma};
    const Deconvolution filter(blur, {0.006, {-2000, 50}, kFull}, 1);
    Samples<uint16_t> from(301, 171, 1), whole(301, 171), pieces(301, 171);
    // Leaves values up to 16383, so some samples lie above kFull and the rule for full ones gets
    // tested.
    for (uint16_t& value : from.values) value /= 4;
    ASSERT_EQ(filter.Restore(from.plane(), whole.plane(), {0, 0, 301, 171}), kZelError_None);
    // The three areas cover the 301 x 171 samples without overlap: columns 0 to 36, then the top 3
    // rows of the rest, then what remains. Two of them reach beyond the plane and have to be cut
    // to it.
    for (const Rect& area : {Rect{-5, -5, 42, 500}, Rect{37, 0, 500, 3}, Rect{37, 3, 264, 168}})
      ASSERT_EQ(filter.Restore(from.plane(), pieces.plane(), area), kZelError_None);
    EXPECT_EQ(pieces.values, whole.values);
    // Without this check a filter that does nothing would pass the comparison above.
    EXPECT_NE(whole.values, from.values);
    // Full samples come back exactly, and sharpening may not lift any other sample beyond full.
    for (size_t i = 0; i < from.values.size(); ++i)
      ASSERT_TRUE(from.values[i] >= kFull ? whole.values[i] == from.values[i] : whole.values[i] <= kFull) << i;

    Samples<uint16_t> cell(2, 2, 1), restored(2, 2);  // each colour plane is flat
    ASSERT_EQ(filter.Restore(cell.plane(), restored.plane(), {0, 0, 2, 2}), kZelError_None);
    EXPECT_EQ(restored.values, cell.values);
  }
}

// A sky above a wall, so bright that it fills the green of the sensor, but not red and blue.
TEST(Deconvolution, LeavesNoDarkSeamBesideFullLight) {
  constexpr int32_t kFull = 15000, kWall = 1600;
  for (const double sigma : {1.0, 2.2, 4.0}) {
    Samples<uint16_t> from(96, 80), to(96, 80);
    // Samples with an even x + y take all of the light and the others 0.4 of it, in the
    // checkerboard of a colour mosaic.
    const auto part = [](int32_t x, int32_t y) { return (x + y) % 2 == 0 ? 1.0 : 0.4; };
    for (int32_t y = 0; y < 80; ++y)
      for (int32_t x = 0; x < 96; ++x) {
        // A hard edge at row 39.5 blurred with sigma: close to 1 far above it, a half on it and
        // close to 0 below. At the top the light is 31600, so the brighter samples are cut at
        // 15000 while the others reach 12640.
        const double sky = std::erfc((y - 39.5) / sigma / std::numbers::sqrt2) / 2;
        from.plane()[y][x] = RoundToInt<uint16_t>(std::min<double>(part(x, y) * (kWall + 2 * kFull * sky), kFull));
      }
    LensBlur blur;
    // The blur is stated as 6 times the sigma in pixels that was used to draw the edge.
    blur.sigmas.fill(6 * sigma);
    const Deconvolution filter(blur, {0.006, {47.5, 39.5}, kFull}, 1);
    ASSERT_EQ(filter.Restore(from.plane(), to.plane(), {0, 0, 96, 80}), kZelError_None);
    for (int32_t y = 0; y < 80; ++y)
      for (int32_t x = 0; x < 96; ++x)
        ASSERT_GT(to.plane()[y][x], 0.95 * kWall * part(x, y)) << sigma << ": " << x << ", " << y;
  }
}

TEST(Deconvolution, DeepensATwigBeforeFullLight) {
  constexpr int32_t kFull = 15000;
  Samples<uint16_t> from(96, 80), to(96, 80);
  // The twig is darkest at column 48 with 0.6 of full light, or 9000. Three columns away the
  // formula exceeds 1 and is cut, so just columns 46 to 50 lie below full and the filter has to
  // work beside clipped samples.
  for (int32_t y = 0; y < 80; ++y)
    for (int32_t x = 0; x < 96; ++x)
      from.plane()[y][x] = RoundToInt<uint16_t>(std::min(2 - 1.4 * std::exp(-(x - 48) * (x - 48) / 18.0), 1.0) * kFull);
  LensBlur blur;
  blur.sigmas.fill(12);
  const Deconvolution filter(blur, {0.006, {47.5, 39.5}, kFull}, 1);
  ASSERT_EQ(filter.Restore(from.plane(), to.plane(), {0, 0, 96, 80}), kZelError_None);
  EXPECT_LT(to.plane()[40][48], 0.4 * kFull);  // of 0.6
}

}  // namespace
