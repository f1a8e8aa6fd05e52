// The names under which the tables of a camera's Looksets stand in its archive, and in the cache on the disk.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

// One Lookset of one camera.
struct ZelLooksetQuery {
  uint32_t model;
  uint32_t colourSpace;  // 1 sRGB, any other Adobe RGB
  uint32_t style;        // 129 to 136, or a user's: 33 to 35 and 255
  uint32_t variant;      // the built-in style on which a user's builds

  bool IsOfUser() const;
};

namespace zel {

// Nothing where the camera cannot have such a table. A name may be empty, or be that of a profile (".icc").
std::optional<std::string> BuildPresetTableFileName(const ZelLooksetQuery& query);

}  // namespace zel
