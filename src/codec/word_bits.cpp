/*
 * Moves bits between a CodecIo and a word that holds the part not yet used. The reader refills its
 * word four bytes at a time, and ReadBytes empties it before going to the source directly. The
 * writer collects full words in a buffer that goes out once it reaches kBuffer; Flush must end the
 * stream, or the last bits and the buffered bytes stay behind.
 */
#include "codec/word_bits.h"

#include <algorithm>

#include "base/bytes.h"

namespace zel::codec {

// Skipping 40 bits on a fresh reader uses up one word and 8 bits of the next, and answers 24.
int32_t WordBitReader::SkipBits(uint32_t count) {
  while (count > held_) {
    count -= held_;
    held_ = 0;
    uint8_t bytes[4] = {};
    const int64_t read = CodecIoRead(io_, bytes, 4);
    if (read <= 0) return -1;
    // A shorter last word is held in its lowest bits.
    word_ = LoadAs<uint32_t>(bytes, ByteOrder::Big) >> (32 - 8 * read);
    held_ = static_cast<uint32_t>(8 * read);
    read_ += static_cast<uint64_t>(read);
  }
  held_ -= count;
  return static_cast<int32_t>(held_);
}

uint64_t WordBitReader::ReadBytes(void* to, uint64_t count) {
  auto* out = static_cast<uint8_t*>(to);
  uint64_t done = 0;
  for (; done < count && held_ >= 8; ++done) {
    held_ -= 8;
    out[done] = static_cast<uint8_t>(word_ >> held_);
  }
  if (done == count) return done;
  const int64_t read = CodecIoRead(io_, out + done, count - done);
  if (read <= 0) return done;
  // Fewer than 8 held bits are dropped here, so AlignToByte belongs before a read of bytes.
  held_ = 0;
  read_ += static_cast<uint64_t>(read);
  return done + static_cast<uint64_t>(read);
}

CodecStatus WordBitWriter::PutBits(uint32_t value, uint32_t count) {
  if (count == 0) return kCodecOk;
  // At most 31 waiting bits and 32 new ones fit in 64. Bits already stored stay above them and
  // fall away in the cast below.
  word_ = word_ << count | (value & (UINT64_MAX >> (64 - count)));
  used_ += count;
  if (used_ < 32) return kCodecOk;
  used_ -= 32;
  uint8_t bytes[4];
  StoreAs(bytes, static_cast<uint32_t>(word_ >> used_), ByteOrder::Big);
  buffer_.insert(buffer_.end(), bytes, bytes + 4);
  return buffer_.size() >= kBuffer ? WriteBuffer() : kCodecOk;
}

CodecStatus WordBitWriter::PutZeroBits(uint32_t count) {
  CodecStatus status = kCodecOk;
  for (; count > 0 && !Failed(status); count -= std::min(count, 32u)) status = PutBits(0, std::min(count, 32u));
  return status;
}

CodecStatus WordBitWriter::Flush() {
  const uint32_t bytes = (used_ + 7) / 8;
  // Moves the waiting bits to the top of 32, which leaves zeros behind them as padding.
  const auto last = static_cast<uint32_t>(word_ << (32 - used_));
  for (uint32_t i = 0; i < bytes; ++i) buffer_.push_back(static_cast<uint8_t>(last >> (24 - 8 * i)));
  used_ = 0;
  return WriteBuffer();
}

CodecStatus WordBitWriter::WriteBuffer() {
  const auto size = static_cast<int64_t>(buffer_.size());
  if (CodecIoWrite(io_, buffer_.data(), buffer_.size()) != size) return kCodecFailed;
  written_ += buffer_.size();
  buffer_.clear();
  return kCodecOk;
}

}  // namespace zel::codec
