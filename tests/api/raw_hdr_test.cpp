// RAW files in HDR mode. The truth is the PQ curve of SMPTE ST 2084 and the primaries of BT.2020.
#include "imageserver/image_server.h"
#include "proc/colour/hdr_levels.h"
#include "tests/api/raw_scene.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Develops synthetic RAW pictures of known light with HDR mode on and checks their codes against
// absolute brightness. A scene function becomes a RAW file for a given camera model, is opened as
// a photo, switched to HDR and developed, and the codes at the centres of its patches are turned
// back into nits. Settings stay on the photo's server, so the order of Set and Develop decides
// what a picture shows, and cases that must not inherit settings open a photo of their own.
// Further tests hold the result against ordinary developing, work in levels, requests with their
// own mode and recipes of an older form.
struct RawHdr : Started {};

constexpr uint32_t kWidth = 384, kHeight = 96, kPatch = 64;
constexpr uint32_t kHdrCameras[] = {77, 91, 100, 102, 103};

// Six flat patches of 64 columns fill the width of 384, so x has to stay below 384: column 100
// gives 100 / 64 = 1, the light 0.0732. Patch 1 has twice the light of patch 0, which the exposure
// checks rely on. The row plays no part, so tests may read at any height.
SceneLight Patches(double x, double) {
  constexpr SceneLight kLights[] = {{0.0366, 0.0366, 0.0366}, {0.0732, 0.0732, 0.0732}, {0.18, 0.18, 0.18}, {1, 1, 1},
                                    {0.3, 0.02, 0.02},        {0.01, 0.01, 0.01}};
  return kLights[static_cast<size_t>(x) / kPatch];
}

// Takes codes on a scale of 0 to 255. Code 255 gives a power of 1, then 0.1640625 / 0.1640625 = 1
// and so 10000 nits. At code 0 the difference would be negative; max holds it at 0, because pow of
// a negative base with a fractional exponent is NaN.
double NitsOfCode(double code) {
  const double power = std::pow(code / 255, 1 / 78.84375);
  return 10000 * std::pow(std::max(power - 0.8359375, 0.0) / (18.8515625 - 18.6875 * power), 1 / 0.1593017578125);
}

// Finds the centre of a patch from the width of the picture, so it works at every size developed
// here: patch 1 is at 3 * 384 / 12 = 96 in full size and at 48 in half size.
double Nits(const CZelImage& image, uint32_t patch, uint32_t channel = 1) {
  return NitsOfCode(CodeAt(image, (2 * patch + 1) * image.ValidWidth() / 12, image.ValidHeight() / 2, channel));
}

// A failing ASSERT leaves just this helper: the test counts as failed, but the caller goes on with
// its next line. The width is looked at first, so a photo that could not be read shows up here and
// not as a wrong brightness later.
void SwitchOn(const OpenedPhoto& photo) {
  ASSERT_NE(photo.Size().width, 0u);
  ASSERT_EQ(Set(photo.server, kZelPropertyHDRMode, 1u), kZelError_None);
}

}  // namespace

TEST_F(RawHdr, DevelopsLightToPqCodesInWideColours) {
  for (const uint32_t camera : kHdrCameras) {
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    for (const uint32_t divisor : {1u, 2u}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", 1/" << divisor);
      // The exposure stays on the server after a develop, so each call sets it anew; the round at
      // half size would otherwise start with the -1 of the round before. EXPECT is used since
      // ASSERT returns without a value, which a lambda that returns a picture cannot do.
      const auto develop = [&](double exposure) {
        EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, exposure), kZelError_None);
        return photo.Develop({kWidth / divisor, kHeight / divisor});
      };
      const auto image = develop(0), brighter = develop(1), darker = develop(-1);
      ASSERT_TRUE(image && brighter && darker);
      EXPECT_EQ(image->hdrMode, 1u);
      for (uint32_t c = 0; c < 3; ++c) {
        EXPECT_NEAR(Nits(*image, 1, c), 24, 2);
        EXPECT_NEAR(Nits(*image, 2, c), 90, 10);
        // White is at the peak already, so one stop more must leave it there: both pictures have
        // to show about 970 nits.
        for (const auto& exposed : {image, brighter}) {
          EXPECT_NEAR(Nits(*exposed, 3, c), 970, 40);
          // The peak code is on a scale of 16 bits; 65535 / 257 = 255 brings it to the one that
          // NitsOfCode takes.
          EXPECT_NEAR(Nits(*exposed, 3, c), NitsOfCode(exposed->hdrPeakCode / 257.0), 50);
        }
        // How bright white is one stop down is left open here; its three channels just have to
        // agree with green.
        EXPECT_NEAR(Nits(*darker, 3, c) / Nits(*darker, 3), 1, 0.02);
      }
      // One stop doubles the light, so 0.0366 becomes 0.0732 and patch 0 has to look like patch 1
      // of the unchanged picture. The next check goes the other way. Both compare pictures with
      // each other and so need no knowledge of the tone curve.
      EXPECT_NEAR(Nits(*brighter, 0) / Nits(*image, 1), 1, 0.02);
      EXPECT_NEAR(Nits(*darker, 1) / Nits(*image, 0), 1, 0.02);
      // This red is (0.196, 0.039, 0.025) in the wide primaries.
      EXPECT_NEAR(Nits(*image, 4, 0) / Nits(*image, 2), 1.12, 0.06);
      // In the wide primaries the green of the red patch is 0.039 against 0.0366 in patch 0, a
      // ratio of about 1.07. Codes left in the narrow primaries would have 0.02 there and fall far
      // below the range.
      EXPECT_NEAR(Nits(*image, 4, 1) / Nits(*image, 0), 1.12, 0.06);
    }
  }
}

// Edits of curves and colours work on codes, also those under a brush, so only a picture without them comes as light.
TEST_F(RawHdr, OutputWithoutEditsIsLightUpToItsPeak) {
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // Quality 2 asks for light instead of PQ codes. It is a wish: the record that comes with the
  // result tells which of the two was delivered.
  ASSERT_EQ(ZelSetHDRQuality(info, 2), kZelError_None);
  for (const uint32_t camera : {91u, kNewestCamera}) {
    SCOPED_TRACE(camera);
    const RetouchedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    ASSERT_EQ(Set(photo.server, kZelPropertySharpnessMode, 0u), kZelError_None);
    // An unscoped enum with kNone as 0, so that "edited" can serve as a condition below. The brush
    // comes last because no step of the loop takes its stroke back, while the saturation is set
    // again in each round.
    enum Edit { kNone, kColours, kBrush };
    for (const Edit edited : {kNone, kColours, kBrush}) {
      // Back to 100 in the round of the brush, so that the stroke is the one edit there and has to
      // cause the change to codes by itself.
      ASSERT_EQ(Set(photo.server, kZelPropertySaturation, edited == kColours ? 110.0 : 100.0), kZelError_None);
      if (edited == kBrush) {
        ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kZelError_None);
        // The two points are the centres of patches 1 and 2, on the same row 40 that is read
        // further down.
        photo.Brush({photo.Develop()}, 40, 50, {{96, 40}, {160, 40}});
        ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
      }
      // Developed after the edit and without the request for light, this gives PQ codes with the
      // same edit in them, the measure for both forms of output.
      const auto coded = photo.Develop();
      ASSERT_TRUE(coded);
      Handle made;
      ZelHandle carrier = nullptr, image = nullptr;
      ASSERT_EQ(ZelProcessImageArrayWithImageArrayEx(photo.server, nullptr, kZelProcessSequenceType_Normal,
                                                     kZelProcessLV_All, {}, {}, info, &made),
                kZelError_None);
      // The result is an array of two: item 0 carries the HDR record, item 1 is the picture that
      // the record describes.
      ASSERT_EQ(ZelGetImageArrayItem(made, 0, &carrier), kZelError_None);
      ASSERT_EQ(ZelGetImageArrayItem(made, 1, &image), kZelError_None);
      const auto record = Get<ZelHdrImageRecord>(carrier, kZelPropertyRunHDRInformation);
      EXPECT_EQ(record.transfer, edited ? 2u : 0u);
      for (const uint32_t patch : {1u, 2u, 3u}) {
        // In light the code is a plain share of the peak, so code 51 stands for a fifth of
        // maxNits; with edits the same number has to go through the PQ curve. Reading one as the
        // other would miss the 2 % by far.
        const double code = CodeAt(*As<CZelImage>(ObjectOf(image)), patch * kPatch + kPatch / 2, 40);
        EXPECT_NEAR((edited ? NitsOfCode(code) : code / 255 * record.maxNits) / Nits(*coded, patch), 1, 0.02) << patch;
      }
      // The encoder has to refuse a picture that holds light and to accept one with PQ codes, so
      // the expected error follows the edit.
      EXPECT_EQ(ZelEncodeImageEx(photo.server, image, nullptr, kZelEncodeFormat_HEIF, 10, 0, 0, nullptr,
                                 photo.folder.wide("exported.hif").c_str()),
                edited ? kZelError_None : kZelError_NotSupported);
    }
  }
}

TEST_F(RawHdr, IsSharpenedLitAndMadeOrdinaryOnRequest) {
  for (const uint32_t camera : {91u, kNewestCamera}) {
    SCOPED_TRACE(camera);
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    // Each develop shows the settings made up to that point. The picture named soft has no
    // sharpening and no lift, and is what the lifted picture and the thumbnails are compared with.
    const auto sharp = photo.Develop();
    ASSERT_EQ(Set(photo.server, kZelPropertySharpnessStrength, 0.0), kZelError_None);
    const auto soft = photo.Develop();
    ASSERT_EQ(Set(photo.server, kZelPropertyShadow, 4.0), kZelError_None);
    const auto lifted = photo.Develop();
    ASSERT_TRUE(sharp && soft && lifted);
    // Difference between columns 63 and 64, the border of patches 0 and 1. Sharpening exaggerates
    // such a border, so the step must grow by more than a fifth.
    const auto step = [](const CZelImage& image) { return CodeAt(image, kPatch, 40) - CodeAt(image, kPatch - 1, 40); };
    EXPECT_GT(step(*sharp), 1.2 * step(*soft));
    EXPECT_GT(Nits(*lifted, 5), 1.5 * Nits(*soft, 5));
    // Without this the thumbnails below would carry a lift that the picture named soft does not
    // have.
    ASSERT_EQ(Set(photo.server, kZelPropertyShadow, 0.0), kZelError_None);

    // The middle grey of patch 2 has to keep its brightness even when highlights are held back.
    // The value 0 comes last, so the ordinary develop below starts without that setting.
    for (const double highlight : {-5.0, 0.0}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyHighlight, highlight), kZelError_None);
      Handle thumbnail;
      ASSERT_EQ(ZelProcessImage(photo.server, kZelImageSrc_Thumbnail, kZelProcessLV_All,
                                {0, 0, kWidth / 8, kHeight / 8}, {kWidth / 8, kHeight / 8}, &thumbnail),
                kZelError_None);
      EXPECT_NEAR(Nits(*As<CZelImage>(ObjectOf(thumbnail)), 2) / Nits(*soft, 2), 1, 0.05) << highlight;
    }

    Handle info;
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelSetHDRQuality(info, 1), kZelError_None);
    // The mode on the server is still on; the quality of 1 in the request alone turns the result
    // into an ordinary picture.
    const auto ordinary = photo.Develop({}, info);
    ASSERT_TRUE(ordinary);
    EXPECT_EQ(ordinary->hdrMode, 0u);
    // Column 96 is patch 1 with a light of 0.0732. The sRGB curve alone would give it a code of
    // about 76, so 118 shows that the conversion brightens. Column 224 is white.
    EXPECT_NEAR(CodeAt(*ordinary, 96, 40), 118, 8);
    EXPECT_GT(CodeAt(*ordinary, 224, 40), 250);
  }
}

// Whoever shows a photo in levels sees what the develop in one step gives.
TEST_F(RawHdr, IsMadeOrdinaryInEveryKindOfStagedWork) {
  for (const uint32_t camera : {91u, kNewestCamera}) {
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    // Hands the new object back through a reference, because ASSERT needs a lambda that returns
    // nothing.
    const auto withQuality = [](uint32_t quality, Handle& info) {
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelSetHDRQuality(info, quality), kZelError_None);
    };
    Handle ordinary;
    withQuality(1, ordinary);
    const auto whole = photo.Develop({}, ordinary);
    // Places are worked out from the size of the given picture, as a sequence may give a smaller
    // one, while the reference is read in full size: patch 1 is at column 48 of 192 and at 96 of
    // 384.
    const auto expectOrdinary = [&](const CZelImage& image) {
      EXPECT_EQ(image.hdrMode, 0u);
      for (uint32_t patch = 0; patch < 6; ++patch)
        for (uint32_t c = 0; c < 3; ++c) {
          const uint32_t x = (2 * patch + 1) * image.ValidWidth() / 12, y = image.ValidHeight() / 2;
          EXPECT_NEAR(CodeAt(image, x, y, c), CodeAt(*whole, patch * kPatch + kPatch / 2, kHeight / 2, c), 3) << patch;
        }
    };
    for (const auto sequence :
         {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastPreviewForPrint,
          kZelProcessSequenceType_FastHalfPreviewForPrint, kZelProcessSequenceType_FastHalfPreview,
          kZelProcessSequenceType_CopyStamp, kZelProcessSequenceType_PartAdjustment,
          kZelProcessSequenceType_ExpComposite, kZelProcessSequenceType_HDRComposite})
      for (const uint32_t before : {0u, 1u, 2u}) {
        SCOPED_TRACE(testing::Message() << "camera " << camera << ", sequence " << sequence << " after " << before);
        Handle info, second, third;
        withQuality(before, info);
        const auto first = photo.Develop({}, info, nullptr, sequence, kZelProcessLV_1st);
        ASSERT_TRUE(first);
        // These two sequences go on to a third level, and they are the ones that cannot turn light
        // from the first level into an ordinary picture. The other sequences must manage that
        // after each quality.
        const bool retouching =
            sequence == kZelProcessSequenceType_CopyStamp || sequence == kZelProcessSequenceType_PartAdjustment;
        const ZelError error = ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), sequence,
                                                          kZelProcessLV_2nd, {}, {}, ordinary, &second);
        // No second picture exists after this error, so the round ends before anything reads it.
        if (retouching && before == 2) {  // light was asked for, and is there
          EXPECT_EQ(error, kZelError_NotSupported);
          continue;
        }
        ASSERT_EQ(error, kZelError_None);
        expectOrdinary(*As<CZelImage>(ObjectOf(second)));
        if (!retouching) continue;
        // The input is ordinary already. Asking for an ordinary picture once more must leave it as
        // it is and not convert it twice.
        ASSERT_EQ(
            ZelProcessImageWithImageEx(photo.server, second, sequence, kZelProcessLV_3rd, {}, {}, ordinary, &third),
            kZelError_None);
        expectOrdinary(*As<CZelImage>(ObjectOf(third)));
      }
  }
}

TEST_F(RawHdr, ARequestCanHaveAModeOfItsOwn) {
  for (const uint32_t camera : {91u, kNewestCamera})
    for (const uint32_t mode : {0u, 1u}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", mode " << mode);
      const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
      // The server gets the opposite mode, so a request that ignored its own mode would be found
      // out.
      ASSERT_EQ(Set(photo.server, kZelPropertyHDRMode, 1 - mode), kZelError_None);
      Handle info, recipe;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      ASSERT_EQ(ZelGetMemoryRecipe(photo.server, recipe), kZelError_None);
      ASSERT_EQ(ZelSetRecipe(recipe, info), kZelError_None);
      // Set after the recipe, which was read from a server in the other mode and so cannot
      // override this value.
      ASSERT_EQ(Set(info, kZelPropertyHDRMode, mode), kZelError_None);
      const auto asked = photo.Develop({}, info);
      // Now the server itself takes the mode, and a develop without a request gives the expected
      // picture.
      ASSERT_EQ(Set(photo.server, kZelPropertyHDRMode, mode), kZelError_None);
      const auto expected = photo.Develop();
      ASSERT_TRUE(asked && expected);
      EXPECT_EQ(asked->hdrMode, mode);
      for (uint32_t x = kPatch / 2; x < kWidth; x += kPatch)
        for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(CodeAt(*asked, x, 40, c), CodeAt(*expected, x, 40, c), 0.1) << x;
    }
}

// The truth is the ordinary develop: a look changes the light of a colour there as it does here. The light of an HDR
// picture is read off a row of greys.
TEST_F(RawHdr, HasTheLooksOfAnOrdinaryDevelop) {
  constexpr uint32_t kLightSteps = 64;
  constexpr SceneLight kColours[] = {{0.3, 0.06, 0.04}, {0.4, 0.25, 0.15},  {0.06, 0.2, 0.05},
                                     {0.08, 0.15, 0.4}, {0.04, 0.04, 0.04}, {0.5, 0.5, 0.5}};
  const auto colours = [&](double x, double) { return kColours[static_cast<size_t>(x) / kPatch]; };
  // 64 greys of 6 columns each fill the 384 columns. The square puts the steps closer together in
  // the dark: step 1 has a light of 0.00025, step 62 one of 0.97.
  const auto greys = [](double x, double) { return Grey(std::pow(std::floor(x / 6) / (kLightSteps - 1), 2)); };
  const struct {
    uint32_t lookset;
    // The defaults change nothing, so each case below varies just the look or one further setting
    // of it.
    ZelPropertyID step = kZelPropertyLooksetContrast;
    double amount = 0;
    uint32_t filter = 0, toning = 0;
  } cases[] = {{kZelLookset_Landscape},
               {kZelLookset_Neutral},
               {kZelLookset_Standard, kZelPropertyLooksetContrast, 4},
               {kZelLookset_Standard, kZelPropertyLooksetColor1, 4},
               {kZelLookset_Portrait, kZelPropertyLooksetColor2, -4},
               {.lookset = kZelLookset_Monochrome},
               {.lookset = kZelLookset_Monochrome, .filter = 3},
               {.lookset = kZelLookset_Monochrome, .toning = 2}};
  for (const uint32_t camera : {91u, kNewestCamera}) {
    const OpenedPhoto scale(RawFileOf(greys, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(scale);
    ASSERT_EQ(Set(scale.server, kZelPropertySharpnessStrength, 0.0), kZelError_None);
    const auto steps = scale.Develop();
    ASSERT_TRUE(steps);
    // Inverse of the row of greys: light 0.25 gives place 31.5, so the result lies halfway between
    // step 31 at column 189 and step 32 at column 195. The light has to be below 1, or the second
    // column would lie outside the picture.
    const auto hdrCodeOf = [&](double light) {
      const double place = std::sqrt(light) * (kLightSteps - 1);
      const auto step = static_cast<uint32_t>(place);
      return std::lerp(CodeAt(*steps, 6 * step + 3, 40), CodeAt(*steps, 6 * step + 9, 40), place - step);
    };
    for (const auto& look : cases) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", look " << &look - cases);
      // Opens the file anew for each develop, so no look reaches the next case. The row of greys
      // has no exposure setting: light read off the ordinary picture includes the half stop
      // already.
      const auto develop = [&](bool hdr) {
        const OpenedPhoto photo(RawFileOf(colours, kWidth, kHeight, camera), "photo.or2");
        if (hdr) SwitchOn(photo);
        EXPECT_EQ(Set(photo.server, kZelPropertyLooksetID, look.lookset), kZelError_None);
        EXPECT_EQ(Set(photo.server, look.step, look.amount), kZelError_None);
        EXPECT_EQ(Set(photo.server, kZelPropertyMonochromeFilter, look.filter), kZelError_None);
        EXPECT_EQ(Set(photo.server, kZelPropertyMonochromeToning, look.toning), kZelError_None);
        EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, -0.5), kZelError_None);
        return photo.Develop();
      };
      const auto ordinary = develop(false), hdr = develop(true);
      ASSERT_TRUE(ordinary && hdr);
      // Turns linear BT.709 light into BT.2020. Each row adds up to 1, so greys keep their value.
      constexpr double kWide[3][3] = {{0.6274, 0.3293, 0.0433}, {0.0691, 0.9195, 0.0114}, {0.0164, 0.0880, 0.8956}};
      for (uint32_t x = kPatch / 2; x < kWidth; x += kPatch)
        for (uint32_t c = 0; c < 3; ++c) {
          double light = 0;
          for (uint32_t from = 0; from < 3; ++from) light += kWide[c][from] * LightAt(*ordinary, x, 40, from);
          EXPECT_NEAR(CodeAt(*hdr, x, 40, c), hdrCodeOf(light), 1.0) << "column " << x << ", channel " << c;
        }
    }
  }
}

TEST_F(RawHdr, TheToneTableFollowsTheLook) {
  // Develops after each look, so an earlier look has had its chance to leave a table behind before
  // the last one is read.
  const auto tableAfter = [](std::initializer_list<uint32_t> looks) {
    const OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, 77), "photo.or2");
    SwitchOn(photo);
    // Of a shot with the wider range of highlights, which ends earlier in the calm looks.
    EXPECT_EQ(As<CZelImageServer>(ObjectOf(photo.server))->parse->Set(prop::HighlightRangeMode, 2), kZelError_None);
    EXPECT_EQ(Set(photo.server, kZelPropertyHighlight, 3.0), kZelError_None);
    for (const uint32_t look : looks) {
      EXPECT_EQ(Set(photo.server, kZelPropertyLooksetID, look), kZelError_None);
      photo.Develop();
    }
    std::vector<uint8_t> table(524288);
    EXPECT_EQ(ZelGetPropertyData(photo.server, kZelPropertyRunHDRToneTable, 0, 524288, table.data()), kZelError_None);
    return table;
  };
  const auto neutral = tableAfter({kZelLookset_Neutral});
  EXPECT_TRUE(tableAfter({kZelLookset_Standard}) != neutral);
  // A table kept from the first look would differ from the one of a photo that had just the
  // neutral look.
  EXPECT_TRUE(tableAfter({kZelLookset_Standard, kZelLookset_Neutral}) == neutral);
}

// The levels in such recipes are those of ordinary developing.
TEST_F(RawHdr, PhotosWithRecipesOfTheOlderFormLookAsThoseOfToday) {
  constexpr double kRangeEnd = 12288, kOrdinaryEnd = 16383;
  constexpr uint32_t kForm[] = {0x49494949, 0x40005}, kOlderForm[] = {0x49494949, 0x40004};
  // Overwrites bytes in place, which needs values of equal size: both pairs here take 8 bytes. The
  // search goes on behind what was written. At least one hit is demanded, or the test would
  // compare two equal files and prove nothing.
  const auto replace = [](std::string bytes, const auto& from, const auto& to) {
    const std::string_view old(reinterpret_cast<const char*>(&from), sizeof from);
    size_t count = 0;
    for (size_t at = 0; (at = bytes.find(old, at)) != std::string::npos; at += sizeof to, ++count)
      std::memcpy(bytes.data() + at, &to, sizeof to);
    EXPECT_GT(count, 0u);
    return bytes;
  };
  for (const uint32_t camera : {91u, kNewestCamera}) {
    OpenedPhoto photo(RawFileOf(Patches, kWidth, kHeight, camera), "photo.or2");
    SwitchOn(photo);
    ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, -0.5), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    // Closed before the file is read back, so that both photos below start from the recipe just
    // committed.
    photo.Close();
    const std::string saved = photo.folder.Read("photo.or2");
    const OpenedPhoto today(saved, "photo.or2"),
        olderForm(replace(replace(saved, kRangeEnd, kOrdinaryEnd), kForm, kOlderForm), "photo.or2");
    for (const uint32_t lookset : {kZelLookset_AsShot, kZelLookset_Standard, kZelLookset_Portrait,
                                   kZelLookset_Landscape, kZelLookset_Neutral, kZelLookset_Monochrome}) {
      // For the look as shot, Set is not called and the recipe speaks for itself. That look has to
      // be first in the list, since the others stay set on both photos.
      const auto develop = [&](const OpenedPhoto& opened) {
        EXPECT_TRUE(lookset == kZelLookset_AsShot ||
                    Set(opened.server, kZelPropertyLooksetID, lookset) == kZelError_None);
        return opened.Develop();
      };
      const auto expected = develop(today);
      const auto image = develop(olderForm);
      ASSERT_TRUE(expected && image);
      for (uint32_t patch = 0; patch < kWidth / kPatch; ++patch)
        EXPECT_NEAR(Nits(*image, patch) / Nits(*expected, patch), 1, 0.01)
            << "camera " << camera << ", look " << lookset << ", patch " << patch;
    }
  }
}
