// How wide text becomes the bytes of a system call, and back.
// Come here for file names and environment values; nothing else converts text for the system.
#pragma once

#include <string>
#include <string_view>

namespace zel::os {

// Bytes that are not UTF-8 travel as U+DC80..U+DCFF, so every name that a folder walk finds can be opened again.
std::u16string WideFromBytes(std::string_view bytes);
std::string BytesFromWide(std::u16string_view wide);

}  // namespace zel::os
