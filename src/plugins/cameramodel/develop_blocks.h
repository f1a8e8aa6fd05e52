// What a neutral camera tells about developing its RAW files: blocks of numbers, little-endian, that leave colours as
// the sensor saw them.
#pragma once

#include <cstdint>
#include <vector>

// Empty for a property that is no such block. `modelId`: some curves have another form for newer cameras.
std::vector<uint8_t> NeutralDevelopBlock(uint32_t property, uint32_t modelId);
// 0 for a property that is no such block.
uint32_t NeutralDevelopBlockSize(uint32_t property);
