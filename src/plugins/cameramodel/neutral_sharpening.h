// The sharpening of the neutral camera, for the strength, fineness and threshold that a host has set.
#pragma once

#include "plugins/cameramodel/develop_blocks.h"

namespace zel {

// The bytes of a ZelSharpeningBlock.
std::vector<uint8_t> NeutralSharpening(const Shot& shot);

}  // namespace zel
