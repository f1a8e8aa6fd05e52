// The block in which a picture file keeps its settings: a header, records and a footer. It stands at the end of most
// files and inside a box of OR3 and HEIF files. Writing at the end of a file is done so that a stop at any moment
// leaves the old block or the new one, and everything before it as it was.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/editable_file.h"

namespace zel {

using BlockEnd = std::array<uint8_t, 4>;  // the last bytes of a footer
inline constexpr BlockEnd kJpegEnd = {0x00, 0x00, 0xFF, 0xD9};

struct SettingsBlock {
  uint64_t start = 0;
  uint64_t length = 0;
  BlockEnd end{};
  // Where an unfinished change began to write, when this block is the copy that it made first; else the start.
  uint64_t tail = 0;

  uint64_t records() const { return start + 28; }
  uint64_t footer() const { return start + length - 64; }
};

// The block that ends at `end`; or, where a change was interrupted there, the last one before that. ORW files may have
// any end bytes. Nothing where there is no block.
std::optional<SettingsBlock> FindSettingsBlock(ByteSource& source, uint64_t end, bool anyEnd);
// The last block of a file to which another program has added a little, as many do that change the tags of a TIFF file.
std::optional<SettingsBlock> FindCoveredBlock(ByteSource& source, bool anyEnd);
// The block that fills exactly this place.
std::optional<SettingsBlock> SettingsBlockAt(ByteSource& source, uint64_t start, uint64_t length);

// The serialised recipe, nothing when the block holds none. Throws 13 for malformed records.
std::optional<std::vector<uint8_t>> ReadRecipeRecord(ByteSource& source, const SettingsBlock& block);
// All other records as they stand, for the next block; none when one of them is malformed.
std::vector<uint8_t> ReadOtherRecords(ByteSource& source, const SettingsBlock& block);

std::vector<uint8_t> MakeSettingsBlock(ByteView recipe, ByteView otherRecords, const BlockEnd& end);

// Puts the block at the end of the file, in the place of `old` when there is one. Throws 40 with the old settings in
// the file.
void ReplaceSettingsBlock(EditableFile& file, const std::optional<SettingsBlock>& old, ByteView block);

}  // namespace zel
