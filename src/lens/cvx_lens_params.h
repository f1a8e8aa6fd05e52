// The text of lens parameters that comes with the lens resources, read into the table that the engine keeps of them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "ZelCore.h"

// Fills the cleared table of kZelLensParameterTableSize bytes. 39 for a text that does not parse; what was read before
// the fault stays in the table.
ZelError ReadCvxLensParams(std::string_view text, std::span<uint8_t> table);
