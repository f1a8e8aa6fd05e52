/*
 * Answers which property ids belong to a numbered group of recipe settings. Each group is a
 * constant list, a table holds a view of each list at the position of its number, and RecipeGroup
 * looks the number up there. The views point into constants, so they stay good for the whole run
 * and nobody has to free them. ZelGetGroupPropertyIds in recipe.cpp collects its groups from
 * kSettingRules and not from here. The HDR mode, which that function appends to every group,
 * stands in none of these lists.
 */
#include "property/recipe_ids.h"

namespace zel {
namespace {

constexpr ZelPropertyID kGroup1[] = {
    // exposure
    kZelPropertyExposureCompensation,
};
constexpr ZelPropertyID kGroup2[] = {
    // white balance
    kZelPropertyWhiteBalanceMode, kZelPropertyColorTemperature,        kZelPropertyTintShift,
    kZelPropertyTemperatureShift, kZelPropertyClickWhiteBalanceSample, kZelPropertyClickWhiteBalanceRecord,
};
// The level record stands here without kZelPropertyModelLevelRecord; CZelRecipe::GetGroupRecipe
// copies that one itself once the destination holds a level record.
constexpr ZelPropertyID kGroup3[] = {
    // Lookset
    kZelPropertyLooksetID,           kZelPropertyLevelRecord,
    kZelPropertyLinearTone,          kZelPropertyCameraToneTables,
    kZelPropertyLooksetContrast,     kZelPropertyLooksetColor1,
    kZelPropertyLooksetColor2,       kZelPropertyMonochromeToning,
    kZelPropertyMonochromeFilter,    kZelPropertyShadow,
    kZelPropertyHighlight,           kZelPropertyCustomLookset,
    kZelPropertyAsShotLooksetID,     kZelPropertyUserLooksetBaseID,
    kZelPropertyNestedLooksetBaseID, kZelPropertyCustomLooksetBaseID,
    kZelPropertyPastedExposureBase,
};
constexpr ZelPropertyID kGroup4[] = {
    // sharpness
    kZelPropertySharpnessMode,     kZelPropertyOutputSharpness,    kZelPropertySharpnessStrength,
    kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold,
};
constexpr ZelPropertyID kGroup5[] = {
    // automatic brightness
    kZelPropertyAutoBrightness,
    kZelPropertyUseLiraReference,
};
constexpr ZelPropertyID kGroup6[] = {
    // tone curves
    kZelPropertyToneCurveSet,
    kZelPropertyToneCurveBrightness,
    kZelPropertyToneCurveContrast,
};
constexpr ZelPropertyID kGroup7[] = {
    // noise reduction
    kZelPropertyLuminanceNoiseReduction,
    kZelPropertyChrominanceNoiseReduction,
    kZelPropertyColorMoireReduction,
};
constexpr ZelPropertyID kGroup8[] = {
    // orientation
    kZelPropertyOrientation,
};
constexpr ZelPropertyID kGroup9[] = {
    // colour space
    kZelPropertyColorSpace,
};
constexpr ZelPropertyID kGroup10[] = {
    // colour adjustment
    kZelPropertyHueRotation,        kZelPropertySaturation,        kZelPropertyColorAdjustRed,
    kZelPropertyColorAdjustOrange,  kZelPropertyColorAdjustYellow, kZelPropertyColorAdjustGreen,
    kZelPropertyColorAdjustAqua,    kZelPropertyColorAdjustBlue,   kZelPropertyColorAdjustPurple,
    kZelPropertyColorAdjustMagenta,
};
constexpr ZelPropertyID kGroup11[] = {
    // lens corrections
    kZelPropertySubjectDistance,
    kZelPropertyVignettingCorrection,
    kZelPropertyChromaticAberrationCorrection,
    kZelPropertyPurpleFringeCorrection,
    kZelPropertyDistortionCorrection,
    kZelPropertyRestorationAmount,
    kZelPropertyChromaticAberrationRed,
    kZelPropertyChromaticAberrationBlue,
    kZelPropertyDistortionMode,
    kZelPropertyFocalLengthOverrideFraction,
    kZelPropertyDistortionMaximum,
    kZelPropertyDistortionMinimum,
    kZelPropertyFocalLengthOverride,
    kZelPropertyDiffractionCorrection,
    kZelPropertyAssumedLensType,
};
// kZelPropertyTrimRect is not listed, because recipes hold it as the geometry record; HeldAs makes
// the same step for comparisons.
constexpr ZelPropertyID kGroup12[] = {
    // rotation and trimming
    kZelPropertyFineRotation,
    kZelPropertyGeometryRecord,
    kZelPropertyAspectSetting,
    kZelPropertyAspectRatio,
};
constexpr ZelPropertyID kGroup13[] = {
    // stamps and dust deletion
    kZelPropertyCopyStampActive,
    kZelPropertyDustDeleteActive,
    kZelPropertyCopyStampHistory,
    kZelPropertyDustDeleteHistory,
};
constexpr ZelPropertyID kGroup14[] = {
    // dual photodiode
    kZelPropertyDualPhotodiodeSharpening,  kZelPropertyDualPhotodiodeSharpeningLevel, kZelPropertyDualPhotodiodeLevel,
    kZelPropertyDualPhotodiodeLevelRegion, kZelPropertyDualPhotodiodeRegion,
};
constexpr ZelPropertyID kGroup15[] = {
    // part adjustment
    kZelPropertyPartAdjustmentState,    kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory2,
    kZelPropertyPartAdjustmentHistory3, kZelPropertyPartAdjustmentHistory4, kZelPropertyPartAdjustmentHistory5,
    kZelPropertyPartAdjustmentHistory6,
};
constexpr ZelPropertyID kGroup16[] = {
    // RAW size
    kZelPropertyRawSizeCode,
};
// The number 17 has no list; its place in kGroups is empty, so that 18 to 20 keep their positions.
constexpr ZelPropertyID kGroup18[] = {
    // tone-curve row
    kZelPropertyToneCurveRow,
};
constexpr ZelPropertyID kGroup19[] = {
    // embedded recipe
    kZelPropertyEmbeddedRecipe,
};
constexpr ZelPropertyID kGroup20[] = {
    // shot setting
    kZelPropertyShotSetting,
};

// The position is the group number, so the order must not change: entry 12 has to be kGroup12.
// Entries 0 and 17 are empty. More entries than kRecipeGroupCount do not compile, but with fewer
// the rest silently become empty views, so a new group needs its list, its entry here and a count
// that covers it.
constexpr std::span<const ZelPropertyID> kGroups[kRecipeGroupCount] = {
    {},       kGroup1,  kGroup2,  kGroup3,  kGroup4,  kGroup5,  kGroup6, kGroup7,  kGroup8,  kGroup9, kGroup10,
    kGroup11, kGroup12, kGroup13, kGroup14, kGroup15, kGroup16, {},      kGroup18, kGroup19, kGroup20};

}  // namespace

// A number beyond the table gives an empty view instead of a read past its end, as 0 and 17 do
// from inside it. A caller therefore cannot tell an unknown group from an empty one, whereas
// ZelGetGroupPropertyIds answers such numbers with an error.
std::span<const ZelPropertyID> RecipeGroup(uint32_t group) {
  return group < kRecipeGroupCount ? kGroups[group] : std::span<const ZelPropertyID>{};
}

}  // namespace zel
