// The automatic brightness as a host sets it up: dark photos are lifted, good ones stay.
#include <functional>

#include "imageserver/image_server.h"
#include "tests/api/patch_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// The face fills the second patch.
constexpr size_t kFace = 1, kMiddle = 4;
// Eight patches, and the tests pick them by index, so their order matters: 1 has the colour of a
// face, 4 is the neutral middle grey whose green serves as the measure of brightness. The last one
// must stay the brightest, because PictureFile scales its slope by it.
const Colours kGood = {{2, 2, 2},       {219, 176, 152}, {60, 60, 60},    {84, 124, 60},
                       {128, 128, 128}, {160, 160, 160}, {200, 200, 200}, {246, 246, 246}};

// Changes the exposure the way a camera would: the code is turned into light, multiplied by two to
// the power of the stops, and turned back into a code. With stops = -2 a quarter of the light is
// left, with 1 it is doubled.
Colours Exposed(const Colours& colours, double stops) {
  const auto exposed = [=](double code) { return 255 * CodeOfLight(LightOfCode(code / 255) * std::exp2(stops)); };
  return Changed(colours, [&](Colour c) { return Colour{exposed(c.r), exposed(c.g), exposed(c.b)}; });
}
// It is computed from kGood when the program starts, so kGood has to be defined above it in this
// file.
const Colours kDark = Exposed(kGood, -2);

// The picture that the analysis of RAW files measures: a fast preview that ends after its first
// level.
ZelRef<CZelImage> LinearPictureOf(const OpenedPhoto& photo) {
  return photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
}

// The corners count from the first pixel of the picture that is analysed, which for a RAW file has margins.
void TellFaces(const OpenedPhoto& photo, bool found, size_t patch = kFace) {
  constexpr auto kSide = static_cast<int32_t>(kPatchSide);
  const auto analysed = LinearPictureOf(photo);
  // Patches lie side by side, so patch 1 reaches from ValidX + kPatchSide to ValidX + 2 *
  // kPatchSide.
  const auto left = static_cast<int32_t>(analysed->ValidX() + patch * kPatchSide), right = left + kSide;
  // The square is centred in the height. If the height is nine patch sides, the offset is (9 - 1)
  // / 2 = 4 sides, which is where PictureFile puts the band with the patches.
  const auto top = static_cast<int32_t>(analysed->ValidY() + (analysed->ValidHeight() - kPatchSide) / 2);
  // The corners go row by row, the two upper ones and then the two lower ones, not around the
  // outline.
  const ZelFaceInfo face{0, {{left, top}, {right, top}, {left, top + kSide}, {right, top + kSide}}, 0, 900, 0, 0};
  Handle faces;
  ASSERT_EQ(ZelCreateFaceInfoArray(&faces), kZelError_None);
  ASSERT_EQ(found ? ZelAddFaceInfoArrayItem(faces, &face) : kZelError_None, kZelError_None);
  ASSERT_EQ(ZelSetPropertyData(photo.server, kZelPropertyFaceInfo, 0, 0, faces), kZelError_None);
}

// The strength and the state are two separate things: switching the state off later does not need
// the strength to be changed, and calling this again with another strength needs no new analysis.
void SwitchOn(const OpenedPhoto& photo, uint32_t strength) {
  ASSERT_EQ(Set(photo.server, kZelPropertyAutoBrightness, strength), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 1), kZelError_None);
}

// Tells whether the engine still waits for an analysis. The 9 is neither of the two answers, so a
// call that leaves the variable untouched cannot pass for one.
uint32_t IsDue(const OpenedPhoto& photo) {
  uint32_t due = 9;
  EXPECT_EQ(ZelIsSetupProcessParameterNeeded(photo.server, &due), kZelError_None);
  return due;
}

// Develops the photo with its present settings and reads one colour for each patch of kGood. A
// divisor of 2 asks for half the width and half the height.
Colours Seen(const OpenedPhoto& photo, uint32_t divisor = 1) {
  return PatchesOf(photo.Develop({photo.Size().width / divisor, photo.Size().height / divisor}), kGood.size());
}

// A band of the patches across a slope from black to the brightest of them, as the engine writes pictures.
std::string PictureFile(const Colours& patches, ZelEncodeFormat format) {
  const auto width = static_cast<uint32_t>(patches.size()) * kPatchSide;
  constexpr uint32_t kBands = 9;
  const std::vector<uint16_t> pixels = PatchPixels(patches);
  const auto image =
      CZelImage::Create({width, kBands * kPatchSide}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  // The picture has one plane for each colour, while the patch pixels are interleaved, hence 3 * x
  // + c. Rows with y / kPatchSide == 4 show the patches. The others get the same value in the
  // three planes, a grey that rises from 0 at the left to nearly the last patch: for kGood towards
  // 246 * 257 = 63222.
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < image->height; ++y)
      for (uint32_t x = 0; x < width; ++x)
        image->Samples<uint16_t>(c)[static_cast<int32_t>(y)][x] =
            y / kPatchSide == kBands / 2 ? pixels[3 * x + c]
                                         : static_cast<uint16_t>(patches.back().g * 257 * x / width);
  // The folder has to live until the file has been read back into the string that is returned.
  const TemporaryFolder folder;
  EXPECT_EQ(ZelEncodeImage(HandleOf(image.get()), nullptr, format, 10, folder.wide("picture").c_str()), kZelError_None);
  return folder.Read("picture");
}

// Analyses a finished picture, which is handed over as a copy with 8 bits. The picture need not
// come from the photo itself. A failed copy is reported here, but the result of the analysis is
// left to the caller, as some tests expect an error.
ZelError AnalysePicture(const OpenedPhoto& photo, const ZelRef<CZelImage>& picture, ZelPropertyID item) {
  Handle narrow;
  EXPECT_EQ(ZelCopyImage(HandleOf(picture.get()), 8, &narrow), kZelError_None);
  return ZelSetupProcessParameter(photo.server, item, nullptr, narrow, nullptr);
}

// Analyses a RAW file by its own linear picture, which stays referenced until the call is over.
// The info can carry a progress callback that stops the work.
ZelError AnalyseRaw(const OpenedPhoto& photo, ZelHandle info = nullptr) {
  const auto linear = LinearPictureOf(photo);
  return ZelSetupProcessParameter(photo.server, kZelPropertyRawAutoBrightness, nullptr, HandleOf(linear.get()), info);
}

using AutoBrightness = Started;

}  // namespace

// Takes a photo through the steps of a host: switch on, tell the faces, analyse, change the
// strength, switch off. The colours seen before the first step are the measure for the later ones.
TEST_F(AutoBrightness, LiftsDarkPicturesAndLeavesGoodOnes) {
  for (const auto& [format, name] :
       {std::pair{kZelEncodeFormat_JPEG, "photo.jpg"}, {kZelEncodeFormat_TIFF, "photo.tif"}})
    for (const bool faces : {false, true})
      for (const Colours* scene : {&kDark, &kGood}) {
        SCOPED_TRACE(testing::Message() << name << (faces ? " with a face" : "") << (scene == &kDark ? ", dark" : ""));
        const OpenedPhoto photo(PictureFile(*scene, format), name);
        // Developed before anything is switched on, so the analysis gets the picture without any
        // lift.
        const auto plain = photo.Develop();
        const Colours before = Seen(photo);
        EXPECT_EQ(IsDue(photo), 0u);
        // Switching on makes an analysis due, but until it has been made the picture must stay
        // exactly as it was, hence the tolerance of 0 below.
        SwitchOn(photo, 1);
        EXPECT_EQ(IsDue(photo), 1u);
        ExpectColours(Seen(photo), before, 0);
        TellFaces(photo, faces);
        // With faces the item is given as 0 instead of the property itself. Both ways have to lead
        // to the analysis that is due.
        ASSERT_EQ(AnalysePicture(photo, plain, faces ? 0 : ZelPropertyID{kZelPropertyAutoBrightness}), kZelError_None);
        EXPECT_EQ(IsDue(photo), 0u);

        // Starts at the picture without the lift, so even strength 0 has to brighten the grey by
        // more than 4 codes, and the strengths 1 and 2 by more than 4 over the one before.
        double weaker = before[kMiddle].g;
        for (const uint32_t strength : {0u, 1u, 2u}) {
          SwitchOn(photo, strength);
          const Colours after = Seen(photo);
          if (scene == &kGood) {
            // A good picture may move a little, and more with a higher strength: by 4, 6.5 and 9
            // codes for the strengths 0, 1 and 2.
            ExpectColours(after, before, 4 + 2.5 * strength);
            continue;
          }
          EXPECT_GT(after[kMiddle].g, weaker + 4) << strength;
          // The grey patch must stay neutral: a lift that treated the three colours differently
          // would show up here as chroma.
          EXPECT_LE(after[kMiddle].Chroma(), 1.5);
          EXPECT_GT(after[kFace].Chroma(), before[kFace].Chroma());  // it does not turn pale
          weaker = after[kMiddle].g;
        }
        // Switching off after the analysis and the lifts must bring back the first picture to the
        // last code.
        ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 0), kZelError_None);
        ExpectColours(Seen(photo), before, 0);
      }
}

// One photo is analysed twice, first by its own dark picture and then by that of a good photo. If
// the second result were added to the first instead of replacing it, the photo would not return to
// its first colours.
TEST_F(AutoBrightness, ASecondAnalysisReplacesTheFirst) {
  const OpenedPhoto photo(PictureFile(kDark, kZelEncodeFormat_JPEG));
  // The second photo is closed again at the end of this statement. Its developed picture stays,
  // since good holds a reference to it.
  const auto dark = photo.Develop(), good = OpenedPhoto(PictureFile(kGood, kZelEncodeFormat_JPEG)).Develop();
  const TemporaryFolder log;
  const Colours before = Seen(photo);
  SwitchOn(photo, 1);
  TellFaces(photo, true);
  ASSERT_EQ(AnalysePicture(photo, dark, kZelPropertyAutoBrightness), kZelError_None);
  const Colours lifted = Seen(photo);
  EXPECT_GT(lifted[kMiddle].g, before[kMiddle].g + 15);
  // A result that was measured before the limited mode was switched on has to keep its effect in
  // that mode, without the slightest change.
  const uint32_t on = 1;
  ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof on, &on), kZelError_None);
  ExpectColours(Seen(photo), lifted, 0);

  // The folder must be known before the analysis, because the tables are written while it runs.
  ASSERT_EQ(ZelSetImageParameterLogFolder(0, log.wide().c_str()), kZelError_None);
  ASSERT_EQ(AnalysePicture(photo, good, kZelPropertyAutoBrightness), kZelError_None);
  ExpectColours(Seen(photo), before, 0);
  // There is a table for each of the three strengths although the photo is set to 1, so the
  // analysis prepares them together. This fits with SwitchOn needing no new analysis.
  for (const char* strength : {"Weak", "Normal", "Strong"})
    EXPECT_EQ(std::ranges::count(log.Read(std::string("photo.jpg/JpegBVX_GammaTable_") + strength + ".txt"), '\n'),
              577);
}

// Checks the errors for input that is missing or does not fit. The order counts: the first two
// calls must come before the faces are told, the others after it, or they would not get past the
// missing faces.
TEST_F(AutoBrightness, TellsWhatTheHostLeftOut) {
  const OpenedPhoto photo(PictureFile(kDark, kZelEncodeFormat_JPEG)), raw(PatchFile(kDark), "photo.or2");
  const auto picture = photo.Develop();
  const auto setUp = [](const OpenedPhoto& which, ZelPropertyID item, ZelHandle object) {
    return ZelSetupProcessParameter(which.server, item, nullptr, object, nullptr);
  };
  EXPECT_EQ(AnalysePicture(photo, picture, kZelPropertyAutoBrightness), kZelError_DataMissing);
  EXPECT_EQ(AnalyseRaw(raw), kZelError_DataMissing);
  // An empty array is enough: the host has looked for faces and found none.
  TellFaces(photo, false);
  TellFaces(raw, false);
  EXPECT_EQ(setUp(photo, kZelPropertyAutoBrightness, nullptr), kZelError_OutOfMemory);
  // This handle is valid but belongs to a server, not to a picture, and gets another error than no
  // handle at all.
  EXPECT_EQ(setUp(photo, kZelPropertyAutoBrightness, raw.server), kZelError_NotSupported);
  EXPECT_EQ(AnalysePicture(raw, picture, kZelPropertyRawAutoBrightness), kZelError_NullPointer);  // 8 bits
  EXPECT_EQ(setUp(photo, kZelPropertyRawAutoBrightness, nullptr), kZelError_None);  // not for this kind of file
}

// For RAW files the result is not a curve on the finished picture but a change of the levels, so
// it has to hold in the picture, after a second analysis, and in the saved file.
TEST_F(AutoBrightness, SetsTheLevelsOfRawFiles) {
  // Faces need the white balance of the colour data, which the fixture writes for one camera.
  for (const auto& [camera, faces] : {std::pair{68u, true}, {68u, false}, {79u, false}, {91u, false}, {103u, false}}) {
    SCOPED_TRACE(testing::Message() << "camera " << camera << (faces ? " with a face" : ""));
    const OpenedPhoto dark(PatchFile(kDark, camera), "photo.or2"), good(PatchFile(kGood, camera), "photo.or2");
    const Colours before = Seen(good);
    // The dark photo is left switched off, and its levels are set all the same.
    SwitchOn(good, 1);
    for (const OpenedPhoto* photo : {&dark, &good}) {
      TellFaces(*photo, faces);
      ASSERT_EQ(AnalyseRaw(*photo), kZelError_None);
    }
    // The photo was switched on above, so reading 0 here shows that the analysis of the RAW file
    // switched it off.
    uint32_t isOn = 9;  // it would come on top of the levels
    EXPECT_EQ(ZelGetPropertyState(good.server, kZelPropertyAutoBrightness, &isOn), kZelError_None);
    EXPECT_EQ(isOn, 0u);
    ExpectColours(Seen(good), before, 3);
    // As far as the camera model lets it go: a stop for a face, else a stop and a half.
    const Colours lifted = Seen(dark);
    // kDark lies two stops below kGood. A lift of 1.5 stops therefore leaves the grey half a stop
    // below the good photo, and with a face it stays a whole stop below.
    EXPECT_NEAR(lifted[kMiddle].g, Exposed(kDark, faces ? 1 : 1.5)[kMiddle].g, 3);

    ASSERT_EQ(AnalyseRaw(dark), kZelError_None);  // the levels do not enter what is measured
    ASSERT_EQ(ZelCommitRecipe(dark.server), kZelError_None);
    // Opens the committed file anew, so that the levels can come from nowhere but the recipe
    // stored in it.
    const OpenedPhoto saved(dark.folder.Read("photo.or2"), "photo.or2");
    ExpectColours(Seen(saved), lifted, 0);
  }
}

// A dark shot that was lifted must not lift all others that get its white balance.
TEST_F(AutoBrightness, OfRawFilesCanBeLeftOutOfTheirSettings) {
  const OpenedPhoto source(PatchFile(kDark, 68), "photo.or2");
  const Colours before = Seen(source);
  TellFaces(source, false);
  ASSERT_EQ(AnalyseRaw(source), kZelError_None);
  const Colours lifted = Seen(source);
  // Taking out the levels themselves or the lookset must leave the target dark. Saturation is the
  // counterexample: without it the levels still come along.
  for (const ZelPropertyID out : {kZelPropertyRawAutoBrightness, kZelPropertyLooksetID, kZelPropertySaturation})
    for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe, &ZelReplaceRecipe}) {
      SCOPED_TRACE(out);
      // A new target for each round, as a photo that took the levels in an earlier round would
      // look lifted whatever the recipe says.
      const OpenedPhoto target(PatchFile(kDark, 68), "photo.or2");
      Handle recipe;
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(source.server, recipe), kZelError_None);
      ASSERT_EQ(ZelRemoveProperty(recipe, out), kZelError_None);
      ASSERT_EQ(handOver(recipe, target.server), kZelError_None);
      ExpectColours(Seen(target), out == kZelPropertySaturation ? lifted : before, 0);
    }

  // Now the reverse: a recipe with nothing but the levels is enough to lift a photo that was never
  // analysed.
  const OpenedPhoto target(PatchFile(kDark, 68), "photo.or2");
  Handle ids, levels;
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyRawAutoBrightness), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&levels), kZelError_None);
  ASSERT_EQ(ZelGetPartialRecipe(source.server, ids, levels), kZelError_None);
  ASSERT_EQ(ZelPasteRecipe(levels, target.server), kZelError_None);
  ExpectColours(Seen(target), lifted, 0);
}

// For finished pictures the measured result stays with the photo. A recipe without the item must
// not disturb it, and a recipe from elsewhere does not replace the photo's own analysis.
TEST_F(AutoBrightness, GoesByWhatWasMeasuredInThePhotoItself) {
  const OpenedPhoto dark(PictureFile(kDark, kZelEncodeFormat_JPEG)), good(PictureFile(kGood, kZelEncodeFormat_JPEG));
  for (const OpenedPhoto* photo : {&dark, &good}) {
    const auto plain = photo->Develop();
    SwitchOn(*photo, 2);
    TellFaces(*photo, true);
    ASSERT_EQ(AnalysePicture(*photo, plain, kZelPropertyAutoBrightness), kZelError_None);
  }
  const Colours own = Seen(good);
  // Two copies of the dark photo's recipe: all stays whole, others loses the automatic brightness
  // below.
  Handle all, others;
  for (ZelHandle* recipe : {&all, &others}) {
    ASSERT_EQ(ZelCreateRecipe(recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(dark.server, *recipe), kZelError_None);
  }
  ASSERT_EQ(ZelRemoveProperty(others, kZelPropertyAutoBrightness), kZelError_None);
  for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe}) {
    ASSERT_EQ(handOver(others, good.server), kZelError_None);
    ExpectColours(Seen(good), own, 0);
  }

  // This photo was never told its faces, it just got the recipe of the dark one. The error shows
  // that faces which came with a recipe do not count for it.
  const OpenedPhoto unseen(PictureFile(kGood, kZelEncodeFormat_JPEG));
  ASSERT_EQ(ZelPasteRecipe(all, unseen.server), kZelError_None);
  EXPECT_EQ(AnalysePicture(unseen, unseen.Develop(), kZelPropertyAutoBrightness), kZelError_DataMissing)
      << "it has the faces of another photo";
}

// A stopped analysis must not leave half of its work behind.
TEST_F(AutoBrightness, LeavesRawFilesAsTheyWereWhenItIsStopped) {
  const OpenedPhoto photo(PatchFile(kDark, 68), "photo.or2");
  TellFaces(photo, false);
  const Colours before = Seen(photo);
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // Any value but 0 stops the work, and the caller gets this same value back as the error, so 77
  // shows that the answer really comes from here.
  const ZelProgressCallback stop = [](uint32_t, void*, uint32_t*) -> uint32_t { return 77; };
  ASSERT_EQ(ZelSetProgressCallback(info, stop, 1, nullptr), kZelError_None);
  EXPECT_EQ(AnalyseRaw(photo, info), static_cast<ZelError>(77));
  ExpectColours(Seen(photo), before, 0);
  EXPECT_EQ(Set(photo.server, kZelPropertyDistortionMode, 1u), kZelError_NotSupported) << "no lens here takes it";
}

// One and the same shot is too bright or too dark by where its face is.
TEST_F(AutoBrightness, ExposesRawFilesForTheFace) {
  // In kGood these are the patches with code 60, darker than the face should be, and 246, brighter
  // than it should be.
  constexpr size_t kInShade = 2, kInSun = 7;
  for (const uint32_t camera : {23u, 68u, 79u, 91u, 103u}) {
    // Returns by how many stops the analysis changed the grey patch, as the logarithm of the ratio
    // of light. Each call opens the photo anew, so the levels for one face do not enter the next.
    const auto stopsFor = [&](size_t face) {
      const OpenedPhoto photo(PatchFile(kGood, camera), "photo.or2");
      const double before = LightOfCode(Seen(photo)[kMiddle].g / 255);
      TellFaces(photo, true, face);
      EXPECT_EQ(AnalyseRaw(photo), kZelError_None);
      return std::log2(LightOfCode(Seen(photo)[kMiddle].g / 255) / before);
    };
    // In factors of light, more than 2^0.6 = 1.52 for the face in the shade, and less than 2^-0.3
    // = 0.81 for the one in the sun.
    EXPECT_GT(stopsFor(kInShade), 0.6) << camera;
    EXPECT_NEAR(stopsFor(kFace), 0, 0.35) << camera;
    EXPECT_LT(stopsFor(kInSun), -0.3) << camera;
  }
}

// Here no analysis is made: switching on is enough to lift a RAW file, and the strength decides
// how far. It must work in the same way at full size, at half size and in the thumbnail.
TEST_F(AutoBrightness, LiftsRawFilesByItsStrength) {
  for (const uint32_t camera : {23u, 64u, 68u, 79u, 90u, 91u, 103u}) {
    const OpenedPhoto photo(PatchFile(kDark, camera), "photo.or2");
    // 48 pixels across for eight patches leave six pixels for each of them.
    const auto thumbnail = [&] {
      Handle image;
      EXPECT_EQ(
          ZelProcessImage(photo.server, kZelImageSrc_Thumbnail, kZelProcessLV_All, {0, 0, 48, 6}, {48, 6}, &image),
          kZelError_None);
      return PatchesOf(ZelRef<CZelImage>::Retain(As<CZelImage>(ObjectOf(image))), kDark.size());
    };
    const std::function<Colours()> ways[] = {[&] { return Seen(photo); }, [&] { return Seen(photo, 2); }, thumbnail};
    for (size_t way = 0; way < std::size(ways); ++way) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", way " << way);
      // The previous way left strength 2 switched on, so without this the colours before would
      // already be lifted.
      ASSERT_EQ(ZelRevertRecipeToCaptured(photo.server), kZelError_None);
      const Colours before = ways[way]();
      double weaker = before[kMiddle].g;
      for (const uint32_t strength : {0u, 1u, 2u}) {
        SwitchOn(photo, strength);
        const Colours after = ways[way]();
        EXPECT_GT(after[kMiddle].g, weaker + 2) << strength;
        // The bound holds for strength 2 as well. If the grey had the code 60 before, it would
        // have to stay below 105.
        EXPECT_LT(after[kMiddle].g, 1.75 * before[kMiddle].g);  // nobody lifts it a second time
        EXPECT_GT(after[kFace].Chroma(), 0.9 * before[kFace].Chroma());
        weaker = after[kMiddle].g;
      }
    }
  }
}

// The call for the set-up also takes items other than the brightness. Nothing is due for a photo
// where nothing was switched on, and an item that needs no preparation succeeds without a picture.
TEST_F(AutoBrightness, OtherItemsOfTheSetUp) {
  const OpenedPhoto photo(PictureFile(kGood, kZelEncodeFormat_JPEG));
  EXPECT_EQ(ZelSetupProcessParameter(photo.server, 0, nullptr, nullptr, nullptr), kZelError_None);
  EXPECT_EQ(ZelSetupProcessParameter(photo.server, kZelPropertyRestorationAmount, nullptr, nullptr, nullptr),
            kZelError_None);

  Or3Options newest;
  newest.shot.modelID = GetModelIdFromIndex(103);
  const auto bytes = Or3Photo(newest).bytes;
  const OpenedPhoto raw({bytes.begin(), bytes.end()}, "photo.or3");
  // For this camera switching on does not yet make anything due. That changes when the file offers
  // a reference record and the host chooses to use it.
  SwitchOn(raw, 1);
  EXPECT_EQ(IsDue(raw), 0u);
  const std::vector<uint8_t> offered(274, 1);
  // The record belongs to the file, so it is written into the parsed data directly and not through
  // the functions for hosts.
  ASSERT_EQ(As<CZelImageServer>(ObjectOf(raw.server))
                ->parse->SetPropertyData(kZelPropertyLiraReferenceRecord, 0, 274, offered.data()),
            kZelError_None);
  ASSERT_EQ(Set(raw.server, kZelPropertyUseLiraReference, 1u), kZelError_None);
  EXPECT_EQ(IsDue(raw), 1u);
  Handle images, results;
  ASSERT_EQ(ZelCreateImageArray(&images), kZelError_None);
  // No list of pictures and an empty list are told apart: the first is a null pointer, the second
  // gets as far as the missing operation.
  EXPECT_EQ(ZelSetupProcessParameterEx(raw.server, kZelPropertyUseLiraReference, nullptr, nullptr, &results),
            kZelError_NullPointer);
  EXPECT_EQ(ZelSetupProcessParameterEx(raw.server, kZelPropertyUseLiraReference, images, nullptr, &results),
            kZelError_NotSupported);  // there is no operation that makes the reference picture
}

// An undo hands the photo a recipe that was taken from it. Here that happens while the brightness
// is off, and the choice made before must still be there when it is switched on again.
TEST_F(AutoBrightness, AnUndoWhileItIsOffKeepsTheChoiceOfTheReferencePicture) {
  Or3Options newest;
  newest.shot.modelID = GetModelIdFromIndex(103);
  const auto bytes = Or3Photo(newest).bytes;
  const OpenedPhoto raw({bytes.begin(), bytes.end()}, "photo.or3");
  SwitchOn(raw, 1);
  const std::vector<uint8_t> offered(274, 1);
  ASSERT_EQ(As<CZelImageServer>(ObjectOf(raw.server))
                ->parse->SetPropertyData(kZelPropertyLiraReferenceRecord, 0, 274, offered.data()),
            kZelError_None);
  ASSERT_EQ(Set(raw.server, kZelPropertyUseLiraReference, 1u), kZelError_None);
  // This has to come before the recipe is taken, so that the recipe describes the photo in the
  // switched off state.
  ASSERT_EQ(ZelSetPropertyState(raw.server, kZelPropertyAutoBrightness, 0), kZelError_None);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(raw.server, recipe), kZelError_None);
  // Replacing, and not pasting, stands for the undo: the recipe comes from this same photo and is
  // written back over it.
  ASSERT_EQ(ZelReplaceRecipe(recipe, raw.server), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(raw.server, kZelPropertyAutoBrightness, 1), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(raw.server, kZelPropertyUseLiraReference), 1u);
}
