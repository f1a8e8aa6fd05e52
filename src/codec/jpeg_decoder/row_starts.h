// Where the rows of MCUs begin in the entropy-coded data, so that workers can decode them side by side. Restart markers
// tell it; without them the stream is read ahead in pieces that start anywhere: Huffman codes fall into step after some
// blocks, and a piece counts only from the place where the one before it arrives exactly.
#pragma once

#include <cstdint>
#include <vector>

#include "codec/jpeg_decoder/context.h"

namespace zel::codec {

struct RowStart {
  uint64_t bit = 0;
  std::array<int32_t, 4> dc{};
  uint32_t restartCount = 0;
};

// The start of every MCU row, or nothing when the data are not what an undamaged file has. Damaged data may give wrong
// starts: whoever decodes a row from one checks that it ends where the next row starts. The scan's data must be
// complete.
std::vector<RowStart> FindRowStarts(const JpegContext& context);

// Steps over `count` MCUs. False when they are not there.
bool SkipMcus(const JpegContext& context, RowStart& place, uint32_t count);

}  // namespace zel::codec
