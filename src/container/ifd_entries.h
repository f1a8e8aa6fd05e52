// IFDs of a TIFF block as tables of entries that can be chosen from and written again. The encoder of HEIF files, which
// passes on a part of a host's Exif block, comes here.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "base/bytes.h"

struct ZelIfdEntry {
  uint16_t tag;
  uint16_t type;
  uint32_t count;
  uint32_t value;       // the value itself, or its offset in the block
  uint32_t size;        // of the value, in bytes
  const uint8_t* data;  // in the block; null for a value of at most 4 bytes
};
static_assert(sizeof(ZelIfdEntry) == 24);

// Bytes of a value; elements of an unknown type count as single bytes.
uint64_t ZelIfdValueSize(uint16_t type, uint32_t count);

bool ZelIsTagInList(uint16_t tag, std::span<const uint16_t> tags);

// Null when there is none.
const ZelIfdEntry* ZelFindIfdEntry(uint16_t tag, std::span<const ZelIfdEntry> table);

// Adds the entries of the little-endian IFD at `offset` to a table that holds at most `capacity` of them; with `tags`
// only those that are listed. Entries whose value does not lie in the block are left out. `total` becomes the bytes of
// the values that lie outside their entries. 99 when the block ends before the IFD.
ZelError ZelReadIfdEntries(std::vector<ZelIfdEntry>& table, uint32_t& total, zel::ByteView block, uint32_t offset,
                           std::span<const uint16_t> tags, size_t capacity);
