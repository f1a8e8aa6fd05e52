// Gives every property id its type and size, and names those that hold one value with their C++ type:
// run.GetOr(prop::Saturation, 100) answers a double, and a value of another kind does not compile.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <type_traits>

#include "ZelCore.h"

namespace zel {

// What stands for "none of them" where a value tells one of several: a Lookset, a colour space, a strength.
inline constexpr uint32_t kNoValue = 0xFFFFFFFF;

struct PropertyType {
  ZelPropertyID id;
  uint8_t valueType;  // 0: no stored value has this id
  uint32_t bytes;     // 0: varies
};

inline constexpr PropertyType kPropertyTypes[] = {
#define ZEL_VALUE(name, Type, code, ...) {kZelProperty##name, code, sizeof(Type)},
#define ZEL_BLOCK(name, code, bytes, ...) {kZelProperty##name, code, bytes},
#include "core/property_table.inc"
#undef ZEL_VALUE
#undef ZEL_BLOCK
};

// The place of an id in the table, or its length.
constexpr size_t PropertyTypeIndex(ZelPropertyID id) {
  const auto* found = std::lower_bound(std::begin(kPropertyTypes), std::end(kPropertyTypes), id,
                                       [](const PropertyType& a, ZelPropertyID b) { return a.id < b; });
  return found != std::end(kPropertyTypes) && found->id == id ? found - kPropertyTypes : std::size(kPropertyTypes);
}

constexpr const PropertyType* FindPropertyType(ZelPropertyID id) {
  const size_t index = PropertyTypeIndex(id);
  return index < std::size(kPropertyTypes) ? kPropertyTypes + index : nullptr;
}

// The value type codes whose values are a T.
template <class T>
constexpr bool HoldsValueType(uint8_t code, uint32_t bytes) {
  if constexpr (std::is_same_v<T, double>) return code == 13;
  if constexpr (std::is_same_v<T, float>) return code == 12;
  if constexpr (std::is_same_v<T, int32_t>) return code == 1 || code == 8;
  if constexpr (std::is_same_v<T, uint32_t>) return code == 9 || code == 1 || code == 8 || (code == 0 && bytes == 4);
  if constexpr (std::is_same_v<T, int64_t>) return code == 10;
  if constexpr (std::is_same_v<T, uint64_t>) return code == 11;
  if constexpr (std::is_same_v<T, int16_t>) return code == 6;
  if constexpr (std::is_same_v<T, uint16_t>) return code == 7;
  if constexpr (std::is_same_v<T, int8_t>) return code == 4;
  if constexpr (std::is_same_v<T, uint8_t>) return code == 5;
  if constexpr (std::is_same_v<T, tagZelRational>) return code == 20;
  if constexpr (std::is_same_v<T, tagZelPoint>) return code == 21;
  if constexpr (std::is_same_v<T, tagZelFPoint>) return code == 22;
  if constexpr (std::is_same_v<T, tagZelSize>) return code == 23;
  if constexpr (std::is_same_v<T, tagZelRect>) return code == 24;
  return std::is_class_v<T> && (bytes == 0 || sizeof(T) == bytes);  // records of a fixed size
}

// An id that knows what it holds. It stands wherever a plain id is asked for.
template <class T>
struct Property {
  ZelPropertyID id;

  constexpr operator ZelPropertyID() const { return id; }
  // The same setting as the camera recorded it, and its system-wide value.
  constexpr Property AtCapture() const { return {id | kZelPropertyIDAtCaptureFlag}; }
  constexpr Property System() const { return {id | kZelPropertyIDSystemFlag}; }
};

// Names a property that holds a record; for the header that defines the record.
template <class T, ZelPropertyID id>
constexpr Property<T> RecordProperty() {
  static_assert(kPropertyTypes[PropertyTypeIndex(id)].bytes == sizeof(T), "this property does not hold such a record");
  return {id};
}

namespace prop {
#define ZEL_VALUE(name, Type, code, ...) inline constexpr Property<Type> name{kZelProperty##name};
#define ZEL_BLOCK(name, code, bytes, ...)
#include "core/property_table.inc"
#undef ZEL_VALUE
#undef ZEL_BLOCK

// The size of each picture in the file; the index says which steps count (ZelSizeIndex).
inline constexpr auto TrimmedSize = RecordProperty<tagZelSize, kZelPropertyTrimmedSize>();
inline constexpr auto ThumbnailSize = RecordProperty<tagZelSize, kZelPropertyThumbnailSize>();
inline constexpr auto PreviewSize = RecordProperty<tagZelSize, kZelPropertyPreviewSize>();
inline constexpr auto DCFThumbnailSize = RecordProperty<tagZelSize, kZelPropertyDCFThumbnailSize>();
inline constexpr auto TrimRect = RecordProperty<tagZelRect, kZelPropertyTrimRect>();
inline constexpr auto DistortionScale = RecordProperty<double, kZelPropertyDistortionScale>();
inline constexpr auto RunRestorationProfileRadius = RecordProperty<double, kZelPropertyRunRestorationProfileRadius>();
inline constexpr auto ToneCurveSet = RecordProperty<ZelToneCurveSet, kZelPropertyToneCurveSet>();
}  // namespace prop

}  // namespace zel
