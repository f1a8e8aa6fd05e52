/*
 * Builds the colour profiles or grids of a shot from a handful of settings and checks which cache
 * slots they fill and what they do to a colour. FakeRun supplies the settings, Build writes into a
 * new CZelProcessData, and ExpectThrough sends one pixel from a slot's profile to the working
 * space. The fixture loads the colour matching module and gets the profile manager before each
 * test and destroys that manager after it. The first test needs none of this, as it asks for a
 * decision and builds no table.
 */
#include "run/tables/colour_tables.h"

#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "colour/profiles/colour_grid.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "tests/support/fake_run.h"

using namespace zel;

using test::FakeRun;

TEST(ColourTables, SomeShotsNeedAProfileOfTheirOwn) {
  const struct {
    uint32_t modelIndex, iso, lookset;
    // Most rows come in pairs that differ in one value: the speed for model index 95, smallRaw for
    // 51, and the model for 45 and 44. The rows for 70 and 103 show that a very high speed alone
    // doesn't call for a profile.
    bool smallRaw, needed;
  } cases[] = {{70, 409600, 129, false, false}, {95, 6400, 129, false, true},    {95, 5000, 129, false, false},
               {51, 51200, 129, true, true},    {51, 51200, 129, false, false},  {45, 100, 134, false, true},
               {44, 100, 134, false, false},    {103, 409600, 129, false, false}};
  for (const auto& [modelIndex, iso, lookset, smallRaw, needed] : cases) {
    const FakeRun run{{kZelPropertyModelID, GetModelIdFromIndex(modelIndex)},
                      {kZelPropertyISOSpeed, iso},
                      {kZelPropertyLooksetID, lookset},
                      {kZelPropertyIsSmallRaw, uint32_t{smallRaw}}};
    EXPECT_EQ(ZelIsLooksetVariantRequired(*run.server()), needed) << modelIndex << " " << iso << " " << lookset;
  }
}

namespace {

// What no file of the fixtures brings: presets stored in a shot, and the tables of RAW movies.
class ColourSlots : public testing::Test {
 protected:
  using Colour = std::array<int, 3>;

  // A fatal failure here keeps the test body from running, so the tests can use the manager
  // without asking for it again.
  void SetUp() override {
    ASSERT_EQ(LoadColourMatchingModule(), 0);
    ASSERT_NE(CZelColorProfileManager::GetInstance(), nullptr);
  }
  void TearDown() override { CZelColorProfileManager::DestroyInstance(); }

  // Starts from empty process data each time, so a filled slot must come from this very run. grids
  // chooses between the two builders, which several tests expect to agree on the colours.
  void Build(const FakeRun& run, bool grids) {
    process = MakeZel<CZelProcessData>();
    ASSERT_EQ(grids ? BuildColourGrids(*process, *run.server(), kZelFileKind_OR3, true)
                    : BuildColourProfiles(*process, *run.server(), kZelFileKind_OR3),
              kZelError_None);
  }
  // Colours are given in 8 bits. The factor 257 takes 255 to exactly 65535, and dividing by it
  // brings the result back, with 1.5 steps of leeway. The slot must hold a profile, so Build has
  // to go first.
  void ExpectThrough(ZelCacheSlot slot, Colour from, Colour to) {
    const auto image = CZelImage::Create({1, 1}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    for (uint32_t c = 0; c < 3; ++c) image->Samples<uint16_t>(c)[0][0] = static_cast<uint16_t>(from[c] * 257);
    ASSERT_EQ(MatchImageColours(image.get(), process->slot(slot).object<CZelProfile>(),
                                CZelColorProfileManager::GetInstance()->GetWorkingSpaceProfile(1), 0, 0, 0),
              1u);
    for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(image->Samples<uint16_t>(c)[0][0] / 257.0, to[c], 1.5) << c;
  }

  ZelRef<CZelProcessData> process;
  const test::Setting camera{kZelPropertyModelID, GetModelIdFromIndex(103)}, srgb{kZelPropertyColorSpace, 1u};
};

}  // namespace

TEST_F(ColourSlots, AStoredPresetFollowsTheLookThatItBuildsOn) {
  ByteWriter block;
  // Put writes each int with four bytes, so this head takes 20. The last number fits what follows:
  // 3 channels * 1000 nodes * 4 bytes = 12000.
  block.Put(1).Put(1).Put(3).Put(10).Put(12000);
  for (const int axis : {1, 10, 100})  // red and blue change places
    for (int node = 0; node < 1000; ++node) block.Put(node / axis % 10 * 32);
  // Once the whole block of 12020 bytes, once cut off at 9000 in the middle of the nodes.
  for (const size_t bytes : {block.size(), size_t{9000}})
    for (const bool grids : {false, true}) {
      Build({camera,
             srgb,
             {kZelPropertyLooksetID, 34u},
             {kZelPropertyUserLooksetBaseID, 66u},
             {kZelPropertyNestedLooksetBaseID, 132u},
             {kZelPropertyUserLooksetGridSRGB, std::vector(block.bytes().data(), block.bytes().data() + bytes)}},
            grids);
      // The look below the preset has to work with the cut block too, which leaves just the second
      // slot empty.
      ExpectThrough(ZelCacheSlot::LooksetProfile, {64, 64, 64}, {69, 69, 69});
      if (bytes == block.size()) ExpectThrough(ZelCacheSlot::SecondLooksetProfile, {200, 90, 30}, {30, 90, 200});
      EXPECT_EQ(process->slot(ZelCacheSlot::SecondLooksetProfile).empty(), bytes != block.size());
    }
}

TEST_F(ColourSlots, AProfileOfTheHostTakesThePlaceOfAPreset) {
  // Not const, unlike the runs elsewhere, because the profile is put into its values before the
  // build.
  FakeRun run{camera, srgb, {kZelPropertyLooksetID, 129u}};
  const auto profile = MakeZel<CZelProfile>(ZelRef<CZelData>(CZelData::Create(128)));
  run.values().looksetProfile = profile;
  Build(run, false);
  // The slot has to hold the very object that was handed in, so the pointers are compared and not
  // the bytes.
  EXPECT_EQ(process->slot(ZelCacheSlot::CustomLooksetProfile).object(), profile.get());

  constexpr ZelPropertyID kItsBytes = 0x2E0712;
  uint8_t bytes[128];
  uint32_t type = 0, size = 0;
  EXPECT_EQ(process->GetPropertySize(kItsBytes, 0, &type, &size), kZelError_None);
  EXPECT_EQ(size, sizeof bytes);
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, sizeof bytes, bytes), kZelError_None);
  // One byte less than the profile's 128 is an error, not a shortened answer.
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, 127, bytes), kZelError_SizeMismatch);
  process->ClearCustomLooksetCaches();
  // Once the caches are cleared the property is gone as well, so it reads from the slot and not
  // from a copy.
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, sizeof bytes, bytes), kZelError_DataMissing);
}

TEST_F(ColourSlots, TheGamutTableTakesThePlaceOfTheLook) {
  // With space 1 the green comes out as it went in. With space 2 it changes, and the two matrix
  // codes make no difference to it.
  for (const auto& [space, matrix, green] :
       {std::tuple{1u, 80u, Colour{64, 192, 64}}, {2u, 80u, {119, 191, 77}}, {2u, 9u, {119, 191, 77}}})
    for (const bool grids : {false, true}) {
      // A look is set along with the gamut table, so the test would notice if the look still had a
      // say.
      Build({camera,
             srgb,
             {kZelPropertyLooksetID, 134u},
             {kZelPropertyCachedImageLimitedMode, 1u},
             {kZelPropertyUseGamutTable, 1u},
             {kZelPropertyGamutColorSpace, space},
             {kZelPropertyGamutMatrixCode, matrix}},
            grids);
      ExpectThrough(ZelCacheSlot::LooksetProfile, {64, 192, 64}, green);
    }
}

TEST_F(ColourSlots, InHdrModeTheGridIsThatOfTheCamera) {
  constexpr size_t kGridAt = 1394968;
  constexpr int kNodes = 17 * 17 * 17;
  ByteWriter tables;
  tables.PutZeros(kGridAt);
  // One channel after the other, each with 4913 nodes of four bytes. Multiplying before dividing
  // makes the last node 16 * 65535 / 16 = 65535; the other way round it would end at 65520.
  for (const int axis : {1, 17, 17 * 17})  // red and blue change places
    for (int node = 0; node < kNodes; ++node) tables.Put(node / axis % 17 * 65535 / 16);
  const test::Setting hdr{kZelPropertyHDRMode, 1u}, standard{kZelPropertyLooksetID, 129u};
  // Take empties the writer into the setting, so the tables can be used for this one build.
  Build({camera, srgb, hdr, standard, {kZelPropertyModelHDRTables, tables.PutZeros(4).Take()}}, true);
  ExpectThrough(ZelCacheSlot::LooksetProfile, {200, 90, 30}, {30, 90, 200});
  Build({camera, srgb, hdr, standard}, true);
  // Without the tables of the camera the slot stays empty, although the build succeeds and a look
  // is set.
  EXPECT_TRUE(process->slot(ZelCacheSlot::LooksetProfile).empty());
}

TEST_F(ColourSlots, CamerasWithTheKtoStepGetTheirCurveInSegments) {
  // The loop variable is an int16_t so that the setting is stored with this type. A plain 0 or 2
  // would make it an int.
  for (const int16_t row : {int16_t{0}, int16_t{2}}) {
    Build({camera,
           srgb,
           {kZelPropertyUsesKTOStep, 1u},
           {kZelPropertyAutoBrightness, 1u},
           {kZelPropertyToneCurveRow, row}},
          false);
    EXPECT_FALSE(process->slot(ZelCacheSlot::InputProfile).empty());
    EXPECT_TRUE(process->slot(ZelCacheSlot::InputAltProfile).empty());
    for (const ZelPropertyID id : {kZelPropertyRunCurveSegments1, kZelPropertyRunCurveSegments2}) {
      const auto segments = process->GetOr(Property<ZelSegmentRecord>{id}, {});
      // Both rows have to lift the curve above the neutral 128, and row 2 by clearly more than row
      // 0.
      EXPECT_GT(segments.quarterY[2], row == 0 ? 200u : 400u);  // 128 changes nothing
    }
  }
}
