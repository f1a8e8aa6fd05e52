// The three planes that the filters of finished pictures work on.
#pragma once

#include <array>

#include "base/plane.h"

namespace zel {

template <class T>
using ColourPlanes = std::array<Plane<T>, 3>;  // red, green, blue

}  // namespace zel
