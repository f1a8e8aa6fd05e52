/*
 * Presents a JPEG stream as one contiguous run of bytes, either the caller's memory or a file
 * loaded from the front as needed. A file's buffer gets its full capacity on opening, so data_
 * stays put while LoadMore appends at loaded_. A read that falls short lowers size_ to loaded_,
 * and later calls take that as the end. The search for the end marker reads a partly loaded file
 * through its own block and leaves loaded_ alone.
 */
#include "codec/jpeg_decoder/source_bytes.h"

#include <algorithm>
#include <vector>

namespace zel::codec {
namespace {

constexpr uint64_t kBlock = 65536;

// Where the last FF D9 starts, or -1.
int64_t FindLastEnd(const uint8_t* bytes, int64_t size) {
  for (int64_t i = size - 2; i >= 0; --i) {
    if (bytes[i] == 0xFF && bytes[i + 1] == 0xD9) return i;
  }
  return -1;
}

}  // namespace

void SourceBytes::SetMemory(const void* data, uint64_t size) {
  data_ = static_cast<const uint8_t*>(data);
  size_ = loaded_ = size;
  readFailed_ = false;
  buffer_.reset();
}

CodecStatus SourceBytes::OpenFile(const std::u16string& path, uint64_t offset, uint64_t length) {
  io_.path = path;
  io_.start = offset;
  if (const CodecStatus status = CodecIoOpenRead(io_); Failed(status)) return status;
  if (length > io_.end) return kCodecBadParameter;
  // A length of 0 takes everything up to the end.
  if (length) io_.end = length;
  size_ = io_.end;
  loaded_ = 0;
  buffer_ = MakeLazyBytes(size_);
  if (!buffer_) return kCodecOutOfMemory;
  data_ = buffer_.get();
  return kCodecOk;
}

uint64_t SourceBytes::LoadMore(uint64_t end) {
  // Headers come in small pieces, picture data in large ones.
  const uint64_t step = loaded_ < 16 * kBlock ? kBlock : 16 * kBlock;
  // Asks for at least one new byte and rounds up to a whole step: with nothing loaded, an `end` of
  // 100 reads 65536 bytes.
  end = std::min(size_, (std::max(end, loaded_ + 1) + step - 1) / step * step);
  // The seek is needed each time, because HasEndMarker moves the file position.
  CodecIoSeek(io_, loaded_);
  const int64_t read = CodecIoRead(io_, buffer_.get() + loaded_, end - loaded_);
  if (read > 0) loaded_ += static_cast<uint64_t>(read);
  if (loaded_ < end) {  // the file was cut meanwhile, or cannot be read
    readFailed_ = read < 0;
    size_ = loaded_;
  }
  return loaded_;
}

bool SourceBytes::HasEndMarker() {
  if (size_ < 3) return false;
  if (loaded_ == size_) return FindLastEnd(data_ + 1, static_cast<int64_t>(size_) - 1) >= 0;
  std::vector<uint8_t> block(kBlock + 1);
  for (uint64_t end = size_; end > 2;) {
    const uint64_t begin = end > kBlock + 1 ? end - kBlock : 1;
    CodecIoSeek(io_, begin);
    const uint64_t wanted = std::min(end + 1, size_) - begin;  // one byte more, for an FF D9 across two blocks
    if (CodecIoRead(io_, block.data(), wanted) != static_cast<int64_t>(wanted)) return false;
    if (FindLastEnd(block.data(), static_cast<int64_t>(wanted)) >= 0) return true;
    end = begin;
  }
  return false;
}

}  // namespace zel::codec
