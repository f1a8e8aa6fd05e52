// Gives every property id its type and size, and ids that carry a C++ type: Property<double> refuses an id that does
// not hold a double when it is compiled.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <type_traits>

#include "ZelCore.h"

namespace zel {

struct PropertyType {
  ZelPropertyID id;
  uint8_t valueType;  // 0: no stored value has this id
  uint32_t bytes;     // 0: varies
};

inline constexpr PropertyType kPropertyTypes[] = {
#include "core/property_table.inc"
};
static_assert(std::is_sorted(std::begin(kPropertyTypes), std::end(kPropertyTypes),
                             [](const PropertyType& a, const PropertyType& b) { return a.id < b.id; }));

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

// Older clangs crash on temporaries that are made so; there a wrong type throws instead of not compiling.
#if defined(__clang__) && __clang_major__ < 17
#define ZEL_CONSTEVAL constexpr
#else
#define ZEL_CONSTEVAL consteval
#endif

// Property<double> LuminanceNoiseReduction{kZelPropertyLuminanceNoiseReduction};
template <class T>
struct Property {
  using Value = T;
  ZelPropertyID id;
  ZEL_CONSTEVAL explicit Property(ZelPropertyID wanted) : id(wanted) {
    const size_t type = PropertyTypeIndex(wanted);  // an index: sanitizers refuse to compare pointers here
    if (type == std::size(kPropertyTypes) ||
        !HoldsValueType<T>(kPropertyTypes[type].valueType, kPropertyTypes[type].bytes))
      throw "this property does not hold such a value";
  }
};

}  // namespace zel
