// Start of the HEIF library, and the places where a host keeps codec modules of its own. Start-up and the system
// properties come here.
#pragma once

#include <string_view>

namespace zel {

[[nodiscard]] bool StartHeifLibrary();

// A module file, or the folder that holds it, which is tried before the engine's own module. False for an empty path.
[[nodiscard]] bool SetHeifDecoderPath(std::u16string_view path);
[[nodiscard]] bool SetHeifEncoderPath(std::u16string_view path);

}  // namespace zel
