/*
 * Gathers marker bytes and coded bits in one buffer and hands it on whenever it fills. Bits that
 * do not make up a whole byte wait in output.pending, fewer than eight of them, and go in front of
 * the bits that come next. Coded bytes pass through the FF stuffing while marker and segment bytes
 * do not, so the waiting bits are flushed before a marker. Several bit strings are stuffed side by
 * side into outputs of their own and then appended in order.
 */
#include "codec/jpeg_encoder/bit_output.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "base/bytes.h"
#include "base/parallel.h"

namespace zel::codec {
namespace {

CodecStatus PutStuffed(JpegOutput& output, uint8_t byte) {
  if (const CodecStatus status = JpegPutByte(output, byte); Failed(status)) return status;
  // The zero keeps a decoder from taking a coded FF for the start of a marker.
  return byte == 0xFF ? JpegPutByte(output, 0) : kCodecOk;
}

CodecStatus Write(JpegOutput& output, const void* data, uint64_t count) {
  if (output.failed) return kCodecWriteFailed;
  if (count == 0) return kCodecOk;
  output.failed = CodecIoWrite(output.io, data, count) != static_cast<int64_t>(count);
  return output.failed ? kCodecWriteFailed : kCodecOk;
}

// The complement turns FF into 00, and the rest is the usual test for a zero byte: FF gives 00 -
// 01 = FF and keeps its top bit, FE gives 01 - 01 = 00 and loses it. A borrow can only start at an
// FF, so the yes or no is exact.
constexpr bool HasFF(uint64_t bytes) { return ((~bytes - 0x0101010101010101u) & bytes & 0x8080808080808080u) != 0; }

// The bits that wait once `bits` has followed `before`.
PendingBits PendingBehind(PendingBits before, const BitString& bits) {
  const uint64_t whole = bits.whole_bytes();
  // At most seven bits stay behind, so the last whole byte and the loose bits hold them all. With
  // 3 bits before and 7 loose ones the count is 10 % 8 = 2.
  const uint32_t last = whole > 0 ? bits.data()[whole - 1] : before.value;
  const uint32_t count = (before.count + bits.last_bits()) % 8;
  return {(last << bits.last_bits() | bits.last_value()) & ((1U << count) - 1), count};
}

}  // namespace

CodecStatus JpegFlushOutput(JpegOutput& output) {
  const uint64_t count = std::exchange(output.fill, 0);
  return Write(output, output.buffer.get(), count);
}

CodecStatus JpegPutByte(JpegOutput& output, uint8_t byte) {
  if (output.failed) return kCodecWriteFailed;
  output.buffer[output.fill++] = byte;
  return output.fill == output.room ? JpegFlushOutput(output) : kCodecOk;
}

CodecStatus JpegPutBytes(JpegOutput& output, const void* data, uint64_t count) {
  if (count == 0) return kCodecFailed;
  if (output.failed) return kCodecWriteFailed;
  // An exact fit flushes as well, which keeps fill below room, as JpegPutByte needs on entry.
  if (count >= output.room - output.fill) {
    if (const CodecStatus status = JpegFlushOutput(output); Failed(status)) return status;
  }
  if (count >= output.room) return Write(output, data, count);
  std::memcpy(output.buffer.get() + output.fill, data, count);
  output.fill += count;
  return kCodecOk;
}

CodecStatus JpegPutBits(JpegOutput& output, uint32_t value, uint32_t length) {
  // Seven waiting bits and 27 new ones exceed 32, hence the wide type. Waiting 101 and the seven
  // bits 0110011 give the byte AC and leave 11.
  const uint64_t all = uint64_t{output.pending.value} << length | value;
  uint32_t bits = output.pending.count + length;
  for (; bits >= 8; bits -= 8) {
    if (const CodecStatus status = PutStuffed(output, static_cast<uint8_t>(all >> (bits - 8))); Failed(status)) {
      return status;
    }
  }
  output.pending = {static_cast<uint32_t>(all & ((1U << bits) - 1)), bits};
  return kCodecOk;
}

CodecStatus JpegPutBitString(JpegOutput& output, const BitString& bits) {
  const uint8_t* from = bits.data();
  uint64_t left = bits.whole_bytes();
  // Whole bytes do not change how many bits wait, so one shift serves the entire loop.
  const uint32_t shift = output.pending.count;
  uint64_t pending = output.pending.value;
  while (left >= 8) {
    // Eight bytes become sixteen at most, so this many steps need no look at the room.
    const uint64_t steps = std::min<uint64_t>(left / 8, (output.room - output.fill) / 16);
    uint8_t* to = output.buffer.get() + output.fill;
    for (uint64_t i = 0; i < steps; ++i, from += 8) {
      const auto word = LoadAs<uint64_t>(from, ByteOrder::Big);
      // A shift by 64 is undefined, so the aligned case stands apart.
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
    output.fill = static_cast<uint64_t>(to - output.buffer.get());
    // With fewer than 16 bytes free the next round could take no step, so the buffer is emptied
    // here and must itself hold at least 16.
    if (output.fill + 16 > output.room) {
      if (const CodecStatus status = JpegFlushOutput(output); Failed(status)) return status;
    }
  }
  // JpegPutBits reads the waiting bits from the output, so they go back before the tail.
  output.pending.value = static_cast<uint32_t>(pending);
  for (; left > 0; --left, ++from) {
    if (const CodecStatus status = JpegPutBits(output, *from, 8); Failed(status)) return status;
  }
  return bits.last_bits() > 0 ? JpegPutBits(output, bits.last_value(), bits.last_bits()) : kCodecOk;
}

CodecStatus JpegPutBitStrings(JpegOutput& output, std::vector<BitString> parts) {
  // Entry i is the state before part i, and the last entry the state after them all. The workers
  // clear the parts, so this comes first.
  std::vector<PendingBits> pending{output.pending};
  for (const BitString& bits : parts) pending.push_back(PendingBehind(pending.back(), bits));
  std::vector<std::optional<JpegOutput>> joined(parts.size());
  const ZelError result = ParallelRows(static_cast<int32_t>(parts.size()), [&](int32_t begin, int32_t end) {
    for (auto i = static_cast<size_t>(begin); i < static_cast<size_t>(end); ++i) {
      // Room for the whole part even if every byte is an FF, so that no worker writes to the file.
      JpegOutput& part = joined[i].emplace(2 * parts[i].whole_bytes() + 32);
      part.pending = pending[i];
      if (Failed(JpegPutBitString(part, parts[i]))) return kZelError_NotInitialized;
      parts[i] = {};
    }
    return kZelError_None;
  });
  if (result != kZelError_None) return result == kZelError_OutOfMemory ? kCodecOutOfMemory : kCodecFailed;
  for (const auto& part : joined) {
    // A short part may end up wholly in the pending bits of the next one, and JpegPutBytes refuses
    // an empty block.
    if (part->fill == 0) continue;
    if (const CodecStatus status = JpegPutBytes(output, part->buffer.get(), part->fill); Failed(status)) return status;
  }
  output.pending = pending.back();
  return kCodecOk;
}

CodecStatus JpegFlushBits(JpegOutput& output) {
  if (output.pending.count == 0) return kCodecOk;
  const uint32_t missing = 8 - output.pending.count;
  return JpegPutBits(output, (1U << missing) - 1, missing);
}

CodecStatus JpegFlushBitsAndMarker(JpegOutput& output, uint16_t marker) {
  const CodecStatus status = JpegFlushBits(output);
  output.pending = {};
  if (Failed(status)) return status;
  const uint8_t bytes[2] = {static_cast<uint8_t>(marker >> 8), static_cast<uint8_t>(marker)};
  return JpegPutBytes(output, bytes, 2);
}

}  // namespace zel::codec
