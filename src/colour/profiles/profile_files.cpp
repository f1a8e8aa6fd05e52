/*
 * Looks for a directory "icc" in the library's own folder and then in that folder's parent, and
 * takes the first that exists. The lookups by name and by colour space build paths on that result
 * and return null when neither place has the directory.
 */
#include "colour/profiles/profile_files.h"

#include "core/resource_files.h"
#include "os/folder.h"
#include "os/module.h"

ZelError ZelGetIccFolder(zel::ZelRef<CZelPath>* folder) {
  const std::u16string& own = zel::os::OwnFolder();
  if (own.empty()) return kZelError_NotInitialized;
  // The check for an empty string must come first, or size() - 1 would wrap round.
  const auto parent = zel::ParentOf(std::u16string_view(own).substr(0, own.size() - 1));
  for (const auto& place : {std::optional<std::u16string_view>(own), parent}) {
    if (!place) continue;
    const std::u16string candidate = zel::JoinPath(*place, u"icc");
    const uint32_t attributes = zel::os::GetAttributes(candidate);
    if (attributes == zel::os::kFileAttribute_Unknown || !(attributes & zel::os::kFileAttribute_Directory)) {
      continue;
    }
    *folder = zel::MakeZel<CZelPath>(std::u16string_view(candidate));
    return kZelError_None;
  }
  return kZelError_NotInitialized;
}

zel::ZelRef<CZelPath> ZelFindIccFile(std::u16string_view name) {
  zel::ZelRef<CZelPath> folder;
  if (ZelGetIccFolder(&folder) != kZelError_None) return nullptr;
  return zel::MakeZel<CZelPath>(zel::FindInFolder(folder->view(), name));
}

zel::ZelRef<CZelPath> ZelGetWorkingSpaceProfileFile(uint32_t colourSpace) {
  // The first five rows of the table are the spaces 1 to 5 in order, so the index is the number
  // less one.
  if (colourSpace < 1 || colourSpace > 5) return nullptr;
  return ZelFindIccFile(kZelWorkingSpaceFiles[colourSpace - 1].name);
}
