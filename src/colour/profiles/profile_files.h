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
// The profile of the colour spaces 1 to 5; null for others.
zel::ZelRef<CZelPath> ZelGetWorkingSpaceProfileFile(uint32_t colourSpace);
