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

// Where the XMP standard keeps a packet in files without items for it.
inline constexpr BoxUserType kXmpUserType = {0xBE, 0x7A, 0xCF, 0xCB, 0x97, 0xA9, 0x42, 0xE8,
                                             0x9C, 0x71, 0x99, 0x94, 0x91, 0xE3, 0xAF, 0xAC};

// The first box of this type at the top level: the one that counts. Its payload begins behind the user type.
std::optional<Box> FindOwnedBox(ByteSource& source, const BoxUserType& userType);

// Gives the box new content. Throws 40, with the old content in place, when that is not possible.
void ReplaceOwnedBox(EditableFile& file, const BoxUserType& userType, ByteView content);

// Appends a box of item data and answers where `content` lies in the file. Throws 40 like ReplaceOwnedBox.
uint64_t AppendItemData(EditableFile& file, ByteView content);

// The child of the settings box that holds the stored block, and a new block in its place; what other programs have put
// beside it stays.
std::optional<Box> FindSettingsChild(ByteSource& source);
void ReplaceSettingsChild(EditableFile& file, ByteView block);

}  // namespace zel
