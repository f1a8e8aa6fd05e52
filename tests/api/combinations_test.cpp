// Orders of calls in which a photo once lost a setting or showed the picture of another state. The laws do not reach
// them: they need a certain file, a certain value, or a call that ends the ordinary life of a photo.

#include <filesystem>
#include <numeric>
#include <utility>

#include "camera/model_table.h"
#include "property/setting_rules.h"
#include "run/request_settings.h"
#include "tests/api/laws/host.h"
#include "tests/support/photo_files.h"
#include "tests/support/raw_photo.h"

namespace zel::test::laws {
namespace {

using Road = Request::Road;

struct Combinations : Started {
  static Photo Or3With(const Or3Options& options) {
    const PhotoFile file = Or3Photo(options);
    return {"", "photo.or3", kRaw, {}, {file.bytes.begin(), file.bytes.end()}};
  }
  static Photo ThreeFrames() {
    Or3Options options;
    options.frames = 3;
    options.shot.moreMakerNote.Long(0x403F, {12, 1, 3});  // the camera chose frame 1
    return Or3With(options);
  }
  // Its stripes are one pixel of the thumbnail wide.
  static Photo StripedMovie() {
    Or3Options options;
    options.shot = ShotOf(256, 192, {.black = 0});
    options.movie = true;
    options.depth = 12;
    // A stripe is 8 samples wide. Because 256 is a multiple of 16, each row starts with the same
    // stripe and they stand upright; 600 and 1800 both fit into 12 bits.
    for (uint32_t i = 0; i < 256 * 192; ++i) options.mosaic.push_back(i / 8 % 2 == 0 ? 600 : 1800);
    return Or3With(options);
  }
  // The last number names the frame, counted from 0. The error is handed back so that the caller
  // can assert on it: an assertion in a helper ends only the helper.
  static ZelError ChooseFrame(Host& host, uint32_t frame) {
    return Set(host.server(), kZelPropertyFrameSelection, std::array<uint32_t, 4>{3, 0, 0, frame});
  }
  // Writes the settings into the file and opens it again, so that what follows is read from the
  // file and not from memory. An assertion that fails here leaves Save, not the test.
  static void Save(Host& host) {
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    host.Reopen();
  }
};

void ExpectNear(const tagZelRect& rect, const tagZelRect& expected) {
  for (const auto member : {&tagZelRect::x, &tagZelRect::y, &tagZelRect::width, &tagZelRect::height})
    EXPECT_NEAR(rect.*member, expected.*member, 1);
}

// Counts in steps of 8 bits: 65535 / 257 is 255. The division drops the rest, so 256 counts as 0
// and a limit of 6 lets 1798 through. Pictures of unequal size fail at once, and the shorter
// length then keeps the loop inside both.
int LargestDifference(const Picture& a, const Picture& b) {
  EXPECT_TRUE(a && b && a.samples.size() == b.samples.size());
  int largest = 0;
  for (size_t i = 0; i < std::min(a.samples.size(), b.samples.size()); ++i)
    largest = std::max(largest, std::abs(a.samples[i] - b.samples[i]) / 257);
  return largest;
}

TEST_F(Combinations, WhatOneFrameTellsIsNotForTheOthers) {
  Or3Options options;
  options.frames = 3;
  options.shot.moreMakerNote.Long(0x403F, {12, 0, 3});
  std::vector<uint32_t> settings(60, 0xFFFF);
  settings[13] = settings[15] = settings[42] = 3;  // steps of the look
  // Frame 0 has empty notes, frame 1 has steps and a name. Going to frame 1 and back must leave
  // nothing behind, in the values or in the picture.
  options.frameNotes = {Ifd(), Ifd().Short(0x0001, settings).Text(0x4010, "Mine")};
  Host host(Or3With(options));
  const Picture first = host.Develop();
  const auto look = [&] { return Get<double>(host.server(), kZelPropertyLooksetContrast); };
  const auto name = [&] {
    char16_t text[40] = {};
    // The size is in bytes, 80 for 40 characters. Where there is no name the call may fail, and
    // that counts as an empty one.
    const ZelError told = ZelGetPropertyData(host.server(), kZelPropertyUserLooksetName, 0, sizeof text, text);
    return told == kZelError_None ? std::u16string(text) : u"";
  };
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(name(), u"");
  ASSERT_EQ(ChooseFrame(host, 1), kZelError_None);
  EXPECT_EQ(look(), 3);
  EXPECT_EQ(name(), u"Mine");
  ASSERT_EQ(ChooseFrame(host, 0), kZelError_None);
  EXPECT_EQ(look(), 0);
  EXPECT_EQ(name(), u"");
  EXPECT_TRUE(AreSame(host.Develop(), first));

  // But what it leaves out is as in the first one, whether it is chosen or the file opens with it.
  std::swap(options.frameNotes[0], options.frameNotes[1]);
  const Photo swapped = Or3With(options);
  Host other(swapped);
  ASSERT_EQ(ChooseFrame(other, 1), kZelError_None);
  // The flag asks for the value as shot, apart from what was set since.
  const auto asShot = static_cast<ZelPropertyID>(kZelPropertyLooksetContrast | kZelPropertyIDAtCaptureFlag);
  EXPECT_EQ(Get<double>(other.server(), asShot), 3);
  Save(other);
  EXPECT_EQ(Get<double>(other.server(), asShot), 3);
}

TEST_F(Combinations, AFrameOfAnHdrShotIsInTheModeThatWasChosen) {
  Or3Options options;
  options.frames = 2;
  options.shot.modelID = GetModelIdFromIndex(100);
  std::vector<uint32_t> settings(60, 0xFFFF), colours(2461);
  settings[52] = 1;  // HDR
  // Numbers that all differ, so that levels read from different places of the table cannot agree
  // by chance.
  std::iota(colours.begin(), colours.end(), 0u);
  options.shot.moreMakerNote.Short(0x0001, settings).Short(0x4001, colours).Long(0x403F, {12, 0, 2});
  Host host(Or3With(options));
  const auto white = [&] { return Get<uint32_t>(host.server(), kZelPropertyWhiteLevel); };
  const uint32_t ofHdr = white();
  ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 0u), kZelError_None);
  const uint32_t standard = white();
  // If both modes had the same white level, the last check would prove nothing.
  EXPECT_NE(standard, ofHdr);
  ASSERT_EQ(ChooseFrame(host, 1), kZelError_None);
  EXPECT_EQ(white(), standard);
}

TEST_F(Combinations, LooksOfAnHdrShotGoBackWithTheLevelsOfTheModeInUse) {
  Or3Options options;
  options.shot.modelID = GetModelIdFromIndex(100);
  std::vector<uint32_t> settings(60, 0xFFFF);
  settings[52] = 1;  // HDR
  options.shot.moreMakerNote.Short(0x0001, settings);
  const Photo photo = Or3With(options);
  for (const uint32_t look : {kZelLookset_Standard, kZelLookset_Landscape, kZelLookset_AsShot}) {
    SCOPED_TRACE(look);
    Host host(photo);
    ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 0u), kZelError_None);
    ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, look), kZelError_None);
    const Picture before = host.Develop();
    // Reverting one item and choosing the look again must end where the look alone ended. The mode
    // was set to 0 although the shot says HDR, so levels taken from the shot's own mode would
    // change the picture.
    ASSERT_EQ(ZelRevertRecipeItemToCaptured(host.server(), kZelPropertyLooksetContrast), kZelError_None);
    ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, look), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), before));
  }
}

TEST_F(Combinations, CurvesAndColoursGoBackWhenHdrModeIsChosen) {
  for (const Setting& setting : Settings()) {
    const uint32_t group = RuleOf(setting.id).group;
    if (group != kZelPropertyGroup_ToneCurve && group != kZelPropertyGroup_ColorAdjustment) continue;
    Host host(PhotoNamed("Or3OfNewestCamera"));
    const auto value = [&] {
      // The buffer is as long as the first test value, so the read has the size that the write
      // below has.
      std::vector<uint8_t> bytes(setting.values.front().bytes.size());
      const auto size = static_cast<uint32_t>(bytes.size());
      EXPECT_EQ(ZelGetPropertyData(host.server(), setting.id, 0, size, bytes.data()), kZelError_None);
      return bytes;
    };
    const auto asShot = value();
    ASSERT_EQ(host.Write(setting, setting.values.front()), kZelError_None);
    // The value has to move first, or going back would prove nothing.
    EXPECT_NE(value(), asShot) << setting.name;
    ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 1u), kZelError_None);
    EXPECT_EQ(value(), asShot) << setting.name;
  }
}

TEST_F(Combinations, TheLookAsShotGoesBackToItsOwnSharpness) {
  Handle settings;
  ASSERT_EQ(ZelCreateRecipe(&settings), kZelError_None);
  ASSERT_EQ(Set(settings, kZelPropertyLooksetID, uint32_t{kZelLookset_Portrait}), kZelError_None);
  // Photos opened from here on start with Portrait, so this comes before the host.
  ASSERT_EQ(ZelSetSystemRecipe(settings), kZelError_None);
  Host host(PhotoNamed("Or3OfNewestCamera"));
  const auto strength = [&] { return Get<double>(host.server(), kZelPropertySharpnessStrength); };
  ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, uint32_t{kZelLookset_AsShot}), kZelError_None);
  const double asShot = strength();
  ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 1u), kZelError_None);
  // The host was given the look as shot, and after the change of mode the revert has to bring back
  // that look's sharpness and not the one of Portrait.
  ASSERT_EQ(ZelRevertRecipeItemToCaptured(host.server(), kZelPropertyLooksetContrast), kZelError_None);
  EXPECT_EQ(strength(), asShot);
}

// Some cameras shoot in that mode and leave no choice; others cannot develop in it.
TEST_F(Combinations, TheLookOfAnHdrShotIsTheSameBeforeAndAfterAnotherFrame) {
  // The two files carry the same notes and differ in the model alone, which decides whether the
  // look is Standard or the one that the notes name.
  for (const auto& [camera, expected] : {std::pair{100u, kZelLookset_Standard}, {93u, kZelLookset_135}}) {
    Or3Options options;
    options.frames = 2;
    options.shot.modelID = GetModelIdFromIndex(camera);
    std::vector<uint32_t> settings(60, 0xFFFF), withoutChoice(23), look(14), noPresets(6);
    settings[52] = 1;  // HDR
    withoutChoice[22] = 1;
    look[10] = kZelLookset_135;
    options.shot.moreMakerNote.Short(0x0001, settings).Short(0x0093, withoutChoice).Short(0x00A0, look);
    options.shot.moreMakerNote.Short(0x4005, noPresets).Long(0x403F, {12, 0, 2});
    Host host(Or3With(options));
    constexpr auto kLookAsShot = static_cast<ZelPropertyID>(kZelPropertyLooksetID | kZelPropertyIDSystemFlag);
    EXPECT_EQ(Get<uint32_t>(host.server(), kLookAsShot), expected);
    for (const uint32_t frame : {1u, 0u}) {
      ASSERT_EQ(ChooseFrame(host, frame), kZelError_None);
      EXPECT_EQ(Get<uint32_t>(host.server(), kLookAsShot), expected);
    }
  }
}

TEST_F(Combinations, ASavedTrimmingShrinksIntoAStraightenedPicture) {
  for (const double angle : {-10.0, 3.0, 30.0}) {
    SCOPED_TRACE(angle);
    Host saved(PhotoNamed("Jpeg")), unsaved(PhotoNamed("Jpeg"));
    for (Host* host : {&saved, &unsaved}) {
      // Asking for the size reads the file, so both trimmings are set on a photo whose measures
      // are known.
      host->Size();
      ASSERT_EQ(Set(host->server(), kZelPropertyTrimRect, tagZelRect{5, 5, 310, 230}), kZelError_None);
      // Only this one passes through the file between trimming and straightening, and the two must
      // still agree to a pixel.
      if (host == &saved) Save(saved);
      ASSERT_EQ(Set(host->server(), kZelPropertyFineRotation, angle), kZelError_None);
    }
    const auto rect = Get<tagZelRect>(saved.server(), kZelPropertyTrimRect);
    // The trimming starts 5 pixels from the edges of 320 by 240, too near for a turned picture. A
    // width below 305 shows that it shrank at all.
    EXPECT_LT(rect.width, 305);
    ExpectNear(rect, Get<tagZelRect>(unsaved.server(), kZelPropertyTrimRect));
  }
}

// A page that was cropped at the full height of the photo, and has to grow on all sides.
TEST_F(Combinations, ATrimmingThatIsTooLargeKeepsItsShape) {
  // A trimming that is set before the file is read has to be fitted later, with the same result.
  for (const bool isRead : {true, false}) {
    for (const double angle : {0.0, 3.0}) {
      SCOPED_TRACE(testing::Message() << isRead << " " << angle);
      Host host(PhotoNamed("Jpeg"));
      if (isRead) host.Size();
      ASSERT_EQ(Set(host.server(), kZelPropertyFineRotation, angle), kZelError_None);
      // The square reaches 20 pixels beyond the top and the bottom. It shrinks about its centre at
      // 160, 120 to the height of 240, so it starts at 160 - 120 = 40.
      ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{20, -20, 280, 280}), kZelError_None);
      const auto rect = Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
      EXPECT_NEAR(rect.width, rect.height, 1);
      if (angle == 0) ExpectNear(rect, {40, 0, 240, 240});
    }
  }
  Host host(PhotoNamed("Jpeg"));
  const auto written = [&](const tagZelRect& rect) {
    EXPECT_EQ(Set(host.server(), kZelPropertyTrimRect, rect), kZelError_None);
    return Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
  };
  // Beyond two opposite sides the rectangle is scaled: 350 by 280 times 240 / 280 is 300 by 240,
  // and its centre at 160 puts the left side at 10. Beyond one side only, it is cut there: 260
  // high from -20 still ends at 240.
  ExpectNear(written({-15, -15, 350, 280}), {10, 0, 300, 240});   // a page with a margin all around
  ExpectNear(written({100, -20, 120, 260}), {100, 0, 120, 240});  // pulled beyond the top
  ExpectNear(written({-60, 100, 380, 100}), {0, 100, 320, 100});  // and beyond the left side
  ExpectNear(written({0, 0, 9999, 9999}), {0, 0, 320, 240});
  // Only the right side is passed, so the strip is cut and keeps its height of 120; scaled to a
  // width of 320 it would be about 4 pixels high.
  ExpectNear(written({0, 60, 9999, 120}), {0, 60, 320, 120});  // a strip of the full width
}

TEST_F(Combinations, ATrimmingStaysInPlaceWhetherTurnedOrStraightenedFirst) {
  for (const bool turnFirst : {true, false}) {
    Host host(PhotoNamed("Jpeg"));
    host.Size();
    // The rectangle lies about the centre of the photo: 110 + 50 is 160, 80 + 40 is 120. So
    // wherever turning moves it, it must end up centred, with its sides swapped.
    ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{110, 80, 100, 80}), kZelError_None);
    for (const bool turn : {turnFirst, !turnFirst})
      ASSERT_EQ(
          turn ? Set(host.server(), kZelPropertyOrientation, 90u) : Set(host.server(), kZelPropertyFineRotation, 1.0),
          kZelError_None);
    // Both steps change the size of the whole, so it is asked for only now.
    const tagZelSize size = host.Size();
    ExpectNear(Get<tagZelRect>(host.server(), kZelPropertyTrimRect),
               {static_cast<int32_t>(size.width - 80) / 2, static_cast<int32_t>(size.height - 100) / 2, 80, 100});
  }
}

TEST_F(Combinations, TilesInTheEmptyCornersOfAStraightenedPictureAreBlack) {
  for (const char* name : {"Jpeg", "Or3"}) {
    Host host(PhotoNamed(name));
    ASSERT_EQ(Set(host.server(), kZelPropertyFineRotation, -30.0), kZelError_None);
    const tagZelSize size = host.Size();
    // Tiles of 16 by 16 in the four corners, which lie outside the turned photo. Such a tile must
    // come back as a black picture, not as an error.
    for (const Road road : {Road::Normal, Road::Preview})
      for (const uint32_t x : {0u, size.width - 16})
        for (const uint32_t y : {0u, size.height - 16}) {
          const Picture tile =
              host.Develop({.road = road, .part = {static_cast<int32_t>(x), static_cast<int32_t>(y), 16, 16}});
          ASSERT_TRUE(tile) << host.calls();
          EXPECT_EQ(std::ranges::max(tile.samples), 0) << host.calls();
        }
  }
}

TEST_F(Combinations, TheSecondLevelOfAPreviewIsNotRestoredAgain) {
  constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
  ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
  Host host(PhotoNamed("Or2WithLens"));
  const Picture plain = host.Develop({.road = Road::Preview});
  ASSERT_EQ(Set(host.server(), kZelPropertyRestorationAmount, 100.0), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(host.server(), kZelPropertyRestorationAmount, 1), kZelError_None);
  const Picture preview = host.Develop({.road = Road::Preview}), normal = host.Develop();
  // The first check shows that the restoration does something to the preview. The second lets it
  // differ from the ordinary picture by 6 of 255 at most; blur taken out twice would go further.
  EXPECT_FALSE(AreSame(preview, plain));
  EXPECT_LE(LargestDifference(preview, normal), 6);
}

// Without develop support the embedded thumbnail stands in, which is grey in these files.
TEST_F(Combinations, DevelopingCanBeSwitchedOffAndOn) {
  // Compares the first two samples only. An empty picture does not count as grey.
  const auto isGrey = [](const Picture& picture) { return picture && picture.samples[0] == picture.samples[1]; };
  for (const char* name : {"Jpeg", "Or2", "Or3"})
    for (const bool developFirst : {true, false}) {
      Host host(PhotoNamed(name));
      // Photos with a choice of RAW size go through the test with a saved one, which has to
      // survive the switching off and on.
      if (host.photo.Has(kRawSizes)) {
        ASSERT_EQ(Set(host.server(), kZelPropertyRawSizeCode, 3u), kZelError_None);
        Save(host);
      }
      const Picture expected = host.Develop();
      // Reopening drops what the develop left in the host, so the switch also meets a photo that
      // has not been developed since it was opened.
      if (!developFirst) host.Reopen();
      // A developed picture that was grey by itself would make the next check worthless.
      ASSERT_FALSE(isGrey(expected));
      ASSERT_EQ(Set(host.server(), kZelPropertyDevelopSupported, 0u), kZelError_None);
      EXPECT_TRUE(isGrey(host.Develop())) << name << host.calls();
      Handle info;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      // The request gets a recipe of its own, and its saturation has no effect while developing is
      // off.
      ASSERT_EQ(ZelSetRecipe(nullptr, info), kZelError_None);
      ASSERT_EQ(Set(info, kZelPropertySaturation, 150.0), kZelError_None);
      EXPECT_TRUE(AreSame(host.Develop({}, info), host.Develop())) << name << host.calls();
      ASSERT_EQ(Set(host.server(), kZelPropertyDevelopSupported, 1u), kZelError_None);
      EXPECT_TRUE(AreSame(host.Develop(), expected)) << name << host.calls();
    }
}

TEST_F(Combinations, APhotoWithoutDevelopSupportKeepsItsOrientationAtMost) {
  Host host(PhotoNamed("Jpeg"));
  host.Size();
  ASSERT_EQ(Set(host.server(), kZelPropertyOrientation, 90u), kZelError_None);
  // Keeping the orientation switches saving off, and with 0 saving is possible again; the 90
  // degrees stay through both.
  for (const uint32_t off : {1u, 0u}) {
    ASSERT_EQ(Set(host.server(), kZelPropertyDevelopOffKeepOrientation, off), kZelError_None);
    EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertyOrientation), 90u);
    EXPECT_EQ(ZelCommitRecipe(host.server()), off != 0 ? kZelError_NotSupported : kZelError_None);
  }
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertySaturation, 150.0), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyDevelopSupported, 0u), kZelError_None);
  // With developing off, the photo takes no recipe by these three calls, and its saturation can
  // neither be read nor written.
  for (const auto give : {ZelSetRecipe, ZelPasteRecipe, ZelReplaceRecipe})
    EXPECT_EQ(give(recipe, host.server()), kZelError_NotSupported);
  double saturation = 0;
  EXPECT_EQ(ZelGetPropertyData(host.server(), kZelPropertySaturation, 0, sizeof saturation, &saturation),
            kZelError_NotSupported);
  EXPECT_EQ(Set(host.server(), kZelPropertySaturation, 120.0), kZelError_NotSupported);
}

TEST_F(Combinations, APhotoKeepsItsOrientationOnlyWhereThatSwitchesDevelopingOff) {
  Host host(PhotoNamed("Jpeg"));
  host.Size();
  ASSERT_EQ(Set(host.server(), kZelPropertyOrientation, 90u), kZelError_None);
  // This comes before developing is switched off, so nothing asks to keep the 90 degrees and the
  // orientation reads 0.
  ASSERT_EQ(Set(host.server(), kZelPropertyDevelopOffKeepOrientation, 0u), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyDevelopSupported, 0u), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertyOrientation), 0u);
}

TEST_F(Combinations, TheColourFilterPatternCountsAfterADevelopToo) {
  Host early(PhotoNamed("Or2")), late(PhotoNamed("Or2"));
  // This develop leaves its decoded data behind. The pattern has to make that data void, or late
  // would show the old picture while early, not yet developed, shows the new one.
  const Picture before = late.Develop();
  early.Size();
  for (Host* host : {&early, &late}) ASSERT_EQ(Set(host->server(), kZelPropertyColorFilterPattern, 4u), kZelError_None);
  EXPECT_FALSE(AreSame(early.Develop(), before));
  EXPECT_TRUE(AreSame(late.Develop(), early.Develop()));
}

TEST_F(Combinations, AFileWithFramesOpensWithTheOneThatWasChosen) {
  const Photo photo = ThreeFrames();
  Host host(photo);
  const Picture ofCamera = host.Develop();
  EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertyParsedFrameIndex), 1u);
  ASSERT_EQ(ChooseFrame(host, 2), kZelError_None);
  const Picture chosen = host.Develop();
  EXPECT_FALSE(AreSame(chosen, ofCamera));
  Save(host);
  EXPECT_TRUE(AreSame(host.Develop(), chosen));

  // Also when the settings of this one become the start of all others.
  Handle all;
  ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(host.server(), all), kZelError_None);
  ASSERT_EQ(ZelSetSystemRecipe(all), kZelError_None);
  // The recipe comes from a photo with frame 2 chosen. As the start of other photos it must not
  // hand on that choice: a fresh host of the same file shows the camera's frame 1.
  EXPECT_TRUE(AreSame(Host(photo).Develop(), ofCamera));
  Or3Options movie;
  movie.frames = 3;
  movie.movie = true;
  const Photo film = Or3With(movie);
  Host played(film);
  // The last number given is the frame; the rest of the 256 are zero.
  ASSERT_EQ(Set(played.server(), kZelPropertyMovieFrameSelection, std::array<uint32_t, 256>{3, 0, 3, 2}),
            kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(played.server(), all), kZelError_None);
  ASSERT_EQ(ZelSetSystemRecipe(all), kZelError_None);
  Host next(film);
  // The film that was played keeps its frame 2, while the next one opens with 0.
  for (const auto& [host, frame] : {std::pair{&played, 2u}, {&next, 0u}}) {
    host->Develop();
    EXPECT_EQ(Get<uint32_t>(host->server(), kZelPropertyParsedFrameIndex), frame);
  }
}

TEST_F(Combinations, AFrameThatAFileLacksIsNotChosenByTheSettingsOfAnother) {
  const Photo photo = ThreeFrames();
  for (const auto give : {&ZelSetRecipe, &ZelReplaceRecipe}) {
    Host host(photo);
    const Picture ofCamera = host.Develop();
    Handle longer;
    ASSERT_EQ(ZelCreateRecipe(&longer), kZelError_None);
    // A choice of frame 7, from a longer file. This file has three frames, so its own choice
    // stands, and the selection reads 3, 0, 2, 1 afterwards and not 9, 0, 8, 7.
    ASSERT_EQ(Set(longer, kZelPropertyFrameSelection, std::array<uint32_t, 4>{9, 0, 8, 7}), kZelError_None);
    ASSERT_EQ(give(longer, host.server()), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), ofCamera));
    EXPECT_EQ((Get<std::array<uint32_t, 4>>(host.server(), kZelPropertyFrameSelection)),
              (std::array<uint32_t, 4>{3, 0, 2, 1}));
    Handle movie;
    ASSERT_EQ(ZelCreateRecipe(&movie), kZelError_None);
    ASSERT_EQ(Set(movie, kZelPropertyMovieFrameSelection, std::array<uint32_t, 256>{3, 0, 3, 2}), kZelError_None);
    ASSERT_EQ(give(movie, host.server()), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), ofCamera));
  }
}

TEST_F(Combinations, AFrameThatIsChosenWhileItsFileIsAwayIsNotTakenFromAnother) {
  Or3Options options;
  options.frames = 3;
  const std::string own = Or3With(options).bytes;
  // A ramp from 1000 to 3520 in each row makes this file differ from the first in its pixels
  // alone.
  for (uint32_t i = 0; i < 64 * 48; ++i) options.mosaic.push_back(static_cast<uint16_t>(1000 + i % 64 * 40));
  const std::string next = Or3With(options).bytes;
  const OpenedPhoto photo(own, "photo.or3");
  ASSERT_TRUE(photo.Develop());
  std::filesystem::remove(photo.folder.path() / "photo.or3");
  // The choice is accepted without the file; the frame has to be fetched at the next develop.
  ASSERT_EQ(Set(photo.server, kZelPropertyFrameSelection, std::array<uint32_t, 4>{3, 0, 2, 2}), kZelError_None);
  // The foreign file comes first: its refusal must not keep the photo from developing once its own
  // file is back.
  for (const auto& [bytes, answer] : {std::pair{next, kZelError_NotAnImage}, {own, kZelError_None}}) {
    photo.folder.Write("photo.or3", bytes);
    ZelError error;
    photo.Develop({}, nullptr, &error);
    EXPECT_EQ(error, answer);
  }
}

TEST_F(Combinations, AFrameThatIsChosenDuringADevelopIsForTheNextPicture) {
  // A request copies its information before it decodes, without the lock: another thread can get in.
  struct Interrupted : CZelProcessImageInfo {
    // Stands in for the other thread by choosing a frame at the moment of the copy. The host is
    // cleared before the choice is made, so that happens once; then the ordinary copy follows.
    ZelRef<CZelObject> Clone() const override {
      if (host) {
        EXPECT_EQ(ChooseFrame(*std::exchange(host, nullptr), 2), kZelError_None);
      }
      return CZelProcessImageInfo::Clone();
    }
    mutable Host* host = nullptr;
  };
  const Photo photo = ThreeFrames();
  Host host(photo);
  const Picture expected = host.Develop();
  // Without its cache the photo has to decode again, in the same request in which the choice
  // arrives.
  ASSERT_EQ(ZelReleaseCache(host.server(), 0), kZelError_None);
  const auto info = MakeZel<Interrupted>();
  info->host = &host;
  // The request stays with frame 1, which it began with; the next one shows frame 2. Choosing 1
  // again brings the first picture back.
  EXPECT_TRUE(AreSame(host.Develop({}, HandleOf(info.get())), expected));
  EXPECT_FALSE(AreSame(host.Develop(), expected));
  ASSERT_EQ(ChooseFrame(host, 1), kZelError_None);
  EXPECT_TRUE(AreSame(host.Develop(), expected));
}

TEST_F(Combinations, EditsOfALooksetAreTheSameBeforeAndAfterTheFileIsRead) {
  for (const bool read : {false, true}) {
    SCOPED_TRACE(read);
    Host edited(PhotoNamed("Or2")), reverted(PhotoNamed("Or2"));
    for (Host* host : {&edited, &reverted}) {
      // Without this call the edits meet a photo that has not been read yet.
      if (read) host->Size();
      ASSERT_EQ(Set(host->server(), kZelPropertyLooksetContrast, 3.0), kZelError_None);
    }
    ASSERT_EQ(Set(edited.server(), kZelPropertyLooksetID, 240u), kZelError_None);
    ASSERT_EQ(Set(edited.server(), kZelPropertyLooksetColor1, 1.0), kZelError_None);
    EXPECT_EQ(Get<double>(edited.server(), kZelPropertyLooksetColor1), 1);
    ASSERT_EQ(ZelRevertRecipeItemToCaptured(reverted.server(), kZelPropertyLooksetContrast), kZelError_None);
    EXPECT_EQ(Get<double>(reverted.server(), kZelPropertyLooksetContrast), 0);
  }
}

TEST_F(Combinations, EditsOfALooksetAreKeptWhileAStreamHasNotToldItsKind) {
  for (const auto& [name, id] : {std::pair{"Or2", kZelPropertyShadow}, {"Jpeg", kZelPropertyOutputSharpness}}) {
    std::string file = PhotoNamed(name).bytes;
    Handle stream, photo;
    ASSERT_EQ(ZelCreateMemoryStreamFromPointer(file.data(), static_cast<uint32_t>(file.size()), &stream),
              kZelError_None);
    ASSERT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
    // Nothing has read the stream yet, and there is no file name to tell the kind, so the value
    // must be kept as it was given.
    ASSERT_EQ(Set(photo, id, 2.0), kZelError_None);
    EXPECT_EQ(Get<double>(photo, id), 2) << name;
  }
}

TEST_F(Combinations, AShotKeepsTheStepsOfItsCameraWhenAnotherLookComesFromARecipe) {
  std::vector<uint32_t> settings(60, 0xFFFF);
  // Steps of the look as shot; three of them are read back as 3 at the end.
  for (const size_t step : {13, 14, 15, 42}) settings[step] = 3;
  Or3Options options;
  options.shot.moreMakerNote.Short(0x0001, settings);
  const Photo photo = Or3With(options);
  Host source(photo);
  Handle edits;
  ASSERT_EQ(Set(source.server(), kZelPropertyLooksetID, kZelLookset_Neutral), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&edits), kZelError_None);
  ASSERT_EQ(ZelGetMemoryRecipe(source.server(), edits), kZelError_None);
  for (const auto handOver : {&ZelSetRecipe, &ZelPasteRecipe}) {
    Host target(photo);
    ASSERT_EQ(handOver(edits, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), source.Develop()));
    // The recipe came from a photo with the look Neutral, whose steps are 0. The target must know
    // both: 0 for that look, and its own 3 again for the look as shot.
    for (const auto& [look, steps] : {std::pair{kZelLookset_Neutral, 0.0}, {kZelLookset_AsShot, 3.0}}) {
      ASSERT_EQ(Set(target.server(), kZelPropertyLooksetID, look), kZelError_None);
      for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertyLooksetColor1, kZelPropertyLooksetColor2})
        EXPECT_EQ(Get<double>(target.server(), id), steps) << look << std::hex << ' ' << id;
    }
  }
}

TEST_F(Combinations, SavedAutomaticBrightnessGoesBackToAShotThatSaysNothingOfIt) {
  Host host(PhotoNamed("Or2"));
  host.Size();
  ASSERT_EQ(Set(host.server(), kZelPropertyAutoBrightness, 2u), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(host.server(), kZelPropertyAutoBrightness, 1), kZelError_None);
  Save(host);
  ASSERT_EQ(ZelRevertRecipeToCaptured(host.server()), kZelError_None);
  // Starts at 1, so that the 0 must come from the call.
  uint32_t state = 1;
  EXPECT_EQ(ZelGetPropertyState(host.server(), kZelPropertyAutoBrightness, &state), kZelError_None);
  EXPECT_EQ(state, 0u);
  // A fresh host of the same photo is the measure.
  EXPECT_TRUE(AreSame(host.Develop(), Host(host.photo).Develop()));
}

TEST_F(Combinations, TheHdrModeThatIsWrittenIntoARequestCountsForThatAlone) {
  // Two hosts of one photo: hdr is set to the mode itself and is the measure for requests to the
  // other.
  Host host(PhotoNamed("Or3OfNewestCamera")), hdr(host.photo);
  const Picture ordinary = host.Develop();
  ASSERT_EQ(Set(hdr.server(), kZelPropertyHDRMode, 1u), kZelError_None);
  for (const auto get : {&ZelGetMemoryRecipe, &ZelGetFullRecipe}) {  // the second holds the levels of ordinary looks
    Handle recipe, info;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(get(host.server(), recipe), kZelError_None);
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(recipe, info), kZelError_None);
    ASSERT_EQ(Set(info, kZelPropertyHDRMode, 1u), kZelError_None);
    // The mode in the request wins over the recipe that was put in before it, also in a photo that
    // is already in that mode. The photo itself stays as it was.
    EXPECT_TRUE(AreSame(host.Develop({}, info), hdr.Develop()));
    EXPECT_TRUE(AreSame(hdr.Develop({}, info), hdr.Develop()));
    EXPECT_TRUE(AreSame(host.Develop(), ordinary));

    Handle mode;
    ASSERT_EQ(ZelCreateRecipe(&mode), kZelError_None);
    ASSERT_EQ(Set(mode, kZelPropertyHDRMode, 0u), kZelError_None);
    // A recipe that holds the mode alone takes it out of the request again.
    ASSERT_EQ(ZelSetRecipe(mode, info), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop({}, info), ordinary));
  }

  // It has no smaller RAW size.
  ASSERT_EQ(Set(host.server(), kZelPropertyRawSizeCode, 3u), kZelError_None);
  Handle recipe, info, image;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(host.server(), recipe), kZelError_None);
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(recipe, info), kZelError_None);
  ASSERT_EQ(Set(info, kZelPropertyHDRMode, 1u), kZelError_None);
  // The recipe brings RAW size 3 along, which must not count in that mode. Rectangle and size are
  // left empty, so the picture has the size that the library gives it, and that has to be the one
  // of hdr.
  ASSERT_EQ(ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                              {}, {}, info, &image),
            kZelError_None);
  EXPECT_TRUE(AreSame(Picture::Of(image), hdr.Develop()));

  // Photos without that mode stay as they are, on each road by which it can come.
  for (const char* name : {"Or2OfEarlyCamera", "Jpeg"}) {
    Host other(PhotoNamed(name));
    ASSERT_EQ(Set(other.server(), kZelPropertyColorSpace, uint32_t{kZelColorSpace_AdobeRGB}), kZelError_None);
    const Picture before = other.Develop();
    Handle edits, request;
    ASSERT_EQ(ZelCreateRecipe(&edits), kZelError_None);
    ASSERT_EQ(ZelGetMemoryRecipe(other.server(), edits), kZelError_None);
    // The mode gets into the recipe although the photo has none, and goes to it once through a
    // request and twice straight.
    ASSERT_EQ(Set(edits, kZelPropertyHDRMode, 1u), kZelError_None);
    ASSERT_EQ(ZelCreateProcessImageInfo(&request), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(edits, request), kZelError_None);
    EXPECT_TRUE(AreSame(other.Develop({}, request), before)) << name;
    for (const auto give : {&ZelSetRecipe, &ZelReplaceRecipe}) {
      ASSERT_EQ(give(edits, other.server()), kZelError_None);
      EXPECT_TRUE(AreSame(other.Develop(), before)) << name;
    }
  }
}

TEST_F(Combinations, TheRecipeOfARequestLeavesTheRawSizeAlone) {
  Host host(PhotoNamed("Or3"));
  host.Size();
  ASSERT_EQ(Set(host.server(), kZelPropertyRawSizeCode, 3u), kZelError_None);
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(nullptr, info), kZelError_None);
  ASSERT_EQ(Set(info, kZelPropertySaturation, 60.0), kZelError_None);
  // Developed before the host gets the same saturation, so only the request can have given it. RAW
  // size 3 is not in the request, and the two pictures agree only if the photo's size was used.
  const Picture ofRequest = host.Develop({}, info);
  ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 60.0), kZelError_None);
  EXPECT_TRUE(AreSame(ofRequest, host.Develop()));
}

TEST_F(Combinations, PicturesNameTheirColourSpaceAndFindTheWayBack) {
  for (const char* name : {"Jpeg", "Or2"}) {
    Host host(PhotoNamed(name));
    const Picture inSrgb = host.Develop();
    for (const ZelColorSpace space : {kZelColorSpace_AdobeRGB, kZelColorSpace_WideGamutRGB, kZelColorSpace_sRGB}) {
      SCOPED_TRACE(testing::Message() << name << ", colour space " << space);
      ASSERT_EQ(Set(host.server(), kZelPropertyColorSpace, uint32_t{space}), kZelError_None);
      Handle image;
      ASSERT_EQ(ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                  kZelProcessLV_All, {}, {}, nullptr, &image),
                kZelError_None);
      EXPECT_EQ(Picture::Of(image).colorSpace, space);
      ASSERT_EQ(ZelConvertImageColorSpace(image, kZelColorSpace_sRGB), kZelError_None);
      // The way back may cost 4 steps of 255. The last space is sRGB itself, where there is
      // nothing to undo.
      EXPECT_LE(LargestDifference(Picture::Of(image), inSrgb), 4);
    }
  }
}

// The first level of a preview has the gains of the automatic white balance; the second must know which ones those
// were.
TEST_F(Combinations, WorkInTwoLevelsAppliesAChosenWhiteBalanceOnce) {
  Host host(PhotoNamed("Or2"));
  host.Size();
  ASSERT_EQ(Set(host.server(), kZelPropertyWhiteBalanceMode, 9u), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyColorTemperature, 3500.0), kZelError_None);
  for (const auto& [source, divisor] :
       {std::pair{kZelImageSrc_Thumbnail, 1u}, {kZelImageSrc_FullView, 1u}, {kZelImageSrc_FullView, 2u}}) {
    // The measure is the same view made in one go. Gains applied in both levels would move the
    // colour far beyond the 3 allowed at the end.
    const Picture expected = host.Develop({.divisor = divisor, .source = source});
    const tagZelSize whole = host.Size(source), size{whole.width / divisor, whole.height / divisor};
    const tagZelRect rect{0, 0, static_cast<int32_t>(whole.width), static_cast<int32_t>(whole.height)};
    for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_ExpComposite}) {
      SCOPED_TRACE(testing::Message() << "source " << source << " at 1/" << divisor << ", sequence " << sequence);
      Handle first, second;
      ASSERT_EQ(ZelProcessImageEx(host.server(), source, sequence, kZelProcessLV_1st, rect, size, nullptr, &first),
                kZelError_None);
      ASSERT_EQ(
          ZelProcessImageWithImageEx(host.server(), first, sequence, kZelProcessLV_2nd, rect, size, nullptr, &second),
          kZelError_None);
      const Picture picture = Picture::Of(second);
      for (int32_t c = 0; c < 3; ++c)
        EXPECT_NEAR(picture.At(picture.width / 2, picture.height / 2, c),
                    expected.At(picture.width / 2, picture.height / 2, c), 3);
    }
  }
}

// Hosts can make pictures of any layout by reading them from a stream.
TEST_F(Combinations, APictureOfTheWrongKindIsRefusedAsAnInput) {
  const struct {
    uint32_t model, order;
    kZelProcessSequenceType sequence;
    kZelProcessLV level;
    uint32_t divisor;
    ZelError error;
  } cases[] = {
      {kZelColorModel_Three, kZelPixelOrder_Planar, kZelProcessSequenceType_ExpComposite, kZelProcessLV_2nd, 1,
       kZelError_NotSupported},
      {kZelColorModel_Three, kZelPixelOrder_Interleaved, kZelProcessSequenceType_ExpComposite, kZelProcessLV_2nd, 2,
       kZelError_NotSupported},
      {kZelColorModel_Three, kZelPixelOrder_Planar, kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd, 1,
       kZelError_NotSupported},
      {kZelColorModel_Three, kZelPixelOrder_Interleaved, kZelProcessSequenceType_Normal, kZelProcessLV_All, 2,
       kZelError_NoInputImage},
      {kZelColorModel_Three, kZelPixelOrder_Interleaved, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st, 2,
       kZelError_NoInputImage},
      {kZelColorModel_RGB, kZelPixelOrder_Planar, kZelProcessSequenceType_Normal, kZelProcessLV_All, 2,
       kZelError_NoInputImage},
      {kZelColorModel_RGB, kZelPixelOrder_Planar, kZelProcessSequenceType_Normal, kZelProcessLV_All, 1,
       kZelError_NoInputImage},
  };
  Host host(PhotoNamed("Or2"));
  const tagZelSize size = host.Size();
  for (const auto& c : cases) {
    // The input has the full size and the source of the photo, so it is refused for its kind in
    // that sequence. In the table, second levels answer NotSupported and the others NoInputImage.
    const auto input = CZelImage::Create(size, c.model, c.order, true, 16);
    input->imageSource = kZelImageSrc_FullView;
    Handle image;
    EXPECT_EQ(ZelProcessImageWithImageEx(host.server(), HandleOf(input.get()), c.sequence, c.level, {},
                                         {size.width / c.divisor, size.height / c.divisor}, nullptr, &image),
              c.error)
        << "case " << &c - cases;
  }
}

TEST_F(Combinations, StagesHaveTheDepthOfTheMemoryModeAndRecordTheirScale) {
  const Photo &photo = PhotoNamed("Jpeg"), &rawPhoto = PhotoNamed("Or2");
  const OpenedPhoto opened(photo.bytes, photo.fileName), raw(rawPhoto.bytes, rawPhoto.fileName);
  const tagZelSize size{64, 48};
  for (const uint32_t mode : {0u, 1u}) {
    Handle info;
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelSetImageMemoryMode(info, mode), kZelError_None);
    for (const auto sequence : {kZelProcessSequenceType_PartAdjustment, kZelProcessSequenceType_CopyStamp,
                                kZelProcessSequenceType_ExpComposite, kZelProcessSequenceType_RGBHistogram,
                                kZelProcessSequenceType_FastPreview})
      for (const kZelProcessLV level : {kZelProcessLV_1st, kZelProcessLV_2nd}) {
        if (level == kZelProcessLV_2nd && sequence == kZelProcessSequenceType_FastPreview) continue;
        SCOPED_TRACE(testing::Message() << "mode " << mode << ", sequence " << sequence << ", level " << level);
        const auto stage = opened.Develop(size, info, nullptr, sequence, level);
        ASSERT_TRUE(stage);
        // Part adjustments are replayed in 16 bits.
        const bool replays = level == kZelProcessLV_1st ? sequence == kZelProcessSequenceType_ExpComposite ||
                                                              sequence == kZelProcessSequenceType_RGBHistogram
                                                        : sequence == kZelProcessSequenceType_CopyStamp;
        // Mode 0 gives 16 bits in all of these stages. Mode 1 gives 8, except in the stages that
        // replay: two sequences in their first level and copy stamps in their second.
        EXPECT_EQ(stage->bitsPerSample, mode == 0 || replays ? 16u : 8u);
        // The scale is the share of the photo's width: 64 pixels from 320 give 0.2.
        EXPECT_NEAR(stage->scale, stage->validRect.width / photo.size.width, 0.01);
      }
    EXPECT_EQ(raw.Develop(size, info)->bitsPerSample, 16u) << "a RAW file in mode " << mode;
  }
  // Embedded pictures are developed in 16 bits, and decoded as they are.
  for (const auto& [sequence, bits] :
       {std::pair{kZelProcessSequenceType_Normal, 16u}, {kZelProcessSequenceType_Decode, 8u}}) {
    Handle image;
    ASSERT_EQ(ZelProcessImageEx(opened.server, kZelImageSrc_DCFThumbnail, sequence, kZelProcessLV_All, {0, 0, 160, 120},
                                {160, 120}, nullptr, &image),
              kZelError_None);
    EXPECT_EQ(As<CZelImage>(ObjectOf(image))->bitsPerSample, bits);
  }
}

TEST_F(Combinations, AFirstLevelCanBeReducedFromTheFullSize) {
  Host host(PhotoNamed("Or2"));
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelSetImageReductionMode(info, 1), kZelError_None);
  const Request request{.road = Road::Preview, .divisor = 2};
  const Picture fromFullSize = host.Develop(request, info), usual = host.Develop(request);
  // The mode must have an effect, or the nearness that follows would say nothing.
  EXPECT_FALSE(AreSame(fromFullSize, usual));
  for (int32_t c = 0; c < 3; ++c) EXPECT_NEAR(fromFullSize.At(20, 100, c), usual.At(20, 100, c), 4);
}

TEST_F(Combinations, TheThumbnailOfARawMovieAveragesItsPixels) {
  const Photo photo = StripedMovie();
  Host host(photo);
  const Picture whole = host.Develop({.source = kZelImageSrc_Thumbnail});
  const Picture half = host.Develop({.divisor = 2, .source = kZelImageSrc_Thumbnail});
  ASSERT_TRUE(whole && half);
  // Two neighbours in the thumbnail lie in stripes of different brightness; which of them is the
  // dark one does not matter.
  const double dark = std::min(whole.At(8, 8, 1), whole.At(9, 8, 1)),
               bright = std::max(whole.At(8, 8, 1), whole.At(9, 8, 1));
  // Pixel 4 of the half covers pixels 8 and 9 of the whole. Averaged, it lies between them; taken
  // from one of them, it would equal the dark or the bright one.
  EXPECT_GT(half.At(4, 4, 1), dark + 10);
  EXPECT_LT(half.At(4, 4, 1), bright - 10);
}

TEST_F(Combinations, ARawMovieDevelopsWithoutItsListOfTracks) {
  const Photo listed = StripedMovie();
  Photo unlisted = listed;
  // Four bytes are replaced by four, so no offset in the file moves; the count of tracks reads 0.
  unlisted.bytes.replace(unlisted.bytes.find("VCTP") + 12, 4, 4, '\0');  // the count, behind version and kind
  const Picture expected = Host(listed).Develop();
  ASSERT_EQ(expected.error, kZelError_None);
  EXPECT_TRUE(AreSame(Host(unlisted).Develop(), expected));
}

TEST_F(Combinations, LimitedModeLeavesNoSettingInAMovieThatHadNone) {
  Host host(StripedMovie());
  int16_t row = 0;
  ASSERT_EQ(ZelGetPropertyData(host.server(), kZelPropertyToneCurveRow, 0, sizeof row, &row), kZelError_NotSupported);
  // On and off again: the switch must not leave a setting behind that can then be read.
  for (const uint32_t limited : {1u, 0u})
    ASSERT_EQ(Set(host.server(), kZelPropertyImageLimitedMode, limited), kZelError_None);
  EXPECT_EQ(ZelGetPropertyData(host.server(), kZelPropertyToneCurveRow, 0, sizeof row, &row), kZelError_NotSupported);
}

TEST_F(Combinations, WithoutAChosenFrameTheFramesOfAMovieReadAsZeros) {
  Host host(PhotoNamed("Or3"));
  std::array<uint8_t, 1024> frames;
  // Filled with ones, so the zeros must have been written by the call. 1024 bytes are the 256
  // numbers of a choice.
  frames.fill(1);
  EXPECT_EQ(std::ranges::max(Get(host.server(), kZelPropertyResolvedMovieFrameSelection, frames)), 0);
}

TEST_F(Combinations, LimitedModeLeavesOutWhatItDoesNotDevelop) {
  // Both flags speak of limited mode: offered tells whether the photo gives the value, inRecipe
  // whether its full recipe holds it. They can differ either way: the focal length is offered but
  // not in the recipe, the linear tone the reverse.
  const struct {
    const char* photo;
    ZelPropertyID id;
    bool offered, inRecipe;
  } cases[] = {{"Jpeg", kZelPropertyLuminanceNoiseReduction, true, true},
               {"Or2WithLens", kZelPropertyLuminanceNoiseReduction, true, true},
               {"Or2WithLens", kZelPropertySaturation, true, true},
               {"Or2WithLens", kZelPropertyChromaticAberrationCorrection, true, true},
               {"Or2WithLens", kZelPropertyChromaticAberrationRed, true, true},
               {"Or2WithLens", kZelPropertyChromaticAberrationBlue, true, true},
               {"Or2WithLens", kZelPropertyFocalLengthOverride, true, false},
               {"Or2WithLens", kZelPropertyDistortionCorrection, false, true},
               {"Or2WithLens", kZelPropertyPurpleFringeCorrection, false, true},
               {"Or2WithLens", kZelPropertyColorMoireReduction, false, true},
               {"Or2WithLens", kZelPropertyLinearTone, false, true},
               {"Or2WithLens", kZelPropertyCopyStampActive, false, false},
               {"Or2WithLens", kZelPropertyPartAdjustmentState, false, false},
               {"Or3OfNewestCameraWithLens", kZelPropertyDiffractionCorrection, false, true},
               {"Or3OfNewestCameraWithLens", kZelPropertyHDRMode, false, true},
               {"Or3OfNewestCameraWithLens", kZelPropertyShotSetting, false, false}};
  for (const auto& [name, id, offered, inRecipe] : cases)
    for (const uint32_t limited : {1u, 0u}) {
      SCOPED_TRACE(testing::Message() << name << ", " << std::hex << id << ", limited " << limited);
      Host host(PhotoNamed(name));
      host.Size();
      if (host.photo.Has(kRaw)) {
        ASSERT_EQ(Set(host.server(), kZelPropertyChromaticAberrationLocked, 0u), kZelError_None);
      }
      ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof limited, &limited), kZelError_None);
      Handle recipe;
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(host.server(), recipe), kZelError_None);
      // The size is asked for first. A value larger than the 1024 bytes counts as not there, so
      // nothing is written beyond the buffer.
      const auto isIn = [id = id](ZelHandle object) {
        uint32_t type = 0, size = 0;
        std::array<uint8_t, 1024> value;
        return ZelGetPropertySize(object, id, 0, &type, &size) == kZelError_None && size <= value.size() &&
               ZelGetPropertyData(object, id, 0, size, value.data()) == kZelError_None;
      };
      EXPECT_EQ(isIn(recipe), limited == 0 || inRecipe);
      EXPECT_EQ(isIn(host.server()), limited == 0 || offered);
    }
}

// Its table is for pictures of one exposure.
TEST_F(Combinations, AShotForAGamutTableKeepsItsColoursInHdrMode) {
  Or3Options options;
  options.shot.modelID = GetModelIdFromIndex(103);
  std::vector<uint32_t> settings(12);
  settings[11] = 1;
  options.shot.moreMakerNote.Long(0x4026, settings);
  const Photo photo = Or3With(options);
  Host host(photo);
  ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 1u), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyImageLimitedMode, 1u), kZelError_None);
  // Refused in this mode, and the refusal must not touch the saturation that was set before.
  EXPECT_EQ(Set(host.server(), kZelPropertyUseGamutTable, 1u), kZelError_NotSupported);
  EXPECT_EQ(Get<double>(host.server(), kZelPropertySaturation), 70);
}

TEST_F(Combinations, ALimitedModeThatBeginsOrEndsDuringADevelopIsForTheNextPicture) {
  // Switches limited mode to the value behind the context, from inside a running develop. It
  // captures nothing, so that it can be passed as a plain callback.
  const ZelProgressCallback switchMode = [](uint32_t, void* context, uint32_t*) -> uint32_t {
    EXPECT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof(uint32_t), context), kZelError_None);
    return 0;
  };
  const auto switchTo = [&](uint32_t mode) { switchMode(0, &mode, nullptr); };
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  for (const auto& [id, value] : {std::pair{kZelPropertyShadow, 3.0}, {kZelPropertySaturation, 150.0}})
    ASSERT_EQ(Set(recipe, id, value), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyColorAdjustRed, ZelHueAxisChange{5, 5, 5}), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyLinearTone, 1u), kZelError_None);
  for (const uint32_t before : {0u, 1u}) {
    SCOPED_TRACE(before);
    Picture pictures[2];
    for (Picture& picture : pictures) {
      Host host(PhotoNamed("Or2"));
      Handle info;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelReplaceRecipe(recipe, info), kZelError_None);
      // The first picture switches to the mode that is already on, the second to the other one. If
      // they are the same, the change came too late for a develop that had begun.
      uint32_t after = &picture == pictures ? before : 1 - before;
      switchTo(before);
      // The photo is read in the mode from before, so only the develop meets the change.
      host.Size();
      ASSERT_EQ(ZelSetProgressCallback(info, switchMode, 1, &after), kZelError_None);
      picture = host.Develop({}, info);
    }
    EXPECT_TRUE(AreSame(pictures[1], pictures[0]));
  }
}

TEST_F(Combinations, AFailedDecodeIsCopiedWithTheCaches) {
  Or3Options options;
  options.mosaic = {1, 2, 3};  // far too few samples
  const Photo photo = Or3With(options);
  Host source(photo), target(photo);
  EXPECT_EQ(source.Develop().error, kZelError_NotAnImage);
  EXPECT_EQ(Get<uint32_t>(source.server(), kZelPropertyRunDecodeFailed), 1u);
  // The target is read but not developed, so its flag can only come with the copied caches.
  target.Size();
  ASSERT_EQ(ZelCopyCacheData(source.server(), target.server()), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(target.server(), kZelPropertyRunDecodeFailed), 1u);
}

TEST_F(Combinations, CachesDoNotBringWhatPhotosStartedWithAtAnotherTime) {
  for (const char* name : {"Jpeg", "Or2"}) {
    const Host asShot(PhotoNamed(name)), grey(PhotoNamed(name)), inColour(PhotoNamed(name));
    const auto saturation = [](const Host& host) { return Get<double>(host.server(), kZelPropertySaturation); };
    ASSERT_EQ(saturation(asShot), 100);
    // Source and target belong to times with different starts. With 0 as the start, grey must read
    // 0 and not the 100 of its source; then inColour must read 100 and not 0. The last start is
    // 100 again, as the next name needs it.
    for (const auto& [source, target, start] : {std::tuple{&asShot, &grey, 0.0}, {&grey, &inColour, 100.0}}) {
      ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertySaturation, 0, sizeof start, &start), kZelError_None);
      ASSERT_EQ(ZelCopyCacheData(source->server(), target->server()), kZelError_None);
      EXPECT_EQ(saturation(*target), start) << name;
    }
  }
}

// Workers stay for the life of a process, so this needs a new one.
TEST_F(Combinations, ADevelopWithOneThreadStartsNoOther) {
  // This style runs the test again in a new process for the part that exits.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto threads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
  const auto threadsStarted = [&] {
    const Bytes file = CompressJpeg(PhotoPixels(1280, 960), 1280, 960, {});
    const Photo& raw = PhotoNamed("Or3");
    // Counted after the files are made, so that threads started for making them do not count.
    const auto before = threads();
    Handle info;
    EXPECT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    EXPECT_EQ(ZelSetDevelopThreadCount(info, 1), kZelError_None);
    const bool developed = OpenedPhoto(file).Develop({1000, 750}, info) && Host(raw).Develop({}, info);
    // The result becomes the exit code, where only 0 passes: it is the number of new threads, or
    // 100 if a develop failed.
    return developed ? static_cast<int>(threads() - before) : 100;
  };
  // _Exit ends the process at once, without destructors or exit handlers.
  EXPECT_EXIT(std::_Exit(threadsStarted()), testing::ExitedWithCode(0), "");
}

TEST_F(Combinations, ASensorFarLargerThanItsDataIsDamage) {
  const std::vector<uint8_t> bytes = Or3Photo().bytes;
  std::string file(bytes.begin(), bytes.end());
  const size_t sensor = file.find(std::string_view("\x22\0\x40\0\x30\0", 6));  // the record's length, 64 by 48
  ASSERT_NE(sensor, file.npos);
  // The numbers are little-endian, and this is the high byte of the height: 48 becomes 0x7F30, or
  // 32560 rows, with data for 48. That has to be answered with an error before any picture comes
  // of it.
  file[sensor + 5] = 0x7F;
  ZelError error = kZelError_None;
  OpenedPhoto(file, "photo.or3").Develop({}, nullptr, &error);
  EXPECT_EQ(error, kZelError_NotAnImage);
}

}  // namespace
}  // namespace zel::test::laws
