// Many entries of a table at once, for kernels that work out the places in vectors first. A look-up inside such a loop
// costs twice as much: the compiler takes the vectors apart for it and puts them together again.
#pragma once

#include <cstdint>

namespace zel {

// Replaces each place, which is not negative, by the entry there.
void LookUp(const int32_t* table, int32_t* places, int32_t count);
void LookUp(const uint16_t* table, int32_t* places, int32_t count);

}  // namespace zel
