// A host removes dust: by hand, and from the camera's list.
#include <fstream>
#include <random>

#include "base/fpoint.h"
#include "core/arrays.h"
#include "retouch/line_walk.h"
#include "tests/api/retouching/retouched_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr ZelError kOk = kZelError_None;
constexpr int32_t kWidth = 480, kHeight = 320;
// Places are in pixels of the full photo. The first three are in the camera's list, the other two
// are not. The speck at x = 3 is cut by the left edge, which makes it the hard case for repairs
// and for tilted pictures.
constexpr tagZelPoint kListed[] = {{100, 80}, {380, 240}, {3, 160}}, kUnlisted{240, 100}, kBright{240, 240};

// A grey sky with a little grain, darkened by soft specks; one speck is bright.
std::vector<uint16_t> DustySky() {
  // The generator starts from its default seed, so every call gives the same sky and pictures can
  // be compared exactly.
  std::minstd_rand grain;
  std::vector<uint16_t> sky;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      const auto cover = [&](tagZelPoint p, double radius) {
        // Full cover up to two pixels inside the radius, then a linear fall to nothing. For radius
        // 7: 1 at distance 5, 0.5 at 6, 0 at 7.
        return std::clamp((radius - std::hypot(x - p.x, y - p.y)) / 2, 0.0, 1.0);
      };
      // The bright speck counts negatively. Full shadow gives 36000 * 0.65 = 23400, full light
      // 36000 * 1.35 = 48600, which still fits 16 bits with the grain added.
      double shadow = cover(kUnlisted, 7) - cover(kBright, 3);
      for (const tagZelPoint speck : kListed) shadow += cover(speck, 7);
      // The grain is drawn once per pixel and the value stored three times, so the sky stays grey.
      sky.insert(sky.end(), 3,
                 static_cast<uint16_t>((36000 + static_cast<double>(grain() % 200)) * (1 - 0.35 * shadow)));
    }
  }
  return sky;
}

// As the camera lists it: on a grid of half the sensor's size, at the aperture of the shot. One place is clean.
void AddDustList(ShotOptions& shot) {
  ByteWriter list;
  list.Put<uint8_t>(1).Put<uint8_t>(0).Put<uint8_t>(48).Put<uint8_t>(0);
  for (const uint16_t word : {100, 4, 1, 1, kWidth / 2, kHeight / 2, kWidth, kHeight, 6000, 1000}) list.Put(word);
  // The four bytes and ten words above make 24 bytes; zeros fill them up to 36, where the places
  // begin.
  list.PutZeros(36 - list.size());
  for (const tagZelPoint speck : {kListed[0], kListed[1], kListed[2], {300, 160}})
    for (const int32_t word : {speck.x / 2, speck.y / 2, 2}) list.Put(static_cast<uint16_t>(word));
  std::vector<uint32_t> settings(17);
  // The first word equals the size of the table in bytes: 17 words of 2 are 34.
  settings[0] = 34, settings[16] = 100;  // the pupil lies where it lay for the list
  shot.moreMakerNote.Bytes(0x0097, list.Take()).Short(0x0093, settings);
}

// A photo of the dusty sky with the camera's list in its maker note, as a raw file or as a JPEG.
// Both kinds start from the same pixels, so the same places and limits serve for both.
class DustyPhoto : public RetouchedPhoto {
 public:
  explicit DustyPhoto(FileKind kind) : RetouchedPhoto(kind, File(kind)) {}

  // The first stage of the copy stamp sequence, the picture handed to the repair calls. It does
  // not follow the photo's orientation: a speck is found at its listed place even after Turn(90).
  Picture OnTheSensor() const {
    return Develop({}, nullptr, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
  }

 private:
  // Static because it runs while the base class is being constructed, before this object can be
  // used.
  static Bytes File(FileKind kind) {
    ShotOptions shot = ShotOf(kWidth, kHeight);
    AddDustList(shot);
    if (kind == FileKind::Raw) return Or2Photo(shot, MosaicOf(DustySky(), kWidth, kHeight)).bytes;
    JpegOptions options;
    options.shot = shot;
    options.picture = JpegOf(DustySky());
    return JpegPhoto(options).bytes;
  }
};

// How far the worst pixel near a point is from the sky, but for empty corners, in a picture that shows the photo from
// `corner` on at `scale`.
int Blemish(const Picture& picture, tagZelFPoint point, double scale = 1, tagZelPoint corner = {}) {
  // One channel is enough, since sky and specks are grey.
  const Plane<uint16_t> green = RgbView16::Of(*picture)->planes[1];
  // The place is given in the whole picture at full size, then moved by the corner and scaled. The
  // reach of 9 covers a speck of radius 7 with two pixels to spare.
  const int32_t x = ToInt((point.x - corner.x) * scale), y = ToInt((point.y - corner.y) * scale),
                reach = ToInt(9 * scale);
  int worst = 0;
  for (int32_t row = y - reach; row <= y + reach; ++row)
    for (int32_t column = x - reach; column <= x + reach; ++column)
      if (const int sample = green.ClampedRow(row)[ClampIndex(column, green.width())]; sample != 0)
        worst = std::max(worst, std::abs(sample - 36100));
  return worst;
}
// In the source pixels a full speck is about 0.35 * 36100 = 12600 away from the sky and grain at
// most 100. A clean place therefore has ample room below the first limit and a speck lies well
// above the second. The third lets a whole speck pass but not black, which is some 36000 away.
constexpr int kClean = 1500, kDusty = 6000, kSpeck = 16000;

// In every size, part and pose, with the rest of the dust still there.
void ExpectGone(const DustyPhoto& photo, std::span<const tagZelPoint> gone, tagZelPoint left) {
  for (const auto& [degrees, angle] : {std::pair{0u, 0.0}, {90, 0}, {180, 6}}) {
    SCOPED_TRACE(degrees);
    photo.Turn(degrees, angle);
    const tagZelSize size = photo.Size();
    // Orientation and tilt act as one angle: 180 and 6 give 186 degrees.
    const double turn = (degrees + angle) * std::numbers::pi / 180;
    const auto turned = [&](tagZelPoint p) {
      const double x = p.x - kWidth / 2, y = p.y - kHeight / 2;
      // Turns the place about the middle of the photo and sets it down from the middle of the
      // turned picture. For 90 degrees (100, 80) is (-140, -80) from the middle, becomes (80,
      // -140), and lands at (240, 100) in a picture 320 wide and 480 high.
      return tagZelFPoint{x * std::cos(turn) - y * std::sin(turn) + size.width / 2,
                          x * std::sin(turn) + y * std::cos(turn) + size.height / 2};
    };
    // The sizes asked for here and below, a half and two fifths, must match the scales 0.5 and 0.4
    // given to Blemish.
    const Picture whole = photo.Develop(), half = photo.Develop({size.width / 2, size.height / 2});
    const Picture preview = photo.GoOn(
        photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st),
        kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd, {}, {size.width * 2 / 5, size.height * 2 / 5});
    // The speck nobody removed must still show. Without this check, a picture in which dust is not
    // visible at all would pass.
    EXPECT_GT(Blemish(whole, turned(left)), kDusty);
    for (const tagZelPoint speck : gone) {
      SCOPED_TRACE(testing::Message() << speck.x << ", " << speck.y);
      const tagZelFPoint at = turned(speck);
      if (speck.x < 20 && angle != 0) {  // beside an empty corner a trace of it may stay, but no black comes in
        EXPECT_LT(Blemish(whole, at), kSpeck);
        continue;
      }
      EXPECT_LT(Blemish(whole, at), kClean);
      EXPECT_LT(Blemish(half, at, 0.5), kClean);
      EXPECT_LT(Blemish(preview, at, 0.4), kClean);
      // Starting two pixels left of the centre, the part holds just a piece of the speck. The top
      // needs the bound: at 90 degrees the speck at (3, 160) lands at (160, 3), and 3 - 30 is
      // above the picture.
      const tagZelRect part{ToInt(at.x) - 2, std::max(ToInt(at.y) - 30, 0), 60, 50};  // cuts the speck
      EXPECT_LT(Blemish(photo.Part(part), at, 1, {part.x, part.y}), kClean);
    }
  }
}

// Tests of this suite run twice, once on a JPEG and once on a raw file.
struct Dust : Started, testing::WithParamInterface<FileKind> {};
INSTANTIATE_TEST_SUITE_P(, Dust, testing::Values(FileKind::Jpeg, FileKind::Raw));

}  // namespace

TEST_P(Dust, GoesByHand) {
  DustyPhoto photo(GetParam());
  // One picture stays as the reference, the other is changed in place by the calls below.
  const Picture plain = photo.Develop(), picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 0, 30), kOk);
  // A clean place and one far outside the photo are refused alike; the third call names a real
  // speck but a kind of dust other than 0 or 1. None of them may touch the picture.
  EXPECT_EQ(ZelApplyDustReduction(photo.server, H(picture), 0, {300, 160}), kZelError_NotSupported);
  EXPECT_EQ(ZelApplyDustReduction(photo.server, H(picture), 0, {-5000, INT32_MAX}), kZelError_NotSupported);
  EXPECT_EQ(ZelApplyDustReduction(photo.server, H(picture), 2, kUnlisted), kZelError_NullPointer);
  EXPECT_EQ(Farthest(picture, plain), 0);

  const tagZelPoint gone[] = {kUnlisted, kListed[2], kBright};
  // The loop goes by reference so that the address tells the bright speck, which needs kind 1
  // where dark ones need 0. The place given is off by (2, -3), so the repair has to find the speck
  // around it.
  for (const tagZelPoint& speck : gone)
    ASSERT_EQ(ZelApplyDustReduction(photo.server, H(picture), &speck == &gone[2], {speck.x + 2, speck.y - 3}), kOk)
        << speck.x;
  // Duplicated now, because the revert below works on the picture itself.
  const Picture repaired = picture->Duplicate();
  ASSERT_EQ(ZelRevertCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, plain), 0);
  // Reverting with a picture restores its pixels but keeps the repairs on record. Applying them
  // all again must give the same pixels exactly.
  ASSERT_EQ(ZelApplyAllCopyStamp(photo.server, H(picture)), kOk);
  EXPECT_EQ(Farthest(picture, repaired), 0);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  // The repairs are saved after the process has ended; the reopened photo must develop to the same
  // pixels without any further call.
  photo.SaveAndReopen();
  EXPECT_EQ(Farthest(photo.Develop(), repaired), 0);
  // The part starts in the centre of a repaired speck, so it must be repaired from surroundings
  // that it does not show itself.
  EXPECT_EQ(Farthest(photo.Part({240, 100, 9, 9}), repaired, {240, 100}), 0);
  // The first listed speck is the one left over: repairs by hand do not bring in the camera's
  // list.
  ExpectGone(photo, gone, kListed[0]);
}

// The second repair looks at the place of the first, which looks still further.
TEST_P(Dust, IsRepairedInAPartFromWhatTheHostIsTold) {
  const DustyPhoto photo(GetParam());
  const Picture picture = photo.Develop();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  ASSERT_EQ(ZelSetCopyStampMask(photo.server, 0, 45), kOk);
  for (const tagZelPoint& speck : {kListed[0], kUnlisted})
    ASSERT_EQ(ZelApplyDustReduction(photo.server, H(picture), 0, speck), kOk);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);

  // A small window around the second repaired speck. It does not contain the first repair, on
  // which its pixels depend.
  constexpr tagZelRect kDisplay{235, 90, 20, 20};
  Handle told;
  ASSERT_EQ(ZelCreateFRectArray(&told), kOk);
  ASSERT_EQ(ZelGetProcessRectArrayForDisplayRect(photo.server, ToFRect(kDisplay), told), kOk);
  Rect needed;
  tagZelFRect rect{};
  // The loop ends with the first index the array refuses; the rectangles are joined into one that
  // encloses them.
  for (uint32_t i = 0; ZelGetFRectArrayItem(told, i, &rect) == kOk; ++i)
    needed = Enclosing(needed, {ToInt(rect.x), ToInt(rect.y), ToInt(rect.width), ToInt(rect.height)});
  // If the whole width were asked for, the comparison below would prove nothing.
  EXPECT_LT(needed.width, kWidth);
  constexpr auto kPreview = kZelProcessSequenceType_FastPreview;
  // The first stage runs on the given part, an empty one meaning the whole photo, and the second
  // shows the window. Both ways must agree exactly, or the host was told of too small an area.
  const auto show = [&](const tagZelRect& part) {
    ZelHandle first = nullptr;
    EXPECT_EQ(
        ZelProcessImageEx(photo.server, kZelImageSrc_FullView, kPreview, kZelProcessLV_1st, part, {}, nullptr, &first),
        kOk);
    return photo.GoOn(Adopt(first), kPreview, kZelProcessLV_2nd, kDisplay);
  };
  EXPECT_EQ(Farthest(show(needed.Record()), show({})), 0);
}

TEST_P(Dust, GoesByTheCamerasList) {
  DustyPhoto photo(GetParam());
  // The photo is turned before the deletion, to show that the list is applied in the sensor's own
  // directions.
  photo.Turn(90);
  const Picture picture = photo.OnTheSensor();
  uint32_t offered = 0;
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  EXPECT_EQ(ZelApplyCopyStamp(photo.server, H(picture), {1, 1}, {900, 900}), kZelError_DataMissing);
  ASSERT_EQ(ZelGetCopyStampCapability(photo.server, &offered, nullptr, nullptr, nullptr, nullptr), kOk);
  EXPECT_EQ(offered, 1u);
  ASSERT_EQ(ZelApplyDustDeleteData(photo.server, H(picture)), kOk);
  EXPECT_LT(Blemish(picture, {100, 80}), kClean);
  ASSERT_EQ(ZelEndCopyStampProcess(photo.server), kOk);
  // Turned back, so that (100, 80) is again where the speck lies in the developed picture.
  photo.Turn(0);
  EXPECT_GT(Blemish(photo.Develop(), {100, 80}), kDusty) << "the switch is the host's";
  // The deletion has been recorded by now, but the developed photo shows it once this state is on.
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);
  photo.SaveAndReopen();

  // Other sequences have to show the deletion as well, when their second stage goes on from their
  // own first.
  for (const auto sequence : {kZelProcessSequenceType_CopyStamp, kZelProcessSequenceType_PartAdjustment}) {
    const Picture first = photo.Develop({}, nullptr, nullptr, sequence, kZelProcessLV_1st);
    EXPECT_LT(Blemish(photo.GoOn(first, sequence, kZelProcessLV_2nd), {380, 240}), kClean) << sequence;
  }
  ExpectGone(photo, kListed, kUnlisted);

  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  // A second deletion on top of the first is refused, and the refusal must not undo the switch or
  // the work already done.
  EXPECT_EQ(ZelApplyDustDeleteData(photo.server, H(picture)), kZelError_PartMissing);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyDustDeleteActive), 1u) << "the first deletion still counts";
  // Without a picture the revert takes back the recorded deletion, and the dust shows again.
  ASSERT_EQ(ZelRevertCopyStamp(photo.server, nullptr), kOk);
  // ExpectGone leaves the photo turned by 180 degrees and tilted by 6; without turning it back,
  // (100, 80) would not be the speck.
  photo.Turn(0);
  EXPECT_GT(Blemish(photo.Develop(), {100, 80}), kDusty);
}

TEST_P(Dust, GoesByTheListInOneCall) {
  DustyPhoto photo(GetParam());
  const Picture picture = photo.OnTheSensor();
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);
  // This single call does what starting, applying and ending the copy stamp process do in the test
  // above. The property id picks the dust deletion, and the state is switched on before.
  ASSERT_EQ(ZelSetupProcessParameter(photo.server, kZelPropertyDustDeleteActive, nullptr, H(picture), nullptr), kOk);
  photo.SaveAndReopen();
  ExpectGone(photo, kListed, kUnlisted);
}

// A host copies the switch with other settings, from a photo in which there was no dust.
TEST_P(Dust, ThatIsGoneStaysSoAfterAPasteWithoutIt) {
  const DustyPhoto photo(GetParam());
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);
  ASSERT_EQ(
      ZelSetupProcessParameter(photo.server, kZelPropertyDustDeleteActive, nullptr, H(photo.OnTheSensor()), nullptr),
      kOk);
  const Picture clean = photo.Develop();
  EXPECT_LT(Blemish(clean, {100, 80}), kClean);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kOk);
  ASSERT_EQ(Set(recipe, kZelPropertySaturation, 100.0), kOk);
  // The recipe carries the switch as off. Pasting it must not bring the dust back, and a
  // difference of 0 also demands that saturation 100 leaves the pixels as they were.
  ASSERT_EQ(ZelSetPropertyState(recipe, kZelPropertyDustDeleteActive, 0), kOk);
  ASSERT_EQ(ZelPasteRecipe(recipe, photo.server), kOk);
  EXPECT_EQ(Farthest(photo.Develop(), clean), 0);
}

using DustList = Started;

TEST_F(DustList, OnePictureServesAllThatIsDue) {
  const DustyPhoto photo(FileKind::Jpeg);
  const Picture picture = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  Handle faces;
  ASSERT_EQ(ZelCreateFaceInfoArray(&faces), kOk);
  ASSERT_EQ(ZelSetPropertyData(photo.server, kZelPropertyFaceInfo, 0, 0, faces), kOk);
  ASSERT_EQ(Set(photo.server, kZelPropertyAutoBrightness, 2u), kOk);
  for (const ZelPropertyID id : {kZelPropertyAutoBrightness, kZelPropertyDustDeleteActive})
    ASSERT_EQ(ZelSetPropertyState(photo.server, id, 1), kOk);
  // Two things wait to be worked out, the automatic brightness and the dust. The call below names
  // no property (0) and gets one picture, after which nothing may be due.
  uint32_t due = 0;
  ASSERT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kOk);
  EXPECT_EQ(due, 1u);
  ASSERT_EQ(ZelSetupProcessParameter(photo.server, 0, nullptr, H(picture), nullptr), kOk);
  ASSERT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kOk);
  EXPECT_EQ(due, 0u);
  // Blemish measures against a fixed sky level, so the brightness correction has to be off before
  // the dust is checked.
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 0), kOk);
  ExpectGone(photo, kListed, kUnlisted);
}

TEST_F(DustList, SparesFacesAndTellsWhatItDid) {
  const DustyPhoto photo(FileKind::Jpeg);
  // The name holds %s, %n and a space; a path that got into a printf format would come out
  // garbled.
  const auto folder = photo.folder.path() / "a%s%n b";
  // Has to come first: the parent is the folder that the next call sets up, and it does not exist
  // yet.
  EXPECT_EQ(ZelSetDDDLogFileOutputFolderpath((folder / "no parent").u16string().c_str()), kZelError_ParentMissing);
  ASSERT_EQ(ZelSetDDDLogFileOutputFolderpath(folder.u16string().c_str()), kOk);
  const auto faces = MakeZel<CZelFaceInfoArray>();
  // The face is given on a grid of half the photo's size. Doubled, it spans 80 to 120 by 60 to 100
  // and so covers the listed speck at (100, 80).
  faces->Append({0, {{40, 30}, {60, 30}, {60, 50}, {40, 50}}, 0, 900, kWidth / 2, kHeight / 2});
  ASSERT_EQ(ObjectOf(photo.server)->SetPropertyData(kZelPropertyFaceInfo, 0, 0, faces.get()), kOk);

  const Picture picture = photo.OnTheSensor();
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  ASSERT_EQ(ZelApplyDustDeleteData(photo.server, H(picture)), kOk);
  EXPECT_GT(Blemish(picture, {100, 80}), kDusty);
  EXPECT_LT(Blemish(picture, {380, 240}), kClean);

  const std::vector<std::filesystem::directory_entry> files{std::filesystem::directory_iterator(folder), {}};
  ASSERT_EQ(files.size(), 1u);
  EXPECT_TRUE(files[0].path().filename().string().starts_with("DDD_LOG("));
  std::ifstream log(files[0].path());
  // Each line follows one place from the list's grid to the photo, (190, 120) to (380, 240), in
  // the reverse order of the list. The clean place is marked x, the repaired ones o, and the one
  // within the face has no mark.
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(log), {}),
            "po=101.00 poDDD=101.00\n"
            "( 150,   80) R=  2 -> ( 300,  160) R=  4 -> ( 300,  160) R= 23 : x: (no dust)\n"
            "(   1,   80) R=  2 -> (   2,  160) R=  4 -> (   2,  160) R= 23 : o\n"
            "( 190,  120) R=  2 -> ( 380,  240) R=  4 -> ( 380,  240) R= 23 : o\n"
            "(  50,   40) R=  2 -> ( 100,   80) R=  4 -> ( 100,   80) R= 23 : \n");
}

TEST_F(DustList, WhatWentByItIsGoneInVersionsAtAnotherRawSize) {
  Or3Options options;
  options.shot = ShotOf(kWidth, kHeight);
  AddDustList(options.shot);
  std::vector<uint32_t> settings(60, 0xFFFF);
  // As in AddDustList, the first word equals the size of the table: 60 words of 2 bytes are 120.
  settings[0] = 120, settings[3] = 7;              // the recording format that offers the sizes
  settings[13] = settings[14] = settings[42] = 0;  // the steps of the look
  options.shot.moreMakerNote.Short(0x0001, settings);
  options.mosaic = MosaicOf(DustySky(), kWidth, kHeight);
  const Bytes file = Or3Photo(options).bytes;
  // Tried both ways, from size code 1 to 3 and back, since places have to be scaled down in one
  // case and up in the other.
  for (const auto& [madeAt, shownAt] : {std::pair{1u, 3u}, {3u, 1u}}) {
    // Two photos from the same bytes: one is repaired, the other receives the repair through a
    // recipe.
    const RetouchedPhoto photo({file.begin(), file.end()}, "photo.or3"),
        version({file.begin(), file.end()}, "photo.or3");
    // The size is chosen before developing, so the deletion is worked out on a picture of that
    // size.
    ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, madeAt), kOk);
    ASSERT_EQ(Set(version.server, kZelPropertyRawSizeCode, shownAt), kOk);
    const Picture picture = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
    ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);
    ASSERT_EQ(ZelSetupProcessParameter(photo.server, kZelPropertyDustDeleteActive, nullptr, H(picture), nullptr), kOk);

    Handle groups, recipe;
    ASSERT_EQ(ZelCreateNumberArray(&groups), kOk);
    // Just the retouching group is handed over, so the other photo keeps its own size code.
    ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_Retouching), kOk);
    ASSERT_EQ(ZelCreateRecipe(&recipe), kOk);
    ASSERT_EQ(ZelGetGroupRecipe(photo.server, groups, recipe), kOk);
    ASSERT_EQ(ZelSetRecipe(recipe, version.server), kOk);
    const auto seen = [](const RetouchedPhoto& shown, uint32_t size) {
      // Size code 3 gives a picture of half the size, in which (100, 80) lies at (50, 40).
      return Blemish(shown.Develop(), {100, 80}, size == 1 ? 1 : 0.5);
    };
    EXPECT_LT(seen(photo, madeAt), kClean);
    EXPECT_LT(seen(version, shownAt), kClean);
  }
}

TEST_F(DustList, RepairsNothingInPhotosOfAnotherSize) {
  const DustyPhoto photo(FileKind::Jpeg);
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);
  ASSERT_EQ(
      ZelSetupProcessParameter(photo.server, kZelPropertyDustDeleteActive, nullptr, H(photo.OnTheSensor()), nullptr),
      kOk);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kOk);
  ASSERT_EQ(ZelGetFullRecipe(photo.server, recipe), kOk);

  JpegOptions larger;
  // 600 by 400 instead of 480 by 320. The photo has a dust list of its own, so it is the size that
  // keeps the repairs out.
  larger.shot = ShotOf(600, 400);
  AddDustList(larger.shot);
  larger.picture = CompressJpeg(PhotoPixels(600, 400), 600, 400, {.quality = 97});
  for (const auto handOver : {ZelSetRecipe, ZelReplaceRecipe}) {
    // A fresh photo for each way of handing over, so that the first cannot influence the second.
    const RetouchedPhoto other(FileKind::Jpeg, JpegPhoto(larger).bytes);
    const Picture before = other.Develop();
    ASSERT_EQ(handOver(recipe, other.server), kOk);
    EXPECT_EQ(Farthest(other.Develop(), before), 0);
  }
}

TEST_F(DustList, IsMissedWhereThereIsNone) {
  const DustyPhoto dusty(FileKind::Jpeg);
  ASSERT_EQ(ZelSetPropertyState(dusty.server, kZelPropertyDustDeleteActive, 1), kOk);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kOk);
  ASSERT_EQ(ZelGetFullRecipe(dusty.server, recipe), kOk);
  for (const auto handOver : {ZelPasteRecipe, ZelSetRecipe, ZelReplaceRecipe}) {
    const RetouchedPhoto other;
    // Neither 0 nor 1, so the 0 expected must come from the call. The recipe brings the switch,
    // but without a list nothing may be reported as due.
    uint32_t due = 9;
    ASSERT_EQ(handOver(recipe, other.server), kOk);
    EXPECT_EQ(ZelIsSetupProcessParameterNeeded(other.server, &due), kOk);
    EXPECT_EQ(due, 0u);
  }

  RetouchedPhoto photo;
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyDustDeleteActive, 1), kOk);  // earlier versions saved that
  photo.SaveAndReopen();
  uint32_t due = 9;
  // Only success is asked for here; the value of due is not checked.
  EXPECT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kOk);
  ASSERT_EQ(ZelStartCopyStampProcess(photo.server), kOk);
  // Without a list the deletion is reported as not supported, unlike a repeated one, which reports
  // a missing part.
  EXPECT_EQ(ZelApplyDustDeleteData(photo.server, H(photo.Develop())), kZelError_NotSupported);
}
