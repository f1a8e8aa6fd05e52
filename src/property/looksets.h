// The numbers of the Looksets (tone and colour presets), as kZelPropertyLooksetID and the maker notes hold them, and
// the families that they form.
#pragma once

#include <cstdint>

namespace zel {

enum Lookset : uint32_t {
  kLooksetUser1 = 33,  // the three slots that a camera's owner fills
  kLooksetUser2 = 34,
  kLooksetUser3 = 35,
  kLooksetNested1 = 65,  // what a user slot can build on beside the built-in ones
  kLooksetNested2 = 66,
  kLooksetNested3 = 67,
  kLooksetStandard = 129,
  kLooksetPortrait = 130,
  kLooksetLandscape = 131,
  kLooksetNeutral = 132,
  kLooksetExact = 133,
  kLooksetMonochrome = 134,
  kLookset135 = 135,
  kLooksetFine = 136,
  kLooksetAsShot = 240,  // stands for the Lookset that the camera recorded
  kLooksetCustom = 255,  // from a preset file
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
