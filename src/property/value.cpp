/*
 * Holds the value of one setting as a number kept in place, a shared block of bytes or a
 * reference-counted object, chosen by the type listed for its id. Copies share blocks and objects
 * until Edit gives a value its own before a change. A lent object is the exception: its holder can
 * change it at any time, so copies of the value clone it at once.
 */
#include "property/value.h"

#include <algorithm>
#include <cstring>

#include "core/property_types.h"

using namespace zel;

namespace {

// Bytes of a number or geometric record that is held in place; 0 for every other type.
constexpr uint32_t ElementSize(uint32_t type) {
  switch (type) {
    case 4:
    case 5:
      return 1;
    case 6:
    case 7:
      return 2;
    case 1:
    case 8:
    case 9:
    case 12:
      return 4;
    case 10:
    case 11:
    case 13:
    case 20:
    case 21:
    case 23:
      return 8;
    case 22:
    case 24:
      return 16;
    default:
      return 0;
  }
}

constexpr bool IsBlockType(uint32_t type) {
  return type == 2 || type == 3 || type == 14 || (type >= 30 && type <= 38) || type == 101 || type == 253 ||
         type == 255;
}

// Records are read and changed as structures later, whatever length a file gave them; texts end with a zero character.
size_t BlockCapacity(ZelPropertyID id, uint32_t type, uint64_t size) {
  // A known record gets at least its full length: 12 bytes for one of 20 make 20, which
  // CreatePropertyValue rounds up to 3 words. What lies beyond the data starts as zero.
  const PropertyType* known = FindPropertyType(id);
  const uint64_t text = type == 2 || type == 3 ? 2 : 0;
  return static_cast<size_t>(std::max<uint64_t>(size + text, known ? known->bytes : 0));
}

bool IsOnlyReference(CZelObject& object) {
  // Retain returns the new count, so 2 means the caller's reference and this one.
  const uint32_t count = object.Retain();
  object.Release();
  return count == 2;
}

ZelRef<CZelObject> CloneOf(const CZelObject& object) {
  auto clone = object.Clone();
  if (!clone) throw CZelException(kZelError_OutOfMemory);
  return clone;
}

}  // namespace

CZelAnyValue CZelAnyValue::OfObject(ZelRef<CZelObject> object) {
  CZelAnyValue value;
  value.type_ = kObject;
  value.object_ = std::move(object);
  return value;
}

const void* CZelAnyValue::data() const {
  // An empty block gives null although it may have memory behind it.
  if (!type_ || (block_ && !size_)) return nullptr;
  if (IsObject()) return object();
  return block_ ? block_.get() : number_;
}

CZelAnyValue::CZelAnyValue(const CZelAnyValue& other)
    : type_(other.type_),
      size_(other.size_),
      blockWords_(other.blockWords_),
      number_{other.number_[0], other.number_[1]},
      block_(other.block_),
      object_(other.lent_ && other.object_ ? CloneOf(*other.object_) : other.object_) {}

ZelRef<CZelObject> CZelAnyValue::Lend() {
  // Has to come before the mark: once lent_ is set, Edit no longer clones, and an object still
  // shared would change under other values.
  Edit();
  lent_ = true;
  return object_;
}

void* CZelAnyValue::Edit() {
  if (block_.use_count() > 1) {
    // Takes the spare words too, so the copy keeps the capacity set at creation.
    auto own = std::make_shared<uint64_t[]>(blockWords_);
    std::copy_n(block_.get(), blockWords_, own.get());
    block_ = std::move(own);
  } else {
    // Another thread may have copied the block until just now. Only taking a reference makes sure that it is done.
    const auto reference = block_;
  }
  // A lent object is not cloned, or its holder would go on changing one that this value has
  // dropped.
  if (object_ && !lent_ && !IsOnlyReference(*object_)) object_ = CloneOf(*object_);
  return const_cast<void*>(data());
}

uint32_t zel::ZelGetPropertyValueType(ZelPropertyID id) {
  const PropertyType* type = FindPropertyType(id);
  return type ? type->valueType : 0;
}

ZelError zel::CreatePropertyValue(ZelPropertyID id, uint64_t size, const void* data, CZelAnyValue& value) {
  if (!data) return kZelError_OutOfMemory;
  const uint32_t type = ZelGetPropertyValueType(id);
  // Built aside, so that a failure leaves `value` as it was.
  CZelAnyValue made;
  made.type_ = type;
  if (const uint32_t element = ElementSize(type)) {
    if (size < element) return kZelError_SizeMismatch;
    made.size_ = element;
    std::memcpy(made.number_, data, element);
  } else if (IsBlockType(type)) {
    if (size > UINT32_MAX) return kZelError_OutOfMemory;
    made.size_ = static_cast<uint32_t>(size);
    made.blockWords_ = static_cast<uint32_t>((BlockCapacity(id, type, size) + 7) / 8);
    made.block_ = std::make_shared<uint64_t[]>(made.blockWords_);
    std::memcpy(made.block_.get(), data, size);
  } else if (type == CZelAnyValue::kObject) {
    auto clone = static_cast<const CZelObject*>(data)->Clone();
    if (!clone) return kZelError_OutOfMemory;
    made = CZelAnyValue::OfObject(std::move(clone));
  } else {
    return kZelError_OutOfMemory;
  }
  value = std::move(made);
  return kZelError_None;
}
