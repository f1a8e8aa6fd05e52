// Points, rectangles and sizes through a lens with 3 percent of distortion in the corner.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "lens/coefficient_tables.h"
#include "lens/coefficients.h"
#include "lens/crop_scale.h"
#include "lens/distortion_mapping.h"
#include "lens/optical_centre.h"
#include "lens/radial_distortion.h"
#include "lens/radius_tables.h"

using namespace zel;

namespace {

// Pixels times pitch over 1e6 is what LensSteps takes: 1500 pixels become 6.45.
constexpr uint32_t kPitch = 4300;

// Relative shift of a radius, growing with its square: -0.03 at 4095 steps, and a quarter of that,
// -0.0075, at half the radius.
double Change(double steps) { return -0.03 * (steps / 4095) * (steps / 4095); }

const std::vector<int32_t>& Table() {
  // Built once and kept for the whole run, because the mappings hold only a pointer into it. The
  // forward part stores the change in millionths, so -0.03 becomes -30000; the inverse part
  // follows directly behind it.
  static const std::vector<int32_t> table = [] {
    std::vector<int32_t> entries(ZelLensTableEntries(ZelLensTable::Distortion));
    for (int i = 0; i < kForwardEntries; ++i) entries[i] = static_cast<int32_t>(std::lround(Change(i) * 1e6));
    for (int t = 0; t < kInverseEntries; ++t) {
      double r = t;
      // Solves r * (1 + Change(r)) = t by putting the last result back in. For t = 3972.15 it
      // settles at 4095, since 4095 * 0.97 is 3972.15.
      for (int k = 0; k < 60; ++k) r = t / (1 + Change(r));
      // The inverse is stored in units of 1e-5. The cap of 20000 gives 2,000,000,000, which still
      // fits into 32 signed bits.
      entries[kForwardEntries + t] = static_cast<int32_t>(std::lround(std::min(r, 20000.0) * 1e5));
    }
    return entries;
  }();
  return table;
}

ZelLensMapping Lens(double amount = 100) { return {kPitch, amount, 1.0, Table().data(), {}}; }

// Callers get a plain reference, so the static owner must keep the container alive. It is shared
// by the tests and has to stay without properties.
CZelPropertyContainer& NoSettings() {
  static const auto settings = MakeZel<CZelPropertyContainer>();
  return *settings;
}

// The rectangle lies in the corrected picture and the box in the source. Points drawn at random
// from the rectangle are mapped here by the formula itself, independently of the table, and must
// all land in the box.
TEST(Distortion, ARectangleHoldsAllItsPoints) {
  const ZelLensMapping lens = Lens();
  const tagZelFPoint size{6000, 4000};
  tagZelFPoint corrected{};
  ASSERT_EQ(ZelCalcDistortionCorrectedSize(lens, size, NoSettings(), &corrected, nullptr), kZelError_None);
  EXPECT_GT(corrected.x, 6000);  // barrel distortion: the corners move outwards
  EXPECT_NEAR(corrected.x / corrected.y, 1.5, 0.01);

  const tagZelFRect rect{300, 200, 1700, 900};
  tagZelFRect box{};
  ASSERT_EQ(ZelMapRectByDistortion(lens, rect, size, NoSettings(), &box), kZelError_None);
  // The fixed seed draws the same points in each run, so a failure can be repeated.
  std::mt19937 random(3);
  std::uniform_real_distribution<double> part(0, 1);
  for (int i = 0; i < 1000; ++i) {
    // Radii count from the centre. The point is therefore taken relative to the middle of the
    // corrected picture, scaled, and then set back around the middle of the source, whose size is
    // different.
    const double x = rect.x + part(random) * rect.width - corrected.x / 2;
    const double y = rect.y + part(random) * rect.height - corrected.y / 2;
    const double k = 1 + Change(LensSteps(std::hypot(x, y) * kPitch / 1e6));
    EXPECT_GE(k * x + size.x / 2, box.x);
    EXPECT_GE(k * y + size.y / 2, box.y);
    EXPECT_LE(k * x + size.x / 2, box.x + box.width);
    EXPECT_LE(k * y + size.y / 2, box.y + box.height);
  }
  // The box must be tight as well: one that simply covered the whole source would pass the loop
  // above.
  EXPECT_LT(box.width, rect.width + 100);

  // The full corrected picture has to give exactly the full source width, with no rounding loss at
  // the edges.
  ASSERT_EQ(ZelMapRectByDistortion(lens, {0, 0, corrected.x, corrected.y}, size, NoSettings(), &box), kZelError_None);
  EXPECT_EQ(box.width, 6000);
  // An empty rectangle stays empty and is not widened to a pixel.
  ASSERT_EQ(ZelMapRectByDistortion(lens, {50, 50, 0, 0}, size, NoSettings(), &box), kZelError_None);
  EXPECT_EQ(box.width, 0);
  EXPECT_GE(box.x, 0);
  // This rectangle ends at 6800 by 4800, well past the source of 6000 by 4000, so the box has to
  // be cut at the source's edges.
  ASSERT_EQ(ZelMapRectByDistortion(lens, {5900, 3900, 900, 900}, size, NoSettings(), &box), kZelError_None);
  EXPECT_LE(box.x + box.width, 6000);
  EXPECT_LE(box.y + box.height, 4000);
}

TEST(Distortion, ARectangleThroughScalesByRadius) {
  // The index is the radius in pixels. The corner of the frame lies about 3606 pixels from the
  // centre, so 4000 entries cover every radius used here.
  const std::vector<double> half(4000, 0.5), one(4000, 1.0);
  tagZelFRect box{};
  const tagZelFPoint size{6000, 4000};
  ASSERT_EQ(ZelMapRectByRadius(half, ZelRadiusUnit::Pixel, {0, 0, 6000, 3000}, size, &box), kZelError_None);
  // With scale 0.5 the left edge, 3000 pixels from the centre, moves to 1500 pixels from it: x is
  // 3000 - 1500, and the width halves to 3000.
  EXPECT_NEAR(box.x, 1500, 1);
  EXPECT_NEAR(box.width, 3000, 3);
  // The whole frame needs all of the source.
  ASSERT_EQ(ZelMapRectByRadius(half, ZelRadiusUnit::Pixel, {0, 0, 6000, 4000}, size, &box), kZelError_None);
  EXPECT_EQ(box.x, 0);
  EXPECT_EQ(box.width, 6000);
  // Half of the way from one table to the other.
  ASSERT_EQ(ZelMapRectByDistortionPair({}, half, 0.5, {0, 0, 6000, 4000}, size, &box), kZelError_None);
  // The empty table counts as scale 1, so halfway to 0.5 is 0.75, and 0.75 * 6000 is 4500. Unlike
  // the call before, this one does not widen the full frame to all of the source.
  EXPECT_NEAR(box.width, 4500, 3);
}

TEST(Distortion, TiltShiftLensesHaveTheirCentreElsewhere) {
  const auto settings = MakeZel<CZelPropertyContainer>();
  // The properties have to exist in the container before Set can give them values. Until then the
  // offset below is 0, even with a table.
  for (const ZelPropertyID id :
       {kZelPropertyIsTiltShiftLens, kZelPropertyOpticalCenterOffsetX, kZelPropertyOpticalCenterOffsetY,
        kZelPropertyRecordedPixelPitch, kZelPropertyAsShotDistortionOn, kZelPropertyDistortionCorrection,
        kZelPropertyLensCorrectionOffsets})
    settings->AddProperty(id);
  EXPECT_EQ(GetOpticalCenterOffset(*settings, Table().data()).x, 0);
  (void)settings->Set(prop::IsTiltShiftLens, 1);
  (void)settings->Set(prop::OpticalCenterOffsetX, 1500.0);
  (void)settings->Set(prop::RecordedPixelPitch, kPitch);
  (void)settings->Set(prop::DistortionCorrection, 100.0);
  // Without a table the offset comes back as recorded. The same holds with a table as long as the
  // shot is not marked as already corrected.
  EXPECT_EQ(GetOpticalCenterOffset(*settings, nullptr).x, 1500);
  EXPECT_EQ(GetOpticalCenterOffset(*settings, Table().data()).x, 1500);
  (void)settings->Set(prop::AsShotDistortionOn, 1);
  // Once the shot was corrected as taken, the centre itself has moved, so the offset is scaled by
  // the change at its own radius of 1500 pixels.
  const double steps = LensSteps(1500 * kPitch / 1e6);
  EXPECT_NEAR(GetOpticalCenterOffset(*settings, Table().data()).x, 1500 * (1 + Change(steps)), 0.01);
  tagZelFRect centred{}, shifted{};
  constexpr tagZelFRect kPart{300, 200, 1700, 900};
  ASSERT_EQ(ZelMapRectByDistortion(Lens(), kPart, {6000, 4000}, NoSettings(), &centred), kZelError_None);
  ASSERT_EQ(ZelMapRectByDistortion(Lens(), kPart, {6000, 4000}, *settings, &shifted), kZelError_None);
  // Both calls differ only in the settings, so the shift of the box comes from the optical centre
  // alone.
  EXPECT_GT(std::abs(shifted.x - centred.x), 5);
  // Far outside every picture the last scale counts, not what the table holds behind it.
  EXPECT_NEAR(MapPointThroughDistortion({100, 0}, 100, 1.0, Table().data()).x, 100 * (1 + Change(kForwardEntries - 1)),
              0.01);
}

// Six points at 800, 1600 and so on to 4800 steps describe the same curve as Change, so that the
// builders' results can be compared with it.
ZelLensEntry Entry(bool fromCamera) {
  ZelLensEntry entry{};
  entry.isUseLensEntry2 = fromCamera;
  entry.VignettingNum = entry.DistortionNum = entry.ChromaticAberrationNum = 6;
  for (int k = 0; k < 6; ++k) {
    const int base = 800 * (k + 1);
    entry.VignettingBase[k] = entry.DistortionBase[k] = entry.ChromaticAberrationBase[k] = static_cast<int16_t>(base);
    entry.Vignetting[k] = static_cast<int16_t>(8191 - 600 * k);
    // 16384 means no change, and a full span of 16383 stands for 0.8. At 4000 steps the change of
    // about -0.0286 gives 15798.
    entry.Distortion[k] = static_cast<int16_t>(std::lround(16384 + Change(base) * 16383 / 0.8));
    entry.ChromaticAberrationR[k] = k % 2 ? 4096 : 16384;
    entry.ChromaticAberrationB[k] = static_cast<int16_t>(16384 + 10 * k);
  }
  return entry;
}

TEST(LensCoefficients, BothPartsOfTheDistortionFitTogether) {
  for (const bool fromCamera : {false, true}) {
    for (const uint32_t model : {0x80000001u, 0x80000424u}) {
      std::vector<int32_t> table(ZelLensTableEntries(ZelLensTable::Distortion));
      ASSERT_TRUE(BuildDistortionCoefficients(Entry(fromCamera), model, table));
      // The radii begin below the first point at 800 and end before the last at 4800, so the
      // stretch down to the centre is tested too. Each radius goes through the forward part and
      // back through the inverse and must return within 4 steps.
      for (int r = 200; r < 4500; r += 50) {
        const double distorted = r * ForwardScale(table.data(), r, 1.0);
        EXPECT_NEAR(ForwardScale(table.data(), r, 1.0), 1 + Change(r), 0.002) << fromCamera << " " << r;
        EXPECT_NEAR(UndistortedSteps(table.data(), distorted), r, 4) << fromCamera << " " << r;
      }
    }
  }
}

TEST(LensCoefficients, LightAndColour) {
  for (const bool fromCamera : {false, true}) {
    std::vector<int32_t> light(ZelLensTableEntries(ZelLensTable::Vignetting));
    ASSERT_TRUE(BuildVignettingCoefficients(Entry(fromCamera), light));
    // 1600 is the second point, with 7591 of 8191, or about 926,700 millionths. Index 400 lies
    // before the first point, where the light must still be close to full.
    EXPECT_NEAR(light[1600], (8191 - 600) / 8191.0 * 1e6, 3000);
    EXPECT_GT(light[400], 950000);
    std::vector<int32_t> shift(ZelLensTableEntries(ZelLensTable::ChromaticAberration));
    // Both colours share one table: red fills it from 0 and blue from 14000, so the two calls do
    // not overwrite each other.
    ASSERT_TRUE(BuildChromaticAberrationCoefficients(Entry(fromCamera), ZelAberrationColour::Red, shift));
    ASSERT_TRUE(BuildChromaticAberrationCoefficients(Entry(fromCamera), ZelAberrationColour::Blue, shift));
    // The third red point, at 2400, is 16384 and so means no shift. The blue one there is 20
    // higher, which makes 20 * 0.2 / 16384, or about 244 millionths.
    EXPECT_EQ(shift[2400], 0);
    EXPECT_NEAR(shift[14000 + 2400], 20 * 0.2 / 16384 * 1e6, 2);
  }
  ZelLensEntry none = Entry(true);
  none.VignettingNum = none.DistortionNum = none.ChromaticAberrationNum = 0;
  std::vector<int32_t> table(28000);
  EXPECT_FALSE(BuildVignettingCoefficients(none, table));
  EXPECT_FALSE(BuildDistortionCoefficients(none, 0, table));
  EXPECT_FALSE(BuildChromaticAberrationCoefficients(none, ZelAberrationColour::Red, table));
  // Points of a damaged record lie anywhere.
  ZelLensEntry damaged;
  // Read as 16-bit numbers the fills give 0, 32639, -1 and -32640, so the points are equal, out of
  // order or negative.
  for (const int fill : {0x00, 0x7F, 0xFF, 0x80}) {
    std::memset(static_cast<void*>(&damaged), fill, sizeof damaged);
    for (const int16_t generation : {0, 1}) {
      damaged.isUseLensEntry2 = generation;
      // Set after the fill, which would overwrite it. The count is far more than the record can
      // hold, so the builders have to limit it themselves and still succeed.
      damaged.DistortionNum = damaged.VignettingNum = damaged.ChromaticAberrationNum = 32767;
      for (const uint32_t lens : {1u, 13u}) {
        damaged.lensID = lens;
        EXPECT_TRUE(BuildDistortionCoefficients(damaged, 0x80000424, std::span(table).first(26289)));
      }
      EXPECT_TRUE(BuildVignettingCoefficients(damaged, std::span(table).first(14000)));
      EXPECT_TRUE(BuildChromaticAberrationCoefficients(damaged, ZelAberrationColour::Blue, table));
    }
  }
}

TEST(LensCoefficients, SubtractionWrapsBeforeItIsLimited) {
  // 100 - 200 wraps to 65436, which is above 16384 and is cut to it; a negative result never
  // becomes 0. 40000 - 200 is cut in the same way, while 16300 and 15800 stay.
  uint16_t values[] = {16500, 100, 16000, 40000};
  EXPECT_EQ(SubtractClampU16(values, 4, 200), 1u);
  EXPECT_EQ(values[0], 16300);
  EXPECT_EQ(values[1], 16384);
  EXPECT_EQ(values[2], 15800);
  EXPECT_EQ(values[3], 16384);
  EXPECT_EQ(SubtractClampU16(values, 0, 1), 0u);
}

// Curves that pull every radius inwards by one percent, and a light that falls straight.
ZelCompactLensEntry CompactEntry(int32_t count, int32_t enlargement = 0) {
  ZelCompactLensEntry entry{};
  entry.version = ZelCompactLensEntry::kLongWords;
  entry.whole = {count, enlargement, 1000, 1, {}};
  entry.light = {count, 100, {}};
  // The count in the header may be absurd on purpose, as the tests pass -1 and 0x7FFFFFFF. The
  // loop is therefore bounded by the arrays, while the header keeps the bad count.
  for (int32_t k = 0; k < std::min(count, kZelCompactPoints); ++k) {
    entry.whole.points.radii[k] = entry.light.points.radii[k] = 100 * k;
    entry.whole.points.values[k] = 1000 * k;
    entry.light.points.values[k] = 100 - 2 * k;
  }
  return entry;
}
std::vector<double> ScalesOf(const ZelCompactLensEntry& entry) { return BuildRadiusScaleTable(entry, entry.whole); }

TEST(RadiusTables, ReachAsFarAsTheirPoints) {
  for (const int32_t count : {7, 17, 19}) {
    const auto scales = ScalesOf(CompactEntry(count));
    // The last radius is 100 * (count - 1), and entry 0 adds one: 7 points make 601 entries. 550
    // is therefore inside even the shortest table.
    ASSERT_EQ(scales.size(), 100u * (count - 1) + 1);
    for (const size_t i : {1, 333, 550}) EXPECT_NEAR(scales[i], 0.99, 1e-6) << count << " " << i;
    // An enlargement of 1024 doubles the picture, so every scale halves.
    EXPECT_NEAR(ScalesOf(CompactEntry(count, 1024)).at(333), 0.99 / 2, 1e-6) << count;
  }
  // The factor 2 stretches the reach from 1600 to 3200. Entry 1600 is thus radius 800, the point
  // with k = 8, and its light is (100 - 16) / 100 = 0.84.
  const auto light = BuildVignettingTable(CompactEntry(17).light, 2.0);
  ASSERT_EQ(light.size(), 3201u);
  EXPECT_NEAR(light[1600], 0.84, 1e-6);
  // A single point spans no curve, and 20 is one more than the largest count accepted above. Such
  // entries give an empty table, not a partial one.
  for (const int32_t count : {0, 1, 20, -1, 0x7FFFFFFF}) {
    EXPECT_TRUE(BuildVignettingTable(CompactEntry(count).light, 1.0).empty()) << count;
    EXPECT_TRUE(ScalesOf(CompactEntry(count)).empty()) << count;
  }

  // The oldest entries tell the ratios themselves, which are straight over the square of the radius.
  ZelCompactLensEntry old = CompactEntry(2);
  old.version = ZelCompactLensEntry::kShortWords;
  old.whole.points.values[0] = 1000, old.whole.points.values[1] = 960;
  // Radius 50 of 100 is a quarter in the square, so a quarter of the drop from 1.00 to 0.96
  // applies: 0.99.
  EXPECT_DOUBLE_EQ(ScalesOf(old).at(50), 0.99);

  ZelDistortionCurveData curve{4, 1000, 1, {{0, 1000}, {100, 990}, {200, 980}, {300, 970}}};
  const auto distortion = BuildDistortionTable(curve);
  // Ten entries go to each unit of the curve's radius: the last radius of 300 gives 3001 entries,
  // and entry 1000 is the point at 100 with 990.
  ASSERT_EQ(distortion.size(), 3001u);
  EXPECT_NEAR(distortion[1000], 0.99, 0.002);
  // A divisor of zero is answered with an empty table and never divided by.
  curve.radiusDivisor = 0;
  EXPECT_TRUE(BuildDistortionTable(curve).empty());
}

}  // namespace
