// A host stamps, undoes and redoes.
#include <functional>

#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr ZelError kOk = kZelError_None;
using Stamping = Started;

// Starts from 9, so a number that the call does not write is noticed. Across these tests the
// second and third turn to 1 when there is a stroke to undo, the fourth and fifth when there is
// one to redo.
std::array<uint32_t, 5> Capability(ZelHandle photo) {
  std::array<uint32_t, 5> can{9, 9, 9, 9, 9};
  EXPECT_EQ(ZelGetCopyStampCapability(photo, &can[0], &can[1], &can[2], &can[3], &can[4]), kOk);
  return can;
}

}  // namespace

TEST_F(Stamping, CopiesTheSourceAndNothingElse) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop(), picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  photo.Stamp(picture, 1, 10, {200, 100}, {{100, 100}, {160, 100}});
  for (int32_t y = 60; y < 140; ++y) {
    for (int32_t x = 60; x < 200; ++x) {
      // The distance to the nearest point of the line from (100, 100) to (160, 100). For (165,
      // 106) the clamp gives 160 and the distance is 7.8, inside the radius of 10, so the pixel
      // comes from (365, 206).
      const double distance = std::hypot(x - std::clamp(x, 100, 160), y - 100);
      if (distance > 10 && distance < 11) continue;
      const int32_t moved = distance <= 10;
      for (size_t c = 0; c < 3; ++c)
        ASSERT_EQ(At(picture, x, y, c), At(plain, x + 200 * moved, y + 100 * moved, c)) << x << ", " << y;
    }
  }
}

// At one end of each line the destination, or the source, lies outside.
TEST_F(Stamping, PaintsTheLineAsFarAsItLiesInside) {
  // In the first four lines the destination begins beyond one of the four edges. In the last two
  // it is the source: (150, 90) with the offset (-250, 100) reads from (-100, 190). `between` is
  // 30 pixels from the inner end, beyond the radius of 20, so it is painted by the line and not by
  // the dab at its end.
  const struct {
    tagZelPoint outside, inside, offset, between;
  } lines[] = {{{-90, 100}, {120, 100}, {200, 50}, {90, 100}},   {{100, -90}, {100, 120}, {200, 50}, {100, 90}},
               {{560, 100}, {360, 100}, {-200, 50}, {390, 100}}, {{100, 410}, {100, 200}, {200, -50}, {100, 230}},
               {{150, 90}, {350, 90}, {-250, 100}, {320, 90}},   {{350, 300}, {350, 100}, {-200, 100}, {350, 130}}};
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop(), picture = plain->Duplicate();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  for (const auto& [outside, inside, offset, between] : lines) {
    for (const uint32_t shape : {0, 1}) {
      for (const bool inwards : {true, false}) {
        const auto [from, to] = inwards ? std::pair{outside, inside} : std::pair{inside, outside};
        SCOPED_TRACE(testing::Message() << "shape " << shape << ": " << from.x << ", " << from.y);
        ASSERT_EQ(ZelSetCopyStampMask(photo.server, shape, 20), kOk);
        // Beginning outside answers kZelError_DataMissing but still opens the stroke, so the line
        // after it can come in and paint.
        EXPECT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {from.x + offset.x, from.y + offset.y}, from),
                  inwards ? kZelError_DataMissing : kOk);
        ASSERT_EQ(ZelApplyLineCopyStamp(photo.server, H(picture), {to.x + offset.x, to.y + offset.y}, to), kOk);
        EXPECT_NEAR(At(picture, between.x, between.y, 0), At(plain, between.x + offset.x, between.y + offset.y, 0),
                    100);
        // One undo takes back the dab and the line together, and leaves the picture plain for the
        // next round.
        ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
        EXPECT_EQ(Farthest(picture, plain), 0);
      }
    }
  }
}

TEST_F(Stamping, UndoAndRedoAreExactAlsoAcrossTurns) {
  for (const FileKind kind : {FileKind::Jpeg, FileKind::Raw}) {
    const RetouchedPhoto photo(kind);
    Picture picture = photo.Develop();
    // `steps[i]` is the picture after i strokes, kept in the current pose of the photo.
    std::vector<Picture> steps{picture->Duplicate()};
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 0), kOk);
    EXPECT_EQ(Capability(photo.server), (std::array<uint32_t, 5>{}));
    for (int32_t i = 0; i < 6; ++i) {
      photo.Stamp(picture, i % 2, 9 + 4 * i, {5 + 10 * i, 3}, {{8 * i, 20}, {100, 60 + i}, {100, 60 + i}, {40, 90}});
      ASSERT_EQ(ZelSetCopyStampMask(photo.server, i % 2, 50), kOk);  // a larger brush that rests
      // The destination (40, 90) is where the stroke already stands, so the line has no length. It
      // still belongs to the same step, which one undo takes back.
      ASSERT_EQ(ZelApplyLineCopyStamp(photo.server, H(picture), {200, 200}, {40, 90}), kOk);
      steps.push_back(picture->Duplicate());
      // Five quarter turns go clockwise and one, after the third stroke, goes back, which adds up
      // to 360 degrees. The photo thus ends in the pose of the first stroke.
      const uint32_t clockwise = i != 2;
      ASSERT_EQ(Set(photo.server, kZelPropertyQuarterTurn, clockwise), kOk);
      // The kept pictures turn too, because an undo is compared in the present pose and not in
      // that of the stroke.
      for (Picture& step : steps) step = Turned(step, clockwise ? 90 : 270);
      picture = steps.back()->Duplicate();
    }
    EXPECT_EQ(Capability(photo.server), (std::array<uint32_t, 5>{0, 1, 1, 0, 0}));
    // Takes back the strokes 6, 5 and 4 one by one, and the revert below takes the other three at
    // once.
    for (size_t i = steps.size() - 1; i > 3; --i) {
      ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
      EXPECT_EQ(Farthest(picture, steps[i - 1]), 0) << i;
    }
    ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, steps[0]), 0);
    EXPECT_EQ(Capability(photo.server), (std::array<uint32_t, 5>{0, 0, 0, 1, 1}));
    EXPECT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kZelError_PartMissing);

    // The first stroke was made in this pose. One that misses the picture moves none of them.
    EXPECT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {900, 900}, {900, 800}), kZelError_DataMissing);
    ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, steps[1]), 0);
    ASSERT_EQ(ZelApplyAllCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kZelError_PartMissing);
    ASSERT_EQ(ZelCommitCopyStamp(photo.server), kOk);
    EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
    // A commit stores the strokes but does not close the way back: a revert still reaches the
    // picture from before the first.
    ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, steps[0]), 0);
  }
}

// As a host that shows the picture between two visits of the mode.
TEST_F(Stamping, ADevelopLeavesWhatCanBeRedone) {
  const RetouchedPhoto photo;
  const Picture picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  photo.Stamp(picture, 1, 15, {200, 50}, {{60, 60}});
  const Picture stamped = picture->Duplicate();
  ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
  // The mode is entered again without being ended. Neither this nor the develop may drop the
  // undone stroke, as the redo at the end shows.
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, stamped), 0);
}

// A click beside the picture, or a source that lies there.
TEST_F(Stamping, AStrokeThatChangesNothingIsNoStep) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop(), picture = plain->Duplicate();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  // Both places lie to the right of a photo 480 pixels wide. The begin reports
  // kZelError_DataMissing, while the line that goes on from it answers kOk though it paints
  // nothing.
  const auto missed = [&] {
    EXPECT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {500, 200}, {600, 100}), kZelError_DataMissing);
    EXPECT_EQ(ZelApplyLineCopyStamp(photo.server, H(picture), {500, 210}, {600, 110}), kOk);
  };
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 15), kOk);
  missed();
  EXPECT_EQ(Capability(photo.server), (std::array<uint32_t, 5>{}));
  EXPECT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kZelError_PartMissing);
  missed();
  photo.Stamp(picture, 1, 15, {200, 50}, {{60, 60}});
  const Picture once = picture->Duplicate();
  missed(), missed();
  photo.Stamp(picture, 1, 15, {90, 90}, {{200, 80}});
  const Picture twice = picture->Duplicate();
  missed();
  // Two undos lead from `twice` over `once` to `plain`, so none of the missed strokes in between
  // counted as a step.
  for (const Picture& before : {once, plain}) {
    ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, before), 0);
  }
  missed();
  EXPECT_EQ(Capability(photo.server), (std::array<uint32_t, 5>{0, 0, 0, 1, 1}));
  ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, once), 0);
  missed();
  // With one stroke redone and the other still undone, a revert makes both available again, in
  // their order.
  ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
  for (const Picture& after : {once, twice}) {
    ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, after), 0);
  }
}

// Each case edits the photo and leaves `picture` as the host should see it. The loop below ends
// the mode, saves, opens the photo again and expects the same pixels from the develop.
TEST_F(Stamping, NothingIsLostAndNothingComesBack) {
  using Steps = std::function<void(const RetouchedPhoto&, Picture&)>;
  const auto first = [](const RetouchedPhoto& p, Picture& picture) { p.Stamp(picture, 1, 15, {200, 50}, {{60, 60}}); };
  const auto second = [](const RetouchedPhoto& p, Picture& picture) { p.Stamp(picture, 1, 15, {90, 90}, {{200, 80}}); };
  const auto restart = [](const RetouchedPhoto& p) {
    EXPECT_EQ(ZelEndCopyStampProcess(p.server), kOk);
    EXPECT_EQ(ZelStartCopyStampProcess(p.server), kOk);
  };
  const std::pair<const char*, Steps> cases[] = {
      {"a stroke that begins outside",
       [&](auto& p, Picture& picture) {
         EXPECT_EQ(ZelSetCopyStampMask(p.server, 1, 15), kOk);
         EXPECT_EQ(ZelApplyCopyStamp(p.server, H(picture), {500, 200}, {600, 100}), kZelError_DataMissing);
         EXPECT_EQ(ZelApplyLineCopyStamp(p.server, H(picture), {300, 200}, {400, 100}), kOk);
       }},
      {"a stroke that goes on after a commit",
       [&](auto& p, Picture& picture) {
         first(p, picture);
         EXPECT_EQ(ZelCommitCopyStamp(p.server), kOk);
         // The commit stores the stroke without closing it: the line still goes on from (60, 60).
         EXPECT_EQ(ZelApplyLineCopyStamp(p.server, H(picture), {300, 150}, {100, 100}), kOk);
       }},
      {"undone, then committed",
       [&](auto& p, Picture& picture) {
         first(p, picture), second(p, picture);
         EXPECT_EQ(ZelUndoCopyStamp(p.server, H(picture)), kOk);
         EXPECT_EQ(ZelCommitCopyStamp(p.server), kOk);
       }},
      {"turned in a later mode",
       [&](auto& p, Picture& picture) {
         first(p, picture), restart(p);
         EXPECT_EQ(Set(p.server, kZelPropertyQuarterTurn, 1u), kOk);
         picture = Turned(picture, 90);
         second(p, picture);
       }},
      {"turned between two modes, and the old stamp replaced",
       [&](auto& p, Picture& picture) {
         const Picture plain = Turned(picture, 180);
         first(p, picture);
         EXPECT_EQ(ZelEndCopyStampProcess(p.server), kOk);
         p.Turn(180);
         EXPECT_EQ(ZelStartCopyStampProcess(p.server), kOk);
         picture = plain;
         // A new mode has strokes to undo but none to go on with, so the line is refused while the
         // undo below reaches the stroke of the earlier mode.
         EXPECT_EQ(ZelApplyLineCopyStamp(p.server, H(picture), {9, 9}, {99, 99}), kZelError_PartMissing);
         EXPECT_EQ(ZelUndoCopyStamp(p.server, H(picture)), kOk);
         second(p, picture);
       }},
      {"started twice",
       [&](auto& p, Picture& picture) {
         first(p, picture), second(p, picture);
         // Starting again, even with another number, keeps both strokes, and the undo takes back
         // just the second.
         EXPECT_EQ(ZelStartCopyStampProcessEx(p.server, 2), kOk);
         EXPECT_EQ(ZelUndoCopyStamp(p.server, H(picture)), kOk);
       }},
      {"developed for the host before a commit",
       [&](auto& p, Picture& picture) {
         first(p, picture), restart(p), second(p, picture);
         // One stroke is from an earlier mode and one is not yet committed. Developing both levels
         // here must neither lose the new one nor let a stroke count twice.
         const Picture stage = p.Develop({}, nullptr, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
         p.GoOn(stage, kZelProcessSequenceType_CopyStamp, kZelProcessLV_2nd);
       }},
      {"reset: what was not committed goes, the brush stays",
       [&](auto& p, Picture& picture) {
         // A reset is refused after nothing but the plain start, as RefusesWhatItCannotDo shows,
         // so the mode is entered with a number.
         EXPECT_EQ(ZelStartCopyStampProcessEx(p.server, 0), kOk);
         // The stroke that the reset will drop goes onto a copy, and `picture` stays free of it.
         // The stamp after the reset sets no brush and relies on shape 1 and radius 15 from the
         // dropped one.
         Picture dropped = picture->Duplicate();
         second(p, dropped);
         EXPECT_EQ(ZelResetCopyStampProcess(p.server), kOk);
         EXPECT_EQ(ZelApplyCopyStamp(p.server, H(picture), {300, 200}, {100, 100}), kOk);
       }},
      {"reset after local light",
       [&](auto& p, Picture& picture) {
         EXPECT_EQ(ZelEndCopyStampProcess(p.server), kOk);
         EXPECT_EQ(ZelStartCopyStampProcessEx(p.server, 1), kOk);
         EXPECT_EQ(ZelApplyCopyStamp(p.server, H(picture), {1, 1}, {9, 9}), kZelError_PartMissing);
         EXPECT_EQ(ZelApplyLineCopyStamp(p.server, H(picture), {1, 1}, {9, 9}), kZelError_PartMissing);
         restart(p);
         Picture dropped = picture->Duplicate();
         second(p, dropped);
         EXPECT_EQ(ZelResetCopyStampProcess(p.server), kOk);
         EXPECT_EQ(ZelApplyCopyStamp(p.server, H(picture), {300, 200}, {100, 100}), kOk);
       }},
      {"all forgotten",
       [&](auto& p, Picture& picture) {
         Picture dropped = picture->Duplicate();
         first(p, dropped), restart(p);
         // The revert reaches a stroke of an earlier mode and needs no picture from the host; the
         // develop then no longer shows it.
         EXPECT_EQ(ZelRevertCopyStamp(p.server, nullptr), kOk);
         EXPECT_EQ(Farthest(p.Develop(), picture), 0);
         second(p, picture);
       }},
  };
  for (const auto& [name, steps] : cases) {
    SCOPED_TRACE(name);
    RetouchedPhoto photo;
    Picture picture = photo.Develop();
    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
    steps(photo, picture);
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
    photo.SaveAndReopen();
    EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
    // Holds for the whole table, since each case leaves at least one stamp behind.
    EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyCopyStampActive), 1u);
    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
    // The fourth number tells of a redo. Strokes undone before the save must not come back with
    // the photo.
    EXPECT_EQ(Capability(photo.server)[3], 0u) << "it can be redone";
  }
}

TEST_F(Stamping, IsNotLostToThatOfAPhotoOfAnotherSize) {
  const RetouchedPhoto photo, other(FileKind::Jpeg, CompressJpeg(PhotoPixels(300, 200), 300, 200, {.quality = 97}));
  for (const RetouchedPhoto* each : {&photo, &other}) {
    const Picture picture = each->Develop();
    ASSERT_EQ(ZelStartCopyStampProcess(each->server), kOk);
    each->Stamp(picture, 1, 15, {60, 20}, {{100, 100}});
    ASSERT_EQ(ZelEndCopyStampProcess(each->server), kOk);
  }
  const Picture before = photo.Develop();
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kOk);
  ASSERT_EQ(ZelGetFullRecipe(other.server, recipe), kOk);
  ASSERT_EQ(ZelPasteRecipe(recipe, photo.server), kOk);
  // The recipe brings a stamp made on 300 x 200 pixels. `photo` has 480 x 320, so it keeps its own
  // stamp and takes over nothing that shows.
  EXPECT_EQ(Farthest(photo.Develop(), before), 0);
}

TEST_F(Stamping, TakesBackStampsOfAnEarlierDay) {
  for (const auto& [kind, degrees] : {std::pair{FileKind::Jpeg, 0u}, {FileKind::Raw, 0u}, {FileKind::Raw, 90u}}) {
    RetouchedPhoto photo(kind);
    // The host's view in this mode: it develops the first level, then goes on to the second, which
    // has the stored stamps in it.
    const auto show = [&] {
      const Picture stage = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
      return photo.GoOn(stage, kZelProcessSequenceType_CopyStamp, kZelProcessLV_2nd);
    };
    Picture picture = show();
    // Turned already, as the photo is turned after the stamping and the later comparisons are made
    // in the new pose.
    const Picture plain = Turned(picture, degrees);
    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
    photo.Stamp(picture, 1, 21, {200, 100}, {{100, 100}});
    const Picture once = Turned(picture, degrees);
    // Overlaps the first stamp, so that taking it back has to bring out the first and not the bare
    // photo.
    photo.Stamp(picture, 0, 25, {100, 150}, {{110, 110}});
    const Picture twice = Turned(picture, degrees);
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
    photo.Turn(degrees);
    photo.SaveAndReopen();

    ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
    picture = show();
    EXPECT_EQ(Farthest(picture, twice), 0);
    ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, once), 0);
    ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, plain), 0);
    ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
    ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
    EXPECT_EQ(Farthest(show(), once), 0);
  }
}

TEST_F(Stamping, LeavesEmptyCornersEmpty) {
  const RetouchedPhoto photo;
  photo.Turn(0, 20);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  // 0 is not a rest here: it turns the photo a quarter anticlockwise, where 1 turns it clockwise.
  ASSERT_EQ(Set(photo.server, kZelPropertyQuarterTurn, 0u), kOk);
  const Picture plain = photo.Develop(), picture = photo.Develop();
  photo.Stamp(picture, 1, 90, {150, 180}, {{95, 95}});
  int32_t empty = 0, stamped = 0;
  // The farthest corner of this square is 85 pixels from (95, 95), within the radius of 90, so the
  // brush covers it whole.
  for (int32_t y = 35; y < 155; ++y) {
    for (int32_t x = 35; x < 155; ++x) {
      const auto isPhoto = [&](int32_t by) { return At(plain, x + by, y + by, 0) != 0; };
      if (isPhoto(0) && !isPhoto(-3)) continue;  // the rim
      ASSERT_EQ(At(picture, x, y, 0), isPhoto(0) ? At(plain, x + 150, y + 180, 0) : 0) << x << ", " << y;
      ++(isPhoto(0) ? stamped : empty);
    }
  }
  // Proves that the square held enough of both kinds for the loop to mean something.
  EXPECT_GT(std::min(empty, stamped), 1000);
  // Reads from (10, 10), which lies in the empty corner.
  photo.Stamp(picture, 1, 20, {-190, -280}, {{200, 290}});  // nor is anything copied from there
  EXPECT_EQ(At(picture, 200, 290, 0), At(plain, 200, 290, 0));
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
}

TEST_F(Stamping, RefusesWhatItCannotDo) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop(), picture = photo.Develop();
  const auto stamp = [&](const Picture& on) { return ZelApplyCopyStamp(photo.server, H(on), {200, 200}, {100, 100}); };
  uint32_t editing = 9;
  EXPECT_EQ(stamp(picture), kZelError_PartMissing);
  EXPECT_EQ(ZelEndCopyStampProcess(photo.server), kZelError_PartMissing);
  EXPECT_EQ(ZelStartCopyStampProcessEx(photo.server, 3), kZelError_NullPointer);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  EXPECT_EQ(ZelIsCopyStampMode(photo.server, &editing), kOk);
  EXPECT_EQ(editing, 1u);
  EXPECT_EQ(ZelResetCopyStampProcess(photo.server), kZelError_NullPointer);
  EXPECT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 1), kZelError_PartMissing);
  EXPECT_EQ(ZelApplyCopyStampWith2Image(photo.server, H(picture), H(plain), {}, {}), kZelError_NotSupported);
  EXPECT_EQ(ZelApplyLineCopyStamp(photo.server, H(picture), {1, 1}, {9, 9}), kZelError_PartMissing);

  // An unusable brush is taken without complaint when it is set, and refused when it stamps.
  for (const auto& [shape, size, expected] : {std::tuple{0u, 0u, kZelError_DataMissing},
                                              {2, 10, kZelError_PartMissing},
                                              {0, 20000, kZelError_DataMissing},
                                              {1, UINT32_MAX, kZelError_DataMissing}}) {
    ASSERT_EQ(ZelSetCopyStampMask(photo.server, shape, size), kOk);
    EXPECT_EQ(stamp(picture), expected) << size;
  }
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 1, 10), kOk);
  const Picture interleaved = plain->Duplicate();
  ASSERT_EQ(interleaved->ConvertPixelOrder(kZelPixelOrder_Interleaved, 0), kOk);
  EXPECT_EQ(stamp(nullptr), kZelError_NullPointer);
  EXPECT_EQ(stamp(plain->CreateConverted8Bit()), kZelError_NotSupported);
  EXPECT_EQ(stamp(interleaved), kZelError_NotSupported);
  // The way from one to the other is 2^32 - 1, more than an int32_t holds, so the offset cannot be
  // worked out in that type.
  EXPECT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {INT32_MIN, 0}, {INT32_MAX, 0}), kZelError_DataMissing);
  EXPECT_EQ(Farthest(picture, plain), 0);
  ASSERT_EQ(ZelCommitCopyStamp(photo.server), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), plain), 0);
}

TEST_F(Stamping, FromASecondPictureChangesOnlyTheHostsPicture) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop(), picture = photo.Develop(), second = Turned(plain, 180);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 2), kOk);
  ASSERT_EQ(ZelSetCopyStampMaskEx(photo.server, 0, 20, 50), kOk);
  EXPECT_EQ(ZelApplyCopyStampWith2Image(photo.server, H(picture), H(Turned(plain, 90)), {}, {}), kZelError_NullPointer);
  ASSERT_EQ(ZelApplyCopyStampWith2Image(photo.server, H(picture), H(second), {100, 100}, {100, 100}), kOk);
  // The brush of size 20 and strength 50 fades out at its rim: 25 pixels from the middle the two
  // pictures are mixed half and half, and at 31 nothing is painted.
  EXPECT_NEAR(At(picture, 125, 100, 0), (At(plain, 125, 100, 0) + At(second, 125, 100, 0)) / 2, 1);
  EXPECT_EQ(At(picture, 131, 100, 0), At(plain, 131, 100, 0));
  ASSERT_EQ(ZelApplyLineCopyStampWith2Image(photo.server, H(picture), H(second), {100, 200}, {100, 200}), kOk);
  EXPECT_EQ(At(picture, 110, 170, 0), At(second, 110, 170, 0));

  const Picture stamped = picture->Duplicate();
  ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, plain), 0);
  ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, stamped), 0);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  // Stamps from a second picture can be undone and redone, but they do not show in the developed
  // photo.
  EXPECT_EQ(Farthest(photo.Develop(), plain), 0);
}

TEST_F(Stamping, FromSeveralPicturesIsTakenBackAndRepeatedExactly) {
  const RetouchedPhoto photo;
  Picture picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  photo.Stamp(picture, 1, 15, {9, 9}, {{60, 100}, {90, 60}});  // a stored one in the same place
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  // `steps` begins with the stored stamp in it, so the revert at the end must stop there and not
  // at the bare photo.
  std::vector<Picture> steps{picture->Duplicate()}, shots{Turned(picture, 180), picture->Duplicate()};
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 2), kOk);
  ASSERT_EQ(ZelSetCopyStampMaskEx(photo.server, 0, 20, 50), kOk);
  for (int32_t i = 0; i < 6; ++i) {
    const ZelHandle shot = H(shots[static_cast<size_t>(i % 2)]);
    // The strokes run close together and overlap, so an undo has to restore what earlier ones left
    // beneath.
    const tagZelPoint from{60 + 12 * i, 100}, to{90, 60 + 20 * i};
    ASSERT_EQ(ZelApplyCopyStampWith2Image(photo.server, H(picture), shot, {from.x + 50, from.y + 40}, from), kOk);
    ASSERT_EQ(ZelApplyLineCopyStampWith2Image(photo.server, H(picture), shot, {to.x + 50, to.y + 40}, to), kOk);
    steps.push_back(picture->Duplicate());
    photo.GoOn(photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st),
               kZelProcessSequenceType_CopyStamp, kZelProcessLV_2nd);
    // After the fourth stroke the photo turns once, so the undos and redos below have to cross the
    // turn.
    if (i != 3) continue;
    ASSERT_EQ(Set(photo.server, kZelPropertyQuarterTurn, 1u), kOk);
    for (std::vector<Picture>* pictures : {&steps, &shots})
      for (Picture& each : *pictures) each = Turned(each, 90);
    picture = steps.back()->Duplicate();
  }
  // Another radius than that of the strokes, which must be repeated with the brush that made them.
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 0, 30), kOk);
  // Runs between the steps below. A stroke that misses and a call that is not supported must leave
  // what can be undone and redone as it is.
  const auto miss = [&] {
    EXPECT_EQ(ZelApplyCopyStampWith2Image(photo.server, H(picture), H(shots[0]), {900, 900}, {900, 800}),
              kZelError_DataMissing);
    EXPECT_EQ(ZelApplyDustReduction(photo.server, H(picture), 0, {100, 100}), kZelError_NotSupported);
  };
  // The decrement in the condition makes the body see 5 down to 0, which suits an unsigned i that
  // cannot go below zero.
  for (size_t i = 6; i-- > 0; miss()) {
    ASSERT_EQ(ZelUndoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, steps[i]), 0) << i;
  }
  for (size_t i = 1; i <= 4; ++i, miss()) {
    ASSERT_EQ(ZelRedoCopyStamp(photo.server, H(picture)), kOk);
    EXPECT_EQ(Farthest(picture, steps[i]), 0) << i;
  }
  ASSERT_EQ(ZelApplyAllCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, steps[6]), 0);
  ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, steps[0]), 0);
}
