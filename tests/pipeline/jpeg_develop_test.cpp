// JPEG files from their bytes to the developed picture, with an independent decoder as judge.
#include <gtest/gtest.h>

#include <functional>

#include "base/geometry.h"
#include "tests/pipeline/develop_run.h"

using namespace zel;
using namespace zel::test;

namespace {

using Image = ZelRef<CZelImage>;

// Compares row by row and only the bytes of the pixels, since two pictures may differ in the
// length of their rows, as a part and a whole do. Both must have the same planes and layout; size
// and depth are checked first, so that no row is read beyond its end.
bool IsSamePicture(const CZelImage& a, const CZelImage& b) {
  if (a.width != b.width || a.height != b.height || a.bitsPerSample != b.bitsPerSample) return false;
  for (uint32_t p = 0; p < a.planeCount; ++p)
    for (uint32_t y = 0; y < a.height; ++y)
      if (std::memcmp(a.planes[p] + size_t{y} * a.rowBytes, b.planes[p] + size_t{y} * b.rowBytes,
                      size_t{a.width} * a.GetBytesPerPixel()) != 0)
        return false;
  return true;
}

}  // namespace

TEST(JpegDevelop, ANeutralPictureIsTheDecodedOneInEveryDirectionAndDepth) {
  // Neither side is a multiple of 8, so the last blocks are only partly used, and the sides
  // differ, so a mix-up of width and height shows.
  const JpegSample sample(322, 211);
  const int32_t w = 322, h = 211;
  for (const uint32_t angle : {0u, 90u, 180u, 270u}) {
    for (const bool eightBits : {false, true}) {
      DevelopRun run(sample.file);
      run.Shot(kZelPropertyOrientation, angle);
      run.values.eightBitOutput = eightBits;
      Image image;
      ASSERT_EQ(run.Process(image), kZelError_None);
      EXPECT_EQ(image->bitsPerSample, eightBits ? 8u : 16u);
      const bool upright = angle % 180 == 0;
      ASSERT_EQ(image->width, static_cast<uint32_t>(upright ? w : h)) << angle;
      ASSERT_EQ(image->height, static_cast<uint32_t>(upright ? h : w)) << angle;
      const Difference off = Compare(*image, [&](int32_t x, int32_t y, uint32_t c) {
        // Finds the pixel of the file that belongs at x, y. At 90 degrees the top left corner
        // comes from {0, 210}, the bottom left of the file: a turn clockwise. At 270 it comes from
        // {321, 0}, the top right.
        const Point from = angle == 90    ? Point{y, h - 1 - x}
                           : angle == 180 ? Point{w - 1 - x, h - 1 - y}
                           : angle == 270 ? Point{w - 1 - y, x}
                                          : Point{x, y};
        return sample.decoded[static_cast<size_t>((from.y * w + from.x) * 3 + c)];
      });
      // Two decoders may round differently, so a few steps of 255 are allowed, but hardly on
      // average.
      EXPECT_LE(off.largest, 3) << angle;
      EXPECT_LT(off.mean, 0.5) << angle;
    }
  }
}

// Colour at half the size in both directions, then a progressive file.
TEST(JpegDevelop, ReducedColourAndProgressiveFiles) {
  for (const CompressOptions& options :
       {CompressOptions{.h = 2, .v = 2, .quality = 95}, {.quality = 95, .scans = Scans::Progressive}}) {
    const JpegSample sample(320, 240, options);
    DevelopRun run(sample.file);
    Image image;
    ASSERT_EQ(run.Process(image), kZelError_None);
    const Difference off = Compare(*image, [&](uint32_t x, uint32_t y, uint32_t c) {
      return sample.decoded[(size_t{y} * sample.width + x) * 3 + c];
    });
    EXPECT_LT(off.mean, 1.0);
    // No limit for the largest difference: where colour is enlarged again, single pixels at edges
    // may differ more between decoders.
    EXPECT_GT(off.within3, 0.9);
  }
}

TEST(JpegDevelop, SmallerPicturesHaveTheExactSizeAndAverageThePixels) {
  const JpegSample sample(1600, 1200);
  // Each size is an exact fraction, down to 200 x 150 at 8, so every pixel stands for a full
  // square of the original.
  for (const uint32_t reduction : {2u, 4u, 8u}) {
    DevelopRun run(sample.file);
    Image image;
    ASSERT_EQ(run.Process(image, {1600 / reduction, 1200 / reduction}), kZelError_None);
    ASSERT_EQ(image->width, 1600 / reduction);
    ASSERT_EQ(image->height, 1200 / reduction);
    const Difference off = Compare(*image, [&](uint32_t x, uint32_t y, uint32_t c) {
      uint32_t sum = 0;
      for (uint32_t j = 0; j < reduction; ++j)
        for (uint32_t i = 0; i < reduction; ++i)
          sum += sample.decoded[(size_t{y * reduction + j} * sample.width + x * reduction + i) * 3 + c];
      // The plain mean of the square, 4 pixels at a reduction of 2. The division drops the
      // fraction, which the limit below leaves room for.
      return sum / (reduction * reduction);
    });
    EXPECT_LT(off.mean, 2) << reduction;
  }
  // Neither a plain fraction nor the whole picture.
  DevelopRun run(sample.file);
  Image image;
  // A part of 602 x 400 that starts at 400, 300 and comes out 301 wide; only the size is checked.
  ASSERT_EQ(run.Process(image, {301, 200}, {400, 300, 602, 400}), kZelError_None);
  EXPECT_EQ(image->width, 301u);
  EXPECT_EQ(image->height, 200u);
}

TEST(JpegDevelop, APartOfATurnedPictureIsThatPartOfTheWhole) {
  const JpegSample sample(320, 240);
  DevelopRun run(sample.file);
  run.Shot(kZelPropertyOrientation, 90u);
  Image whole, part;
  ASSERT_EQ(run.Process(whole), kZelError_None);
  // The rectangle counts in the turned picture, which is 240 x 320 here. Without a size the part
  // is not scaled, so it can be compared byte by byte.
  ASSERT_EQ(run.Process(part, {}, {30, 50, 100, 70}), kZelError_None);
  tagZelRect rect{30, 50, 100, 70};
  EXPECT_TRUE(IsSamePicture(*part, *whole->CreatePartialImage(rect, 0, 0, true, false, false)));
}

TEST(JpegDevelop, FineRotationTurnsAboutTheMiddle) {
  const JpegSample sample(640, 480);
  Image upright, turned, expected, part;
  DevelopRun run(sample.file);
  ASSERT_EQ(run.Process(upright), kZelError_None);
  run.Change(kZelPropertyFineRotation, 7.0);
  ASSERT_EQ(run.Process(turned), kZelError_None);
  tagZelSize size{};
  // The judge is the image's own rotation, applied to the upright picture after its develop.
  ASSERT_EQ(upright->CreateRotatedImage(0, 7, &size, &expected), kZelError_None);
  ASSERT_NEAR(turned->width, size.width, 1);
  ASSERT_NEAR(turned->height, size.height, 1);
  // Reduced, so that half a pixel and the sharper filter do not count.
  const auto small = expected->CreateResizedImage({size.width / 8, size.height / 8}, 0);
  // Both get the same size, so they can be compared even if `turned` is a pixel larger or smaller.
  const auto ours = turned->CreateResizedImage({size.width / 8, size.height / 8}, 0);
  const Difference off = Compare(*ours, [&](uint32_t x, uint32_t y, uint32_t c) {
    // The high byte of a 16-bit sample; x * 2 holds because each colour has a plane of its own
    // here.
    return small->GetChannelPointerByCode(kZelChannel_Blue - c)[size_t{y} * small->rowBytes + x * 2 + 1];
  });
  EXPECT_LT(off.mean, 1.5);
  EXPECT_EQ(turned->GetChannelPointerByCode(kZelChannel_Green)[1], 0);  // beside the picture

  // The fine rotation of 7 degrees stays set. A part developed alone must match the same part cut
  // from the whole, also with a quarter turn on top; filters at its edges may leave a trace, hence
  // a small limit instead of equality.
  for (const uint32_t orientation : {0u, 90u}) {
    run.Change(kZelPropertyOrientation, orientation);
    ASSERT_EQ(run.Process(turned), kZelError_None);
    tagZelRect rect{200, 210, 150, 120};
    ASSERT_EQ(run.Process(part, {}, rect), kZelError_None);
    const Image cut = turned->CreatePartialImage(rect, 0, 0, true, false, false);
    const Difference seam = Compare(*part, [&](uint32_t x, uint32_t y, uint32_t c) {
      return cut->GetChannelPointerByCode(kZelChannel_Blue - c)[size_t{y} * cut->rowBytes + x * 2 + 1];
    });
    EXPECT_LT(seam.mean, 0.1) << orientation;
  }
}

// A photo keeps its decoded source for the next request, and hosts hand in pictures of their own.
TEST(JpegDevelop, AGivenSourceIsNeitherChangedNorHandedOut) {
  const JpegSample sample(320, 240);
  Image source, again, direct;
  DevelopRun run(sample.file);
  // This sequence gives the decoded source, which is then handed in as the input below.
  run.values.sequenceType = kZelProcessSequenceType_Decode;
  ASSERT_EQ(run.Process(source), kZelError_None);
  source->workingCopy = 0;
  // A copy from before the develop, to show afterwards that the source kept its pixels.
  const Image before = source->Duplicate();
  run.values.sequenceType = kZelProcessSequenceType_Normal;
  ASSERT_EQ(run.Process(direct), kZelError_None);
  ASSERT_EQ(run.Process(again, {}, {}, source.get()), kZelError_None);
  // Starting from the given source or from the file must make no difference.
  EXPECT_TRUE(IsSamePicture(*again, *direct));
  // The result needs memory of its own: if it shared the source's, a host that changes one would
  // change both.
  EXPECT_NE(again->planes[0], source->planes[0]);
  EXPECT_FALSE(again->IsView());
  EXPECT_TRUE(IsSamePicture(*source, *before));
  EXPECT_EQ(source->processSequenceType, uint32_t{kZelProcessSequenceType_Decode});
  // A source without a scale is refused. `again` still holds the picture from before, so the call
  // also has to empty it.
  source->scale = 0;
  EXPECT_EQ(run.Process(again, {}, {}, source.get()), kZelError_NullPointer);
  EXPECT_FALSE(again);
}

TEST(JpegDevelop, EverySettingReachesItsStep) {
  const JpegSample sample(640, 480);
  // Makes a function that changes one setting of a run. The literal's type is kept, as it decides
  // how many bytes are stored.
  const auto change = [](auto id, auto value) { return [=](DevelopRun& run) { run.Change(id, value); }; };
  const std::function<void(DevelopRun&)> settings[] = {
      change(kZelPropertySaturation, 0.0),
      change(kZelPropertyHueRotation, 30.0),
      change(kZelPropertyColorMoireReduction, 5u),
      change(kZelPropertyOutputSharpness, 300.0),
      change(kZelPropertyLuminanceNoiseReduction, 10.0),
      change(kZelPropertyChrominanceNoiseReduction, 10.0),
      [](DevelopRun& run) {
        // The file's colour space and the wanted one are both set, so that a conversion is due
        // between them.
        EXPECT_EQ(run.parse().Set(prop::SourceColorSpace, 1), kZelError_None);
        run.Change(kZelPropertyColorSpace, 2u);
      },
  };
  Image neutral;
  DevelopRun plain(sample.file);
  // Set here and for each run below, so that a difference can only come from the one setting that
  // is changed.
  plain.Shot(kZelPropertySharpnessMode, 0u);
  ASSERT_EQ(plain.Process(neutral), kZelError_None);
  for (size_t i = 0; i < std::size(settings); ++i) {
    DevelopRun run(sample.file);
    run.Shot(kZelPropertySharpnessMode, 0u);
    settings[i](run);
    Image image;
    ASSERT_EQ(run.Process(image), kZelError_None) << i;
    // Only that the picture changes is checked, not how.
    EXPECT_FALSE(IsSamePicture(*image, *neutral)) << i;
  }
}

TEST(JpegDevelop, TheSecondLevelOfAPreviewFollowsTheFirst) {
  const JpegSample sample(800, 600);
  DevelopRun run(sample.file);
  run.values.sequenceType = kZelProcessSequenceType_FastPreview;
  // The first level makes the whole picture at half size, which its scale of 0.5 records for the
  // next level.
  run.values.level = kZelProcessLV_1st;
  Image first, second, normal;
  ASSERT_EQ(run.Process(first, {400, 300}), kZelError_None);
  EXPECT_EQ(first->width, 400u);
  EXPECT_EQ(first->scale, 0.5);
  run.values.level = kZelProcessLV_2nd;
  // The rectangle still counts in the full picture, although the input is half as large: 400 x 300
  // at 100, 100 is 200 x 150 at 50, 50 there, which is the size asked for.
  ASSERT_EQ(run.Process(second, {200, 150}, {100, 100, 400, 300}, first.get()), kZelError_None);
  EXPECT_EQ(second->width, 200u);
  run.values.sequenceType = kZelProcessSequenceType_Normal;
  run.values.level = kZelProcessLV_All;
  ASSERT_EQ(run.Process(normal, {200, 150}, {100, 100, 400, 300}), kZelError_None);
  const Difference off = Compare(*second, [&](uint32_t x, uint32_t y, uint32_t c) {
    return normal->GetChannelPointerByCode(kZelChannel_Blue - c)[size_t{y} * normal->rowBytes + x * 2 + 1];
  });
  // Two levels must give what one pass gives, up to rounding.
  EXPECT_LE(off.largest, 1);
}

TEST(JpegDevelop, OneStopIsEnough) {
  const JpegSample sample(1600, 1200);
  DevelopRun run(sample.file);
  // Reached through the context pointer, because the callback cannot capture. `after` counts the
  // calls that come once a stop was asked for.
  struct Host {
    int calls = 0, after = 0;
    bool stopped = false;
  } host;
  run.progress = {[](uint32_t percent, void* context, uint32_t* stop) -> uint32_t {
                    Host& host = *static_cast<Host*>(context);
                    ++host.calls;
                    // Counted before the flag is set below, so the call that asks for the stop is
                    // not taken for one that came after it.
                    host.after += host.stopped;
                    // Asks once only, at the first call from 30 percent on. The develop must
                    // remember it, as a later call would not ask again.
                    if (percent >= 30 && !host.stopped) *stop = 1, host.stopped = true;
                    return 0;
                  },
                  1, &host};
  Image image;
  EXPECT_EQ(run.Process(image), kZelError_Stopped);
  EXPECT_FALSE(image);
  EXPECT_GT(host.calls, 0);
  EXPECT_EQ(host.after, 0);
}

TEST(JpegDevelop, ResultsDoNotDependOnTheWorkers) {
  // Odd sides, colour at half width and a turn, so that the borders between the workers' shares do
  // not fall on convenient places.
  const JpegSample sample(801, 603, {.h = 2, .v = 1, .quality = 90});
  DevelopRun run(sample.file);
  run.Shot(kZelPropertyOrientation, 270u);
  Image expected;
  // Made with the number of workers that the run chooses by default.
  ASSERT_EQ(run.Process(expected, {301, 400}), kZelError_None);
  for (const int32_t workers : {1, 2, 7, 16}) {
    run.values.developThreadCount = workers;
    Image image;
    ASSERT_EQ(run.Process(image, {301, 400}), kZelError_None);
    // Equal to the last byte: no tolerance, as there is only one decoder involved.
    EXPECT_TRUE(IsSamePicture(*image, *expected)) << workers;
  }
}

TEST(JpegDevelop, WhatCannotBeDevelopedAnswersACode) {
  const JpegSample sample(320, 240);
  // Sequence and source are set one at a time: the last row has a valid sequence, 0, and fails for
  // its source alone.
  const struct {
    uint32_t sequence;
    kZelImageSrc source;
    ZelError error;
  } cases[] = {{8, kZelImageSrc_FullView, kZelError_NotSupported},
               {15, kZelImageSrc_FullView, kZelError_NotSupported},
               {99, kZelImageSrc_FullView, kZelError_NotSupported},
               {kZelProcessSequenceType_LensPreview, kZelImageSrc_FullView, kZelError_NotProvided},
               {kZelProcessSequenceType_CVX, kZelImageSrc_FullView, kZelError_NotProvided},
               {0, static_cast<kZelImageSrc>(7), kZelError_NullPointer}};
  for (const auto& c : cases) {
    DevelopRun run(sample.file);
    run.values.sequenceType = static_cast<kZelProcessSequenceType>(c.sequence);
    run.values.imageSource = c.source;
    Image image;
    EXPECT_EQ(run.Process(image), c.error) << c.sequence;
    // An error never comes with a picture.
    EXPECT_FALSE(image);
  }
  // Half a file still has its metadata, which the constructor expects to read, but not all of its
  // pixels.
  Bytes cut(sample.file.begin(), sample.file.begin() + static_cast<ptrdiff_t>(sample.file.size() / 2));
  DevelopRun run(cut);
  Image image;
  // Whether half a picture is developed is left open; the code and the picture must agree, though.
  EXPECT_EQ(run.Process(image) == kZelError_None, static_cast<bool>(image));
}
