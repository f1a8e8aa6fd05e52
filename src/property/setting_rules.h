// What the engine knows about each setting that recipes hold: its row in core/property_table.inc, and the sets that
// follow from these rows. Whoever asks "is it one of those that ...?" asks here.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>

#include "ZelCore.h"

namespace zel {

// What is true of a setting, beside the group in which hosts copy it.
enum SettingMark : uint32_t {
  Plain = 0,
  InRawRecipes = 1 << 0,            // only recipes that can belong to a RAW file hold it
  OfRawFiles = 1 << 1,              // other photos do not have it
  Raw = InRawRecipes | OfRawFiles,  // as nearly all settings of RAW files
  OfLookset = 1 << 2,               // each Lookset has its own value
  PresetBlock = 1 << 3,             // holds the values of one Lookset
  WholeSteps = 1 << 4,              // the legacy engine cuts it to whole numbers
  Lens = 1 << 5,                    // goes by the data of the lens
  LensCorrection = Lens | 1 << 6,   // corrects pictures by the data of the lens
  LensDetail = 1 << 7,              // shows only while a correction is on
  FixedByPackage = 1 << 8,          // the planes of a package file were made with it
  NoStart = 1 << 9,                 // not copied from the library into new photos
  OfOnePhoto = NoStart | 1 << 10,   // nor into any other: a paste leaves it out
  NotInLimitedMode = 1 << 11,       // hosts can neither read nor write it there
  GamutTable = 1 << 12,             // belongs to the tables of the camera, which only limited mode uses
};

struct SettingRule {
  ZelPropertyID id;
  uint32_t group = 0;  // ZelPropertyGroup, or 0
  uint32_t marks = Plain;
  std::optional<double> first = {};  // what it is as shot, unless the file says more

  constexpr bool Is(uint32_t wanted) const { return (marks & wanted) == wanted; }
};

// In ascending order of their ids.
inline constexpr auto kSettingRules = [] {
  constexpr uint32_t kZelPropertyGroup_None = 0;
  return std::to_array<SettingRule>({
#define ZEL_RULE(name, group, ...) {kZelProperty##name, kZelPropertyGroup_##group __VA_OPT__(, ) __VA_ARGS__},
#define ZEL_VALUE(name, Type, code, ...) __VA_OPT__(ZEL_RULE(name, __VA_ARGS__))
#define ZEL_BLOCK(name, code, bytes, ...) __VA_OPT__(ZEL_RULE(name, __VA_ARGS__))
#include "core/property_table.inc"
#undef ZEL_VALUE
#undef ZEL_BLOCK
#undef ZEL_RULE
  });
}();

// The settings whose rows a condition picks. It has to be a function with a name: lambdas of two files can get the same
// one, and the linker would take the list of either for both.
template <auto picks>
inline constexpr auto kSettingsWhere = [] {
  std::array<ZelPropertyID, std::ranges::count_if(kSettingRules, picks)> ids{};
  size_t count = 0;
  for (const SettingRule& rule : kSettingRules)
    if (picks(rule)) ids[count++] = rule.id;
  return ids;
}();

template <uint32_t marks>
constexpr bool HasMarks(const SettingRule& rule) {
  return rule.Is(marks);
}
template <uint32_t marks>
inline constexpr auto& kSettingsWith = kSettingsWhere<&HasMarks<marks>>;

inline constexpr auto& kRecipeIDs = kSettingsWith<Plain>;
// How sharp and how free of noise a picture is.
constexpr bool IsDetailSetting(const SettingRule& rule) {
  return rule.group == kZelPropertyGroup_Sharpness ||
         (rule.group == kZelPropertyGroup_NoiseReduction && rule.id != kZelPropertyColorMoireReduction);
}
inline constexpr auto& kDetailSettings = kSettingsWhere<&IsDetailSetting>;

// What a host copies together: "the white balance", "the lens corrections".
template <ZelPropertyGroup group>
constexpr bool IsOfGroup(const SettingRule& rule) {
  return rule.group == group;
}
template <ZelPropertyGroup group>
inline constexpr auto& kSettingsOfGroup = kSettingsWhere<&IsOfGroup<group>>;

// The curves and colours of the host. Brightness and contrast are left out: they only show the curve, and can be 1 off
// beside a straight one.
constexpr bool IsCurveOrColour(const SettingRule& rule) {
  const bool showsCurve = rule.id == kZelPropertyToneCurveBrightness || rule.id == kZelPropertyToneCurveContrast;
  return rule.group == kZelPropertyGroup_ColorAdjustment || (rule.group == kZelPropertyGroup_ToneCurve && !showsCurve);
}
inline constexpr auto& kCurvesAndColours = kSettingsWhere<&IsCurveOrColour>;

// The row of a setting; a row without group and marks for other ids.
constexpr SettingRule RuleOf(ZelPropertyID id) {
  const auto* rule = std::ranges::lower_bound(kSettingRules, id, {}, &SettingRule::id);
  return rule != kSettingRules.end() && rule->id == id ? *rule : SettingRule{id, 0, 0};
}

}  // namespace zel
