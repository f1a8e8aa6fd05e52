/*
 * Walks the 12-byte entries of one little-endian IFD and gathers those that a caller wants into a
 * table of ZelIfdEntry, with the size of each value and, for a value of more than 4 bytes, a
 * pointer to it. The pointers lead into the block itself, so its bytes must outlive the table.
 */
#include "container/ifd_entries.h"

#include <algorithm>

#include "container/ifd.h"

// The product is taken in 64 bits: a count of 0xFFFFFFFF with 8-byte elements gives 0x7FFFFFFF8
// instead of wrapping to a smaller size that could pass the range check.
uint64_t ZelIfdValueSize(uint16_t type, uint32_t count) {
  return uint64_t{std::max(zel::TiffElementSize(type), 1u)} * count;
}

bool ZelIsTagInList(uint16_t tag, std::span<const uint16_t> tags) { return std::ranges::find(tags, tag) != tags.end(); }

const ZelIfdEntry* ZelFindIfdEntry(uint16_t tag, std::span<const ZelIfdEntry> table) {
  const auto found = std::ranges::find(table, tag, &ZelIfdEntry::tag);
  return found == table.end() ? nullptr : &*found;
}

ZelError ZelReadIfdEntries(std::vector<ZelIfdEntry>& table, uint32_t& total, zel::ByteView block, uint32_t offset,
                           std::span<const uint16_t> tags, size_t capacity) {
  block = block.WithOrder(zel::ByteOrder::Little);
  if (!block.Holds(offset, 2)) return kZelError_IndexOutOfRange;
  total = 0;
  const uint32_t count = block.Get<uint16_t>(offset);
  // Behind the last entry of a sound IFD there is always the offset of the next one.
  for (uint64_t at = uint64_t{offset} + 2; at < uint64_t{offset} + 2 + 12 * uint64_t{count} && block.Holds(at, 13);
       at += 12) {
    ZelIfdEntry entry{block.Get<uint16_t>(at),
                      block.Get<uint16_t>(at + 2),
                      block.Get<uint32_t>(at + 4),
                      block.Get<uint32_t>(at + 8),
                      0,
                      nullptr};
    // A full table drops further entries without an error.
    if (table.size() >= capacity || (!tags.empty() && !ZelIsTagInList(entry.tag, tags))) continue;
    const uint64_t size = ZelIfdValueSize(entry.type, entry.count);
    if (size > 4) {
      if (!block.Holds(entry.value, size) || total + size > UINT32_MAX) continue;
      entry.data = block.data() + entry.value;
      total += static_cast<uint32_t>(size);
    }
    entry.size = static_cast<uint32_t>(size);
    table.push_back(entry);
  }
  return kZelError_None;
}
