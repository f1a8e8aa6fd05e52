/*
 * Runs the white balance code on a made-up camera record and checks the levels for stored sets,
 * temperatures, clicks on grey, shifts and the colour wheel. Camera fills the record from one
 * locus of grey points, and Compute passes it to ZelComputeWhiteBalance, which may also write to
 * it. Levels are in the order red, green, green, blue and are multipliers, so they run opposite to
 * the ratios of the locus. The later tests call the helpers for blending, preparing and inverting
 * directly.
 */
#include "colour/white_balance/white_balance.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "camera/model_table.h"
#include "colour/white_balance/white_balance_levels.h"

using namespace zel;

namespace {

// A camera's locus from 10900 to 2412 K: kelvin, ratio of R, ratio of B.
constexpr int32_t kLocus[kZelWbTempRows][3] = {
    {10900, 482, 1125}, {10000, 495, 1097}, {8300, 519, 1034}, {7000, 551, 964}, {6000, 588, 893},
    {5600, 610, 859},   {5200, 630, 824},   {4700, 668, 767},  {4200, 716, 704}, {3800, 776, 646},
    {3500, 832, 589},   {3200, 896, 537},   {3000, 928, 511},  {2800, 964, 480}, {2412, 1108, 404}};

ZelWbRecord Camera(bool newForm = false) {
  ZelWbRecord record{};
  for (int i = 0; i < kZelWbTempRows; ++i) {
    const auto& [kelvin, r, b] = kLocus[i];
    // The first two members are keys derived from the ratios, so they have to be computed with the
    // same functions that the code under test uses.
    record.temperatures[i] = {WbNormDiff(r, b), WbNormSum(r, b), r, b, kelvin};
  }
  for (int set = 0; set < 8; ++set) {
    // Red rises and blue falls by one from set to set, so the red level alone tells which set was
    // taken.
    const int16_t levels[4] = {static_cast<int16_t>(1500 + set), 1024, 1024, static_cast<int16_t>(1400 - set)};
    std::copy(levels, levels + 4, record.sets[set]);
  }
  const int16_t references[3][4] = {{2100, 1024, 1024, 1200}, {1800, 1024, 1024, 1500}, {1300, 1024, 1024, 2300}};
  // Source and target are the same, so the record describes a camera that is matched to itself.
  std::memcpy(record.sourceSets, references, sizeof references);
  std::memcpy(record.targetSets, references, sizeof references);
  record.keyRatio = 1024;
  record.levelBase = 1024;
  record.outputBase = 1024;
  record.form = newForm ? int16_t{-32768} : int16_t{0};
  record.shiftSteps[0] = 500;
  record.shiftSteps[1] = 2070;
  record.shiftSteps[2] = 2081;
  return record;
}

using Levels = std::array<uint16_t, 4>;

// The record cannot be const: a call replaces a brightness of 0 in it, for example. A failed call
// is reported here and the companion levels are dropped. The clicks are the samples of a click or,
// for a carried-over balance, the levels to convert.
Levels Compute(ZelWbRecord& record, uint32_t mode, uint32_t parameter = 0, std::array<int32_t, 4> clicks = {},
               ZelWbRecord* other = nullptr) {
  Levels levels{}, companion{};
  EXPECT_TRUE(ZelComputeWhiteBalance(levels.data(), companion.data(), &record, other, {mode, parameter, clicks}));
  return levels;
}

TEST(WhiteBalance, TemperaturesBecomeTheLevelsOfTheLocus) {
  ZelWbRecord record = Camera();
  // A level is 1024 * 1024 divided by the ratio in the locus, rounded down. The row for 2800 K has
  // 964 and 480, which gives 1087 and 2184.
  EXPECT_EQ(Compute(record, kZelWbMode_Temperature, 2800), (Levels{1087, 1024, 1024, 2184}));
  EXPECT_EQ(Compute(record, kZelWbMode_Temperature, 5200), (Levels{1664, 1024, 1024, 1272}));
  EXPECT_EQ(Compute(record, kZelWbMode_Temperature, 7000), (Levels{1903, 1024, 1024, 1087}));
  for (uint32_t kelvin = 2500; kelvin <= 10000; kelvin += 100) {
    int32_t levels[4], there = 0;
    ZelKelvinToWbLevels(levels, &there, &record, kelvin);
    // Most of these temperatures lie between two rows, so the way there and back is only close.
    // The allowance of 1.5 percent is 37 K at 2500 K and 150 K at 10000 K.
    EXPECT_NEAR(there, kelvin, kelvin * 0.015);
  }
}

TEST(WhiteBalance, EveryModeTakesItsStoredSet) {
  ZelWbRecord record = Camera();
  // The numbers of the modes do not follow the order of the sets: mode 4 takes set 2 and mode 5
  // takes set 1.
  const std::pair<uint32_t, int> modes[] = {{0, 0}, {4, 2}, {5, 1}, {6, 3}, {7, 5}, {8, 6}, {9, 7}, {11, 4}};
  for (const auto& [mode, set] : modes) {
    EXPECT_EQ(Compute(record, mode)[0], 1500 + set) << mode;
  }
  EXPECT_EQ(record.brightness, 1024);  // 0 stands for it
  Levels levels{}, companion{};
  for (uint32_t mode : {10u, 14u, 0xFFFFFFFFu}) {
    EXPECT_FALSE(ZelComputeWhiteBalance(levels.data(), companion.data(), &record, nullptr, {mode}));
  }
}

TEST(WhiteBalance, AClickOnGreyMakesItGrey) {
  for (bool newForm : {false, true}) {
    ZelWbRecord record = Camera(newForm);
    // These are the ratios of the locus at 5200 K. A grey surface seen with them has to come out
    // with three equal channels, so level times sample is compared with green, which is 1024 in
    // the sample.
    const std::array<int32_t, 4> sampled{630, 1024, 1024, 824};
    const Levels levels = Compute(record, kZelWbMode_ClickSamples, 0, sampled);
    const double green = levels[1] * 1024.0;
    EXPECT_NEAR(levels[0] * 630.0 / green, 1, 0.005);
    EXPECT_NEAR(levels[3] * 824.0 / green, 1, 0.005);
  }
  ZelWbRecord record = Camera(true);
  // A click without samples would mean dividing by zero; the result is four equal levels instead.
  EXPECT_EQ(Compute(record, kZelWbMode_ClickSamples), (Levels{1280, 1280, 1280, 1280}));
}

TEST(WhiteBalance, CarryingOverBetweenEqualCamerasKeepsTheColour) {
  ZelWbRecord a = Camera(), b = Camera();
  // The second six values repeat the first six, so the knots map each colour to itself.
  const int16_t knots[12] = {896, 537, 630, 824, 522, 1018, 896, 537, 630, 824, 522, 1018};
  std::copy(knots, knots + 12, a.knots);
  std::copy(knots, knots + 6, a.carryKnots);
  // The copy has to come after the knots are filled, or the two cameras would differ.
  b = a;
  const Levels levels = Compute(a, kZelWbMode_CarriedOver, 0, {1664, 1024, 1024, 1272}, &b);
  EXPECT_NEAR(levels[0], 1664, 12);
  EXPECT_NEAR(levels[3], 1272, 12);
}

TEST(WhiteBalance, TheColourWheelKeepsTheBrightness) {
  const uint16_t in[4] = {1024, 1024, 1024, 1024};
  uint16_t out[4];
  ZelColorWheelWb(out, in, 123, 0, 39);
  // With a strength of 0 the hue has no say and grey stays grey.
  for (uint16_t level : out) EXPECT_NEAR(level, 1024, 1);
  for (uint32_t hue : {0u, 60u, 137u, 240u, 359u, 4095u}) {
    ZelColorWheelWb(out, in, hue, 300, 39);
    // The factors are the luminance weights of Rec. 709. The colour may change but the weighted
    // sum may not, also for a hue beyond a full circle.
    EXPECT_NEAR(0.2126 * out[0] + 0.7152 * out[1] + 0.0722 * out[3], 1024, 3) << hue;
  }
  ZelColorWheelWb(out, in, 0, 300, 39);
  EXPECT_GT(out[0], out[1]);  // red
}

TEST(WhiteBalance, ShiftsMoveAlongAndAcrossTheLocus) {
  ZelWbRecord record = Camera();
  const int32_t daylight[4] = {1664, 1024, 1024, 1272};
  // One call for both ways of shifting; the newer one has no use for the model.
  const auto shift = [&](double tint, double temperature, bool legacy, uint32_t model) {
    std::array<int32_t, 4> out{};
    const uint32_t done = legacy ? ZelShiftWbLevelsLegacy(out.data(), daylight, &record, tint, temperature, model)
                                 : ZelShiftWbLevels(out.data(), daylight, &record, tint, temperature);
    EXPECT_EQ(done, 1u);
    return out;
  };
  for (const auto& [legacy, index] : {std::pair{false, 0u}, {true, 0u}, {true, 64u}, {true, 80u}}) {
    const uint32_t model = GetModelIdFromIndex(index);
    const auto still = shift(0, 0, legacy, model);
    // A shift may also change green, so red and blue are first scaled to a green of 1024.
    EXPECT_NEAR(still[0] * 1024.0 / still[1], 1664, 20) << legacy;
    EXPECT_NEAR(still[3] * 1024.0 / still[1], 1272, 20) << legacy;
    const auto up = shift(0, 5, legacy, model), down = shift(0, -5, legacy, model);
    // The cross products compare red over green of the two results without a division, so a green
    // of 0 does no damage.
    EXPECT_GT(up[0] * down[1], down[0] * up[1]) << legacy;  // more red against colder light
    EXPECT_LT(up[3] * down[1], down[3] * up[1]) << legacy;
  }
  // Towards green: less red and less blue.
  EXPECT_EQ(shift(3, 0, false, 0), (std::array{1611, 1024, 1024, 1214}));
  // For this model the older way ends at the same blue as the newer one but takes a little more
  // red away, 1604 instead of 1611.
  EXPECT_EQ(shift(3, 0, true, GetModelIdFromIndex(80)), (std::array{1604, 1024, 1024, 1214}));
  const auto one = shift(1, 0, false, 0), half = shift(1.5, 0, false, 0), two = shift(2, 0, false, 0);
  // A shift of one and a half steps lies halfway between its neighbours, so fractions are not
  // rounded away.
  EXPECT_NEAR(half[0], (one[0] + two[0]) / 2, 2);
  // Values that no camera writes end at once and stay within the bounds.
  for (double tint : {1e9, -1e9, 1e300}) {
    for (double temperature : {0.0, 1e9, -1e9}) {
      for (bool legacy : {false, true}) {
        for (int32_t level : shift(tint, temperature, legacy, 0)) {
          EXPECT_GE(level, 0);
          EXPECT_LE(level, 16383);
        }
      }
    }
  }
}

TEST(WhiteBalance, RecordsOfRubbishDoNoHarm) {
  uint32_t state = 1;
  // Each third round uses records of zeros, the others pseudo-random bytes, and the odd rounds
  // prepare the record first. The generator starts from a constant, so a failure comes back in the
  // same round. No result is compared; the calls have to end without a crash.
  for (int round = 0; round < 300; ++round) {
    ZelWbRecord record, other;
    for (ZelWbRecord* r : {&record, &other}) {
      auto* bytes = reinterpret_cast<uint8_t*>(r);
      // The byte is taken from the top of the state, because the low bits of such a generator
      // repeat after a few steps. The state moves on only in rounds that use random bytes.
      for (size_t i = 0; i < sizeof *r; ++i)
        bytes[i] = round % 3 == 0 ? 0 : static_cast<uint8_t>((state = state * 1664525 + 1013904223) >> 24);
    }
    if (round % 2) ZelPrepareWbRecord(&record);
    const int32_t click = static_cast<int32_t>(state);
    // The range includes mode 10, which is refused, so the early way out is run with these records
    // too.
    for (uint32_t mode = 0; mode <= 13; ++mode) {
      uint16_t levels[4] = {1, 2, 3, 4}, companion[4];
      ZelComputeWhiteBalance(levels, companion, &record, &other,
                             {mode, state, {click, -click / 2, 0, 7}, 8, GetModelIdFromIndex(round % 4 ? 64 : 80)});
    }
    const int16_t values[4] = {static_cast<int16_t>(state), 0, -5, 3};
    uint16_t converted[4];
    ZelConvertWbLevels(converted, &record, values);
    int32_t out[4];
    const int32_t in[4] = {click, 0, -3, 70000};
    ZelShiftWbLevels(out, in, &record, 3.5, 11);
    for (uint32_t index : {5u, 64u, 80u})
      ZelShiftWbLevelsLegacy(out, in, &record, -2.5, 1e7, GetModelIdFromIndex(index));
  }
}

TEST(WhiteBalanceLevels, BlendsByWeight) {
  // Two weights of 0 give the middle instead of a division by zero.
  EXPECT_EQ(ZelBlendByWeights(10, 20, 0, 0), 15);
  EXPECT_EQ(ZelBlendByWeights(10, 20, 0, 7), 20);
  // With weights of 1 and 3 the result is (100 + 2700) / 4 = 700. The large weights give products
  // beyond 32 bits, 900 * 12000000, and must end at the same value.
  EXPECT_EQ(ZelBlendByWeights(100, 900, 4'000'000, 12'000'000), ZelBlendByWeights(100, 900, 1, 3));
  EXPECT_EQ(ZelBlendByWeights(0x40000, 0, 1, 1), 0x20000);
}

TEST(WhiteBalanceLevels, PreparingMapsTheStoredRowsThroughTheKnots) {
  ZelWbRecord record{};
  const int16_t knots[12] = {896, 537, 630, 824, 522, 1018, 448, 537, 315, 824, 261, 1018};  // R halves, B stays
  std::copy(knots, knots + 12, record.knots);
  // The keys are left at 0, as preparing derives them from the mapped ratios.
  for (int i = 0; i < kZelWbTempRows; ++i) record.storedRows[i] = {0, 0, kLocus[i][1], kLocus[i][2], kLocus[i][0]};
  ZelPrepareWbRecord(&record);
  for (int i = 0; i < kZelWbTempRows; ++i) {
    EXPECT_NEAR(record.temperatures[i].redRatio, kLocus[i][1] / 2.0, 1);
    EXPECT_NEAR(record.temperatures[i].blueRatio, kLocus[i][2], 1);
    EXPECT_EQ(record.temperatures[i].temperature, kLocus[i][0]);
    // For row 0 the index is held at 0, so that row is compared with itself.
    EXPECT_GE(record.temperatures[i].aKey, record.temperatures[std::max(i - 1, 0)].aKey);
  }
  // The middle knot, 630 and 824, is the row of 5200 K before the mapping, so its temperature has
  // to be found again.
  EXPECT_NEAR(record.keyTemperatures[1], 5200, 60);
}

TEST(WhiteBalanceLevels, InverseTableFindsWhereALevelIsReached) {
  int32_t rising[256];
  for (int i = 0; i < 256; ++i) rising[i] = (i + 1) * 4;
  uint32_t out[256];
  ZelBuildInverseLevelTable(out, rising, 0);
  EXPECT_EQ(out[0], 0u);
  // A straight ramp has a straight inverse: 212 for each entry, which makes 21200 at entry 100.
  EXPECT_EQ(out[100], 100u * 212);
  EXPECT_LE(out[255], 255u * 212);
}

}  // namespace
