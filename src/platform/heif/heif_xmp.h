// The XMP packet of a HEIF file: read, and replaced without touching the pictures. A stop at any moment leaves the old
// packet or the new one. Whoever keeps a rating comes here.
#pragma once

#include "base/editable_file.h"
#include "platform/heif/heif_items.h"

namespace zel {

// Empty when the file has none.
std::vector<uint8_t> ReadXmpPacket(ByteSource& source, const HeifItems& items);
// False, with the old packet in place, where the file's description of it cannot be changed. Throws 40.
[[nodiscard]] bool ReplaceXmpPacket(EditableFile& file, const HeifItems& items, ByteView packet);

}  // namespace zel
