// In which settings two sets differ.
#pragma once

#include <vector>

#include "property/property_container.h"

namespace zel {

// The ids of `a` whose setting differs in `b`. Settings that are off in both do not count, nor those that only one of
// them has, nor those whose values are objects.
std::vector<ZelPropertyID> FindDifferences(CZelPropertyContainer& a, CZelPropertyContainer& b);

}  // namespace zel
