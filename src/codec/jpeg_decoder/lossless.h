// Differences of lossless frames, and what their row decoders share.
#pragma once

#include "codec/jpeg_decoder/context.h"

namespace zel::codec {

constexpr int32_t kNoDifference = INT32_MIN;  // an invalid code

ZEL_INLINE int32_t TakeDifference(BitReader& reader, const HuffmanTable& table) {
  reader.Refill();
  const uint32_t code = reader.TakeCode(table), size = code >> 8;
  if (code == 0 || size > 15) [[unlikely]]
    return code != 0 && size == 16 ? 32768 : kNoDifference;
  return reader.TakeMagnitude(size);
}

// Columns between two looks at the rest of the input.
constexpr uint32_t kLosslessRun = 64;

// Ready for the next row: all components in one scan, a precision that has a sense.
CodecStatus PrepareLossless(JpegContext& context);
// Behind a row: counts it, and starts a new interval where a restart marker stands.
CodecStatus FinishLosslessRow(JpegContext& context);
bool HasLosslessInput(JpegContext& context, uint32_t samples);

}  // namespace zel::codec
