// The text of lens parameters that comes with the lens resources, read into the table that the engine keeps of them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "ZelCore.h"

namespace zel {

// Fills the cleared table of kZelLensParameterTableSize bytes. 39 for a text that does not parse; what was read before
// the fault stays in the table.
ZelError ReadCvxLensParams(std::string_view text, std::span<uint8_t> table);

struct ZelCvxLensParams {
  uint32_t lensId, restorationLensId;
  double Gwmax = 2.3, Gwmin = 1.2, lowMTF1 = 0.15, lowFrequencyThreshold = 0.45, aRatio = 1.0, lowN = 0.0;
  double gainThreshold = 1.0, ampMShift = 0.0;
  double vignettingGain = 100.0;  // percent
};
// What the table says about a lens. Whatever it does not name has the value above.
ZelCvxLensParams FindCvxLensParams(std::span<const uint8_t> table, uint32_t lensId);

}  // namespace zel
