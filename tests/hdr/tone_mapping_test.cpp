/*
 * Checks how merged light becomes a picture of 16-bit codes: the logarithm and power beneath it,
 * the adaptive logarithmic operator, vividness, the finishing curves, and the solver for Poisson's
 * equation. Small kernels run in place on single pixels; ToneMapper is run as a whole on a
 * generated scene with a bright window. Expected values come from a formula, from codes worked out
 * beforehand, or, for the solver, from how far the error falls.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "hdr/tone_mapping/finishing.h"
#include "hdr/tone_mapping/global_operators.h"
#include "hdr/tone_mapping/logarithm.h"
#include "hdr/tone_mapping/poisson.h"
#include "hdr/tone_mapping/retinex.h"
#include "hdr/tone_mapping/tone_mapper.h"
#include "hdr/tone_mapping/vividness.h"
#include "tests/support/raw_photo.h"

namespace zel::hdr {
namespace {

using Codes = std::array<uint16_t, 3>;
// Shows one pixel as a row of length 1 in three planes. The pointers lead into `pixel` itself, so
// the kernels change it in place and it has to outlive the row.
Rows3<uint16_t> RowOf(Codes& pixel) { return {&pixel[0], &pixel[1], &pixel[2]}; }

TEST(ToneMapping, HasTheLogarithmAndPowerOfTheLibrary) {
  for (double x = -600; x < 600; x += 0.377) {
    // Exp is compared by ratio, since its values run from about 1e-261 to 1e260, and Log by
    // difference. Beyond about 709 the library's exp overflows, so the range stops at 600.
    EXPECT_NEAR(Exp(x) / std::exp(x), 1, 1e-12) << x;
    EXPECT_NEAR(Log(std::exp(x)), x, 1e-12) << x;
  }
}

TEST(ToneMapping, MapsGreysAlongTheAdaptiveLogarithm) {
  constexpr int32_t kCount = 41;
  const ZelHdrImage image({kCount, 1});
  double logarithms = 0;
  for (int32_t x = 0; x < kCount; ++x) {
    for (int c = 0; c < 3; ++c) image[0][c][x] = x == 0 ? 0 : std::exp2(x / 3.0);
    // The small addend keeps the logarithm of the black first pixel finite; without it the average
    // would be 0 and every division by it useless.
    logarithms += std::log(image[0].red[x] + 0.0001);
  }
  const double average = std::exp(logarithms / kCount), peak = image[0].red[kCount - 1] / average;
  const ColourPicture picture = ApplyAdaptiveLogOperator(image, image, 2);
  for (int32_t x = 0; x < kCount; ++x) {
    // At the peak l equals `peak`, the middle term is log(8 + 2), and the quotients cancel to a
    // light of exactly 1. For the black pixel l is 0: the middle term becomes infinite, log(1) is
    // 0, and the light is 0.
    const double l = image[0].red[x] / average,
                 light = std::log(l + 1) / std::log(8 * peak / l + 2) / std::log10(peak + 1);
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(picture[0][c][x], 65535 * test::CodeOfLight(light), 2) << x;
  }
}

TEST(ToneMapping, MakesColoursVividByTheirHue) {
  // Worked out term by term, apart from the kernel: skin, between red and yellow, green, blue, purple, paler, greys.
  const struct {
    Codes in;
    int32_t strength;
    Codes out;
  } cases[] = {{{50000, 36000, 30000}, 100, {52857, 32894, 24339}}, {{30000, 27000, 18000}, 100, {33210, 27905, 11988}},
               {{9000, 16000, 12000}, 66, {7693, 17528, 11908}},    {{35000, 45000, 62000}, 33, {32614, 43605, 62289}},
               {{42000, 25000, 33000}, 100, {45499, 18162, 31026}}, {{20000, 10000, 24000}, -60, {18838, 12528, 21362}},
               {{31111, 31111, 31111}, 100, {31111, 31111, 31111}}, {{0, 0, 0}, 100, {0, 0, 0}}};
  // Taken by value, because the row is changed in place and the cases are const.
  for (auto [pixel, strength, expected] : cases) {
    ApplyVividnessRow(RowOf(pixel), 1, strength);
    EXPECT_EQ(pixel, expected);
  }
}

TEST(ToneMapping, LeavesWallsWhite) {
  // Nearly grey, as the light of a sensor is: with a faint tint of any hue.
  for (const int faint : {0, 1, 2})
    for (const int other : {0, 1, 2})
      for (const int32_t grey : {6000, 20000, 40000, 60000}) {
        Codes pixel;
        pixel.fill(static_cast<uint16_t>(grey));
        // If both indices name the same channel it gets 90, otherwise one gets 60 and another 30.
        // The spread is thus 90 or 60, and at full strength it may grow to 270 or 180 at most.
        pixel[faint] += 60, pixel[other] += 30;
        const auto [low, high] = std::ranges::minmax(pixel);
        ApplyVividnessRow(RowOf(pixel), 1, 100);
        const auto [least, most] = std::ranges::minmax(pixel);
        EXPECT_LE(most - least, 3 * (high - low)) << grey << ' ' << faint << other;
      }
}

TEST(ToneMapping, FinishesWithItsCurvesAndMatrix) {
  const auto through = [](const CodeCurve& curve, Codes codes) {
    curve.Apply(codes.data(), codes.data(), 3);
    return codes;
  };
  EXPECT_EQ(through(CodeCurve::Brightness(0), {8224, 32896, 65535}), (Codes{3084, 12850, 65535}));
  EXPECT_EQ(through(CodeCurve::Brightness(0.25), {0, 8224, 12336}), (Codes{0, 5140, 7774}));
  EXPECT_EQ(through(CodeCurve::Slope(45), {0, 32767, 40000}), (Codes{0, 32767, 39999}));
  // The distance from the middle of the range grows by half: 16384 lies 16384 below 32768 and ends
  // 24576 below it, at 8192. What would leave the range stops at its ends.
  EXPECT_EQ(through(CodeCurve::Contrast(100), {16384, 49152, 65535}), (Codes{8192, 57343, 65535}));
  EXPECT_EQ(through(CodeCurve::Contrast(60000), {16384, 49152, 65535}), (Codes{0, 65535, 65535}));
  Codes pixel{50001, 20002, 10003};
  SaturationControl(0).Apply(RowOf(pixel), 1);
  // Without saturation only the luminance is left: 0.299 * 50001 + 0.587 * 20002 + 0.114 * 10003 =
  // 27831.8, cut to 27831.
  EXPECT_EQ(pixel, (Codes{27831, 27831, 27831}));
}

// The codes were worked out apart from the kernels.
TEST(ToneMapping, KeepsTheLightOfItsLayers) {
  // The luminance starts as an empty range, least above most, so that the first pixel joined sets
  // both ends.
  ZelHdrMergeResult merged{.image = ZelHdrImage({96, 64}), .luminance = {HUGE_VAL, 0}, .frameCount = 2};
  for (int32_t y = 0; y < 64; ++y)
    for (int32_t x = 0; x < 96; ++x) {
      const bool window = x > 60 && y > 20 && y < 45;
      // The light doubles every 12 columns, carries a pattern of patches at 1, 1.4 and 1.8 times,
      // and is 40 times brighter in the window. This gives the mapper a slope, fine detail and a
      // hard edge at once.
      const double light = std::exp2(x / 12.0) * (1 + 0.4 * ((x / 5 + y / 7) % 3)) * (window ? 40 : 1);
      const std::array colour{100 * light, 80 * light, (60 + y) * light};
      for (int c = 0; c < 3; ++c) merged.image[y][c][x] = colour[c];
      const double luminance = 0.299 * colour[0] + 0.587 * colour[1] + 0.114 * colour[2];
      merged.luminance = Range<double>::Join(merged.luminance, {luminance, luminance});
    }
  // The mapper takes the merged picture over and serves all the cases below, so a result may not
  // depend on the settings asked for before.
  ToneMapper mapper(std::move(merged));
  const auto map = [&](uint16_t compression, uint16_t smoothness) {
    const auto image = mapper.ApplyHdrToneMapping({50, 50, 0, compression, smoothness, 0}, ToneQuality::Full, {});
    return ColourPicture::Of(*image, ValidAreaOf(*image));
  };
  const struct {
    uint16_t compression, smoothness;
    Codes wall, window;
  } cases[] = {{0, 0, {7174, 6217, 6711}, {45540, 41177, 43429}},
               {100, 0, {6617, 5365, 5993}, {32281, 26536, 29420}},
               {100, 40, {1145, 988, 1069}, {18108, 15199, 16664}}};
  for (const auto& [compression, smoothness, wall, window] : cases) {
    // Column 40 of row 30 is wall and column 70 window. Compression brings them closer: in red
    // 45540 / 7174 is 6.3 without it, and 32281 / 6617 is 4.9 with it.
    const ColourPicture picture = map(compression, smoothness);
    for (int c = 0; c < 3; ++c) {
      EXPECT_NEAR(picture[30][c][40], wall[c], 2) << compression << ", " << smoothness;
      EXPECT_NEAR(picture[30][c][70], window[c], 2) << compression << ", " << smoothness;
    }
  }
  const auto detail = ComputeDetailLayer(map(0, 0), {});
  EXPECT_NEAR(detail[30][40], 26402, 2);
  EXPECT_NEAR(detail[30][61], 38074, 2);
  EXPECT_NEAR(detail[60][90], 37766, 2);
}

TEST(ToneMapping, SolvesBetterWithMoreIterations) {
  for (const int32_t side : {12, 70}) {
    const OwnedPlane<float> smooth(side + 3, side), wanted(side + 3, side);
    const auto eachPixel = [&](auto work) {
      for (int32_t y = 0; y < side; ++y)
        for (int32_t x = 0; x < side + 3; ++x) work(x, y);
    };
    // Neighbours beyond the edge repeat the edge pixel, so adding a constant to a solution leaves
    // its Laplacian as it was. That is why the test compares residuals and not the solution with
    // `smooth`.
    const auto laplacian = [](Plane<const float> plane, int32_t x, int32_t y) {
      return plane.ClampedRow(y - 1)[x] + plane.ClampedRow(y + 1)[x] + plane[y][ClampIndex(x - 1, plane.width())] +
             plane[y][ClampIndex(x + 1, plane.width())] - 4 * plane[y][x];
    };
    eachPixel([&](int32_t x, int32_t y) { smooth[y][x] = std::sin(x * 0.2f) * std::cos(y * 0.13f); });
    // Needs a pass of its own: the Laplacian reads the row below, which the pass before has to
    // have filled.
    eachPixel([&](int32_t x, int32_t y) { wanted[y][x] = laplacian(smooth, x, y); });
    const auto residualOf = [&](Plane<const float> solution) {
      double squares = 0;
      eachPixel([&](int32_t x, int32_t y) { squares += std::pow(wanted[y][x] - laplacian(solution, x, y), 2); });
      return std::sqrt(squares);
    };
    const auto zeros = OwnedPlane<float>::Filled(side + 3, side, 0);
    // The residual of zeros is the size of `wanted` itself. One iteration must take off a tenth of
    // it and 50 must leave less than a hundredth.
    EXPECT_LT(residualOf(SolvePoissonMultigrid(wanted, 1, {})), 0.9 * residualOf(zeros)) << side;
    EXPECT_LT(residualOf(SolvePoissonMultigrid(wanted, 50, {})), 0.01 * residualOf(zeros)) << side;
    const auto flat = SolvePoissonMultigrid(zeros, 5, {});
    EXPECT_TRUE(std::ranges::equal(flat.samples(), zeros.samples()));
  }
}

}  // namespace
}  // namespace zel::hdr
