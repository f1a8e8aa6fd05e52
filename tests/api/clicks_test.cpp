// A host clicks into a picture, and the clicked place turns grey.
#include <functional>
#include <memory>
#include <optional>

#include "base/fpoint.h"
#include "property/setting_rules.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/api/patch_photo.h"

using namespace zel;
using namespace zel::test;

namespace {
// The tests open made-up photos, click at a known place and look at what the click gives. A click
// alone changes nothing: it fills a recipe with a white balance, and the place turns grey once
// that recipe is handed to a photo, which is then developed again. Some tests check the colour
// that comes out, others compare the sample that the click stores in the recipe, which should not
// depend on the picture shown. The histogram of RAW data is checked alongside, since it reads the
// same pictures.
struct Clicks : Started {};
}  // namespace

TEST_F(Clicks, IntoRawDataMakeThePlaceGrey) {
  const ColourChart chart(640, 480);
  const auto file = Or2Photo(ShotOf(chart.width, chart.height), MosaicOf(chart.photo, chart.width, chart.height)).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  // Ends after decoding, so what is clicked is still the mosaic of the sensor and not a picture
  // with three colours.
  const auto mosaic = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_Decode);
  ASSERT_TRUE(mosaic);
  ASSERT_EQ(mosaic->colorModel, static_cast<uint32_t>(kZelColorModel_Mosaic));

  std::vector<double> bins(17);
  EXPECT_EQ(ZelCalculateRawHistogram(photo.server, 0, HandleOf(mosaic.get()), 17, bins.data()), kZelError_None);
  EXPECT_GT(*std::ranges::max_element(bins), 0);

  // A patch with a colour, then one that is grey already.
  for (const uint32_t column : {6u, 1u}) {
    SCOPED_TRACE(column);
    // Columns are 80 pixels wide, and the click goes to the middle: 6 * 80 + 40 = 520, and 1 * 80
    // + 40 = 120.
    const tagZelPoint place{static_cast<int32_t>(column * 80 + 40), 280};
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetClickWhiteBalanceRecipe(photo.server, place, 0, HandleOf(mosaic.get()), recipe), kZelError_None);
    ASSERT_EQ(ZelSetRecipe(recipe, photo.server), kZelError_None);
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    // Dividing by 257 turns 16 bits into codes up to 255, so the tolerance of 3 is in such codes.
    const auto at = [&](uint32_t c) { return image->Samples<uint16_t>(c)[place.y][place.x] / 257.0; };
    EXPECT_NEAR(at(0), at(1), 3);
    EXPECT_NEAR(at(2), at(1), 3);
  }
}

// A click in the photo of one camera gives a balance that must fit the photos of the others too.
// It therefore has to describe the light and not the raw values of one sensor.
TEST_F(Clicks, MakeTheSameLightGreyForEveryCamera) {
  const Colours patches = {{150, 120, 90}, {80, 120, 160}, {120, 120, 120}};  // a grey in three lights
  // The sensors differ in how strongly they answer to red and blue. The same sensor must go into
  // the shot and into its mosaic, or the file would contradict itself.
  constexpr Sensor kSensors[] = {{}, {.red = 2300, .blue = 1400}, {.red = 1800, .blue = 1900}};
  const std::vector<uint16_t> pixels = PatchPixels(patches);
  // The pointers keep the opened photos in their place while the vector grows.
  std::vector<std::unique_ptr<OpenedPhoto>> photos;
  for (const Sensor& sensor : kSensors) {
    const ShotOptions shot = ShotOf(static_cast<uint32_t>(patches.size()) * kPatchSide, kPatchSide, sensor);
    const auto file = Or2Photo(shot, MosaicOf(pixels, shot.width, shot.height, sensor)).bytes;
    photos.push_back(std::make_unique<OpenedPhoto>(std::string(file.begin(), file.end()), "photo.or2"));
  }
  for (const auto& clicked : photos)
    for (size_t i = 0; i < patches.size(); ++i) {
      const tagZelPoint place{static_cast<int32_t>(i * kPatchSide + kPatchSide / 2), kPatchSide / 2};
      Handle recipe;
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      // From the second round on, the clicked photo carries the balance of an earlier click, as it
      // is among those that get the recipe. The new click must not be misled by it. The developed
      // picture lives until the end of this statement, which is long enough for the call.
      ASSERT_EQ(ZelGetClickWhiteBalanceRecipe(clicked->server, place, 0, HandleOf(clicked->Develop().get()), recipe),
                kZelError_None);
      for (const auto& photo : photos) {
        ASSERT_EQ(ZelPasteRecipe(recipe, photo->server), kZelError_None);
        // Just the clicked patch is checked: the other two stand for other lights and keep a tint.
        const Colour grey = PatchesOf(photo->Develop(), patches.size())[i];
        EXPECT_LT(grey.Chroma(), 1.5) << grey << ", light " << i;
      }
    }
}

// What filled the sensor has no colour left: such a sample would tint all the rest.
TEST_F(Clicks, PassOverWhatFilledTheSensor) {
  const Colours patches = {{120, 120, 120}, {255, 255, 255}, {150, 120, 90}};
  // Three limits of a sensor: without a black level, with one, and a camera whose raw values
  // already end at 13120.
  constexpr struct {
    uint16_t black, full;
    uint32_t camera;  // 0: the sample camera
  } kSensors[] = {{0, 16383, 0}, {512, 16383, 0}, {0, 13120, 47}};
  for (const auto& [black, full, camera] : kSensors) {
    SCOPED_TRACE(testing::Message() << "camera " << camera << ", black " << black);
    ShotOptions shot = ShotOf(3 * kPatchSide, kPatchSide, {.black = black});
    // With another model the maker notes of the sample camera no longer fit, so they are emptied.
    if (camera != 0) shot.modelID = GetModelIdFromIndex(camera), shot.moreMakerNote = {};
    auto mosaic = MosaicOf(PatchPixels(patches), shot.width, shot.height, {.black = black});
    // Writes the highest raw value into the middle patch. Per pixel, i % shot.width is the column,
    // and divided by kPatchSide it gives the patch, so 1 is the lamp.
    for (uint32_t i = 0; i < mosaic.size(); ++i)
      if (i % shot.width / kPatchSide == 1) mosaic[i] = full;
    const auto file = Or2Photo(shot, mosaic).bytes;
    const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
    // In the middle of the lamp the balance stays that of the shot; at its edge what lies beside it becomes grey.
    for (const auto& [place, grey] : {std::pair{3 * kPatchSide / 2, 0}, {2 * kPatchSide - 4, 2}}) {
      Handle recipe;
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      ASSERT_EQ(ZelGetClickWhiteBalanceRecipe(photo.server, {static_cast<int32_t>(place), kPatchSide / 2}, 0,
                                              HandleOf(photo.Develop().get()), recipe),
                kZelError_None);
      // Replacing removes what the click before left in the photo, so the two places do not
      // influence each other.
      ASSERT_EQ(ZelReplaceRecipe(recipe, photo.server), kZelError_None);
      const Colour found = PatchesOf(photo.Develop(), patches.size())[static_cast<size_t>(grey)];
      EXPECT_LT(found.Chroma(), 1.5) << found;
    }
  }
}

namespace {

using laws::Picture;
using laws::ScenePhotos;

// A picture that a host may show while the user clicks.
struct Shown {
  const char* name;
  kZelProcessSequenceType sequence;
  // The picture is asked for at the size of the photo divided by this, so 4 gives a quarter of the
  // width and of the height.
  uint32_t divisor = 1;
  bool finished = false;  // by the second level
  // Makes another picture out of the developed one, as a host might before showing it. Left empty,
  // the picture is shown as it was made.
  std::function<ZelError(ZelHandle from, ZelHandle* to)> change = {};
};

// Built once, on the first call. The mosaic comes first, so it is the one that sets the sample
// which the other pictures must match.
const std::vector<Shown>& EveryPicture() {
  static const std::vector<Shown> pictures = {
      {"mosaic", kZelProcessSequenceType_Decode},
      {"develop", kZelProcessSequenceType_Normal},
      {"small develop", kZelProcessSequenceType_Normal, 4},
      {"turned", kZelProcessSequenceType_Normal, 1, false,
       [](ZelHandle from, ZelHandle* to) { return ZelRotateImage(from, 90, 0, 0, nullptr, to); }},
      {"cut", kZelProcessSequenceType_Normal, 1, false,
       [](ZelHandle from, ZelHandle* to) {
         // The place is still told in the whole picture. In an unturned photo the clicked row 156
         // lies below the rows 50 to 113 that this cut keeps, and the click must find the same
         // colour nonetheless.
         return ZelPartialImage(from, {100, 50, 64, 64}, to);
       }},
      {"cut mosaic", kZelProcessSequenceType_Decode, 1, false,
       [](ZelHandle from, ZelHandle* to) {
         return ZelPartialImage(from, {100, 50, 64, 64}, to);
       }},
      {"preview", kZelProcessSequenceType_FastPreview},
      {"small preview", kZelProcessSequenceType_FastPreview, 4},
      {"finished preview", kZelProcessSequenceType_FastPreview, 2, true},
      {"half preview", kZelProcessSequenceType_FastHalfPreview, 2},
      {"large half preview", kZelProcessSequenceType_FastHalfPreview},
      {"finished half preview", kZelProcessSequenceType_FastHalfPreview, 4, true},
  };
  return pictures;
}

// Runs once for each photo of the scene, and the parameter is its index. The helpers take places
// as they were captured and translate them for the present recipe, so the test can turn the photo
// and still click the same spot.
struct ClicksOnEveryPicture : Started, testing::WithParamInterface<size_t> {
  const laws::Photo file = ScenePhotos()[GetParam()].Take();
  // Optional because the photo can be opened only after Started has set up, and has to be closed
  // before Started takes it down again. A plain member would be made too early and destroyed too
  // late.
  std::optional<OpenedPhoto> opened;

  void SetUp() override {
    Started::SetUp();
    opened.emplace(file.bytes, file.fileName);
  }
  void TearDown() override {
    // Must come before Started::TearDown, in the reverse order of SetUp.
    opened.reset();
    Started::TearDown();
  }

  // Makes the picture that the host shows and gives the caller a reference to it. The steps are
  // the first picture, the second level if asked for, and then the change.
  void Show(const Shown& shown, ZelHandle* image) const {
    const tagZelSize whole = opened->Size(), size{whole.width / shown.divisor, whole.height / shown.divisor};
    // The comparison relies on the order of the enumeration: the fast sequences come from
    // FastPreview on and are made in two levels, while decoding and the normal sequence are made
    // in one go.
    const bool levels = shown.sequence >= kZelProcessSequenceType_FastPreview;
    Handle first, finished;
    ASSERT_EQ(ZelProcessImageEx(opened->server, kZelImageSrc_FullView, shown.sequence,
                                levels ? kZelProcessLV_1st : kZelProcessLV_All, {}, size, nullptr, &first),
              kZelError_None);
    if (shown.finished) {
      ASSERT_EQ(ZelProcessImageWithImageEx(opened->server, first, shown.sequence, kZelProcessLV_2nd, {}, size, nullptr,
                                           &finished),
                kZelError_None);
    }
    const ZelHandle made = shown.finished ? finished : first;
    if (shown.change) {
      ASSERT_EQ(shown.change(made, image), kZelError_None);
    } else {
      // The handles in this function give up their references when it ends, so the caller needs
      // one of its own. A change needs no such step, as it makes a new picture.
      ZelRetain(made);
      *image = made;
    }
  }
  // The places are those of the captured picture.
  tagZelPoint PlaceOf(tagZelFPoint captured) const {
    // The answer depends on the orientation that is set at the moment, so the place must be
    // converted again after each turn. Fractions of a pixel are cut off.
    tagZelFPoint place{};
    EXPECT_EQ(ZelConvertAtCapturePointToRecipePoint(opened->server, captured, &place), kZelError_None);
    return {static_cast<int32_t>(place.x), static_cast<int32_t>(place.y)};
  }
  ZelError Click(ZelHandle shown, tagZelFPoint captured, ZelHandle recipe) const {
    return ZelGetClickWhiteBalanceRecipe(opened->server, PlaceOf(captured), 0, shown, recipe);
  }
  // Develops the photo anew at full size, so it shows the balance that is set now and not the
  // picture that was clicked.
  std::array<double, 3> ColourAt(tagZelFPoint captured) const {
    Handle image;
    Show({"", kZelProcessSequenceType_Normal}, &image);
    const Picture picture = Picture::Of(image);
    const tagZelPoint at = PlaceOf(captured);
    return {picture.At(at.x, at.y, 0), picture.At(at.x, at.y, 1), picture.At(at.x, at.y, 2)};
  }
};
// The tests carry the names of the photos, and the end of the range is not part of it.
INSTANTIATE_TEST_SUITE_P(, ClicksOnEveryPicture, testing::Range(size_t{0}, ScenePhotos().size()),
                         [](const auto& row) { return ScenePhotos()[row.param].name; });

}  // namespace

TEST_P(ClicksOnEveryPicture, MakeTheClickedPlaceGrey) {
  constexpr tagZelFPoint kGrey{224, 156}, kBluish{160, 156};  // patches of the scene, and their green
  constexpr double kGreenOfGrey = 128, kGreenOfBluish = 175;
  // Clicks need the data of the sensor, and the infrared photo is refused although it is a RAW
  // file.
  const bool canClick = file.Has(laws::kRaw) && file.name != std::string_view("Infrared");
  uint32_t possible = 9;
  ASSERT_EQ(ZelCanClickWhiteBalance(opened->server, &possible), kZelError_None);
  ASSERT_EQ(possible, canClick ? 1u : 0u);
  // The engine must not just say that a click is impossible, it must also refuse one that is tried
  // anyway.
  if (!possible) {
    Handle image, recipe;
    Show({"", kZelProcessSequenceType_Normal}, &image);
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    EXPECT_EQ(Click(image, kGrey, recipe), kZelError_NotSupported);
    return;
  }
  for (const auto& [place, wanted] : {std::pair{kBluish, kGreenOfBluish}, {kGrey, kGreenOfGrey}}) {
    using Sample = std::array<uint32_t, 5>;
    // Starts empty for each of the two places. The first picture, an unturned mosaic, fills it,
    // and the remaining pictures in both orientations are compared with it.
    std::optional<Sample> expected;
    for (const uint32_t orientation : {0u, 90u}) {
      ASSERT_EQ(Set(opened->server, kZelPropertyOrientation, orientation), kZelError_None);
      for (const Shown& shown : EveryPicture()) {
        SCOPED_TRACE(testing::Message() << shown.name << ", turned by " << orientation);
        Handle image, recipe;
        Show(shown, &image);
        ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
        ASSERT_EQ(Click(image, place, recipe), kZelError_None);
        const auto sample = Get<Sample>(recipe, kZelPropertyClickWhiteBalanceSample);
        if (!expected) {
          expected = sample;
          // A shift that the user made before would tint the place. After the recipe of the click
          // is set, the place must be grey all the same, and as bright as before.
          ASSERT_EQ(Set(opened->server, kZelPropertyTemperatureShift, 5.0), kZelError_None);
          ASSERT_EQ(ZelSetRecipe(recipe, opened->server), kZelError_None);
          const auto [red, green, blue] = ColourAt(place);
          EXPECT_NEAR(red, green, 2);
          EXPECT_NEAR(blue, green, 2);
          EXPECT_NEAR(green, wanted, 2);
        }
        // One percent of the value is allowed, so 1000 may differ by 10, and a zero has to match
        // exactly. The later pictures are developed with the balance of the first click, so this
        // also shows that the sample does not depend on the balance in force.
        for (size_t i = 0; i < sample.size(); ++i) EXPECT_NEAR(sample[i], (*expected)[i], 0.01 * sample[i]);
      }
    }
  }
}

// Its colours are read from a picture of their own, which has neither the curves nor the colours of the host.
TEST_F(Clicks, FindTheColoursWhereThePhotoShowsThem) {
  for (const char* name : {"Jpeg", "Or2", "RetouchedJpeg"}) {
    SCOPED_TRACE(name);
    laws::Host host(laws::PhotoNamed(name));
    // Takes a sequence through both of its levels, the second one starting from the picture of the
    // first.
    const auto inTwoLevels = [&](kZelProcessSequenceType sequence) {
      Handle first, second;
      EXPECT_EQ(
          ZelProcessImageEx(host.server(), kZelImageSrc_FullView, sequence, kZelProcessLV_1st, {}, {}, nullptr, &first),
          kZelError_None);
      EXPECT_EQ(ZelProcessImageWithImageEx(host.server(), first, sequence, kZelProcessLV_2nd, {}, {}, nullptr, &second),
                kZelError_None);
      return Picture::Of(second);
    };
    // Turned and slightly rotated, so that a picture for clicks that missed one of these steps
    // would have its colours in other places.
    EXPECT_EQ(Set(host.server(), kZelPropertyOrientation, 90u), kZelError_None);
    EXPECT_EQ(Set(host.server(), kZelPropertyFineRotation, 5.0), kZelError_None);
    // Taken after the rotations but before the curves and colours, since those are what the
    // picture for clicks has to leave out.
    const Picture shown = inTwoLevels(kZelProcessSequenceType_FastPreview);
    for (const laws::Setting& setting : laws::Settings()) {
      // Other settings are passed over, as they might rightly change the picture for clicks too.
      if (std::ranges::count(kCurvesAndColours, setting.id) == 0) continue;
      EXPECT_EQ(host.Write(setting, setting.values[0]), kZelError_None) << setting.name;
    }
    EXPECT_EQ(Set(host.server(), kZelPropertyToneCurveBrightness, 40.0), kZelError_None);
    // Equal pictures mean that the sequence for clicks follows the geometry of the host and
    // ignores the curves and colours that were just set.
    EXPECT_TRUE(laws::AreSame(inTwoLevels(kZelProcessSequenceType_RGBClick), shown));
  }
}

TEST_F(Clicks, CountInEachSizeOfThePhoto) {
  const laws::Photo& file = laws::PhotoNamed("Or3");  // has RAW sizes, and a colour of its own at each place
  const OpenedPhoto photo(file.bytes, file.fileName);
  // Developed once, before the size and the orientation change, and used for the clicks that
  // follow. The place is told in the size chosen by the index, not in this picture.
  const auto image = photo.Develop();
  // The order has to match the index given to the click: 0 is the trimmed size, 3 the DCF
  // thumbnail.
  constexpr ZelPropertyID kSizes[] = {kZelPropertyTrimmedSize, kZelPropertyThumbnailSize, kZelPropertyPreviewSize,
                                      kZelPropertyDCFThumbnailSize};
  using Sample = std::array<uint32_t, 5>;
  std::optional<Sample> expected;
  for (const uint32_t rawSize : {1u, 2u, 3u}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, rawSize), kZelError_None);
    for (const uint32_t orientation : {0u, 180u}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
      for (uint32_t trimIndex = 0; trimIndex < std::size(kSizes); ++trimIndex) {
        SCOPED_TRACE(testing::Message() << "RAW size " << rawSize << ", turned by " << orientation << ", "
                                        << trimIndex);
        const auto size = Get<tagZelSize>(photo.server, kSizes[trimIndex]);
        // The same spot of the scene in both orientations. In a size of 160 by 120 it is at 40, 90
        // upright, and half a turn moves it to 120, 30.
        const double x = orientation == 0 ? 0.25 : 0.75, y = 1 - x;
        const tagZelPoint place{static_cast<int32_t>(size.width * x), static_cast<int32_t>(size.height * y)};
        Handle recipe;
        ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
        ASSERT_EQ(ZelGetClickWhiteBalanceRecipe(photo.server, place, trimIndex, HandleOf(image.get()), recipe),
                  kZelError_None);
        const auto sample = Get<Sample>(recipe, kZelPropertyClickWhiteBalanceSample);
        if (!expected) expected = sample;
        // The tolerance is ten percent, since one pixel of a thumbnail covers a larger part of the
        // photo than one of the trimmed size.
        for (size_t i = 0; i < sample.size(); ++i) EXPECT_NEAR(sample[i], (*expected)[i], 0.1 * sample[i]);
      }
    }
  }
}

TEST_F(Clicks, BesideThePictureCountAsItsEdge) {
  const laws::Photo& file = laws::PhotoNamed("Or3");
  const OpenedPhoto photo(file.bytes, file.fileName);
  const auto image = photo.Develop();
  using Sample = std::array<uint32_t, 5>;
  for (uint32_t shownPicture = 0; shownPicture < 4; ++shownPicture) {
    SCOPED_TRACE(shownPicture);
    // Clicks in row 20 and returns the sample, so that places beside the picture can be compared
    // with the one on its edge.
    const auto sampleAt = [&](int32_t x) {
      Handle recipe;
      EXPECT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      EXPECT_EQ(ZelGetClickWhiteBalanceRecipe(photo.server, {x, 20}, shownPicture, HandleOf(image.get()), recipe),
                kZelError_None);
      return Get<Sample>(recipe, kZelPropertyClickWhiteBalanceSample);
    };
    for (const int32_t x : {-2, -3, -4}) EXPECT_EQ(sampleAt(x), sampleAt(0)) << x;
    // -1 is not one pixel beside the picture but a value with a meaning of its own. The expected
    // sample has 14 in front and zeros in the other four places.
    EXPECT_EQ(sampleAt(-1), (Sample{14})) << "no place: the balance becomes automatic";
  }
}

// The histogram has to show the same light whether it is given the mosaic or the first level of a
// preview.
TEST_F(Clicks, AndHistogramsTakeTheLightOfTheSensor) {
  const auto& scenes = laws::ScenePhotos();
  const std::string reduced = std::ranges::find(scenes, std::string_view("SmallRaw"), &laws::ScenePhoto::name)->write();
  // An even grey gives one clear peak. The reduced RAW file is the second case, as its data are
  // not those of the full sensor.
  for (const std::string& file : {PatchFile(Colours(6, {118, 118, 118})), reduced}) {
    const OpenedPhoto photo(file, "photo.or2");
    // Returns the index of the fullest bin. Ten bins to a stop make the allowed difference of 1 a
    // tenth of a stop.
    const auto peak = [&](const ZelRef<CZelImage>& image) {
      std::vector<double> bins(170);  // ten to a stop
      EXPECT_EQ(ZelCalculateRawHistogram(photo.server, 0, HandleOf(image.get()), 170, bins.data()), kZelError_None);
      return std::ranges::max_element(bins) - bins.begin();
    };
    const auto decoded = peak(photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_Decode));
    for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastHalfPreview})
      EXPECT_NEAR(peak(photo.Develop({}, nullptr, nullptr, sequence, kZelProcessLV_1st)), decoded, 1);
    std::vector<double> bins(17);
    // A finished picture no longer holds the light of the sensor, so it is refused instead of
    // being counted wrongly.
    EXPECT_EQ(ZelCalculateRawHistogram(photo.server, 0, HandleOf(photo.Develop().get()), 17, bins.data()),
              kZelError_NotSupported);
  }
}
