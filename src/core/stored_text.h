// Names as files store them: 8-bit text, perhaps without an end.
#pragma once

#include <string>
#include <string_view>

namespace zel {

// Up to the first zero. Bytes that are not UTF-8 count as Latin-1, so hosts always get valid text.
std::u16string WidenStoredText(std::string_view stored);

}  // namespace zel
