// Reads the stored forms of settings from a stream: numbers and blocks, never more than the stream holds.
#pragma once

#include <array>
#include <vector>

#include "base/bytes.h"
#include "core/stream.h"

namespace zel {

class StreamReader {
 public:
  // From where the stream stands; reading past its end throws 45.
  explicit StreamReader(CZelStream& stream) : stream_(stream) {
    uint64_t length = 0, position = 0;
    Check(stream.GetLength(&length));
    Check(stream.GetPosition(&position));
    left_ = length > position ? length - position : 0;
  }

  uint64_t left() const { return left_; }

  void Get(void* to, uint64_t count) {
    if (count > left_) throw CZelException(kZelError_ShortRead);
    if (count) Check(ReadExactly(stream_, count, to));
    left_ -= count;
  }
  template <Scalar T>
  T Get() {
    T value;
    Get(&value, sizeof value);
    return value;
  }
  template <size_t N>
  std::array<uint8_t, N> GetRecord() {
    std::array<uint8_t, N> bytes;
    Get(bytes.data(), N);
    return bytes;
  }
  std::vector<uint8_t> GetBlock(uint64_t count) {
    if (count > left_) throw CZelException(kZelError_ShortRead);
    std::vector<uint8_t> bytes(count);
    Get(bytes.data(), count);
    return bytes;
  }
  // A count of things that take at least `size` bytes each.
  uint32_t GetCount(uint64_t size) {
    const auto count = Get<uint32_t>();
    if (count > left_ / size) throw CZelException(kZelError_ShortRead);
    return count;
  }

 private:
  CZelStream& stream_;
  uint64_t left_ = 0;
};

}  // namespace zel
