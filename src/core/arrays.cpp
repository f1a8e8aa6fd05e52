/*
 * Stores an array as a 32-bit count and its raw elements, and reads it back through a callback, so
 * that one routine serves different element types.
 */
#include "core/arrays.h"

namespace zel::detail {

ZelError WriteElements(CZelStream& stream, const void* elements, uint32_t count, size_t elementSize) {
  OpenScope open(stream);
  uint8_t stored[4];
  StoreAs<uint32_t>(stored, count);
  Check(WriteExactly(stream, sizeof stored, stored));
  return count == 0 ? kZelError_None : WriteExactly(stream, uint64_t{count} * elementSize, elements);
}

// The element is a single slot that the next read overwrites, so append has to copy it. Elements
// added before a failed read stay in the array.
ZelError ReadElements(CZelStream& stream, void* element, size_t elementSize, void (*append)(void*), void* array) {
  return Guarded([&]() -> ZelError {
    OpenScope open(stream);
    uint8_t stored[4];
    Check(ReadExactly(stream, sizeof stored, stored));
    for (auto count = LoadAs<uint32_t>(stored); count > 0; --count) {
      Check(ReadExactly(stream, elementSize, element));
      append(array);
    }
    return kZelError_None;
  });
}

}  // namespace zel::detail

zel::ZelRef<CZelObject> CZelFaceInfoArray::Clone() const {
  auto clone = zel::MakeZel<CZelFaceInfoArray>();
  clone->items_ = items_;
  return clone;
}
