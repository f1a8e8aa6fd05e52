// The folder "icc" with the profiles that come with the engine: beside the library, or beside the library's folder.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/path.h"

// 2 when there is no such folder.
ZelError ZelGetIccFolder(zel::ZelRef<CZelPath>* folder);
// The path of a file in it, whether or not it exists; null without the folder.
zel::ZelRef<CZelPath> ZelFindIccFile(std::u16string_view name);

struct ZelWorkingSpaceFile {
  int32_t colourSpace;
  std::u16string_view name;
};
inline constexpr ZelWorkingSpaceFile kZelWorkingSpaceFiles[] = {{1, u"sRGB Profile.icc"},  {2, u"AdobeRGB.icc"},
                                                                {3, u"WideGamutRGB.icc"},  {4, u"AppleRGB.icc"},
                                                                {5, u"ColorMatchRGB.icc"}, {32, u"6000.ICC"}};
// The profile of the colour spaces 1 to 5, which hosts can choose; null for others.
zel::ZelRef<CZelPath> ZelGetWorkingSpaceProfileFile(uint32_t colourSpace);
