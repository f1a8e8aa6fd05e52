// What the files of this library share: the loop over the rows of a plane, and the centre of a side.
#pragma once

#include <cstdint>

#include "base/parallel.h"

namespace zel::stacking {

constexpr double CentreOf(int64_t side) { return static_cast<double>(side - 1) / 2; }

}  // namespace zel::stacking
