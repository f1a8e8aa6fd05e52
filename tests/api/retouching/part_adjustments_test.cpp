// A host paints local adjustments.
#include "retouch/parts/part_groups.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr ZelError kOk = kZelError_None;
using Adjusting = Started;

}  // namespace

// The groups are numbered from 1, and the first is selected after a start. Its brightness is
// raised by default, so a bare stroke already shows. The settings belong to the selected group, so
// the order of selecting and setting matters throughout.
TEST_F(Adjusting, ShowsTheSettingsOfEachGroup) {
  RetouchedPhoto photo;
  const Picture plain = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  uint32_t groups = 0;
  EXPECT_EQ(ZelGetPartAdjustmentGroupCount(photo.server, &groups), kOk);
  EXPECT_EQ(groups, 6u);
  const Picture first = photo.Brush({plain}, 30, 0, {{100, 100}});
  for (size_t c = 0; c < 3; ++c) {
    // The default lift turns a value v between 0 and 1 into 1 - (1 - v)^2.6, so 0.5 becomes about
    // 0.835. The point (110, 90) is 14 pixels from the middle of a brush of radius 30, while (136,
    // 100) is 36 away and keeps its value.
    EXPECT_NEAR(At(first, 110, 90, c), 65535 * (1 - std::pow(1 - At(plain, 110, 90, c) / 65535.0, 2.6)), 1);
    EXPECT_EQ(At(first, 136, 100, c), At(plain, 136, 100, c));
  }

  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 2), kOk);
  photo.Brush({plain}, 30, 0, {{400, 60}});
  // With its brightness taken back the second group has no effect left, though its stroke remains.
  // The first group keeps its lift, because the call reaches the selected group alone.
  ASSERT_EQ(ZelRevertRecipeItemToCaptured(photo.server, kZelPropertyPartAdjustmentBrightness), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), first), 0);
  ASSERT_EQ(Set(photo.server, kZelPropertyPartAdjustmentSaturation, 0.0), kOk);
  const Picture grey = photo.Develop();
  const double light = 0.299 * At(plain, 400, 60, 0) + 0.587 * At(plain, 400, 60, 1) + 0.114 * At(plain, 400, 60, 2);
  for (size_t c = 0; c < 3; ++c) EXPECT_NEAR(At(grey, 400, 60, c), light, 64);

  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  photo.SaveAndReopen();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyPartAdjustmentSaturation), 100);
  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 2), kOk);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyPartAdjustmentSaturation), 0);

  auto state = Get<ZelPartAdjustmentState>(photo.server, kZelPropertyPartAdjustmentState);
  // The first six numbers tell which groups hold strokes, here 1 and 2. The last six switch the
  // groups on, so index 7 is the switch of group 2, and with it off the picture is that of the
  // first group.
  EXPECT_EQ(state, (ZelPartAdjustmentState{1, 1, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1}));
  state[7] = 0;
  ASSERT_EQ(Set(photo.server, kZelPropertyPartAdjustmentState, state), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), first), 0);
}

TEST_F(Adjusting, ContrastPartsDarkFromBrightAndHueTurnsRedTowardsYellow) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  photo.Brush({plain}, 30, 0, {{60, 40}, {430, 280}, {430, 40}});  // on dark, bright and red
  // Sets all three values on each call, so that the second picture does not inherit the contrast
  // of the first. Brightness goes to 0 because its default lift would mix with the effect of the
  // others.
  const auto with = [&](double contrast, double hue) {
    EXPECT_EQ(Set(photo.server, kZelPropertyPartAdjustmentBrightness, 0.0), kOk);
    EXPECT_EQ(Set(photo.server, kZelPropertyPartAdjustmentContrast, contrast), kOk);
    EXPECT_EQ(Set(photo.server, kZelPropertyPartAdjustmentHueRotation, hue), kOk);
    return photo.Develop();
  };
  const Picture harder = with(100, 0), yellower = with(0, 30);
  EXPECT_LT(At(harder, 60, 40, 1), At(plain, 60, 40, 1) - 3000);
  EXPECT_GT(At(harder, 430, 280, 1), At(plain, 430, 280, 1) + 3000);
  EXPECT_GT(At(yellower, 430, 40, 1), At(plain, 430, 40, 1) + 2000);
  EXPECT_LT(At(yellower, 430, 40, 2), At(plain, 430, 40, 2) - 8000);
}

// As pupils in the window of an editor, where what was red must not shine through.
TEST_F(Adjusting, SmallBrushesCountFullyInSmallPreviews) {
  const RetouchedPhoto photo;
  constexpr auto kSequence = kZelProcessSequenceType_FastPreview;
  constexpr tagZelRect kAll{0, 0, RetouchedPhoto::kWidth, RetouchedPhoto::kHeight};
  const Picture first = photo.Develop({}, nullptr, nullptr, kSequence, kZelProcessLV_1st);
  // An eighth of the photo: 480 x 320 becomes 60 x 40. The brush at (100, 100) lands on (12, 12),
  // and its radius of 16 shrinks to 2 pixels, yet the middle has to get the full lift.
  const auto preview = [&] { return photo.GoOn(first, kSequence, kZelProcessLV_2nd, kAll, {60, 40}); };
  const Picture plain = preview();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  photo.Brush({photo.Develop()}, 16, 0, {{100, 100}});
  const double lifted = 65535 * (1 - std::pow(1 - At(plain, 12, 12, 0) / 65535.0, 2.6));
  EXPECT_NEAR(At(preview(), 12, 12, 0), lifted, 500);
}

TEST_F(Adjusting, UndoShowsWithTheNextDevelopAndLasts) {
  RetouchedPhoto photo;
  const Picture plain = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  const Picture once = photo.Brush({plain}, 20, 100, {{100, 100}, {200, 120}});
  // Given `plain` once more, the brush still shows both strokes, since it renders what the group
  // holds onto the picture of the host.
  const Picture twice = photo.Brush({plain}, 20, 100, {{150, 60}, {150, 200}});
  // The undo calls get no picture from the host, so their outcome is read from a new develop.
  const auto expect = [&](ZelError error, const Picture& picture) {
    EXPECT_EQ(error, kOk);
    EXPECT_EQ(Farthest(photo.Develop(), picture), 0);
  };
  expect(ZelRevertCopyStamp(photo.server, nullptr), plain);
  expect(ZelRedoCopyStamp(photo.server, nullptr), once);
  expect(ZelApplyAllCopyStamp(photo.server, nullptr), twice);
  expect(ZelUndoCopyStamp(photo.server, nullptr), once);
  expect(ZelEndCopyStampProcess(photo.server), once);
  photo.SaveAndReopen();
  expect(kOk, once);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  // The second stroke was undone when the mode ended, and the saved recipe no longer has it.
  EXPECT_EQ(ZelRedoCopyStamp(photo.server, nullptr), kZelError_PartMissing);
}

TEST_F(Adjusting, AllGroupsTurnWithThePhoto) {
  const RetouchedPhoto photo;
  const Picture plain = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  const Picture dab = photo.Brush({plain}, 21, 40, {{100, 60}});
  // Another group is selected during the turn, to prove that the dab in group 1 turns as well.
  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 3), kOk);
  ASSERT_EQ(Set(photo.server, kZelPropertyQuarterTurn, 1u), kOk);
  ZelHandle turned = nullptr;
  ASSERT_EQ(ZelRotateImage(H(plain), 90, 0, 0, nullptr, &turned), kOk);
  const Picture shown = photo.Brush({Adopt(turned)}, 10, 0, {{20, 400}});
  // Clockwise, (x, y) goes to (height - 1 - y, x): (100, 60) is found at (259, 100).
  EXPECT_EQ(At(shown, RetouchedPhoto::kHeight - 1 - 60, 100, 0), At(dab, 100, 60, 0));
  EXPECT_EQ(Farthest(photo.Develop(), shown), 0);
}

TEST_F(Adjusting, RendersOntoACutOut) {
  const RetouchedPhoto photo(FileKind::Raw);
  const Picture plain = photo.Develop();
  const tagZelRect view{130, 70, 200, 100};
  Handle array, cut;
  ASSERT_EQ(ZelCreateImageArray(&array), kOk);
  ASSERT_EQ(ZelPartialImage(H(plain), view, &cut), kOk);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  // Refused calls one after the other: no picture in the array, a line without a stroke to go on,
  // a brush far too large, and a group beyond the sixth. The develop after them must still be
  // plain.
  EXPECT_EQ(ZelApplyPartStamp(photo.server, array, &cut, view, {0, 0}), kZelError_NullPointer);
  ASSERT_EQ(ZelAddImageArrayItem(array, H(plain)), kOk);
  EXPECT_EQ(ZelApplyLinePartStamp(photo.server, array, &cut, view, {0, 0}), kZelError_PartMissing);
  ASSERT_EQ(ZelSetCopyStampMaskEx(photo.server, 0, 100000, 100), kOk);
  EXPECT_EQ(ZelApplyPartStamp(photo.server, array, &cut, view, {0, 0}), kZelError_OutOfMemory);
  EXPECT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 7), kZelError_NullPointer);
  EXPECT_EQ(Farthest(photo.Develop(), plain), 0);

  photo.Brush({plain}, 25, 10, {{100, 60}, {300, 100}});
  // Goes on with the stroke of `Brush`, now into the cut-out. That was taken from `plain`, yet
  // afterwards it must match the developed photo over the whole view, the earlier part of the
  // stroke included.
  ASSERT_EQ(ZelApplyLinePartStamp(photo.server, array, &cut, view, {300, 200}), kOk);
  EXPECT_EQ(Farthest(Picture::Retain(As<CZelImage>(ObjectOf(cut))), photo.Develop(), {view.x, view.y}), 0);
}

TEST_F(Adjusting, TheSixthGroupReducesMoire) {
  // Grey cloth with weak coloured stripes.
  constexpr int32_t kSide = 256;
  // The first and the last colour swing against each other by 8 while the middle one stays at 128,
  // so the stripes are nearly pure colour.
  Bytes pixels;
  for (int32_t y = 0; y < kSide; ++y)
    for (int32_t x = 0; x < kSide; ++x)
      for (const double share : {-1.0, 0.0, 1.0}) pixels.push_back(static_cast<uint8_t>(128 + 8 * share * std::sin(x)));
  const OpenedPhoto photo(CompressJpeg(pixels, kSide, kSide, {.quality = 100}));
  // Sums how far red and blue lie apart along 25 pixels of one row, which is 0 for grey. From 88
  // they lie under the brush of radius 40 around (100, 100), and from 180 well outside.
  const auto stripesAt = [](const Picture& picture, int32_t left) {
    int sum = 0;
    for (int32_t x = left; x < left + 25; ++x) sum += std::abs(At(picture, x, 100, 0) - At(picture, x, 100, 2));
    return sum;
  };
  const Picture plain = photo.Develop(),
                black = CZelImage::Create({kSide, kSide}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  Handle array, shown, second;
  ASSERT_EQ(ZelCreateImageArray(&array), kOk);
  ASSERT_EQ(ZelAddImageArrayItem(array, H(plain)), kOk);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 6), kOk);
  ASSERT_EQ(ZelSetCopyStampMaskEx(photo.server, 0, 40, 0), kOk);
  ASSERT_EQ(ZelApplyPartStamp(photo.server, array, &shown, {}, {100, 100}), kOk);
  EXPECT_LT(stripesAt(photo.Develop(), 88), stripesAt(plain, 88) * 0.6);
  EXPECT_EQ(stripesAt(photo.Develop(), 180), stripesAt(plain, 180));

  // Under the brush the host's second picture stands for the reduced one: four fifths of it by default.
  EXPECT_EQ(ZelApplyLinePartStamp(photo.server, array, &second, {}, {110, 100}), kZelError_PartMissing);
  // The refused line has not ended the stroke, so it can go on once the second picture is there.
  ASSERT_EQ(ZelAddImageArrayItem(array, H(black)), kOk);
  ASSERT_EQ(ZelApplyLinePartStamp(photo.server, array, &second, {}, {110, 100}), kOk);
  // Black has the share of four fifths, and a fifth of `plain` remains: 30000 becomes 6000.
  EXPECT_EQ(At(Picture::Retain(As<CZelImage>(ObjectOf(second))), 100, 100, 1), At(plain, 100, 100, 1) / 5);

  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyPartAdjustmentMoireReduction, 0), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), plain), 0);
}

TEST_F(Adjusting, TheBrushAgainstMoireShowsWhatIsDeveloped) {
  const RetouchedPhoto photo;
  constexpr auto kSequence = kZelProcessSequenceType_PartAdjustment;
  const Picture plain =
      photo.GoOn(photo.Develop({}, nullptr, nullptr, kSequence, kZelProcessLV_1st), kSequence, kZelProcessLV_2nd);
  Handle pictures, info, both;
  ASSERT_EQ(ZelCreateImageArray(&pictures), kOk);
  ASSERT_EQ(ZelAddImageArrayItem(pictures, H(plain)), kOk);
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kOk);
  ASSERT_EQ(ZelProcessImageArrayWithImageArrayEx(photo.server, pictures, kZelProcessSequenceType_ColorMoire,
                                                 kZelProcessLV_All, {}, {}, info, &both),
            kOk);
  ZelHandle reduced = nullptr;
  // The second item of the answer is the picture with reduced moire, which the brush takes beside
  // `plain`.
  ASSERT_EQ(ZelGetImageArrayItem(both, 1, &reduced), kOk);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo.server, 6), kOk);
  const Picture shown =
      photo.Brush({plain, Picture::Retain(As<CZelImage>(ObjectOf(reduced)))}, 60, 0, {{100, 100}, {300, 200}});
  EXPECT_GT(Farthest(shown, plain), 1000);
  EXPECT_EQ(Farthest(shown, photo.Develop()), 0);
}

TEST_F(Adjusting, HasStagesOfItsOwn) {
  for (const FileKind kind : {FileKind::Jpeg, FileKind::Raw}) {
    const RetouchedPhoto photo(kind);
    photo.Turn(90);
    constexpr auto kSequence = kZelProcessSequenceType_PartAdjustment;
    const Picture plain =
        photo.GoOn(photo.Develop({}, nullptr, nullptr, kSequence, kZelProcessLV_1st), kSequence, kZelProcessLV_2nd);
    ASSERT_EQ(ZelStartCopyStampProcessEx(photo.server, 1), kOk);
    const Picture shown = photo.Brush({plain}, 30, 60, {{100, 100}, {200, 400}});
    EXPECT_EQ(Farthest(photo.GoOn(plain, kSequence, kZelProcessLV_3rd), shown), 0);
    // After the turn the photo is 320 wide and 480 high, so rows 300 to 449 exist. A part of the
    // third level must match the same place in the whole.
    EXPECT_EQ(Farthest(photo.GoOn(plain, kSequence, kZelProcessLV_3rd, {120, 300, 100, 150}), shown, {120, 300}), 0);
  }
}
