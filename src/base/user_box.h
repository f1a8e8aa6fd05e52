// A box with a user type at the end of an ISO base media file, where settings are kept. Readers take the first such
// box. Replacing it never moves or touches another box, and a crash at any moment leaves the old content or the new
// one.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/boxes.h"
#include "platform/os/file.h"

namespace zel {

using UserBoxID = std::array<uint8_t, 16>;

// The box that holds the recipe of a photo, in a child box of the type "VKOP".
inline constexpr UserBoxID kRecipeBoxID = {0x21, 0x0F, 0x16, 0x87, 0x91, 0x49, 0x11, 0xE4,
                                           0x81, 0x11, 0x00, 0x24, 0x21, 0x31, 0xFC, 0xE4};

// The first box of this user type at the top level; its payload begins behind the user type.
std::optional<Box> FindUserBox(ByteSource& source, const UserBoxID& id);

// Replaces the content of the box, or adds the box. False when the file cannot take it; it then holds what it held.
[[nodiscard]] bool ReplaceUserBox(const platform::File& file, const UserBoxID& id, ByteView content);

}  // namespace zel
