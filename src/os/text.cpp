/*
 * Converts between UTF-8 and UTF-16 so that any bytes survive the way to wide text and back.
 * Decode accepts only well-formed characters; WideFromBytes turns each byte it refuses into a lone
 * low surrogate, which BytesFromWide turns back into that byte.
 */
#include "os/text.h"

#include <cstdint>

namespace zel::os {
namespace {

constexpr char16_t kEscapedByte = 0xDC00;  // + 0x80..0xFF

bool IsHigh(char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLow(char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

// The length of the well-formed character at the start of the text, 0 when there is none.
int Decode(std::string_view text, char32_t& character) {
  const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
  const uint8_t first = byte(0);
  if (first < 0x80) {
    character = first;
    return 1;
  }
  // 0xC0 and 0xC1 could only begin overlong forms, and 0xF5 upwards would exceed 0x10FFFF.
  const int length = first >= 0xC2 && first < 0xE0   ? 2
                     : first >= 0xE0 && first < 0xF0 ? 3
                     : first >= 0xF0 && first < 0xF5 ? 4
                                                     : 0;
  if (length == 0 || text.size() < static_cast<size_t>(length)) return 0;
  // Leaves the lead byte's own bits: E2 82 AC has length 3, so the mask 0x0F leaves 2, and the
  // loop makes 0x82, then 0x20AC.
  character = first & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    character = character << 6 | (byte(i) & 0x3F);
  }
  // Surrogates are refused so that ED B2 80 cannot pass for the escaped byte 0x80, which is U+DC80
  // too.
  const bool tooShort = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
  const bool surrogate = character >= 0xD800 && character < 0xE000;
  return tooShort || surrogate || character > 0x10FFFF ? 0 : length;
}

void Encode(char32_t character, std::string& out) {
  if (character < 0x80) {
    out += static_cast<char>(character);
    return;
  }
  const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
  constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  out += static_cast<char>(kLead[more] | character >> (6 * more));
  for (int i = more - 1; i >= 0; --i) out += static_cast<char>(0x80 | (character >> (6 * i) & 0x3F));
}

}  // namespace

std::u16string WideFromBytes(std::string_view bytes) {
  std::u16string wide;
  wide.reserve(bytes.size());
  while (!bytes.empty()) {
    char32_t character = 0;
    const int length = Decode(bytes, character);
    if (length == 0) {
      wide += static_cast<char16_t>(kEscapedByte + static_cast<uint8_t>(bytes[0]));
    } else if (character < 0x10000) {
      wide += static_cast<char16_t>(character);
    } else {
      // 0xD7C0 is 0xD800 less 0x10000 >> 10. U+1F600 gives 0xD7C0 + 0x7D = 0xD83D, then 0xDC00 +
      // 0x200 = 0xDE00.
      wide += static_cast<char16_t>(0xD7C0 + (character >> 10));
      wide += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    }
    bytes.remove_prefix(length == 0 ? 1 : static_cast<size_t>(length));
  }
  return wide;
}

std::string BytesFromWide(std::u16string_view wide) {
  std::string bytes;
  bytes.reserve(wide.size());
  for (size_t i = 0; i < wide.size(); ++i) {
    const char16_t unit = wide[i];
    // Pairs are tested first, because their low half may lie in the range of escaped bytes.
    if (IsHigh(unit) && i + 1 < wide.size() && IsLow(wide[i + 1])) {
      Encode(0x10000 + (static_cast<char32_t>(unit - 0xD800) << 10) + (wide[++i] - 0xDC00), bytes);
    } else if (unit >= kEscapedByte + 0x80 && unit <= kEscapedByte + 0xFF) {
      bytes += static_cast<char>(unit - kEscapedByte);
    } else {
      // Other lone surrogates land here too: 0xD800 becomes ED A0 80, which WideFromBytes would
      // return as three escaped bytes.
      Encode(unit, bytes);
    }
  }
  return bytes;
}

}  // namespace zel::os
