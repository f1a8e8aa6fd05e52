// Vignetting, distortion and colour fringes as a host gets them corrected. The truth is the scene in front of the lens.
#include "base/rotation.h"
#include "os/module.h"
#include "platform/lensresources/lens_resources.h"
#include "tests/api/lens_photo.h"
#include "tests/support/diagnostics_turn.h"
#include "tests/support/lossless_frame.h"

using namespace zel;
using namespace zel::test;

namespace {

using LensCorrections = Started;
using Request = LensPhoto::Request;

constexpr double kGrey = 0.18, kDotSpacing = 56, kDark = 0.05;
constexpr tagZelRect kPart{262, 20, 180, 160};

double FlatField(double, double) { return kGrey; }

// Soft dots in a square grid, one of them on the axis.
double Dots(double x, double y) {
  const double dx = std::remainder(x, kDotSpacing), dy = std::remainder(y, kDotSpacing), square = dx * dx + dy * dy;
  return square > 200 ? kDark : kDark + 0.3 * std::exp(-square / 18);
}

// The largest deviation from the light of the scene, as a part of it; black corners of a straightened picture aside.
double Unevenness(const Light& light, int32_t margin = 0) {
  double worst = 0;
  for (int32_t y = margin; y < light.height - margin; ++y)
    for (int32_t x = margin; x < light.width - margin; ++x)
      for (int32_t c = 0; c < 3; ++c) worst = std::max(worst, std::abs(light.At(x, y, c) / kGrey - 1));
  return worst;
}

// The centre of gravity of a dot near a place, in pixels from the corner.
tagZelFPoint FindDot(const Light& light, tagZelFPoint near, double reach, int32_t colour) {
  for (int round = 0; round < 3; ++round) {
    double sum = 0, x = 0, y = 0;
    for (int32_t row = std::max(ToInt(near.y - reach), 0); row < std::min<double>(near.y + reach, light.height); ++row)
      for (int32_t column = std::max(ToInt(near.x - reach), 0); column < std::min<double>(near.x + reach, light.width);
           ++column) {
        const double weight = std::max(light.At(column, row, colour) - 2 * kDark, 0.0);
        sum += weight, x += weight * (column + 0.5), y += weight * (row + 0.5);
      }
    if (sum == 0) return {1e3, 1e3};
    near = {x / sum, y / sum};
  }
  return near;
}

struct Misses {
  double place = 0, colour = 0;  // the largest, in pixels of the picture
};

// Compares every dot with where a lens without faults would have drawn it.
Misses MissesOf(const LensPhoto& photo, const Request& request = {}, double degrees = 0, tagZelFPoint axis = {},
                double scale = 1) {
  const Light light = photo.See(request);
  const tagZelSize whole = photo.Size();
  const tagZelRect part = request.part.width != 0 ? request.part : Rect::Of({whole.width, whole.height}).Record();
  const double c = std::cos(DegreesToRadians(degrees)), s = std::sin(DegreesToRadians(degrees));
  const double reach = 13.0 * scale / request.divisor;
  Misses misses;
  int found = 0;
  for (int row = -3; row <= 3; ++row)
    for (int column = -4; column <= 4; ++column) {
      const double x = (column * kDotSpacing + axis.x) * scale, y = (row * kDotSpacing + axis.y) * scale;
      const tagZelFPoint ideal{(c * x - s * y + whole.width / 2.0 - part.x) * light.width / part.width,
                               (s * x + c * y + whole.height / 2.0 - part.y) * light.height / part.height};
      if (ideal.x < reach || ideal.y < reach || ideal.x > light.width - reach || ideal.y > light.height - reach)
        continue;
      ++found;
      const tagZelFPoint green = FindDot(light, ideal, reach, 1);
      misses.place = std::max(misses.place, std::hypot(green.x - ideal.x, green.y - ideal.y));
      for (const int32_t colour : {0, 2}) {
        const tagZelFPoint other = FindDot(light, green, reach, colour);
        misses.colour = std::max(misses.colour, std::hypot(other.x - green.x, other.y - green.y));
      }
    }
  EXPECT_GE(found, 4);
  return misses;
}

LensShot AsCorrectedByCamera(GreyScene scene, uint32_t camera = 0) {
  LensShot shot{.scene = std::move(scene), .camera = camera};
  shot.record.switchedOn = true;
  return shot;
}

TEST_F(LensCorrections, AFlatFieldComesBackEvenAsTheCameraSetIt) {
  for (const uint32_t camera : {0u, 68u, 94u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    const LensPhoto photo(AsCorrectedByCamera(FlatField, camera));
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasLensData), 1u);
    for (const auto& [orientation, degrees] : {std::pair{0u, 0.0}, {90u, 0.0}, {270u, 5.0}}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, degrees), kZelError_None);
      const int32_t margin = degrees == 0 ? 0 : 48;
      for (const uint32_t divisor : {1u, 2u}) {
        SCOPED_TRACE(testing::Message() << "turned by " << orientation + degrees << ", 1/" << divisor);
        EXPECT_LT(Unevenness(photo.See({divisor}), margin / static_cast<int32_t>(divisor)), 0.02);
        EXPECT_LT(Unevenness(photo.See({divisor, {250, 50, 120, 110}})), 0.02);
      }
    }
  }
}

TEST_F(LensCorrections, VignettingFollowsTheHost) {
  const LensPhoto photo(LensShot{FlatField});
  const double corner = LensShot::kOptics.Light(std::hypot(250.5, 186.5) * LensShot::kMillimetres / 21.635);
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, corner, 0.01);
  photo.Switch(kZelPropertyVignettingCorrection, true, 50);
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, (1 + corner) / 2, 0.01);
  photo.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(photo.See({.fast = true})), 0.02);
  photo.Switch(kZelPropertyVignettingCorrection, false);
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, corner, 0.01);
}

TEST_F(LensCorrections, ThumbnailsCountInTheirOwnPixels) {
  LensShot shot = AsCorrectedByCamera(FlatField);
  shot.bordered = false;
  EXPECT_LT(Unevenness(LensPhoto(shot).See({.source = kZelImageSrc_Thumbnail})), 0.04);
  // An edge that the lens has moved by two pixels of the thumbnail.
  shot.scene = [](double x, double) { return kGrey + 0.1 * std::tanh((x - 232) / 24); };
  const Light light = LensPhoto(shot).See({.source = kZelImageSrc_Thumbnail});
  for (const int32_t y : {1, light.height / 2})
    EXPECT_NEAR(light.At(light.width / 2 + 28, y), shot.scene(8 * (light.width / 2 + 28.5 - light.width / 2.0), 0),
                0.012)
        << y;
}

TEST_F(LensCorrections, AGridComesBackStraightAndWithoutFringes) {
  for (const uint32_t camera : {0u, 94u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    const LensPhoto photo(AsCorrectedByCamera(Dots, camera));
    for (const auto& [orientation, degrees] : {std::pair{0u, 0.0}, {90u, 0.0}, {180u, -4.0}}) {
      SCOPED_TRACE(testing::Message() << "turned by " << orientation + degrees);
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, degrees), kZelError_None);
      const tagZelRect part = orientation == 90 ? tagZelRect{20, 262, 160, 180} : kPart;
      for (const Request& request :
           {Request{}, Request{1, part}, Request{.fast = true}, Request{2}, Request{2, part}}) {
        const Misses misses = MissesOf(photo, request, orientation + degrees);
        EXPECT_LT(misses.place, 0.5) << "1/" << request.divisor << " of " << request.part.width;
        if (request.divisor == 1) {
          EXPECT_LT(misses.colour, 0.5) << request.part.width << (request.fast ? " fast" : "");
        }
      }
    }
  }
}

TEST_F(LensCorrections, DistortionAndFringesFollowTheHost) {
  for (const double bulge : {-0.06, 0.04}) {
    Optics optics = LensShot::kOptics;
    optics.bulge = bulge, optics.darkening = 0;
    const LensPhoto photo(LensShot{Dots, optics});
    const Misses asShot = MissesOf(photo);
    EXPECT_GT(asShot.place, 5);
    EXPECT_GT(asShot.colour, 1.2);
    photo.Switch(kZelPropertyDistortionCorrection, true);
    EXPECT_EQ(photo.Size().width > LensShot::kWidth, bulge < 0);
    EXPECT_LT(MissesOf(photo).place, 0.5);
    EXPECT_GT(MissesOf(photo).colour, 1.4);
    photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
    EXPECT_LT(MissesOf(photo).colour, 0.5);
    photo.Switch(kZelPropertyDistortionCorrection, true, 50);
    EXPECT_NEAR(MissesOf(photo).place, asShot.place / 2, 0.7);
  }
}

TEST_F(LensCorrections, FringesThatTheLensDataLackAreSetByHand) {
  LensShot shot{Dots, {.redShift = 0.13, .blueShift = -0.1}};
  shot.record.optics = {};
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
  EXPECT_GT(MissesOf(photo).colour, 1.4);
  ASSERT_EQ(Set(photo.server, kZelPropertyChromaticAberrationRed, 13.0), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyChromaticAberrationBlue, -10.0), kZelError_None);
  EXPECT_LT(MissesOf(photo).colour, 0.5);
}

TEST_F(LensCorrections, HoldAtReducedRawSizes) {
  for (const uint32_t camera : {0u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    LensShot shot = AsCorrectedByCamera(FlatField, camera);
    shot.or3 = true;
    shot.record.recordingFormat = 7;
    const LensPhoto flat(shot);
    shot.scene = Dots;
    const LensPhoto dots(shot);
    for (const LensPhoto* photo : {&flat, &dots})
      ASSERT_EQ(Set(photo->server, kZelPropertyRawSizeCode, 3u), kZelError_None);
    EXPECT_LT(Unevenness(flat.See()), 0.02);
    EXPECT_LT(Unevenness(flat.See({1, {160, 10, 80, 60}})), 0.02);
    const Misses misses = MissesOf(dots, {}, 0, {}, 0.5);
    EXPECT_LT(misses.place, 0.5);
    EXPECT_LT(misses.colour, 0.25);
  }
}

// A fast preview corrects fringes in its first level, which lies as on the sensor, and the rest in its second.
TEST_F(LensCorrections, PreviewsGetThemInTwoLevels) {
  const LensPhoto photo(AsCorrectedByCamera(Dots));
  const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  ASSERT_TRUE(first);
  Handle second;
  ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), kZelProcessSequenceType_FastPreview,
                                       kZelProcessLV_2nd, kPart, {180, 160}, nullptr, &second),
            kZelError_None);
  const Light preview(*As<CZelImage>(ObjectOf(second))), normal = photo.See({1, kPart});
  ASSERT_EQ(preview.width, normal.width);
  double worst = 0;
  for (int32_t y = 0; y < normal.height; ++y)
    for (int32_t x = 0; x < normal.width; ++x)
      for (int32_t c = 0; c < 3; ++c) worst = std::max(worst, std::abs(preview.At(x, y, c) / normal.At(x, y, c) - 1));
  EXPECT_LT(worst, 0.05);
}

TEST_F(LensCorrections, FilesWithoutPointsAreCorrectedFromTheHostsBlock) {
  LensShot shot{FlatField};
  shot.record.withPoints = false;
  const LensPhoto flat(shot);
  EXPECT_EQ(Get<uint32_t>(flat.server, kZelPropertyHasLensData), 0u);
  EXPECT_EQ(Set(flat.server, kZelPropertyVignettingCorrection, 100.0), kZelError_NotSupported);

  const auto give = [](const Optics& optics) {
    const auto block = LensDataBlock({{.key = {2, 0, 50}}, LensDataRecord::Of(optics)});
    ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  };
  give(LensShot::kOptics);
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(flat.server, kZelPropertyHasLensData), 1u);
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);

  shot.scene = Dots;
  shot.record.switchedOn = true;
  const Misses misses = MissesOf(LensPhoto(shot));
  EXPECT_LT(misses.place, 0.5);
  EXPECT_LT(misses.colour, 0.5);

  give({});  // no table of the earlier block may stay
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  EXPECT_GT(Unevenness(flat.See()), 0.4);
}

TEST_F(LensCorrections, TablesFollowTheSettingsThatChooseThem) {
  // Near by the lens darkens as the shot shows it; far away, and with its converter, it does not.
  LensDataRecord plain = LensDataRecord::Of({.darkening = 0.5}), converted;
  plain.key[0] = converted.key[0] = 166;
  converted.marks[4] = 1;
  plain.vignetting = [near = plain.vignetting](int focal, int distance, int aperture, int point) {
    return distance == 0 ? near(focal, distance, aperture, point) : 8191;
  };
  const auto block = LensDataBlock({plain, converted});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  LensShot shot = AsCorrectedByCamera(FlatField, GetModelIndex(0x80000270));  // does not tell the type of its lens
  shot.record.lensId = 166;
  shot.record.withPoints = false;
  const LensPhoto photo(shot);
  for (const auto& [distance, type, even] :
       {std::tuple{0.0, 3u, false}, {0.0, 1u, true}, {10.0, 1u, false}, {0.0, 1u, true}}) {
    ASSERT_EQ(Set(photo.server, kZelPropertySubjectDistance, distance), kZelError_None);
    ASSERT_EQ(Set(photo.server, kZelPropertyAssumedLensType, type), kZelError_None);
    EXPECT_EQ(Unevenness(photo.See()) < 0.02, even) << distance << ", type " << type;
  }
}

TEST_F(LensCorrections, AHostCanRefuseThePointsOfFiles) {
  ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertyUseStoredLensEntry, 0, 4, std::array{0u}.data()), kZelError_None);
  const LensPhoto photo(AsCorrectedByCamera(FlatField));
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasLensData), 0u);
  EXPECT_GT(Unevenness(photo.See()), 0.4);
}

TEST_F(LensCorrections, WhatCannotBeDoneIsRefused) {
  LensShot shot{FlatField};
  shot.record.pitch = 0;
  const LensPhoto photo(shot);
  for (const ZelPropertyID id : {kZelPropertyVignettingCorrection, kZelPropertyChromaticAberrationCorrection,
                                 kZelPropertyDistortionCorrection}) {
    photo.Switch(id, true);
    EXPECT_EQ(photo.Answer(), kZelError_NotSupported) << std::hex << id;
    photo.Switch(id, false);
    EXPECT_EQ(photo.Answer(), kZelError_None) << std::hex << id;
  }
  const LensPhoto wild(LensShot{FlatField});
  wild.Switch(kZelPropertyDistortionCorrection, true, 1e300);
  EXPECT_LT(wild.Size().width, 2 * LensShot::kWidth);
  const LensPhoto newer(LensShot{.scene = FlatField, .camera = 100});
  ASSERT_EQ(Set(newer.server, kZelPropertyDiffractionCorrection, 1u), kZelError_None);
  EXPECT_EQ(newer.Answer(), kZelError_NotSupported);
}

TEST_F(LensCorrections, SmallRawFilesCountInTheirOwnPixels) {
  constexpr uint32_t kWidth = LensShot::kWidth, kHeight = LensShot::kHeight;
  const auto light =
      LightBehind({.darkening = 0.5}, FlatField, kWidth, kHeight, kWidth / 2, kHeight / 2, LensShot::kMillimetres);
  const auto level = [&](uint32_t x, uint32_t y) { return light[(size_t{y} * kWidth + x) * 3] / 4; };
  FrameWriter frame(15, kWidth, kHeight, {0x21, 0x11, 0x11}, 1, 0);
  for (uint32_t y = 0; y < kHeight; ++y)
    for (uint32_t x = 0; x < kWidth; ++x) {
      frame.Difference(level(x, y) - (x > 0 ? level(x - 1, y) : y > 0 ? level(0, y - 1) : 16384));
      if (x % 2 == 1) frame.Difference(0), frame.Difference(0);
    }
  ShotOptions shot = ShotOf(kWidth, kHeight, {.red = 1024, .blue = 1024});
  shot.frame = frame.Finish();
  LensRecord{.optics = {.darkening = 0.5, .redShift = 0.19},
             .pitch = LensShot::kPitch / 2,
             .sensorWidth = 2 * kWidth,
             .smallRaw = true}
      .AddTo(shot);
  const auto file = Or2Photo(shot).bytes;
  const LensPhoto photo(std::string(file.begin(), file.end()));
  photo.Switch(kZelPropertyVignettingCorrection, true);
  const Light even = photo.See();
  EXPECT_LT(Unevenness(even), 0.02);
  // Red is fetched from farther out, where it is darker.
  photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
  const Light shifted = photo.See();
  const double r = std::hypot(225.5, 161.5) * LensShot::kMillimetres / 21.635;
  const Optics optics{.darkening = 0.5};
  EXPECT_NEAR(shifted.At(30, 30, 0) / even.At(30, 30, 0), optics.Light(r * (1 + 0.19 / 21.635)) / optics.Light(r),
              0.003);
}

// They record curves by pixels: what they always correct, the whole correction, and the light.
TEST_F(LensCorrections, CompactCamerasBringTheirOwnCurves) {
  constexpr uint32_t kPoints = 17, kOne = 1 << 14;
  constexpr Optics kOptics{.darkening = 0.5, .bulge = -0.06};
  std::vector<uint32_t> words(19);
  words[0] = 0x8003;
  const auto addCurve = [&](std::initializer_list<uint32_t> head, auto&& valueAt) {
    words.insert(words.end(), head);
    for (uint32_t radius = 0; radius < kPoints * 24; radius += 24)
      words.insert(words.end(),
                   {radius, RoundToInt<uint32_t>(kOne * valueAt(radius, radius * LensShot::kMillimetres / 21.635))});
  };
  addCurve({kPoints, 1, kOne}, [&](double pixels, double r) { return -pixels * kOptics.bulge / 2 * r * r; });
  addCurve({kPoints, 1, kOne}, [&](double pixels, double r) { return -pixels * kOptics.bulge * r * r; });
  words.insert(words.end(), 5, 0);
  addCurve({kPoints, kOne}, [&](double, double r) { return kOptics.Light(r); });
  words.resize(words.size() + 30);

  LensShot shot{.scene = Dots, .optics = kOptics, .camera = GetModelIndex(0x3640000)};
  shot.moreTags.Long(0x4015, words);
  const LensPhoto dots(shot.File(false));
  dots.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_NEAR(MissesOf(dots).place, 6, 1) << "half of the distortion is left";
  dots.Switch(kZelPropertyDistortionCorrection, true);
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);

  shot.scene = FlatField;
  const LensPhoto flat(shot.File(false));
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);
  EXPECT_LT(Unevenness(flat.See({1, kPart})), 0.02);
  flat.Switch(kZelPropertyChromaticAberrationCorrection, true);
  EXPECT_EQ(flat.Answer(), kZelError_NotSupported);
}

// They correct without being asked, and the settings count from there.
TEST_F(LensCorrections, RecentCompactCamerasAlwaysCorrect) {
  EXPECT_LT(Unevenness(LensPhoto(AsCorrectedByCamera(FlatField, 92)).See()), 0.02);
  const LensPhoto dots(AsCorrectedByCamera(Dots, 92));
  for (const Request& request : {Request{}, Request{1, kPart}, Request{2}})
    EXPECT_LT(MissesOf(dots, request).place, 0.5);
}

// The frame of these lenses has no fixed proportions, and in some modes it reaches beyond what the sensor saw.
TEST_F(LensCorrections, WideLensesLeaveTheEmptyPartsOfTheirFrameBlack) {
  LensShot shot{FlatField, {.bulge = 0.08}};
  shot.record.lensId = 13;
  const LensPhoto photo(shot);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasDistortionModes), 1u);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 0u), kZelError_None);
  EXPECT_LT(Unevenness(photo.See()), 0.02);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 2u), kZelError_None);
  const Light light = photo.See();
  EXPECT_EQ(light.At(0, 0), 0);
  EXPECT_NEAR(light.At(light.width / 2, 0), kGrey, 0.004);
}

TEST_F(LensCorrections, AStoreOfLensDataWeighsTheVignettingOfALens) {
  struct Store : LensResources {
    const std::string text = R"({"version":1,"params":[{"Key_LensId":166,"Vignetting_Gain":80},{"Key_LensId":200}]})";
    bool GetSize(Kind kind, const Lens&, uint32_t* size) override {
      *size = static_cast<uint32_t>(text.size());
      return kind == kLensTable;
    }
    bool Get(Kind kind, const Lens&, uint32_t size, void* data) override {
      return kind == kLensTable && text.copy(static_cast<char*>(data), size) == size;
    }
    bool Reload() override { return true; }
  };
  InstallLensResources(std::make_unique<Store>());
  EXPECT_EQ(ZelRefreshResourceData(), kZelError_None);
  InstallLensResources(nullptr);
  LensShot shot{FlatField};
  shot.record.lensId = 166;  // on a converter
  shot.record.withPoints = false;
  const LensPhoto photo(shot);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyVignettingWeight), 0.8);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyTeleconverterFactor), 14u);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationFileID), 4286u);
}

class LensDiagnostics : public Started {
 protected:
  void TearDown() override {
    std::filesystem::remove(config_);
    EXPECT_EQ(Switch(0), kZelError_None);
    Started::TearDown();
  }
  static ZelError Switch(uint32_t on) {
    return ZelSetSystemPropertyData(kZelPropertyLensDiagnostics, 0, sizeof on, &on);
  }
  // The file beside the program points to this text.
  void Configure(const std::string& text) {
    folder.Write("bench.ini", text);
    std::ofstream(config_) << "[Common]\nLensDebugConfigPath=" << Path("bench.ini");
    EXPECT_EQ(Switch(1), kZelError_None);
  }
  std::string Path(const char* name) const { return (folder.path() / name).string() + "\n"; }

  TemporaryFolder folder;

 private:
  const DiagnosticsTurn turn_;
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
  EXPECT_NEAR(photo.See().At(100, 100), 2 * kGrey, 0.005);
  EXPECT_TRUE(folder.Read("light.txt").starts_with("0, 500000\n1, 500000\n"));
  EXPECT_TRUE(folder.Read("bulge.txt").ends_with("\n26288, 100000\n"));
  EXPECT_TRUE(folder.Read("blue.txt").ends_with("\n13999, 0\n"));
  EXPECT_NE(folder.Read("settings.txt").find("LoggingLensParams: 1\n"), std::string::npos);
  EXPECT_NE(photo.folder.Read("photo_LensPacket.txt").find("lensEntry.VignettingNum: 23\n"), std::string::npos);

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
  EXPECT_EQ(photo.Answer(), kZelError_ReadPastEnd);
}

// The lens is shifted by 2.6 mm across and 1.3 mm upwards: once as a tilt-shift lens tells it, once by the centre
// alone.
TEST_F(LensDiagnostics, CorrectionsFollowAShiftedLens) {
  constexpr tagZelFPoint kAxis{40, -20};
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
    shot.record.switchedOn = true;
    const LensPhoto dots(shot);
    for (const Request& request : {Request{}, Request{1, kPart}})
      EXPECT_LT(MissesOf(dots, request, 0, kAxis).place, 0.5);
  }
}

TEST_F(LensDiagnostics, TheOpticalCentreIsMarked) {
  Configure("[TS]\nShowOpticalCenter=1\nTsLensEnable=1\nTsLensShift=2.6\nTsLensAllRevo=-90");
  const Light light = LensPhoto(LensShot{FlatField, {}}).See();
  EXPECT_NEAR(light.At(256 + 40 + 8, 192, 0), LightOfCode(0.25), 0.001);
  EXPECT_NEAR(light.At(256 + 40 + 12, 192, 0), kGrey, 0.005);
}

}  // namespace
