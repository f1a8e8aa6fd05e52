/*
 * Replaces places by table entries in one pass, fetching two 32-bit places as one 64-bit word.
 * Both public forms share the template and differ only in the type of entry.
 */
#include "base/look_up.h"

#include <bit>
#include <cstring>

namespace zel {
namespace {

// Loads limit the speed, so one of them fetches two places.
template <class Entry>
void LookUpInPairs(const Entry* table, int32_t* places, int32_t count) {
  // The low half of the word is the first place only in this byte order.
  static_assert(std::endian::native == std::endian::little);
#pragma GCC unroll 8
  for (int32_t i = 0; i + 1 < count; i += 2) {
    uint64_t pair;
    std::memcpy(&pair, places + i, sizeof pair);
    places[i] = table[pair & UINT32_MAX];
    places[i + 1] = table[pair >> 32];
  }
  // The pairs leave the last place of an odd count over.
  if (count % 2 == 1) places[count - 1] = table[places[count - 1]];
}

}  // namespace

void LookUp(const int32_t* table, int32_t* places, int32_t count) { LookUpInPairs(table, places, count); }

void LookUp(const uint16_t* table, int32_t* places, int32_t count) { LookUpInPairs(table, places, count); }

}  // namespace zel
