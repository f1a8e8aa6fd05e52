#include "codec/jpeg_encoder/bit_output.h"

#include <algorithm>
#include <cstring>

#include "base/bytes.h"

namespace zel::codec {
namespace {

CodecStatus PutStuffed(JpegOutput& output, uint8_t byte) {
  if (const CodecStatus status = JpegPutByte(output, byte); Failed(status)) return status;
  return byte == 0xFF ? JpegPutByte(output, 0) : kCodecOk;
}

constexpr bool HasFF(uint64_t bytes) { return ((~bytes - 0x0101010101010101u) & bytes & 0x8080808080808080u) != 0; }

}  // namespace

CodecStatus JpegFlushOutput(JpegOutput& output) {
  if (output.failed) return kCodecWriteFailed;
  if (output.fill == 0) return kCodecOk;
  if (CodecIoWrite(output.io, output.buffer.data(), output.fill) != static_cast<int64_t>(output.fill)) {
    output.failed = true;
    return kCodecWriteFailed;
  }
  output.fill = 0;
  return kCodecOk;
}

CodecStatus JpegPutByte(JpegOutput& output, uint8_t byte) {
  if (output.failed) return kCodecWriteFailed;
  output.buffer[output.fill++] = byte;
  return output.fill == JpegOutput::kBufferBytes ? JpegFlushOutput(output) : kCodecOk;
}

CodecStatus JpegPutBytes(JpegOutput& output, const void* data, uint64_t count) {
  if (count == 0) return kCodecFailed;
  const auto* from = static_cast<const uint8_t*>(data);
  while (count > 0) {
    if (output.failed) return kCodecWriteFailed;
    const auto part = static_cast<uint32_t>(std::min<uint64_t>(count, JpegOutput::kBufferBytes - output.fill));
    std::memcpy(output.buffer.data() + output.fill, from, part);
    output.fill += part;
    from += part;
    count -= part;
    if (output.fill == JpegOutput::kBufferBytes) {
      if (const CodecStatus status = JpegFlushOutput(output); Failed(status)) return status;
    }
  }
  return kCodecOk;
}

CodecStatus JpegPutBits(JpegOutput& output, uint32_t value, uint32_t length) {
  const uint64_t all = uint64_t{output.pending} << length | value;
  uint32_t bits = output.pending_bits + length;
  for (; bits >= 8; bits -= 8) {
    if (const CodecStatus status = PutStuffed(output, static_cast<uint8_t>(all >> (bits - 8))); Failed(status)) {
      return status;
    }
  }
  output.pending = static_cast<uint32_t>(all & ((1U << bits) - 1));
  output.pending_bits = bits;
  return kCodecOk;
}

CodecStatus JpegPutBitString(JpegOutput& output, const BitString& bits) {
  const uint8_t* from = bits.data();
  uint64_t left = bits.whole_bytes();
  const uint32_t shift = output.pending_bits;
  uint64_t pending = output.pending;
  while (left >= 8) {
    // Eight bytes become sixteen at most, so this many steps need no look at the room.
    const uint64_t steps = std::min<uint64_t>(left / 8, (JpegOutput::kBufferBytes - output.fill) / 16);
    uint8_t* to = output.buffer.data() + output.fill;
    for (uint64_t i = 0; i < steps; ++i, from += 8) {
      const auto word = LoadAs<uint64_t>(from, ByteOrder::Big);
      const uint64_t bytes = shift == 0 ? word : pending << (64 - shift) | word >> shift;
      pending = word & ((uint64_t{1} << shift) - 1);
      StoreAs<uint64_t>(to, bytes, ByteOrder::Big);
      if (!HasFF(bytes)) {
        to += 8;
        continue;
      }
      for (int at = 56; at >= 0; at -= 8) {
        const auto byte = static_cast<uint8_t>(bytes >> at);
        *to++ = byte;
        if (byte == 0xFF) *to++ = 0;
      }
    }
    left -= 8 * steps;
    output.fill = static_cast<uint32_t>(to - output.buffer.data());
    if (output.fill + 16 > JpegOutput::kBufferBytes) {
      if (const CodecStatus status = JpegFlushOutput(output); Failed(status)) return status;
    }
  }
  output.pending = static_cast<uint32_t>(pending);
  for (; left > 0; --left, ++from) {
    if (const CodecStatus status = JpegPutBits(output, *from, 8); Failed(status)) return status;
  }
  return bits.last_bits() > 0 ? JpegPutBits(output, bits.last_value(), bits.last_bits()) : kCodecOk;
}

CodecStatus JpegFlushBits(JpegOutput& output) {
  if (output.pending_bits == 0) return kCodecOk;
  const uint32_t missing = 8 - output.pending_bits;
  return JpegPutBits(output, (1U << missing) - 1, missing);
}

CodecStatus JpegFlushBitsAndMarker(JpegOutput& output, uint16_t marker) {
  const CodecStatus status = JpegFlushBits(output);
  output.pending = output.pending_bits = 0;
  if (Failed(status)) return status;
  const uint8_t bytes[2] = {static_cast<uint8_t>(marker >> 8), static_cast<uint8_t>(marker)};
  return JpegPutBytes(output, bytes, 2);
}

}  // namespace zel::codec
