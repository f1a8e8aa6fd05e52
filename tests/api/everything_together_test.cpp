// One photo with all that a host can do to it: a dark and noisy RAW file through a lens with faults gets its
// corrections, a look, automatic brightness, shadows, stamps, dust removal and a painted group, and is turned and
// straightened.
#include <random>

#include "tests/api/lens_photo.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// The fixture makes a noisy RAW file from a formula, opens it, keeps its unedited picture, and
// then edits and retouches in the order that the case asks for. Shown ties places of the scene to
// pixels and depends on edited_ and rawScale_; both must change together with the photo, or the
// checks look at the wrong spots. SpotAt measures what lies around a place, and
// ExpectTheRetouchedScene judges these measures, so pictures of different sizes share one check.
// Other checks compare whole pictures or tiles after saving and reverting.
constexpr ZelError kOk = kZelError_None;

// Places of the scene, in pixels from the optical axis. Bright dots lie at the first four.
constexpr tagZelFPoint kBlemish{-190, -120}, kOriginal{170, -110}, kPainted{-150, 110}, kUntouched{200, 130};
// kClean is stamped over kBlemish, kOriginal is copied to kCopy, and kSpeck is a dark spot. All
// places lie at least 90 pixels apart, so the rings of SpotAt, 17 pixels at most, touch no
// neighbour.
constexpr tagZelFPoint kClean{-100, -110}, kCopy{60, 120}, kSpeck{40, -100};

double DarkScene(double x, double y) {
  double light = 0.025 + 0.004 * std::sin(x / 47) * std::cos(y / 39);
  // A dot adds about six times the light of the ground at its centre, and 1/e of that five pixels
  // away.
  for (const tagZelFPoint& dot : {kBlemish, kOriginal, kPainted, kUntouched})
    light += 0.15 * std::exp(-std::pow(std::hypot(x - dot.x, y - dot.y) / 5, 2));
  // The speck takes light away in proportion: up to 5 pixels from its centre 40% remains, at 6
  // pixels 70%, and from 7 on all of it.
  return light * (1 - 0.6 * std::clamp((7 - std::hypot(x - kSpeck.x, y - kSpeck.y)) / 2, 0.0, 1.0));
}

// Index 0 is the sample camera; the others have neither colour data nor a black level.
std::string NoisyFile(uint32_t camera, bool or3) {
  constexpr uint32_t kLeft = 64, kTop = 40, kBehind = 16, kIso = 1600, kOffersRawSizes = 7;
  constexpr uint32_t kColumns = kLeft + LensShot::kWidth + kBehind, kRows = kTop + LensShot::kHeight + kBehind;
  const Sensor sensor = camera == 0 ? Sensor{} : Sensor{.black = 0};
  ShotOptions shot = ShotOf(kColumns, kRows, sensor);
  shot.iso = kIso;
  if (camera != 0) shot.modelID = GetModelIdFromIndex(camera), shot.moreMakerNote = {};
  // Left, top, right and bottom. The last two are inclusive, hence the - 1: right - left + 1 is
  // kWidth again.
  std::ranges::copy(std::array{kLeft, kTop, kColumns - kBehind - 1, kRows - kBehind - 1}, shot.border);
  LensRecord{.optics = LensShot::kOptics, .pitch = LensShot::kPitch, .recordingFormat = or3 ? kOffersRawSizes : 0xFFFF}
      .AddTo(shot);

  // The optical axis goes through the middle of the picture inside the border, not of all columns
  // and rows. Shown relies on this when it measures from the middle.
  std::vector<uint16_t> light = LightBehind(LensShot::kOptics, DarkScene, kColumns, kRows, kLeft + LensShot::kWidth / 2,
                                            kTop + LensShot::kHeight / 2, LensShot::kMillimetres);
  for (size_t red = 0; red < light.size(); red += 3) light[red] /= 2;  // a colour for the look to work on
  std::vector<uint16_t> mosaic = MosaicOfLight(light, kColumns, kRows, sensor);
  // The default seed makes the noise repeat from run to run.
  std::mt19937 random;
  // The deviation is the root of four times (1600 / 400) the signal above black, so 100 counts
  // above black get 20. The max keeps counts below black from making a negative number, which
  // would wrap in the product with the unsigned kIso.
  for (uint16_t& count : mosaic)
    count = Clamp16(RoundToInt(count + std::normal_distribution<>()(random) *
                                           std::sqrt(std::max(count - sensor.black, 0) * kIso / 400.0)));
  const PhotoFile file = or3 ? Or3Photo({.shot = shot, .mosaic = mosaic}) : Or2Photo(shot, mosaic);
  return {file.bytes.begin(), file.bytes.end()};
}

struct Case {
  const char* name;
  uint32_t camera;
  bool or3;
  bool retouchedFirst;  // before the lens is corrected and the photo turned
};

// In the second case the retouching is placed on the distorted, upright picture and has to follow
// it through Edit. In the others it is placed on the corrected and turned picture.
constexpr Case kCases[] = {{"SampleCameraRetouchedLast", 0, false, false},
                           {"ToningCameraRetouchedFirst", 95, true, true},
                           {"NewestCameraRetouchedLast", 102, true, false}};

class EverythingTogether : public Started, public testing::WithParamInterface<Case> {
 protected:
  // The photo can be opened only after the base class has started, so photo_ is optional. A failed
  // assertion here or in a helper makes GoogleTest skip the test body.
  void SetUp() override {
    Started::SetUp();
    constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
    ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kOk);
    photo_.emplace(NoisyFile(GetParam().camera, GetParam().or3), GetParam().or3 ? "photo.or3" : "photo.or2");
    unedited_ = photo_->Develop();
    if (GetParam().retouchedFirst) Retouch();
    Edit();
    if (!GetParam().retouchedFirst) Retouch();
  }
  // In the reverse order of SetUp: the picture, then the photo, then the base class.
  void TearDown() override {
    unedited_ = nullptr;
    photo_.reset();
    Started::TearDown();
  }

  // T comes from the argument, so callers must write the number in the type of the property, such
  // as 2u or 80.0. A failed assertion leaves only this method; the caller goes on.
  template <class T>
  void Write(ZelPropertyID id, T value) const {
    ASSERT_EQ(Set(photo_->server, id, value), kOk) << std::hex << id;
  }
  void Switch(ZelPropertyID id, bool on) const {
    ASSERT_EQ(ZelSetPropertyState(photo_->server, id, on), kOk) << std::hex << id;
  }

  // Where the whole picture at full size shows a place of the scene.
  tagZelFPoint Shown(tagZelFPoint place) const {
    // The distance from the axis in units of 21.635 mm, as Drawn takes it. Before Edit a place is
    // moved by the factor Drawn(r) / r, so the axis itself, where r is 0, must not be asked for.
    const double r = std::hypot(place.x, place.y) * LensShot::kMillimetres / 21.635;
    const double scale = rawScale_ * (edited_ ? 1 : LensShot::kOptics.Drawn(r) / r);
    // After Edit the angle is 90 - 4.5 = 85.5 degrees, clockwise because y runs downwards:
    // kBlemish at (-190, -120) then appears about (105, -199) from the middle.
    const double angle = edited_ ? (kOrientation + kStraightening) * std::numbers::pi / 180 : 0;
    const tagZelSize size = photo_->Size();
    return {size.width / 2.0 + scale * (place.x * std::cos(angle) - place.y * std::sin(angle)),
            size.height / 2.0 + scale * (place.x * std::sin(angle) + place.y * std::cos(angle))};
  }

  // What a picture of the whole photo has around a place, in green.
  struct Spot {
    double ground;  // a little away from it
    double peak;    // above that, on it
    double miss;    // of what stands out there, in pixels of the full size
  };
  Spot SpotAt(const Picture& picture, tagZelFPoint place) const {
    // Picture pixels for one pixel of the scene, so that the radii below hold at any size: at half
    // size a radius of 17 spans 8.5 pixels.
    const double scale = static_cast<double>(picture->ValidWidth()) / photo_->Size().width, unit = scale * rawScale_;
    const tagZelFPoint centre{Shown(place).x * scale, Shown(place).y * scale};
    // Walks the square around the ring and takes the pixels whose centre, hence the 0.5, lies
    // within it. Dividing by 257 brings 16-bit samples to the range 0 to 255.
    const auto meanOfRing = [&](double from, double to, auto&& value) {
      double sum = 0, count = 0;
      for (int32_t y = ToInt(centre.y - to * unit); y <= centre.y + to * unit; ++y)
        for (int32_t x = ToInt(centre.x - to * unit); x <= centre.x + to * unit; ++x) {
          const double dx = (x + 0.5 - centre.x) / unit, dy = (y + 0.5 - centre.y) / unit, r = std::hypot(dx, dy);
          if (r >= from && r <= to) sum += value(At(picture, x, y, 1) / 257.0, dx, dy), ++count;
        }
      return sum / count;
    };
    const auto code = [](double value, double, double) { return value; };
    const double ground = meanOfRing(13, 17, code), mass = meanOfRing(0, 11, code) - ground;
    // The centre of gravity of what exceeds the ground: if all of it lay 2 pixels to the right,
    // across would be 2 * mass and miss would be 2. Where nothing stands out, mass is near 0 and
    // miss means nothing, so removed places are judged by peak alone.
    const double across = meanOfRing(0, 11, [&](double value, double dx, double) { return (value - ground) * dx; });
    const double down = meanOfRing(0, 11, [&](double value, double, double dy) { return (value - ground) * dy; });
    return {ground, meanOfRing(0, 4, code) - ground, std::hypot(across, down) / mass};
  }

  void ExpectTheRetouchedScene(const Picture& picture) const {
    ASSERT_TRUE(picture);
    for (const tagZelFPoint& dot : {kOriginal, kUntouched, kPainted, kCopy}) {
      const Spot spot = SpotAt(picture, dot);
      EXPECT_GT(spot.peak, 25) << dot.x;
      EXPECT_LT(spot.miss, dot.x == kCopy.x ? 2.5 : 1.5) << dot.x;  // a stamp moves by whole pixels
    }
    for (const tagZelFPoint& gone : {kBlemish, kSpeck}) EXPECT_NEAR(SpotAt(picture, gone).peak, 0, 6) << gone.x;
    // Painting brightens the surroundings along with the dot, so the ground shows it, not the
    // peak.
    EXPECT_GT(SpotAt(picture, kPainted).ground, SpotAt(picture, kUntouched).ground + 25);
  }

  std::optional<RetouchedPhoto> photo_;
  Picture unedited_;
  double rawScale_ = 1;

 private:
  static constexpr uint32_t kOrientation = 90;
  static constexpr double kStraightening = -4.5;

  void Edit() {
    constexpr uint32_t kLandscape = 131, kStrong = 2;
    Write(kZelPropertyLooksetID, kLandscape);
    Write(kZelPropertyLuminanceNoiseReduction, 10.0);
    Write(kZelPropertyChrominanceNoiseReduction, 10.0);
    Write(kZelPropertyShadow, 3.0);
    Write(kZelPropertyAutoBrightness, kStrong);
    Switch(kZelPropertyAutoBrightness, true);
    for (const ZelPropertyID id : {kZelPropertyVignettingCorrection, kZelPropertyDistortionCorrection,
                                   kZelPropertyChromaticAberrationCorrection}) {
      Write(id, 100.0);
      Switch(id, true);
    }
    photo_->Turn(kOrientation, kStraightening);
    // Set last, because from here on Shown expects a corrected and turned picture.
    edited_ = true;
  }

  // Works before and after Edit, as each place goes through Shown. The canvas must be developed in
  // the state that edited_ describes.
  void Retouch() const {
    const auto pixel = [this](tagZelFPoint place) { return tagZelPoint{ToInt(Shown(place).x), ToInt(Shown(place).y)}; };
    const Picture canvas = photo_->Develop();
    ASSERT_TRUE(canvas);
    ASSERT_EQ(ZelStartCopyStampProcess(photo_->server), kOk);
    for (const auto& [source, target] : {std::pair{kClean, kBlemish}, {kOriginal, kCopy}}) {
      // The offset, source minus target, is in pixels of the canvas and so turns with it: kClean
      // lies (90, 10) from kBlemish in the scene, but about (-3, 90) after the turn.
      const tagZelPoint from = pixel(source), to = pixel(target);
      photo_->Stamp(canvas, 1, 24, {from.x - to.x, from.y - to.y}, {to});
    }
    // The speck must stand out before it is removed, or the later check that it has gone would
    // prove nothing.
    ASSERT_LT(SpotAt(canvas, kSpeck).peak, -12);
    ASSERT_EQ(ZelSetCopyStampMask(photo_->server, 0, 30), kOk);
    ASSERT_EQ(ZelApplyDustReduction(photo_->server, H(canvas), 0, pixel(kSpeck)), kOk);
    ASSERT_EQ(ZelEndCopyStampProcess(photo_->server), kOk);
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo_->server, 1), kOk);
    photo_->Brush({canvas}, 30, 0, {pixel(kPainted)});  // the first group brightens
    ASSERT_EQ(ZelEndCopyStampProcess(photo_->server), kOk);
  }

  bool edited_ = false;
};

INSTANTIATE_TEST_SUITE_P(, EverythingTogether, testing::ValuesIn(kCases),
                         [](const auto& row) { return row.param.name; });

}  // namespace

TEST_P(EverythingTogether, ShowsTheRetouchedSceneOnEveryRoad) {
  ExpectTheRetouchedScene(photo_->Develop());
  const tagZelSize size = photo_->Size(), half{size.width / 2, size.height / 2};
  {
    SCOPED_TRACE("half size");
    ExpectTheRetouchedScene(photo_->Develop(half));
  }
  {
    SCOPED_TRACE("preview");
    constexpr auto kPreview = kZelProcessSequenceType_FastPreview;
    // Both sizes below go on from this one picture, so the first continuation must leave it fit
    // for the second.
    const Picture first =
        photo_->Develop({LensShot::kWidth, LensShot::kHeight}, nullptr, nullptr, kPreview, kZelProcessLV_1st);
    ExpectTheRetouchedScene(photo_->GoOn(first, kPreview, kZelProcessLV_2nd, {}, size));
    ExpectTheRetouchedScene(photo_->GoOn(first, kPreview, kZelProcessLV_2nd, {}, half));
  }
  if (!GetParam().or3) return;
  SCOPED_TRACE("a smaller RAW size");
  Write(kZelPropertyRawSizeCode, 2u);
  // Must change with the size code: 60 pixels of the scene now span 48.75 of the photo.
  rawScale_ = 0.8125;
  ExpectTheRetouchedScene(photo_->Develop());
  photo_->SaveAndReopen();
  ExpectTheRetouchedScene(photo_->Develop());
}

TEST_P(EverythingTogether, IsTheSameSavedAndInTilesAndCanBeTakenBack) {
  const Picture whole = photo_->Develop();
  // The recipe saved here is also the one that ZelRevertRecipeToLastSaved brings back below.
  photo_->SaveAndReopen();
  const tagZelSize size = photo_->Size();
  const Rect frame = Rect::Of({size.width, size.height});
  constexpr int32_t kTileWidth = 151, kTileHeight = 133;  // their seams cross the stamps
  for (int32_t y = 0; y < frame.height; y += kTileHeight)
    for (int32_t x = 0; x < frame.width; x += kTileWidth) {
      const tagZelRect tile = frame.Intersect({x, y, kTileWidth, kTileHeight}).Record();
      // 257 is one step of 8 bits in a 16-bit sample. Tiles may differ by that much, while the
      // whole picture must match exactly.
      EXPECT_LE(Farthest(photo_->Part(tile), whole, {x, y}), 257) << x << ", " << y;
    }
  EXPECT_EQ(Farthest(photo_->Develop(), whole), 0);

  ASSERT_EQ(ZelRevertRecipeToCaptured(photo_->server), kOk);
  EXPECT_EQ(Farthest(photo_->Develop(), unedited_), 0);
  ASSERT_EQ(ZelRevertRecipeToLastSaved(photo_->server), kOk);
  EXPECT_EQ(Farthest(photo_->Develop(), whole), 0);
}

TEST_P(EverythingTogether, AlsoWithTheBlurOfTheLensTakenOut) {
  const Picture blurred = photo_->Develop();
  Write(kZelPropertyRestorationAmount, 80.0);
  Switch(kZelPropertyRestorationAmount, true);
  photo_->SaveAndReopen();
  const Picture whole = photo_->Develop();
  ExpectTheRetouchedScene(whole);
  EXPECT_GT(Farthest(whole, blurred), 2 * 257);
  for (const tagZelFPoint& place : {kCopy, kSpeck}) {
    // The left edge passes 3 pixels from the place and the lower edge 5, so taking out the blur
    // needs pixels from outside the tile.
    const tagZelRect tile{ToInt(Shown(place).x) - 3, ToInt(Shown(place).y) - 40, 50, 45};
    EXPECT_LE(Farthest(photo_->Part(tile), whole, {tile.x, tile.y}), 257) << place.x;
  }
}

TEST_P(EverythingTogether, LosesNoSettingAmongTheOthers) {
  photo_->SaveAndReopen();
  const Picture whole = photo_->Develop();
  // One setting at a time is taken back and must change some sample by more than two 8-bit steps,
  // so a setting that the others had silenced would fail. The saved recipe is restored before the
  // next one.
  for (const ZelPropertyID id : {kZelPropertyLooksetID, kZelPropertyLuminanceNoiseReduction,
                                 kZelPropertyChrominanceNoiseReduction, kZelPropertyShadow, kZelPropertyAutoBrightness,
                                 kZelPropertyVignettingCorrection, kZelPropertyChromaticAberrationCorrection}) {
    SCOPED_TRACE(testing::Message() << std::hex << id);
    ASSERT_EQ(ZelRevertRecipeItemToCaptured(photo_->server, id), kOk);
    EXPECT_GT(Farthest(photo_->Develop(), whole), 2 * 257);
    ASSERT_EQ(ZelRevertRecipeToLastSaved(photo_->server), kOk);
  }
  EXPECT_EQ(Farthest(photo_->Develop(), whole), 0);
}
