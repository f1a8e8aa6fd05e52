// The number of the file that holds the restoration data of a lens: from the store of lens data, else from a table
// built in, and with lens diagnostics on from a list of one's own, "prs/prsLensList.txt".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace zel {

// Focal lengths in mm; the shortest is 0 for a lens that has only one.
std::optional<uint32_t> LookupRestorationLensFileId(uint32_t lensId, uint32_t focalLength, uint32_t shortest,
                                                    uint32_t longest);

// From the list alone; 0 when it does not name the lens. The kinds of extender are 1 and 2.
uint32_t ReadRestorationLensList(uint32_t lensId, uint32_t extenderKind);

struct ZelLensListEntry {
  uint32_t key;  // the lens id, plus 10000 or 20000 on an extender
  uint32_t fileId;
};
// Lines like "L3:LensID_174:FileID_77:Ext_0"; others are passed over.
std::vector<ZelLensListEntry> ParseLensList(std::string_view text);

}  // namespace zel
