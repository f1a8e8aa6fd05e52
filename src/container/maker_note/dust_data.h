// The dust spots that a camera found on its sensor, as hosts get them: a packet of big-endian numbers.
#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"

namespace zel {

// 0 when the record holds no spots or ends before its list of them.
uint32_t GetTag0097PacketSize(ByteView record);
// Empty when there is nothing to tell. `focusDistance` comes from the file settings of the shot.
std::vector<uint8_t> BuildTag0097Packet(ByteView record, uint32_t focusDistance);

}  // namespace zel
