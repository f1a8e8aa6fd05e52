#include "core/memory_stream.h"

#include <algorithm>
#include <cstring>

#include "core/large_reads.h"

CZelMemoryStream::CZelMemoryStream(uint64_t size, void* buffer)
    : CZelStream(buffer ? Kind::CallersMemory : Kind::OwnedMemory),
      external_(static_cast<uint8_t*>(buffer)),
      size_(size),
      capacity_(size) {
  if (buffer) return;
  own_.reset(static_cast<uint8_t*>(std::calloc(std::max<uint64_t>(size, 1), 1)));
  if (own_) return;
  size_ = capacity_ = 0;
  Invalidate();
}

zel::ZelRef<CZelMemoryStream> ZelNewMemoryStream(uint64_t size, void* buffer) {
  auto stream = zel::ZelRef<CZelMemoryStream>::Adopt(new CZelMemoryStream(size, buffer));
  return stream->valid() ? stream : nullptr;
}

zel::ZelRef<CZelObject> CZelMemoryStream::Clone() const {
  auto clone = ZelNewMemoryStream(size_, external_);
  if (!clone) return nullptr;
  if (!external_ && size_ > 0) std::memcpy(clone->GetBuffer(), own_.get(), size_);
  clone->CopySettingsFrom(*this);
  return clone;
}

ZelError CZelMemoryStream::ReadData(uint64_t count, void* buffer, uint64_t* read) {
  if (read) *read = 0;
  if (!GetBuffer()) return kZelError_NoBuffer;
  count = std::min(count, size_ - position_);
  if (count == 0) return kZelError_None;
  if (!buffer) return kZelError_NullPointer;
  const uint8_t* from = static_cast<const uint8_t*>(GetBuffer()) + position_;
  const auto copy = [&](uint64_t at, uint64_t size) {
    std::memcpy(static_cast<uint8_t*>(buffer) + at, from + at, size);
    return true;
  };
  if (!zel::ReadInParts(count, copy)) copy(0, count);
  position_ += count;
  if (read) *read = count;
  return kZelError_None;
}

ZelError CZelMemoryStream::WriteData(uint64_t count, const void* buffer, uint64_t* written) {
  if (written) *written = 0;
  if (count == 0) return kZelError_None;
  if (!buffer) return kZelError_NullPointer;
  if (count > size_ - position_) {
    if (external_) return kZelError_WriteBeyondEnd;
    if (count > UINT64_MAX - position_ || !Grow(position_ + count)) return kZelError_OutOfMemory;
  }
  std::memcpy(static_cast<uint8_t*>(GetBuffer()) + position_, buffer, count);
  position_ += count;
  if (written) *written = count;
  return kZelError_None;
}

// Serialisers write many small pieces, so the room grows by half; the unwritten rest stays behind the length.
bool CZelMemoryStream::Grow(uint64_t size) {
  if (size > capacity_) {
    for (const uint64_t capacity : {std::max(size, capacity_ + capacity_ / 2), size}) {
      auto* grown = static_cast<uint8_t*>(std::realloc(own_.get(), capacity));
      if (!grown) continue;
      own_.release();  // realloc has taken it
      own_.reset(grown);
      capacity_ = capacity;
      break;
    }
    if (size > capacity_) return false;
  }
  size_ = size;
  return true;
}

ZelError CZelMemoryStream::Seek(int64_t offset, Origin origin) {
  const auto distance = static_cast<uint64_t>(offset);
  uint64_t target = 0;
  if (origin == Origin::Current) target = position_ + distance;
  if (origin == Origin::Begin) target = distance;
  if (origin == Origin::End) target = size_ + distance;
  if (target > size_) return kZelError_SeekFailed;
  position_ = target;
  return kZelError_None;
}

ZelError CZelMemoryStream::GetPosition(uint64_t* position) {
  if (!position) return kZelError_NullPointer;
  *position = position_;
  return kZelError_None;
}

ZelError CZelMemoryStream::GetLength(uint64_t* length) {
  if (!length) return kZelError_NullPointer;
  *length = size_;
  return kZelError_None;
}
