// A file of the system as a ByteSource.
#pragma once

#include "base/byte_source.h"
#include "platform/os/file.h"

namespace zel {

class FileSource final : public ByteSource {
 public:
  // `file` is open and outlives this; its length is asked once.
  explicit FileSource(const platform::File& file) : file_(file) {
    if (!file.GetSize(length_)) throw CZelException(kZelError_FileNotRead);
  }

 private:
  size_t ReadSome(uint64_t at, void* to, size_t count) override {
    size_t done = 0;
    if (!file_.ReadAt(at, to, count, done)) throw CZelException(kZelError_FileNotRead);
    return done;
  }
  const platform::File& file_;
};

}  // namespace zel
