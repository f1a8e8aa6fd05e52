// The numbers of the Looksets (tone and colour presets), as kZelPropertyLooksetID and the maker notes hold them, and
// the families that they form.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel {

enum Lookset : uint32_t {
  kLooksetUser1 = kZelLookset_User1,  // the three slots that a camera's owner fills
  kLooksetUser2 = kZelLookset_User2,
  kLooksetUser3 = kZelLookset_User3,
  kLooksetNested1 = 65,  // what a user slot can build on beside the built-in ones
  kLooksetNested2 = 66,
  kLooksetNested3 = 67,
  kLooksetStandard = kZelLookset_Standard,
  kLooksetPortrait = kZelLookset_Portrait,
  kLooksetLandscape = kZelLookset_Landscape,
  kLooksetNeutral = kZelLookset_Neutral,
  kLooksetExact = kZelLookset_Exact,
  kLooksetMonochrome = kZelLookset_Monochrome,
  kLookset135 = kZelLookset_135,
  kLooksetFine = kZelLookset_Fine,
  kLooksetAsShot = kZelLookset_AsShot,  // stands for the Lookset that the camera recorded
  kLooksetCustom = kZelLookset_Custom,  // from a preset file
  kNoLookset = 0xFFFFFFFF,
};

constexpr bool IsUserLookset(uint32_t lookset) { return lookset >= kLooksetUser1 && lookset <= kLooksetUser3; }
constexpr bool IsNestedLookset(uint32_t lookset) { return lookset >= kLooksetNested1 && lookset <= kLooksetNested3; }
constexpr bool IsBuiltInLookset(uint32_t lookset) { return lookset >= kLooksetStandard && lookset <= kLooksetFine; }
// Those that a photo in HDR mode cannot have.
constexpr bool IsLooksetWithoutHDRMode(uint32_t lookset) {
  return lookset == kLookset135 || IsUserLookset(lookset) || lookset == kLooksetCustom;
}

}  // namespace zel
