// The sharpening of RAW data against its formulas, written out pixel by pixel, for blocks that use every switch.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <numeric>
#include <random>

#include "camera/model_table.h"
#include "image/image_array.h"
#include "proc/detail/sharpening/detail_operations.h"
#include "proc/detail/sharpening/photodiode_sharpening.h"
#include "proc/detail/sharpening/sharp_parameters.h"
#include "proc/detail/sharpening/sharpening_steps.h"
#include "proc/detail/work_planes.h"
#include "property/preset_records.h"
#include "property/process_wide.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"
#include "tests/support/temporary_folder.h"

namespace zel::test {
namespace {

// The taps are mostly lopsided so that a reversed or exchanged filter shows. Formulas repeats
// several of these values as plain numbers, such as the weights 90, 70, 9 and 31 and the limits
// 700 and -500, so a change here needs one there. The 10.9 is used as 10.
std::unique_ptr<ZelSharpeningBlock> BusyBlock() {
  auto block = std::make_unique<ZelSharpeningBlock>();
  ZelSharpeningBlock& b = *block;
  b.thresholdScale = 1.5, b.positiveGain = 1.25, b.negativeGain = 0.75;
  b.hHighWeight = 22, b.hBandWeight = 10.9, b.vHighWeight = 12, b.vBandWeight = 20;
  b.hWeight = 90, b.vWeight = 70, b.xWeight = 9, b.rapcWeight = 31;
  b.horizontalLowPass = {1, 1, 4, 6, 4, 2, 0}, b.verticalLowPass = {0, 1, 4, 6, 3, 1, 1};
  b.hHighPass = {0, 0, -1, 2, -1, 0, 0}, b.hBandPass = {-1, -1, 0, 3, 0, -1, 0};
  b.vHighPass = {0, 0, -2, 3, -1, 0, 0}, b.vBandPass = {0, -1, 0, 3, 0, -1, -1};
  b.horizontalHighPass = {-9, 0, -1, 20, -1, 0, -9}, b.xHighPass = {0, -1, 0, 2, 0, 0, -1};
  b.rapcHorizontal = {1, 0, 1, 2, 1, 0, 0}, b.rapcBlend = 3;
  b.rapcVertical[0] = {0, 0, 1, 2, 1, 0, 0}, b.rapcVertical[1] = {1, 1, 1, 1, 1, 1, 1};
  b.rapcVertical[2] = {0, 2, 1, 2, 1, 2, 1};
  b.rapcWide[0] = {1, 2, 3, 4, 3, 2, 1}, b.rapcWide[1] = {2, 0, 0, 1, 0, 0, 3};
  for (uint32_t i = 0; i < 1024; ++i) {
    b.hThreshold[i] = i / 100, b.vThreshold[i] = 3, b.xThreshold[i] = 20 - i / 60, b.rapcThreshold[i] = i % 5;
    b.amount[i] = 12 * i;
  }
  for (uint32_t i = 0; i < 16384; ++i) b.positiveLevelGain[i] = 60 + i % 200, b.negativeLevelGain[i] = 250 - i % 170;
  b.upperLimit = 700, b.lowerLimit = -500, b.positivePercent = 80, b.negativePercent = 130;
  b.rapcCurve = {0, 30, 1, 20, 4, 9, 900, 24, 1, 0, 1};
  b.vHighCurve = b.hBandCurve = {0, 32, 0, 16, 0, 3, 4000, 6, 0, 1, 0};
  b.vBandCurve = b.hHighCurve = {0, 40, 2, 8, 10, 5, 0, 13, 0, 0, 0};
  b.thresholdCurve = {{{10, 0}, {40, 0}, {25, 0}, {90, 0}}, 96};
  b.meanWeights = {1, 3, 5, 2, 0};
  return block;
}

// The tone table in a form that can be computed for any index. RunWith stores the same values, so
// the step and the formulas agree on them.
int32_t ToneEntry(int32_t index) { return index * 3 / 4; }

// Copies the bytes of the block, so switches must be set before this call. The table goes into the
// cache slot because the step reports missing data without it.
FakeRun RunWith(const ZelSharpeningBlock& block) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(&block);
  FakeRun run{{kZelPropertySharpnessMode, 1u}, {kZelPropertyModelSharpening, {bytes, bytes + sizeof block}}};
  auto table = CZelData::Create(131072 * 4);
  for (int32_t i = 0; i < 131072; ++i) StoreAs(table->data() + 4 * i, ToneEntry(i));
  run->processData()->slot(ZelCacheSlot::GainTable).SetObject(table);
  return run;
}

// A ramp along the row, which falls back every 9000 levels, plus noise below the given amount. The
// width is the seed, so the same arguments give the same picture.
CZelImage::Ref NoisyPlanes(tagZelSize size, uint32_t model, int32_t base, int32_t noise) {
  auto image = CZelImage::Create(size, model, kZelPixelOrder_Planar, true, 16);
  std::mt19937 random(size.width);
  const Plane<uint16_t> plane = LuminancePlane(*image);
  for (int32_t y = 0; y < plane.height(); ++y)
    for (int32_t x = 0; x < plane.width(); ++x)
      plane[y][x] = static_cast<uint16_t>(base + x * 37 % 9000 + static_cast<int32_t>(random() % 1000) * noise / 1000);
  return image;
}

// Computes single output pixels with functions built on functions: each Field asks the one below
// it for the samples it needs, and nothing is stored. That is slow, so the test looks at selected
// pixels. The block is held by reference and must outlive this object.
struct Formulas {
  using Field = std::function<int32_t(int32_t x, int32_t y)>;
  const ZelSharpeningBlock& b;
  Plane<const uint16_t> luminance, map;
  bool hdr, rowAbove;
  double scale;
  std::vector<uint16_t> radial;  // seen from (500.5, 30.5) in a photo of 1001 x 61

  // Coordinates outside the picture are reflected back in, so the filters can ask beyond the
  // edges.
  static int32_t Mirrored(Plane<const uint16_t> p, int32_t x, int32_t y) {
    return p.MirroredRow(y)[MirrorIndex(x, p.width())];
  }
  static int32_t Sum(const ZelSharpTaps& taps) { return std::accumulate(taps.begin(), taps.end(), 0); }
  // The result holds copies of the input function and the taps, since it outlives this call. Tap 3
  // is the centre. Taps of 0 are skipped, which also saves the whole chain of calls behind them.
  static Field Taps(Field in, ZelSharpTaps taps, bool vertical) {
    return [=](int32_t x, int32_t y) {
      int32_t sum = 0;
      for (int32_t i = -3; i <= 3; ++i)
        if (const int32_t tap = taps[static_cast<size_t>(i + 3)]) sum += tap * (vertical ? in(x, y + i) : in(x + i, y));
      return sum;
    };
  }
  // Divides by the sum of the taps plus more and limits the result to 14 bits. The sum must not be
  // 0.
  static Field Low(Field in, ZelSharpTaps taps, bool vertical, int32_t more = 0) {
    return [=, sum = Taps(in, taps, vertical)](int32_t x, int32_t y) {
      return std::clamp(sum(x, y) / (Sum(taps) + more), 0, 16383);
    };
  }
  // Three straight pieces applied to what is left of the magnitude above the threshold; the sign
  // comes back at the end. With slope1 32, threshold 20 and a value of 100, 80 remains and gives
  // 80 * 32 / 8 = 320, then 320 >> 2 = 80. A fine slope counts half a step more: 80 * 65 / 16 =
  // 325, then 81.
  static int32_t Curve(const ZelSharpGainCurve& c, int32_t value, int32_t threshold) {
    const int32_t i = std::clamp(std::abs(value) - threshold, 0, 65535), b1 = 128 * c.break1, b2 = 128 * c.break2;
    const auto rise = [](int32_t run, int32_t slope, int32_t unit, bool fine) {
      return fine ? run * (2 * slope + 1) / (2 * unit) : run * slope / unit;
    };
    const int32_t found = (i < b1   ? rise(i, c.slope1, 8, c.fine1)
                           : i < b2 ? rise(i - b1, c.slope2, 8, c.fine2) + 128 * c.start2
                                    : rise(i - b2, c.slope3, 4096, c.fine3) + 128 * c.start3) >>
                          2;
    return value > 0 ? found : -found;
  }

  // Measures how strongly the vertical band bends from column to column. The rows weigh 1, 2, 1,
  // or the row above counts four times, so both ways share the divisor 4 * 4 = 16.
  int32_t Activity(const Field& level, int32_t x, int32_t y) const {
    const Field band = Taps(level, {-1, -2, 1, 4, 1, -2, -1}, true);
    const auto bend = [&](int32_t u, int32_t v) {
      return std::abs((2 * (band(u, v) / 8) - band(u - 1, v) / 8 - band(u + 1, v) / 8) / 2);
    };
    const auto row = [&](int32_t v) { return bend(x - 1, v) + 2 * bend(x, v) + bend(x + 1, v); };
    return (rowAbove ? 4 * row(y - 1) : row(y - 1) + 2 * row(y) + row(y + 1)) / 16;
  }

  // The threshold runs from 15 at entry 0 to 60 at 64, down to 37.5 at 256 and up to 135 from 512
  // on. Below entry 256, activity above a quarter of it cuts it to that quarter: entry 64 gives
  // 60, or 15 in a busy place, and the scale of 1.5 makes that 90 or 22.
  int32_t CurveThreshold(const Field& level, int32_t x, int32_t y, int32_t entry) const {
    const double i = entry;
    const double value = i < 64    ? 15 + (60.0 - 15) / 64 * i
                         : i < 256 ? (37.5 - 60) / 192 * (i - 64) + 60
                         : i < 512 ? (135 - 37.5) / 256 * (i - 256) + 37.5
                                   : 135;
    auto threshold = static_cast<int32_t>(value + 0.5);
    if ((2 * threshold) >> 3 < Activity(level, x, y) && entry < 256) threshold = 2 * threshold / 8;
    return static_cast<int32_t>(threshold * b.thresholdScale);
  }

  // Without a table the factor is 1. Both ways give a position from 0 to 8191, one from the
  // squared distance and one from the distance itself. The table is read from entry 41 on, with
  // 256 positions between entries: position 300 lies 44/256 of the way from entry 42 to entry 43.
  // An entry of 128 stands for a factor of 1.
  double RadialFactor(int32_t x, int32_t y) const {
    if (radial.empty()) return 1;
    const double r = std::hypot(x - 500.5, y - 30.5), diagonal = std::hypot(500.5, 30.5);
    const int32_t i = b.bandPassSwitch ? std::min(ToInt(r * r * 67108864 / (diagonal * diagonal)), 0x3FFFFFF) >> 13
                                       : std::min(ToInt(r * 8192 / diagonal), 8191);
    const uint16_t* t = &radial[41 + static_cast<size_t>(i >> 8)];
    return ((((t[1] - t[0]) * (i & 255)) >> 8) + t[0]) / 128.0;
  }

  int32_t At(int32_t x, int32_t y) const {
    const bool bp = b.bandPassSwitch != 0;
    // Exposure comes first, then the map in mode 1, then the tone table, which is indexed with
    // twice the level. A map value of 16384 leaves the level as it is.
    const Field level = [&](int32_t u, int32_t v) {
      const int64_t exposed = Mirrored(luminance, u, v) * 724 / 512;  // half a stop
      return ToneEntry(
                 static_cast<int32_t>(2 * (exposed * (b.gainMapMode == 1 ? Mirrored(map, u, v) : 16384) / 16384))) /
             2;
    };
    // The later map modes leave the filtered levels alone and change just the lookups: modes 2 and
    // 3 affect the mean, and mode 3 also the entry for the thresholds.
    const auto gained = [&](int32_t u, bool yes) {
      return yes ? level(u, y) * Mirrored(map, u, y) >> 14 : level(u, y);
    };
    const std::array<int32_t, 5> weights = bp ? b.meanWeights : std::array{1, 2, 2, 2, 1};
    int32_t mean = 0;
    for (int32_t i = 0; i < 5; ++i) mean += weights[static_cast<size_t>(i)] * gained(x + i - 2, b.gainMapMode >= 2);
    // The divisors are the sums of the weights: 1 + 2 + 2 + 2 + 1 = 8, and 1 + 3 + 5 + 2 + 0 = 11
    // for the block.
    mean /= bp ? 11 : 8;
    // The HDR case uses the level tables at full 14-bit resolution, the other one their first 1024
    // entries.
    const auto m = static_cast<size_t>(hdr ? std::min(mean, 16383) : std::min(mean >> 4, 1023));
    const int32_t entry = std::min(gained(x, b.gainMapMode == 3) >> 4, 1023);
    const int32_t threshold = bp ? CurveThreshold(level, x, y, entry) : 0;
    // Pulls the value towards 0 and stops there. A table entry of 3 gives 3 * 8 * 1.5 = 36, so 100
    // becomes 64 and -20 becomes 0.
    const auto soft = [&](int32_t v, const ZelSharpTable& table) {
      const auto t = static_cast<int32_t>((table[static_cast<size_t>(entry)] << 3) * b.thresholdScale);
      return v >= 1 ? std::max(v - t, 0) : std::min(v + t, 0);
    };

    // Without curves the divisor also includes the RAPC taps: 18 + 5 = 23.
    const Field hl = Low(level, b.horizontalLowPass, false, bp ? 0 : Sum(b.rapcHorizontal));
    const Field vl = Low(level, b.verticalLowPass, true);
    // Each direction is smoothed along one axis and then differenced across the other.
    const int32_t hh = Taps(hl, b.hHighPass, true)(x, y), hb = Taps(hl, b.hBandPass, true)(x, y);
    const int32_t vh = Taps(vl, b.vHighPass, false)(x, y), vb = Taps(vl, b.vBandPass, false)(x, y);
    // The weights of the two bands add up to 32, hence the shift by 5. With curves each band is
    // bent by itself before they are mixed; without them the mix is made first and the threshold
    // applied once.
    const int32_t h =
        bp ? (Curve(b.hBandCurve, hb >> 1, threshold) * 10 + Curve(b.hHighCurve, hh >> 1, threshold) * 22) >> 5
           : soft((hb * 10 + hh * 22) >> 5, b.hThreshold);
    const int32_t v =
        bp ? (Curve(b.vBandCurve, vb >> 1, threshold) * 20 + Curve(b.vHighCurve, vh >> 1, threshold) * 12) >> 5
           : soft((vb * 20 + vh * 12) >> 5, b.vThreshold);
    // The first pass is kept in 16 bits, and large steps wrap around. The formula has to wrap in
    // the same place, before the second pass.
    const Field hp = [&](int32_t u, int32_t w) {
      return static_cast<int16_t>(Taps(level, b.horizontalHighPass, false)(u, w));
    };
    const int32_t cross = bp ? 0 : soft(Taps(hp, b.xHighPass, true)(x, y), b.xThreshold);
    int32_t rapc = 0;
    // The detail is the difference between a narrowly smoothed level and two wider ones mixed 5 to
    // 3. For the curve it is scaled by 16 and held within 16 bits.
    if (b.rapcSwitch == 1) {
      const auto p = [&](size_t j) { return Low(Low(level, b.rapcHorizontal, false), b.rapcVertical[j], true); };
      rapc = p(0)(x, y) - (Low(p(1), b.rapcWide[0], false)(x, y) * 5 + Low(p(2), b.rapcWide[1], false)(x, y) * 3) / 8;
      rapc = bp ? Curve(b.rapcCurve, std::clamp(16 * rapc, -32768, 32767), threshold) : soft(rapc, b.rapcThreshold);
    }
    // The curve case keeps the same value as sum >> 5 but times 4: a sum of 1000 gives 31 in one
    // and 124 in the other. The longer shift at the end allows for it.
    const int32_t sum = cross * 9 + rapc * 31 + v * 70 + h * 90, d = bp ? (sum >> 3) & ~3 : sum >> 5;

    // The output of the run spans 3000 of 4095 levels.
    const double gain = (d < 0 ? b.negativeLevelGain : b.positiveLevelGain)[m] * 3000 / 4095;
    // Without curves the magnitude passes through the amount table and the upper limit: 500 gives
    // 31 * 12 = 372, and 1000 gives 744, limited to 700. With curves the limits apply at the end
    // instead.
    const double amount = bp ? d : (d < 0 ? -1 : 1) * std::min(12 * std::min(std::abs(d) >> 4, 1023), 700);
    const double share = bp ? 1 : (d < 0 ? b.negativePercent : b.positivePercent) / 100.0;
    // Curves and HDR each shift by 4 bits more. The shift follows the rounding and goes downwards
    // for negative values, so the order of these operations matters to the last digit.
    const int32_t c =
        ToInt(amount * gain * (d < 0 ? b.negativeGain : b.positiveGain) * RadialFactor(x, y) * share * 0.03125) >>
        (6 + 4 * bp + 4 * hdr);
    return static_cast<int32_t>(std::clamp(c, bp ? -500 : -16384, bp ? 700 : 16383) * scale);
  }
};

TEST(RawSharpeningKernels, FollowTheirFormulasAcrossTilesAndEdges) {
  struct Case {
    uint32_t rapc, bandPass, gainMapMode;
    bool hdr, radial, rowAbove, half;
    bool plainGain = false;
  };
  constexpr tagZelSize kSize{1040, 70};
  // Levels stay below 10000. The map runs from 9000 to about 21000, so it both darkens and
  // brightens around its neutral 16384.
  const auto picture = NoisyPlanes(kSize, kZelColorModel_RGBPlus, 100, 500);
  const auto map = NoisyPlanes(kSize, kZelColorModel_Work, 9000, 3000);
  for (const Case c : {Case{0, 0, 0, false, false, false, false},
                       {0, 0, 0, false, false, false, false, true},
                       {1, 0, 1, false, true, false, true},
                       {0, 0, 2, true, false, false, false},
                       {1, 1, 3, false, true, false, false},
                       {0, 1, 0, true, false, true, false}}) {
    SCOPED_TRACE(testing::Message() << "RAPC " << c.rapc << ", curves " << c.bandPass << ", map " << c.gainMapMode);
    const auto block = BusyBlock();
    block->rapcSwitch = c.rapc, block->bandPassSwitch = c.bandPass, block->gainMapMode = c.gainMapMode;
    // One case in which gains and percentages drop out of the product.
    if (c.plainGain)
      block->positiveGain = block->negativeGain = 1, block->positivePercent = block->negativePercent = 100;
    // Built by reference to the block, whose switches are already set at this point.
    Formulas formulas{*block, LuminancePlane(*picture), LuminancePlane(*map), c.hdr, c.rowAbove, c.half ? 0.5 : 1, {}};
    FakeRun run = RunWith(*block);
    const auto set = [&](const Setting& setting) { run->settings[setting.id] = setting.bytes; };
    set({kZelPropertyExposureCompensation, 0.5});
    set({kZelPropertyHDRMode, uint32_t{c.hdr}});
    set({kZelPropertyModelID, GetModelIdFromIndex(c.rowAbove ? 14 : 102)});
    set({kZelPropertyLevelRecord, ZelLevelRecord{{12, 0, 4095, 300, 95, 3095}, 0, {}}});
    set({kZelPropertyRunCenter, tagZelFPoint{500, 30}});
    if (c.half) run.values().ratio = kZelProcessRatio_Half;
    if (c.radial) {
      // Entries from 41 on lie between 60 and 209, so the factor goes both below and above 1.
      // Neighbouring entries differ, which makes a wrong index visible.
      std::array<uint16_t, 81> table{};
      for (size_t i = 41; i < table.size(); ++i) table[i] = static_cast<uint16_t>(60 + i * i % 150);
      set({kZelPropertyCompactRadialSharpening, table});
      formulas.radial.assign(table.begin(), table.end());
    }
    const auto out = MakeWorkPlane(*picture);
    ASSERT_EQ(FindDetailOperation({*run.server(), {picture.get(), map.get(), nullptr}, *out, {}}), kZelError_None);
    int32_t corrected = 0;
    // Takes both edges and rows and columns on either side of 64 and 1024. At column 243 the ramp
    // is about to fall from 8991 to 28, which gives the filters their largest step.
    for (const int32_t y : {0, 2, 30, 63, 64, 69}) {
      for (const int32_t x : {0, 1, 5, 40, 77, 243, 500, 731, 1020, 1023, 1024, 1027, 1039}) {
        EXPECT_EQ(out->Samples<int16_t>(0)[y][x], formulas.At(x, y)) << x << ", " << y;
        corrected += out->Samples<int16_t>(0)[y][x] != 0;
      }
    }
    // Of the 78 pixels compared, more than half must be corrected; otherwise an output of zeros
    // could match formulas that also give zeros.
    EXPECT_GT(corrected, 40);
  }
}

TEST(UnsharpMaskStep, HandsOnWhatItCannotOrNeedNotSharpen) {
  // An empty function leaves the block or the run as it is.
  struct Case {
    const char* what;
    std::function<void(ZelSharpeningBlock&)> block;
    std::function<void(FakeRun&)> run;
    ZelError answer;
    uint32_t width = 8;
  };
  // Weights count as whole numbers, so 0.9 in all four comes to 0 and there is nothing to sharpen.
  const auto idle = [](ZelSharpeningBlock& b) { b.hWeight = b.vWeight = b.xWeight = b.rapcWeight = 0.9; };
  const Case cases[] = {
      {"too narrow", {}, {}, kZelError_None, 7},
      {"other mode", {}, [](FakeRun& r) { r->settings[kZelPropertySharpnessMode][0] = 0; }, kZelError_None},
      {"strength 0", idle, {}, kZelError_None},
      {"short block",
       {},
       [](FakeRun& r) { r->settings[kZelPropertyModelSharpening].pop_back(); },
       kZelError_DataMissing},
      {"no table",
       {},
       [](FakeRun& r) { r->processData()->slot(ZelCacheSlot::GainTable).Clear(); },
       kZelError_DataMissing},
      {"no divisor",
       [](auto& b) {
         // The remaining taps are 0, so the sum, which is the divisor of this filter, is 1 - 1 =
         // 0.
         b.verticalLowPass = {1, -1};
       },
       {},
       kZelError_PartMissing},
      {"no RAPC divisor", [](auto& b) { b.rapcSwitch = 1, b.rapcWide[1] = {}; }, {}, kZelError_PartMissing},
      {"no mean", [](auto& b) { b.bandPassSwitch = 1, b.meanWeights = {}; }, {}, kZelError_PartMissing},
  };
  for (const Case& c : cases) {
    const auto block = BusyBlock();
    if (c.block) c.block(*block);
    FakeRun run = RunWith(*block);
    if (c.run) c.run(run);
    const auto picture = NoisyPlanes({c.width, 8}, kZelColorModel_RGBPlus, 0, 500);
    const auto step = MakeZel<CZelUnSharpMaskProc>(run);
    EXPECT_EQ(step->Execute(picture.get()), c.answer) << c.what;
    // A successful answer in these cases must hand on the very same picture object and not a copy.
    EXPECT_TRUE(c.answer != kZelError_None || step->outputImage() == picture.get()) << c.what;
  }
}

// Blocks come from plug-ins. What this test finds, the sanitizers report.
TEST(UnsharpMaskStep, SurvivesAnyBlock) {
  std::mt19937 random(7);
  for (uint32_t turn = 0; turn < 12; ++turn) {
    const auto block = BusyBlock();
    // Overwrites everything, so counts, divisors and floating-point fields may hold any bit
    // pattern, including NaN.
    for (uint8_t& byte : std::span(reinterpret_cast<uint8_t*>(block.get()), sizeof *block))
      byte = static_cast<uint8_t>(random());
    // These must be set after the random bytes. Over twelve turns the two switches meet in all
    // four combinations, and each map mode occurs with and without curves.
    block->hWeight = 1e300, block->rapcSwitch = turn % 2, block->bandPassSwitch = turn / 6,
    block->gainMapMode = turn % 4;
    const FakeRun run = RunWith(*block);
    // Every third turn has NaN as its exposure, the others 1000 stops, both beyond what fits into
    // an integer factor.
    run->settings[kZelPropertyExposureCompensation] = Setting(0, turn % 3 ? 1000.0 : std::nan("")).bytes;
    // Sizes go from 1 x 40 to 34 x 7, so some are narrower than the seven taps.
    const auto picture = SampleImage({1 + 3 * turn, 40 - 3 * turn}, kZelColorModel_RGBPlus);
    const auto out = MakeWorkPlane(*picture);
    const OperationCall call{*run.server(), {picture.get(), picture.get(), nullptr}, *out, {}};
    EXPECT_EQ(FindDetailOperation(call), kZelError_None);
    // A map must match the size of the picture; 50 x 2 matches none of the turns.
    const auto otherSize = SampleImage({50, 2}, kZelColorModel_Work);
    EXPECT_EQ(FindDetailOperation({call.run, {picture.get(), otherSize.get(), nullptr}, *out, {}}),
              kZelError_NullPointer);
  }
}

TEST(SharpParameters, MoveTheLimitsInAnExtendedHighlightRange) {
  const auto block = BusyBlock();
  block->highlightStops = 2, block->limitTarget = 100;
  // The limit moves from 700 towards the target of 100 as white rises above 16383. Twice that is
  // one of the two highlight stops, so half the way, 700 - 600 / 2 = 400; four times is both stops
  // and gives 100. Model 89 keeps its limit.
  for (const auto& [model, white, upper] :
       {std::tuple{89u, 32766.0, 700}, {90u, 16383.0, 700}, {90u, 32766.0, 400}, {90u, 65532.0, 100}}) {
    const FakeRun run = RunWith(*block);
    for (const Setting& setting : {Setting{kZelPropertyHighlightRangeMode, 2u},
                                   {kZelPropertyModelID, GetModelIdFromIndex(model)},
                                   {kZelPropertyExposureBase, 600u},
                                   {kZelPropertyLevelRecord, ZelLevelRecord{{14, 0, white, 600, 0, 16383}, 0, {}}}})
      run->settings[setting.id] = setting.bytes;
    EXPECT_EQ(LoadSharpParameters(*run.server())->upperLimit, upper) << model << ", " << white;
  }
}

TEST(UnsharpMaskStep, LogsItsPlanesWithoutChangingThem) {
  const TemporaryFolder folder;
  const auto picture = NoisyPlanes({40, 20}, kZelColorModel_RGBPlus, 100, 500);
  CZelImage::Ref results[2];
  const std::u16string path = folder.path().u16string();
  // Runs with logging first. The value also serves as the index of the result, so results[0] is
  // the run without a folder.
  for (const uint32_t logs : {1u, 0u}) {
    GetProcessWide().imageLogFolder.Set(MakeZel<CZelPath>(logs == 1 ? path : std::u16string()));
    const auto step = MakeZel<CZelUnSharpMaskProc>(RunWith(*BusyBlock()));
    EXPECT_EQ(step->Execute(picture.get()), kZelError_None);
    results[logs] = CZelImage::Ref::Retain(step->outputImage());
  }
  // The folder setting is shared by the whole process and must be cleared before other tests run.
  GetProcessWide().imageLogFolder.Set(nullptr);
  ExpectSameImage(*results[0], *results[1]);
  // The levels, and two files for each of the signed planes.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1 + 2 * 17);
}

// Left of column 30 the maps say "in focus", right of it "far from it"; they end at column 60.
TEST(PhotodiodeSharpening, SharpensInFocusAndSoftensBeyondIt) {
  // Columns alternate in pairs of 5000 and 3000, so the mean is 4000, and sharpening shows as
  // values further from it.
  const auto picture = CZelImage::Create({64, 16}, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16);
  for (int32_t y = 0; y < 16; ++y)
    for (int32_t x = 0; x < 64; ++x) LuminancePlane(*picture)[y][x] = x % 4 < 2 ? 5000 : 3000;
  const auto maps = MakeZel<CZelImageArray>();
  for (const uint32_t kind : {5u, 6u}) {
    // The run starts at column 100 of the maps, so map column 130 is picture column 30. The map of
    // kind 6 is 160 wide and ends at picture column 60; the one of kind 5 is wider but filled up
    // to the same column.
    auto map = CZelImage::Create({kind == 5 ? 200u : 160u, 40}, kZelColorModel_Mono, kZelPixelOrder_Planar, true, 8);
    map->imageKind = kind;
    map->processingRecord = {4096, 0, 0, 0, 500, 3000};
    for (int32_t y = 0; y < 40; ++y)
      for (int32_t x = 0; x < 160; ++x) map->Samples<uint8_t>(0)[y][x] = kind == 5 ? 255 : x < 130 ? 0 : 127;
    maps->Append(std::move(map));
  }
  const FakeRun run{{kZelPropertyHasDualPhotodiodeImage, 1u},
                    {kZelPropertyDualPhotodiodeSharpening, 1.0},
                    {kZelPropertyRunOrigin, tagZelFPoint{100, 10}}};
  // The property announces maps, but the run has none yet, so the step must refuse.
  EXPECT_EQ(MakeZel<CPreGammaSharpProc_forMXRAW>(run)->Execute(picture.get()), kZelError_NotSupported);

  run->imageArray = maps;
  const auto step = MakeZel<CPreGammaSharpProc_forMXRAW>(run);
  ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
  const Plane<uint16_t> out = LuminancePlane(*step->outputImage());
  // In focus the swing grows from 1000 to 1500 on either side of the mean, and beyond it shrinks
  // to 500. Row 1 lies too near the top, and columns 58 and 61 too near or past the end of the
  // maps, so they stay as they were.
  for (const auto& [x, y, expected] : {std::tuple{12, 8, 5500},
                                       {14, 8, 2500},
                                       {44, 8, 4500},
                                       {46, 8, 3500},
                                       {12, 1, 5000},
                                       {58, 8, 3000},
                                       {61, 8, 5000}})
    EXPECT_NEAR(out[y][x], expected, 1) << x << ", " << y;
  // The step must write to an image of its own and leave its input alone.
  EXPECT_EQ(LuminancePlane(*picture)[8][12], 5000);
}

}  // namespace
}  // namespace zel::test
