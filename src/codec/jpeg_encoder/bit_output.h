// Everything the encoder writes passes through here: marker segments byte by byte, coded data as bits that get a zero
// byte behind every FF. The first failed write is remembered and nothing is written after it.
#pragma once

#include <cstdint>
#include <vector>

#include "base/plane_memory.h"
#include "codec/io.h"
#include "codec/jpeg_encoder/entropy_coder.h"
#include "codec/status.h"

namespace zel::codec {

// Bits that wait for the rest of their byte.
struct PendingBits {
  uint32_t value = 0;
  uint32_t count = 0;  // 0..7
};

struct JpegOutput {
  explicit JpegOutput(uint64_t bytes = 0x10000) : room(bytes), buffer(MakePlaneBuffer<uint8_t>(bytes)) {}

  CodecIo io;
  uint64_t room;  // when it is full, the buffer goes to `io`
  PlaneBuffer<uint8_t> buffer;
  uint64_t fill = 0;
  PendingBits pending;
  bool failed = false;
};

CodecStatus JpegPutByte(JpegOutput& output, uint8_t byte);
CodecStatus JpegPutBytes(JpegOutput& output, const void* data, uint64_t count);
// Appends the low `length` (1..27) bits of `value`, which has no others.
CodecStatus JpegPutBits(JpegOutput& output, uint32_t value, uint32_t length);
CodecStatus JpegPutBitString(JpegOutput& output, const BitString& bits);
// One behind the other. Where each begins within a byte follows from the lengths before it, so the workers shift and
// stuff them all at once.
CodecStatus JpegPutBitStrings(JpegOutput& output, std::vector<BitString> parts);
// Fills the last byte with ones.
CodecStatus JpegFlushBits(JpegOutput& output);
CodecStatus JpegFlushBitsAndMarker(JpegOutput& output, uint16_t marker);
// Hands the buffer to the file or memory block.
CodecStatus JpegFlushOutput(JpegOutput& output);

}  // namespace zel::codec
