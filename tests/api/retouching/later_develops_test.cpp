// What a host has painted shows in every later develop: the picture under the brush is the truth, and the test turns,
// cuts and reduces it by itself.
#include "base/fpoint.h"
#include "core/arrays.h"
#include "retouch/line_walk.h"
#include "retouch/parts/part_groups.h"
#include "tests/api/laws/photos.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Paints stamps or local adjustments into a photo and checks that every later develop shows them.
// Paint keeps the picture from before and after the strokes, then saves and reopens the photo, so
// that what follows works from the stored edits. Where the pose is unchanged or turned by
// quarters, pictures are compared pixel by pixel through Farthest; for other angles and for
// reduced sizes ExpectEdits maps each new pixel back to the painted picture and judges sums of
// differences. The remaining tests cover edits made after earlier ones were taken back, and the
// places from which stamps copy.
enum class Edits { Stamps, Parts };

// Both members are degrees and simply add up: {270, -4} stands at 266.
struct Pose {
  uint32_t orientation = 0;
  double angle = 0;
};

// A picture before and after its edits, and how the photo stood then.
struct Painted {
  Picture plain, edited;
  Pose pose;
};

// The photo is turned before anything else, so the points of all strokes belong to the turned
// frame. The same points therefore touch other parts of the scene in another pose.
Painted Paint(RetouchedPhoto& photo, Edits edits, Pose pose = {}) {
  photo.Turn(pose.orientation, pose.angle);
  // Two develops, because stamps are painted into the pixels of the picture they are given; plain
  // needs pixels of its own to stay as it was.
  Painted painted{photo.Develop(), photo.Develop(), pose};
  if (edits == Edits::Stamps) {
    EXPECT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
    photo.Stamp(painted.edited, 1, 24, {150, 140}, {{110, 110}});
    // A source is the destination plus the offset: {240, 240} copies from {110, 110}, where the
    // stroke before has just painted. The order of the two strokes is therefore visible in the
    // result.
    photo.Stamp(painted.edited, 1, 16, {-130, -130}, {{240, 240}, {260, 250}});  // from what the first one left
    std::vector<tagZelPoint> moves;                                              // of a mouse
    // The path bends: x goes from 200 out to 220 at i = 10 and back to 202, while y falls steadily
    // from 100 to 157.
    for (int32_t i = 0; i < 20; ++i) moves.push_back({220 - 2 * std::abs(i - 10), 100 + 3 * i});
    photo.Stamp(painted.edited, 0, 32, {-120, 110}, moves);
  } else {
    EXPECT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kZelError_None);
    photo.Brush({painted.plain}, 24, 50, {{100, 100}, {180, 140}});
    EXPECT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 4), kZelError_None);
    EXPECT_EQ(Set(photo.server, kZelPropertyPartAdjustmentBrightness, -40.0), kZelError_None);
    EXPECT_EQ(Set(photo.server, kZelPropertyPartAdjustmentHueRotation, 90.0), kZelError_None);
    // Only the picture after the last stroke is kept. It has to show the first stroke too, since
    // it is compared with develops that contain both.
    painted.edited = photo.Brush({painted.plain}, 20, 100, {{250, 250}, {240, 180}, {170, 140}});
  }
  EXPECT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  // From here on the edits come from the saved photo and not from the session that painted them.
  photo.SaveAndReopen();
  return painted;
}

// `later` shows `rect` of the photo in another pose. Where the edits changed the picture, it has to be far closer to
// the edited one than that is to the plain one; elsewhere it has to be like both.
void ExpectEdits(const Painted& painted, const Picture& later, const RetouchedPhoto& photo, Pose pose,
                 tagZelRect rect = {}) {
  // A failed ASSERT leaves only this function, not the calling test; it is needed because the
  // picture is dereferenced below.
  ASSERT_TRUE(later);
  // The frame is that of the photo as it stands now, so callers must have turned it to `pose`
  // already.
  const tagZelSize frame = photo.Size();
  if (rect.width == 0) rect = {0, 0, static_cast<int32_t>(frame.width), static_cast<int32_t>(frame.height)};
  // The angle from the shown pose back to the painted one. Painted at 266 and shown at 90 gives
  // 176 degrees; painted at 0 and shown at 90 gives -90, which takes a point right of the centre
  // to one above it.
  const double turn =
      (painted.pose.orientation + painted.pose.angle - pose.orientation - pose.angle) * std::numbers::pi / 180;
  const RgbView16 shown = *RgbView16::Of(*later), plain = *RgbView16::Of(*painted.plain),
                  edited = *RgbView16::Of(*painted.edited);
  const Size size = shown.size(), old = plain.size();
  // Photo pixels per shown pixel. The two directions are kept apart because sizes are whole
  // numbers: a side of 500 reduced to a third has 166 pixels and a step of 3.01.
  const double step = rect.width / static_cast<double>(size.width),
               stepDown = rect.height / static_cast<double>(size.height);
  const double cosine = std::cos(turn), sine = std::sin(turn);
  double change = 0, error = 0, errorBeside = 0, beside = 0;
  for (int32_t y = 0; y < size.height; ++y) {
    for (int32_t x = 0; x < size.width; ++x) {
      // The centre of the shown pixel, measured from the centre of the frame, since that is the
      // point about which poses turn.
      const double u = rect.x + (x + 0.5) * step - frame.width / 2.0,
                   v = rect.y + (y + 0.5) * stepDown - frame.height / 2.0;
      // The lookups in `mean` check no bounds and rely on this circle, whose margin of 8 leaves
      // room for their offsets.
      if (std::hypot(u, v) > RetouchedPhoto::kHeight / 2 - 8) continue;  // inside the photo in every pose
      // Four samples, a quarter step to each side of the centre. At a step of 2 the first pixel
      // has its centre at 1 and reads at 0.5 and 1.5, the middles of old pixels 0 and 1.
      const auto mean = [&](Plane<const uint16_t> plane) {               // of the old pixels under the new one
        int sum = 0;
        for (const double across : {u - step / 4, u + step / 4})
          for (const double down : {v - step / 4, v + step / 4})
            sum += plane[ToInt(across * sine + down * cosine + static_cast<double>(old.height) / 2)]
                        [ToInt(across * cosine - down * sine + static_cast<double>(old.width) / 2)];
        return sum / 4;
      };
      // A difference of exactly 0 between edited and plain sorts the pixel as beside the edits;
      // any other one counts as edited, with the difference as its weight.
      const int wanted = mean(edited.planes[0]), edit = std::abs(wanted - mean(plain.planes[0]));
      (edit ? error : errorBeside) += std::abs(shown.planes[0][y][x] - wanted);
      change += edit;
      beside += edit == 0;
    }
  }
  EXPECT_GT(change, 1e5) << "no edit in sight";
  // The error is measured against the size of the edit itself: for a change of 1000000 the sum may
  // reach just under 200000 at full size, or 250000 when reduced. Ignoring the edits would give an
  // error near the whole change.
  EXPECT_LT(error, change * (step == 1 ? 0.2 : 0.25));  // edges lie between pixels, and brushes have whole sizes
  // On average 150 of 65535 per untouched pixel. The comparison is strict, so it also fails when
  // there is no untouched pixel at all.
  EXPECT_LT(errorBeside, beside * 150);
}

struct LaterDevelops : Started, testing::WithParamInterface<std::tuple<FileKind, Edits>> {
  // Opens the photo at the first call. After photo_.reset() the next call opens a fresh one
  // without edits, which is how tests start over within their loops.
  RetouchedPhoto& photo() { return photo_ ? *photo_ : photo_.emplace(std::get<FileKind>(GetParam())); }
  Edits edits() const { return std::get<Edits>(GetParam()); }
  void TearDown() override {
    // The fixture is destroyed only after TearDown, so without this the photo would outlive what
    // the base class takes down.
    photo_.reset();
    Started::TearDown();
  }
  std::optional<RetouchedPhoto> photo_;
};

}  // namespace

TEST_P(LaterDevelops, ShowTheSamePixelsWholeAndInParts) {
  const Painted painted = Paint(photo(), edits());
  // Without a clear difference between the two pictures the comparisons below would prove nothing.
  EXPECT_GT(Farthest(painted.edited, painted.plain), 8000);
  // The cache stays off after the loop, so the last check of this test runs without it as well.
  for (const uint32_t cacheLevel : {1, 0}) {  // without a cache the source belongs to the run
    ASSERT_EQ(ZelSetMemoryCacheLevel(photo().server, cacheLevel), kZelError_None);
    EXPECT_EQ(Farthest(photo().Develop(), painted.edited), 0);
    // None of them holds the source of a stamp in it.
    for (const tagZelRect rect : {tagZelRect{216, 220, 70, 60}, {90, 90, 31, 33}, {200, 60, 280, 70}, {0, 0, 40, 40}})
      EXPECT_EQ(Farthest(photo().Part(rect), painted.edited, {rect.x, rect.y}), 0) << rect.x << ", " << rect.y;
  }
  ASSERT_EQ(Set(photo().server, kZelPropertyDevelopWholeImage, 1u), kZelError_None);
  EXPECT_EQ(Farthest(photo().Part({216, 220, 70, 60}), painted.edited, {216, 220}), 0);
}

TEST_P(LaterDevelops, FollowTurnsAndSizes) {
  for (const Pose first : {Pose{}, {270, -4}}) {
    photo_.reset();
    const Painted painted = Paint(photo(), edits(), first);
    for (const Pose pose : {Pose{}, {90, 0}, {180, 7}}) {
      SCOPED_TRACE(testing::Message() << first.orientation << " to " << pose.orientation << " + " << pose.angle);
      photo().Turn(pose.orientation, pose.angle);
      const tagZelSize size = photo().Size();
      // The part reaches 121 left but only 99 right of the centre, and 135 up but 105 down, so
      // mirrored or swapped sides do not pass for right.
      const tagZelRect part{static_cast<int32_t>(size.width / 2) - 121, static_cast<int32_t>(size.height / 2) - 135,
                            220, 240};
      ExpectEdits(painted, photo().Develop(), photo(), pose);
      ExpectEdits(painted, photo().Develop({size.width / 3, size.height / 3}), photo(), pose);
      ExpectEdits(painted, photo().Part(part), photo(), pose, part);
      ExpectEdits(painted, photo().Part(part, {110, 120}), photo(), pose, part);
    }
  }
}

// Soft stamps whose source lies on their own line copy what they have just left, so that their order shows.
TEST_P(LaterDevelops, HaveTheirLongLinesInEveryPose) {
  const tagZelPoint from[] = {{130, 60}, {370, 210}, {200, 280}}, to[] = {{330, 120}, {180, 180}, {160, 90}};
  for (const uint32_t painted : {0, 90}) {
    photo_.reset();
    photo().Turn(painted);
    const Picture plain = photo().Develop();
    Picture picture = photo().Develop();
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo().server, edits() == Edits::Parts), kZelError_None);
    for (size_t i = 0; i < 3; ++i) {
      tagZelPoint a = from[i], b = to[i];
      // A quarter turn of pixel indices: the last row, kHeight - 1, becomes column 0, and the old
      // x becomes the new y. The strokes thus cover the same scene in both poses.
      if (painted) a = {RetouchedPhoto::kHeight - 1 - a.y, a.x}, b = {RetouchedPhoto::kHeight - 1 - b.y, b.x};
      if (edits() == Edits::Stamps) {
        // Three tenths of the line: {130, 60} to {330, 120} gives {60, 18}. All differences are
        // multiples of ten, so nothing is rounded and the source stays exactly on the line.
        photo().Stamp(picture, 0, 15, {(b.x - a.x) * 3 / 10, (b.y - a.y) * 3 / 10}, {a, b});
      } else {
        picture = photo().Brush({plain}, 15, 50, {a, b});
      }
    }
    // The mode goes on in another pose.
    ASSERT_EQ(Set(photo().server, kZelPropertyQuarterTurn, 1u), kZelError_None);
    ASSERT_EQ(ZelEndCopyStampProcess(photo().server), kZelError_None);
    photo().SaveAndReopen();
    // Weights of local adjustments are smoothed in rows first.
    for (const uint32_t turn : {0, 90, 180, 270}) {
      photo().Turn((painted + turn) % 360);
      // The picture is already in the painted pose, so it is turned by `turn` alone, while the
      // photo needs the sum of both.
      EXPECT_LE(Farthest(photo().Develop(), Turned(picture, turn)), edits() == Edits::Parts ? 40 : 0) << turn;
      const tagZelSize size = photo().Size();
      ExpectEdits({plain, picture, {painted, 0}}, photo().Develop({size.width / 2, size.height / 2}), photo(),
                  {(painted + turn) % 360, 0});
    }
  }
}

TEST_P(LaterDevelops, ShowInTheLaterLevelOfAPreview) {
  const Painted painted = Paint(photo(), edits());
  // Made before the photo is turned, so the second level has to bring in both the pose and the
  // edits.
  const Picture first = photo().Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  const Pose pose{90, 5};
  photo().Turn(pose.orientation, pose.angle);
  const tagZelRect part{60, 190, 160, 180};
  // Steps of 1, 2 and 2.5 photo pixels.
  for (const tagZelSize size : {tagZelSize{160, 180}, {80, 90}, {64, 72}}) {
    SCOPED_TRACE(size.width);
    const Picture later = photo().GoOn(first, kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd, part, size);
    ExpectEdits(painted, later, photo(), pose, part);
  }
}

TEST_P(LaterDevelops, LeaveOutWhatTheHostSwitchesOff) {
  const Painted painted = Paint(photo(), edits());
  const ZelPropertyID id = edits() == Edits::Stamps ? kZelPropertyCopyStampActive : kZelPropertyPartAdjustmentState;
  ASSERT_EQ(ZelSetPropertyState(photo().server, id, 0), kZelError_None);
  EXPECT_EQ(Farthest(photo().Develop(), painted.plain), 0);

  // Editing meanwhile loses none of them.
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo().server, edits() == Edits::Parts), kZelError_None);
  // Commits without a stroke while the edits are hidden. They must neither come back into view now
  // nor be missing once they are switched on again.
  ASSERT_EQ(ZelCommitCopyStamp(photo().server), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo().server), kZelError_None);
  EXPECT_EQ(Farthest(photo().Develop(), painted.plain), 0);
  ASSERT_EQ(ZelSetPropertyState(photo().server, id, 1), kZelError_None);
  EXPECT_EQ(Farthest(photo().Develop(), painted.edited), 0);
}

INSTANTIATE_TEST_SUITE_P(Retouching, LaterDevelops,
                         testing::Combine(testing::Values(FileKind::Jpeg, FileKind::Raw),
                                          testing::Values(Edits::Stamps, Edits::Parts)));

using NewEdits = Started;

TEST_F(NewEdits, ShowWhereEarlierOnesWereTakenBackOnOrOff) {
  const auto toHdrModeAndBack = [](ZelHandle photo) {
    EXPECT_EQ(Set(photo, kZelPropertyHDRMode, 1u), kZelError_None);
    return Set(photo, kZelPropertyHDRMode, 0u);
  };
  for (const Edits edits : {Edits::Stamps, Edits::Parts})
    for (const auto& [on, stacked] : {std::pair{1u, true}, {0u, true}, {1u, false}, {0u, false}}) {
      SCOPED_TRACE(testing::Message() << static_cast<int>(edits) << ", on " << on << ", stacked " << stacked);
      RetouchedPhoto photo(laws::PhotoNamed("Or3OfNewestCamera").bytes, "photo.or3");
      const Picture plain = photo.Develop();
      // Paints one point on top of what the photo currently shows and returns the picture that a
      // later develop has to match.
      const auto paint = [&](tagZelPoint point) {
        Picture shown = photo.Develop();
        EXPECT_EQ(ZelStartCopyStampProcessEx(photo.server, edits == Edits::Parts), kZelError_None);
        if (edits == Edits::Stamps) {
          photo.Stamp(shown, 1, 24, {60, 60}, {point});
        } else {
          shown = photo.Brush({shown}, 24, 50, {point});
        }
        EXPECT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
        return shown;
      };
      paint({50, 50});
      if (edits == Edits::Stamps) {
        ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyCopyStampActive, on), kZelError_None);
      } else {
        // The state is read and written back whole, so that only the entry behind those of the
        // groups changes.
        auto groups = Get<ZelPartAdjustmentState>(photo.server, kZelPropertyPartAdjustmentState);
        groups[kZelPartGroupCount] = on;
        ASSERT_EQ(Set(photo.server, kZelPropertyPartAdjustmentState, groups), kZelError_None);
      }
      photo.SaveAndReopen();

      // Two ways to take the edits back; after either, the photo must look plain and count as
      // unmodified.
      ASSERT_EQ(stacked ? ZelFSAdjustRecipe(photo.server) : toHdrModeAndBack(photo.server), kZelError_None);
      EXPECT_EQ(Farthest(photo.Develop(), plain), 0);
      // Starts at 1 so that the 0 expected below can only come from the call.
      uint32_t edited = 1;
      EXPECT_EQ(ZelIsRecipeModifiedEx(photo.server, 0, &edited), kZelError_None);
      EXPECT_EQ(edited, 0u);
      // The new stroke must show even if the edits were switched off before. The exact comparison
      // that follows would also reveal the old stroke at {50, 50} if it returned.
      const Picture later = paint({150, 100});
      EXPECT_GT(Farthest(later, plain), 8000);
      EXPECT_EQ(Farthest(photo.Develop(), later), 0);
    }
}

using StampSources = Started;

TEST_F(StampSources, AreToldToTheHost) {
  RetouchedPhoto photo;
  Paint(photo, Edits::Stamps);
  Handle array;
  ASSERT_EQ(ZelCreateFRectArray(&array), kZelError_None);
  ASSERT_EQ(ZelGetProcessRectArrayForDisplayRect(photo.server, {270, 260, 10, 10}, array), kZelError_None);
  // The display, the source of the second stroke, and that of the first, from which it copies.
  const tagZelFRect expected[] = {{270, 260, 10, 10}, {86, 86, 69, 59}, {224, 214, 73, 73}};
  for (uint32_t i = 0; i < 3; ++i) {
    tagZelFRect rect{};
    ASSERT_EQ(ZelGetFRectArrayItem(array, i, &rect), kZelError_None);
    EXPECT_EQ(std::memcmp(&rect, &expected[i], sizeof rect), 0) << i << ": " << rect.x << ", " << rect.y;
  }
  // The third stroke stays left of the display and feeds neither of the others, so no fourth
  // rectangle may follow.
  tagZelFRect more{};
  EXPECT_NE(ZelGetFRectArrayItem(array, 3, &more), kZelError_None);
}

// The sources lie in two corners of what the first level holds.
TEST_F(StampSources, ThatAreToldAreEnoughForAStraightenedPhoto) {
  RetouchedPhoto photo;
  photo.Turn(0, 10);
  const Picture picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
  // The sources are {100, 120} and, for the next stroke, {400, 260}, far to either side of the
  // display.
  photo.Stamp(picture, 1, 12, {-150, -70}, {{250, 190}});
  photo.Stamp(picture, 1, 12, {120, 70}, {{280, 190}});
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  const tagZelRect display{235, 170, 60, 40};
  Handle told;
  ASSERT_EQ(ZelCreateFRectArray(&told), kZelError_None);
  ASSERT_EQ(ZelGetProcessRectArrayForDisplayRect(photo.server, ToFRect(display), told), kZelError_None);
  Rect needed;
  tagZelFRect rect{};
  // The list is read until an index is refused. Each rectangle gets one more pixel for the
  // fraction lost in ToInt and a border of 2 before it is joined to the rest.
  for (uint32_t i = 0; ZelGetFRectArrayItem(told, i, &rect) == kZelError_None; ++i)
    needed = Enclosing(needed, Grown({ToInt(rect.x), ToInt(rect.y), ToInt(rect.width) + 1, ToInt(rect.height) + 1}, 2));
  constexpr auto kPreview = kZelProcessSequenceType_FastPreview;
  const auto startWith = [&](const tagZelRect& part) {
    ZelHandle first = nullptr;
    EXPECT_EQ(
        ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kPreview, kZelProcessLV_1st, part, {}, nullptr, &first),
        kZelError_None);
    return Adopt(first);
  };
  // `some` holds just the area that was told, `all` the whole photo, so a difference between them
  // means that the told area was too small.
  const Picture some = startWith(needed.Record()), all = startWith({});
  EXPECT_LT(Farthest(photo.GoOn(some, kPreview, kZelProcessLV_2nd, display), picture, {display.x, display.y}), 300);
  // In a reduced picture stamps are rounded to its pixels.
  for (const uint32_t divisor : {2u, 4u}) {
    const tagZelSize size{60 / divisor, 40 / divisor};
    EXPECT_LT(Farthest(photo.GoOn(some, kPreview, kZelProcessLV_2nd, display, size),
                       photo.GoOn(all, kPreview, kZelProcessLV_2nd, display, size)),
              300)
        << "1/" << divisor;
  }
}

// A preview of the place alone develops the source by itself.
TEST_F(StampSources, HaveTheWhiteBalanceOfTheMoment) {
  RetouchedPhoto photo(FileKind::Raw);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kZelError_None);
  // The source {100, 120} lies outside the place developed below, the destination inside. White
  // balance and exposure change only after the stroke.
  photo.Stamp(photo.Develop(), 1, 24, {-150, -70}, {{250, 190}});
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyClickWhiteBalanceSample, std::array{14u, 3000u, 4000u, 4000u, 2500u}),
            kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Clicked), kZelError_None);
  constexpr auto kPreview = kZelProcessSequenceType_FastPreview;
  const Picture first = photo.OpenedPhoto::Develop({}, nullptr, nullptr, kPreview, kZelProcessLV_1st);
  constexpr tagZelRect kPlace{230, 170, 40, 40};
  for (const double exposure : {0.0, -1.0}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, exposure), kZelError_None);
    // 257 is one step of an 8-bit value in 16 bits, so less than three such steps are allowed.
    EXPECT_LT(Farthest(photo.GoOn(first, kPreview, kZelProcessLV_2nd, kPlace), photo.Part(kPlace)), 3 * 257)
        << exposure;
  }
}

TEST_F(StampSources, ThatAnEarlierLevelLacksAreRefused) {
  RetouchedPhoto photo;
  Paint(photo, Edits::Stamps);
  // Holds the destinations of the second stroke but not its source around {110, 110}. The second
  // level must then report missing data and give no picture.
  const tagZelRect part{216, 220, 70, 60};
  for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_CopyStamp}) {
    ZelHandle first = nullptr;
    ASSERT_EQ(
        ZelProcessImageEx(photo.server, kZelImageSrc_FullView, sequence, kZelProcessLV_1st, part, {}, nullptr, &first),
        kZelError_None);
    EXPECT_FALSE(photo.GoOn(Adopt(first), sequence, kZelProcessLV_2nd, part, {}, kZelError_DataMissing));
  }
}

// A picture for a double exposure holds light, and gets its tones afterwards.
TEST_F(StampSources, BlendInLightAsTheUserSawThem) {
  RetouchedPhoto photo(FileKind::Raw);
  const Painted painted = Paint(photo, Edits::Stamps);
  const Picture light = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_ExpComposite, kZelProcessLV_1st);
  ASSERT_TRUE(light);
  // The pose is unchanged, but the strokes were painted on finished tones and are now blended
  // before those are applied, so the sums of ExpectEdits are used instead of an exact match.
  ExpectEdits(painted, photo.GoOn(light, kZelProcessSequenceType_ExpComposite, kZelProcessLV_2nd), photo, {});
}
