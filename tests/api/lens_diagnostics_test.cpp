// What the people who measure lenses can steer with files beside the program and the library.
#include "core/resource_files.h"
#include "os/module.h"
#include "tests/api/lens_scenes.h"
#include "tests/support/diagnostics_turn.h"

using namespace zel;
using namespace zel::test;

namespace {

// Sets up the files that steer the lens diagnostics and takes them away again. Configure writes
// the settings into a temporary folder, leaves a pointer to them beside the program and then turns
// the switch on. Install puts files into the folder that ResourceFile gives for prs.ini and
// remembers their paths. Neither place belongs to a single test, so TearDown has to undo both and
// the switch, or leftovers would steer the tests that follow.
class LensDiagnostics : public Started {
 protected:
  void TearDown() override {
    // A test without Configure has no such file; remove then just returns false. The same goes for
    // a path that was installed twice.
    std::filesystem::remove(config_);
    for (const auto& file : installed_) std::filesystem::remove(file);
    EXPECT_EQ(Switch(0), kZelError_None);
    Started::TearDown();
  }
  static ZelError Switch(uint32_t on) {
    return ZelSetSystemPropertyData(kZelPropertyLensDiagnostics, 0, sizeof on, &on);
  }
  // The file beside the program points to this text.
  void Configure(const std::string& text) {
    folder.Write("bench.ini", text);
    // The stream is a temporary and closes at the end of this statement, so the pointer is
    // complete before the switch goes on. A second Configure in one test overwrites both files.
    std::ofstream(config_) << "[Common]\nLensDebugConfigPath=" << Path("bench.ini");
    EXPECT_EQ(Switch(1), kZelError_None);
  }
  // The line break ends the entry, so the next key can be appended directly. An empty name yields
  // the folder with a closing separator.
  std::string Path(const char* name) const { return (folder.path() / name).string() + "\n"; }
  void Install(const char* name, const std::string& text) {
    std::filesystem::create_directories(switches);
    // The path is remembered before the file is opened, so TearDown knows it however the test
    // ends. Installing a name again replaces the text.
    std::ofstream(installed_.emplace_back(switches / name)) << text;
  }

  TemporaryFolder folder;
  const std::filesystem::path switches =
      std::filesystem::path(os::BytesFromWide(ResourceFile(u"prs", u"prs.ini"))).parent_path();

 private:
  const DiagnosticsTurn turn_;
  std::vector<std::filesystem::path> installed_;
  const std::string config_ = os::BytesFromWide(os::ProgramFolder()) + "LensDebugConfig.ini";
};

TEST_F(LensDiagnostics, TablesAreReplacedAndWritten) {
  std::string half;
  for (int i = 0; i < 14000; ++i) half += "0.5\n";
  folder.Write("in.txt", half);
  Configure("[Common]\nLoggingLensParams=1\nLensDebugConfigOutputPath=" + Path("settings.txt") +
            "[LensCorrection]\nVignettingLensData_Input=" + Path("in.txt") +
            "VignettingLensData_Output=" + Path("light.txt") + "DistortionLensData_Output=" + Path("bulge.txt") +
            "ColorAberrationLensDataB_Output=" + Path("blue.txt"));
  const LensPhoto photo(LensShot{FlatField, {}}.File(), "photo.OR2");
  photo.Switch(kZelPropertyVignettingCorrection, true);
  // The shot has no darkening of its own, so the light is divided by the 0.5 that was read in,
  // which doubles the grey.
  EXPECT_NEAR(photo.See().At(100, 100), 2 * kGrey, 0.005);
  // Values are written in millionths, after their index: 0.5 becomes 500000.
  EXPECT_TRUE(folder.Read("light.txt").starts_with("0, 500000\n1, 500000\n"));
  EXPECT_TRUE(folder.Read("bulge.txt").ends_with("\n26288, 100000\n"));
  EXPECT_TRUE(folder.Read("blue.txt").ends_with("\n13999, 0\n"));
  EXPECT_NE(folder.Read("settings.txt").find("LoggingLensParams: 1\n"), std::string::npos);
  EXPECT_NE(photo.folder.Read("photo_LensPacket.txt").find("lensEntry.VignettingNum: 23\n"), std::string::npos);

  // The files still lie there; turning the switch off is enough for a newly opened photo to come
  // out even.
  ASSERT_EQ(Switch(0), kZelError_None);
  const LensPhoto plain(LensShot{FlatField, {}});
  plain.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(plain.See()), 0.02);
}

TEST_F(LensDiagnostics, CameraAndLensAreReplaced) {
  folder.Write("list.txt", "L1:LensID_174:FileID_76:Ext_0\nL2:LensID_174:FileID_77:Ext_0\n");
  folder.Write("76.bin", "no restoration data");
  Configure("[Common]\nModelID_Replace=[0x80000355=>0x80000350]\nReplaceLensId=174\nLensListPath=" + Path("list.txt") +
            "CvxBinFolderPath=" + Path(""));
  const LensPhoto photo(LensShot{FlatField});
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyModelID), 0x80000350u);
  // The last line gives the lens its number, the first one names the file that is read.
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationFileID), 77u);
  photo.Switch(kZelPropertyRestorationAmount, true);
  // 76.bin holds plain text instead of blur data, so this error shows that the develop did read
  // it.
  EXPECT_EQ(photo.Answer(), kZelError_ReadPastEnd);
}

// The lens is shifted by 2.6 mm across and 1.3 mm upwards: once as a tilt-shift lens tells it, once by the centre
// alone.
TEST_F(LensDiagnostics, CorrectionsFollowAShiftedLens) {
  constexpr tagZelFPoint kAxis{40, -20};
  // With pixels of 0.065 mm, 40 and -20 pixels are 2.6 and -1.3 mm. The shift is then about 2.907
  // mm and the rotation about -116.6 degrees; -90 degrees would be a shift straight to the right.
  const double shift = std::hypot(2.6, 1.3), rotation = std::atan2(-2.6, -1.3) * 180 / std::numbers::pi;
  for (const std::string& keys :
       {"TsLensEnable=1\nTsLensShift=" + std::to_string(shift) + "\nTsLensAllRevo=" + std::to_string(rotation),
        std::string("ShiftValue_X=2.6\nShiftValue_Y=1.3")}) {
    SCOPED_TRACE(keys);
    Configure("[TS]\n" + keys);
    LensShot shot{.scene = FlatField, .optics = {.darkening = 0.5, .bulge = -0.06}, .axis = kAxis};
    const LensPhoto flat(shot);
    flat.Switch(kZelPropertyVignettingCorrection, true);
    EXPECT_LT(Unevenness(flat.See()), 0.02);
    shot.scene = Dots;
    // Nothing is switched by hand for the dots: the record in the file has to turn the correction
    // on.
    shot.record.switchedOn = true;
    const LensPhoto dots(shot);
    for (const Request& request : {Request{}, Request{1, kPart}})
      EXPECT_LT(MissesOf(dots, request, 0, kAxis).place, 0.5);
  }
}

TEST_F(LensDiagnostics, ATiltShiftLensKeepsItsCentreForFringesAndAtReducedRawSizes) {
  // 7.28 mm / 0.065 mm are 112 pixels, and -90 degrees point to the right, hence the axis {112, 0}
  // below.
  Configure("[TS]\nTsLensEnable=1\nTsLensShift=7.28\nTsLensAllRevo=-90");
  for (const uint32_t camera : {0u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    ExpectCorrectedAboutItsAxis({.camera = camera, .axis = {112, 0}});
  }
}

TEST_F(LensDiagnostics, TheOpticalCentreIsMarked) {
  Configure("[TS]\nShowOpticalCenter=1\nTsLensEnable=1\nTsLensShift=2.6\nTsLensAllRevo=-90");
  const Light light = LensPhoto(LensShot{FlatField, {}}).See();
  // The shift of 2.6 mm moves the centre by 40 pixels, to (296, 192). The mark still covers red 8
  // pixels to the right of it, but no longer 12.
  EXPECT_NEAR(light.At(256 + 40 + 8, 192, 0), LightOfCode(0.25), 0.001);
  EXPECT_NEAR(light.At(256 + 40 + 12, 192, 0), kGrey, 0.005);
}

TEST_F(LensDiagnostics, FilesBesideTheLibraryMoveTheLightAndWidenTheSlider) {
  Configure("");
  // The values for green match the axis of the shot, 40 and -20 pixels of 0.065 mm. Space and
  // comma both have to work as separators.
  Install("coeff.txt", "R_H 9\nG_H 2.6\nG,V,1.3\n");
  const LensPhoto flat(LensShot{.scene = FlatField, .optics = {.darkening = 0.5}, .axis = {40, -20}});
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);

  Install("LensSetting.ini", "DistortionSliderExpand=1\n");
  const LensPhoto dots(LensShot{Dots, {.bulge = -0.06}});
  // The wider slider maps 0 to 100 onto -20 to 120, so 85.7 * 1.4 - 20 gives the full 100 that
  // takes the bulge out.
  dots.Switch(kZelPropertyDistortionCorrection, true, 120 / 1.4);  // of a slider from -20 to 120
  EXPECT_LT(MissesOf(dots).place, 0.5);
}

TEST_F(LensDiagnostics, ASwitchFileDecidesAboutPurpleFringes) {
  LensShot shot{[](double x, double y) { return std::hypot(x - 150, y - 100) < 30 ? 4.0 : 0.02; },
                {.redShift = 0.3, .blueShift = 0.3}};
  const LensPhoto photo(shot);
  Configure("");
  const Light left = photo.See();
  ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 1u), kZelError_None);
  const Light removed = photo.See();
  // Without a visible difference the comparisons below would prove nothing.
  ASSERT_NE(removed, left);
  Install("prs.ini", "PurpleFringeCorrection=0\n");
  EXPECT_EQ(photo.See(), left);
  ASSERT_EQ(Set(photo.server, kZelPropertyPurpleFringeCorrection, 0u), kZelError_None);
  // Replaces the first switch file. The photo stays open throughout, so each develop has to heed
  // the file as it is at that moment, against the property.
  Install("prs.ini", "PurpleFringeCorrection=1\n");
  EXPECT_EQ(photo.See(), removed);
}

TEST_F(LensDiagnostics, TheParameterLogListsTheGainsOfTheVignetting) {
  ASSERT_EQ(ZelSetImageParameterLogFolder(0, folder.wide().c_str()), kZelError_None);
  ASSERT_EQ(LensPhoto(LensShot{FlatField}).Answer(), kZelError_None);
  std::istringstream table(folder.Read("photo.or2/VignettingTable.txt"));
  std::string title;
  std::getline(table, title);
  int rows = 0;
  for (double percent = 0, gain = 0; table >> percent >> gain; ++rows) {
    // The table counts in percent of the half diagonal, here 320 pixels or 20.8 mm, while the
    // optics take a fraction of 21.635 mm: 100 percent become about 0.961.
    const double radius = percent / 100 * std::hypot(256, 192) * LensShot::kMillimetres / 21.635;
    EXPECT_NEAR(gain * LensShot::kOptics.Light(radius), 1, 0.001) << percent;
  }
  // Also catches an empty table, for which the loop would check nothing.
  EXPECT_EQ(rows, 23);
}

TEST_F(LensDiagnostics, RestorationsAreLogged) {
  Configure("");
  Install("log.txt", "earlier\n");
  // Ten blurs of zero: the restoration runs and is logged, but has no blur to take out.
  const std::string data = "ZELBLUR 1\n50 5.6 0 0 0 0 0 0 0 0 0 0";
  ASSERT_EQ(ZelSetCVXLensData(data.data(), static_cast<uint32_t>(data.size())), kZelError_None);
  const LensPhoto photo(LensShot{FlatField});
  photo.Switch(kZelPropertyRestorationAmount, true);
  ASSERT_EQ(photo.Answer(), kZelError_None);
  std::ostringstream log;
  log << std::ifstream(switches / "log.txt").rdbuf();
  EXPECT_EQ(log.str(), "earlier\nFile : " + (photo.folder.path() / "photo.or2").string() + "\n");
}

}  // namespace
