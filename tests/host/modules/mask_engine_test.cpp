/*
 * Develops photos into arrays of pictures while a mask engine is installed, and checks the mask
 * that comes along. A test installs a module, writes the ini file that names its folder, and
 * develops; the module notes its calls, which TakeCalls hands out. With a working engine the array
 * holds a record, the mask and the picture, in this order. In most tests the expected mask is the
 * upper byte of the picture's channel 1, so both must have gone through the same geometry and
 * retouching.
 */
#include "plugin_api/mask_engine.h"

#include "camera/model_table.h"
#include "tests/host/modules/installation.h"
#include "tests/support/dual_photo.h"

using namespace zel::test;

namespace {

struct MaskEngine : WithModules {
  // The tests use three forms of path: absolute, relative to Extension, and with a backslash at
  // the end. What follows the last separator does not count: "Masks/setup" leads to Masks/RMX.so.
  static void Name(const std::string& path) {
    std::filesystem::create_directories(Folder() / "Extension");
    std::ofstream(Folder() / "Extension/Wexo2Module.ini") << "ModuleName=Masks\r\nInstallPath=" << path << "\r\n";
  }
  struct WholePhoto : HostPhoto {
    explicit WholePhoto(const PhotoFile& file = DualPhoto::File(), const char* name = "photo.or3")
        : HostPhoto(file, name) {
      EXPECT_EQ(Set(*this, kZelPropertyDevelopWholeImage, 1u), kZelError_None);
    }
    // Expects success but leaves the number of pictures to the caller, since that tells whether a
    // mask was made.
    std::vector<HostPicture> Pictures(const HostRequest& request = {}) const {
      const HostPictures made = DevelopArray(request, {Decode()});
      EXPECT_EQ(made.error, kZelError_None);
      return made.pictures;
    }
  };
};

}  // namespace

TEST_F(MaskEngine, ItsMaskIsTurnedAndCutLikeThePicture) {
  Install("mask_engine", "Masks/RMX.so");
  Name((Folder() / "Masks/setup").string());
  const WholePhoto photo;
  ASSERT_EQ(Set(photo, kZelPropertyOrientation, 90), kZelError_None);
  constexpr tagZelRect kTrimmed{70, 50, 120, 200};
  ASSERT_EQ(Set(photo, kZelPropertyTrimRect, kTrimmed), kZelError_None);
  const auto made = photo.Pictures({.rect = kTrimmed});
  // The engine is told 384x256, the size before turning and trimming, so the mask is turned and
  // cut after the engine has answered.
  EXPECT_EQ(TakeCalls(), (Calls{"version", "mask of photo.or3, 384x256, focus 128, ordinary"}));
  ASSERT_EQ(made.size(), 3u);

  const auto shot = Get<RMXShot>(made[0], kZelPropertyRunSpecialProcessingRecord);
  EXPECT_TRUE(std::u16string_view(shot.path).ends_with(u"/photo.or3"));
  EXPECT_EQ(shot.iso, 100u);
  const HostPicture &mask = made[1], &picture = made[2];
  EXPECT_TRUE(picture.SameAs(photo.Develop({.rect = kTrimmed})));
  ASSERT_EQ(mask.detail.width, 120u);
  ASSERT_EQ(mask.detail.height, 200u);
  for (uint32_t y = 0; y < 200; ++y)
    for (uint32_t x = 0; x < 120; ++x) ASSERT_EQ(mask.At(x, y), picture.At(x, y, 1) >> 8) << x << ", " << y;
}

TEST_F(MaskEngine, ItsMaskIsStampedLikeThePicture) {
  Install("mask_engine", "Masks/RMX.so");
  Name("../Masks/");
  const WholePhoto photo;
  // The value before the stamp is needed because a mask made from the unstamped picture would
  // still look plausible.
  const int before = photo.Pictures().at(1).At(100, 100);
  ASSERT_EQ(ZelStartCopyStampProcess(photo), kZelError_None);
  ASSERT_EQ(ZelSetCopyStampMask(photo, 0, 30), kZelError_None);
  ASSERT_EQ(ZelApplyCopyStamp(photo, photo.Develop(), {300, 225}, {100, 100}), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo), kZelError_None);
  const auto made = photo.Pictures();
  ASSERT_EQ(made.size(), 3u);
  // The spot must have become clearly brighter, and the next check ties it to the stamped picture.
  EXPECT_GT(made[1].At(100, 100), before + 50);
  EXPECT_NEAR(made[1].At(100, 100), made[2].At(100, 100, 1) >> 8, 1);
}

TEST_F(MaskEngine, SeesAnHdrPictureAsTheHostGetsIt) {
  Install("mask_engine", "Masks/RMX.so");
  Name("../Masks/");
  const WholePhoto photo(DualPhoto::File(0, zel::GetModelIdFromIndex(91)));
  // The positions read below lie inside the picture only if this model leaves the photo its full
  // width.
  ASSERT_EQ(Get<tagZelSize>(photo, kZelPropertyTrimmedSize).width, DualPhoto::kWidth);
  ASSERT_EQ(Set(photo, kZelPropertyHDRMode, 1u), kZelError_None);
  // Quality 1 gives three pictures with the mask at index 1; quality 2 gives four with the mask at
  // index 2. So the quality serves as the index of the mask.
  for (const auto& [quality, kind] : {std::pair{1u, "ordinary"}, {2u, "HDR"}}) {
    ASSERT_EQ(ZelSetHDRQuality(photo.info, quality), kZelError_None);
    const auto made = photo.Pictures();
    ASSERT_EQ(made.size(), 2 + quality);  // HDR output has its record in front
    EXPECT_TRUE(TakeCalls().back().ends_with(kind));
    const HostPicture &mask = made[quality], &picture = made.back();
    for (const uint32_t x : {100u, 300u}) EXPECT_NEAR(mask.At(x, 220), picture.At(x, 220, 1) >> 8, 1) << kind;
  }
}

TEST_F(MaskEngine, GetsTheMapsAndWhatIsMeantToBeSharp) {
  Install("mask_engine", "Extension/Masks/RMX.so");
  Name("Masks\\");
  Wish("show the shifts");
  const WholePhoto photo;
  ASSERT_EQ(Set(photo, kZelPropertyDualPhotodiodeSharpening, 3.0), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(photo, kZelPropertyDualPhotodiodeSharpening, 1), kZelError_None);
  for (int again = 0; again < 2; ++again) {  // the maps that the photo keeps stay as they are
    const auto made = photo.Pictures();
    ASSERT_EQ(made.size(), 3u);
    EXPECT_EQ(TakeCalls().back(), "mask of photo.or3, 384x256, focus 192, ordinary");
    // Here the mask shows the shift between the two views: 0 would read 128 and a shift of 6 would
    // read 255. Six levels of tolerance are allowed.
    EXPECT_NEAR(made[1].At(100, 100), 128 + DualPhoto::kLeftShift * 127 / 6, 6);
    EXPECT_NEAR(made[1].At(300, 100), 128 + DualPhoto::kRightShift * 127 / 6, 6);
  }
}

TEST_F(MaskEngine, WithoutOneThatWorksThePictureComesAlone) {
  const auto expectAlone = [](const WholePhoto& photo, const char* why, const HostRequest& request = {}) {
    const auto made = photo.Pictures(request);
    ASSERT_EQ(made.size(), 1u) << why;
    EXPECT_TRUE(made[0].SameAs(photo.Develop(request))) << why;
  };
  Install("incomplete", "Masks/RMX.so");
  expectAlone(WholePhoto(), "not named");
  Name((Folder() / "Masks/").string());
  expectAlone(WholePhoto(), "incomplete");

  Install("mask_engine", "Masks/RMX.so");
  const WholePhoto photo;
  Wish("be old");
  expectAlone(photo, "too old");
  expectAlone(photo, "still too old");
  // Two developments into an array leave two version calls and no mask call: an engine that is too
  // old is asked again each time, but for nothing more.
  EXPECT_EQ(TakeCalls(), Calls(2, "version"));
  Wish("fail");
  expectAlone(photo, "fails");
  Wish("");
  expectAlone(photo, "half size", {.size = {192, 128}});
  expectAlone(WholePhoto(ChartFile(), "photo.or2"), "no second picture");
  // The same photo gets its mask again, so none of the earlier refusals is remembered.
  EXPECT_EQ(photo.Pictures().size(), 3u);
}
