// The blur of a lens is taken out again, from the data of a host. The truth is the develop of a shot without blur.
#include <numbers>

#include "os/file.h"
#include "platform/lensresources/lens_resources.h"
#include "tests/api/lens_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

using LensRestoration = Started;

// In pixels: 1 in the centre, 2.2 at 21.635 mm.
double SigmaAt(double radius) { return 1 + 1.2 * radius * LensShot::kMillimetres / 21.635; }

// Gives the blur at ten radii, evenly spaced from the centre to 21.635 mm, for a focal length of
// 50 at 5.6. SigmaAt works in pixels and the data in micrometres, so 1 pixel in the centre becomes
// 65 and 2.2 pixels at the edge become 143. The line for 24 holds zeros: if it were picked by
// mistake, no contrast would come back.
std::string BlurData() {
  std::string text = "ZELBLUR 1\n24 5.6 0 0 0 0 0 0 0 0 0 0\n50 5.6";
  for (int k = 0; k < 10; ++k)
    text += " " + std::to_string(SigmaAt(k * 21.635 / 9 / LensShot::kMillimetres) * LensShot::kPitch / 1000);
  return text + "\n";
}
ZelError GiveData(const std::string& data) {
  return ZelSetCVXLensData(data.data(), static_cast<uint32_t>(data.size()));
}

// Stripes that the blur leaves little more than half their contrast: upright ones of 6 pixels in the centre, of 12 in
// the upper left corner, and lying ones of 12 in the lower right. The rest is flat.
struct Patch {
  // The middle of the patch in pixels of the picture, and the length of one stripe pair. Lying
  // stripes change along y, upright ones along x.
  int32_t x, y, period;
  bool lying;
};
constexpr Patch kPatches[] = {{256, 192, 6, false}, {36, 36, 12, false}, {476, 348, 12, true}};

LensShot StripedShot(bool blurred, uint32_t camera = 0) {
  const auto scene = [blurred](double x, double y) {
    for (const Patch& patch : kPatches) {
      // The scene counts from the centre of the picture, the patches from its upper left corner. A
      // patch reaches 44 pixels to each side, enough for the blur and the filter not to see its
      // edge in the middle.
      if (std::abs(x + 256 - patch.x) > 44 || std::abs(y + 192 - patch.y) > 44) continue;
      const double w = 2 * std::numbers::pi / patch.period, sigma = blurred ? SigmaAt(std::hypot(x, y)) : 0;
      // A Gaussian blur leaves a sine its shape and scales it by exp(-sigma² w² / 2), so the
      // blurred scene is computed without any filter. In the centre, with sigma 1 and period 6,
      // that is about 0.58; in the upper left, with sigma 1.97 and period 12, about 0.59.
      return 0.2 + 0.06 * std::exp(-sigma * sigma * w * w / 2) * std::sin(w * (patch.lying ? y : x));
    }
    return 0.2;
  };
  return {.scene = scene, .optics = {}, .camera = camera};
}

// Correlates the middle 24 x 24 pixels with a sine and a cosine of the stripes' period. The window
// holds four periods of 6 or two of 12, so the even light cancels out, and taking both waves makes
// the result independent of the phase. The sum is not normalised: compare it with that of another
// picture only.
double ContrastOf(const Light& light, const Patch& patch, int32_t colour) {
  double sine = 0, cosine = 0;
  for (int32_t y = patch.y - 12; y < patch.y + 12; ++y)
    for (int32_t x = patch.x - 12; x < patch.x + 12; ++x) {
      const double phase = 2 * std::numbers::pi * (patch.lying ? y : x) / patch.period;
      sine += light.At(x, y, colour) * std::sin(phase), cosine += light.At(x, y, colour) * std::cos(phase);
    }
  return std::hypot(sine, cosine);
}

// Checks the contrast in each patch and colour as a share of that of the sharp picture; both
// limits are exclusive.
void ExpectContrast(const Light& light, const Light& sharp, double least, double most) {
  for (const Patch& patch : kPatches)
    for (int32_t colour = 0; colour < 3; ++colour) {
      const double part = ContrastOf(light, patch, colour) / ContrastOf(sharp, patch, colour);
      EXPECT_TRUE(part > least && part < most) << part << " at " << patch.x << ", colour " << colour;
    }
  // Two flat places, one of them the outermost pixel of a corner: the restoration must not change
  // even light, nor at the border, where its filter has no neighbours on one side.
  EXPECT_NEAR(light.At(400, 80), sharp.At(400, 80), 0.0005);
  EXPECT_NEAR(light.At(511, 0), sharp.At(511, 0), 0.0005);
}

TEST_F(LensRestoration, DetailComesBackInTheCentreAndInTheCorners) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  for (const uint32_t camera : {0u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    const Light sharp = LensPhoto(StripedShot(false, camera)).See();
    const LensPhoto photo(StripedShot(true, camera));
    const Light blurred = photo.See();
    // The scene keeps about 0.58 of the contrast, as computed in StripedShot.
    ExpectContrast(blurred, sharp, 0.45, 0.65);
    photo.Switch(kZelPropertyRestorationAmount, true);
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationActive), 1u);
    ExpectContrast(photo.See(), sharp, 0.85, 1.15);
    photo.Switch(kZelPropertyRestorationAmount, true, 50);
    // Half the amount makes up about half of the loss: from 0.58 to roughly 0.79.
    ExpectContrast(photo.See(), sharp, 0.65, 0.85);
    photo.Switch(kZelPropertyRestorationAmount, false);
    EXPECT_EQ(photo.See(), blurred) << "the decoded source is not changed";
  }
}

// What a host brings counts for every lens, also for those that have no number: of compact cameras, of other makers.
TEST_F(LensRestoration, IsPastedWhereItCanBeSet) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  for (const auto& [camera, lens] : {std::pair{0u, 60000u}, {92u, 1u}}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera << ", lens " << lens);
    LensShot shot = StripedShot(true, camera);
    shot.record.lensId = lens;
    const LensPhoto from(shot), to(shot);
    from.Switch(kZelPropertyRestorationAmount, true);
    // Starts with another amount than the source, so the pictures can match only if the paste
    // brings the 100 along.
    to.Switch(kZelPropertyRestorationAmount, true, 50);
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(from.server, recipe), kZelError_None);
    ASSERT_EQ(ZelPasteRecipe(recipe, to.server), kZelError_None);
    // Covers the upper left stripes, where the blur is about twice that of the centre and a
    // missing restoration would show.
    const LensPhoto::Request corner{1, {0, 0, 80, 80}};
    EXPECT_EQ(to.See(corner), from.See(corner));
  }
}

TEST_F(LensRestoration, IsKeptWhereOtherSettingsArePastedWithoutItsData) {
  LensShot shot = StripedShot(true);
  shot.record.lensId = 60000;
  LensPhoto photo(shot);
  // Restarts the SDK and opens the same file again, so that what was not committed to the file is
  // gone. The photo is closed first, since its handle must not outlive the SDK.
  const auto startAnew = [&] {
    photo.Close();
    ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
    ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
    photo.Open("photo.or2");
  };
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  photo.Switch(kZelPropertyRestorationAmount, true, 60);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);

  startAnew();
  {
    // The inner block lets go of the recipe before the SDK is terminated again.
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    // The recipe holds nothing but the saturation, so the paste has no say about the restoration.
    // The blur data are not given again before this commit, which must still keep the stored 60.
    ASSERT_EQ(Set(recipe, kZelPropertySaturation, 120.0), kZelError_None);
    ASSERT_EQ(ZelPasteRecipe(recipe, photo.server), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  }

  startAnew();
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  uint32_t on = 0;
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyRestorationAmount), 60);
  EXPECT_EQ(ZelGetPropertyState(photo.server, kZelPropertyRestorationAmount, &on), kZelError_None);
  EXPECT_EQ(on, 1u);
}

TEST_F(LensRestoration, TheAnalysisCanBeSetUpAhead) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  const LensPhoto photo(StripedShot(true)), unprepared(StripedShot(true));
  const auto isDue = [&] {
    // 9 is no valid answer, so a call that leaves the value alone is noticed.
    uint32_t due = 9;
    EXPECT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kZelError_None);
    return due;
  };
  // The analysis is due as soon as the restoration is on, even with an amount of 0.
  photo.Switch(kZelPropertyRestorationAmount, true, 0);
  EXPECT_EQ(isDue(), 1u);
  ASSERT_EQ(ZelSetupProcessParameter(photo.server, 0, nullptr, nullptr, nullptr), kZelError_None);
  EXPECT_EQ(isDue(), 0u);
  // Setting up must leave the amount of the photo as it was.
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyRestorationAmount), 0);
  for (const LensPhoto* each : {&photo, &unprepared}) each->Switch(kZelPropertyRestorationAmount, true);
  // What was analysed at amount 0 has to serve for 100 as well, to the last sample.
  EXPECT_EQ(photo.See(), unprepared.See());
}

TEST_F(LensRestoration, IsDueOnlyWhereAPhotoGetsIt) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  LensShot shot = StripedShot(true);
  shot.or3 = true;
  shot.record.recordingFormat = 7;  // with RAW sizes
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyRestorationAmount, true);
  // The rows build on each other, as they change the same photo: the second takes back the first,
  // so that the third starts from a state in which the analysis is due.
  constexpr struct {
    ZelPropertyID id;
    uint32_t value, due;
  } kRows[] = {{kZelPropertyRawSizeCode, 3, 0},
               {kZelPropertyRawSizeCode, 1, 1},
               {kZelPropertyImageLimitedMode, 1, 0},
               {kZelPropertyImageLimitedMode, 0, 1}};
  for (const auto& [id, value, expected] : kRows) {
    ASSERT_EQ(Set(photo.server, id, value), kZelError_None);
    uint32_t due = 9;
    EXPECT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kZelError_None);
    EXPECT_EQ(due, expected) << std::hex << id << ", " << value;
  }
}

TEST_F(LensRestoration, ARequestWithItLeavesThePhotoWithoutSettings) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  const LensPhoto photo(StripedShot(true)), restored(StripedShot(true));
  restored.Switch(kZelPropertyRestorationAmount, true);
  Handle settings, info, picture, left;
  ASSERT_EQ(ZelCreateRecipe(&settings), kZelError_None);
  // Takes the settings of the second photo and hands them to a single request for the first, which
  // has none of its own.
  ASSERT_EQ(ZelGetMemoryRecipe(restored.server, settings), kZelError_None);
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(settings, info), kZelError_None);
  ASSERT_EQ(ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                              {}, {}, info, &picture),
            kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&left), kZelError_None);
  ASSERT_EQ(ZelGetMemoryRecipe(photo.server, left), kZelError_None);
  uint32_t count = 9;
  ASSERT_EQ(ZelGetRecipePropertyCount(left, &count), kZelError_None);
  // The settings of the request count for that develop alone; none may stay behind in the photo.
  EXPECT_EQ(count, 0u);
}

TEST_F(LensRestoration, APartOfATurnedAndCorrectedPictureIsThatPartOfTheWhole) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  LensShot shot = StripedShot(true);
  // Only the record has the bulge, not the light, so the correction bends the picture. That does
  // no harm, as the part is compared with the whole and not with a sharp shot.
  shot.record.optics.bulge = -0.06;
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyRestorationAmount, true);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, 90u), kZelError_None);
  // The turned picture is 384 x 512, and the middle of the lower right stripes moves from (476,
  // 348) to (35, 476), inside this part. To match the whole, the filter needs pixels from beyond
  // the edges of the part.
  constexpr tagZelRect kCorner{10, 440, 70, 70};  // shows the lying stripes
  const Light whole = photo.See(), part = photo.See({1, kCorner});
  double worst = 0;
  for (int32_t y = 0; y < part.height; ++y)
    for (int32_t x = 0; x < part.width; ++x)
      worst = std::max(worst, std::abs(part.At(x, y) - whole.At(kCorner.x + x, kCorner.y + y)));
  EXPECT_LT(worst, 0.001);
}

TEST_F(LensRestoration, DataComeFromTheFolderAndWhatIsSavedDoesWithoutThem) {
  const Light sharp = LensPhoto(StripedShot(false)).See();
  LensPhoto photo(StripedShot(true));
  const TemporaryFolder data;
  ASSERT_EQ(ZelSetClarivexDataPath(data.wide().c_str()), kZelError_None);
  EXPECT_EQ(GiveData(""), kZelError_OutOfMemory);  // leaves nothing that could hide the folder
  photo.Switch(kZelPropertyRestorationAmount, true);
  // An empty file counts as missing data; the develop then succeeds and leaves the blur in.
  data.Write("1074.bin", "");
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationDataMissing), 1u);
  ExpectContrast(photo.See(), sharp, 0.45, 0.65);

  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationFileID), 1074u);
  // The ID from the line above names the file. It is filled while the photo is open, and the next
  // develop has to find it without reopening.
  data.Write("1074.bin", BlurData());
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationAvailable), 1u);
  const Light restored = photo.See();
  ExpectContrast(restored, sharp, 0.85, 1.15);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);

  std::filesystem::remove(data.path() / "1074.bin");
  // The first round opens the file that was saved with the data at hand, the second one that was
  // saved without them. So a save has to pass on what it found in the file.
  for (int saves = 0; saves < 2; ++saves) {
    photo.Open("photo.or2");
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationDataMissing), 0u);
    EXPECT_EQ(photo.See(), restored);
    EXPECT_EQ(photo.See(), restored) << "also after the caches were released";
    // Changes a setting that has nothing to do with the restoration before the file is saved once
    // more.
    ASSERT_EQ(Set(photo.server, kZelPropertyRating, saves + 1), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  }
}

TEST_F(LensRestoration, DataComeFromAStoreAndGoWithTheCaches) {
  struct Store : LensResources {
    const std::string data = BlurData();
    bool GetSize(Kind kind, const Lens&, uint32_t* size) override {
      *size = static_cast<uint32_t>(data.size());
      return kind == kLensData;
    }
    bool Get(Kind kind, const Lens& lens, uint32_t size, void* to) override {
      // Knows a single lens, number 1 at 50 mm; for others the store has nothing.
      if (lens.id != 1 || lens.focalMin != 50) return false;
      // copy returns how many bytes it wrote, so asking for more than there are counts as a
      // failure.
      if (kind == kLensData) return data.copy(static_cast<char*>(to), size) == size;
      // The other kinds are 32-bit numbers, so the target has to have room for four bytes.
      StoreAs(static_cast<uint8_t*>(to), uint32_t{1});
      return kind == kLensFileId || kind == kRestoration;
    }
    bool Reload() override { return true; }
  };
  const LensPhoto photo(StripedShot(true)), other(StripedShot(true));
  for (const LensPhoto* each : {&photo, &other}) each->Switch(kZelPropertyRestorationAmount, true);
  InstallLensResources(std::make_unique<Store>());
  const Light restored = photo.See();
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  // From here on the data can no longer be fetched. The photo that was not developed in time stays
  // blurred until it gets the caches of the first.
  InstallLensResources(nullptr);
  ExpectContrast(restored, LensPhoto(StripedShot(false)).See(), 0.85, 1.15);

  EXPECT_NE(other.See(), restored);
  ASSERT_EQ(ZelCopyCacheData(photo.server, other.server), kZelError_None);
  EXPECT_EQ(other.See(), restored);
}

TEST_F(LensRestoration, HasItsCentreWhereTheCameraTells) {
  // The ten radii are 2.4 mm or 37 pixels apart, so the first two zeros leave about 37 pixels
  // around the centre untouched. From the third radius on the blur is 90 micrometres, about 1.4
  // pixels.
  ASSERT_EQ(GiveData("ZELBLUR 1\n50 5.6 0 0 90 90 90 90 90 90 90 90"), kZelError_None);  // sharp near the centre
  const auto& [middle, upperLeft, lowerRight] = kPatches;
  LensShot shot = StripedShot(true, 102);
  // Moves the centre by (220, 156) pixels, from the middle of the picture onto the lower right
  // stripes. These must then keep their contrast, while the stripes in the real middle gain.
  shot.record.centres = {{{}, {}, {}, {lowerRight.x - middle.x, lowerRight.y - middle.y}}};
  const LensPhoto photo(shot);
  const Light blurred = photo.See();
  photo.Switch(kZelPropertyRestorationAmount, true);
  const Light restored = photo.See();
  const auto gain = [&](const Patch& patch) { return ContrastOf(restored, patch, 1) / ContrastOf(blurred, patch, 1); };
  EXPECT_NEAR(gain(lowerRight), 1, 0.01);
  EXPECT_GT(gain(middle), 1.2);
  EXPECT_GT(gain(upperLeft), 1.2);
}

TEST_F(LensRestoration, AHostCanTakeItAsAStageOfItsOwn) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  const LensPhoto photo(StripedShot(true));
  photo.Switch(kZelPropertyRestorationAmount, true);
  const tagZelRect whole{0, 0, LensShot::kWidth, LensShot::kHeight};
  // Splits the develop into its three stages: decode, restore, and the rest. The setting stays on,
  // so the last stage has to notice that the picture it gets is restored already.
  const auto decoded = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_Decode);
  Handle restored, developed;
  ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(decoded.get()), kZelProcessSequenceType_CVX,
                                       kZelProcessLV_All, whole, photo.Size(), nullptr, &restored),
            kZelError_None);
  ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, restored, kZelProcessSequenceType_Normal, kZelProcessLV_All, whole,
                                       photo.Size(), nullptr, &developed),
            kZelError_None);
  EXPECT_EQ(Light(*As<CZelImage>(ObjectOf(developed))), photo.See()) << "restored once, not twice";
}

TEST_F(LensRestoration, TakesOverTheCorrectionOfFringes) {
  // Without any blur in the data, the fringes are all that the restoration can correct.
  ASSERT_EQ(GiveData("ZELBLUR 1\n50 5.6 0 0 0 0 0 0 0 0 0 0"), kZelError_None);
  LensShot shot = StripedShot(false);
  // The fault goes into the light and the record alike; the record was filled with the earlier
  // optics and would not follow by itself.
  shot.optics = shot.record.optics = {.redShift = 0.13};
  const LensPhoto photo(shot);
  const Light fringed = photo.See();
  photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
  const Light corrected = photo.See();
  EXPECT_NE(corrected, fringed);
  photo.Switch(kZelPropertyChromaticAberrationCorrection, false);
  photo.Switch(kZelPropertyRestorationAmount, true);
  // Each correction is on by itself here, and both must give the very same picture.
  EXPECT_EQ(photo.See(), corrected);
}

TEST_F(LensRestoration, TellsItsGainsAndRefusesOtherData) {
  ASSERT_EQ(GiveData(BlurData()), kZelError_None);
  const LensPhoto photo(StripedShot(true));
  std::array<int32_t, 33> gains{};
  const auto read = [&] {
    return ZelGetPropertyData(photo.server, kZelPropertyRunRestorationGainTable, 0, sizeof gains, &gains);
  };
  photo.Switch(kZelPropertyRestorationAmount, true);
  // The table comes from a develop: it is missing before the first one, and again as soon as the
  // amount changes.
  EXPECT_EQ(read(), kZelError_DataMissing);
  ASSERT_EQ(photo.Answer(), kZelError_None);
  ASSERT_EQ(read(), kZelError_None);
  EXPECT_NEAR(gains.front(), 3600, 20);
  EXPECT_NEAR(gains.back(), 4096, 2);
  photo.Switch(kZelPropertyRestorationAmount, true, 50);
  EXPECT_EQ(read(), kZelError_DataMissing);

  // Unreadable data are accepted when given and refused by the develop. The settings can be
  // committed nevertheless.
  ASSERT_EQ(GiveData(std::string(500, '\x7F')), kZelError_None);
  EXPECT_EQ(photo.Answer(), kZelError_ReadPastEnd);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
}

TEST_F(LensRestoration, PackagesCarryTheDataOrSwitchItOff) {
  for (const bool withData : {true, false}) {
    LensShot shot = StripedShot(true);
    shot.or3 = true;
    shot.record.recordingFormat = 7;
    LensPhoto photo(shot);
    const TemporaryFolder data;
    ASSERT_EQ(ZelSetClarivexDataPath(data.wide().c_str()), kZelError_None);
    photo.Switch(kZelPropertyRestorationAmount, true);
    // Committed while the folder is still empty, so the photo itself carries no blur data that
    // could get into the package.
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Close();
    if (withData) data.Write("1074.bin", BlurData());
    // ZelSetupQIPFile turns a file into a package in place, so it works on a copy and photo.or3
    // stays for the check below.
    photo.folder.Write("photo.qip", photo.folder.Read("photo.or3"));
    if (withData) {  // which the host is renewing just now
      os::File held;
      ASSERT_EQ(held.Open(data.wide("1074.bin"), os::FileAccess::Write, os::FileCreation::OpenExisting),
                os::kSystemError_None);
      // A data file that exists but cannot be read is an error for the package and for the
      // develop. Taking it for missing would switch the restoration off without a word.
      EXPECT_EQ(ZelSetupQIPFile(photo.folder.wide("photo.qip").c_str()), kZelError_FileNotRead);
      photo.Open("photo.or3");
      EXPECT_EQ(photo.Answer(), kZelError_FileNotRead);
      photo.Close();
    }
    // The file is released at the end of the block above, and the same copy is tried again: the
    // failed attempt must have left it usable.
    ASSERT_EQ(ZelSetupQIPFile(photo.folder.wide("photo.qip").c_str()), kZelError_None);
    // The data start with this text, so finding it shows whether they were packed.
    EXPECT_EQ(photo.folder.Read("photo.qip").find("ZELBLUR 1") != std::string::npos, withData);
    photo.Open("photo.qip");
    uint32_t state = 2;
    EXPECT_EQ(ZelGetPropertyState(photo.server, kZelPropertyRestorationAmount, &state), kZelError_None);
    // Without data the package turns the restoration off, although it was on in the photo.
    EXPECT_EQ(state, withData);
  }
}

}  // namespace
