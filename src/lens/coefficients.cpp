#include "lens/coefficients.h"

#include <algorithm>

uint32_t SubtractClampU16(uint16_t* values, uint32_t count, uint16_t amount) {
  for (uint32_t i = 0; i < count; ++i) {
    values[i] = std::min<uint16_t>(static_cast<uint16_t>(values[i] - amount), 16384);
  }
  return count != 0;
}
