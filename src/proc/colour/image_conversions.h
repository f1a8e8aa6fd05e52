// What can be done with the colours of a developed picture after the fact, in place: matching it to a device, proofing,
// another colour space, and an ordinary picture from one in HDR process mode. On failure the picture is as it was.
#pragma once

#include <cstdint>
#include <string_view>

#include "image/image.h"

namespace zel {

// Matches the picture to a device or monitor profile; sRGB takes the place of a profile that cannot be read.
// `selector`: 0 for a device, 1 for a monitor. Pictures in HDR process mode and those without a colour space stay as
// they are.
ZelError ApplyOutputProfile(CZelImage& image, uint32_t intent, std::u16string_view path, uint32_t selector);
ZelError ApplySimulationProfile(CZelImage& image, uint32_t intent, std::u16string_view path);

// To a working space (1 to 5, 32), or by formula: 80 turns wide primaries into those of sRGB, 81 re-codes through luma
// and colour differences. The formulas leave the recorded colour space alone.
inline constexpr uint32_t kColourFormula_Primaries = 80, kColourFormula_Differences = 81;
ZelError ConvertColorSpace(CZelImage& image, uint32_t target);

// Only from HDR process mode (1) to an ordinary picture (0).
ZelError ConvertHDRProcessMode(CZelImage* image, uint32_t target);

}  // namespace zel
