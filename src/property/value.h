// The value of one setting: a number or small record held in place, a block of bytes, or an object. Copies share blocks
// and objects until one side edits, so a recipe is copied without copying what it holds.
// Containers keep these; everybody else reads and writes settings through a container.
#pragma once

#include <cstdint>
#include <memory>

#include "ZelCore.h"
#include "core/object.h"

class CZelAnyValue;

namespace zel {

// Makes the value of property `id` from these bytes; its type is always the one of the property table. For an id that
// holds an object `data` is that object, which is cloned, and the size does not count. Answers 3 where the id can hold
// no value and 100 for fewer bytes than the number has; `value` is then unchanged. Lack of memory is thrown: so it is
// not lost where a caller does not look at the answer.
ZelError CreatePropertyValue(ZelPropertyID id, uint64_t size, const void* data, CZelAnyValue& value);

// The value type code of an id, 0 where no value can have it.
uint32_t ZelGetPropertyValueType(ZelPropertyID id);

}  // namespace zel

class CZelAnyValue {
 public:
  static constexpr uint32_t kVariableBlock = 253;  // a read into a smaller buffer gets the first part of it
  static constexpr uint32_t kObject = 254;

  // No value.
  CZelAnyValue() = default;
  CZelAnyValue(const CZelAnyValue& other);
  CZelAnyValue(CZelAnyValue&&) = default;
  CZelAnyValue& operator=(const CZelAnyValue& other) { return *this = CZelAnyValue(other); }
  CZelAnyValue& operator=(CZelAnyValue&&) = default;
  // Takes the object over; callers that keep it hand in a clone.
  static CZelAnyValue OfObject(zel::ZelRef<CZelObject> object);

  explicit operator bool() const { return type_ != 0; }
  bool IsObject() const { return type_ == kObject; }
  uint32_t type() const { return type_; }
  uint32_t size() const { return size_; }

  // The bytes, or the object of an object value; null where there are none.
  const void* data() const;
  CZelObject* object() const { return object_.get(); }
  // The same for changing it in place: what is shared with another copy is copied first. Blocks are at least as long as
  // the record that belongs to their id, filled up with zeros. Null where there is nothing; throws without memory.
  void* Edit();
  // The object for a host, who may change it at any time: from now on no copy of this value shares it.
  zel::ZelRef<CZelObject> Lend();

 private:
  friend ZelError zel::CreatePropertyValue(ZelPropertyID, uint64_t, const void*, CZelAnyValue&);

  uint32_t type_ = 0;
  uint32_t size_ = 0;
  uint32_t blockWords_ = 0;            // of the block, which may be longer than the value
  uint64_t number_[2] = {};            // numbers and small records
  std::shared_ptr<uint64_t[]> block_;  // everything longer
  zel::ZelRef<CZelObject> object_;
  bool lent_ = false;
};
