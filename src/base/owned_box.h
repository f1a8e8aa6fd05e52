// A "uuid" box of our own in an ISO base media file (OR3, HEIF): found, read and replaced without moving anything else.
// A stop at any moment leaves the old content or the new one, and every other box as it was.
#pragma once

#include <array>
#include <optional>

#include "base/boxes.h"
#include "base/editable_file.h"

namespace zel {

using BoxUserType = std::array<uint8_t, 16>;

// Holds the stored settings, in a child box "VKOP".
inline constexpr BoxUserType kSettingsUserType = {0x21, 0x0F, 0x16, 0x87, 0x91, 0x49, 0x11, 0xE4,
                                                  0x81, 0x11, 0x00, 0x24, 0x21, 0x31, 0xFC, 0xE4};

// The first box of this type at the top level: the one that counts. Its payload begins behind the user type.
std::optional<Box> FindOwnedBox(ByteSource& source, const BoxUserType& userType);

// Gives the box new content. Throws 40, with the old content in place, when that is not possible.
void ReplaceOwnedBox(EditableFile& file, const BoxUserType& userType, ByteView content);

}  // namespace zel
