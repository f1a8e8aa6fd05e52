// The camera model's block for sharpening RAW data as a run uses it, and the tables that are made of its curves.
#pragma once

#include <memory>
#include <span>

#include "camera/sharpening_block.h"
#include "run/property_server.h"

namespace zel {

// The block of the run; its limits are moved where an extended highlight range is in use. Throws 13 without one.
std::unique_ptr<const ZelSharpeningBlock> LoadSharpParameters(CZelPropertyServer& run);

void BuildSharpGainCurve(std::span<int32_t> table, const ZelSharpGainCurve& curve);
void BuildSharpThresholdCurve(const ZelSharpThresholdCurve& curve, std::span<int32_t, 1024> table);

// What a gain curve makes of the part of a value that exceeds the threshold, with the sign of the value.
inline int32_t LookupCoredValue(int32_t value, std::span<const int32_t, 65536> curve, int32_t threshold) {
  const int64_t beyond = (value > 0 ? int64_t{value} : -int64_t{value}) - threshold;
  const int32_t found = curve[static_cast<size_t>(std::clamp<int64_t>(beyond, 0, 65535))];
  return value > 0 ? found : -found;
}

// False for a block that cannot correct any pixel, as that of strength 0.
bool HasSharpeningWork(const ZelSharpeningBlock& block);

}  // namespace zel
