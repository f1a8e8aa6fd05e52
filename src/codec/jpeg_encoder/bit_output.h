// Everything the encoder writes passes through here: marker segments byte by byte, coded data as bits that get a zero
// byte behind every FF. The first failed write is remembered and nothing is written after it.
#pragma once

#include <cstdint>
#include <vector>

#include "codec/io.h"
#include "codec/jpeg_encoder/entropy_coder.h"
#include "codec/status.h"

namespace zel::codec {

struct JpegOutput {
  static constexpr uint32_t kBufferBytes = 0x10000;

  CodecIo io;
  std::vector<uint8_t> buffer = std::vector<uint8_t>(kBufferBytes);
  uint32_t fill = 0;
  uint32_t pending = 0;       // the low `pending_bits` bits wait for the rest of their byte
  uint32_t pending_bits = 0;  // 0..7
  bool failed = false;
};

CodecStatus JpegPutByte(JpegOutput& output, uint8_t byte);
CodecStatus JpegPutBytes(JpegOutput& output, const void* data, uint64_t count);
// Appends the low `length` (1..27) bits of `value`, which has no others.
CodecStatus JpegPutBits(JpegOutput& output, uint32_t value, uint32_t length);
CodecStatus JpegPutBitString(JpegOutput& output, const BitString& bits);
// Fills the last byte with ones.
CodecStatus JpegFlushBits(JpegOutput& output);
CodecStatus JpegFlushBitsAndMarker(JpegOutput& output, uint16_t marker);
// Hands the buffer to the file or memory block.
CodecStatus JpegFlushOutput(JpegOutput& output);

}  // namespace zel::codec
