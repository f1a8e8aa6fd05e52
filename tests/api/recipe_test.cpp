// Recipes as hosts use them, and the properties that are worked out for hosts.
#include "property/recipe.h"

#include "core/arrays.h"
#include "property/geometry_record.h"
#include "tests/api/started_library.h"

using namespace zel;

namespace {

// Shared ground for the recipe tests: Differences turns the library's comparison of two handles
// into a plain vector, so that a test can state in one line which property ids it expects. The
// order of the ids is kept, hence an expected list fixes the order as well.
struct Recipes : Started {
  std::vector<uint32_t> Differences(ZelHandle a, ZelHandle b) {
    Handle ids;
    EXPECT_EQ(ZelCreateNumberArray(&ids), kZelError_None);
    EXPECT_EQ(ZelCompareRecipes(a, b, 0, ids), kZelError_None);
    const auto items = As<CZelNumberArray>(ObjectOf(ids))->items();
    // The items are copied out, so the result does not depend on the array that was made for this
    // one call.
    return {items.begin(), items.end()};
  }
};

}  // namespace

TEST_F(Recipes, SurviveTheirStoredForm) {
  Handle recipe, copy, stream;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&copy), kZelError_None);
  ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
  // The two recipes get the same two settings with different values, so that both ids must be
  // reported now and neither once the stored form has been read back.
  EXPECT_EQ(Set(recipe, kZelPropertyExposureCompensation, 1.5), kZelError_None);
  EXPECT_EQ(Set(recipe, kZelPropertyOrientation, -90), kZelError_None);
  EXPECT_EQ(Set(copy, kZelPropertyExposureCompensation, 1.0), kZelError_None);
  EXPECT_EQ(Set(copy, kZelPropertyOrientation, 90), kZelError_None);
  EXPECT_EQ(Differences(recipe, copy),
            (std::vector<uint32_t>{kZelPropertyOrientation, kZelPropertyExposureCompensation}));
  EXPECT_EQ(ZelSerialize(recipe, stream), kZelError_None);
  // Writing leaves the stream behind the recipe, so it has to be rewound before reading. Reading
  // then has to replace the 1.0 and 90 that the copy already holds.
  EXPECT_EQ(ZelSeek(stream, 0, kZelSeekOrigin_Begin), kZelError_None);
  EXPECT_EQ(ZelDeserialize(stream, copy), kZelError_None);
  EXPECT_TRUE(Differences(recipe, copy).empty());
  // Starts at 0, so the 1 expected below can only come from the call.
  uint32_t same = 0;
  EXPECT_EQ(ZelIsSameRecipeWithNonComparisonArray(recipe, copy, nullptr, &same), kZelError_None);
  EXPECT_EQ(same, 1u);
  // An angle of -90 is read back as its equal within a full turn: -90 + 360 = 270.
  EXPECT_EQ(Get<int32_t>(copy, kZelPropertyOrientation), 270);

  // Equal values, one of them switched off: one difference, named once.
  EXPECT_EQ(ZelSetPropertyState(copy, kZelPropertyExposureCompensation, 0), kZelError_None);
  EXPECT_EQ(Differences(recipe, copy), std::vector<uint32_t>{kZelPropertyExposureCompensation});

  // What only the second one has is passed over; of the first one curves count alone too.
  Handle more;
  ASSERT_EQ(ZelCopyObject(recipe, &more), kZelError_None);
  EXPECT_EQ(Set(more, kZelPropertySaturation, 70.0), kZelError_None);
  EXPECT_EQ(Set(more, kZelPropertyToneCurveSet, ZelToneCurveSet{}), kZelError_None);
  // The order of the arguments matters. Seen from the first recipe there are exposure and
  // orientation, equal in both; the saturation and the curves that were added stand in the second.
  EXPECT_TRUE(Differences(recipe, more).empty());

  uint32_t count = 0, id = 0;
  // Exposure and orientation make two. Indexes count from 0, so 0 and 1 are valid and 2 is the
  // first one refused.
  EXPECT_EQ(ZelGetRecipePropertyCount(recipe, &count), kZelError_None);
  EXPECT_EQ(count, 2u);
  EXPECT_EQ(ZelGetRecipePropertyID(recipe, 2, &id), kZelError_IndexOutOfRange);
  // Asked about a single property, the comparison heeds its state too: both hold 1.5, but the
  // copy's was switched off above. The variable still holds 1 from the earlier call, so the 0 must
  // have been written.
  EXPECT_EQ(ZelIsSameRecipe(recipe, copy, kZelPropertyExposureCompensation, &same), kZelError_None);
  EXPECT_EQ(same, 0u);
}

TEST_F(Recipes, ARefusedOrPointlessReplacementLosesNothing) {
  Handle raw, jpeg;
  ASSERT_EQ(ZelCreateRecipe(&raw), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&jpeg), kZelError_None);
  EXPECT_EQ(ZelSetImageType(raw, kZelFileKind_OR2), kZelError_None);
  EXPECT_EQ(ZelSetImageType(jpeg, kZelFileKind_JPEG), kZelError_None);
  EXPECT_EQ(Set(jpeg, kZelPropertyExposureCompensation, 0.5), kZelError_None);
  // Source and target are the same object here. Emptying the target before reading the source
  // would lose the 0.5.
  EXPECT_EQ(ZelReplaceRecipe(jpeg, jpeg), kZelError_None);
  EXPECT_EQ(Get<double>(jpeg, kZelPropertyExposureCompensation), 0.5);
  // The source comes first and the target second. The raw recipe has no exposure value, so the 0.5
  // read afterwards shows that the target was left alone.
  EXPECT_EQ(ZelReplaceRecipe(raw, jpeg), kZelError_NotCompatible);
  EXPECT_EQ(Get<double>(jpeg, kZelPropertyExposureCompensation), 0.5);
  // Levels are for one HDR mode. They go when another comes, but not when it is refused.
  std::array<uint8_t, 312> levels{1};
  // The 312 bytes are 39 doubles of 8 bytes, the size of a level record in the tests below.
  ASSERT_EQ(ZelSetPropertyData(raw, kZelPropertyLevelRecord, 0, levels.size(), levels.data()), kZelError_None);
  ASSERT_EQ(Set(jpeg, kZelPropertyHDRMode, 1u), kZelError_None);
  // The source has HDR mode 1 and the target had none set. If the levels were dropped for the new
  // mode before the file kinds are compared, the refused call would already have cost them.
  EXPECT_EQ(ZelSetRecipe(jpeg, raw), kZelError_NotCompatible);
  EXPECT_EQ(ZelGetPropertyData(raw, kZelPropertyLevelRecord, 0, levels.size(), levels.data()), kZelError_None);
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // This has to come before the next call, which hands the info object a recipe. As a target it is
  // accepted even while it has none.
  EXPECT_EQ(ZelSetRecipe(info, jpeg), kZelError_NullPointer);  // no recipe
  EXPECT_EQ(ZelSetRecipe(jpeg, info), kZelError_None);
}

TEST_F(Recipes, WorkedOutProperties) {
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  using Pair = std::array<double, 2>;
  EXPECT_EQ(Set(recipe, kZelPropertyWhiteBalanceShift, Pair{3, -2}), kZelError_None);
  EXPECT_EQ(Get<Pair>(recipe, kZelPropertyWhiteBalanceShift), (Pair{3, -2}));
  // The tint shift is the second number of the pair, not a value set separately.
  EXPECT_EQ(Get<double>(recipe, kZelPropertyTintShift), -2);
  // One double is half of what the pair needs. Writing it reports a null pointer, while reading
  // into too small a buffer, further down, reports a size mismatch.
  EXPECT_EQ(Set(recipe, kZelPropertyWhiteBalanceShift, 1.0), kZelError_NullPointer);
  uint32_t type = 0, size = 0;
  EXPECT_EQ(ZelGetPropertySize(recipe, kZelPropertyWhiteBalanceShift, 0, &type, &size), kZelError_None);
  EXPECT_EQ(type, uint32_t{kZelValueType_Doubles});
  // Two doubles of 8 bytes each.
  EXPECT_EQ(size, 16u);

  EXPECT_EQ(Set(recipe, kZelPropertyAspectSetting, 9u), kZelError_None);
  EXPECT_EQ(Get<Pair>(recipe, kZelPropertyAspectRatio), (Pair{16, 9}));
  // The picture was upright when it was trimmed and lies on its side now.
  ZelGeometryParam geometry;
  ZelInitGeometryParam(&geometry);
  geometry.valid = 1;
  // The record notes orientation 0 and the recipe is then set to 90. That quarter turn between
  // them swaps the sides: 16:9 is read as 9:16, and setting 9 as its counterpart 10.
  geometry.orientation = 0;
  EXPECT_EQ(Set(recipe, kZelPropertyGeometryRecord, geometry), kZelError_None);
  EXPECT_EQ(Set(recipe, kZelPropertyOrientation, 90), kZelError_None);
  EXPECT_EQ(Get<Pair>(recipe, kZelPropertyAspectRatio), (Pair{9, 16}));
  EXPECT_EQ(Get<uint32_t>(recipe, kZelPropertyAspectSetting), 10u);
  // Four bytes, where the pair takes 16.
  uint32_t small = 0;
  EXPECT_EQ(ZelGetPropertyData(recipe, kZelPropertyAspectRatio, 0, sizeof small, &small), kZelError_SizeMismatch);

  EXPECT_EQ(Set(recipe, kZelPropertyLooksetID, 34u), kZelError_None);
  EXPECT_EQ(Set(recipe, kZelPropertyUserLooksetBaseID, 130u), kZelError_None);
  // With both ids set, the base of the user's look wins over the plain one: 130, not 34.
  EXPECT_EQ(Get<uint32_t>(recipe, kZelPropertyResolvedLooksetID), 130u);
}

TEST_F(Recipes, LevelsOfOneHdrModeAreNoneOfTheOther) {
  Handle recipe;
  std::array<double, 39> levels{14, 1.4, 16383};
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // The levels must be stored before the mode changes, since it is the change that makes them
  // unavailable.
  ASSERT_EQ(Set(recipe, kZelPropertyLevelRecord, levels), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyHDRMode, 1u), kZelError_None);
  EXPECT_EQ(ZelGetPropertyData(recipe, kZelPropertyLevelRecord, 0, sizeof levels, &levels), kZelError_DataMissing);
}

TEST_F(Recipes, AreComparedWithAndWithoutAList) {
  Handle a, b;
  ASSERT_EQ(ZelCreateRecipe(&a), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&b), kZelError_None);
  // Neither 0 nor 1, so the 1 expected below must have been written. The list may be null for the
  // call that takes exceptions, but not for the one that takes the properties to compare.
  uint32_t same = 7;
  EXPECT_EQ(ZelIsSameRecipeWithComparisonArray(a, b, nullptr, &same), kZelError_NullPointer);
  EXPECT_EQ(ZelIsSameRecipeWithNonComparisonArray(a, b, nullptr, &same), kZelError_None);
  EXPECT_EQ(same, 1u);

  // Levels count as whole numbers, curves by their bytes.
  using Levels = std::array<double, 39>;
  ASSERT_EQ(Set(a, kZelPropertyLevelRecord, Levels{14, 1.4, 16383}), kZelError_None);
  // The second numbers both round to 1 (1.4 and 0.6; cutting off would give 1 and 0), and the
  // third are equal. The first, 14 against 12, does not count as a difference.
  ASSERT_EQ(Set(b, kZelPropertyLevelRecord, Levels{12, 0.6, 16383}), kZelError_None);
  EXPECT_TRUE(Differences(a, b).empty());
  // Now 1.6 rounds to 2 against the 1 of 1.4, so the level record differs.
  ASSERT_EQ(Set(b, kZelPropertyLevelRecord, Levels{14, 1.6, 16383}), kZelError_None);
  // The second recipe has no curves at all. Curves that stand in the first alone are still
  // reported, unlike those that stand in the second alone.
  ASSERT_EQ(Set(a, kZelPropertyToneCurveSet, std::array<uint8_t, 616>{0, 1}), kZelError_None);
  EXPECT_EQ(Differences(a, b), (std::vector<uint32_t>{kZelPropertyLevelRecord, kZelPropertyToneCurveSet}));
  EXPECT_EQ(ZelIsSameRecipeWithNonComparisonArray(a, b, nullptr, &same), kZelError_None);
  EXPECT_EQ(same, 0u);
}

TEST_F(Recipes, FollowEachOtherInAStreamAlsoBehindAnUnknownSetting) {
  Handle recipe, back, stream;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&back), kZelError_None);
  ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
  // Two recipes are written one behind the other, with exposures 1 and 2, so that a later read
  // shows which of them it came from.
  for (const double exposure : {1.0, 2.0}) {
    ASSERT_EQ(Set(recipe, kZelPropertyExposureCompensation, exposure), kZelError_None);
    ASSERT_EQ(ZelSerialize(recipe, stream), kZelError_None);
  }
  const uint32_t ofNewerVersion = 0x2FFFF;
  uint32_t done = 0;
  ASSERT_EQ(ZelSeek(stream, 36, kZelSeekOrigin_Begin), kZelError_None);  // the id of the first one's only entry
  // The id is overwritten in place with four bytes, so the length of the stored recipe and the
  // start of the second stay as they were.
  ASSERT_EQ(ZelWrite(stream, 4, &ofNewerVersion, &done), kZelError_None);
  ASSERT_EQ(ZelSeek(stream, 0, kZelSeekOrigin_Begin), kZelError_None);
  ASSERT_EQ(ZelDeserialize(stream, back), kZelError_None);
  EXPECT_FALSE(As<CZelRecipe>(ObjectOf(back))->HasValue(kZelPropertyExposureCompensation));
  // There is no seek before this read. It finds exposure 2 only if the first read consumed its
  // whole recipe, including the entry it could not use.
  ASSERT_EQ(ZelDeserialize(stream, back), kZelError_None);
  EXPECT_EQ(Get<double>(back, kZelPropertyExposureCompensation), 2);
}

TEST_F(Recipes, GroupsCopyTheirOwnSettingsAndTheHDRMode) {
  Handle recipe, groups, copy;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&copy), kZelError_None);
  ASSERT_EQ(ZelCreateNumberArray(&groups), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyExposureCompensation, 1.5), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyOrientation, 90), kZelError_None);
  ASSERT_EQ(Set(recipe, kZelPropertyHDRMode, 1), kZelError_None);
  // The bare 999 goes first, so the call must get past it to reach the exposure group.
  for (const uint32_t group : {999u, uint32_t{kZelPropertyGroup_Exposure}})
    ASSERT_EQ(ZelAddNumberArrayItem(groups, group), kZelError_None);
  ASSERT_EQ(ZelGetGroupRecipe(recipe, groups, copy), kZelError_None);
  EXPECT_EQ(Get<double>(copy, kZelPropertyExposureCompensation), 1.5);
  // The HDR mode comes along although just the exposure group and 999 were asked for; the
  // orientation, set in the same source, does not.
  EXPECT_EQ(Get<uint32_t>(copy, kZelPropertyHDRMode), 1u);
  EXPECT_FALSE(As<CZelRecipe>(ObjectOf(copy))->HasValue(kZelPropertyOrientation));
}
