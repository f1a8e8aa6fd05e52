// The steps and kernels for the lighting of RAW data, where a develop cannot tell right from nearly right.
#include <gtest/gtest.h>

#include "camera/model_parameters.h"
#include "camera/model_table.h"
#include "proc/detail/lighting/coarse_planes.h"
#include "proc/detail/lighting/lighting_steps.h"
#include "proc/detail/lighting/ohyear.h"
#include "proc/detail/lighting/ohyear_luminance.h"
#include "proc/detail/lighting/ohyear_mix.h"
#include "proc/detail/lighting/shrink_image.h"
#include "proc/detail/lighting/stops.h"
#include "proc/detail/work_planes.h"
#include "proc/raw/raw_values.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

namespace zel::test {
namespace {

using Samples = std::vector<int32_t>;

// Calls the function once per plane and keeps one value of its answer, so that must hold at least
// as many values as the model has planes. Negative values wrap into 16 bits: -300 is stored as
// 65236, the bit pattern of a signed -300.
CZelImage::Ref Painted(tagZelSize size, uint32_t model, const std::function<Samples(int32_t x, int32_t y)>& colour) {
  auto image = CZelImage::Create(size, model, kZelPixelOrder_Planar, true, 16);
  for (int32_t y = 0; y < static_cast<int32_t>(size.height); ++y)
    for (int32_t x = 0; x < static_cast<int32_t>(size.width); ++x)
      for (uint32_t c = 0; c < image->planeCount; ++c)
        image->Samples<uint16_t>(c)[y][x] = static_cast<uint16_t>(colour(x, y)[c]);
  return image;
}
CZelImage::Ref Flat(tagZelSize size, uint32_t model, const Samples& colour) {
  return Painted(size, model, [&](int32_t, int32_t) { return colour; });
}
// The samples are made signed so that a pixel can be compared directly with the lists from which
// Painted and Flat are filled.
Samples At(const CZelImage& image, uint32_t x, uint32_t y) {
  Samples samples;
  for (uint32_t c = 0; c < image.planeCount; ++c) samples.push_back(static_cast<int32_t>(SampleAt(image, x, y, c)));
  return samples;
}

// The three weights add up to 4096, so a weighted sum shifted right by 12 is a luminance on the
// scale of the channels. As fractions they are 0.2988, 0.5869 and 0.1143, which the expectations
// below use.
ZelModelParameters Weights() {
  ZelModelParameters parameters{};
  parameters.luminance = {1224, 2404, 468};
  return parameters;
}

// A step that has made its picture already.
class Made final : public CZelBaseProc {
 public:
  // The picture is set before the link is made, so the consumer finds it ready. The kind is what
  // tells a consumer with several inputs which of them this is, so the consumer has to exist
  // first.
  Made(const FakeRun& run, uint32_t kind, CZelImage::Ref picture, CZelBaseProc& consumer) : CZelBaseProc(run, kind) {
    SetOutputImage(std::move(picture));
    LinkTo(&consumer);
  }

 private:
  // Does nothing, which leaves the output from the constructor in place when the chain runs.
  ZelError Process(Band&) override { return kZelError_None; }
};

// Steps of 3.7 percent give some 380 values between 0.0001 and 100, on both sides of 1, where the
// logarithm changes its sign.
TEST(Stops, AreLogarithms) {
  for (float light = 1e-4f; light < 100; light *= 1.037f) EXPECT_NEAR(Stops(light), std::log2(light), 2e-4);
}

// A slope stays where it is on the way down and back, so whatever is shifted or stretched shows.
TEST(CoarsePlanes, KeepTheirPlace) {
  // The largest value, at the corner (999, 799), is 48945 and still fits into 16 bits, so nothing
  // is clipped and the slope stays straight.
  const auto slope = [](double x, double y) { return 1000 + 20 * x + 35 * y; };
  const auto photo =
      Painted({1000, 800}, kZelColorModel_Work, [&](int32_t x, int32_t y) { return Samples{ToInt(slope(x, y))}; });
  // The coarse plane is no whole fraction of the photo: 1000 / 120 and 800 / 90 differ. The part
  // starts as 1 so that the zeros expected outside the photo must really have been written.
  const auto coarse = Flat({120, 90}, kZelColorModel_Work, {0}), part = Flat({100, 60}, kZelColorModel_Work, {1});
  ReducePlanes(*photo, *coarse, true);
  Smooth5x5(LuminancePlane(*coarse));
  // At half size, from ten pixels left of the photo on.
  PlaceBicubic(LuminancePlane(*coarse), {{-10, 500}, {200, 400}}, LuminancePlane(*part));
  // A pixel of the part covers two photo pixels each way, and its centre lies half a pixel past
  // the first of them. Pixel (40, 0) is at 60.5 across and 400.5 down, where the slope has 1000 +
  // 1210 + 14017.5 = 16227.5.
  for (const auto& [x, y] : {std::pair{40u, 0u}, {99u, 59u}, {63u, 31u}})
    EXPECT_NEAR(SampleAt(*part, x, y), slope(2 * (x - 10) + 0.5, 2 * (y + 200) + 0.5), 4) << x;
  // The photo begins in column 10 of the part, so column 9 is the last one outside it and must be
  // empty.
  EXPECT_EQ(SampleAt(*part, 9, 30), 0u);
  EXPECT_NE(SampleAt(*part, 10, 30), 0u);

  // These planes are smaller than the 5x5 filter. An even 777 must come through exactly, which
  // fails if weights that fall outside the plane are lost or draw in zeros.
  for (const tagZelSize size : {tagZelSize{1, 1}, {1, 7}, {3, 2}}) {
    const auto tiny = Flat(size, kZelColorModel_Work, {0});
    ReducePlanes(*Flat({9, 40}, kZelColorModel_Work, {777}), *tiny, true);
    Smooth5x5(LuminancePlane(*tiny));
    PlaceBicubic(LuminancePlane(*tiny), {{0, 100}, {0, 60}}, LuminancePlane(*part));
    EXPECT_EQ(SampleAt(*part, 99, 0), 777u);
  }
}

// With a sensor level of 8000 and gains in units of 1024, the balanced channels are full at 16000
// for red, 8000 for green and 12000 for blue.
TEST(OhyearLuminance, GuessesChannelsThatTheSensorCutOff) {
  const FakeRun run{{kZelPropertyModelParameters, Weights()},
                    {kZelPropertyRunSensorLevel, 8000},
                    {kZelPropertyRunWhiteBalanceGains, CellValues{2048, 1024, 1024, 1536}}};
  const auto luminance = [&](int32_t red, int32_t green, int32_t blue) {
    // Even rows run green, red and odd rows blue, green. The negative samples go into the mosaic
    // as they are.
    const auto mosaic = Painted({9, 6}, kZelColorModel_Mosaic, [&](int32_t x, int32_t y) {
      return Samples{x % 2 == y % 2 ? green : y % 2 ? blue : red};
    });
    const auto out = MakeWorkPlane(*mosaic), ofColours = MakeWorkPlane(*mosaic);
    EXPECT_EQ(FindOhyearLuminance({*run.server(), {mosaic.get()}, *out, {}}), kZelError_None);
    // This must follow the painting of the mosaic, whose function reads the same variables. The
    // mosaic keeps -300 while the colour picture gets 0, and both have to lead to the same
    // luminance.
    red = std::max(red, 0), blue = std::max(blue, 0);
    const auto colours =
        Flat({9, 6}, kZelColorModel_RGBPlus, {red, green, blue, (1224 * red + 2404 * green + 468 * blue) >> 12});
    EXPECT_EQ(FindOhyearLuminance({*run.server(), {colours.get()}, *ofColours, {}}), kZelError_None);
    ExpectSameImage(*out, *ofColours);
    // An even colour must give an even plane, so the pixels at the rim are held against one from
    // the middle.
    ExpectSameImage(*out, *Flat({9, 6}, kZelColorModel_Work, At(*out, 4, 3)));
    // The plane holds twice the luminance, hence the halving.
    return SampleAt(*out, 0, 0) / 2.0;
  };
  EXPECT_NEAR(luminance(5000, 2000, 1000), 2782, 2);
  EXPECT_NEAR(luminance(-300, 2000, -5), 1174, 2);
  // The weights alone would give about 10848 here. Channels that are full are raised to the
  // highest of them instead, so cut-off light comes out as an even 16000.
  EXPECT_NEAR(luminance(16000, 8000, 12000), 16000, 10);  // all three are full
  // Green is halfway from its knee at 5250 to its end, and so comes half of the way to the mean of the others.
  EXPECT_NEAR(luminance(12000, 6625, 8000), 0.2988 * 12000 + 0.5869 * (6625 + 10000) / 2 + 0.1143 * 8000, 10);
}

TEST(OhyearStep, TellsWhatItLacks) {
  ZelShrinkRecord record{{}, {16, 12}, {4, 3}, 0, 1, 0, 1};
  // Runs the step once with the given shadow setting, picture size and shrunk image. Whether a map
  // was made is compared just for runs that succeed; a failed one is judged by its code.
  const auto answer = [&](double shadow, tagZelSize size, bool shrunk, bool mapped) {
    FakeRun run{{kZelPropertyModelParameters, Weights()},
                {kZelPropertyShadow, shadow},
                {kZelPropertyModelShadowHighlight, record},
                {kZelPropertyTrimmedSize, tagZelSize{64, 48}}};
    run.values().sourceArea = {0, 0, 64, 48};
    if (shrunk) run->shrinkImage = SampleImage({5, 3});
    const auto step = MakeZel<CZelOhyearProc>(run);
    const ZelError result = step->Execute(SampleImage(size).get());
    EXPECT_TRUE(result != kZelError_None || (step->outputImage() != nullptr) == mapped);
    return result;
  };
  EXPECT_EQ(answer(1, {8, 8}, true, true), kZelError_None);
  // A side of 7 is too small for a map, and this is no error. The shrunk image is absent here too,
  // yet it is missed only at 8 by 8, two cases further down.
  EXPECT_EQ(answer(1, {7, 8}, false, false), kZelError_None);
  EXPECT_EQ(answer(-1, {8, 8}, false, false), kZelError_None);
  EXPECT_EQ(answer(1, {8, 8}, false, false), kZelError_PartMissing);
  // The lambda holds the record by reference, so the next run sees this change. The shrunk image
  // is supplied again, which leaves the empty size as the reason for the failure.
  record.secondSize.height = 0;
  EXPECT_EQ(answer(1, {8, 8}, true, false), kZelError_DataMissing);
}

TEST(OhyearMix, AppliesTheMapWhereThereIsOne) {
  const FakeRun run{{kZelPropertyModelParameters, Weights()}};
  const auto mix = MakeZel<CZelOhyearMixProc>(run);
  // The map is smaller than the picture: it ends after column 4 and row 3. Both inputs reach the
  // mix through their links, so Execute is called without a picture.
  const auto map = MakeZel<Made>(run, kStepOhyear, Flat({5, 4}, kZelColorModel_Work, {32768}), *mix);
  const auto picture = MakeZel<Made>(run, kStepThrough, Flat({8, 8}, kZelColorModel_RGB, {9000, 4000, 2000}), *mix);
  ASSERT_EQ(mix->Execute(), kZelError_None);
  // The map's 32768 about doubles the samples, 2000 to 4001 and 4000 to 8007, while red stops at
  // 16382. The next two pixels lie just beyond the map and come back within 3 of what they were.
  EXPECT_EQ(At(*mix->outputImage(), 4, 3), (Samples{16382, 8007, 4001}));
  EXPECT_EQ(At(*mix->outputImage(), 5, 3), (Samples{8998, 4003, 2001}));
  EXPECT_EQ(At(*mix->outputImage(), 4, 4), (Samples{8998, 4003, 2001}));
}

// Such data come balanced: what filled the sensor stays white under another white balance.
TEST(OhyearMix, BalancesReducedRawDataButNotTheirWhite) {
  const FakeRun run{{kZelPropertyModelParameters, Weights()},
                    {kZelPropertyIsSmallRaw, 1u},
                    {kZelPropertyRunWhiteBalanceGains, CellValues{2048, 1024, 1024, 512}}};
  // The gains stand for 2, 1 and 0.5, so a grey of 5000 becomes 10000, 5000 and 2500. No map is
  // linked, so the balance is what changes the samples.
  for (const auto& [grey, expected] : {std::pair{5000, Samples{10000, 5000, 2500}}, {16320, {16320, 16320, 16320}}}) {
    const auto mix = MakeZel<CZelOhyearMixProc>(run);
    const auto picture = MakeZel<Made>(run, kStepThrough, Flat({8, 8}, kZelColorModel_RGB, {grey, grey, grey}), *mix);
    ASSERT_EQ(mix->Execute(), kZelError_None);
    const Samples mixed = At(*mix->outputImage(), 4, 4);
    for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(mixed[c], expected[c], 20) << grey << ", channel " << c;
  }
}

// A veil of 200 over black and grey squares, with a white part on the right.
TEST(TkrCorrection, TakesAShareOfTheVeilAndLeavesWhite) {
  const auto squares = [](int32_t veil) {
    return [veil](int32_t x, int32_t y) { return Samples(4, x >= 48 ? 16383 : veil + (x / 3 + y / 3) % 2 * 3000); };
  };
  const auto offsets = [&](int32_t veil, uint16_t allowed) {
    // The first entry of the record switches the correction: with 0 the step succeeds but has no
    // output picture.
    const FakeRun run{{kZelPropertyModelID, GetModelIdFromIndex(94)},
                      {kZelPropertyAutoBrightness, 2u},
                      {kZelPropertyTkrRecord, std::array<uint16_t, 42>{allowed, 5}}};
    run->shrinkImage = Flat({16, 12}, kZelColorModel_RGB, {veil, veil + 50, veil + 90});
    const auto step = MakeZel<CZelTkrCorrectionProc>(run);
    const auto developed =
        Painted({80, 30}, kZelColorModel_RGB, [](int32_t x, int32_t) { return Samples(3, x >= 48 ? 65535 : 20000); });
    const auto linear =
        MakeZel<Made>(run, kStepThrough, Painted({80, 30}, kZelColorModel_RGBPlus, squares(veil)), *step);
    const auto recipe = MakeZel<Made>(run, kStepRawRecipe, developed, *step);
    EXPECT_EQ(step->Execute(), kZelError_None);
    // The step ends with this lambda, so the caller needs a reference of its own. It is empty when
    // the step made nothing.
    return CZelImage::Ref::Retain(step->outputImage());
  };
  EXPECT_FALSE(offsets(200, 0));
  const auto hazy = offsets(200, 1), clear = offsets(0, 1);
  ASSERT_TRUE(hazy && clear);
  // In row 10 the columns 0 and 20 are on grey squares and 23 is on a black one: 23 / 3 + 10 / 3 =
  // 10 is even. The offset must not depend on the square.
  for (const uint32_t x : {0u, 20u, 23u}) {
    for (uint32_t c = 0; c < 4; ++c) EXPECT_NEAR(SampleAt(*hazy, x, 10, c), c < 3 ? 200 : 0, 1);
    EXPECT_EQ(At(*clear, x, 10), Samples(4, 0));
  }
  // Column 70 is in the white part, which starts at 48. Taking the veil off there would tint or
  // dim the white.
  EXPECT_EQ(At(*hazy, 70, 10), Samples(4, 0));
}

TEST(LiraCorrection, RefusesTheReferenceThatNothingMakes) {
  const auto picture = SampleImage({8, 8}, kZelColorModel_RGBPlus);
  // The two runs differ in this one setting, so it alone decides between success and refusal.
  for (const uint32_t reference : {0u, 1u}) {
    const FakeRun run{{kZelPropertyAutoBrightness, 1u}, {kZelPropertyUseLiraReference, reference}};
    EXPECT_EQ(MakeZel<CZelLiraCorrectionProc>(run)->Execute(picture.get()),
              reference ? kZelError_NotSupported : kZelError_None);
  }
}

}  // namespace
}  // namespace zel::test
