/*
 * Runs CZelRGBRecipeProc over small images and compares the resulting samples with worked numbers.
 * Develop builds a step for a FakeRun, executes it and hands back the output, so a test sets its
 * properties and fills the UserCurve slots before it calls Develop. Curve tables have 65536
 * int32_t entries, one for each 16 bit value. The last test sends single colours through
 * ZelApplyToneCurveToColor instead.
 */
#include "proc/colour/rgb_recipe.h"

#include <gtest/gtest.h>

#include "colour/curves/curve_records.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

ZelToneCurveSet ChangedCurves(uint32_t mode) {
  ZelToneCurveSet set;
  InitToneCurveSet(&set);
  set.mode = mode;
  set.master.outputMax = 200;
  return set;
}

ZelRef<CZelData> Table(int32_t entries, auto&& value) {
  auto table = CZelData::Create(static_cast<uint32_t>(entries) * 4);
  for (int32_t i = 0; i < entries; ++i) reinterpret_cast<int32_t*>(table->data())[i] = value(i);
  return table;
}
ZelRef<CZelData> Unchanged() {
  return Table(65536, [](int32_t v) { return v; });
}

CZelImage::Ref Develop(const FakeRun& run, CZelImage& image, ZelError expected = kZelError_None) {
  const auto step = MakeZel<CZelRGBRecipeProc>(run);
  EXPECT_EQ(step->Execute(&image), expected);
  // The step ends with this function, so the output is retained for the caller.
  return CZelImage::Ref::Retain(step->outputImage());
}

CZelImage::Ref Pixel(uint16_t r, uint16_t g, uint16_t b) {
  auto image = CZelImage::Create({1, 1}, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  const uint16_t colour[] = {r, g, b};
  for (uint32_t c = 0; c < 3; ++c) image->Samples<uint16_t>(c)[0][0] = colour[c];
  return image;
}
std::vector<uint32_t> ColourOf(const CZelImage& image) {
  return {SampleAt(image, 0, 0, 0), SampleAt(image, 0, 0, 1), SampleAt(image, 0, 0, 2)};
}
using Colour = std::vector<uint32_t>;

}  // namespace

TEST(RGBRecipe, NeutralSettingsHandTheInputOn) {
  const auto image = SampleImage({40, 30});
  const FakeRun run{{kZelPropertyHueRotation, 0.0}, {kZelPropertySaturation, 100.0}};
  EXPECT_EQ(Develop(run, *image).get(), image.get());
}

TEST(RGBRecipe, CurvesAndColourMix) {
  FakeRun curved{{kZelPropertyToneCurveSet, ChangedCurves(0)}};
  // No table is in a slot yet, so outputMax 200 leaves no trace: white stays white but for 22
  // units of red.
  EXPECT_EQ(ColourOf(*Develop(curved, *Pixel(65535, 65535, 65535))), (Colour{65513, 65535, 65535}));
  CZelProcessData& process = *curved->processData();
  // This table halves 20000 to 10000 in all channels, then table 3 adds 100 to blue: 10100. The
  // other order would give 10050.
  process.slot(ZelCacheSlot::UserCurve).SetObject(Table(65536, [](int32_t v) { return v / 2; }));
  process.curveSlot(ZelCacheSlot::UserCurve, 3).SetObject(Table(65536, [](int32_t v) { return v + 100; }));
  // The way to luma and back costs a few units.
  EXPECT_EQ(ColourOf(*Develop(curved, *Pixel(20000, 20000, 20000))), (Colour{9996, 10002, 10100}));

  const FakeRun grey{{kZelPropertySaturation, 0.0}};
  const Colour mono = ColourOf(*Develop(grey, *Pixel(50000, 20000, 10000)));
  // 14950 + 11740 + 1140 = 27830.
  EXPECT_NEAR(mono[0], 0.299 * 50000 + 0.587 * 20000 + 0.114 * 10000, 40);
  EXPECT_EQ(mono, (Colour{mono[0], mono[0], mono[0]}));

  const FakeRun turned{{kZelPropertyHueRotation, 120.0}};
  const Colour from = ColourOf(*Develop(turned, *Pixel(40000, 20000, 20000)));
  // 30000 lies midway between 40000 and 20000, so the two checks show that the strong channel
  // moved from red to green.
  EXPECT_LT(from[0], 30000u);
  EXPECT_GT(from[1], 30000u);

  const FakeRun nonsense{{kZelPropertySaturation, std::nan("")}, {kZelPropertyHueRotation, 1e300}};
  EXPECT_EQ(Develop(nonsense, *SampleImage({9, 9}))->width, 9u);
}

TEST(RGBRecipe, EveryLayoutGivesTheSameColoursAndNoForeignPictureChanges) {
  FakeRun run{{kZelPropertySaturation, 140.0}, {kZelPropertyHueRotation, 20.0}};
  run->processData()->slot(ZelCacheSlot::UserCurve).SetObject(Unchanged());
  const tagZelSize size{701, 97};
  const auto expected = Develop(run, *SampleImage(size));
  for (const uint32_t order : {kZelPixelOrder_Planar, kZelPixelOrder_Interleaved}) {
    const auto image = SampleImage(size, kZelColorModel_RGB, order);
    const auto output = Develop(run, *image);
    // An input without the working copy mark has to stay as it is, so the step must answer with a
    // new image, which carries the mark.
    EXPECT_NE(output.get(), image.get());
    ExpectSameImage(*image, *SampleImage(size, kZelColorModel_RGB, order));
    ExpectSameImage(*output, *expected);
    EXPECT_EQ(output->workingCopy, 1u);
  }
  for (const int32_t threads : {1, 5, 16}) {
    run.values().developThreadCount = threads;
    const auto own = SampleImage(size);
    // The mark lets the step write into the input itself, so the same pointer comes back at each
    // thread count.
    own->workingCopy = 1;
    EXPECT_EQ(Develop(run, *own).get(), own.get());
    ExpectSameImage(*own, *expected);
  }
  const auto small = Develop(run, *SampleImage(size, kZelColorModel_RGB, kZelPixelOrder_Planar, 8));
  for (uint32_t x = 0; x < size.width; x += 50) {
    for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(SampleAt(*small, x, 11, c), SampleAt(*expected, x, 11, c) >> 8, 3);
  }
  Develop(run, *SampleImage(size, kZelColorModel_Three), kZelError_NoInputImage);
}

TEST(RGBRecipe, OneColourGoesThroughTheSameCurves) {
  FakeRun run{{kZelPropertyToneCurveSet, ChangedCurves(1)}};
  run->processData()->slot(ZelCacheSlot::UserCurve).SetObject(Table(65536, [](int32_t v) { return v / 2; }));
  const ZelColorRecord color = ZelApplyToneCurveToColor(*run.server(), {8, 100, 100, 100});
  EXPECT_EQ(color.bitDepth, 16u);
  // 100 becomes 100 * 256 = 25600 at 16 bits, and the table halves it to 12800.
  EXPECT_NEAR(color.green, 12800, 10);
  const FakeRun neutral;
  // Neutral settings change only the depth: 12 to 16 bits is a factor of 16, so 3 becomes 48.
  EXPECT_EQ(ZelApplyToneCurveToColor(*neutral.server(), {12, 1, 2, 3}).blue, 48u);
}
