// White balance, highlights and the colours of reduced RAW data.
#include <gtest/gtest.h>

#include <random>

#include "base/parallel.h"
#include "proc/raw/highlight_colour.h"
#include "proc/raw/highlight_range.h"
#include "proc/raw/small_raw_colours.h"
#include "proc/raw/white_balance_steps.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using zel::test::FakeRun;
using zel::test::FlatImage;

namespace {

constexpr uint32_t kSystemCamera = 0x80000424;

// An existing entry with the same id is replaced, so a test can take a prepared run and change one
// setting of it.
void Put(FakeRun& run, const test::Setting& setting) { run->settings[setting.id] = setting.bytes; }

// The other 35 entries are zero. The third one is the white level, the only entry that the tests
// vary.
std::array<double, 39> Levels(double white) { return {12, 0, white, 1200}; }

// Samples are read as signed 16 bits: a cell that holds 65530 comes back as -6. Values above 32767
// can therefore not be checked with this.
std::vector<int32_t> PixelAt(const CZelImage& image, int32_t x, int32_t y) {
  std::vector<int32_t> pixel;
  for (uint32_t c = 0; c < image.channels; ++c) pixel.push_back(image.Samples<const int16_t>(c)[y][x]);
  return pixel;
}

// The picture is flat, so each cell shows which gain and black level it got: (4000 - black) * gain
// / 1024, rounded down. Width and height are odd to include a last row and column without a
// partner.
TEST(WhiteBalance, GainsAndBlackLevelsFollowTheColourFilter) {
  // The fourth gain carries bit 23 on top of 1536. That bit must not count as part of the gain:
  // the cells concerned come out as 3600 * 1536 / 1024 = 5400.
  FakeRun run{{kZelPropertyModelID, kSystemCamera},
              {kZelPropertyLevelRecord, Levels(4095)},
              {kZelPropertyRunWhiteBalanceGains, CellValues{2048, 1024, 1025, 1536 | 1 << 23}},
              {kZelPropertyRawBlackLevels, CellValues{100, 200, 300, 400}}};
  CZelImage::Ref first;
  // One worker and eight must give the same numbers, however the rows are shared out. The count is
  // set before the step is made.
  for (const int32_t workers : {1, 8}) {
    auto mosaic = FlatImage({37, 31}, kZelColorModel_Mosaic, {4000});
    mosaic->Samples<int16_t>(0)[1][0] = 100;    // below its black level
    mosaic->Samples<int16_t>(0)[0][1] = 12000;  // clips
    run.values().developThreadCount = workers;
    const auto step = MakeZel<CZelWbProc>(run);
    ASSERT_EQ(step->Execute(mosaic.get()), kZelError_None);
    const auto out = step->outputImage()->Samples<const int16_t>(0);
    // Even rows alternate the second and first entries: (4000 - 200) * 1024 / 1024 = 3800, then
    // (4000 - 100) * 2048 / 1024 = 7800. Odd rows take the fourth and third: 5400, then 3700 *
    // 1025 / 1024 = 3703.6, cut to 3703.
    EXPECT_EQ(out[2][2], 3800);
    EXPECT_EQ(out[2][3], 7800);
    EXPECT_EQ(out[3][2], 5400);
    EXPECT_EQ(out[3][3], 3703);
    // What lies below black stays negative instead of stopping at 0: (100 - 400) * 1536 / 1024 =
    // -450.
    EXPECT_EQ(out[1][0], -450);
    EXPECT_EQ(out[0][1], 16383);
    EXPECT_EQ(out[30][36], 3800);
    // The step writes to an image of its own and leaves its input as it was.
    EXPECT_EQ(mosaic->Samples<int16_t>(0)[2][2], 4000);
  }
}

// With no exposure compensation the expected level is 4 * (white + 1) - 1, so 4095 gives 16383 and
// 4351 gives 17407. One stop down doubles it to 32766, while one stop up does not lower it.
TEST(WhiteBalance, ClipLevelsFollowTheRangeOfThePicture) {
  const auto clips = [](double white, double exposure, std::initializer_list<test::Setting> more = {}) {
    FakeRun run(more);
    Put(run, {kZelPropertyModelID, kSystemCamera});
    Put(run, {kZelPropertyLevelRecord, Levels(white)});
    Put(run, {kZelPropertyExposureCompensation, exposure});
    const MosaicBalance balance = MosaicBalance::Of(*run.server());
    return std::vector<int32_t>{balance.clipRed, balance.clipGreen, balance.clipBlue};
  };
  using Clips = std::vector<int32_t>;
  EXPECT_EQ(clips(4095, 0), (Clips{16383, 16383, 16383}));
  EXPECT_EQ(clips(4095, 1), (Clips{16383, 16383, 16383}));
  EXPECT_EQ(clips(4351, 0), (Clips{17407, 17407, 17407}));  // halfway to 18431
  EXPECT_EQ(clips(4095, -1), (Clips{32766, 32766, 32766}));
  // A clip level given for green replaces only the green one; red and blue keep the computed
  // value.
  EXPECT_EQ(clips(4095, 0, {{kZelPropertyRunClipLevelGreen, int32_t{9000}}}), (Clips{16383, 9000, 16383}));
}

TEST(HighlightColour, FadesTowardsWhite) {
  const auto pixel = [](int32_t iso, int32_t r, int32_t g, int32_t b) {
    const ZelRawPixel p = ZelCSupPixel(iso, {r, g, b});
    return std::vector<int32_t>{p.red, p.green, p.blue};
  };
  // Even a grey pixel moves by a unit or two, because the conversion to luminance and chroma and
  // back works in whole numbers.
  EXPECT_EQ(pixel(0, 8000, 8000, 8000), (std::vector{8001, 8002, 7999}));
  // At full fading only the luminance is left, and the way back multiplies it by 4098 / 4096 for
  // green and 4095 / 4096 for blue. So 16383 becomes 16390 and 16379, and green may end above
  // 16383.
  EXPECT_EQ(pixel(0, 16383, 16383, 16383), (std::vector{16383, 16390, 16379}));
  // The luminance is (1224 * 15000 + 2404 * 14000 + 468 * 9000) / 4096 = 13727, and all three
  // results lie within 6 of it: at this ISO value the colour is gone.
  EXPECT_EQ(pixel(300, 15000, 14000, 9000), (std::vector{13727, 13733, 13723}));

  // Nine columns leave one without a partner. The values 8002, 8001 and 7999 are those of the
  // single pixel above, so they also tell which cell is green, red or blue.
  auto mosaic = FlatImage({9, 10}, kZelColorModel_Mosaic, {8000});
  const auto step = MakeZel<CZelRawCSupProc>(FakeRun());
  ASSERT_EQ(step->Execute(mosaic.get()), kZelError_None);
  const auto out = step->outputImage()->Samples<const int16_t>(0);
  EXPECT_EQ(out[1][0], 8000);  // the outermost cells stay
  EXPECT_EQ(out[2][0], 8002);
  EXPECT_EQ(out[2][7], 8001);
  EXPECT_EQ(out[3][0], 7999);
  EXPECT_EQ(out[2][8], 8000);
  EXPECT_EQ(out[8][1], 8000);
  // With four rows the picture is hardly more than its border; the step must still succeed.
  auto low = FlatImage({4, 4}, kZelColorModel_Mosaic, {8000});
  EXPECT_EQ(MakeZel<CZelRawCSupProc>(FakeRun())->Execute(low.get()), kZelError_None);
  // The step takes mosaic data only. An RGB picture counts as no input at all and gives an error,
  // not a copy.
  auto colours = FlatImage({8, 8}, kZelColorModel_RGB, {1, 2, 3});
  EXPECT_EQ(MakeZel<CZelRawCSupProc>(FakeRun())->Execute(colours.get()), kZelError_NoInputImage);
}

// The white level decides whether there is room above the usual clip level: 4095 leaves none, 4607
// raises it from 16383 to 18431. The gains matter to the thumbnail tests, where the step may apply
// them itself.
FakeRun HighlightRun(double white) {
  std::array<uint8_t, 112> parameters{};
  return {{kZelPropertyModelID, kSystemCamera},
          {kZelPropertyLevelRecord, Levels(white)},
          {kZelPropertyModelToneParameters, std::vector<uint8_t>(parameters.begin(), parameters.end())},
          {kZelPropertyRunWhiteBalanceGains, CellValues{2000, 1024, 1024, 1600}}};
}

TEST(HighlightRange, ComesBackOnlyWhereThereIsRoomForIt) {
  auto picture = FlatImage({64, 40}, kZelColorModel_RGBPlus, {3000, 3000, 3000, 3000});
  auto ordinary = MakeZel<CZelHighlightRangeCorrectionProc>(HighlightRun(4095));
  ASSERT_EQ(ordinary->Execute(picture.get()), kZelError_None);
  // Without room the step hands on the very same image, so the pointers are compared and not the
  // pixels.
  EXPECT_EQ(ordinary->outputImage(), picture.get());

  // Values go to row 20, plane by plane: red, green, blue, luminance. The cast stores -6 as 65530,
  // which PixelAt turns back into -6.
  const auto set = [&](int32_t x, std::initializer_list<int32_t> pixel) {
    uint32_t c = 0;
    for (const int32_t value : pixel) picture->Samples<uint16_t>(c++)[20][x] = static_cast<uint16_t>(value);
  };
  set(1, {18000, 14335, 18000, 15900});  // green clips between bright red and blue
  set(2, {-6, 500, 600, 350});
  set(3, {32767, 32767, 32767, 32767});
  const auto step = MakeZel<CZelHighlightRangeCorrectionProc>(HighlightRun(4607));
  ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
  const CZelImage& out = *step->outputImage();
  EXPECT_EQ(PixelAt(out, 0, 0), (std::vector{3000, 3000, 3000, 3000}));
  // Green must rise from 14335 towards its neighbours at 18000, and the stored luminance of 15900
  // must rise with it.
  const auto restored = PixelAt(out, 1, 20);
  EXPECT_GT(restored[1], 17000);
  EXPECT_GT(restored[3], 16500);
  EXPECT_EQ(PixelAt(out, 2, 20)[0], -6);
  EXPECT_NEAR(PixelAt(out, 2, 20)[3], 350, 1);  // a value below 0 takes no light away
  // Input far above the range is brought down to the clip level, 4 * 4608 - 1 = 18431.
  for (const int32_t value : PixelAt(out, 3, 20)) EXPECT_LE(value, 18431);
}

// Most pixels are found to need nothing by a table; that must not change one.
TEST(HighlightRange, ShortCutChangesNothing) {
  const FakeRun run = HighlightRun(4607);
  const HighlightRange range(*run.server(), {2000, 1024, 1024, 1600}, false);
  auto picture = FlatImage({256, 64}, kZelColorModel_RGBPlus, {0, 0, 0, 0});
  uint32_t seed = 1;
  // A fixed generator of its own gives the same picture with any standard library. The division
  // drops the low 16 bits, which repeat after few steps in a generator of this kind.
  const auto random = [&seed](uint32_t below) { return (seed = seed * 1664525 + 1013904223) / 65536 % below; };
  for (int32_t y = 0; y < 64; ++y)
    for (int32_t x = 0; x < 256; ++x) {
      const bool even = y % 2 == 0;  // such rows have whole runs that are calm, and others that are nearly so
      // In even rows grey climbs by 1 for each pixel and 280 for each row, up to 62 * 280 + 255 =
      // 17615, with colours at most 49 apart. In odd rows about half the pixels may differ by up
      // to 3999.
      const uint32_t grey = even ? 280 * y + x : random(18000), spread = 1 + random(even || random(2) ? 50 : 4000);
      uint32_t light = 0;
      for (uint32_t c = 0; c < 3; ++c) {
        const uint32_t value = grey + random(spread);
        // The weights add up to 4096, so the shift by 12 below gives a luminance on the scale of
        // the colours.
        light += value * std::array{1224u, 2404u, 468u}[c];
        picture->Samples<uint16_t>(c)[y][x] = static_cast<uint16_t>(value);
      }
      picture->Samples<uint16_t>(3)[y][x] = static_cast<uint16_t>(light >> 12);
    }
  const auto out = picture->Duplicate();
  const auto planes = [](const CZelImage& image, auto& to) {
    for (uint32_t c = 0; c < 4; ++c) to[c] = image.Samples<uint16_t>(c);
  };
  Plane<uint16_t> to[4];
  Plane<const uint16_t> from[4];
  planes(*picture, from);
  planes(*out, to);
  range.Apply(from, to, {0, 0, 256, 64});
  // Here source and target are the same planes. A pixel written early must not alter the result of
  // a later one.
  const auto inPlace = picture->Duplicate();
  planes(*inPlace, from);
  planes(*inPlace, to);
  range.Apply(from, to, {0, 0, 256, 64});
  for (uint32_t c = 0; c < 4; ++c)
    for (int32_t y = 0; y < 64; ++y) ASSERT_TRUE(std::equal(to[c][y], to[c][y] + 256, out->Samples<uint16_t>(c)[y]));
  // The source planes still point at the copy that was just overwritten, so they have to go back
  // to the untouched picture.
  planes(*picture, from);
  // Without the luminance plane every pixel goes the long way.
  const auto slow = picture->Duplicate();
  planes(*slow, to);
  from[3] = {};
  range.Apply(from, to, {0, 0, 256, 64});
  int changed = 0;
  // Only the three colours are compared, since the slow run had no luminance to start from.
  for (uint32_t c = 0; c < 3; ++c)
    for (int32_t y = 0; y < 64; ++y)
      for (int32_t x = 0; x < 256; ++x) {
        ASSERT_EQ(out->Samples<uint16_t>(c)[y][x], slow->Samples<uint16_t>(c)[y][x]);
        changed += out->Samples<uint16_t>(c)[y][x] != picture->Samples<uint16_t>(c)[y][x];
      }
  // Guards against an empty success: if no pixel changed, the comparisons above would prove
  // nothing.
  EXPECT_GT(changed, 100);
}

TEST(HighlightRange, ThumbnailsTakeTheirWhiteBalanceHere) {
  FakeRun run = HighlightRun(4607);
  Put(run, {kZelPropertyIsSmallRaw, 1u});
  auto picture = FlatImage({16, 16}, kZelColorModel_RGBPlus, {1000, 1000, 1000, 1000});
  const auto step = MakeZel<CZelHighlightRangeCorrectionProc>(run, true);
  ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
  const auto pixel = PixelAt(*step->outputImage(), 5, 5);
  // The gains are applied in this step: 1000 * 2000 / 1024 = 1953 for red and 1000 * 1600 / 1024 =
  // 1562 for blue.
  EXPECT_NEAR(pixel[0], 1953, 1);
  EXPECT_NEAR(pixel[2], 1562, 1);
  // Both sets of gains are then put to 1024, a factor of one, so that a later step does not apply
  // them a second time.
  for (const auto gains : {prop::RunWhiteBalanceGains, prop::RunPreviewGains})
    EXPECT_EQ(run.server()->Require(gains).red, 1024);

  // The simple rules leave it to the steps behind.
  run = HighlightRun(4607);
  // With this image source the red gain remains 2000 after the step. That also lets the next test
  // use one run for several pictures.
  run.values().imageSource = kZelImageSrc_Thumbnail;
  ASSERT_EQ(MakeZel<CZelHighlightRangeCorrectionProc>(run, true)->Execute(picture.get()), kZelError_None);
  EXPECT_EQ(run.server()->Require(prop::RunWhiteBalanceGains).red, 2000);
}

// The values were worked out apart from this code.
TEST(HighlightRange, ThumbnailsTakeTheirGreenFromRedAndBlue) {
  FakeRun run = HighlightRun(4607);
  run.values().imageSource = kZelImageSrc_Thumbnail;
  using Pixel = std::vector<int32_t>;
  // In the first case green already lies between red and blue and stays, while blue gains a
  // little. In the next two it lies below both and is raised, to 17485 and 14427. In the last it
  // exceeds both and nothing changes.
  for (const auto& [stored, restored] : {std::pair<Pixel, Pixel>{{18000, 14335, 9000}, {18000, 14335, 9149}},
                                         {{17000, 14335, 18000}, {17000, 17485, 18000}},
                                         {{16000, 12000, 17500}, {16000, 14427, 17500}},
                                         {{12000, 13000, 12500}, {12000, 13000, 12500}}}) {
    auto picture = FlatImage({16, 16}, kZelColorModel_RGBPlus, {0, 0, 0, 0});
    // Everything but this one pixel stays 0, the luminance plane included.
    for (uint32_t c = 0; c < 3; ++c) picture->Samples<uint16_t>(c)[5][5] = static_cast<uint16_t>(stored[c]);
    const auto step = MakeZel<CZelHighlightRangeCorrectionProc>(run, true);
    ASSERT_EQ(step->Execute(picture.get()), kZelError_None);
    Pixel seen = PixelAt(*step->outputImage(), 5, 5);
    seen.pop_back();  // the luminance
    EXPECT_EQ(seen, restored);
  }
}

// A chroma of 16384 means no colour, so the results show just the offset that the step adds to it.
// PlainColours below yields the same numbers with the offsets named here.
TEST(SmallRaw, ModelAndVersionSayHowChromaIsStored) {
  const auto convert = [](uint32_t model, const char* version, uint32_t sampling) {
    // Demosaicing alone leaves out the fading of highlights, which moves each value a little.
    FakeRun run{
        {kZelPropertyModelID, model}, {kZelPropertyLosslessSampling, sampling}, {kZelPropertyRunDemosaicOnly, 1u}};
    // Without a version the property is missing altogether, which differs from an empty text. The
    // bytes include the closing zero.
    if (version)
      Put(run, {kZelPropertyCameraVersionText, std::vector<uint8_t>(version, version + strlen(version) + 1)});
    auto stored = FlatImage({8, 8}, kZelColorModel_BGR, {1000, 16384, 16384});
    const auto step = MakeZel<CZelSRAW2RGBYProc>(run);
    EXPECT_EQ(step->Execute(stored.get()), kZelError_None);
    return PixelAt(*step->outputImage(), 3, 3);
  };
  // Offset 3 gives 1000 + 3 for red and blue and (1997 * 2048 - 778 * 3) / 4096 = 997 for green.
  // The other sampling has offset 2. The fourth plane repeats green here.
  EXPECT_EQ(convert(0x80000427, nullptr, 2), (std::vector{1003, 997, 1003, 997}));
  EXPECT_EQ(convert(0x80000427, nullptr, 1), (std::vector{1002, 998, 1002, 998}));
  // This model uses the precise matrix. Offset 16 gives red 1000 + 22979 * 16 / 16384 = 1022;
  // version 1.0.6 has offset 6 and gives 1008. An unknown version counts as an old one.
  EXPECT_EQ(convert(0x80000176, nullptr, 2), (std::vector{1022, 983, 1028, 983}));
  EXPECT_EQ(convert(0x80000176, "Firmware 1.0.5", 2), (std::vector{1022, 983, 1028, 983}));
  EXPECT_EQ(convert(0x80000176, "Firmware 1.0.6", 2), (std::vector{1008, 993, 1010, 993}));
  // Each part has three decimal digits: 1 * 1000000 + 2 * 1000, with 0 for the part left out.
  EXPECT_EQ(ZelParseVersionNumber("v1.2"), 1002000);
  EXPECT_EQ(ZelParseVersionNumber("none"), std::nullopt);
}

// One pixel, in whole numbers of 64 bits.
std::array<int64_t, 4> PlainColours(const SmallRawConversion& k, int64_t y, int64_t u, int64_t v) {
  using Finish = SmallRawConversion::Finish;
  using Colours = std::array<int64_t, 3>;
  // Division cuts towards zero here and in the lines below, unlike a right shift, which rounds
  // negative values down. The two must not be exchanged.
  const auto luminance = [](const Colours& c) { return (1224 * c[0] + 2404 * c[1] + 468 * c[2]) / 4096; };
  const auto times = [](Colours& c, const Colours& gains) {
    for (size_t i = 0; i < 3; ++i) c[i] = c[i] * gains[i] / 1024;
  };
  u = (u - 16384) * k.chromaScale + k.chromaOffset, v = (v - 16384) * k.chromaScale + k.chromaOffset;
  Colours c{y + v, ((2 * y - v) * 2048 - 778 * u) / 4096, y + u};
  if (k.precise)
    c = {(y * 16384 + 22929 * v + 50 * u) / 16384, (y * 16384 - 5640 * u - 11751 * v) / 16384,
         (y * 16384 + 29040 * u - 101 * v) / 16384};
  // The second green offset plays no part, as these colours have a single green.
  const Colours offsets{k.offsets.red, k.offsets.green1, k.offsets.blue};
  // The first clamp comes before the subtraction and the second after it. An offset of INT32_MIN
  // then ends at 32767 and INT32_MAX at 0; in 32 bits the difference could overflow.
  for (size_t i = 0; i < 3; ++i) c[i] = std::clamp<int64_t>(std::clamp<int64_t>(c[i], 0, 65535) - offsets[i], 0, 32767);
  if (k.fadesHighlights) {
    // Grey of value g lands near g / 16, plus the ISO term. Up to place 870 the chroma keeps 1016
    // / 1024; from there it falls to nothing at 1020. Place 945 leaves 1016 * 75 / 150 = 508,
    // about half.
    const int64_t place = std::min<int64_t>((c[0] + 3 * c[1] + c[2] + 40) / 80 + k.referenceIso, 1023);
    // The luminance is taken here because the colours are overwritten below.
    const int64_t left = place <= 870 ? 1016 : 1016 * std::max<int64_t>(1020 - place, 0) / 150, light = luminance(c);
    u = (2048 * c[2] - 1356 * c[1] - 691 * c[0]) / 4096 * left / 1024;
    v = (2048 * c[0] - 1714 * c[1] - 333 * c[2]) / 4096 * left / 1024;
    c = {2 * (2871 * v + 2048 * light - u) / 4096, (4098 * light - 2925 * v - 1412 * u) / 4096,
         (4095 * light + 7254 * u) / 4096};
  }
  if (k.finish == Finish::CameraGains || k.finish == Finish::AllGains)
    times(c, {k.cameraGains.red, k.cameraGains.green1, k.cameraGains.blue});
  // With both sets the camera gains come first, cut to whole numbers but not clamped in between.
  // Two gains of 1 << 20 can carry a value far past 32 bits.
  if (k.finish == Finish::WhiteBalance || k.finish == Finish::AllGains) times(c, {k.red, k.green, k.blue});
  for (int64_t& value : c) value = std::clamp<int64_t>(value, 0, k.finish == Finish::None ? 65535 : 16383);
  return {c[0], c[1], c[2], k.withLuminance ? luminance(c) : c[1]};
}

TEST(SmallRaw, EveryFinishFollowsThePlainRules) {
  constexpr int32_t kWidth = 700, kLeft = 3;
  std::mt19937 random(7);
  const auto below = [&](int32_t end) { return std::uniform_int_distribution(0, end - 1)(random); };
  // The round number picks the case: its lowest bit wild data, the next the precise matrix, and
  // round / 4 % 5 the finish. These 20 combinations come up ten times each.
  for (int round = 0; round < 200; ++round) {
    // Ordinary data and gains, and any that a damaged file can hold.
    const bool wild = round % 2 == 1;
    const int32_t most = wild ? (1 << 20) + 1 : 4096;
    SmallRawConversion k;
    k.precise = round / 2 % 2 == 1;
    k.chromaScale = k.precise ? 4 : 1, k.chromaOffset = below(17);
    if (wild) k.offsets = {below(2000) - 1000, below(2000) - 1000, 0, below(2) == 1 ? INT32_MIN : INT32_MAX};
    k.fadesHighlights = below(3) != 0, k.referenceIso = 100 * below(4);
    k.cameraGains = {below(most), below(most), 0, below(most)};
    k.red = below(most), k.green = below(most), k.blue = below(most);
    k.finish = static_cast<SmallRawConversion::Finish>(round / 4 % 5);
    k.withLuminance = below(2) == 1;

    const auto image = FlatImage({kWidth, 1}, kZelColorModel_RGBPlus, {0, 0, 0, 0});
    uint16_t stored[3][kWidth];
    for (size_t x = 0; x < kWidth; ++x)
      for (size_t c = 0; c < 3; ++c)
        stored[c][x] = static_cast<uint16_t>(wild ? below(65536) : c == 0 ? below(16384) : 14384 + below(4000));
    const auto in = [&](size_t c) { return Plane<const uint16_t>(stored[c], 0, kWidth, 1); };
    const auto out = [&](uint32_t c) { return image->Samples<uint16_t>(c); };
    // The area starts at column 3 and has 697 pixels, so neither its start nor its length is a
    // round number.
    ConvertSmallRaw(k, {in(0), in(1), in(2)}, {out(0), out(1), out(2), out(3)}, {kLeft, 0, kWidth - kLeft, 1});
    for (int32_t x = kLeft; x < kWidth; ++x) {
      // Chroma is read as signed: a wild 40000 means -25536.
      const auto chroma = [&](size_t c) { return static_cast<int16_t>(stored[c][x]); };
      const auto wanted = PlainColours(k, stored[0][x], chroma(1), chroma(2));
      for (uint32_t c = 0; c < 4; ++c) ASSERT_EQ(out(c)[0][x], wanted[c]) << "round " << round << ", pixel " << x;
    }
  }
}

}  // namespace
