// The Looksets as a host chooses them: built-in looks, their steps, and preset files.
#include "colour/profiles/grid_profile.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "tests/api/patch_photo.h"
#include "tests/support/preset_writer.h"

using namespace zel;
using namespace zel::test;

namespace {

// These index both kScene and the Colours that Seen returns, so the enumerators and the rows of
// kScene have to stay in the same order.
enum Patch { kShadow, kDark, kGrey, kLight, kSkin, kLeaves, kSky, kBrick };
const Colours kScene = {{12, 12, 12},    {56, 56, 56},  {128, 128, 128}, {196, 196, 196},
                        {200, 150, 122}, {84, 124, 60}, {92, 132, 190},  {170, 70, 60}};

enum class Limit { None, System, Image };

// In the Scene constructor that also takes a file, camera only labels the trace; the file decides
// which camera made the photo. That is why a camera of 0 can stand for a file with a slot of the
// user.
struct Case {
  uint32_t camera = 68, space = 1;
  Limit limit = Limit::None;
};

// One of each kind that takes another road: archives, tables of 10 and of 17 points, one colour space only.
constexpr uint32_t kCameras[] = {7, 14, 23, 43, 64, 68, 79, 90, 91, 94, 100, 103};

class Scene : public OpenedPhoto {
 public:
  explicit Scene(Case c = {}) : Scene(c, PatchFile(kScene, c.camera)) {}
  Scene(Case c, const std::string& file)
      : OpenedPhoto(file, "photo.or2"),
        trace_(__FILE__, __LINE__,
               testing::Message() << "camera " << c.camera << ", space " << c.space << ", limit " << int(c.limit)) {
    // This is set for off as well as on. The setting belongs to no single photo, so a scene
    // without it has to undo what an earlier one left behind. It also means that constructing any
    // Scene changes the mode for those already open.
    LimitSystem(c.limit == Limit::System);
    if (c.limit == Limit::Image) Choose(kZelPropertyImageLimitedMode, 1u);
    Choose(kZelPropertyColorSpace, c.space);
  }
  static void LimitSystem(uint32_t on) {
    EXPECT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof on, &on), kZelError_None);
  }

  // The type of the property is deduced from the argument, so callers write 1u for a uint32_t and
  // 4.0 for a double. A failure is reported but does not stop the chain.
  template <class T>
  Scene& Choose(ZelPropertyID id, T value) {
    EXPECT_EQ(Set(server, id, value), kZelError_None) << std::hex << id;
    return *this;
  }
  Scene& Look(uint32_t lookset) { return Choose(kZelPropertyLooksetID, lookset); }
  // Each call overwrites the same look.pf3 and hands the same path over again, so a second preset
  // has to be taken from the new bytes. The file is set first and the custom look chosen after it.
  Scene& Preset(const std::vector<PresetField>& fields) {
    const std::vector<uint8_t> bytes = WritePreset(".PF3", fields);
    folder.Write("look.pf3", {bytes.begin(), bytes.end()});
    EXPECT_EQ(ZelSetLooksetFile(server, folder.wide("look.pf3").c_str()), kZelError_None);
    return Look(kLooksetCustom);
  }
  // As sRGB.
  Colours Seen(ZelError* error = nullptr) const {
    // Developing at half size keeps the many cases quick. Pictures in colour space 2 are brought
    // back to sRGB, so that one set of expected colours serves both spaces.
    const Colours seen = PatchesOf(Develop({Size().width / 2, Size().height / 2}, nullptr, error), kScene.size());
    return Get<uint32_t>(server, kZelPropertyColorSpace) == 2 ? Changed(seen, SrgbOfAdobeRgb) : seen;
  }

 private:
  // As a member it lives as long as the scene, and so names the case in each failure reported
  // meanwhile. With several scenes alive, all their traces are printed.
  testing::ScopedTrace trace_;
};

// Calls the check with a fresh scene and the standard look of the same camera under the same
// limit. Without a limit that makes 12 cameras in 2 spaces, 24 cases; the two limits add 3 cameras
// in 2 spaces each, 12 more.
template <class Check>
void InEveryCase(Check&& check) {
  for (const uint32_t camera : kCameras)
    for (const uint32_t space : {1u, 2u})
      for (const Limit limit : {Limit::None, Limit::System, Limit::Image}) {
        if (limit != Limit::None && camera != 7 && camera != 68 && camera != 103) continue;
        Scene scene({camera, space, limit});
        // The reference is always in space 1, so a scene in space 2 is also tested against the
        // other space. Its limit has to equal that of the scene, because constructing it sets the
        // system mode once more, just before the check develops anything.
        check(scene, Scene({camera, 1, limit}).Look(kLooksetStandard).Seen());
      }
}

// An S around middle grey, and colours that move away from their luma.
auto Toned(double contrast, double saturation) {
  // Black, middle grey and white keep their luma, as the added term is zero at t = 0, 0.5 and 1.
  // With contrast 0.16 a luma of 191.25 (t = 0.75) rises by 255 * 0.75 * 0.16 * 0.25 = 7.65. A
  // saturation of 0 leaves only the toned luma, which is how black and white with contrast is
  // expected.
  return [=](Colour c) {
    const double y = c.Luma(), t = y / 255, toned = y + 255 * 4 * t * (1 - t) * contrast * (t - 0.5);
    return Colour{toned + (c.r - y) * saturation, toned + (c.g - y) * saturation, toned + (c.b - y) * saturation};
  };
}

Colour Grey(Colour c) { return {c.Luma(), c.Luma(), c.Luma()}; }

using Preset = CZelCustomLKData;

// Pads with zeros up to the given number of bytes and never cuts: five words with bytes = 300
// become 20 bytes of data and 280 zeros. The size need not be a multiple of four.
std::vector<uint8_t> Words(std::initializer_list<int32_t> words, size_t bytes = 0) {
  ByteWriter out;
  for (const int32_t word : words) out.Put(word);
  return out.PutZeros(bytes > out.size() ? bytes - out.size() : 0).Take();
}

// Shot with the first slot of the camera's owner.
std::string FileOfUserSlot(uint32_t base, uint32_t filter = 0, uint32_t toning = 0) {
  // The photo names the first user slot as its look, and base is the look which that slot builds
  // on. A scene of this file therefore shows the slot without any call to Look.
  ShotOptions shot = PatchShot(kScene, 68);
  std::vector<uint32_t> black(16);
  black[14] = filter, black[15] = toning;
  std::vector<uint32_t> processing(14);
  processing[10] = kLooksetUser1;
  shot.moreMakerNote.Short(0x00A0, processing).Short(0x4008, {base, 0, 0}).Short(0x4005, {0, 0}).Short(0x0093, black);
  return PatchFile(kScene, shot);
}

using Looks = Started;

}  // namespace

TEST_F(Looks, StandardLeavesTheSceneAsItIs) {
  InEveryCase([](Scene& scene, const Colours& standard) {
    for (const uint32_t look : {kLooksetStandard, kLooksetExact}) ExpectColours(scene.Look(look).Seen(), standard, 1);
  });
  Scene plain;
  // The other cases compare renderings with each other; this ties them to the known values of the
  // scene, so that an error common to all of them is noticed.
  ExpectColours(plain.Seen(), kScene, 2);
  // At high sensitivities and for Lookset 135 a further table is asked for.
  ShotOptions shot = PatchShot(kScene, 68);
  shot.iso = 6400;
  ExpectColours(Scene({}, PatchFile(kScene, shot)).Seen(), plain.Seen(), 0.5);
  const Colours standard = plain.Seen();
  // No tolerance here: the further table must not alter a single value.
  ExpectColours(plain.Look(kLookset135).Seen(), standard, 0);
}

TEST_F(Looks, DoWhatTheirNamesSay) {
  InEveryCase([](Scene& scene, const Colours& standard) {
    ExpectColours(scene.Look(kLooksetNeutral).Seen(), Changed(standard, Toned(-0.10, 0.85)), 2.5);
    ExpectColours(scene.Look(kLooksetMonochrome).Seen(), Changed(standard, Grey), 1.5);
    // Setting Fine has to succeed for every camera, but the photo may end up with another look.
    // Reading the property back limits the comparison to cameras that kept it.
    if (scene.Look(kLooksetFine), Get<uint32_t>(scene.server, kZelPropertyLooksetID) == kLooksetFine)
      ExpectColours(scene.Seen(), Changed(standard, Toned(-0.06, 1.06)), 2.5);

    const Colours portrait = scene.Look(kLooksetPortrait).Seen(), landscape = scene.Look(kLooksetLandscape).Seen();
    EXPECT_NEAR(portrait[kSkin].Luma() - standard[kSkin].Luma(), 7, 2.5);
    EXPECT_NEAR(portrait[kSky].Chroma(), standard[kSky].Chroma(), 3);
    for (const Patch patch : {kLeaves, kSky}) EXPECT_GE(landscape[patch].Chroma(), 1.14 * standard[patch].Chroma());
    EXPECT_LT(landscape[kDark].Luma(), standard[kDark].Luma() - 4);
    // Neither look may tint a neutral patch, however much it moves the colours.
    for (const Patch grey : {kShadow, kDark, kGrey, kLight})
      EXPECT_LE(std::max(portrait[grey].Chroma(), landscape[grey].Chroma()), standard[grey].Chroma() + 1);
  });
}

TEST_F(Looks, AreTheSameAtFullSize) {
  Scene scene;
  for (const uint32_t look : {kLooksetPortrait, kLooksetLandscape, kLooksetNeutral, kLooksetExact, kLooksetFine}) {
    const Colours half = scene.Look(look).Seen();
    // Seen develops at half size and Develop without arguments at full size, so each look is
    // compared across the two.
    ExpectColours(PatchesOf(scene.Develop(), kScene.size()), half, 1.5);
  }
}

TEST_F(Looks, FollowTheirSteps) {
  InEveryCase([](Scene& scene, const Colours& standard) {
    scene.Look(kLooksetStandard);
    // Four steps of contrast are expected as 0.16 in Toned, and four steps down as -0.16 below.
    ExpectColours(scene.Choose(kZelPropertyLooksetContrast, 4.0).Seen(), Changed(standard, Toned(0.16, 1)), 1.5);
    // A value far outside the steps must be accepted and still leave 68 percent of the saturation,
    // rather than grey or inverted colours. The contrast of 4 is still in force, hence the 0.16.
    ExpectColours(scene.Choose(kZelPropertyLooksetColor2, -99.0).Seen(), Changed(standard, Toned(0.16, 0.68)), 1.5);
    // Settings add up on the one scene, so both go back to zero before the next one is looked at
    // alone.
    scene.Choose(kZelPropertyLooksetContrast, 0.0).Choose(kZelPropertyLooksetColor2, 0.0);
    const Colours yellower = scene.Choose(kZelPropertyLooksetColor1, 4.0).Seen();
    // Skin turns yellower when green gains on blue. The sky must stay within 1.5, which tells this
    // from a cast over the whole picture.
    EXPECT_GT(yellower[kSkin].g - yellower[kSkin].b, standard[kSkin].g - standard[kSkin].b + 7);
    EXPECT_LE(yellower[kSky].DistanceTo(standard[kSky]), 1.5);
    scene.Look(kLooksetMonochrome).Choose(kZelPropertyLooksetContrast, -4.0);
    ExpectColours(scene.Seen(), Changed(standard, Toned(-0.16, 0)), 1.5);
  });
}

// The filter needs the colours, also where a slot of the user builds on black and white.
TEST_F(Looks, BlackAndWhiteFollowsFilterAndToning) {
  for (const auto& [camera, file] :
       {std::pair{7u, PatchFile(kScene, 7)}, {68u, PatchFile(kScene, 68)}, {0u, FileOfUserSlot(kLooksetMonochrome)}}) {
    // Taken from a second scene of the same file, so that the scene under test has not been
    // through another look before its first picture.
    const Colours standard = Scene({camera}, file).Look(kLooksetStandard).Seen();
    Scene scene({camera}, file);
    // The file with the user slot already comes up in black and white through its slot; choosing
    // the look here would bypass the case it is meant for.
    if (camera != 0) scene.Look(kLooksetMonochrome);
    ExpectColours(scene.Seen(), Changed(standard, Grey), 1.5);
    // With filter 3 the grey is the red channel alone: the brick of 170, 70, 60 becomes about 170
    // instead of its much lower luma.
    const auto red = [](Colour c) { return Colour{c.r, c.r, c.r}; };
    ExpectColours(scene.Choose(kZelPropertyMonochromeFilter, 3u).Seen(), Changed(standard, red), 2);
    const auto toned = [&](uint32_t toning) {
      // Filter 3 is still on. The grey patch has equal channels, so the filter leaves it alone and
      // only the toning shows.
      return scene.Choose(kZelPropertyMonochromeToning, toning).Seen()[kGrey];
    };
    const Colour sepia = toned(1), blue = toned(2), purple = toned(3), green = toned(4);
    EXPECT_NEAR(sepia.r - sepia.b, 24, 5);
    EXPECT_GT(blue.b, std::max(blue.r, blue.g) + 15) << blue;
    EXPECT_LT(purple.g, std::min(purple.r, purple.b) - 8) << purple;
    EXPECT_GT(green.g, std::max(green.r, green.b) + 8) << green;
  }
}

TEST_F(Looks, ASlotOfTheOwnerHasTheFilterAndToningOfItsShot) {
  const std::string file = FileOfUserSlot(kLooksetMonochrome, 3, 1);
  Scene scene({}, file);
  const Colours shot = scene.Seen();
  EXPECT_NEAR(shot[kGrey].r - shot[kGrey].b, 24, 5);
  // Going to another look and back must bring the filter and toning of the shot back with the
  // slot.
  ExpectColours(scene.Look(kLooksetMonochrome).Look(kLooksetUser1).Seen(), shot, 0.5);
}

TEST_F(Looks, ASlotOfTheOwnerGoesToOtherPhotosAsTheLookThatItBuildsOn) {
  Scene source({}, FileOfUserSlot(kLooksetMonochrome));
  const Colours grey = source.Look(kLooksetUser1).Seen();
  for (const auto take : {ZelGetMemoryRecipe, ZelGetFullRecipe}) {
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(take(source.server, recipe), kZelError_None);
    // One target has no slot from its owner, the other has one that builds on Portrait. If the
    // recipe carried only the number of the slot, the second would come out in colour.
    for (const std::string& file : {PatchFile(kScene, 68), FileOfUserSlot(kLooksetPortrait)})
      for (const auto handOver : {ZelPasteRecipe, ZelSetRecipe, ZelReplaceRecipe}) {
        Scene target({}, file);
        ASSERT_EQ(handOver(recipe, target.server), kZelError_None);
        ExpectColours(target.Seen(), grey, 0.5);
        Handle undo;  // to where it is
        ASSERT_EQ(ZelCreateRecipe(&undo), kZelError_None);
        ASSERT_EQ(ZelGetFullRecipe(target.server, undo), kZelError_None);
        // Replacing a photo's recipe with the one just read from it must change nothing, also
        // after a look has come from elsewhere.
        ASSERT_EQ(ZelReplaceRecipe(undo, target.server), kZelError_None);
        ExpectColours(target.Seen(), grey, 0.5);
      }
  }
  Handle start;
  ASSERT_EQ(ZelCreateRecipe(&start), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server, start), kZelError_None);
  // The system recipe is set before the photo is opened, so this covers the look that a new photo
  // starts with.
  ASSERT_EQ(ZelSetSystemRecipe(start), kZelError_None);
  ExpectColours(Scene({}, FileOfUserSlot(kLooksetPortrait)).Seen(), grey, 0.5);
}

// Its own settings would be those of a slot that nobody has filled.
TEST_F(Looks, ASlotThatThePhotoLacksIsPastedWithTheSettingsThatTheRecipeTells) {
  ShotOptions shot = PatchShot(kScene, 68);
  std::vector<uint32_t> settings(53, 0xFFFF);
  // The 2 stored here is the contrast that the recipe is expected to report further down.
  settings[0] = 106, settings[13] = 2, settings[14] = settings[42] = 0;
  shot.moreMakerNote.Short(0x0001, settings);
  Scene source({}, PatchFile(kScene, shot)), target;
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server, recipe), kZelError_None);
  // The recipe now names a slot for which the target has no settings.
  ASSERT_EQ(Set(recipe, kZelPropertyLooksetID, kLooksetUser1), kZelError_None);
  // Checked before pasting: if renaming the look had already lost the contrast, the comparison
  // after it would say nothing about the paste.
  ASSERT_EQ(Get<double>(recipe, kZelPropertyLooksetContrast), 2);
  ASSERT_EQ(ZelPasteRecipe(recipe, target.server), kZelError_None);
  EXPECT_EQ(Get<double>(target.server, kZelPropertyLooksetContrast), 2);
  ExpectColours(target.Seen(), source.Seen(), 0.5);
}

TEST_F(Looks, HueAxesWorkInTheLimitedMode) {
  for (const Limit limit : {Limit::None, Limit::System}) {
    Scene scene({.limit = limit});
    const Colours before = scene.Seen();
    const Colours after = scene.Choose(kZelPropertyColorAdjustGreen, ZelHueAxisChange{0, -10, 0}).Seen();
    EXPECT_LT(after[kLeaves].Chroma(), before[kLeaves].Chroma() / 2);
    // Only the green axis is moved, so the brick has to stay where it was while the leaves lose
    // more than half of their chroma.
    EXPECT_LE(after[kBrick].DistanceTo(before[kBrick]), 0.1);
  }
}

// Profiles and grids share their places in the cache.
TEST_F(Looks, LeaveNoTraceOfTheLimitedMode) {
  Scene scene({.camera = 91, .space = 2});
  const Colours before = scene.Look(kLooksetLandscape).Seen();
  Scene::LimitSystem(1);
  // Guards the test itself: if both modes gave the same sky, finding the old picture again would
  // prove nothing about the cache.
  EXPECT_NE(scene.Seen()[kSky].b, before[kSky].b);
  Scene::LimitSystem(0);
  ExpectColours(scene.Seen(), before, 0);

  // In that mode the sliders have other tone tables.
  Scene fresh, returned;
  // Both scenes are built before the mode is switched on, since the constructor would switch it
  // off again. This one keeps its cache and develops in the limited mode; fresh first develops
  // after the mode is off, so any difference comes from what was kept.
  ASSERT_EQ(ZelSetMemoryCacheLevel(returned.server, 2), kZelError_None);
  Scene::LimitSystem(1);
  returned.Choose(kZelPropertyHighlight, -4.0).Seen();
  Scene::LimitSystem(0);
  ExpectColours(returned.Seen(), fresh.Choose(kZelPropertyHighlight, -4.0).Seen(), 0);
}

TEST_F(Looks, APresetFileWorksFromItsBytesToThePixels) {
  InEveryCase([](Scene& scene, const Colours& standard) {
    ExpectColours(scene.Preset(PresetWith({0, 1, 2})).Seen(), standard, 1);
    // Red and blue change places; greys show that in no space.
    const Colours swapped = scene.Preset(PresetWith({2, 1, 0})).Seen();
    // The brick has 170 in red and 60 in blue, so a true exchange puts blue about 110 ahead; 60
    // leaves room for the cameras and spaces.
    EXPECT_GT(swapped[kBrick].b, swapped[kBrick].r + 60);
    EXPECT_LE(swapped[kGrey].DistanceTo(standard[kGrey]), 3);
  });

  Scene scene;
  const Colours standard = scene.Seen();
  // Red is halved in front of the matrix, which then takes it to blue.
  const auto curves = Words({2, 0, 0, 300, 150}, 300);
  // Block A works before the matrix. The curve runs through (0, 0) and (300, 150), so red is
  // halved and then moved: a brick of 170, 70, 60 is expected as 60, 70, 85.
  ExpectColours(scene.Preset(PresetWith({2, 1, 0}, {{Preset::kBlockATag, 9, curves}})).Seen(),
                Changed(standard,
                        [](Colour c) {
                          return Colour{c.b, c.g, c.r / 2};
                        }),
                0.1);
  // Block B has the same curve behind the matrix, where the red channel already holds the old
  // blue. The same brick now becomes 30, 70, 170, which tells the two places apart.
  ExpectColours(scene.Preset(PresetWith({2, 1, 0}, {{Preset::kBlockBTag, 9, curves}})).Seen(),
                Changed(standard,
                        [](Colour c) {
                          return Colour{c.b / 2, c.g, c.r};
                        }),
                0.1);

  // The hues from 75 to 165 lose their colour, on top of the look that the file builds on.
  const auto noGreen = Words({0, 1, 3, 1, 75, 0, 0, 2, 165, 0, 0, 3, 0, -100, 0});
  const Colours neutral = scene.Look(kLooksetNeutral).Seen();
  Colours expected = neutral;
  // Only the leaves lie in the range: 84, 124, 60 has a hue of 97.5 degrees, while brick, skin and
  // sky are near 5, 22 and 216. The other patches must therefore equal the plain Neutral picture.
  expected[kLeaves] = Grey(neutral[kLeaves]);
  scene.Preset(PresetWith({0, 1, 2}, {{Preset::kDataDTag1, 9, noGreen}, {Preset::kToneBlockTag, 9, Words({132})}}));
  ExpectColours(scene.Seen(), expected, 0.5);

  ASSERT_EQ(ZelCommitRecipe(scene.server), kZelError_None);
  // Opening the photo again shows that the commit stored the preset in it, and not just in the
  // open handle.
  scene.Open("photo.or2");
  ExpectColours(scene.Seen(), expected, 0.5);
}

TEST_F(Looks, APresetFileLeavesNothingOfTheLastOne) {
  const auto plain = PresetWith({2, 1, 0});
  const Colours expected = Scene().Preset(plain).Seen();
  // This preset sets a base look and steps, which the plain one does not mention. Anything that
  // survives the change shows up as grey or altered contrast.
  const auto greyWithSteps =
      PresetWith({0, 1, 2}, {{Preset::kToneBlockTag, 9, Words({kLooksetMonochrome})},
                             {0x4000100A, 9, Words({4, 6, -4, 2, 0, 0, 3, 2})}});  // contrast, sharpness, colours
  // The old preset is either only chosen or also saved into the photo, since leftovers could come
  // from either state.
  for (const bool saved : {false, true}) {
    Scene scene, other, source;
    for (Scene* each : {&scene, &other}) {
      each->Preset(greyWithSteps);
      if (saved) {
        ASSERT_EQ(ZelCommitRecipe(each->server), kZelError_None);
      }
    }
    ExpectColours(scene.Preset(plain).Seen(), expected, 0);
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.Preset(plain).server, recipe), kZelError_None);
    // The second way to the new preset: it arrives by recipe from another photo instead of by
    // file.
    ASSERT_EQ(ZelPasteRecipe(recipe, other.server), kZelError_None);
    ExpectColours(other.Seen(), expected, 0);
  }
}

TEST_F(Looks, NamesOfPresetFilesAreUtf8OrLatin1) {
  // The same name in both encodings. A lone E9 at the end is not valid UTF-8, which is what lets
  // the reader tell the first from the second.
  for (const std::string name : {"Caf\xE9", "Caf\xC3\xA9"}) {
    auto fields = PresetWith({0, 1, 2});
    // The stock fields may already hold a name, so it is removed first to leave just the one under
    // test.
    std::erase_if(fields, [](const PresetField& field) { return field.tag == Preset::kNameTag; });
    fields.push_back({Preset::kNameTag, 2, TextBytes(name)});
    Scene scene;
    scene.Preset(fields);
    Handle names, ids;
    const ZelWChar* listed = nullptr;
    uint32_t count = 0;
    ASSERT_EQ(ZelCreateStringArray(&names), kZelError_None);
    ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
    ASSERT_EQ(ZelGetAdditionalLooksetArray(scene.server, names, ids), kZelError_None);
    ASSERT_EQ(ZelGetArrayCount(names, &count), kZelError_None);
    // The name of the preset is expected as the last entry of the list.
    ASSERT_EQ(ZelGetStringArrayItem(names, count - 1, &listed), kZelError_None);
    EXPECT_EQ(std::u16string(listed), u"Café");
  }
}

TEST_F(Looks, APresetThatGivesNoColoursIsRefused) {
  const auto without = [](uint32_t tag) {
    auto fields = PresetWith({2, 1, 0});
    std::erase_if(fields, [&](const PresetField& field) { return field.tag == tag; });
    return fields;
  };
  auto shortRows = without(Preset::kRowsTag1);
  // These rows end in the middle of a word, as 239 is not a multiple of four.
  shortRows.push_back({Preset::kRowsTag1, 9, Words({65536}, 239)});
  for (const auto& fields : {without(Preset::kVersionTag), without(Preset::kRowsTag1), shortRows,
                             PresetWith({0, 1, 2}, {{Preset::kBlockATag, 9, Words({13}, 300)}}),
                             PresetWith({0, 1, 2}, {{Preset::kDataETag1, 9, Words({0, 33})}}),
                             PresetWith({0, 1, 2}, {{Preset::kDataDTag1, 9, Words({0, 2, 4, 1})}})}) {
    ZelError error = kZelError_None;
    // Preset expects setting the file to succeed, so these contents are refused only when the
    // picture is developed, and the error comes out of Seen.
    Scene().Preset(fields).Seen(&error);
    EXPECT_EQ(error, kZelError_NotSupported);
  }
  // A file of another name is refused at once, whatever it holds.
  const std::vector<uint8_t> bytes = WritePreset(".PF3", PresetWith({2, 1, 0}));
  const Scene scene;
  scene.folder.Write("look.txt", {bytes.begin(), bytes.end()});
  // The bytes are those of a usable preset, so only the name can be the reason. Unlike the cases
  // above, the call itself fails, and with another error.
  EXPECT_EQ(ZelSetLooksetFile(scene.server, scene.folder.wide("look.txt").c_str()), kZelError_NullPointer);
}

// Whenever it was set, and whatever the photo keeps between its pictures.
TEST_F(Looks, AProfileOfTheHostFollowsEveryLook) {
  // Declared before the scenes and so destroyed after them; the profile outlives the photo that
  // refers to it.
  const auto darker = MakeGridProfile(1, [](RgbColour c) { return c.Each([](double value) { return value / 2; }); });
  const auto halved = [](Colour c) { return Colour{c.r / 2, c.g / 2, c.b / 2}; };
  Scene plain, scene;
  ASSERT_EQ(ZelSetLooksetUserProfile(scene.server, HandleOf(darker.get())), kZelError_None);
  // Standard comes twice, so that returning to a look seen earlier is covered too. The profile is
  // set once, before any look is chosen.
  for (const uint32_t look : {kLooksetStandard, kLooksetMonochrome, kLooksetStandard}) {
    const Colours before = plain.Look(look).Seen();
    ExpectColours(scene.Look(look).Seen(), Changed(before, halved), 0.1);
    // The second picture has to be made without what was cached for the first, and must still
    // include the profile.
    ASSERT_EQ(ZelReleaseCache(scene.server, 0), kZelError_None);
    ExpectColours(scene.Seen(), Changed(before, halved), 0.1);
    // This stays in force, so the later looks are developed at cache level 0 and only the first at
    // the initial level.
    ASSERT_EQ(ZelSetMemoryCacheLevel(scene.server, 0), kZelError_None);
  }
  // A null profile takes the host's one off again, and the scene must match the one that never had
  // any.
  ASSERT_EQ(ZelSetLooksetUserProfile(scene.server, nullptr), kZelError_None);
  ExpectColours(scene.Seen(), plain.Seen(), 0.1);
}
