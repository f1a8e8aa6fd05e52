// Bytes of a file or a stream, read at absolute positions. What lies past the end reads as zero, so that every walk
// over a cut file ends by itself. Small reads are served from one window: readers of containers may ask for two bytes
// at a time without a system call for each.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "base/bytes.h"

namespace zel {

class ByteSource {
 public:
  virtual ~ByteSource() = default;

  uint64_t length() const { return length_; }

  // Fills `to`; what the source does not have becomes zero. Answers how much it had, and throws when it cannot be read.
  size_t Read(uint64_t at, void* to, size_t count) {
    if (count == 0) return 0;
    auto* out = static_cast<uint8_t*>(to);
    const size_t there = static_cast<size_t>(std::min<uint64_t>(count, at < length_ ? length_ - at : 0));
    size_t done = 0;
    if (count > window_.size()) {
      if (there != 0) done = ReadSome(at, out, there);
    } else if (there != 0) {
      if (at < windowStart_ || at + there > windowStart_ + windowSize_) FillWindow(at);
      done = static_cast<size_t>(std::min<uint64_t>(there, windowStart_ + windowSize_ - at));
      std::memcpy(out, window_.data() + (at - windowStart_), done);
    }
    std::memset(out + done, 0, count - done);
    return done;
  }

  template <Scalar T>
  T Get(uint64_t at, ByteOrder order) {
    uint8_t bytes[sizeof(T)];
    Read(at, bytes, sizeof(T));
    return LoadAs<T>(bytes, order);
  }

  // At most `count` bytes from `at` on: never more than the source holds.
  std::vector<uint8_t> ReadBlock(uint64_t at, uint64_t count) {
    std::vector<uint8_t> block(static_cast<size_t>(std::min<uint64_t>(count, at < length_ ? length_ - at : 0)));
    if (!block.empty()) Read(at, block.data(), block.size());
    return block;
  }

 protected:
  explicit ByteSource(uint64_t length = 0) : length_(length) {}

  // Reads up to `count` bytes at `at` and answers how many came. Asked only for bytes before the end.
  virtual size_t ReadSome(uint64_t at, void* to, size_t count) = 0;

  uint64_t length_;

 private:
  void FillWindow(uint64_t at) {
    windowSize_ = 0;
    windowStart_ = at;
    windowSize_ = ReadSome(at, window_.data(), static_cast<size_t>(std::min<uint64_t>(window_.size(), length_ - at)));
  }

  uint64_t windowStart_ = 0;
  size_t windowSize_ = 0;
  std::array<uint8_t, 4096> window_;
};

// Bytes in memory that somebody else owns.
class MemorySource final : public ByteSource {
 public:
  explicit MemorySource(ByteView bytes) : ByteSource(bytes.size()), bytes_(bytes) {}

 private:
  size_t ReadSome(uint64_t at, void* to, size_t count) override {
    std::memcpy(to, bytes_.data() + at, count);
    return count;
  }
  ByteView bytes_;
};

}  // namespace zel
