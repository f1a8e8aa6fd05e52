// What hosts do with all settings of a RAW photo at once: copy, paste, take back, and ask whether any was changed.
#include <map>
#include <optional>

#include "camera/model_table.h"
#include "tests/api/laws/host.h"
#include "tests/api/lens_photo.h"
#include "tests/support/raw_photo.h"

namespace zel::test::laws {
namespace {

// Plays the part of a host program: fills recipes from a photo, hands them to another photo, a
// recipe, a request or the library itself, and compares developed pictures or values read back.
// The fixture keeps an empty recipe and an open "Or3" photo ready, with helpers to edit the photo,
// read its settings and ask whether it differs from the shot. What is expected usually comes from
// a second host that was edited directly or left alone. The SettingsOfTheLibrary tests do without
// the fixture and start and stop the library themselves, as its settings are what they are about.
struct WholeRecipes : Started {
  void SetUp() override {
    // The base goes first here and last in TearDown, so the recipe and the photo exist only
    // between the two.
    Started::SetUp();
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    host.emplace(PhotoNamed("Or3"));
    // Asking for the size makes this a photo that has been read already, the state called read in
    // LimitedModeIsTheSameForAnUnreadPhoto. Tests that need one the library has not looked into
    // yet open their own Host.
    host->Size();
  }
  void TearDown() override {
    // The photo must be closed here and not left to the destructor of the optional: GoogleTest
    // destroys the fixture after TearDown, when Started::TearDown has already run.
    host.reset();
    ZelRelease(recipe);
    EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // these outlast the library
    EXPECT_EQ(ZelSetSettingsPerLookset(0), kZelError_None);
    Started::TearDown();
  }

  // Every setting of the laws that the photo has, at its strong value.
  void EditEverything(std::initializer_list<ZelPropertyID> leftOut = {}) {
    // Writes go in the order of Settings(), so a setting that carries others along acts before
    // those listed after it. Settings the photo lacks are skipped, not tried. A refused write is
    // reported with the calls made so far, and the loop goes on, so one run shows every refusal.
    for (const Setting& setting : Settings())
      if (host->photo.Has(setting.photos) && std::ranges::count(leftOut, setting.id) == 0) {
        EXPECT_EQ(host->Write(setting, setting.values.front()), kZelError_None) << host->calls();
      }
  }
  // Reads the settings back as raw bytes, keyed by name. A setting whose read fails gets no entry,
  // so comparing two whole maps compares which settings can be read as well as their values.
  static std::map<std::string, std::vector<uint8_t>> SettingsOf(Host& host) {
    std::map<std::string, std::vector<uint8_t>> values;
    for (const Setting& setting : Settings()) {
      // The size of the first listed value serves as the size of the property, so the values of a
      // setting have to be equally long.
      std::vector<uint8_t> bytes(setting.values.front().bytes.size());
      if (ZelGetPropertyData(host.server(), setting.id, 0, static_cast<uint32_t>(bytes.size()), bytes.data()) ==
          kZelError_None)
        values[setting.name] = bytes;
    }
    return values;
  }
  // Asks two questions that have to give opposite answers: a photo that differs from its shot (1)
  // cannot be previewed by its embedded JPEG (0), and the other way round. Both start at 9, so if
  // neither call wrote its answer, 9 would equal 9 and the check would fail. Uses whatever photo
  // host holds at that moment.
  bool DiffersFromShot() {
    uint32_t differs = 9, embeddedWillDo = 9;
    EXPECT_EQ(ZelIsRecipeModifiedEx(host->server(), 0, &differs), kZelError_None);
    EXPECT_EQ(ZelCanUseEmbeddedJpegForPreview(host->server(), &embeddedWillDo), kZelError_None);
    EXPECT_NE(differs, embeddedWillDo);
    return differs != 0;
  }

  // Made empty for each test and released in TearDown. Unlike the local Handle objects it is a
  // bare handle, so a test may refill it but must not release it.
  ZelHandle recipe = nullptr;
  // Optional so that a test can close this photo and open another with emplace. A handle taken
  // from server() before that belongs to the closed photo.
  std::optional<Host> host;
};

TEST_F(WholeRecipes, OneThatIsHandedOverGivesThePictureOfItsPhoto) {
  // The three functions share one signature, recipe first and target second, so the type of one
  // fits all rows and the bodies below can call them alike.
  const std::pair<const char*, decltype(&ZelPasteRecipe)> ways[] = {
      {"pasted", ZelPasteRecipe}, {"set", ZelSetRecipe}, {"replaced", ZelReplaceRecipe}};
  for (const Photo& photo : Photos())
    for (const uint32_t hdr : {0u, 1u}) {
      // Photos without an HDR mode go through the normal pass only.
      if (hdr != 0 && !photo.Has(kHdrMode)) continue;
      host.emplace(photo);
      if (hdr != 0) {
        // The mode is set before the other edits because it carries settings along; set afterwards
        // it could change what EditEverything wrote. It is also left out of that call, which would
        // otherwise overrule the choice of this loop.
        ASSERT_EQ(Set(host->server(), kZelPropertyHDRMode, hdr), kZelError_None);
      }
      // What was measured on one photo stays with it in a paste.
      EditEverything({kZelPropertyHDRMode, kZelPropertyRawSizeCode, kZelPropertySubjectDistance});
      // Developed and copied into a recipe once per photo and mode. The three ways then start from
      // the same recipe, each with a new target, so none can profit from what the one before it
      // left behind.
      const Picture expected = host->Develop();
      Handle all;
      ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(host->server(), all), kZelError_None);
      for (const auto& [name, handOver] : ways) {
        SCOPED_TRACE(testing::Message() << photo.name << ", " << name << ", HDR mode " << hdr);
        Host other(photo);
        // The target is the same file with its retouching dropped, so stamps in the resulting
        // picture have to come out of the recipe.
        other.DropRetouching();
        // Only a paste gets a target that is in HDR mode beforehand. Set and replace meet a photo
        // in its normal mode, so in the HDR pass they must bring the mode along for the pictures
        // to match.
        if (hdr != 0 && handOver == ZelPasteRecipe) {
          ASSERT_EQ(Set(other.server(), kZelPropertyHDRMode, hdr), kZelError_None);
        }
        ASSERT_EQ(handOver(all, other.server()), kZelError_None);
        EXPECT_TRUE(AreSame(other.Develop(), expected));
      }
    }
}

TEST_F(WholeRecipes, EachSettingTravelsWithItsGroup) {
  // The RAW size comes first: retouching fits photos of its own size only.
  std::vector<uint32_t> order{kZelPropertyGroup_RawSize};
  // Groups 1 to 20 are pasted one after the other, whichever of them holds the setting under test.
  // The test therefore needs no table of which setting belongs where; it fails for a setting that
  // is in none of these groups.
  for (uint32_t group = 1; group <= 20; ++group) order.push_back(group);
  for (const char* name : {"Jpeg", "Or3", "Or3OfNewestCameraWithLens"}) {
    const Photo& photo = PhotoNamed(name);
    for (const Setting& setting : Settings()) {
      // Where the photo was in focus stays with it.
      if (!photo.Has(setting.photos) || setting.id == kZelPropertySubjectDistance) continue;
      SCOPED_TRACE(testing::Message() << name << ", " << setting.name);
      // One host stays as shot and the other gets a single edit. Both are opened anew for each
      // setting, so a value that arrives cannot stem from an earlier round.
      Host other(photo);
      host.emplace(photo);
      ASSERT_EQ(host->Write(setting, setting.values.front()), kZelError_None);
      for (const uint32_t group : order) {
        // A new array and a new recipe for each group: numbers are added to an array, so a reused
        // one would ask for the earlier groups again.
        Handle groups, part;
        ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
        ASSERT_EQ(ZelAddNumberArrayItem(groups, group), kZelError_None);
        ASSERT_EQ(ZelCreateRecipe(&part), kZelError_None);
        ASSERT_EQ(ZelGetGroupRecipe(host->server(), groups, part), kZelError_None);
        // A group that holds nothing of the edit must be accepted as well. With EXPECT a refusal
        // names its group and the remaining ones are still pasted.
        EXPECT_EQ(ZelPasteRecipe(part, other.server()), kZelError_None) << group;
      }
      // Compares bytes read back rather than pictures, so a setting counts even where it would not
      // show in this photo.
      EXPECT_EQ(SettingsOf(other)[setting.name], SettingsOf(*host)[setting.name]);
    }
  }
}

// The recipe holds the curve and the look already, through which some of the settings count.
TEST_F(WholeRecipes, WhatIsWrittenIntoOneCountsAsOnThePhoto) {
  for (const char* name : {"Jpeg", "Or2"}) {
    const Photo& photo = PhotoNamed(name);
    for (const ZelPropertyID id : {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast,
                                   kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertySharpnessStrength}) {
      // The result of find is used without a look at the end, so an id added to the list above
      // must also be in Settings().
      const Setting& setting = *std::ranges::find(Settings(), id, &Setting::id);
      if (!photo.Has(setting.photos)) continue;
      SCOPED_TRACE(testing::Message() << name << ", " << setting.name);
      const std::vector<uint8_t>& value = setting.values.front().bytes;
      const auto size = static_cast<uint32_t>(value.size());
      // The value is written by hand into one photo, which gives the expected picture. The other
      // stays unedited while the recipes are filled from it.
      Host written(photo), other(photo);
      Handle all, unsaved, part, info;
      // Three starting points: all settings of the unedited photo, its unsaved edits, and a recipe
      // that comes from no photo and gets just the one value.
      for (const auto make : {&all, &unsaved, &part}) ASSERT_EQ(ZelCreateRecipe(make), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(other.server(), all), kZelError_None);
      ASSERT_EQ(ZelGetMemoryRecipe(other.server(), unsaved), kZelError_None);
      ASSERT_EQ(ZelSetPropertyData(part, id, 0, size, value.data()), kZelError_None);
      ASSERT_EQ(written.Write(setting, setting.values.front()), kZelError_None);
      const Picture expected = written.Develop();

      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      // First way: the request takes the recipe and then gets the value directly. Developing with
      // a request leaves the settings of the photo itself alone, so the same host serves for the
      // next way.
      ASSERT_EQ(ZelReplaceRecipe(unsaved, info), kZelError_None);
      ASSERT_EQ(ZelSetPropertyData(info, id, 0, size, value.data()), kZelError_None);
      EXPECT_TRUE(AreSame(other.Develop({}, info), expected));
      // Second way: replace starts the request over from the full recipe, which clears the value
      // written above, and the recipe with the single value is then set on top.
      ASSERT_EQ(ZelReplaceRecipe(all, info), kZelError_None);
      ASSERT_EQ(ZelSetRecipe(part, info), kZelError_None);
      EXPECT_TRUE(AreSame(other.Develop({}, info), expected));
      // Third way: the value is written into the full recipe, which then goes to the photo. This
      // comes last because it edits the photo that the two requests before it count on being
      // unedited.
      ASSERT_EQ(ZelSetPropertyData(all, id, 0, size, value.data()), kZelError_None);
      ASSERT_EQ(ZelReplaceRecipe(all, other.server()), kZelError_None);
      EXPECT_TRUE(AreSame(other.Develop(), expected));
    }
  }
}

TEST_F(WholeRecipes, ALookWrittenIntoOneBringsItsOwnSettings) {
  // Works on a photo, a request and a recipe alike, since all three take properties through the
  // same call.
  const auto choose = [](ZelHandle object, ZelLookset look) {
    ASSERT_EQ(Set(object, kZelPropertyLooksetID, uint32_t{look}), kZelError_None);
  };
  const Photo& photo = PhotoNamed("Or2");
  for (const uint32_t keptApart : {0u, 1u})
    for (const auto get : {&ZelGetMemoryRecipe, &ZelGetMemoryRecipeWithSetup}) {
      SCOPED_TRACE(testing::Message() << keptApart << (get == &ZelGetMemoryRecipe ? "" : ", with setup"));
      ASSERT_EQ(ZelSetSettingsPerLookset(keptApart), kZelError_None);
      Host edited(photo), expected(photo);
      // The starting look has to differ from the Landscape chosen later in a way that shows in the
      // picture; otherwise settings left over from it would go unnoticed.
      choose(edited.server(), kZelLookset_Neutral);  // it sharpens less
      // With looks kept apart this contrast belongs to Neutral alone. It travels in the recipe,
      // but must not show once Landscape is chosen, which is why the expected photo never gets it.
      if (keptApart != 0) {
        ASSERT_EQ(Set(edited.server(), kZelPropertyLooksetContrast, 3.0), kZelError_None);
      }
      choose(expected.server(), kZelLookset_Landscape);
      Handle unsaved, look, info;
      for (const auto make : {&unsaved, &look}) ASSERT_EQ(ZelCreateRecipe(make), kZelError_None);
      ASSERT_EQ(get(edited.server(), unsaved), kZelError_None);
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelReplaceRecipe(unsaved, info), kZelError_None);
      // First the look is chosen in the request itself, on top of the unsaved edits that still say
      // Neutral.
      choose(info, kZelLookset_Landscape);
      EXPECT_TRUE(AreSame(edited.Develop({}, info), expected.Develop()));
      choose(look, kZelLookset_Landscape);
      // Puts Neutral back into the request, so that the second comparison depends on the look that
      // comes in through a recipe and not on the choice made above.
      ASSERT_EQ(ZelReplaceRecipe(unsaved, info), kZelError_None);
      ASSERT_EQ(ZelSetRecipe(look, info), kZelError_None);
      EXPECT_TRUE(AreSame(edited.Develop({}, info), expected.Develop()));
    }
}

// Each look keeps its own contrast: a photo tells them one after the other.
std::vector<double> Contrasts(const Host& host, std::initializer_list<ZelLookset> looks) {
  std::vector<double> values;
  for (const ZelLookset look : looks) {
    // Reading means switching: a contrast can only be asked for the look in use. The call
    // therefore edits the photo, despite the const reference, and leaves it in the last look of
    // the list.
    EXPECT_EQ(Set(host.server(), kZelPropertyLooksetID, uint32_t{look}), kZelError_None);
    values.push_back(Get<double>(host.server(), kZelPropertyLooksetContrast));
  }
  return values;
}
void SetContrast(const Host& host, ZelLookset look, double value) {
  // The look comes first because the contrast is stored for the look in use. Afterwards the photo
  // stays in this look, and callers rely on that: after several calls the last one decides which
  // look a full recipe has in use.
  ASSERT_EQ(Set(host.server(), kZelPropertyLooksetID, uint32_t{look}), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertyLooksetContrast, value), kZelError_None);
}

TEST_F(WholeRecipes, UnsavedEditsOfOneLookLeaveThoseOfTheOthersWhereLooksAreKeptApart) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  for (const auto get : {&ZelGetMemoryRecipe, &ZelGetMemoryRecipeWithSetup}) {
    Host source(host->photo), target(host->photo);
    // The two photos edit different looks: Portrait 2 in the source, Landscape 3 in the target.
    // After the set both must be there, {2, 3}; a recipe that carried the source's untouched
    // Landscape along would give {2, 0}.
    SetContrast(source, kZelLookset_Portrait, 2);
    SetContrast(target, kZelLookset_Landscape, 3);
    Handle unsaved;
    ASSERT_EQ(ZelCreateRecipe(&unsaved), kZelError_None);
    ASSERT_EQ(get(source.server(), unsaved), kZelError_None);
    ASSERT_EQ(ZelSetRecipe(unsaved, target.server()), kZelError_None);
    EXPECT_EQ(Contrasts(target, {kZelLookset_Portrait, kZelLookset_Landscape}), (std::vector{2.0, 3.0}));
  }
}

TEST_F(WholeRecipes, AHostThatChoosesAnotherLookInOneGetsTheSettingsOfThatLook) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  SetContrast(*host, kZelLookset_Portrait, 1);
  // Leaves Landscape in use with 3. A recipe that kept the contrast of the look it was filled with
  // would bring this 3, where Portrait calls for 1.
  SetContrast(*host, kZelLookset_Landscape, 3);
  for (const auto handOver : {&ZelSetRecipe, &ZelReplaceRecipe, &ZelPasteRecipe}) {
    Host target(host->photo);
    // Hides the recipe of the fixture. It has to be new in each round, since the look inside it is
    // changed below.
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(host->server(), recipe), kZelError_None);
    // Changes the look in the recipe only; the photo it was filled from stays in Landscape for the
    // next round.
    ASSERT_EQ(Set(recipe, kZelPropertyLooksetID, uint32_t{kZelLookset_Portrait}), kZelError_None);
    ASSERT_EQ(handOver(recipe, target.server()), kZelError_None);
    EXPECT_EQ(Get<double>(target.server(), kZelPropertyLooksetContrast), 1);
  }
}

TEST_F(WholeRecipes, WhatIsTakenOutOfOneStaysInTheOtherLooksWhereTheyAreKeptApart) {
  ASSERT_EQ(ZelSetSettingsPerLookset(1), kZelError_None);
  SetContrast(*host, kZelLookset_Standard, 1);
  SetContrast(*host, kZelLookset_Portrait, 2);
  // The order matters: the last call leaves Landscape in use, so Landscape is the look that a
  // removal from the recipe acts on.
  SetContrast(*host, kZelLookset_Landscape, 3);
  // Pairs a removed setting with the contrast expected for Landscape afterwards. Taking out the
  // contrast itself gives 0, the value of the untouched target, while Standard and Portrait keep 1
  // and 2. Taking out something else, even the choice of the look, leaves all three: {1, 2, 3}.
  for (const auto& [id, inUse] : {std::pair{kZelPropertyShadow, 3.0},
                                  {kZelPropertyLooksetContrast, 0.0},
                                  {kZelPropertyRawAutoBrightness, 3.0},
                                  {kZelPropertyLooksetID, 3.0}}) {
    SCOPED_TRACE(testing::Message() << std::hex << id);
    Host target(host->photo);
    Handle rest;
    ASSERT_EQ(ZelCreateRecipe(&rest), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(host->server(), rest), kZelError_None);
    ASSERT_EQ(ZelRemoveProperty(rest, id), kZelError_None);
    // Replace and not paste, so a value that is missing from the recipe falls back to the start of
    // the photo.
    ASSERT_EQ(ZelReplaceRecipe(rest, target.server()), kZelError_None);
    EXPECT_EQ(Contrasts(target, {kZelLookset_Standard, kZelLookset_Portrait, kZelLookset_Landscape}),
              (std::vector{1.0, 2.0, inUse}));
  }

  // The look may be one that the host has chosen in the recipe, or that came with another one.
  Host portrait(host->photo), expected(host->photo);
  SetContrast(portrait, kZelLookset_Portrait, 2);
  // Both photos get the same look and shadow, and only portrait has a contrast of 2 as well. The
  // expected photo is thus what should be left of portrait once its contrast is taken out.
  for (const Host* edited : {&portrait, &expected}) {
    ASSERT_EQ(Set(edited->server(), kZelPropertyLooksetID, uint32_t{kZelLookset_Portrait}), kZelError_None);
    ASSERT_EQ(Set(edited->server(), kZelPropertyShadow, 3.0), kZelError_None);
  }
  for (const bool merged : {false, true})
    for (const auto handOver : {&ZelSetRecipe, &ZelReplaceRecipe, &ZelPasteRecipe}) {
      Host target(host->photo);
      Handle rest, other;
      for (const auto make : {&rest, &other}) ASSERT_EQ(ZelCreateRecipe(make), kZelError_None);
      // Without merging, portrait's settings go straight into rest. With merging they go into
      // other first and are set onto a recipe that was filled from host.
      ASSERT_EQ(ZelGetFullRecipe(portrait.server(), merged ? other : rest), kZelError_None);
      if (merged) {
        ASSERT_EQ(ZelGetFullRecipe(host->server(), rest), kZelError_None);
        // The second argument is the target here too: portrait's recipe lands on one that still
        // has host's look in use, so the look of rest arrives from another recipe.
        ASSERT_EQ(ZelSetRecipe(other, rest), kZelError_None);
      } else {
        // Goes away from Portrait and back inside the recipe. The look ends as it began, but now
        // it is one that was chosen there, and the removal below must still find the contrast that
        // belongs to it.
        ASSERT_EQ(Set(rest, kZelPropertyLooksetID, uint32_t{kZelLookset_Standard}), kZelError_None);
        ASSERT_EQ(Set(rest, kZelPropertyLooksetID, uint32_t{kZelLookset_Portrait}), kZelError_None);
      }
      ASSERT_EQ(ZelRemoveProperty(rest, kZelPropertyLooksetContrast), kZelError_None);
      ASSERT_EQ(handOver(rest, target.server()), kZelError_None);
      EXPECT_TRUE(AreSame(target.Develop(), expected.Develop())) << merged;
    }
}

// So a host copies all but a few settings.
TEST_F(WholeRecipes, WhatIsTakenOutOfOneStaysAsThePhotoHasIt) {
  const Photo& photo = PhotoNamed("Or2");
  // Taken before any edit; it is what a replace has to lead back to in the end.
  const Picture asShot = host.emplace(photo).Develop();
  for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertySharpnessStrength,
                                 kZelPropertyToneCurveSet, kZelPropertySaturation}) {
    const Setting& setting = *std::ranges::find(Settings(), id, &Setting::id);
    SCOPED_TRACE(setting.name);
    Host source(photo), target(photo);
    // Source and target get different values of the same setting, so each listed setting needs at
    // least two. If both had the same, nobody could tell a kept value from a copied one.
    ASSERT_EQ(source.Write(setting, setting.values[0]), kZelError_None);
    ASSERT_EQ(target.Write(setting, setting.values[1]), kZelError_None);
    const Picture own = target.Develop();
    Handle rest;
    ASSERT_EQ(ZelCreateRecipe(&rest), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), rest), kZelError_None);
    ASSERT_EQ(ZelRemoveProperty(rest, id), kZelError_None);
    // Paste and set leave alone what the recipe lacks, so the target keeps its own value through
    // both. They can share one target because neither is expected to change the picture.
    for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe}) {
      ASSERT_EQ(handOver(rest, target.server()), kZelError_None);
      EXPECT_TRUE(AreSame(target.Develop(), own));
    }
    // Replace also resets what the recipe lacks: the target loses its own value and does not get
    // the source's. It has to come last, as it takes away the edit that the loop above checks.
    ASSERT_EQ(ZelReplaceRecipe(rest, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), asShot));
  }
}

TEST_F(WholeRecipes, AClickedWhiteBalanceGoesWithItsMode) {
  const Photo& photo = PhotoNamed("Or2");
  const Setting& clicked = *std::ranges::find(Settings(), kZelPropertyClickWhiteBalanceSample, &Setting::id);
  Host source(photo), target(photo), own(photo);
  ASSERT_EQ(source.Write(clicked, clicked.values[0]), kZelError_None);
  ASSERT_EQ(own.Write(clicked, clicked.values[1]), kZelError_None);
  const Picture ofSource = source.Develop(), ofOwn = own.Develop();
  // If both clicked samples gave the same picture, the comparisons below would hold whichever
  // sample was used, so the test stops here in that case.
  ASSERT_FALSE(AreSame(ofSource, ofOwn));
  Handle ids, rest;
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyWhiteBalanceMode), kZelError_None);
  // The list names just the mode, yet the target must develop like the source. The sample that was
  // clicked has to come along without being asked for.
  ASSERT_EQ(ZelGetPartialRecipe(source.server(), ids, recipe), kZelError_None);
  ASSERT_EQ(ZelPasteRecipe(recipe, target.server()), kZelError_None);
  EXPECT_TRUE(AreSame(target.Develop(), ofSource));
  ASSERT_EQ(ZelCreateRecipe(&rest), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server(), rest), kZelError_None);
  // The reverse: with the mode taken out, the sample in the full recipe must not reach a photo
  // that has a sample of its own.
  ASSERT_EQ(ZelRemoveProperty(rest, kZelPropertyWhiteBalanceMode), kZelError_None);
  ASSERT_EQ(ZelPasteRecipe(rest, own.server()), kZelError_None);
  EXPECT_TRUE(AreSame(own.Develop(), ofOwn));
}

// In the blocks of the looks they hold the rest of them too.
TEST_F(WholeRecipes, UnsavedEditsBringNothingBesideThem) {
  Host target(host->photo);
  ASSERT_EQ(Set(host->server(), kZelPropertySharpnessFineness, 5.0), kZelError_None);
  // Filled from a photo whose only edit is the fineness. The shadow in this recipe, if it holds
  // one, is an unedited value and must not overwrite the 2 of the target.
  ASSERT_EQ(ZelGetMemoryRecipe(host->server(), recipe), kZelError_None);
  ASSERT_EQ(Set(target.server(), kZelPropertyShadow, 2.0), kZelError_None);
  Handle all, info;
  ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(target.server(), all), kZelError_None);
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(all, info), kZelError_None);
  // The edits are tried on a request first, which stands for the target with its shadow of 2. The
  // target itself takes them only after that picture is developed, so the two results come about
  // independently.
  ASSERT_EQ(ZelSetRecipe(recipe, info), kZelError_None);
  const Picture asked = target.Develop({}, info);
  ASSERT_EQ(ZelSetRecipe(recipe, target.server()), kZelError_None);
  EXPECT_EQ(Get<double>(target.server(), kZelPropertyShadow), 2);
  EXPECT_EQ(Get<double>(target.server(), kZelPropertySharpnessFineness), 5);
  EXPECT_TRUE(AreSame(target.Develop(), asked)) << "in a request";
}

// A straight tone curve hides the contrast of its photo, and a lens that is not corrected the mode of the correction.
TEST_F(WholeRecipes, GroupsBringNothingForWhatTheirPhotoHides) {
  LensShot shot{[](double, double) { return 0.2; }};
  shot.record.lensId = 13;  // has distortion modes
  const LensPhoto source(shot), target(shot);
  ASSERT_EQ(Set(source.server, kZelPropertyLinearTone, 1u), kZelError_None);
  // Saves the linear tone, so that the source hides its contrast through a saved setting and not
  // through an unsaved edit.
  ASSERT_EQ(ZelCommitRecipe(source.server), kZelError_None);
  for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertyHighlight})
    ASSERT_EQ(Set(target.server, id, 2.0), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(target.server, kZelPropertyAutoBrightness, 1), kZelError_None);
  target.Switch(kZelPropertyDistortionCorrection, true);
  // Set after the correction is switched on, because the mode is hidden while the lens is not
  // corrected. The source leaves its correction as it is.
  ASSERT_EQ(Set(target.server, kZelPropertyDistortionMode, 2u), kZelError_None);

  Handle groups;
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  // Noise reduction has nothing to do with the settings checked below. If one of them changes, the
  // group has brought along something it was not asked for.
  ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_NoiseReduction), kZelError_None);
  ASSERT_EQ(ZelGetGroupRecipe(source.server, groups, recipe), kZelError_None);
  for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe}) {
    ASSERT_EQ(handOver(recipe, target.server), kZelError_None);
    for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertyHighlight})
      EXPECT_EQ(Get<double>(target.server, id), 2) << std::hex << id;
    EXPECT_EQ(Get<uint32_t>(target.server, kZelPropertyDistortionMode), 2u);
    // Starts at the value that would be wrong, so that the 1 has to come from the call.
    uint32_t lifted = 0;
    EXPECT_EQ(ZelGetPropertyState(target.server, kZelPropertyAutoBrightness, &lifted), kZelError_None);
    EXPECT_EQ(lifted, 1u);
  }
}

// A host can fill one for every kind of photo: what one kind lacks leaves the rest as it is.
TEST_F(WholeRecipes, OneOfTheHostSharpensEveryKindOfPhoto) {
  const auto sharpen = [](ZelHandle object) {
    EXPECT_EQ(Set(object, kZelPropertySharpnessMode, 1u), kZelError_None);
    EXPECT_EQ(Set(object, kZelPropertyOutputSharpness, 9.0), kZelError_None);
  };
  // This recipe was never filled from a photo, so it carries no kind that could rule out the JPEG
  // or the RAW file.
  sharpen(recipe);
  for (const char* name : {"Jpeg", "Or3"}) {
    Host pasted(PhotoNamed(name)), byHand(PhotoNamed(name));
    sharpen(byHand.server());
    ASSERT_EQ(ZelPasteRecipe(recipe, pasted.server()), kZelError_None);
    EXPECT_TRUE(AreSame(pasted.Develop(), byHand.Develop())) << name;
  }
}

TEST_F(WholeRecipes, AFilterAgainstBlocksIsForJpegFilesOnly) {
  uint32_t filter = 1;
  ASSERT_EQ(Set(recipe, kZelPropertyDecodeOption, filter), kZelError_None);
  for (const char* name : {"Jpeg", "OddTiff", "Or3"}) {
    Host pasted(PhotoNamed(name));
    // The paste succeeds for all three files, also where the option does not apply. Whether it was
    // taken shows only in the read below: JPEG has it, the TIFF and the RAW file report it as
    // unsupported.
    ASSERT_EQ(ZelPasteRecipe(recipe, pasted.server()), kZelError_None);
    EXPECT_EQ(ZelGetPropertyData(pasted.server(), kZelPropertyDecodeOption, 0, sizeof filter, &filter),
              name == std::string_view("Jpeg") ? kZelError_None : kZelError_NotSupported)
        << name;
  }
}

TEST_F(WholeRecipes, SlidersFollowACurveThatComesWithoutThem) {
  Handle ids;
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyToneCurveSet), kZelError_None);
  // Holds the curve of a photo whose sliders are untouched, and not the sliders themselves.
  ASSERT_EQ(ZelGetPartialRecipe(host->server(), ids, recipe), kZelError_None);
  for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe, &ZelReplaceRecipe}) {
    Host target(host->photo);
    ASSERT_EQ(Set(target.server(), kZelPropertyToneCurveBrightness, 40.0), kZelError_None);
    // The 40 is saved, so the curve has to win over a slider in the file and not just over an
    // unsaved one. Afterwards the slider must read 0, the position that belongs to the curve that
    // came.
    ASSERT_EQ(ZelCommitRecipe(target.server()), kZelError_None);
    ASSERT_EQ(handOver(recipe, target.server()), kZelError_None);
    EXPECT_EQ(Get<double>(target.server(), kZelPropertyToneCurveBrightness), 0);
  }
  Handle edited;
  ASSERT_EQ(ZelCreateRecipe(&edited), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyToneCurveBrightness, 40.0), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(host->server(), edited), kZelError_None);
  // The same between two recipes: edited holds 40 and gets the bare curve, which must bring its
  // slider to 0.
  ASSERT_EQ(ZelSetRecipe(recipe, edited), kZelError_None);
  EXPECT_EQ(Get<double>(edited, kZelPropertyToneCurveBrightness), 0) << "in a recipe";

  ASSERT_EQ(Set(host->server(), kZelPropertyToneCurveBrightness, -70.0), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyToneCurveContrast, -60.0), kZelError_None);
  // The list now asks for the curve and the brightness, but still not for the contrast. After the
  // set the brightness of -70 is there because it was in the recipe, and the contrast of -60
  // because it follows from the curve.
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyToneCurveBrightness), kZelError_None);
  ASSERT_EQ(ZelGetPartialRecipe(host->server(), ids, recipe), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(recipe, edited), kZelError_None);
  EXPECT_EQ(Get<double>(edited, kZelPropertyToneCurveBrightness), -70) << "came along";
  EXPECT_EQ(Get<double>(edited, kZelPropertyToneCurveContrast), -60);
}

TEST_F(WholeRecipes, ThoseOfOtherSettingsLeaveStampsSwitchedOff) {
  Host retouched(PhotoNamed("RetouchedOr3"));
  // Switches the stamps off by the state of the property and leaves the stamps themselves in the
  // photo. A paste that merely restored the state would bring them back into the picture.
  ASSERT_EQ(ZelSetPropertyState(retouched.server(), kZelPropertyCopyStampActive, 0), kZelError_None);
  const Picture expected = retouched.Develop();
  Handle groups, ids;
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_ColorAdjustment), kZelError_None);
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertySaturation), kZelError_None);
  // The photo this comes from is unedited, so its colours change nothing in the target either, and
  // the picture can be compared as a whole.
  ASSERT_EQ(ZelGetGroupRecipe(host->server(), groups, recipe), kZelError_None);
  Handle part, ofEarlierVersion;
  ASSERT_EQ(ZelCreateRecipe(&part), kZelError_None);
  ASSERT_EQ(ZelGetPartialRecipe(host->server(), ids, part), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&ofEarlierVersion), kZelError_None);
  // Built by hand: it holds the setting of the stamps with the value 0 and no stamps.
  ASSERT_EQ(Set(ofEarlierVersion, kZelPropertyCopyStampActive, 0u), kZelError_None);
  // The casts give the list one element type, since recipe is a bare handle and the others are
  // Handle objects.
  for (const ZelHandle pasted : {recipe, static_cast<ZelHandle>(part), static_cast<ZelHandle>(ofEarlierVersion)}) {
    ASSERT_EQ(ZelPasteRecipe(pasted, retouched.server()), kZelError_None);
    EXPECT_TRUE(AreSame(retouched.Develop(), expected));
  }
  ASSERT_EQ(ZelSetRecipe(recipe, retouched.server()), kZelError_None);
  EXPECT_TRUE(AreSame(retouched.Develop(), expected));
}

TEST_F(WholeRecipes, OneWithoutStampsFitsPhotosOfEverySize) {
  Host retouched(PhotoNamed("RetouchedOr3"));
  Handle groups;
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_Retouching), kZelError_None);
  const Host small(PhotoNamed("Or3ThatWasCorrected", Travellers()));
  ASSERT_EQ(ZelGetGroupRecipe(small.server(), groups, recipe), kZelError_None);
  // The recipe comes from a photo without stamps, so no size stands in the way. Replace then takes
  // the stamps off the target, where the setting must read 0.
  ASSERT_EQ(ZelReplaceRecipe(recipe, retouched.server()), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(retouched.server(), kZelPropertyCopyStampActive), 0u);
}

TEST_F(WholeRecipes, StampsFitPhotosOfTheirOwnRawSize) {
  Host small(host->photo);
  ASSERT_EQ(Set(small.server(), kZelPropertyRawSizeCode, 3u), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(small.server(), recipe), kZelError_None);
  // The same recipe is asked about for two targets: the photo at RAW size 3 that it was filled
  // from, and the fixture's photo, which keeps its own size. The call succeeds for both; the
  // verdict is in fits, 1 for the first and 0 for the second.
  for (const Host* target : {&small, &*host}) {
    uint32_t fits = 9;
    ASSERT_EQ(ZelCanPasteRecipe(recipe, target->server(), kZelPropertyCopyStampHistory, &fits), kZelError_None);
    EXPECT_EQ(fits, target == &small ? 1u : 0u);
  }
}

TEST_F(WholeRecipes, ARefusedPasteChangesNothing) {
  ASSERT_EQ(Set(host->server(), kZelPropertySaturation, 70.0), kZelError_None);
  const auto before = SettingsOf(*host);
  // The saturation alone would be acceptable, the HDR mode is not. As the whole paste is refused,
  // the photo must keep its 70: a paste that wrote one setting after the other until it failed
  // would leave 130.
  ASSERT_EQ(Set(recipe, kZelPropertySaturation, 130.0), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyHDRMode, 1u), kZelError_None);
  EXPECT_EQ(ZelPasteRecipe(recipe, host->server()), kZelError_NotCompatible);
  Handle ofJpeg;
  ASSERT_EQ(ZelCreateRecipe(&ofJpeg), kZelError_None);
  // The JPEG host is a temporary and is closed at the end of this statement. The recipe is used
  // after that, so it must not depend on its photo being open.
  ASSERT_EQ(ZelGetFullRecipe(Host(PhotoNamed("Jpeg")).server(), ofJpeg), kZelError_None);
  EXPECT_EQ(ZelPasteRecipe(ofJpeg, host->server()), kZelError_NotCompatible);
  EXPECT_EQ(SettingsOf(*host), before);
}

// As where a host fills the same recipe from one photo after the other.
TEST_F(WholeRecipes, APhotoOfAnotherKindAddsNothing) {
  const Host jpeg(PhotoNamed("Jpeg"));
  ASSERT_EQ(Set(jpeg.server(), kZelPropertySaturation, 130.0), kZelError_None);
  Handle list;  // read as groups and as ids
  ASSERT_EQ(ZelCreateNumberArray(&list), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(list, kZelPropertyGroup_WhiteBalance), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(list, kZelPropertyWhiteBalanceMode), kZelError_None);
  using Fill = ZelError (*)(ZelHandle, ZelHandle);
  for (const Fill fill : {ZelGetFullRecipe, ZelGetFullRecipeWithoutMemoryRecipe, ZelGetMemoryRecipe,
                          ZelGetMemoryRecipeWithSetup, ZelGetDefaultRecipe, ZelGetFileRecipe}) {
    Handle ofJpeg;
    ASSERT_EQ(ZelCreateRecipe(&ofJpeg), kZelError_None);
    // Each round begins with a recipe that is known to belong to a JPEG file, so a fill that
    // wrongly succeeded would not affect the next one.
    ASSERT_EQ(ZelGetFullRecipe(jpeg.server(), ofJpeg), kZelError_None);
    EXPECT_EQ(fill(host->server(), ofJpeg), kZelError_NotCompatible);
    EXPECT_EQ(ZelGetGroupRecipe(host->server(), list, ofJpeg), kZelError_NotCompatible);
    EXPECT_EQ(ZelGetPartialRecipe(host->server(), list, ofJpeg), kZelError_NotCompatible);
    // After three refused fills the recipe must still be what it was: one that the RAW photo turns
    // down and the JPEG accepts.
    EXPECT_EQ(ZelSetRecipe(ofJpeg, host->server()), kZelError_NotCompatible);
    EXPECT_EQ(ZelSetRecipe(ofJpeg, jpeg.server()), kZelError_None);
  }
}

TEST_F(WholeRecipes, SettingsThatAreTakenBackOneByOneLeaveThePhotoAsShot) {
  const auto asShot = SettingsOf(*host);
  // Makes sure that the photo starts out clean, for otherwise the answer after the edits would
  // prove nothing.
  EXPECT_FALSE(DiffersFromShot());
  EditEverything();
  EXPECT_TRUE(DiffersFromShot());
  for (const Setting& setting : Settings())
    if (host->photo.Has(setting.photos)) {
      EXPECT_EQ(ZelRevertRecipeItemToCaptured(host->server(), setting.id), kZelError_None) << setting.name;
    }
  // Goes through what can be read now. The call to at throws for a name that could not be read in
  // the beginning, so a setting that has newly appeared fails the test as well.
  for (const auto& [name, value] : SettingsOf(*host)) EXPECT_EQ(value, asShot.at(name)) << name;
  // Settings that read alike could still leave traces in the picture, so it is compared with that
  // of a newly opened host too.
  EXPECT_TRUE(AreSame(host->Develop(), Host(host->photo).Develop()));
}

TEST_F(WholeRecipes, WhatGoesBackWithAnotherSettingOfTheLookIsNoEditAnyMore) {
  // The first of each pair is edited, the second is taken back without having been edited.
  // Example: contrast is written, then shadow is reverted, and the contrast must be back at its
  // value as shot.
  const std::pair<ZelPropertyID, ZelPropertyID> pairs[] = {
      {kZelPropertyLooksetContrast, kZelPropertyShadow},
      {kZelPropertyLevelRecord, kZelPropertyLinearTone},
      {kZelPropertySharpnessStrength, kZelPropertyMonochromeFilter},
      {kZelPropertySharpnessFineness, kZelPropertyOutputSharpness}};
  for (const char* name : {"Or2", "Or3", "Or3OfNewestCamera"})
    for (const auto& [changed, setBack] : pairs)
      for (const bool saved : {false, true}) {
        SCOPED_TRACE(testing::Message() << name << std::hex << ", " << changed << ", " << setBack << ", " << saved);
        host.emplace(PhotoNamed(name));
        const auto asShot = SettingsOf(*host);
        const auto setting = std::ranges::find(Settings(), changed, &Setting::id);
        ASSERT_EQ(host->Write(*setting, setting->values.front()), kZelError_None);
        EXPECT_TRUE(DiffersFromShot());
        // The same must hold for an edit that is already in the file, where the way back has to
        // undo something saved.
        if (saved) {
          ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
          host->Reopen();
        }
        ASSERT_EQ(ZelRevertRecipeItemToCaptured(host->server(), setBack), kZelError_None);
        EXPECT_TRUE(SettingsOf(*host) == asShot);
        EXPECT_FALSE(DiffersFromShot());
        Handle unsaved;
        Host fresh(host->photo);
        ASSERT_EQ(ZelCreateRecipe(&unsaved), kZelError_None);
        ASSERT_EQ(ZelGetMemoryRecipe(host->server(), unsaved), kZelError_None);
        // The photo may look untouched while its unsaved edits still hold the old value. Handing
        // them to a newly opened photo would bring such a remnant to light.
        ASSERT_EQ(ZelSetRecipe(unsaved, fresh.server()), kZelError_None);
        EXPECT_TRUE(SettingsOf(fresh) == asShot);
      }
}

TEST_F(WholeRecipes, UndoLeavesAnUntouchedPhotoUntouched) {
  // Performs the plainest undo step: the full recipe is read and put straight back. It returns
  // true only if the photo then counts as unmodified; the 9 makes it false as well when the
  // question goes unanswered.
  const auto isUntouched = [&](const OpenedPhoto& photo) {
    Handle all;
    uint32_t differs = 9;
    EXPECT_EQ(ZelCreateRecipe(&all), kZelError_None);
    EXPECT_EQ(ZelGetFullRecipe(photo.server, all), kZelError_None);
    EXPECT_EQ(ZelReplaceRecipe(all, photo.server), kZelError_None);
    EXPECT_EQ(ZelIsRecipeModifiedEx(photo.server, 0, &differs), kZelError_None);
    return differs == 0;
  };
  // These are positions in the table of camera models. The movie is a synthetic 64 by 48 frame in
  // which all 3072 sensor values are 1000.
  for (const uint32_t camera : {68, 87, 90, 91}) {
    Or3Options movie{
        .shot = ShotOf(64, 48), .movie = true, .mosaic = std::vector<uint16_t>(64 * 48, 1000), .depth = 12};
    movie.shot.modelID = GetModelIdFromIndex(camera);
    const std::vector<uint8_t> bytes = Or3Photo(movie).bytes;
    EXPECT_TRUE(isUntouched(OpenedPhoto({bytes.begin(), bytes.end()}, "movie.mov"))) << camera;
  }
  // Those of the library count for no look.
  for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertySharpnessStrength}) {
    const double value = 4;
    // Set after the movies and before the two photos are opened, so the photos start with the
    // library's contrast and sharpness. That start must not count as an edit, and neither must
    // writing it back by an undo.
    ASSERT_EQ(ZelSetSystemPropertyData(id, 0, sizeof value, &value), kZelError_None);
  }
  for (const char* name : {"Or2", "Or3"})
    EXPECT_TRUE(isUntouched(OpenedPhoto(PhotoNamed(name).bytes, PhotoNamed(name).fileName))) << name;
}

TEST_F(WholeRecipes, StampsThatWereUndoneAndTakenBackAreNoEdit) {
  // Used up to the reopening near the end; from there on DiffersFromShot asks the host for its
  // handle again.
  const ZelHandle photo = host->server();
  Handle picture;
  // The stamping below works on a developed picture that the host hands in, so one is made first.
  ASSERT_EQ(ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                              nullptr, &picture),
            kZelError_None);
  // Mask and stamp go between start and end. The edit is asked about after the end, when the stamp
  // belongs to the settings of the photo.
  ASSERT_EQ(ZelStartCopyStampProcess(photo), kZelError_None);
  ASSERT_EQ(ZelSetCopyStampMask(photo, 0, 20), kZelError_None);
  ASSERT_EQ(ZelApplyCopyStamp(photo, picture, {240, 168}, {80, 160}), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo), kZelError_None);
  EXPECT_TRUE(DiffersFromShot());
  ASSERT_EQ(ZelGetFullRecipe(photo, recipe), kZelError_None);
  // Puts the recipe with the stamp back onto its own photo. The stamp is thereby one that arrived
  // through a recipe, and taking it back must work for that too.
  ASSERT_EQ(ZelReplaceRecipe(recipe, photo), kZelError_None);
  ASSERT_EQ(ZelStartCopyStampProcess(photo), kZelError_None);
  ASSERT_EQ(ZelRevertCopyStamp(photo, nullptr), kZelError_None);
  ASSERT_EQ(ZelEndCopyStampProcess(photo), kZelError_None);
  EXPECT_FALSE(DiffersFromShot());
  // Saves the state without stamps and reads it again, as an empty remainder in the file could
  // also pass for an edit.
  ASSERT_EQ(ZelCommitRecipe(photo), kZelError_None);
  host->Reopen();
  EXPECT_FALSE(DiffersFromShot());
}

// An editor keeps what a photo holds unsaved, and asks it before it saves.
TEST_F(WholeRecipes, UndoLeavesNothingToSave) {
  const std::vector<uint8_t> heif = HeifBoxes().bytes;
  const OpenedPhoto always({heif.begin(), heif.end()}, "photo.hif");
  const OpenedPhoto saved(PhotoNamed("Or3OfNewestCamera").bytes, PhotoNamed("Or3OfNewestCamera").fileName);
  ASSERT_EQ(Set(saved.server, kZelPropertyHDRMode, 1u), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(saved.server), kZelError_None);
  // One photo is in HDR mode by its file type, the other because it was saved so. In both the
  // recipe of unsaved edits is taken while there are none.
  for (const OpenedPhoto* inHdrMode : {&always, &saved}) {
    Handle before;
    ASSERT_EQ(ZelCreateRecipe(&before), kZelError_None);
    ASSERT_EQ(ZelGetMemoryRecipe(inHdrMode->server, before), kZelError_None);
    ASSERT_EQ(Set(inHdrMode->server, kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(before, inHdrMode->server), kZelError_None);
    uint32_t differs = 9;
    // Asks about unsaved edits, not about the distance from the shot: the second photo still has
    // its saved HDR mode and must answer 0 all the same.
    EXPECT_EQ(ZelIsRecipeModified(inHdrMode->server, &differs), kZelError_None);
    EXPECT_EQ(differs, 0u);
  }
}

TEST_F(WholeRecipes, UndoKeepsWhatAnotherSettingHides) {
  constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
  ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
  LensShot shot{[](double, double) { return 0.2; }};
  shot.record.lensId = 13;  // has distortion modes
  const LensPhoto photo(shot);
  // Does what an editor does for one step: copies the whole recipe and puts it back. Run while a
  // setting is hidden, it shows whether the recipe still carries the hidden value.
  const auto undo = [&] {
    Handle step;
    ASSERT_EQ(ZelCreateRecipe(&step), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(photo.server, step), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(step, photo.server), kZelError_None);
  };
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 1), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyLinearTone, 1u), kZelError_None);
  // The three cases below share one order: set a value, hide it through another setting, undo,
  // lift the hiding, read. The undo has to happen while the value is hidden, or it would test
  // nothing. Here linear tone hides the automatic brightness.
  undo();
  ASSERT_EQ(Set(photo.server, kZelPropertyLinearTone, 0u), kZelError_None);
  uint32_t lifted = 0;
  EXPECT_EQ(ZelGetPropertyState(photo.server, kZelPropertyAutoBrightness, &lifted), kZelError_None);
  EXPECT_EQ(lifted, 1u);

  photo.Switch(kZelPropertyChromaticAberrationCorrection, true, 60);
  ASSERT_EQ(Set(photo.server, kZelPropertyChromaticAberrationRed, 5.0), kZelError_None);
  // Restoration hides the correction of chromatic aberration. Both its amount of 60 and the red
  // value of 5 must survive the undo.
  photo.Switch(kZelPropertyRestorationAmount, true);
  undo();
  photo.Switch(kZelPropertyRestorationAmount, false);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyChromaticAberrationCorrection), 60);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyChromaticAberrationRed), 5);

  photo.Switch(kZelPropertyDistortionCorrection, true);
  ASSERT_EQ(Set(photo.server, kZelPropertyDistortionMode, 2u), kZelError_None);
  // Here the hiding is done by switching off the very correction that the mode belongs to.
  photo.Switch(kZelPropertyDistortionCorrection, false);
  undo();
  photo.Switch(kZelPropertyDistortionCorrection, true);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyDistortionMode), 2u);
}

// Linear tone has no effect there.
TEST_F(WholeRecipes, UndoKeepsTheToneOfALookWithTablesOfTheCamera) {
  ShotOptions shot = ShotOf(64, 48, {.black = 0});
  shot.modelID = GetModelIdFromIndex(68);
  std::vector<uint32_t> processing(20);
  processing[0] = 40, processing[1] = 1;
  shot.moreMakerNote.Short(0x00A0, processing);
  const std::vector<uint8_t> bytes = Or2Photo(shot).bytes;
  const OpenedPhoto photo({bytes.begin(), bytes.end()}, "photo.or2");
  ASSERT_EQ(Set(photo.server, kZelPropertyCameraToneTables, 0u), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyLooksetID, kZelLookset_Standard), kZelError_None);
  // Linear tone is switched on for Standard and saved there. Going to the look as shot afterwards
  // leaves a photo that holds a linear tone which does not count for the look in use.
  ASSERT_EQ(Set(photo.server, kZelPropertyLinearTone, 1u), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyLooksetID, kZelLookset_AsShot), kZelError_None);
  for (const auto& [id, value] : {std::pair{kZelPropertyShadow, 2.0}, {kZelPropertyLooksetContrast, 3.0}})
    ASSERT_EQ(Set(photo.server, id, value), kZelError_None);
  ASSERT_EQ(ZelSetPropertyState(photo.server, kZelPropertyAutoBrightness, 1), kZelError_None);

  // Two passes over the same checks: the first sees the edits as written, and ends with an undo
  // whose result the second pass sees. Both must find shadow 2, contrast 3 and the brightening
  // switched on.
  for (const bool undone : {false, true}) {
    SCOPED_TRACE(undone);
    EXPECT_EQ(Get<double>(photo.server, kZelPropertyShadow), 2);
    EXPECT_EQ(Get<double>(photo.server, kZelPropertyLooksetContrast), 3);
    Get<uint32_t>(photo.server, kZelPropertyAutoBrightness);
    uint32_t brightened = 0;
    EXPECT_EQ(ZelGetPropertyState(photo.server, kZelPropertyAutoBrightness, &brightened), kZelError_None);
    EXPECT_EQ(brightened, 1u);
    ASSERT_EQ(ZelGetFullRecipe(photo.server, recipe), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(recipe, photo.server), kZelError_None);
  }
}

// That mode has the full RAW size, also for files without a choice of them.
TEST_F(WholeRecipes, AnHdrModeThatWasTakenBackIsNoEdit) {
  ShotOptions shot = ShotOf(64, 48, {.black = 0});
  shot.modelID = GetModelIdFromIndex(100);
  const std::vector<uint8_t> bytes = Or2Photo(shot).bytes;
  const OpenedPhoto photo({bytes.begin(), bytes.end()}, "photo.or2");
  ASSERT_EQ(Set(photo.server, kZelPropertyHDRMode, 1u), kZelError_None);
  // Saved before it is taken back, so the revert has to cancel a mode that the file holds.
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  ASSERT_EQ(ZelRevertRecipeToCaptured(photo.server), kZelError_None);
  uint32_t embeddedWillDo = 9;
  EXPECT_EQ(ZelCanUseEmbeddedJpegForPreview(photo.server, &embeddedWillDo), kZelError_None);
  EXPECT_EQ(embeddedWillDo, 1u);
}

TEST_F(WholeRecipes, WhatTheCameraDidIsNoEditAndAnythingElseIs) {
  // Opens a photo that the camera itself cropped or corrected, which must count as unedited at
  // first, and then makes one change, which must count. The value is generic because a rectangle,
  // a double and an integer pass through here.
  const auto tryOne = [&](const char* photo, ZelPropertyID id, const auto& value) {
    SCOPED_TRACE(testing::Message() << photo << ", " << id);
    host.emplace(PhotoNamed(photo, Travellers()));
    EXPECT_FALSE(DiffersFromShot());
    ASSERT_EQ(Set(host->server(), id, value), kZelError_None);
    EXPECT_TRUE(DiffersFromShot());
  };
  tryOne("Or2CroppedByCamera", kZelPropertyTrimRect, tagZelRect{0, 0, 32, 32});
  tryOne("Or2ThatWasCorrected", kZelPropertyVignettingCorrection, 30.0);
  tryOne("Or2ThatWasCorrected", kZelPropertyPurpleFringeCorrection, 1u);
  host.emplace(PhotoNamed("RetouchedJpeg"));
  // Retouching in the file is an edit right after opening, unlike a crop or a correction by the
  // camera.
  EXPECT_TRUE(DiffersFromShot());
}

TEST_F(WholeRecipes, OnesOfAWholePhotoTakeTheCropOfTheCameraAway) {
  // Comes from a photo without a crop, so it says that the whole picture is to be shown.
  ASSERT_EQ(ZelGetFullRecipe(Host(PhotoNamed("Or2", Travellers())).server(), recipe), kZelError_None);
  for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe, &ZelReplaceRecipe})
    for (const char* name : {"Or2CroppedByCamera", "Or2ThatTellsItsShape"}) {
      host.emplace(PhotoNamed(name, Travellers()));
      ASSERT_EQ(handOver(recipe, host->server()), kZelError_None);
      uint32_t isTrimmingAsShot = 9, differs = 9;
      EXPECT_EQ(ZelIsPropertyDefaultValue(host->server(), kZelPropertyTrimRect, &isTrimmingAsShot), kZelError_None);
      EXPECT_EQ(ZelIsRecipeModifiedEx(host->server(), 0, &differs), kZelError_None);
      // Only the photo with a camera crop is changed by the recipe: its trimming is no longer as
      // shot (0) and it differs (1). The other one shows its whole picture already, so its
      // trimming stays as shot (1) and it does not differ (0).
      const bool wasCropped = name == std::string_view("Or2CroppedByCamera");
      EXPECT_EQ(isTrimmingAsShot, wasCropped ? 0u : 1u) << name;
      EXPECT_EQ(differs, wasCropped ? 1u : 0u) << name;
    }
}

TEST_F(WholeRecipes, OnesOfAnotherCameraBringNoLookAsShot) {
  ASSERT_EQ(ZelGetFullRecipe(Host(PhotoNamed("Or2")).server(), recipe), kZelError_None);
  host.emplace(PhotoNamed("Or2WithLens"));
  // The target's own value is the yardstick. The source comes from another camera, and what its
  // look as shot means there must not replace what it means here.
  const double before = Get<double>(host->server(), kZelPropertyOutputSharpness);
  ASSERT_EQ(ZelPasteRecipe(recipe, host->server()), kZelError_None);
  EXPECT_EQ(Get<double>(host->server(), kZelPropertyOutputSharpness), before);
}

TEST_F(WholeRecipes, SavedSettingsAreTakenBackOneByOneToo) {
  for (const Photo& photo : Photos()) {
    SCOPED_TRACE(photo.name);
    host.emplace(photo);
    const auto asShot = SettingsOf(*host);
    const Picture expected = host->Develop();
    EditEverything({kZelPropertyHDRMode});  // that one would take retouching away
    ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
    host->Reopen();
    for (const Setting& setting : Settings())
      if (photo.Has(setting.photos) && setting.id != kZelPropertyHDRMode) {
        EXPECT_EQ(ZelRevertRecipeItemToCaptured(host->server(), setting.id), kZelError_None) << setting.name;
      }
    // The way back is saved and reopened too, so the values below come from the file and not from
    // what the open photo remembers.
    ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
    host->Reopen();
    // Not const, as operator[] adds an empty entry for a missing name. A setting that can no
    // longer be read thus compares as empty bytes instead of being passed over.
    auto now = SettingsOf(*host);
    for (const auto& [name, value] : asShot) EXPECT_EQ(now[name], value) << name;
    if (!photo.Has(kRetouched)) {  // stamps were rounded to another RAW size on the way
      EXPECT_TRUE(AreSame(host->Develop(), expected));
    }
  }
}

TEST_F(WholeRecipes, TheSizeGoesBackAlone) {
  ASSERT_EQ(Set(host->server(), kZelPropertySaturation, 70.0), kZelError_None);
  // Developed with the saturation edit and before the edits of the size, so the picture is right
  // only if the first stays and all three others go.
  const Picture expected = host->Develop();
  ASSERT_EQ(Set(host->server(), kZelPropertyOrientation, 90u), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyFineRotation, 5.0), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyTrimRect, tagZelRect{60, 60, 100, 80}), kZelError_None);
  ASSERT_EQ(ZelRevertRecipeItemOfSizeToCaptured(host->server()), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), expected));
  // After the revert the trimming must span the whole width again, not the 100 set above.
  EXPECT_EQ(Get<tagZelRect>(host->server(), kZelPropertyTrimRect).width, expected.width);
}

TEST_F(WholeRecipes, EachTellsItsPartOfTheSettings) {
  // One edit is saved and another is not, so the two can be told apart: an exposure of 1.5 is in
  // the file, an orientation of 90 is only in memory.
  ASSERT_EQ(Set(host->server(), kZelPropertyExposureCompensation, 1.5), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyOrientation, 90u), kZelError_None);
  const auto ofGroup = [](ZelHandle photo, ZelHandle filled) {
    Handle groups;
    EXPECT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
    EXPECT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_Exposure), kZelError_None);
    return ZelGetGroupRecipe(photo, groups, filled);
  };
  using Get = ZelError (*)(ZelHandle, ZelHandle);
  // An empty optional means that the recipe does not hold the setting at all, while 0 means that
  // it holds it with that value. So the memory row has no exposure, the file row has orientation
  // 0, and the full row has both edits. Inside this test Get names the function type, not the
  // reading helper.
  const struct {
    const char* name;
    Get get;
    std::optional<double> exposure;
    std::optional<uint32_t> orientation;
  } rows[] = {{"memory", ZelGetMemoryRecipe, {}, 90}, {"file", ZelGetFileRecipe, 1.5, 0},
              {"full", ZelGetFullRecipe, 1.5, 90},    {"without memory", ZelGetFullRecipeWithoutMemoryRecipe, 1.5, 0},
              {"default", ZelGetDefaultRecipe, 0, 0}, {"group", ofGroup, 1.5, {}}};
  for (const auto& row : rows) {
    Handle filled;
    ASSERT_EQ(ZelCreateRecipe(&filled), kZelError_None);
    ASSERT_EQ(row.get(host->server(), filled), kZelError_None) << row.name;
    // Takes type and size from the value passed in, 0.0 for a double and 0u for an integer. A
    // failed read becomes an empty optional, which is how the rows write a setting that is not
    // held.
    const auto read = [&](ZelPropertyID id, auto value) {
      const bool held = ZelGetPropertyData(filled, id, 0, sizeof value, &value) == kZelError_None;
      return held ? std::optional(value) : std::nullopt;
    };
    EXPECT_EQ(read(kZelPropertyExposureCompensation, 0.0), row.exposure) << row.name;
    EXPECT_EQ(read(kZelPropertyOrientation, 0u), row.orientation) << row.name;
  }
}

// For a "before" beside the edited photo. Noise reduction stays: the camera chose it for this shot alone.
TEST_F(WholeRecipes, ThatOfTheCameraTakesSavedEditsBack) {
  const Picture shot = host->Develop();
  EditEverything({kZelPropertyLuminanceNoiseReduction, kZelPropertyChrominanceNoiseReduction});
  ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
  ASSERT_EQ(ZelGetDefaultRecipe(host->server(), recipe), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(recipe, host->server()), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), shot));

  // The recipe as shot was taken without this noise reduction, so replacing leaves the saved 7 in
  // place. Only the revert to the captured state brings it to 0, which shows that the two ways
  // back are not the same.
  ASSERT_EQ(Set(host->server(), kZelPropertyLuminanceNoiseReduction, 7.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(recipe, host->server()), kZelError_None);
  EXPECT_EQ(Get<double>(host->server(), kZelPropertyLuminanceNoiseReduction), 7);
  ASSERT_EQ(ZelRevertRecipeToCaptured(host->server()), kZelError_None);
  EXPECT_EQ(Get<double>(host->server(), kZelPropertyLuminanceNoiseReduction), 0);
}

TEST_F(WholeRecipes, AreSavedInTheFolderOfTheHostToo) {
  const TemporaryFolder folder;
  const std::string before = host->Saved().bytes;
  const Picture shot = host->Develop();
  ASSERT_EQ(ZelSetSystemTemporaryPath(folder.wide("").c_str()), kZelError_None);
  // From here on a commit writes into the folder given above instead of the photo, whose bytes
  // must stay as they were. TearDown sets the mode back for the tests that follow.
  ASSERT_EQ(ZelSetSystemRecipeCommitMode(1), kZelError_None);
  EditEverything();
  const Picture edited = host->Develop();
  ASSERT_EQ(ZelCommitRecipe(host->server()), kZelError_None);
  EXPECT_EQ(host->Saved().bytes, before);
  host->Reopen();
  EXPECT_TRUE(AreSame(host->Develop(), edited));
  // Captured leads to the shot, last saved to what lies in the folder. The second revert works
  // after the first because reverting alone saves nothing.
  ASSERT_EQ(ZelRevertRecipeToCaptured(host->server()), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), shot));
  ASSERT_EQ(ZelRevertRecipeToLastSaved(host->server()), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), edited));
}

// HDR mode and the sliders of the curve carry other settings along, and are no start.
TEST(SettingsOfTheLibrary, AreTheStartOfAPhoto) {
  using Written = std::vector<std::pair<ZelPropertyID, Value>>;
  const struct {
    Written settings;
    bool counts;
  } rows[] = {{{{kZelPropertyLuminanceNoiseReduction, 8.0}}, true},
              {{{kZelPropertyColorSpace, 2u}}, true},
              {{{kZelPropertyRawSizeCode, 3u}}, true},
              {{{kZelPropertySharpnessMode, 0u}, {kZelPropertyOutputSharpness, 9.0}}, true},
              {{{kZelPropertySharpnessMode, 1u}, {kZelPropertySharpnessStrength, 9.0}}, true},
              {{{kZelPropertyLooksetID, uint32_t{kZelLookset_Landscape}},
                {kZelPropertySharpnessMode, 1u},
                {kZelPropertySharpnessStrength, 9.0}},
               true},
              {{{kZelPropertyHDRMode, 1u}}, false},
              {{{kZelPropertyToneCurveBrightness, 30.0}}, false}};
  for (const char* name : {"Or3", "Or3OfNewestCamera"})
    for (const auto& row : rows) {
      // The library is started and ended for every row, so the settings of one row are not the
      // start of the next. The inner block closes the photos before the library ends.
      ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
      {
        // Writes a row either into a photo or into the library. The order within a row is kept:
        // the look precedes its sharpness settings, and the sharpness mode precedes the value that
        // goes with it.
        const auto write = [&](auto&& set) {
          for (const auto& [id, value] : row.settings)
            EXPECT_EQ(set(id, 0, static_cast<uint32_t>(value.bytes.size()), value.bytes.data()), kZelError_None);
        };
        Host expected(PhotoNamed(name));
        // Where a row does not count, the expected photo stays untouched: the library has to
        // accept the settings and yet leave new photos as shot.
        if (row.counts) write([&](auto... setting) { return ZelSetPropertyData(expected.server(), setting...); });
        // Developed before the library gets the settings, so the expected picture cannot be
        // affected by them.
        const Picture picture = expected.Develop();
        write(ZelSetSystemPropertyData);
        Host host(PhotoNamed(name));
        EXPECT_TRUE(AreSame(host.Develop(), picture)) << name << ' ' << std::hex << row.settings.back().first;
        if (!row.counts && row.settings.back().first == kZelPropertyToneCurveBrightness) {
          EXPECT_EQ(Get<double>(host.server(), kZelPropertyToneCurveBrightness), 0);
        }
      }
      ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
    }
}

TEST(SettingsOfTheLibrary, AreForPhotosThatAreReadLater) {
  ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
  {
    // A host may open all photos of a folder before it gives the library the settings of the user.
    Host open(PhotoNamed("Or3OfNewestCamera")), unread(open.photo);
    // This read does more than check the 100: it makes the library look into the photo, which
    // fixes its start. The second host is left alone until the settings are given, and therefore
    // takes them on, as does one opened later.
    EXPECT_EQ(Get<double>(open.server(), kZelPropertySaturation), 100);
    for (const auto& [id, value] :
         {std::pair<ZelPropertyID, Value>{kZelPropertySaturation, 0.0}, {kZelPropertyRawSizeCode, 3u}})
      ASSERT_EQ(ZelSetSystemPropertyData(id, 0, static_cast<uint32_t>(value.bytes.size()), value.bytes.data()),
                kZelError_None);
    Host later(open.photo);
    EXPECT_EQ(Get<double>(later.server(), kZelPropertySaturation), 0);
    EXPECT_EQ(Get<double>(unread.server(), kZelPropertySaturation), 0);
    uint32_t embeddedWillDo = 9;  // it is in colour
    EXPECT_EQ(ZelCanUseEmbeddedJpegForPreview(later.server(), &embeddedWillDo), kZelError_None);
    EXPECT_EQ(embeddedWillDo, 0u);

    // What is worked out anew for a photo leaves its start as it was.
    for (const auto& [id, value] :
         {std::pair{kZelPropertyRawSizeCode, 2u}, {kZelPropertyHDRMode, 1u}, {kZelPropertyHDRMode, 0u}}) {
      ASSERT_EQ(Set(open.server(), id, value), kZelError_None);
      EXPECT_EQ(Get<double>(open.server(), kZelPropertySaturation), 100);
    }
    // Leads back to the start of this photo, RAW size 1, and not to the 3 that the library has
    // meanwhile been given for photos read later.
    ASSERT_EQ(ZelRevertRecipeToCaptured(open.server()), kZelError_None);
    EXPECT_EQ(Get<uint32_t>(open.server(), kZelPropertyRawSizeCode), 1u);

    // A shot in HDR mode has no other size than the full one.
    Or3Options options;
    options.shot.modelID = GetModelIdFromIndex(100);
    std::vector<uint32_t> settings(60, 0xFFFF);
    settings[3] = 7, settings[52] = 1;  // RAW sizes, HDR
    options.shot.moreMakerNote.Short(0x0001, settings);
    const PhotoFile file = Or3Photo(options);
    const Photo shotInHdrMode{"", "photo.or3", kRaw, {}, {file.bytes.begin(), file.bytes.end()}};
    Host hdrShot(shotInHdrMode);
    // The library still asks for RAW size 3 here. Size is noted before and after the revert, and
    // neither the opening nor the revert may make this shot smaller.
    const tagZelSize full = hdrShot.Size();
    ASSERT_EQ(ZelRevertRecipeToCaptured(hdrShot.server()), kZelError_None);
    EXPECT_EQ(hdrShot.Size().width, full.width);
  }
  ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
}

// The recipe of a photo can come to a library with other settings.
TEST(SettingsOfTheLibrary, AreSwitchedOnInTheRecipeOfAPhotoToo) {
  ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
  {
    const Picture plain = Host(PhotoNamed("Or3")).Develop();
    const uint32_t strong = 2;
    ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertyAutoBrightness, 0, sizeof strong, &strong), kZelError_None);
    Host lifted(PhotoNamed("Or3"));
    Handle all, off;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    // Has to be filled before the library's recipe changes below, so that it holds the brightening
    // the library asks for at this point.
    ASSERT_EQ(ZelGetFullRecipe(lifted.server(), all), kZelError_None);

    ASSERT_EQ(ZelCreateRecipe(&off), kZelError_None);
    ASSERT_EQ(Set(off, kZelPropertyAutoBrightness, strong), kZelError_None);
    // Keeps the strong value but switches it off by its state, so the next photo must develop like
    // the plain one.
    ASSERT_EQ(ZelSetPropertyState(off, kZelPropertyAutoBrightness, 0), kZelError_None);
    ASSERT_EQ(ZelSetSystemRecipe(off), kZelError_None);
    Host host(PhotoNamed("Or3"));
    EXPECT_TRUE(AreSame(host.Develop(), plain));
    // The photo's recipe must bring the state along with the value. With the value alone the
    // brightening would stay off, as the library now has it.
    ASSERT_EQ(ZelReplaceRecipe(all, host.server()), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), lifted.Develop()));
    EXPECT_FALSE(AreSame(host.Develop(), plain));

    // Earlier versions saved it without a state.
    ASSERT_EQ(Set(lifted.server(), kZelPropertySaturation, 120.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(lifted.server()), kZelError_None);
    Photo saved = lifted.Saved();
    constexpr std::array<uint8_t, 4> kId{0x00, 0x05, 0x02, 0x00};  // of automatic brightness
    int entries = 0;
    // The loop looks 16 bytes past the start of a match, so the search stops 20 bytes before the
    // end to stay inside the file.
    const auto end = saved.bytes.end() - 20;
    // Rewrites the saved entry in place, so the length of the file does not change. The four bytes
    // of the id may also occur elsewhere, hence the two further conditions and the check that
    // exactly one place was altered.
    for (auto at = saved.bytes.begin(); (at = std::search(at, end, kId.begin(), kId.end())) != end; ++at)
      if (at[8] == 1 && at[16] == 0) at[16] = 3, ++entries;
    ASSERT_EQ(entries, 1);
    Host earlier(saved);
    ASSERT_EQ(ZelGetFullRecipe(earlier.server(), all), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(all, host.server()), kZelError_None);
    EXPECT_TRUE(AreSame(host.Develop(), earlier.Develop()));
  }
  ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
}

// An editor that makes the settings of one photo the start of all others.
TEST(SettingsOfTheLibrary, LeaveOutHowOnePhotoIsTurnedTrimmedAndRetouched) {
  ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
  {
    Host source(PhotoNamed("RetouchedOr3")), expected(PhotoNamed("Or3"));
    // Colour is the one edit meant for other photos, so the expected photo gets only that, and
    // gets it before the library has settings of its own.
    ASSERT_EQ(Set(expected.server(), kZelPropertySaturation, 0.0), kZelError_None);
    ASSERT_EQ(Set(source.server(), kZelPropertySaturation, 0.0), kZelError_None);
    ASSERT_EQ(Set(source.server(), kZelPropertyOrientation, 90u), kZelError_None);
    ASSERT_EQ(Set(source.server(), kZelPropertyTrimRect, tagZelRect{20, 30, 100, 80}), kZelError_None);
    Handle all;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), all), kZelError_None);
    ASSERT_EQ(ZelSetSystemRecipe(all), kZelError_None);
    Host host(PhotoNamed("Or3"));
    EXPECT_TRUE(AreSame(host.Develop(), expected.Develop()));
    // The full width of the photo, not the 100 that the source was trimmed to.
    EXPECT_EQ(Get<tagZelRect>(host.server(), kZelPropertyTrimRect).width, 320);

    // Nor are the levels of the looks in HDR mode for others.
    Host inHdrMode(PhotoNamed("Or3OfNewestCamera"));
    ASSERT_EQ(Set(inHdrMode.server(), kZelPropertyHDRMode, 1u), kZelError_None);
    ASSERT_EQ(Set(inHdrMode.server(), kZelPropertySaturation, 0.0), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(inHdrMode.server(), all), kZelError_None);
    // Takes the place of the first recipe in the library. The saturation is 0 in both, so the
    // picture expected for a normal photo stays the same, and a difference would come from the HDR
    // mode.
    ASSERT_EQ(ZelSetSystemRecipe(all), kZelError_None);

    // From the first of these recipes on they are for RAW files.
    Handle ofJpeg;
    ASSERT_EQ(ZelCreateRecipe(&ofJpeg), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(Host(PhotoNamed("Jpeg")).server(), ofJpeg), kZelError_None);
    EXPECT_EQ(ZelSetSystemRecipe(ofJpeg), kZelError_NotCompatible);
    // Checked after the refusal, so it covers both: the recipe made in HDR mode does no harm, and
    // the refused one has changed nothing.
    EXPECT_TRUE(AreSame(Host(PhotoNamed("Or3")).Develop(), expected.Develop()));
  }
  ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
}

TEST_F(WholeRecipes, LimitedModeHidesSomeSettingsFromReadsWritesAndThePicture) {
  ASSERT_EQ(Set(host->server(), kZelPropertyExposureCompensation, -1.0), kZelError_None);
  // Developed without the moire reduction and outside limited mode; it is used for a rough
  // comparison only.
  const Picture expected = host->Develop();
  ASSERT_EQ(Set(host->server(), kZelPropertyColorMoireReduction, 5u), kZelError_None);
  // Value and state are both set, so that the reduction is really in force when limited mode comes
  // to hide it.
  ASSERT_EQ(ZelSetPropertyState(host->server(), kZelPropertyColorMoireReduction, 1), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyImageLimitedMode, 1u), kZelError_None);
  for (const ZelPropertyID id : {kZelPropertyColorMoireReduction, kZelPropertyLinearTone}) {
    uint32_t value = 1;
    EXPECT_EQ(Set(host->server(), id, value), kZelError_NotSupported);
    EXPECT_EQ(ZelGetPropertyData(host->server(), id, 0, sizeof value, &value), kZelError_NotSupported);
  }
  EXPECT_EQ(Get<double>(host->server(), kZelPropertyExposureCompensation), -1);
  // Gets the same mode and exposure but never the reduction. Equal pictures show that the hidden
  // edit is out of the picture and not just out of reach for reads and writes.
  Host unedited(host->photo);
  ASSERT_EQ(Set(unedited.server(), kZelPropertyImageLimitedMode, 1u), kZelError_None);
  ASSERT_EQ(Set(unedited.server(), kZelPropertyExposureCompensation, -1.0), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), unedited.Develop()));
  // Limited mode may develop slightly differently, so one place in the picture is compared with a
  // tolerance of 3 instead of the whole picture exactly.
  EXPECT_NEAR(host->Develop().At(160, 120, 1), expected.At(160, 120, 1), 3);

  // An undo in it keeps the others.
  ASSERT_EQ(Set(host->server(), kZelPropertyLuminanceNoiseReduction, 15.0), kZelError_None);
  const Picture smooth = host->Develop();
  ASSERT_EQ(ZelGetFullRecipe(host->server(), recipe), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(recipe, host->server()), kZelError_None);
  EXPECT_TRUE(AreSame(host->Develop(), smooth));
}

TEST_F(WholeRecipes, ASettingThatOnlyTheNewestCamerasHaveLeavesTheRawSizesOfOthers) {
  ASSERT_EQ(Set(recipe, kZelPropertyShotSetting, 1u), kZelError_None);
  // The target's camera does not know this setting, yet the set succeeds. Choosing RAW size 2
  // afterwards shows that the photo still offers its sizes.
  ASSERT_EQ(ZelSetRecipe(recipe, host->server()), kZelError_None);
  ASSERT_EQ(Set(host->server(), kZelPropertyRawSizeCode, 2u), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(host->server(), kZelPropertyRawSizeCode), 2u);
}

// They do not tell the HDR mode of a photo that was saved in it.
TEST_F(WholeRecipes, UnsavedEditsFitPhotosInTheOtherHdrMode) {
  // Saves and reopens, so the mode is in the file and no longer among the unsaved edits. Hosts
  // come by pointer because three of them are made and handed out of the lambda.
  const auto savedIn = [](uint32_t mode) {
    auto photo = std::make_unique<Host>(PhotoNamed("Or3OfNewestCamera"));
    EXPECT_EQ(Set(photo->server(), kZelPropertyHDRMode, mode), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo->server()), kZelError_None);
    photo->Reopen();
    return photo;
  };
  for (const uint32_t mode : {0u, 1u})
    for (const auto take : {ZelReplaceRecipe, ZelSetRecipe}) {
      // The edits come from a photo in the opposite mode: for mode 0 the edited one is saved in 1,
      // and the reverse. The expected photo is in the target's mode and gets the same contrast by
      // hand.
      const auto edited = savedIn(1 - mode), expected = savedIn(mode), other = savedIn(mode);
      for (const auto& photo : {edited.get(), expected.get()})
        ASSERT_EQ(Set(photo->server(), kZelPropertyLooksetContrast, 3.0), kZelError_None);
      Handle edits;
      ASSERT_EQ(ZelCreateRecipe(&edits), kZelError_None);
      ASSERT_EQ(ZelGetMemoryRecipe(edited->server(), edits), kZelError_None);
      ASSERT_EQ(take(edits, other->server()), kZelError_None);
      EXPECT_TRUE(AreSame(other->Develop(), expected->Develop())) << "into HDR mode " << mode;
    }
}

TEST_F(WholeRecipes, ThoseThatComeInLimitedModeLeaveWhatItHidesAsItIs) {
  struct Case {
    const char* photo;
    std::function<ZelError(ZelHandle)> edit;
    bool madeInLimitedMode;
  };
  const auto hdr = [](ZelHandle photo) { return Set(photo, kZelPropertyHDRMode, 1u); };
  const auto lens = [](ZelHandle photo) { return ZelSetPropertyState(photo, kZelPropertyDistortionCorrection, 1); };
  for (const auto& [name, edit, madeInLimitedMode] :
       {Case{"Or3OfNewestCamera", hdr, false}, Case{"Or3OfNewestCamera", hdr, true}, Case{"Or2WithLens", lens, true}}) {
    SCOPED_TRACE(testing::Message() << name << ", made there " << madeInLimitedMode);
    Host photo(PhotoNamed(name));
    ASSERT_EQ(edit(photo.server()), kZelError_None);
    ASSERT_EQ(Set(photo.server(), kZelPropertySaturation, 60.0), kZelError_None);
    const Picture before = photo.Develop();
    Handle colours, groups;
    ASSERT_EQ(ZelCreateRecipe(&colours), kZelError_None);
    ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
    ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_ColorAdjustment), kZelError_None);
    // Goes through normal mode and then limited mode, so the photo always ends up limited,
    // whatever the case. The recipe is filled in the pass that the case names.
    for (const uint32_t limited : {0u, 1u}) {
      ASSERT_EQ(Set(photo.server(), kZelPropertyImageLimitedMode, limited), kZelError_None);
      if (limited == madeInLimitedMode) {
        ASSERT_EQ(ZelGetGroupRecipe(photo.server(), groups, colours), kZelError_None);
      }
    }
    // Happens in limited mode. The recipe comes from the photo itself, so after the mode is left
    // the picture must be the one from before, with the hidden HDR mode or lens correction still
    // in force.
    ASSERT_EQ(ZelSetRecipe(colours, photo.server()), kZelError_None);
    ASSERT_EQ(Set(photo.server(), kZelPropertyImageLimitedMode, 0u), kZelError_None);
    EXPECT_TRUE(AreSame(photo.Develop(), before));
  }
}

TEST_F(WholeRecipes, LimitedModeIsTheSameForAnUnreadPhoto) {
  for (const char* name : {"Or2", "Or3"}) {
    Host unread(PhotoNamed(name)), read(PhotoNamed(name));
    read.Size();
    for (Host* photo : {&unread, &read}) {
      // Limited mode comes first, so for the unread photo it is set before anything else has been
      // asked of it. The edits are the same for both, and only the moment of reading can make a
      // difference.
      ASSERT_EQ(Set(photo->server(), kZelPropertyImageLimitedMode, 1u), kZelError_None);
      ASSERT_EQ(Set(photo->server(), kZelPropertyShadow, 4.0), kZelError_None);
      ASSERT_EQ(Set(photo->server(), kZelPropertyHighlight, -4.0), kZelError_None);
    }
    EXPECT_TRUE(AreSame(unread.Develop(), read.Develop())) << name;
  }
}

}  // namespace
}  // namespace zel::test::laws
