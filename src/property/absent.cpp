// What is not built yet in this room, with the answers of a missing service.
#include "property/debug_override.h"

std::optional<uint32_t> zel::ForcedRestorationState() { return std::nullopt; }
