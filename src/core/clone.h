// Copies of objects that keep their type.
#pragma once

#include <concepts>

#include "core/object.h"

namespace zel {

// Null for an object that cannot be cloned.
template <std::derived_from<CZelObject> T>
ZelRef<T> CloneOf(const T& object) {
  const ZelRef<CZelObject> copy = object.Clone();
  return ZelRef<T>::Retain(As<T>(copy.get()));
}

template <class T>
ZelRef<T> CloneOf(const ZelRef<T>& object) {
  return object ? CloneOf(*object) : nullptr;
}

}  // namespace zel
