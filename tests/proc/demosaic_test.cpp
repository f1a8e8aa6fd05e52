// The ways from a mosaic to colours, on arrays and as steps.
#include <gtest/gtest.h>

#include <cmath>

#include "core/memory_stream.h"
#include "image/plane_codec.h"
#include "proc/raw/decode/stored_planes.h"
#include "proc/raw/demosaic/demosaic_directional.h"
#include "proc/raw/demosaic/demosaic_fast.h"
#include "proc/raw/demosaic/demosaic_full.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "proc/raw/demosaic/divided_raw.h"
#include "proc/raw/demosaic/reduced_raw.h"
#include "property/image_area_record.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_picture.h"

namespace zel {
namespace {

// A scene and the mosaic that a sensor sees of it: green and red, then blue and green. Rings that grow finer, a wheel
// of edges in every direction, and colours that change slowly, as in most pictures.
struct Scene {
  // The mosaic keeps one channel of At for each pixel, so Quality can compare a developed picture
  // with the full scene it was taken from.
  Scene(int32_t width, int32_t height) : width(width), height(height) {
    mosaic = CZelImage::Create({static_cast<uint32_t>(width), static_cast<uint32_t>(height)}, 1,
                               kZelPixelOrder_Interleaved, false, 16);
    const Plane<uint16_t> out = mosaic->Samples<uint16_t>(0);
    for (int32_t y = 0; y < height; ++y)
      for (int32_t x = 0; x < width; ++x)
        out[y][x] = static_cast<uint16_t>(At(x, y, (x + y) % 2 == 0 ? 1 : y % 2 ? 2 : 0));
  }
  // The channel enters through the hue alone, so the rings and spokes are detail without colour,
  // and false colours there count as errors. Values stay between 3000 and 11000, away from
  // clipping.
  int32_t At(int32_t x, int32_t y, int32_t channel) const {
    const double dx = x - width * 0.3, dy = y - height * 0.5, ex = x - width * 0.75, r2 = dx * dx + dy * dy;
    const double rings = std::sin(r2 * 0.6 / (width * 0.3)) * 1800;
    // Near an edge sin(12 a) x r / 12 is about a x r, the distance from the edge in pixels, so an
    // edge is about two pixels wide at any distance from the hub.
    const double spokes = std::clamp(std::sin(std::atan2(dy, ex) * 12) * std::hypot(ex, dy) / 12, -1.0, 1.0) * 2500;
    const double hue = std::sin(x * 0.011 + channel * 2.1) * std::cos(y * 0.013) * 1500;
    return static_cast<int32_t>(7000 + (x < width / 2 ? rings : spokes) + hue);
  }
  // In decibels, on pixels away from the edges.
  double Quality(const CZelImage& developed) const {
    // The count runs over all three channels. The picture must be larger than 16 pixels both ways,
    // or the 8 pixels left out at each side leave nothing to average.
    double squares = 0, count = 0;
    for (int32_t c = 0; c < 3; ++c)
      for (int32_t y = 8; y < height - 8; ++y)
        for (int32_t x = 8; x < width - 8; ++x, ++count)
          squares += std::pow(developed.Samples<uint16_t>(static_cast<uint32_t>(c))[y][x] - At(x, y, c), 2);
    // The peak is 16383: a mean squared error of 100 gives 20 x log10(1638.3), about 64.3
    // decibels.
    return 10 * std::log10(16383.0 * 16383.0 / (squares / count));
  }
  int32_t width, height;
  CZelImage::Ref mosaic;
};

// Even rows hold green then red, odd rows blue then green, as in Scene.
CZelImage::Ref FlatMosaic(tagZelSize size, uint16_t r, uint16_t g, uint16_t b) {
  auto mosaic = CZelImage::Create(size, 1, kZelPixelOrder_Interleaved, false, 16);
  const Plane<uint16_t> out = mosaic->Samples<uint16_t>(0);
  for (int32_t y = 0; y < out.height(); ++y)
    for (int32_t x = 0; x < out.width(); ++x) out[y][x] = (x + y) % 2 == 0 ? g : y % 2 ? b : r;
  return mosaic;
}

// Takes the place of the step before the one under test: its output is set at construction, so
// there is nothing left to process.
struct MosaicSource final : CZelBaseProc {
  MosaicSource(ZelRef<CZelPropertyServer> server, ZelRef<CZelImage> image) : CZelBaseProc(server, kStepThrough) {
    SetOutputImage(image);
  }
  ZelError Process(Band&) override { return kZelError_None; }
};

template <class Step, class... Args>
ZelRef<CZelImage> Develop(const test::FakeRun& run, const ZelRef<CZelImage>& mosaic, Args&&... args) {
  const auto source = MakeZel<MosaicSource>(run.server(), mosaic);
  const auto step = MakeZel<Step>(run.server(), std::forward<Args>(args)...);
  // The step finds its mosaic through this link, so it must be made before Execute, and the source
  // has to live until Execute returns.
  source->LinkTo(step.get());
  EXPECT_EQ(step->Execute(), kZelError_None);
  return ZelRef<CZelImage>::Retain(step->outputImage());
}

TEST(Demosaic, EveryWayGivesFlatColoursBack) {
  test::FakeRun run;
  const auto mosaic = FlatMosaic({90, 70}, 9000, 6000, 3000);
  const auto full = Develop<CZelInterpolateFullHQProc>(run, mosaic);
  const auto fast = Develop<CZelInterpolateFullLowQualityProc>(run, mosaic);
  // Gains and black level are off, so the colours must come back as they went in.
  const ZelHalfDemosaicOptions options{
      .applyGains = false, .subtractBlack = false, .colours = ZelHalfDemosaicOptions::Colours::RGBY};
  const auto half = Develop<CZelInterpolateHalfProc>(run, mosaic, options);
  EXPECT_EQ(half->width, 45u);
  // 26844000 / 4096, cut to 6553. The half size step weighs colours a little differently, (4928 r
  // + 9600 g + 1856 b) / 16384, which gives 6562; hence the tolerance of 25 for that plane.
  const int32_t luminance = (1224 * 9000 + 2404 * 6000 + 468 * 3000) >> 12;
  const int32_t wanted[4] = {9000, 6000, 3000, luminance};
  for (uint32_t c = 0; c < 4; ++c) {
    for (int32_t y = 2; y < 30; ++y) {
      for (int32_t x = 2; x < 40; ++x) {
        // Full quality is read at blue sites and fast at red sites, so green and one other colour
        // must be interpolated there.
        ASSERT_EQ(full->Samples<uint16_t>(c)[2 * y + 1][2 * x], wanted[c]) << c;
        ASSERT_EQ(fast->Samples<uint16_t>(c)[2 * y][2 * x + 1], wanted[c]) << c;
        ASSERT_NEAR(half->Samples<uint16_t>(c)[y][x], wanted[c], c == 3 ? 25 : 0) << c;
      }
    }
  }
}

TEST(Demosaic, FullQualityIsFarBetterThanFast) {
  test::FakeRun run;
  const Scene scene(800, 600);
  const double full = scene.Quality(*Develop<CZelInterpolateFullHQProc>(run, scene.mosaic));
  const double fast = scene.Quality(*Develop<CZelInterpolateFullLowQualityProc>(run, scene.mosaic));
  // Four decibels mean that the squared error of the fast way is more than 2.5 times as large.
  EXPECT_GT(full, fast + 4) << fast;
}

TEST(Demosaic, PartsAndTilesLeaveNoSeams) {
  for (const tagZelSize size : {tagZelSize{1050, 90}, tagZelSize{125, 41}, tagZelSize{7, 5}, tagZelSize{2, 2}}) {
    const auto width = static_cast<int32_t>(size.width), height = static_cast<int32_t>(size.height);
    const Scene scene(width, height);
    // The copy is taken before either is filled, so both start out the same.
    const auto whole = CZelImage::Create(size, 5, kZelPixelOrder_Planar, true, 16), parts = whole->Duplicate();
    DirectionalDemosaic demosaic;
    const auto fill = [&](CZelImage& image, int32_t x, int32_t y, int32_t columns, int32_t rows) {
      const auto part = [&](uint32_t c) { return image.Samples<uint16_t>(c).Part(x, y, columns, rows); };
      // The mosaic is passed whole and only the target is cut, so a part can read neighbours
      // beyond its own border. The position tells which colour its first sample has.
      demosaic.Fill(scene.mosaic->Samples<const int16_t>(0), {x, y}, {part(0), part(1), part(2), part(3)});
    };
    fill(*whole, 0, 0, width, height);
    // Parts 13 rows high begin on even and odd rows in turn, so the colour pattern starts
    // differently from one to the next.
    for (int32_t y = 0; y < height; y += 13)
      for (int32_t x = 0; x < width; x += 48) fill(*parts, x, y, std::min(48, width - x), std::min(13, height - y));
    for (uint32_t c = 0; c < 4; ++c) test::ExpectSamePicture(parts->Samples<uint16_t>(c), whole->Samples<uint16_t>(c));
  }
}

TEST(Demosaic, StaysInRangeForAnySamples) {
  auto mosaic = CZelImage::Create({300, 200}, 1, kZelPixelOrder_Interleaved, false, 16);
  uint32_t random = 7;
  const Plane<int16_t> samples = mosaic->Samples<int16_t>(0);
  for (int32_t y = 0; y < 200; ++y) {
    for (int32_t x = 0; x < 300; ++x) {
      random = random * 1664525 + 1013904223;
      constexpr int16_t kExtremes[] = {-32768, -6, 0, 32767};
      // The upper half jumps between the ends of the signed range and values near 0, picked by the
      // top two random bits; the lower half takes any 16-bit sample.
      samples[y][x] = y < 100 ? kExtremes[random >> 30] : static_cast<int16_t>(random >> 16);
    }
  }
  test::FakeRun run;
  const auto developed = Develop<CZelInterpolateFullHQProc>(run, mosaic);
  // Samples are read unsigned, so a negative result would show as 32768 or more: one bound covers
  // both ends.
  for (uint32_t c = 0; c < 4; ++c)
    for (int32_t y = 0; y < 200; ++y)
      for (int32_t x = 0; x < 300; ++x) ASSERT_LE(developed->Samples<uint16_t>(c)[y][x], 32767);
}

TEST(Demosaic, LargePicturesAreMadeInParts) {
  struct Case {
    uint32_t width, height, limit;
    std::vector<int32_t> heights;
  };
  // The limit sets the number of parts, rounded down, and is no upper bound for a part: 24000000 /
  // 9000000 gives two parts of 12000000 pixels. With 5000 rows the first part is shortened from
  // 2500 to 2496 and the last takes the rest. A picture 30 rows high stays whole however wide it
  // is.
  for (const Case& c : {Case{6000, 4000, 9000000, {2000, 2000}}, Case{7000, 5000, 12000000, {2496, 2504}},
                        Case{6000, 2999, 12000000, {2999}}, Case{4000000, 30, 12000000, {30}}}) {
    const auto parts = DivideRaw(c.width, c.height, c.limit);
    ASSERT_EQ(parts.size(), c.heights.size());
    for (size_t i = 0; i < parts.size(); ++i) EXPECT_EQ(parts[i].height, c.heights[i]);
  }
  // 100000000 / 9000000 would be 11 parts, but 8 are expected.
  EXPECT_EQ(DivideRaw(10000, 10000, 9000000).size(), 8u);
  const auto thirds = DivideRaw(6000, 6000, 12000000);
  ASSERT_EQ(thirds.size(), 3u);
  // Begin and end are shares of 100: the third part starts at 2 x 100 / 3, cut to 66, and the last
  // part must end at exactly 100.
  EXPECT_EQ(thirds[2].begin, 66);
  EXPECT_EQ(thirds[2].end, 100);
}

TEST(DemosaicFast, TakesTheBlackLevelOffAndWritesNoEdge) {
  // Four black levels of 1024 with the lowest byte first: red becomes 2000 - 1024 = 976 and green
  // 1500 - 1024 = 476.
  test::FakeRun run{{kZelPropertyRawBlackLevels, std::vector<uint8_t>{0, 4, 0, 0, 0, 4, 0, 0, 0, 4, 0, 0, 0, 4, 0, 0}}};
  const auto mosaic = FlatMosaic({40, 30}, 2000, 1500, 1000);
  const auto developed =
      Develop<CZelInterpolateFullLowQualityProc>(run, mosaic, ZelFastDemosaicOptions{true, false, false});
  ASSERT_EQ(developed->planeCount, 3u);
  EXPECT_EQ(developed->Samples<uint16_t>(0)[10][11], 976);
  EXPECT_EQ(developed->Samples<uint16_t>(1)[11][11], 476);
  EXPECT_EQ(developed->Samples<uint16_t>(2)[11][11], 0);  // below black
  // Two columns at each side have to stay 0, although flat red would give 976 there.
  for (const int32_t edge : {0, 1, 38, 39}) EXPECT_EQ(developed->Samples<uint16_t>(0)[10][edge], 0) << edge;
}

// Colour differences around grey change their sign from pixel to pixel.
TEST(ReducedRawSizes, KeepSmallSignedSamplesSmall) {
  // Read as unsigned, -3 would be 65533, and its mean with 3 would be 32768 instead of 0.
  const auto picture = CZelImage::Create({32, 32}, kZelColorModel_Three, kZelPixelOrder_Planar, true, 16);
  for (int32_t y = 0; y < 32; ++y)
    for (int32_t x = 0; x < 32; ++x) picture->Samples<int16_t>(1)[y][x] = x % 2 == 0 ? -3 : 3;
  const auto reduced = ShrinkToRawSize(*picture, 2);
  const auto differences = reduced->Samples<int16_t>(1);
  for (int32_t x = 0; x < differences.width(); ++x) EXPECT_LE(std::abs(differences[5][x]), 3) << x;
}

TEST(DemosaicHalf, AppliesBlackLevelGainsAndSize) {
  const double levels[39] = {12, 0, 4095};
  test::FakeRun run{{kZelPropertyModelID, 0x80000347u},
                    {kZelPropertyExposureCompensation, -1.0},
                    {kZelPropertyRawBlackLevels, std::array{1024, 1024, 1024, 1024}}};
  // The setting holds raw bytes, so the 39 doubles are copied as they lie in memory.
  run->settings[kZelPropertyLevelRecord].assign(reinterpret_cast<const uint8_t*>(levels),
                                                reinterpret_cast<const uint8_t*>(levels) + sizeof levels);
  const ZelHalfDemosaicOptions options{
      .applyGains = true, .subtractBlack = true, .colours = ZelHalfDemosaicOptions::Colours::RGB};
  const auto developed = Develop<CZelInterpolateHalfProc>(run, FlatMosaic({80, 60}, 3024, 5024, 16383), options);
  EXPECT_EQ(developed->Samples<uint16_t>(0)[10][10], 4000);  // (3024 - 1024) x 2
  EXPECT_EQ(developed->Samples<uint16_t>(1)[10][10], 4000);
  // Blue is 15359 x 1600 / 1024, cut to 23998, and must not be stopped at 16383.
  EXPECT_EQ(developed->Samples<uint16_t>(2)[10][10], 15359 * 1600 / 1024);  // above white, as the exposure allows

  // This size code turns 80 columns into 20, a quarter instead of half.
  run->settings[kZelPropertyRawSizeCode] = {3, 0, 0, 0};
  EXPECT_EQ(Develop<CZelInterpolateHalfProc>(run, FlatMosaic({80, 60}, 1, 1, 1), options)->width, 20u);
  run.values().ratio = kZelProcessRatio_Eighth;
  // The size code goes away so that the ratio decides the size: 160 / 8 = 20.
  run->settings.erase(kZelPropertyRawSizeCode);
  const auto eighth = Develop<CZelInterpolateHalfProc>(run, FlatMosaic({160, 120}, 3024, 5024, 1024), options);
  EXPECT_EQ(eighth->width, 20u);
  EXPECT_EQ(eighth->Samples<uint16_t>(0)[7][10], 4000);
}

// A file that ends with two planes of 6 x 4 samples.
std::vector<uint8_t> PackageFile(bool packed) {
  ByteWriter out;
  // Seven bytes of text come first, then 8 zeros, so the width lies at byte 15, the height at 19,
  // the packed flag at 23, the first plane's length at 27 and its data at 31. The damage tests
  // below rely on these places.
  out.PutText("picture").PutZeros(8).Put<uint32_t>(6).Put<uint32_t>(4).Put<uint32_t>(packed);
  for (uint16_t plane = 0; plane < 2; ++plane) {
    std::vector<uint16_t> samples;
    // A sample names its plane and position: 1000 x plane + 6 x row + column.
    for (uint16_t i = 0; i < 24; ++i) samples.push_back(static_cast<uint16_t>(1000 * plane + i));
    auto* bytes = reinterpret_cast<uint8_t*>(samples.data());
    if (packed) {
      const ZelPackedPlane block = ZelPackImagePlanes(bytes, {6, 4}, 12, 16, 1, 0);
      out.Put(static_cast<uint32_t>(block.size)).PutBytes(block.bytes.get(), block.size);
    } else {
      out.Put<uint32_t>(48).PutBytes(bytes, 48);
    }
  }
  // The last four bytes count what lies between the text and themselves, so the block can be found
  // from the end of the file.
  out.Put(static_cast<uint32_t>(out.size() - 7));
  return out.Take();
}

TEST(StoredPlanes, LieBesideTheMosaicAndMirrorAtTheirEdges) {
  for (const bool packed : {false, true}) {
    auto file = PackageFile(packed);
    const auto stored = ReadStoredPlanes(*ZelNewMemoryStream(file.size(), file.data()));
    ASSERT_TRUE(stored);
    const auto joined = JoinStoredPlanes(*FlatMosaic({8, 8}, 1, 2, 3), *stored, {0, 2});
    // Here a pixel x, y takes stored column x + 1 and row y + 2. Past the last column or row the
    // index turns back: column 7 of 6 becomes 10 - 7 = 3, and row 5 of 4 becomes 6 - 5 = 1.
    EXPECT_EQ(joined->Samples<uint16_t>(0)[0][0], 2 * 6 + 1);
    EXPECT_EQ(joined->Samples<uint16_t>(1)[3][1], 1000 + 1 * 6 + 2);
    EXPECT_EQ(joined->Samples<uint16_t>(0)[0][6], 2 * 6 + 3);
    // The mosaic itself follows the two stored planes as the third; this is a red site.
    EXPECT_EQ(joined->Samples<uint16_t>(2)[0][1], 1);
  }
}

TEST(StoredPlanes, DamagedBlocksCountAsMissing) {
  const auto good = PackageFile(false);
  const auto read = [](std::vector<uint8_t> file) {
    return ReadStoredPlanes(*ZelNewMemoryStream(file.size(), file.data()));
  };
  // A file cut off at any length, even an empty one, must give no planes instead of an exception.
  for (size_t length = 0; length < good.size(); ++length)
    EXPECT_FALSE(read({good.begin(), good.begin() + static_cast<ptrdiff_t>(length)})) << length;
  // The bytes hit are the low ones of width, height and first plane length, then the lowest and
  // highest of the closing length.
  for (const size_t at : {size_t{15}, size_t{19}, size_t{27}, good.size() - 4, good.size() - 1}) {
    auto bad = good;
    bad[at] = 255;
    EXPECT_FALSE(read(bad)) << at;
  }
  auto unpackable = PackageFile(true);
  // The lengths stay right and the packed data is spoilt from its first byte, so the error appears
  // during unpacking and is thrown.
  std::fill_n(unpackable.begin() + 31, 20, uint8_t{255});
  EXPECT_THROW(read(unpackable), CZelException);
}

// A white level above what the sensor can hold makes room for a green that clipped between bright red and blue.
TEST(Demosaic, FullQualityRestoresHighlightsUnlessAStepForThemFollows) {
  const auto developed = [](double white, kZelProcessSequenceType sequence) {
    const double levels[39] = {12, 0, white};
    // Red and blue have twice the gain of green.
    const int32_t gains[4] = {2048, 1024, 1024, 2048};
    test::FakeRun run{{kZelPropertyModelID, 0x80000347u}};
    const auto set = [&run](ZelPropertyID id, const void* data, size_t size) {
      const auto* bytes = static_cast<const uint8_t*>(data);
      run->settings[id] = {bytes, bytes + size};
    };
    set(kZelPropertyLevelRecord, levels, sizeof levels);
    set(kZelPropertyRunWhiteBalanceGains, gains, sizeof gains);
    run.values().sequenceType = sequence;
    const auto image = Develop<CZelInterpolateFullHQProc>(run, FlatMosaic({60, 40}, 18000, 14335, 18000));
    return image->Samples<uint16_t>(1)[20][30];
  };
  // White at 4095 leaves no room, so green stays as it was. At 4607 it must rise, except in the
  // print preview sequence.
  EXPECT_EQ(developed(4095, kZelProcessSequenceType_Normal), 14335);
  EXPECT_GT(developed(4607, kZelProcessSequenceType_Normal), 16000);
  EXPECT_EQ(developed(4607, kZelProcessSequenceType_FastPreviewForPrint), 14335);
}

TEST(Demosaic, SmallPicturesPassEveryStep) {
  test::FakeRun run;
  for (uint32_t width = 1; width <= 9; ++width) {
    for (uint32_t height = 1; height <= 9; ++height) {
      const auto mosaic = FlatMosaic({width, height}, 900, 900, 900);
      // The last corner is read because it has neighbours on two sides at most, and none at 1 x 1.
      EXPECT_EQ(Develop<CZelInterpolateFullHQProc>(run, mosaic)->Samples<uint16_t>(1)[height - 1][width - 1], 900);
      Develop<CZelInterpolateFullLowQualityProc>(run, mosaic);
      // A single row or column holds no whole cell of two by two, so half size is skipped.
      if (width > 1 && height > 1)
        Develop<CZelInterpolateHalfProc>(run, mosaic,
                                         ZelHalfDemosaicOptions{.applyGains = true, .subtractBlack = true});
    }
  }
}

}  // namespace
}  // namespace zel
