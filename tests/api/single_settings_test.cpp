// One setting at a time: what a photo tells about it is what its picture shows, also after it was set back.
#include <map>

#include "tests/api/laws/host.h"
#include "tests/support/photo_files.h"

namespace zel::test::laws {
namespace {

// Writes single settings through the property functions, takes them back, and checks both the
// value that the photo answers and the picture that it develops. A test opens a photo, often keeps
// a developed picture as its reference, and compares a later one with it after a revert, a commit
// with reopening, or a copy through a recipe. Keeping settings apart per look is a switch of the
// library and not of one photo, so the fixture turns it off after each test, while the library is
// still started.
struct SingleSettings : Started {
  void TearDown() override {
    // Three tests turn the switch on and leave it to this line to turn it off. That works also
    // when an ASSERT has ended a test early, because gtest still runs TearDown then.
    EXPECT_EQ(ZelSetSettingsPerLookset(0), kZelError_None);
    Started::TearDown();
  }
};

// The shadow is -2 in the look as shot and 4 in Landscape. The revert may reach only the second
// one: Landscape answers 0 and looks as it did before its edit, and the look as shot still has its
// -2.
TEST_F(SingleSettings, GoBackInTheLookInUseWhenLooksAreKeptApart) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  Host host(PhotoNamed("Or2"));
  const ZelHandle photo = host.server();
  host.Size();
  ASSERT_EQ(Set(photo, kZelPropertyShadow, -2.0), kZelError_None);
  ASSERT_EQ(Set(photo, kZelPropertyLooksetID, kZelLookset_Landscape), kZelError_None);
  const Picture landscape = host.Develop();
  ASSERT_EQ(Set(photo, kZelPropertyShadow, 4.0), kZelError_None);

  ASSERT_EQ(ZelRevertRecipeItemToCaptured(photo, kZelPropertyShadow), kZelError_None);
  EXPECT_EQ(Get<double>(photo, kZelPropertyShadow), 0.0);
  EXPECT_TRUE(AreSame(host.Develop(), landscape));
  ASSERT_EQ(Set(photo, kZelPropertyLooksetID, kZelLookset_AsShot), kZelError_None);
  EXPECT_EQ(Get<double>(photo, kZelPropertyShadow), -2.0);
}

TEST_F(SingleSettings, OfLooksThatAreKeptApartTravelWithUnsavedEdits) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  Host source(PhotoNamed("Or2")), target(PhotoNamed("Or2"));
  // The contrast goes to the look that is in use when it is set. Landscape comes last, so the 3 of
  // Portrait lies in a look that is not in use when the recipe is taken, and that is the value the
  // test asks for at the end.
  for (const auto& [look, contrast] : {std::pair{kZelLookset_Portrait, 3.0}, {kZelLookset_Landscape, -2.0}}) {
    ASSERT_EQ(Set(source.server(), kZelPropertyLooksetID, look), kZelError_None);
    ASSERT_EQ(Set(source.server(), kZelPropertyLooksetContrast, contrast), kZelError_None);
  }
  Handle edits;
  ASSERT_EQ(ZelCreateRecipe(&edits), kZelError_None);
  // Nothing has been committed, so the recipe can have the two contrasts only from the edits in
  // memory.
  ASSERT_EQ(ZelGetMemoryRecipeWithSetup(source.server(), edits), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(edits, target.server()), kZelError_None);
  ASSERT_EQ(Set(target.server(), kZelPropertyLooksetID, kZelLookset_Portrait), kZelError_None);
  EXPECT_EQ(Get<double>(target.server(), kZelPropertyLooksetContrast), 3);
}

TEST_F(SingleSettings, LeaveOtherLooksAloneInEitherMode) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  for (const uint32_t hdr : {0u, 1u}) {
    SCOPED_TRACE(hdr);
    Host host(PhotoNamed("Or3OfNewestCamera"));
    const auto choose = [&](uint32_t look) { return Set(host.server(), kZelPropertyLooksetID, look); };
    ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, hdr), kZelError_None);
    // Standard has to stay last: the revert acts on the look in use after the loop, and isBack
    // below counts on its being this one. No contrast is 0, so a kept value can be told from one
    // that went back.
    const std::pair<uint32_t, double> contrasts[] = {
        {kZelLookset_AsShot, 4}, {kZelLookset_Portrait, 1}, {kZelLookset_Landscape, 2}, {kZelLookset_Standard, 3}};
    std::map<uint32_t, Picture> pictures;
    for (const auto& [look, contrast] : contrasts) {
      ASSERT_EQ(choose(look), kZelError_None);
      ASSERT_EQ(Set(host.server(), kZelPropertyLooksetContrast, contrast), kZelError_None);
      pictures[look] = host.Develop();
    }
    ASSERT_EQ(ZelRevertRecipeItemToCaptured(host.server(), kZelPropertyLooksetContrast), kZelError_None);
    if (hdr) {  // the choice of the look goes back too
      // AsShot has kept its contrast of 4, so its picture comes back without a call of choose.
      EXPECT_TRUE(AreSame(host.Develop(), pictures[kZelLookset_AsShot]));
    }
    for (const auto& [look, contrast] : contrasts) {
      const bool isBack = look == kZelLookset_Standard;
      ASSERT_EQ(choose(look), kZelError_None);
      EXPECT_EQ(Get<double>(host.server(), kZelPropertyLooksetContrast), isBack ? 0 : contrast) << look;
      // Both directions count. Three looks must show their old picture, and Standard must not, or
      // the revert would have changed only the number that is told.
      EXPECT_EQ(static_cast<bool>(AreSame(host.Develop(), pictures[look])), !isBack) << look;
    }
  }
}

// Linear tone makes the shadow unavailable. The revert names a colour of the look and not the tone
// itself, yet the tone has to go back with it.
TEST_F(SingleSettings, AreOfferedAgainWhenTheLinearToneGoesBackWithItsLook) {
  Host host(PhotoNamed("Or2"));
  const ZelHandle photo = host.server();
  const Picture asShot = host.Develop();
  double shadow = 0;
  ASSERT_EQ(Set(photo, kZelPropertyLinearTone, 1u), kZelError_None);
  // Called directly, because Get would report the error that is expected here as a failure.
  ASSERT_EQ(ZelGetPropertyData(photo, kZelPropertyShadow, 0, sizeof shadow, &shadow), kZelError_NotSupported);

  ASSERT_EQ(ZelRevertRecipeItemToCaptured(photo, kZelPropertyLooksetColor1), kZelError_None);
  EXPECT_TRUE(AreSame(host.Develop(), asShot));
  EXPECT_EQ(ZelGetPropertyData(photo, kZelPropertyShadow, 0, sizeof shadow, &shadow), kZelError_None);
}

TEST_F(SingleSettings, LocalAdjustmentsThatWentBackHaveNoStrokes) {
  using State = std::array<uint32_t, 12>;
  Host host(PhotoNamed("RetouchedJpeg"));
  // With 0 here, the check of the state after reopening would pass without any revert.
  ASSERT_EQ(Get<State>(host.server(), kZelPropertyPartAdjustmentState)[0], 1u);
  for (const ZelPropertyID id : {kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive})
    ASSERT_EQ(ZelRevertRecipeItemToCaptured(host.server(), id), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
  host.Reopen();
  EXPECT_EQ(Get<State>(host.server(), kZelPropertyPartAdjustmentState)[0], 0u);
  EXPECT_TRUE(AreSame(host.Develop(), Host(PhotoNamed("Jpeg")).Develop()));
}

TEST_F(SingleSettings, ASavedFilterAgainstBlocksGoesBack) {
  // The low quality gives the filter blocks to work on. The ASSERT_FALSE below makes sure that it
  // does change this picture.
  const Bytes file = CompressJpeg(PhotoPixels(160, 120), 160, 120, {.quality = 30});
  const Photo coarse{"", "photo.jpg", kPictureFile, {160, 120}, {file.begin(), file.end()}};
  for (const bool alone : {true, false}) {
    Host host(coarse);
    const Picture plain = host.Develop();
    ASSERT_EQ(Set(host.server(), kZelPropertyDecodeOption, 1u), kZelError_None);
    // From here on 1 is the saved value, so going back to the last save would keep it. Only a
    // revert to the capture takes it away, by its own id or with the whole recipe.
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    host.Reopen();
    ASSERT_FALSE(AreSame(host.Develop(), plain));
    ASSERT_EQ(alone ? ZelRevertRecipeItemToCaptured(host.server(), kZelPropertyDecodeOption)
                    : ZelRevertRecipeToCaptured(host.server()),
              kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), plain)) << alone;
  }
}

// Choosing mode 1 gives no error but is not taken either: the photo goes on answering 0, and its
// sharpness of 8 still shows.
TEST_F(SingleSettings, APictureFileKeepsItsOnlyModeOfSharpening) {
  Host host(PhotoNamed("Jpeg"));
  ASSERT_EQ(Set(host.server(), kZelPropertySharpnessMode, 0u), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyOutputSharpness, 8.0), kZelError_None);
  const Picture sharpened = host.Develop();
  ASSERT_EQ(Set(host.server(), kZelPropertySharpnessMode, 1u), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertySharpnessMode), 0u);
  EXPECT_TRUE(AreSame(host.Develop(), sharpened));
}

TEST_F(SingleSettings, ARefusedValueIsNotStored) {
  for (const char* name : {"Jpeg", "Or3"}) {
    Host host(PhotoNamed(name));
    host.Size();
    for (const Setting& setting : Settings()) {
      std::vector<uint8_t> value = setting.values.front().bytes;
      const auto size = static_cast<uint32_t>(value.size());
      // For a value of 8 bytes the wrong sizes are 7 and 12. The buffer grows to 12 first, so that
      // the larger size does not promise more bytes than there are.
      value.resize(size + 4);
      for (const uint32_t wrongSize : {size - 1, size + 4}) {
        // Starts at a number other than 0: if the question below left it untouched, a refused
        // value would count as stored and the test would fail.
        uint32_t modified = 9;
        const ZelError error = ZelSetPropertyData(host.server(), setting.id, 0, wrongSize, value.data());
        EXPECT_EQ(ZelIsRecipeModified(host.server(), &modified), kZelError_None);
        EXPECT_TRUE(error == kZelError_None || !modified)
            << name << ' ' << setting.name << " of " << wrongSize << " bytes";
        // A wrong size may also be accepted. Taking it back keeps that edit from being counted
        // against the next setting.
        ASSERT_EQ(ZelRevertRecipeToLastSaved(host.server()), kZelError_None);
      }
    }
  }
}

TEST_F(SingleSettings, OfCurvesAndHuesAreTakenInTheirOwnSizeOnly) {
  constexpr ZelPropertyID kAsShot = kZelPropertyIDAtCaptureFlag;
  const Host host(PhotoNamed("Jpeg"));
  // As long as the largest size in the list, so no call tells more bytes than exist.
  const std::array<uint8_t, 624> bytes{};
  for (const auto& [id, size] : {std::pair<ZelPropertyID, uint32_t>{kZelPropertyToneCurveSet, 624},
                                 {kZelPropertyColorAdjustRed, 32},
                                 {kZelPropertyColorAdjustRed | kAsShot, 10}})
    EXPECT_EQ(ZelSetPropertyData(host.server(), id, 0, size, bytes.data()), kZelError_SizeMismatch) << std::hex << id;
}

TEST_F(SingleSettings, AreEditsAlsoWhenTheyAreWrittenAsShot) {
  for (const ZelPropertyID id : {kZelPropertySaturation, kZelPropertyToneCurveBrightness, kZelPropertyLooksetContrast})
    for (const bool isRead : {true, false}) {
      Host plain(PhotoNamed("Or2")), asShot(PhotoNamed("Or2"));
      if (isRead) asShot.Size();
      ASSERT_EQ(Set(plain.server(), id, 3.0), kZelError_None);
      ASSERT_EQ(Set(asShot.server(), id | kZelPropertyIDAtCaptureFlag, 3.0), kZelError_None);
      EXPECT_TRUE(AreSame(asShot.Develop(), plain.Develop())) << std::hex << id;
    }
}

// Hosts round what a slider tells: just below 0 that gives -0.0.
TEST_F(SingleSettings, ANegativeZeroIsNoEdit) {
  for (const char* name : {"Jpeg", "Or3"}) {
    Host host(PhotoNamed(name));
    host.Size();
    int count = 0;
    for (const Setting& setting : Settings()) {
      uint32_t type = 0, size = 0, asShot = 0;
      // A setting with one slider fills 8 of these 24 bytes and the others stay 0, so one
      // comparison with three zeros serves both kinds.
      std::array<double, 3> values{};  // a colour has three sliders
      if (ZelGetPropertySize(host.server(), setting.id, 0, &type, &size) != kZelError_None || size > sizeof values ||
          (type != kZelValueType_Double && type != kZelValueType_Doubles) ||
          ZelGetPropertyData(host.server(), setting.id, 0, size, &values) != kZelError_None ||
          values != std::array<double, 3>{})
        continue;
      // -0.0 compares equal to 0.0 but has another sign bit, so a comparison of bytes would take
      // it for an edit.
      values.fill(-0.0);
      ASSERT_EQ(ZelSetPropertyData(host.server(), setting.id, 0, size, &values), kZelError_None)
          << name << ' ' << setting.name;
      EXPECT_EQ(ZelIsPropertyDefaultValue(host.server(), setting.id, &asShot), kZelError_None);
      EXPECT_EQ(asShot, 1u) << name << ' ' << setting.name;
      ++count;
    }
    // The loop passes over settings that are no doubles, are too large or do not start at 0. This
    // makes sure that enough of them were really tried.
    EXPECT_GE(count, 5) << name;
  }
}

TEST_F(SingleSettings, ANumberThatIsNoLookCountsAsTheLookOfTheShot) {
  Host host(PhotoNamed("Or3OfNewestCamera"));
  for (const uint32_t hdr : {0u, 1u}) {
    ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, hdr), kZelError_None);
    // The round before has left 7 in the look, so the reference needs AsShot chosen anew.
    ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, kZelLookset_AsShot), kZelError_None);
    const Picture asShot = host.Develop();
    ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, 7u), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), asShot)) << "HDR mode " << hdr;
  }
}

TEST_F(SingleSettings, TheColourSpaceOfTheFileCanBeChosenBeforeThatIsRead) {
  const OpenedPhoto jpeg(PhotoNamed("Jpeg").bytes);
  // The first call on the photo, so nothing has asked for the contents of the file yet.
  ASSERT_EQ(Set(jpeg.server, kZelPropertyColorSpace, 0u), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(jpeg.server, kZelPropertyColorSpace), kZelColorSpace_sRGB);

  const std::vector<uint8_t> boxes = HeifBoxes().bytes;  // such a file has no other
  const OpenedPhoto heif(std::string(boxes.begin(), boxes.end()), "photo.hif");
  ASSERT_EQ(Set(heif.server, kZelPropertyColorSpace, kZelColorSpace_AdobeRGB), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(heif.server, kZelPropertyColorSpace), kZelColorSpace_sRGB);
}

}  // namespace
}  // namespace zel::test::laws
