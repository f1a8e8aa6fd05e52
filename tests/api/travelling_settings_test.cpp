// The settings of one photo, handed to every other.
#include "imageserver/image_server.h"
#include "property/geometry_record.h"
#include "property/setting_rules.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/api/patch_photo.h"

namespace zel::test::laws {
namespace {

// Copies settings from one photo to others and checks what comes out there. A source gets its
// settings, one of the ZelGet...Recipe functions gathers them in a recipe, and pasting, setting or
// replacing hands that to a target, whose picture or answers are compared with those of the
// source, of an untouched photo or of one set by hand. A recipe can also go into a request, which
// Develop takes beside the photo without changing the photo itself. SetUp gives the library its
// lens data, which needs the library to be started first.
struct TravellingSettings : Started {
  void SetUp() override {
    Started::SetUp();
    constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
    ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
  }
};

// The three functions share one signature, so a test can try them in a loop and name the way in
// its message. Where one of them has a rule of its own, the tests compare the pointer.
constexpr std::pair<const char*, decltype(&ZelPasteRecipe)> kWays[] = {
    {"pasted", ZelPasteRecipe}, {"set", ZelSetRecipe}, {"replaced", ZelReplaceRecipe}};

// As parts of the photo as it is shown.
std::array<double, 4> CropOf(const Host& host) {
  const auto rect = Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
  // The rectangle counts pixels of the photo as it is held, but photo.size is that of the unturned
  // photo. At 90 or 270 the remainder is 90 and the sides change places: a photo of 640 x 480 is
  // then 480 wide, and x = 120 gives 0.25.
  const bool upright = Get<uint32_t>(host.server(), kZelPropertyOrientation) % 180 != 0;
  const double width = upright ? host.photo.size.height : host.photo.size.width,
               height = upright ? host.photo.size.width : host.photo.size.height;
  return {rect.x / width, rect.y / height, rect.width / width, rect.height / height};
}

// Each photo hands its full recipe to each photo of its kind, RAW or not, itself included. The
// target must develop, show the same share of itself as the source, and look the same after a
// commit and reopening.
TEST_F(TravellingSettings, LeaveEveryPhotoWithAPictureAndTheCropThatWasCopied) {
  std::vector<Photo> photos = Travellers();  // and kinds of files that only the other scene has
  for (const ScenePhoto& photo : ScenePhotos())
    if (const std::string_view name = photo.name; name == "Heif" || name == "Movie") photos.push_back(photo.Take());
  const auto isHdr = [](const Photo& photo) { return std::string_view(photo.name) == "Heif"; };
  for (const Photo& from : photos) {
    Host source(from);
    const tagZelSize size = source.Size();
    // Cuts off the fraction, as a rectangle has whole pixels: 0.375 of 500 is 187.5 and becomes
    // 187.
    const auto part = [](uint32_t side, double share) { return static_cast<int32_t>(side * share); };
    ASSERT_EQ(Set(source.server(), kZelPropertyTrimRect,
                  tagZelRect{part(size.width, 0.125), part(size.height, 0.25), part(size.width, 0.5),
                             part(size.height, 0.375)}),
              kZelError_None);
    int corrections = 0;
    // A correction counts only if the photo takes both its value and its state. At least one must
    // count for a photo with kLens and none for another. This comes before the recipe is taken, so
    // the recipe carries the corrections along.
    for (const ZelPropertyID id : {kZelPropertyVignettingCorrection, kZelPropertyDistortionCorrection,
                                   kZelPropertyChromaticAberrationCorrection, kZelPropertyRestorationAmount})
      corrections += Set(source.server(), id, 100.0) == kZelError_None &&
                     ZelSetPropertyState(source.server(), id, 1) == kZelError_None;
    EXPECT_EQ(corrections != 0, from.Has(kLens)) << from.name;
    // Taken once and handed to all the targets, so the test also relies on a hand-over leaving the
    // recipe as it is.
    Handle all;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), all), kZelError_None);
    for (const Photo& to : photos) {
      if (to.Has(kRaw) != from.Has(kRaw)) continue;
      for (const auto& [way, handOver] : kWays) {
        SCOPED_TRACE(testing::Message() << from.name << ", " << way << " to " << to.name);
        Host target(to);
        // Only pasting is refused between the HEIF file and the others. Setting and replacing take
        // the same recipe and go through the checks below.
        if (handOver == ZelPasteRecipe && isHdr(from) != isHdr(to)) {  // refused, and nothing has changed
          EXPECT_EQ(handOver(all, target.server()), kZelError_NotCompatible);
          EXPECT_TRUE(AreSame(target.Develop(), Host(to).Develop()));
          continue;
        }
        EXPECT_EQ(handOver(all, target.server()), kZelError_None);
        const Picture picture = target.Develop();
        EXPECT_TRUE(picture) << picture.error;
        const auto wanted = CropOf(source), crop = CropOf(target);
        // Source and target both hold whole pixels, so the shares can differ a little by rounding.
        for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(crop[i], wanted[i], 0.02) << i;
        EXPECT_EQ(ZelCommitRecipe(target.server()), kZelError_None);
        target.Reopen();
        EXPECT_TRUE(AreSame(target.Develop(), picture));
      }
    }
  }
}

// Who exports pairs of a RAW and a JPEG file has one set of settings for both.
TEST_F(TravellingSettings, CountInARequestForTheOtherKindOfFileToo) {
  for (const auto& [from, to] : {std::pair{"Or2", "Jpeg"}, {"Or3", "Jpeg"}, {"Jpeg", "Or2"}, {"Jpeg", "Or3"}}) {
    SCOPED_TRACE(testing::Message() << from << " to " << to);
    // The photo of expected is that of target, but gets the saturation by hand. The target is
    // never changed: what its picture shows of the setting can come only from the request.
    Host source(PhotoNamed(from)), target(PhotoNamed(to)), expected(target.photo);
    for (const Host* host : {&source, &expected})
      ASSERT_EQ(Set(host->server(), kZelPropertySaturation, 0.0), kZelError_None);
    Handle settings, info;
    ASSERT_EQ(ZelCreateRecipe(&settings), kZelError_None);
    ASSERT_EQ(ZelGetMemoryRecipe(source.server(), settings), kZelError_None);
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(settings, info), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop({}, info), expected.Develop()));
  }
}

TEST_F(TravellingSettings, AreRefusedWhereThereIsOnlyRetouchingOfAnotherSize) {
  Handle groups;
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  for (const uint32_t group : {kZelPropertyGroup_Retouching, kZelPropertyGroup_PartAdjustment})
    ASSERT_EQ(ZelAddNumberArrayItem(groups, group), kZelError_None);
  for (const char* from : {"Or3", "Or3OfNewestCamera"}) {
    // A copy, because PhotoNamed gives a reference to a photo that other tests use too, and the
    // trait is for this test only.
    Photo photo = PhotoNamed(from);
    photo.traits |= kRetouched;
    Handle retouching, leftOver;
    for (ZelHandle* recipe : {&retouching, &leftOver}) ASSERT_EQ(ZelCreateRecipe(recipe), kZelError_None);
    // Two recipes with the same content in the end: this one gathers only the two groups of
    // retouching, the other starts as a full recipe and loses everything else.
    ASSERT_EQ(ZelGetGroupRecipe(Host(photo).server(), groups, retouching), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(Host(photo).server(), leftOver), kZelError_None);
    // Takes away the settings of all other groups. Rules without a group, the lens type and the
    // shot setting may stay, and a recipe that holds only these beside the retouching must be
    // refused all the same. Not every property can be removed, so NotSupported is fine here.
    for (const SettingRule& rule : kSettingRules)
      if (rule.group != 0 && rule.group != kZelPropertyGroup_Retouching &&
          rule.group != kZelPropertyGroup_PartAdjustment && rule.id != kZelPropertyAssumedLensType &&
          rule.id != kZelPropertyShotSetting) {  // beside the settings
        const ZelError removed = ZelRemoveProperty(leftOver, rule.id);
        ASSERT_TRUE(removed == kZelError_None || removed == kZelError_NotSupported) << rule.id;
      }
    // The targets come from Travellers(), so Or3OfNewestCamera on both sides still means two
    // different photos.
    for (const char* to : {"Or2", "Or3OfNewestCamera"})
      for (const auto give : {&ZelPasteRecipe, &ZelSetRecipe})
        for (const ZelHandle recipe : {ZelHandle{retouching}, ZelHandle{leftOver}})
          EXPECT_EQ(give(recipe, Host(PhotoNamed(to, Travellers())).server()), kZelError_NotCompatible)
              << from << " to " << to << (recipe == leftOver ? ", left over" : "");
  }
}

// The full recipe brings a saturation of 0 and retouching made for another size. The first must
// arrive and the second must not, and the retouching that the target already has must survive.
TEST_F(TravellingSettings, LeaveAPhotoItsOwnRetouchingWhereTheirsHasAnotherSize) {
  Photo other = PhotoNamed("OddTiff");
  other.traits |= kRetouched;
  Host source(other), target(PhotoNamed("RetouchedJpeg"));
  ASSERT_EQ(Set(source.server(), kZelPropertySaturation, 0.0), kZelError_None);
  const Picture own = target.Develop();
  for (const auto& [way, handOver] : kWays) {
    if (handOver == ZelReplaceRecipe) continue;
    SCOPED_TRACE(way);
    Handle all;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), all), kZelError_None);
    ASSERT_EQ(handOver(all, target.server()), kZelError_None);
    EXPECT_EQ(Get<double>(target.server(), kZelPropertySaturation), 0);
    // 100 is the saturation the target began with. With it back, only the retouching could still
    // make a difference to the first picture, and the target is ready for the next way.
    ASSERT_EQ(Set(target.server(), kZelPropertySaturation, 100.0), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), own));
  }
}

// Two versions of one photo can have two RAW sizes.
TEST_F(TravellingSettings, BringRetouchingToAVersionAtAnotherRawSize) {
  const Photo &retouched = PhotoNamed("RetouchedOr3"), &plain = PhotoNamed("Or3");
  for (const uint32_t from : {1u, 3u}) {
    SCOPED_TRACE(from);
    // Exchanges the two sizes: 4 - 1 = 3 and 4 - 3 = 1.
    const uint32_t to = 4 - from;
    Host source(retouched);
    ASSERT_EQ(Set(source.server(), kZelPropertyRawSizeCode, from), kZelError_None);
    Handle groups, retouching;
    ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
    for (const uint32_t group : {kZelPropertyGroup_Retouching, kZelPropertyGroup_PartAdjustment})
      ASSERT_EQ(ZelAddNumberArrayItem(groups, group), kZelError_None);
    ASSERT_EQ(ZelCreateRecipe(&retouching), kZelError_None);
    ASSERT_EQ(ZelGetGroupRecipe(source.server(), groups, retouching), kZelError_None);
    // The recipe was taken at the other size. Now the source itself changes to the size of the
    // version, and its picture shows how the retouching has to look there.
    ASSERT_EQ(Set(source.server(), kZelPropertyRawSizeCode, to), kZelError_None);
    const Picture expected = source.Develop();
    Host version(plain);
    ASSERT_EQ(Set(version.server(), kZelPropertyRawSizeCode, to), kZelError_None);
    // For the second route, from recipe to recipe. It is gathered while the version has no
    // retouching, so what it brings later can come only from the recipe that is set into it.
    Handle kept;
    ASSERT_EQ(ZelCreateRecipe(&kept), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(version.server(), kept), kZelError_None);
    ASSERT_EQ(ZelSetRecipe(retouching, version.server()), kZelError_None);
    EXPECT_TRUE(AreSame(version.Develop(), expected));
    ASSERT_EQ(ZelSetRecipe(retouching, kept), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(kept, version.server()), kZelError_None);
    EXPECT_TRUE(AreSame(version.Develop(), expected)) << "through its recipe";
  }
}

TEST_F(TravellingSettings, CountInARequestAsInAPhoto) {
  for (const auto& [from, to] : {std::pair{"RetouchedJpeg", &PhotoNamed("OddTiff")},
                                 {"RetouchedOr3", &PhotoNamed("Or2OfEarlyCamera")},
                                 {"RetouchedOr3", &PhotoNamed("Or3OfNewestCamera", Travellers())}}) {
    SCOPED_TRACE(to->name);
    Host source(PhotoNamed(from));
    ASSERT_EQ(Set(source.server(), kZelPropertyAutoBrightness, 2u), kZelError_None);  // early cameras have none
    ASSERT_EQ(ZelSetPropertyState(source.server(), kZelPropertyAutoBrightness, 1), kZelError_None);
    Handle recipe, info;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(source.server(), recipe), kZelError_None);
    // The request is made without a photo and gets its settings before the target is even opened,
    // so what does not fit the target can be sorted out only when it is developed.
    ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(recipe, info), kZelError_None);
    Host target(*to);
    // Developed first, while the target still has no settings of its own. After the replacement
    // below the same recipe counts twice over if the order is changed.
    const Picture asked = target.Develop({}, info);
    ASSERT_EQ(ZelReplaceRecipe(recipe, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(asked, target.Develop()));
  }
}

// A shot that tells its shape, 3:2, shows nearly all of itself when it is straightened, however it is held.
TEST_F(TravellingSettings, BringAShapeThatTurnsWithThePhoto) {
  const auto showsNearlyAll = [](const Host& host) {
    const auto [x, y, width, height] = CropOf(host);
    // The smaller share decides. A shape of 3:2 that did not turn with a photo 2 wide and 3 high
    // would be 4/3 high, which is 0.44 of the height, so 0.9 tells the two cases well apart.
    return std::min(width, height) > 0.9;
  };
  Host source(PhotoNamed("Or2ThatTellsItsShape", Travellers()));
  ASSERT_EQ(Get<uint32_t>(source.server(), kZelPropertyAspectSetting), 3u);
  ASSERT_EQ(Set(source.server(), kZelPropertyFineRotation, 1.0), kZelError_None);
  EXPECT_TRUE(showsNearlyAll(source));
  Handle groups, trimming;
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  // Only the group of trimming goes into the recipe, so the shape has to arrive without the other
  // settings of the source.
  ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_Trimming), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&trimming), kZelError_None);
  ASSERT_EQ(ZelGetGroupRecipe(source.server(), groups, trimming), kZelError_None);
  Host upright(PhotoNamed("Or2OfEarlyCamera", Travellers()));
  ASSERT_EQ(ZelPasteRecipe(trimming, upright.server()), kZelError_None);
  EXPECT_TRUE(showsNearlyAll(upright)) << "pasted";

  // The turn changes the answer from 3 to 4, since the shape is told for the photo as it is shown
  // now.
  ASSERT_EQ(Set(source.server(), kZelPropertyQuarterTurn, 1u), kZelError_None);
  EXPECT_TRUE(showsNearlyAll(source)) << "turned";
  EXPECT_EQ(Get<uint32_t>(source.server(), kZelPropertyAspectSetting), 4u);
  // This crop takes the place of the one that follows the shape. Once it goes back, the crop must
  // follow the shape again, and still the turned one: 4 and not the 3 that the shot began with.
  ASSERT_EQ(Set(source.server(), kZelPropertyTrimRect, tagZelRect{10, 10, 20, 30}), kZelError_None);
  ASSERT_EQ(ZelRevertRecipeItemToCaptured(source.server(), kZelPropertyTrimRect), kZelError_None);
  EXPECT_TRUE(showsNearlyAll(source)) << "no longer trimmed";
  EXPECT_EQ(Get<uint32_t>(source.server(), kZelPropertyAspectSetting), 4u);

  ZelGeometryParam unset;  // as earlier versions have saved it
  // Fills the record with its starting values only, so it tells nothing about this photo. It is
  // saved with a turn of 90, and the shape must still turn with the photo when that is
  // straightened after reopening.
  ZelInitGeometryParam(&unset);
  Host older(source.photo);
  ASSERT_EQ(Set(older.server(), kZelPropertyOrientation, 90u), kZelError_None);
  ASSERT_EQ(Set(older.server(), kZelPropertyGeometryRecord, unset), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(older.server()), kZelError_None);
  older.Reopen();
  ASSERT_EQ(Set(older.server(), kZelPropertyFineRotation, 1.0), kZelError_None);
  EXPECT_TRUE(showsNearlyAll(older)) << "saved by an earlier version";
}

// Whoever gets the shape without the photo takes it as it was shown.
TEST_F(TravellingSettings, TellTheShapeThatThePhotoShows) {
  const Photo& photo = PhotoNamed("Or2ThatTellsItsShape", Travellers());
  const auto shapeOf = [](ZelHandle settings) { return Get<uint32_t>(settings, kZelPropertyAspectSetting); };
  Host source(photo);
  ASSERT_EQ(Set(source.server(), kZelPropertyOrientation, 90u), kZelError_None);
  ASSERT_EQ(Set(source.server(), kZelPropertyAspectSetting, 3u), kZelError_None);
  Handle ids, shape, unsaved, made;
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyAspectSetting), kZelError_None);
  // Three recipes that tell the same shape in different ways: one holds the shape alone, one the
  // unsaved edits with the turn beside it, and one was written by hand and has never seen a photo.
  for (const auto make : {&shape, &unsaved, &made}) ASSERT_EQ(ZelCreateRecipe(make), kZelError_None);
  ASSERT_EQ(ZelGetPartialRecipe(source.server(), ids, shape), kZelError_None);
  ASSERT_EQ(ZelGetMemoryRecipe(source.server(), unsaved), kZelError_None);
  ASSERT_EQ(Set(made, kZelPropertyOrientation, 90u), kZelError_None);
  ASSERT_EQ(Set(made, kZelPropertyAspectSetting, 3u), kZelError_None);
  for (const auto& [name, recipe] :
       {std::pair<const char*, ZelHandle>{"shape", shape}, {"unsaved", unsaved}, {"made", made}}) {
    SCOPED_TRACE(name);
    EXPECT_EQ(shapeOf(recipe), 3u);
    for (const auto& [way, handOver] : kWays)
      for (const uint32_t held : {0u, 90u}) {
        SCOPED_TRACE(testing::Message() << way << ' ' << held);
        Host target(photo);
        // The target is held its own way before the recipe arrives. Whether it then keeps that or
        // takes the turn from the recipe, it has to answer 3 for what it shows.
        ASSERT_EQ(Set(target.server(), kZelPropertyOrientation, held), kZelError_None);
        ASSERT_EQ(handOver(recipe, target.server()), kZelError_None);
        EXPECT_EQ(shapeOf(target.server()), 3u);
      }
  }

  ASSERT_EQ(ZelCommitRecipe(source.server()), kZelError_None);
  source.Reopen();
  EXPECT_EQ(shapeOf(source.server()), 3u);
  // Looks into the properties of the file object, past the public function that the line above has
  // asked. The 0 stands in if nothing is stored there, and fails the check.
  EXPECT_EQ(As<CZelImageServer>(ObjectOf(source.server()))->file->GetOr(prop::AspectSetting, 0), 3u);
}

// A shot in which the camera has kept more of the highlights: it was exposed less, and its levels say so.
Photo ShotWithRoomAboveWhite(double stops, bool hdr) {
  const Colours patches = {{30, 30, 30}, {120, 120, 120}, {190, 180, 170}, {240, 240, 240}};
  constexpr uint32_t kCamera = 100, kBytes = 0x43F6, kPoints = 14;
  ShotOptions shot = PatchShot(patches, kCamera);
  // The block counts values of 16 bits while the places in it are given in bytes, hence the
  // halving at each use. 0x43F6 bytes are 8699 values, and 0x43F4 / 2 = 8698 is the last of them.
  std::vector<uint32_t> block(kBytes / 2), lighting(6), settings(60, 0xFFFF);
  block[2] = 0x000B, block[3] = 0x2000;  // its version
  // Writes 84 values at each of the two places: six runs of 14 points, each rising from 0 to 260
  // in steps of 20.
  for (const uint32_t curves : {0x4130u, 0x42F4u})
    for (uint32_t i = 0; i < 6 * kPoints; ++i) block[curves / 2 + i] = i % kPoints * 20;
  block[0x43F0 / 2] = kZelLookset_Standard;
  // Stored in ten-thousandths, so 1.5 stops become 15000. The number must not be negative, and it
  // has to fit into 16 bits, which ends a little above 6.5 stops.
  block[0x43F4 / 2] = static_cast<uint32_t>(stops * 10000);
  lighting[3] = 1;
  // Only these five places get a value and the others keep 0xFFFF. The last one takes hdr as 0 or
  // 1.
  settings[0] = 120, settings[13] = settings[14] = settings[42] = 0, settings[52] = hdr;
  shot.moreMakerNote.Short(0x4005, block).Long(0x4018, lighting).Short(0x0001, settings);
  return {"", "photo.or2", kRaw, {shot.width, shot.height}, PatchFile(patches, shot)};
}

TEST_F(TravellingSettings, LeaveTheRoomAboveWhiteThatAShotHas) {
  for (const bool hdr : {false, true}) {
    const Photo usual = ShotWithRoomAboveWhite(0, hdr), roomy = ShotWithRoomAboveWhite(1.5, hdr);
    // If both looked the same anyway, the checks below would pass even when the room travelled
    // with the settings.
    ASSERT_FALSE(AreSame(Host(usual).Develop(), Host(roomy).Develop()));
    for (const auto& [from, to] : {std::pair(&usual, &roomy), std::pair(&roomy, &usual)}) {
      Host source(*from);
      Handle all, request;
      ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(source.server(), all), kZelError_None);
      // This recipe is gathered from the other recipe and not from the photo, so what the photo
      // knows of its room is not at hand when the look is taken out.
      Handle groups, look;  // out of the copied settings, as an editor takes what its user ticks
      ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
      ASSERT_EQ(ZelAddNumberArrayItem(groups, kZelPropertyGroup_Lookset), kZelError_None);
      ASSERT_EQ(ZelCreateRecipe(&look), kZelError_None);
      ASSERT_EQ(ZelGetGroupRecipe(all, groups, look), kZelError_None);
      for (const ZelHandle recipe : {ZelHandle{all}, ZelHandle{look}})
        for (const auto& [way, handOver] : kWays) {
          Host target(*to);
          // The measure for this target: its own picture before anything arrives, not that of the
          // source.
          const Picture asShot = target.Develop();
          EXPECT_EQ(handOver(recipe, target.server()), kZelError_None);
          EXPECT_TRUE(AreSame(target.Develop(), asShot)) << way << (recipe == look ? ", the look alone" : "");

          // While its file is away nobody knows what to leave.
          const OpenedPhoto unread(to->bytes, to->fileName);
          const auto path = unread.folder.path() / to->fileName, away = unread.folder.path() / "away";
          // The photo is opened but nothing has asked for its contents yet, so with the file moved
          // away the library has no levels to compare.
          std::filesystem::rename(path, away);
          EXPECT_EQ(handOver(recipe, unread.server), kZelError_FileNotRead) << way;
          std::filesystem::rename(away, path);
          // The file is back in its place. The picture must be that of an untouched photo, so the
          // refused recipe may not have left a part of itself behind.
          Handle picture;
          ASSERT_EQ(ZelProcessImageEx(unread.server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                      kZelProcessLV_All, {}, {}, nullptr, &picture),
                    kZelError_None);
          EXPECT_TRUE(AreSame(Picture::Of(picture), asShot)) << way;
        }
      // What the host has changed since the last save is a way to copy too.
      Handle changes;
      // Changes the source only after the full recipe was taken, so that one still holds the
      // settings as shot while this one brings the new look.
      ASSERT_EQ(Set(source.server(), kZelPropertyLooksetID, uint32_t{kZelLookset_Landscape}), kZelError_None);
      ASSERT_EQ(ZelCreateRecipe(&changes), kZelError_None);
      ASSERT_EQ(ZelGetMemoryRecipe(source.server(), changes), kZelError_None);
      Host target(*to), byHand(*to);
      ASSERT_EQ(Set(byHand.server(), kZelPropertyLooksetID, uint32_t{kZelLookset_Landscape}), kZelError_None);
      ASSERT_EQ(ZelSetRecipe(changes, target.server()), kZelError_None);
      EXPECT_TRUE(AreSame(target.Develop(), byHand.Develop())) << "changes only";
      // A null recipe takes the Landscape look off the target again. The full recipe was taken
      // before that look was chosen, so the comparison in a request would fail with it still
      // there.
      ASSERT_EQ(ZelSetRecipe(nullptr, target.server()), kZelError_None);

      ASSERT_EQ(ZelCreateProcessImageInfo(&request), kZelError_None);
      ASSERT_EQ(ZelSetRecipe(all, request), kZelError_None);
      EXPECT_TRUE(AreSame(target.Develop({}, request), target.Develop())) << "in a request";
    }
  }
}

// What counts for any shot waits for the file.
TEST_F(TravellingSettings, ReachAPhotoWhoseFileIsAwayWhereNothingHasToFit) {
  // The JPEG hands over everything, the OR2 only its unsaved changes. In both cases there is
  // nothing that must first be compared with the levels of the target.
  for (const auto& [name, whole] : {std::pair{"Jpeg", true}, {"Or2", false}})
    for (const auto handOver : {&ZelSetRecipe, &ZelReplaceRecipe}) {
      Host source(PhotoNamed(name));
      ASSERT_EQ(Set(source.server(), kZelPropertySaturation, 70.0), kZelError_None);
      Handle recipe;
      ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      ASSERT_EQ((whole ? ZelGetFullRecipe : ZelGetMemoryRecipe)(source.server(), recipe), kZelError_None);
      const OpenedPhoto target(source.photo.bytes, source.photo.fileName);
      const auto path = target.folder.path() / source.photo.fileName, away = target.folder.path() / "away";
      std::filesystem::rename(path, away);
      // Accepted although the file cannot be read now. The value is kept and must be answered once
      // the file is back.
      EXPECT_EQ(handOver(recipe, target.server), kZelError_None) << name;
      std::filesystem::rename(away, path);
      EXPECT_EQ(Get<double>(target.server, kZelPropertySaturation), 70) << name;
    }
}

// Some cameras record tone tables for their look as shot. Linear tone is for the other looks.
TEST_F(TravellingSettings, BringTheToneThatIsForTheLookTheyBring) {
  // The two photos differ in one number only, which says whether the shot has tables. Patches and
  // camera are the same, so their pictures can be compared directly.
  const auto shotWith = [](uint32_t tables) {
    const Colours patches = {{120, 120, 120}, {60, 90, 120}};
    ShotOptions shot = PatchShot(patches, 68);
    std::vector<uint32_t> processing(20);
    processing[0] = 40, processing[1] = tables;
    shot.moreMakerNote.Short(0x00A0, processing);
    return Photo{"", "photo.or2", kRaw, {shot.width, shot.height}, PatchFile(patches, shot)};
  };
  const Photo plain = shotWith(0), withTables = shotWith(1);
  Handle tone;
  ASSERT_EQ(ZelCreateNumberArray(&tone), kZelError_None);
  // The tone goes together with the look it is for. By itself it would reach a target that still
  // uses its look as shot.
  for (const ZelPropertyID id : {kZelPropertyLooksetID, kZelPropertyLinearTone})
    ASSERT_EQ(ZelAddNumberArrayItem(tone, id), kZelError_None);
  // Two sources, two targets and two recipes give eight hand-overs. In each the source uses
  // Standard, so tables that only one of the photos has must make no difference.
  for (const Photo* from : {&plain, &withTables}) {
    Host linear(*from);
    ASSERT_EQ(Set(linear.server(), kZelPropertyLooksetID, uint32_t{kZelLookset_Standard}), kZelError_None);
    ASSERT_EQ(Set(linear.server(), kZelPropertyLinearTone, 1u), kZelError_None);
    Handle all, part;
    for (const auto make : {&all, &part}) ASSERT_EQ(ZelCreateRecipe(make), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(linear.server(), all), kZelError_None);
    ASSERT_EQ(ZelGetPartialRecipe(linear.server(), tone, part), kZelError_None);
    for (const Photo* to : {&plain, &withTables})
      for (const ZelHandle recipe : {ZelHandle{all}, ZelHandle{part}}) {
        Host target(*to);
        ASSERT_EQ(ZelPasteRecipe(recipe, target.server()), kZelError_None);
        EXPECT_TRUE(AreSame(target.Develop(), linear.Develop()))
            << "tables " << (from == &withTables) << (to == &withTables) << (recipe == part ? ", part" : "");
      }
  }

  // Now the source keeps its look as shot and turns its tables off, while the target has chosen
  // Standard. The paste has to bring both the look and the 0, or the two pictures would differ.
  Host source(withTables), target(withTables);
  ASSERT_EQ(Set(source.server(), kZelPropertyCameraToneTables, 0u), kZelError_None);
  ASSERT_EQ(Set(target.server(), kZelPropertyLooksetID, uint32_t{kZelLookset_Standard}), kZelError_None);
  Handle withoutTables;
  ASSERT_EQ(ZelCreateRecipe(&withoutTables), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server(), withoutTables), kZelError_None);
  ASSERT_EQ(ZelPasteRecipe(withoutTables, target.server()), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(target.server(), kZelPropertyCameraToneTables), 0u);
  EXPECT_TRUE(AreSame(target.Develop(), source.Develop()));

  // Beside the tables it does not show, so a photo without them gets none.
  Host hidden(withTables), other(plain);
  // The order matters. Linear tone is set while Standard is in use; then the look goes back and
  // the tables come on, so the tone stays stored without showing.
  for (const auto& [id, value] : {std::pair{kZelPropertyLooksetID, uint32_t{kZelLookset_Standard}},
                                  {kZelPropertyLinearTone, 1u},
                                  {kZelPropertyLooksetID, uint32_t{kZelLookset_AsShot}},
                                  {kZelPropertyCameraToneTables, 1u}})
    ASSERT_EQ(Set(hidden.server(), id, value), kZelError_None);
  Handle asShot;
  ASSERT_EQ(ZelCreateRecipe(&asShot), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(hidden.server(), asShot), kZelError_None);
  // The full recipe may bring the look as shot, but not the tone that is hidden behind it: the
  // plain photo must go on answering 0 and look untouched.
  ASSERT_EQ(ZelPasteRecipe(asShot, other.server()), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(other.server(), kZelPropertyLinearTone), 0u);
  EXPECT_TRUE(AreSame(other.Develop(), Host(plain).Develop()));
}

// The camera measures the light of each shot by itself. Who takes that of one for a whole series leaves its number as
// it is shown.
TEST_F(TravellingSettings, BringTheTemperatureThatWasChosenAsShown) {
  const Colours patches = {{120, 120, 120}};
  // The measured temperature is the only difference between two such shots, so with the same
  // number in use they develop to the same picture.
  const auto shotAt = [&](uint32_t kelvin) {
    ShotOptions shot = PatchShot(patches, 68);
    std::vector<uint32_t> processing(20);
    processing[0] = 40, processing[9] = kelvin;
    shot.moreMakerNote.Short(0x00A0, processing);
    return Photo{"", "photo.or2", kRaw, {shot.width, shot.height}, PatchFile(patches, shot)};
  };
  const Photo first = shotAt(4300), next = shotAt(6100);
  // Asks for the mode alone by its id. The temperature is not named, and still the recipe has to
  // bring it.
  const auto byMode = [](ZelHandle photo, ZelHandle recipe) {
    Handle ids;
    EXPECT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
    EXPECT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyWhiteBalanceMode), kZelError_None);
    return ZelGetPartialRecipe(photo, ids, recipe);
  };
  // The four ways to copy are three functions of the library and a lambda, and std::function holds
  // both kinds. The saved ones must stay last, because the commit they need leaves no unsaved
  // changes for the others.
  const std::pair<const char*, std::function<ZelError(ZelHandle, ZelHandle)>> copies[] = {
      {"changes", ZelGetMemoryRecipe},
      {"changes with setup", ZelGetMemoryRecipeWithSetup},
      {"the mode", byMode},
      {"saved ones", ZelGetFileRecipe}};
  Host source(first);
  // Only the mode is set here, and nobody writes the 4300 of the shot as a setting. Each copy must
  // bring it nevertheless, or the next shot would use its own 6100 and look different.
  ASSERT_EQ(Set(source.server(), kZelPropertyWhiteBalanceMode, uint32_t{kZelWhiteBalance_Temperature}), kZelError_None);
  const Picture wanted = source.Develop();
  for (const auto& [what, copy] : copies) {
    if (what == std::string_view("saved ones")) {
      ASSERT_EQ(ZelCommitRecipe(source.server()), kZelError_None);
      // Set after the commit, so a copy of the saved settings must still bring the 4300. With 2500
      // in the recipe the picture would not be the wanted one.
      ASSERT_EQ(Set(source.server(), kZelPropertyColorTemperature, 2500.0), kZelError_None);  // not saved
    }
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(copy(source.server(), recipe), kZelError_None);
    for (const auto& [way, handOver] : kWays) {
      Host target(next);
      ASSERT_EQ(handOver(recipe, target.server()), kZelError_None);
      EXPECT_TRUE(AreSame(target.Develop(), wanted)) << what << ", " << way;
    }
  }
}

TEST_F(TravellingSettings, KnowRetouchingByItsOwnIds) {
  Host source(PhotoNamed("RetouchedJpeg"));
  const Photo& photo = PhotoNamed("Jpeg");
  const Picture retouched = source.Develop(), plain = Host(photo).Develop();
  Handle ids, edits, rest;
  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  for (ZelHandle* recipe : {&edits, &rest}) ASSERT_EQ(ZelCreateRecipe(recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server(), rest), kZelError_None);
  // One loop fills both halves: what goes into the list for the edits leaves the full recipe, so
  // together they hold everything and share nothing of the retouching.
  for (const ZelPropertyID id : {kZelPropertyCopyStampActive, kZelPropertyPartAdjustmentState}) {
    ASSERT_EQ(ZelAddNumberArrayItem(ids, id), kZelError_None);
    ASSERT_EQ(ZelRemoveProperty(rest, id), kZelError_None);
  }
  ASSERT_EQ(ZelGetPartialRecipe(source.server(), ids, edits), kZelError_None);
  // The order makes three checks of one target. The rest leaves a plain photo plain, the edits
  // make it look like the source, and the rest once more must not take them away: what a recipe
  // does not hold is no order to remove it.
  for (const auto handOver : {&ZelPasteRecipe, &ZelSetRecipe}) {
    Host target(photo);
    ASSERT_EQ(handOver(rest, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), plain));
    ASSERT_EQ(handOver(edits, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), retouched));
    ASSERT_EQ(handOver(rest, target.server()), kZelError_None);
    EXPECT_TRUE(AreSame(target.Develop(), retouched)) << "its own were lost";
  }
}

TEST_F(TravellingSettings, KnowTheTrimmingByItsOwnId) {
  Host source(PhotoNamed("Jpeg", Travellers())), target(source.photo);
  Handle before, after, ids, trimming;
  for (ZelHandle* recipe : {&before, &after, &trimming}) ASSERT_EQ(ZelCreateRecipe(recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server(), before), kZelError_None);
  // Changed between the two full recipes, so the trimming is the one thing in which they differ.
  ASSERT_EQ(Set(source.server(), kZelPropertyTrimRect, tagZelRect{12, 16, 48, 24}), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(source.server(), after), kZelError_None);
  // Starts as the opposite of the expected answer, so a call that did not write it would be
  // noticed.
  uint32_t same = 1;
  EXPECT_EQ(ZelIsSameRecipe(before, after, kZelPropertyTrimRect, &same), kZelError_None);
  EXPECT_EQ(same, 0u);

  ASSERT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
  ASSERT_EQ(ZelAddNumberArrayItem(ids, kZelPropertyTrimRect), kZelError_None);
  ASSERT_EQ(ZelGetPartialRecipe(source.server(), ids, trimming), kZelError_None);
  ASSERT_EQ(ZelSetRecipe(trimming, target.server()), kZelError_None);
  // Compared exactly and without a margin, because both hosts have the same photo and so the same
  // number of pixels.
  EXPECT_EQ(CropOf(target), CropOf(source));
  ASSERT_EQ(ZelRemoveProperty(after, kZelPropertyTrimRect), kZelError_None);
  // Replacing treats a missing setting otherwise than pasting and setting do in the test above:
  // the crop that the target was given goes away, and it has that of a freshly opened photo again.
  ASSERT_EQ(ZelReplaceRecipe(after, target.server()), kZelError_None);
  EXPECT_EQ(CropOf(target), CropOf(Host(source.photo)));
}

}  // namespace
}  // namespace zel::test::laws
