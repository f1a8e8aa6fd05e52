/*
 * Makes, fills, copies and stores blocks of bytes. Memory comes from Renew, which sets block and
 * size together, so that a failed allocation leaves an empty blob. The constructor reports failure
 * by making the object invalid, and Create turns that into null. The size limit is checked by the
 * callers of Renew, not in it; Clone and Read go without it.
 */
#include "core/blob.h"

#include <cstring>

#include "core/stream.h"

using namespace zel;

CZelData::CZelData(uint32_t size, uint32_t typeCode, uint16_t byteOrder)
    : CZelObject(kZelObjectType_Data), byteOrder_(byteOrder), typeCode_(typeCode) {
  if (size == 0 || size >= kSizeLimit || !Renew(size)) Invalidate();
}

ZelRef<CZelData> CZelData::Create(uint32_t size, uint32_t typeCode, uint16_t byteOrder) {
  auto blob = ZelRef<CZelData>::Adopt(new CZelData(size, typeCode, byteOrder));
  return blob->valid() ? blob : nullptr;
}

ZelRef<CZelData> CZelData::CreateFrom(const void* data, uint64_t size, uint32_t typeCode) {
  // Checked before the cast to 32 bits, which would turn 4294967301 bytes into 5.
  if (size >= kSizeLimit) return nullptr;
  auto blob = Create(static_cast<uint32_t>(size), typeCode);
  if (blob && data) std::memcpy(blob->data(), data, size);
  return blob;
}

ZelRef<CZelData> CZelData::CreateEmpty() { return ZelRef<CZelData>::Adopt(new CZelData(kEmpty)); }

// Any size that memory allows; the callers know their limits. An empty blob when there is none.
bool CZelData::Renew(uint32_t size) {
  // Widened to size_t before the 4 end bytes are added, so that on 64-bit systems a size near the
  // 32-bit maximum does not wrap to a tiny block.
  block_.reset(static_cast<uint8_t*>(std::calloc(size_t{size} + 4, 1)));
  size_ = block_ ? size : 0;
  return block_ != nullptr;
}

ZelError CZelData::Allocate(uint32_t size, uint32_t typeCode, uint16_t byteOrder) {
  byteOrder_ = byteOrder;
  typeCode_ = typeCode;
  size_ = 0;
  if (size == 0) return kZelError_None;
  block_.reset();
  // On failure the blob is empty but already has the new type code and byte order.
  return size < kSizeLimit && Renew(size) ? kZelError_None : kZelError_OutOfMemory;
}

ZelError CZelData::SetData(const void* data, uint32_t size, uint32_t typeCode, uint16_t byteOrder) {
  if (size == 0) return kZelError_NullPointer;
  // Holding the old block until the function returns keeps such data readable during the copy.
  const auto old = std::move(block_);  // the new data may lie in it
  if (const ZelError error = Allocate(size, typeCode, byteOrder); error != kZelError_None) return error;
  if (data) std::memcpy(block_.get(), data, size);
  return kZelError_None;
}

ZelRef<CZelObject> CZelData::Clone() const {
  auto clone = CreateEmpty();
  // Renew(0) would also succeed, but there would be nothing to copy.
  if (size_ == 0) return clone;
  if (!clone->Renew(size_)) return nullptr;
  std::memcpy(clone->data(), data(), size_);
  return clone;
}

ZelError CZelData::Write(CZelStream& stream) {
  OpenScope open(stream);
  uint8_t head[8];
  StoreAs<uint32_t>(head, size_);
  StoreAs<uint32_t>(head + 4, typeCode_);
  // An empty blob is stored as its size alone, without a type code: 4 bytes, against 18 for a blob
  // of 10 bytes. Read has to stop at the same place.
  Check(WriteExactly(stream, size_ == 0 ? 4 : 8, head));
  return size_ == 0 ? kZelError_None : WriteExactly(stream, size_, data());
}

ZelError CZelData::Read(CZelStream& stream) {
  // Emptied first, so a failed read never leaves the old bytes behind.
  block_.reset();
  size_ = 0;
  return Guarded([&]() -> ZelError {
    OpenScope open(stream);
    uint8_t word[4];
    Check(ReadExactly(stream, 4, word));
    const auto size = LoadAs<uint32_t>(word);
    if (size == 0) return kZelError_None;
    Check(ReadExactly(stream, 4, word));

    // The size comes from outside: nothing is allocated before the stream was seen to hold that much.
    uint64_t position = 0, length = 0;
    Check(stream.GetPosition(&position));
    Check(stream.GetLength(&length));
    // Subtracting avoids an overflow of position + size. At position 8 of 20 bytes, a size of 12
    // passes and 13 does not.
    if (length < position || length - position < size) return kZelError_ShortRead;
    if (!Renew(size)) return kZelError_OutOfMemory;
    if (const ZelError error = ReadExactly(stream, size, data()); error != kZelError_None) {
      block_.reset();
      size_ = 0;
      return error;
    }
    // The word now holds the type code from the second read. It is taken over last, so a failure
    // keeps the old one.
    typeCode_ = LoadAs<uint32_t>(word);
    return kZelError_None;
  });
}

ZelError CZelData::GetPropertySize(ZelPropertyID, uint32_t, uint32_t* valueType, uint32_t* size) {
  if (valueType) *valueType = typeCode_;
  if (size) *size = size_;
  return kZelError_None;
}

ZelError CZelData::GetPropertyData(ZelPropertyID, uint32_t, uint32_t size, void* data) {
  // A larger buffer is fine, and its rest stays untouched. An empty blob also accepts null data,
  // since the size is looked at first.
  if (size < size_) return kZelError_SizeMismatch;
  if (size_ == 0) return kZelError_None;
  if (!data) return kZelError_NullPointer;
  std::memcpy(data, block_.get(), size_);
  return kZelError_None;
}

ZelRef<CZelData> zel::CreateTypeData(uint32_t size, uint32_t typeCode, uint16_t byteOrder) {
  return ZelRef<CZelData>::Adopt(new CZelData(size, typeCode, byteOrder));
}
