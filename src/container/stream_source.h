// A stream as the readers of containers see it: absolute positions, zeros behind the end, one window for small reads.
#pragma once

#include "base/byte_source.h"
#include "core/stream.h"

namespace zel {

class StreamSource final : public ByteSource {
 public:
  // The stream is open and stays so; its position is left anywhere.
  explicit StreamSource(CZelStream& stream) : stream_(stream) { Check(stream.GetLength(&length_)); }

 private:
  size_t ReadSome(uint64_t at, void* to, size_t count) override {
    uint64_t read = 0;
    Check(stream_.Seek(static_cast<int64_t>(at), CZelStream::Origin::Begin));
    Check(stream_.ReadData(count, to, &read));
    return static_cast<size_t>(read);
  }

  CZelStream& stream_;
};

}  // namespace zel
