// What is not built yet in this room, with the answers of a missing service.
#include "property/debug_override.h"
#include "property/recipe.h"

ZelError CZelRecipe::Write(CZelStream&) { return kZelError_NotSupported; }
ZelError CZelRecipe::Read(CZelStream&) { return kZelError_NotSupported; }
ZelError CZelRecipe::GetGroupRecipe(CZelNumberArray&, CZelObject&) { return kZelError_NotSupported; }
std::optional<uint32_t> zel::ForcedRestorationState() { return std::nullopt; }
