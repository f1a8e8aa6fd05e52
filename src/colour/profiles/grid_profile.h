// Changes of colour that no curve and matrix can tell, in the two forms that the profile steps apply.
#pragma once

#include "colour/profiles/profile.h"
#include "platform/profiledata/colour_table.h"

namespace zel {

// The two working spaces for which Looksets are made. All others take the looks of Adobe RGB.
inline constexpr uint32_t kSrgbSpace = 1, kAdobeRgbSpace = 2;
constexpr uint32_t PresetSpaceOf(uint32_t colourSpace) {
  return colourSpace == kSrgbSpace ? kSrgbSpace : kAdobeRgbSpace;
}

// A profile in which every colour stands for what `change` makes of it in the working space. Null where that has no
// profile.
ZelRef<CZelProfile> MakeGridProfile(uint32_t colourSpace, const ColourChange& change);
// A table from numbers to numbers, of the kind Grid33.
ZelRef<CZelProfile> MakeGrid33(const ColourChange& change);

// From sRGB numbers to those of a working space; empty without their profiles.
ColourChange FromSrgbInto(uint32_t colourSpace);

// Null for bytes that are no ICC profile.
ZelRef<CZelProfile> ProfileOfBytes(ByteView icc);

}  // namespace zel
