// The bytes of one JPEG stream, in one piece. Memory is read in place; of a file only what was asked for is loaded, so
// that questions about a large file stay cheap.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

#include "codec/io.h"

namespace zel::codec {

// Memory whose pages the system hands out on first use: a large capacity costs nothing until it is filled.
struct FreeDeleter {
  void operator()(void* block) const { std::free(block); }
};
using LazyBytes = std::unique_ptr<uint8_t[], FreeDeleter>;
inline LazyBytes MakeLazyBytes(uint64_t size) { return LazyBytes(static_cast<uint8_t*>(std::malloc(size ? size : 1))); }

class SourceBytes {
 public:
  void SetMemory(const void* data, uint64_t size);
  CodecStatus OpenFile(const std::u16string& path, uint64_t offset, uint64_t length);

  uint64_t size() const { return size_; }
  const uint8_t* data() const { return data_; }
  bool readFailed() const { return readFailed_; }

  // Makes the bytes before `end` present, as far as the source has them. Answers how many are present.
  uint64_t Load(uint64_t end) { return end <= loaded_ || loaded_ == size_ ? loaded_ : LoadMore(end); }
  // Whether FF D9 stands anywhere from offset 1 on; loads nothing that it does not need.
  bool HasEndMarker();

 private:
  uint64_t LoadMore(uint64_t end);

  const uint8_t* data_ = nullptr;
  uint64_t size_ = 0, loaded_ = 0;
  bool readFailed_ = false;
  CodecIo io_;
  LazyBytes buffer_;
};

}  // namespace zel::codec
