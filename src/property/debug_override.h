// A switch for tests of the lens-aberration restoration: a file beside the library can force it on or off.
#pragma once

#include <cstdint>
#include <optional>

namespace zel {

// Nothing unless lens diagnostics are switched on and the file says something.
std::optional<uint32_t> ForcedRestorationState();

}  // namespace zel
