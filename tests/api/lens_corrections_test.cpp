// Vignetting, distortion and colour fringes as a host gets them corrected. The truth is the scene in front of the lens.
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"
#include "tests/api/lens_scenes.h"
#include "tests/support/lossless_frame.h"

using namespace zel;
using namespace zel::test;

namespace {

using LensCorrections = Started;

// No correction is switched on by the host here: it has to follow from what the file says, upright
// and turned, whole and in part.
TEST_F(LensCorrections, AFlatFieldComesBackEvenAsTheCameraSetIt) {
  // Some cameras record less than they mean for lens 4153.
  for (const auto& [camera, lens] :
       {std::pair{0u, 1u}, {68u, 1u}, {94u, 1u}, {100u, 1u}, {46u, 4153u}, {57u, 4153u}, {58u, 4153u}, {64u, 4153u}}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera << ", lens " << lens);
    LensShot shot = AsCorrectedByCamera(FlatField, camera);
    shot.record.lensId = lens;
    const LensPhoto photo(shot);
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasLensData), 1u);
    for (const auto& [orientation, degrees] : {std::pair{0u, 0.0}, {90u, 0.0}, {270u, 5.0}}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, degrees), kZelError_None);
      // Under a fine turn the border is left out of the measure: 48 pixels at full size and 48 / 2
      // = 24 at half, which is the same strip of the scene.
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
  // The middle of pixel 5, 5 is at 5.5, 5.5. From the middle of the picture at 256, 192 that is
  // 250.5 across and 186.5 down. Turned into millimetres and divided by 21.635, this is the radius
  // that Light() takes.
  const double corner = LensShot::kOptics.Light(std::hypot(250.5, 186.5) * LensShot::kMillimetres / 21.635);
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, corner, 0.01);
  photo.Switch(kZelPropertyVignettingCorrection, true, 50);
  // An amount of 50 gives back half of what was lost: a corner at 0.6 would come to (1 + 0.6) / 2
  // = 0.8.
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, (1 + corner) / 2, 0.01);
  photo.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(photo.See({.fast = true})), 0.02);
  photo.Switch(kZelPropertyVignettingCorrection, false);
  // The corner must be as dark as at the start, so nothing of the earlier corrections may linger
  // in the photo.
  EXPECT_NEAR(photo.See().At(5, 5) / kGrey, corner, 0.01);
}

// Of these lenses the camera records less than it means.
TEST_F(LensCorrections, AFlatFieldIsEvenAtTheFullAmountOfAHost) {
  LensDataRecord record = LensDataRecord::Of(LensShot::kOptics);
  // The first number of a key is the lens, so this record serves the shot with lens 508 below.
  record.key[0] = 508;
  const auto block = LensDataBlock({{.key = {2, 0, 50}}, record});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  // The two lenses get their data in different ways: 4153 from the points in its file, 508, whose
  // file has none, from the block of the host.
  for (const auto& [lens, camera, withPoints] : {std::tuple{4153u, 46u, true}, {508u, 0u, false}}) {
    LensShot shot{.scene = FlatField, .camera = camera};
    shot.record.lensId = lens, shot.record.withPoints = withPoints;
    const LensPhoto photo(shot);
    // Proves that there is something to correct; without it the check below would also pass for a
    // field that was even from the start.
    EXPECT_GT(Unevenness(photo.See()), 0.4) << lens;
    photo.Switch(kZelPropertyVignettingCorrection, true);
    EXPECT_LT(Unevenness(photo.See()), 0.02) << lens;
  }
}

TEST_F(LensCorrections, ThumbnailsCountInTheirOwnPixels) {
  LensShot shot = AsCorrectedByCamera(FlatField);
  shot.bordered = false;
  EXPECT_LT(Unevenness(LensPhoto(shot).See({.source = kZelImageSrc_Thumbnail})), 0.04);
  // An edge that the lens has moved by two pixels of the thumbnail.
  shot.scene = [](double x, double) { return kGrey + 0.1 * std::tanh((x - 232) / 24); };
  // A pixel of the thumbnail spans 8 of the photo. The one read here has its middle at 28.5 * 8 =
  // 228 from the centre, on the steep part of the edge at 232. A place wrong by a single thumbnail
  // pixel would change the value by about 0.03, well over the limit of 0.012.
  const Light light = LensPhoto(shot).See({.source = kZelImageSrc_Thumbnail});
  // The edge runs straight down the scene, so a row at the top and the middle row must show the
  // same value.
  for (const int32_t y : {1, light.height / 2})
    EXPECT_NEAR(light.At(light.width / 2 + 28, y), shot.scene(8 * (light.width / 2 + 28.5 - light.width / 2.0), 0),
                0.012)
        << y;
}

TEST_F(LensCorrections, AThumbnailIsTheSameBeforeAndAfterADevelop) {
  LensShot shot = AsCorrectedByCamera(Dots);
  for (const bool or3 : {false, true}) {
    shot.or3 = or3;
    // Each format gets a photo of its own, so that the first thumbnail is taken before any develop
    // has left something behind.
    const LensPhoto photo(shot);
    const Light thumbnail = photo.See({.source = kZelImageSrc_Thumbnail});
    photo.See();  // makes the table for fringes, which small pictures go without
    // Equal to the last bit, not within a limit: both thumbnails must have gone the same way.
    EXPECT_EQ(photo.See({.source = kZelImageSrc_Thumbnail}), thumbnail) << "OR" << (or3 ? 3 : 2);
  }
}

TEST_F(LensCorrections, AGridComesBackStraightAndWithoutFringes) {
  for (const uint32_t camera : {0u, 94u, 100u}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera);
    const LensPhoto photo(AsCorrectedByCamera(Dots, camera));
    for (const auto& [orientation, degrees] : {std::pair{0u, 0.0}, {90u, 0.0}, {180u, -4.0}}) {
      SCOPED_TRACE(testing::Message() << "turned by " << orientation + degrees);
      ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertyFineRotation, degrees), kZelError_None);
      // Turned by 90 degrees the picture stands upright, so it gets a part of its own, which
      // reaches down to row 262 + 180 = 442.
      const tagZelRect part = orientation == 90 ? tagZelRect{20, 262, 160, 180} : kPart;
      for (const Request& request :
           {Request{}, Request{1, part}, Request{.fast = true}, Request{2}, Request{2, part}}) {
        const Misses misses = MissesOf(photo, request, orientation + degrees);
        EXPECT_LT(misses.place, 0.5) << "1/" << request.divisor << " of " << request.part.width;
        // Fringes are corrected at full size only, so at half size the colours are not measured.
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
    // Without darkening the dots are equally bright everywhere, and only their places and colours
    // tell.
    optics.bulge = bulge, optics.darkening = 0;
    const LensPhoto photo(LensShot{Dots, optics});
    const Misses asShot = MissesOf(photo);
    EXPECT_GT(asShot.place, 5);
    EXPECT_GT(asShot.colour, 1.2);
    photo.Switch(kZelPropertyDistortionCorrection, true);
    // Straightening a barrel, with a bulge below 0, pushes the corners outwards and widens the
    // picture. A pincushion must not widen it.
    EXPECT_EQ(photo.Size().width > LensShot::kWidth, bulge < 0);
    EXPECT_LT(MissesOf(photo).place, 0.5);
    // The fringes must outlast the correction of the distortion: each of the two is switched on
    // its own.
    EXPECT_GT(MissesOf(photo).colour, 1.4);
    photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
    EXPECT_LT(MissesOf(photo).colour, 0.5);
    photo.Switch(kZelPropertyDistortionCorrection, true, 50);
    // At 50 about half of the misplacement must be left, compared with what was measured before
    // any correction.
    EXPECT_NEAR(MissesOf(photo).place, asShot.place / 2, 0.7);
  }
}

TEST_F(LensCorrections, FringesThatTheLensDataLackAreSetByHand) {
  LensShot shot{Dots, {.redShift = 0.13, .blueShift = -0.1}};
  // The lens still draws its fringes, but the record no longer tells of them. That is why the
  // switch alone leaves them at more than 1.4.
  shot.record.optics = {};
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyChromaticAberrationCorrection, true);
  EXPECT_GT(MissesOf(photo).colour, 1.4);
  // The amounts count in hundredths of the shift: 0.13 for red is undone by 13, -0.1 for blue by
  // -10.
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
    // At this raw size the sides are halved, so the dots are looked for at 0.5 of their places.
    // The limit for colour is halved too, from 0.5 at full size to 0.25.
    const Misses misses = MissesOf(dots, {}, 0, {}, 0.5);
    EXPECT_LT(misses.place, 0.5);
    EXPECT_LT(misses.colour, 0.25);
  }
}

TEST_F(LensCorrections, FollowASensorThatMoved) {
  constexpr tagZelPoint kAxis{90, -50};
  LensShot shot{.camera = 102, .axis = {kAxis.x, kAxis.y}};
  // The axis goes in twice: into the shot, which is drawn about it, and into the record, which
  // tells of it. Corrected about the middle of the picture, the dots would miss.
  shot.record.centres = {{kAxis, kAxis, kAxis, {}}};
  ExpectCorrectedAboutItsAxis(shot);
}

// A fast preview corrects fringes in its first level, which lies as on the sensor, and the rest in its second.
TEST_F(LensCorrections, PreviewsGetThemInTwoLevels) {
  const LensPhoto photo(AsCorrectedByCamera(Dots));
  const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  ASSERT_TRUE(first);
  Handle second;
  // The second level works on the image of the first and cuts the part from it. 180 x 160 is asked
  // for so that its pixels can be laid one by one on those of the normal picture.
  ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), kZelProcessSequenceType_FastPreview,
                                       kZelProcessLV_2nd, kPart, {180, 160}, nullptr, &second),
            kZelError_None);
  const Light preview(*As<CZelImage>(ObjectOf(second))), normal = photo.See({1, kPart});
  ASSERT_EQ(preview.width, normal.width);
  double worst = 0;
  // Keeps the largest relative difference of any pixel and channel, so a fringe at a single dot is
  // enough to fail.
  for (int32_t y = 0; y < normal.height; ++y)
    for (int32_t x = 0; x < normal.width; ++x)
      for (int32_t c = 0; c < 3; ++c) worst = std::max(worst, std::abs(preview.At(x, y, c) / normal.At(x, y, c) - 1));
  EXPECT_LT(worst, 0.05);
}

// A viewer that scrolls asks for a few columns, whose width it rounds; others want the photo wider than it is.
TEST_F(LensCorrections, PreviewsOfAFlatFieldAreEvenInAnyProportions) {
  const LensPhoto photo(AsCorrectedByCamera(FlatField));
  for (const uint32_t orientation : {0u, 90u}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyOrientation, orientation), kZelError_None);
    const auto [width, height] = Get<tagZelSize>(photo.server, kZelPropertyTrimmedSize);
    const auto right = static_cast<int32_t>(width), bottom = static_cast<int32_t>(height);
    // One first level serves all the cases below, as it does for a viewer that scrolls.
    const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
    ASSERT_TRUE(first);
    // Five columns at 27 / 100 would be 1.35 wide, but 1 is asked for, so width and height shrink
    // by different factors. The last two cases do this on purpose, with a quarter of one side and
    // half of the other.
    const struct {
      tagZelRect part;
      tagZelSize size;
    } cases[] = {{{right - 5, 0, 5, bottom}, {1, height * 27 / 100}},
                 {{0, bottom - 5, right, 5}, {width * 27 / 100, 1}},
                 {{0, 0, right, bottom}, {width / 4, height / 2}},
                 {{0, 0, right, bottom}, {width / 2, height / 4}}};
    for (const auto& [part, size] : cases) {
      Handle second;
      ASSERT_EQ(ZelProcessImageWithImageEx(photo.server, HandleOf(first.get()), kZelProcessSequenceType_FastPreview,
                                           kZelProcessLV_2nd, part, size, nullptr, &second),
                kZelError_None);
      const Light light(*As<CZelImage>(ObjectOf(second)));
      // The last corner is compared with the middle, since a radius reckoned with the wrong one of
      // the two scales is farthest off there.
      EXPECT_NEAR(light.At(light.width - 1, light.height - 1) / light.At(light.width / 2, light.height / 2), 1, 0.05)
          << size.width << " x " << size.height << " at " << orientation;
    }
  }
}

namespace {

// Puts a block of two records in place: an empty one with a key of its own, and one with the given
// optics under the usual key. It stays in force until another block replaces it. A failed ASSERT
// leaves only this function, and the calling test goes on.
void GiveLensData(const Optics& optics) {
  const auto block = LensDataBlock({{.key = {2, 0, 50}}, LensDataRecord::Of(optics)});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
}

}  // namespace

// Follows one photo through data that come, go and come back. The steps build on each other: what
// is saved in one is looked for after the next, so their order must stay.
TEST_F(LensCorrections, FilesWithoutPointsAreCorrectedFromTheHostsBlock) {
  LensShot shot{FlatField};
  shot.record.withPoints = false;
  LensPhoto flat(shot);
  EXPECT_EQ(Get<uint32_t>(flat.server, kZelPropertyHasLensData), 0u);
  // Neither the file nor the host has data yet, so the amount is refused.
  EXPECT_EQ(Set(flat.server, kZelPropertyVignettingCorrection, 100.0), kZelError_NotSupported);

  GiveLensData(LensShot::kOptics);
  // The photo that is already open gets the block by this refresh, while openedLater meets it on
  // opening. Both must then answer alike.
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(flat.server, kZelPropertyHasLensData), 1u);
  const LensPhoto openedLater(shot);
  // Walks through the ids by counting up, so the lens properties must stay next to each other
  // between these two.
  for (ZelPropertyID id = kZelPropertySubjectDistance; id <= kZelPropertyDiffractionCorrection; ++id) {
    uint32_t state = 0;
    EXPECT_EQ(ZelGetPropertyState(flat.server, id, &state), ZelGetPropertyState(openedLater.server, id, &state))
        << std::hex << id;
  }
  flat.Switch(kZelPropertyVignettingCorrection, true);
  EXPECT_LT(Unevenness(flat.See()), 0.02);

  shot.scene = Dots;
  // Here the shot itself asks for the corrections; nothing is switched on by the host, yet the
  // block has to serve them.
  shot.record.switchedOn = true;
  const Misses misses = MissesOf(LensPhoto(shot));
  EXPECT_LT(misses.place, 0.5);
  EXPECT_LT(misses.colour, 0.5);

  // A host may take its data back for a while; what was saved since the photo was opened must not go with them.
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  flat.Open("photo.or2");
  flat.Switch(kZelPropertyVignettingCorrection, true, 50);
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  // An empty block takes the data back. The call answers with this error even so, which is
  // expected here and wherever a test does the same.
  EXPECT_EQ(ZelSetQMLensData("", 0), kZelError_OutOfMemory);
  // Refreshed once without data and once with them: the saved 50 must get through the first of
  // these unharmed.
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  GiveLensData(LensShot::kOptics);
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  EXPECT_EQ(Get<double>(flat.server, kZelPropertyVignettingCorrection), 50);

  // Nor with a paste meanwhile, into the photo or into a copy of it.
  EXPECT_EQ(ZelSetQMLensData("", 0), kZelError_OutOfMemory);
  flat.Open("photo.or2");
  Handle copy, recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // The recipe is taken while there are no lens data, and pasted in that state. It must neither
  // wipe out the saved 50 nor hide it once the data are back.
  ASSERT_EQ(ZelGetFullRecipe(flat.server, recipe), kZelError_None);
  ASSERT_EQ(ZelCopyObject(flat.server, &copy), kZelError_None);
  for (const ZelHandle photo : {flat.server, ZelHandle(copy)}) ASSERT_EQ(ZelPasteRecipe(recipe, photo), kZelError_None);
  GiveLensData(LensShot::kOptics);
  for (const ZelHandle photo : {flat.server, ZelHandle(copy)}) {
    ASSERT_EQ(ZelRefreshEachResourceData(photo), kZelError_None);
    EXPECT_EQ(Get<double>(photo, kZelPropertyVignettingCorrection), 50);
  }

  GiveLensData({});  // no table of the earlier block may stay
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  // With a record that corrects nothing, the field must be as uneven as the lens left it, although
  // the correction is still switched on.
  EXPECT_GT(Unevenness(flat.See()), 0.4);
}

TEST_F(LensCorrections, SavedOnesOutlastAFirstReadInLimitedModeWithoutLensData) {
  LensShot shot{FlatField};
  shot.record.withPoints = false;
  GiveLensData(LensShot::kOptics);
  LensPhoto flat(shot);
  flat.Switch(kZelPropertyVignettingCorrection, true, 50);
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // Taken while the data are there, so the recipe holds the 50 that is pasted further down.
  ASSERT_EQ(ZelGetFullRecipe(flat.server, recipe), kZelError_None);

  EXPECT_EQ(ZelSetQMLensData("", 0), kZelError_OutOfMemory);
  flat.Open("photo.or2");
  // Limited mode has to come first, because the first read of the reopened photo must happen in
  // it. The second round also leaves the mode switched off for what follows.
  for (const uint32_t limited : {1u, 0u}) {
    ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof limited, &limited), kZelError_None);
    EXPECT_EQ(Get<uint32_t>(flat.server, kZelPropertyHasLensData), 0u);
  }
  ASSERT_EQ(ZelPasteRecipe(recipe, flat.server), kZelError_None);
  GiveLensData(LensShot::kOptics);
  ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
  // The recipe was pasted while there were no data; its amount must come to light as soon as they
  // are back.
  EXPECT_EQ(Get<double>(flat.server, kZelPropertyVignettingCorrection), 50);
}

TEST_F(LensCorrections, MadeAfterAPhotoWasSetBackAreKept) {
  LensPhoto flat(LensShot{FlatField});
  flat.Switch(kZelPropertyVignettingCorrection, true, 50);
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  // Three states are saved one after the other: 50, as shot, and 70. Only the last may count, and
  // the setting back between them must not swallow it.
  ASSERT_EQ(ZelRevertRecipeToCaptured(flat.server), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  flat.Switch(kZelPropertyVignettingCorrection, true, 70);
  ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
  // First asks the photo that is still open, then the same photo read anew from its file.
  for (const bool reopens : {false, true}) {
    SCOPED_TRACE(reopens);
    if (reopens) flat.Open("photo.or2");
    // Neither on nor off, so a call that leaves the variable untouched cannot pass for an answer.
    uint32_t isOn = 9;
    EXPECT_EQ(ZelGetPropertyState(flat.server, kZelPropertyVignettingCorrection, &isOn), kZelError_None);
    EXPECT_EQ(isOn, 1u);
    EXPECT_EQ(Get<double>(flat.server, kZelPropertyVignettingCorrection), 70);
  }
}

TEST_F(LensCorrections, OfAPhotoThatWasSetBackStayAwayUntilThatIsUndone) {
  LensShot shot{FlatField};
  shot.record.withPoints = false;
  // Set back only, set back and saved, set back and undone. In the first two the correction must
  // stay away, in the third it must return.
  for (const auto& [saves, undoes] : {std::pair{false, false}, {true, false}, {false, true}}) {
    SCOPED_TRACE(testing::Message() << (saves ? "saved" : "") << (undoes ? "undone" : ""));
    GiveLensData(LensShot::kOptics);
    LensPhoto flat(shot);
    flat.Switch(kZelPropertyVignettingCorrection, true, 50);
    ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);

    // The data are gone while the photo is set back, so this has to reach lens settings that
    // cannot be used at that moment.
    EXPECT_EQ(ZelSetQMLensData("", 0), kZelError_OutOfMemory);
    flat.Open("photo.or2");
    ASSERT_EQ(ZelRevertRecipeToCaptured(flat.server), kZelError_None);
    if (saves) {
      ASSERT_EQ(ZelCommitRecipe(flat.server), kZelError_None);
    }
    if (undoes) {
      // Called without a recipe, this undoes the setting back.
      ASSERT_EQ(ZelReplaceRecipe(nullptr, flat.server), kZelError_None);
    }
    GiveLensData(LensShot::kOptics);
    ASSERT_EQ(ZelRefreshEachResourceData(flat.server), kZelError_None);
    uint32_t isOn = 9;
    EXPECT_EQ(ZelGetPropertyState(flat.server, kZelPropertyVignettingCorrection, &isOn), kZelError_None);
    EXPECT_EQ(isOn, uint32_t{undoes});
    // 100 is what the amount reads after the photo was set back; 50 is the saved one, back again.
    EXPECT_EQ(Get<double>(flat.server, kZelPropertyVignettingCorrection), undoes ? 50 : 100);
  }
}

TEST_F(LensCorrections, TheHostsBlockIsReadWhereTheLensWasSet) {
  // Of all zoom positions, distances and apertures, the lens darkens at one of each only.
  LensDataRecord zoom = LensDataRecord::Of({.darkening = 0.5});
  zoom.key = {2, 0, 70, 24, 450};
  zoom.focals = {24, 35, 50, 70}, zoom.distances = {2000, 500, 200, 0};
  // Everywhere but at entry 1 of each list the table holds 8191, which means no darkening, so a
  // look at any neighbour would leave the field uneven. The capture keeps a copy of the function
  // that Of() made; calling zoom.vignetting itself from here would end up in this lambda again.
  zoom.vignetting = [there = zoom.vignetting](int focal, int distance, int aperture, int point) {
    return focal == 1 && distance == 1 && aperture == 1 ? there(focal, distance, aperture, point) : 8191;
  };
  LensShot shot = AsCorrectedByCamera(FlatField);
  shot.optics = {.darkening = 0.5};
  shot.record.lensId = 2, shot.record.withPoints = false;
  shot.record.shortest = 24, shot.record.longest = 70;
  // 35 mm is entry 1 of the focal lengths above, the one at which the lens darkens.
  shot.record.focalLength = 35, shot.record.aperture = 128, shot.record.distance = 200;
  // What is saved before there are data must not hide how the photo was shot.
  LensPhoto photo(shot);
  // Saved before the block is there, and thus without any knowledge of lens data.
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  // Both records begin with lens 2, so the right one has to be found by the rest of the key, with
  // its range from 24 to 70.
  const auto block = LensDataBlock({LensDataRecord{.key = {2, 0, 50}}, zoom});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  photo.Open("photo.or2");
  EXPECT_LT(Unevenness(photo.See()), 0.02);
}

TEST_F(LensCorrections, AFocalLengthToldByHandTakesThePlaceOfTheRecordedOne) {
  // The lens bulges at 14 mm only. There the shot was taken, although it says 12.
  LensDataRecord plain = LensDataRecord::Of({}), wide = LensDataRecord::Of({.bulge = -0.06});
  // The two records share their key and differ in marks[1], so the key alone does not decide
  // between them.
  plain.key = wide.key = {13, 0, 15, 8, 450};
  plain.marks[0] = wide.marks[0] = wide.marks[1] = 1;
  wide.focals = {8, 10, 12, 14};
  // Entry 3 is 14 mm. At the others the factor is 16384, which is one and moves nothing.
  wide.distortion = [there = wide.distortion](int focal, int distance, int aperture, int point) {
    return focal == 3 ? there(focal, distance, aperture, point) : 16384;
  };
  const auto block = LensDataBlock({plain, wide});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  LensShot shot{Dots, {.bulge = -0.06}};
  shot.record.lensId = 13, shot.record.withPoints = false;
  shot.record.shortest = 8, shot.record.longest = 15, shot.record.focalLength = 12;
  const LensPhoto photo(shot);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 1u), kZelError_None);
  // Switched on, but read at the recorded 12 mm, the table corrects nothing and the dots stay
  // where the lens put them.
  EXPECT_GT(MissesOf(photo).place, 5);
  // With the fraction at its upper end, the table is read at 14 mm, where the shot was really
  // taken.
  ASSERT_EQ(Set(photo.server, kZelPropertyFocalLengthOverrideFraction, 1.0), kZelError_None);
  EXPECT_LT(MissesOf(photo).place, 0.5);
}

TEST_F(LensCorrections, TablesFollowTheSettingsThatChooseThem) {
  // Near by the lens darkens as the shot shows it; far away, and with its converter, it does not.
  LensDataRecord plain = LensDataRecord::Of({.darkening = 0.5}), converted;
  plain.key[0] = converted.key[0] = 166;
  // The record for the lens on its converter, with the same lens number and no darkening in it.
  converted.marks[4] = 1;
  // Entry 0 of the distances is the near one. The others hold 8191 and correct nothing.
  plain.vignetting = [near = plain.vignetting](int focal, int distance, int aperture, int point) {
    return distance == 0 ? near(focal, distance, aperture, point) : 8191;
  };
  const auto block = LensDataBlock({plain, converted});
  ASSERT_EQ(ZelSetQMLensData(block.data(), static_cast<uint32_t>(block.size())), kZelError_None);
  LensShot shot = AsCorrectedByCamera(FlatField, GetModelIndex(0x80000270));  // does not tell the type of its lens
  shot.record.lensId = 166;
  shot.record.withPoints = false;
  const LensPhoto photo(shot);
  // One photo goes through all rounds, and each changes a single setting: the type, then the
  // distance, then the distance back. Type 3 finds the record of the converter and a distance of
  // 10 the far entry, and both leave the field dark at its edges. The last round repeats the
  // second and would fail if a table of the third were kept.
  for (const auto& [distance, type, even] :
       {std::tuple{0.0, 3u, false}, {0.0, 1u, true}, {10.0, 1u, false}, {0.0, 1u, true}}) {
    ASSERT_EQ(Set(photo.server, kZelPropertySubjectDistance, distance), kZelError_None);
    ASSERT_EQ(Set(photo.server, kZelPropertyAssumedLensType, type), kZelError_None);
    EXPECT_EQ(Unevenness(photo.See()) < 0.02, even) << distance << ", type " << type;
  }
}

TEST_F(LensCorrections, AHostCanRefuseThePointsOfFiles) {
  // Set before the photo is opened, so its points are passed over from the start. The field stays
  // uneven although the shot asks to be corrected.
  ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertyUseStoredLensEntry, 0, 4, std::array{0u}.data()), kZelError_None);
  const LensPhoto photo(AsCorrectedByCamera(FlatField));
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasLensData), 0u);
  EXPECT_GT(Unevenness(photo.See()), 0.4);
}

TEST_F(LensCorrections, WhatCannotBeDoneIsRefused) {
  LensShot shot{FlatField};
  // With a pitch of 0 the points of the record cannot be used.
  shot.record.pitch = 0;
  for (const bool shotSo : {false, true})
    for (const ZelPropertyID id : {kZelPropertyVignettingCorrection, kZelPropertyChromaticAberrationCorrection,
                                   kZelPropertyDistortionCorrection}) {
      // Refused also where the shot itself has the corrections on; such a file must still develop
      // without an error.
      shot.record.switchedOn = shotSo;
      const LensPhoto photo(shot);
      EXPECT_EQ(Set(photo.server, id, 100.0), kZelError_NotSupported) << std::hex << id;
      EXPECT_EQ(ZelSetPropertyState(photo.server, id, 1), kZelError_NotSupported) << std::hex << id;
      EXPECT_EQ(photo.Answer(), kZelError_None) << std::hex << id;
    }
  const LensPhoto wild(LensShot{FlatField});
  // An amount far out of range must not blow the picture up: its width stays below twice that of
  // the sensor.
  wild.Switch(kZelPropertyDistortionCorrection, true, 1e300);
  EXPECT_LT(wild.Size().width, 2 * LensShot::kWidth);
  const LensPhoto newer(LensShot{.scene = FlatField, .camera = 100});
  EXPECT_EQ(Set(newer.server, kZelPropertyDiffractionCorrection, 1u), kZelError_NotSupported);
  // Only switching it on is refused. Writing the 0 that it has anyway must succeed, as a host may
  // write back all that it has read.
  EXPECT_EQ(Set(newer.server, kZelPropertyDiffractionCorrection, 0u), kZelError_None);
}

TEST_F(LensCorrections, DamagedPointsLeaveAPictureOfABearableSize) {
  for (const auto& [bulge, pitch, width] : {std::tuple{-300.0, 300u, 1024u}, {-0.06, 1u, 256u}}) {
    LensShot shot = AsCorrectedByCamera(FlatField);
    shot.record.optics.bulge = bulge, shot.record.pitch = pitch;
    const LensPhoto photo(shot);
    // 1024 and 256 are twice and half of the sensor's 512 columns, so however wild the points, the
    // size is held between these two.
    ASSERT_NEAR(photo.Size().width, width, 1);
    EXPECT_EQ(photo.Answer(), kZelError_None) << bulge;
  }
}

TEST_F(LensCorrections, SmallRawFilesCountInTheirOwnPixels) {
  constexpr uint32_t kWidth = LensShot::kWidth, kHeight = LensShot::kHeight;
  const auto light =
      LightBehind({.darkening = 0.5}, FlatField, kWidth, kHeight, kWidth / 2, kHeight / 2, LensShot::kMillimetres);
  // Takes the first of three channels; the scene is grey, so one is enough. Widening y first keeps
  // the index from being reckoned in 32 bits.
  const auto level = [&](uint32_t x, uint32_t y) { return light[(size_t{y} * kWidth + x) * 3] / 4; };
  FrameWriter frame(15, kWidth, kHeight, {0x21, 0x11, 0x11}, 1, 0);
  for (uint32_t y = 0; y < kHeight; ++y)
    for (uint32_t x = 0; x < kWidth; ++x) {
      // Each value is written as its difference from the left neighbour, at the start of a row
      // from the one above, and for the very first from 16384, half the range of 15 bits. This is
      // how a lossless JPEG predicts, and a reader adds the differences up in the same order.
      frame.Difference(level(x, y) - (x > 0 ? level(x - 1, y) : y > 0 ? level(0, y - 1) : 16384));
      // Two pixels share one pair of colour values, which follows the second of them. Both are 0
      // because the picture is grey.
      if (x % 2 == 1) frame.Difference(0), frame.Difference(0);
    }
  ShotOptions shot = ShotOf(kWidth, kHeight, {.red = 1024, .blue = 1024});
  shot.frame = frame.Finish();
  // The record speaks of the sensor, with twice the columns at half the pitch. One pixel of this
  // file thus spans two of the sensor, and radii reckoned in sensor pixels would be wrong by a
  // factor of two.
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
  // Pixel 30, 30 has its middle at 30.5, so it lies 256 - 30.5 = 225.5 across and 192 - 30.5 =
  // 161.5 down from the middle.
  const double r = std::hypot(225.5, 161.5) * LensShot::kMillimetres / 21.635;
  const Optics optics{.darkening = 0.5};
  // The shift is 0.19 mm at a radius of 21.635 mm, so red comes from about 1.0088 times its
  // radius. The ratio of the light at the two places is the small loss that red must show.
  EXPECT_NEAR(shifted.At(30, 30, 0) / even.At(30, 30, 0), optics.Light(r * (1 + 0.19 / 21.635)) / optics.Light(r),
              0.003);
}

// The frame of these lenses has no fixed proportions, and in some modes it reaches beyond what the sensor saw.
TEST_F(LensCorrections, WideLensesLeaveTheEmptyPartsOfTheirFrameBlack) {
  LensShot shot{FlatField, {.bulge = 0.08}};
  shot.record.lensId = 13;
  const LensPhoto photo(shot);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyHasDistortionModes), 1u);
  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 0u), kZelError_None);
  // In mode 0 the frame is filled, so not even the border may be dark.
  EXPECT_LT(Unevenness(photo.See()), 0.02);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 2u), kZelError_None);
  const Light light = photo.See();
  // Exactly 0, as nothing may be invented where the sensor saw nothing. The middle of the top row
  // lies within what it saw and keeps the full grey.
  EXPECT_EQ(light.At(0, 0), 0);
  EXPECT_NEAR(light.At(light.width / 2, 0), kGrey, 0.004);
}

TEST_F(LensCorrections, PointsOfTheShotLieOnWhatTheyShow) {
  // All shots bulge alike; they differ in the place of the axis and in what the record says of it.
  const LensShot centred{Dots, {.bulge = -0.06}};
  LensShot shifted = centred, moved = centred;  // the lens, the sensor
  shifted.record.shift = {{-52, 90}}, shifted.axis = {80, 0};
  moved.camera = 102, moved.axis = {90, -50}, moved.record.centres = {{{90, -50}, {90, -50}, {90, -50}, {}}};
  // Each shot is taken by value, because the loop writes the lens number into it.
  for (auto [shot, lens, mode] : {std::tuple{centred, 1u, 0u},
                                  {centred, 13u, 0u},
                                  {centred, 13u, 1u},
                                  {centred, 13u, 2u},
                                  {centred, 490u, 2u},
                                  {shifted, 1u, 0u},
                                  {moved, 1u, 0u}}) {
    SCOPED_TRACE(testing::Message() << "lens " << lens << ", mode " << mode << ", axis " << shot.axis.x);
    shot.record.lensId = lens;
    const LensPhoto photo(shot);
    photo.Switch(kZelPropertyDistortionCorrection, true);
    // Mode 0 is not written: the photo keeps the mode that it opened with.
    if (mode != 0) {
      ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, mode), kZelError_None);
    }
    ExpectPointsOnDots(photo, shot);
  }
}

// Has one thing.
struct Store : LensResources {
  Store(Kind held, std::string data) : held(held), data(std::move(data)) {}
  // The size is written for every kind; only the result tells whether this store has the kind
  // asked for.
  bool GetSize(Kind kind, const Lens&, uint32_t* size) override {
    *size = static_cast<uint32_t>(data.size());
    return kind == held;
  }
  // copy() hands over no more than there is and returns how much that was, so a request for more
  // bytes than are held answers false.
  bool Get(Kind kind, const Lens&, uint32_t size, void* out) override {
    return kind == held && data.copy(static_cast<char*>(out), size) == size;
  }
  bool Reload() override { return true; }

  // The store is in place for one refresh only and is gone afterwards. Whatever the tests then
  // look at must have been copied out of it during the refresh.
  static void Read(Kind held, std::string data) {
    InstallLensResources(std::make_unique<Store>(held, std::move(data)));
    EXPECT_EQ(ZelRefreshResourceData(), kZelError_None);
    InstallLensResources(nullptr);
  }
  const Kind held;
  const std::string data;
};

TEST_F(LensCorrections, ALargerBlockOfAStoreTakesThePlaceOfOurs) {
  const size_t ours = ZelGetCameraParameterData()->size();
  const auto sizeAfter = [](size_t size, char mark) {
    // The block is empty but for the mark in byte 5, so size and mark alone decide whether it is
    // taken.
    std::string block(size, '\0');
    block[5] = mark;
    Store::Read(LensResources::kParameterData, block);
    return ZelGetCameraParameterData()->size();
  };
  // A block must be larger than ours and have a mark that is high enough. One byte less fails with
  // 48, two more fail with 47, and one more with 48 is taken.
  EXPECT_EQ(sizeAfter(ours - 1, 48), ours);
  EXPECT_EQ(sizeAfter(ours + 2, 47), ours);
  EXPECT_EQ(sizeAfter(ours + 1, 48), ours + 1);
  // The block that was taken belongs to the whole process and would reach into later tests, so it
  // is removed again.
  GetProcessWide().versionedParameterData.Set(nullptr);
}

TEST_F(LensCorrections, AStoreOfLensDataWeighsTheVignettingOfALens) {
  Store::Read(LensResources::kLensTable,
              R"({"version":1,"params":[{"Key_LensId":166,"Vignetting_Gain":80},{"Key_LensId":200}]})");
  LensShot shot{FlatField};
  shot.record.lensId = 166;  // on a converter
  shot.record.withPoints = false;
  const LensPhoto photo(shot);
  // The store gives the gain in hundredths: 80 becomes a weight of 0.8. The other entry has no
  // gain at all and must not keep the table from being read.
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyVignettingWeight), 0.8);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyTeleconverterFactor), 14u);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyRestorationFileID), 4286u);
}

}  // namespace
