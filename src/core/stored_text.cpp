/*
 * Decodes 8-bit names and turns lone low surrogates into Latin-1 characters.
 */
#include "core/stored_text.h"

#include "core/text.h"

namespace zel {

std::u16string WidenStoredText(std::string_view stored) {
  std::u16string wide = Widen(stored.substr(0, stored.find('\0')));
  for (size_t i = 0; i < wide.size(); ++i) {
    const bool paired = i > 0 && wide[i - 1] >= 0xD800 && wide[i - 1] <= 0xDBFF;
    // 0xDCE9 becomes 0xE9; behind a high surrogate it is half of a pair and stays.
    if (!paired && wide[i] >= 0xDC80 && wide[i] <= 0xDCFF) wide[i] &= 0xFF;
  }
  return wide;
}

}  // namespace zel
