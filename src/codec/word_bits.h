// Bits in and out of a CodecIo in whole 32-bit words, the highest bit first. Streams without byte stuffing use these;
// the JPEG decoder and encoder have readers and writers of their own. It is for completeness; the engine does without.
#pragma once

#include <cstdint>
#include <vector>

#include "codec/io.h"

namespace zel::codec {

class WordBitReader {
 public:
  explicit WordBitReader(CodecIo& io) : io_(io) {}

  // Drops bits; answers how many of the current word are left, or -1 where the source ends.
  int32_t SkipBits(uint32_t count);
  void AlignToByte() { held_ -= held_ % 8; }
  // Reads the whole bytes that are still held, then those behind them. Answers how many it got.
  uint64_t ReadBytes(void* to, uint64_t count);
  uint64_t BitPosition() const { return read_ * 8 - held_; }

 private:
  CodecIo& io_;
  uint32_t word_ = 0, held_ = 0;  // the last `held_` bits of the word are still to come
  uint64_t read_ = 0;
};

class WordBitWriter {
 public:
  explicit WordBitWriter(CodecIo& io) : io_(io) { buffer_.reserve(kBuffer); }

  CodecStatus PutBits(uint32_t value, uint32_t count);  // at most 32, the lowest ones of the value
  CodecStatus PutZeroBits(uint32_t count);
  CodecStatus AlignToByte() { return PutZeroBits((8 - used_ % 8) % 8); }
  // Writes everything, the last byte filled up with zeros.
  CodecStatus Flush();
  uint64_t BitPosition() const { return (written_ + buffer_.size()) * 8 + used_; }

 private:
  static constexpr size_t kBuffer = 65536;
  CodecStatus WriteBuffer();

  CodecIo& io_;
  std::vector<uint8_t> buffer_;
  uint64_t word_ = 0;
  uint32_t used_ = 0;  // bits of the word, below 32 between calls
  uint64_t written_ = 0;
};

}  // namespace zel::codec
