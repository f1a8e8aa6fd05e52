// CZelData, the block of bytes that tables, profiles and values of varying size travel in. Once it is shared it does
// not change any more.
#pragma once

#include <cstdlib>
#include <memory>
#include <span>

#include "base/bytes.h"
#include "core/object.h"

class CZelData : public CZelObject {
 public:
  static constexpr uint32_t kSizeLimit = 1048576000;  // a blob holds fewer bytes than this
  static constexpr uint16_t kLittleEndian = 0x4949;

  // Cleared bytes. Invalid when the size is 0 or reaches the limit, or when there is no memory.
  explicit CZelData(uint32_t size, uint32_t typeCode = 0, uint16_t byteOrder = kLittleEndian);

  // The same, null when it would be invalid.
  static zel::ZelRef<CZelData> Create(uint32_t size, uint32_t typeCode = 0, uint16_t byteOrder = kLittleEndian);
  // A copy of the bytes, null when there are none or too many.
  static zel::ZelRef<CZelData> CreateFrom(const void* data, uint64_t size, uint32_t typeCode = 0);
  // A valid blob without any bytes.
  static zel::ZelRef<CZelData> CreateEmpty();

  // Four zero bytes follow the data, so that texts in it have an end.
  uint8_t* data() { return block_.get(); }
  const uint8_t* data() const { return block_.get(); }
  uint32_t size() const { return size_; }
  uint32_t typeCode() const { return typeCode_; }
  uint16_t byteOrder() const { return byteOrder_; }
  void SetByteOrder(uint16_t order) { byteOrder_ = order; }
  zel::ByteView view() const { return {data(), size_}; }
  std::span<uint8_t> bytes() { return {data(), size_}; }

  ZelError Allocate(uint32_t size, uint32_t typeCode = 0, uint16_t byteOrder = kLittleEndian);
  // Null data leaves the bytes cleared.
  ZelError SetData(const void* data, uint32_t size, uint32_t typeCode = 0, uint16_t byteOrder = kLittleEndian);

  // A plain blob with the same bytes and no type.
  zel::ZelRef<CZelObject> Clone() const override;
  ZelError Write(CZelStream& stream) override;
  ZelError Read(CZelStream& stream) override;
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;

 private:
  struct Free {
    void operator()(uint8_t* block) const { std::free(block); }
  };
  enum Empty { kEmpty };
  explicit CZelData(Empty) : CZelObject(kZelObjectType_Data) {}
  bool Renew(uint32_t size);

  uint16_t byteOrder_ = kLittleEndian;
  uint32_t size_ = 0;
  uint32_t typeCode_ = 0;
  std::unique_ptr<uint8_t, Free> block_;
};

namespace zel {

// A blob whose elements have this value type.
// An impossible size gives an object that is not valid().
ZelRef<CZelData> CreateTypeData(uint32_t size, uint32_t typeCode, uint16_t byteOrder = CZelData::kLittleEndian);

}  // namespace zel
