// The record of tag 0x4033: how one lens deviates from its design, as it was measured when it was made.
#pragma once

#include "base/bytes.h"
#include "lens/debug_config.h"
#include "lens/lens_records.h"

namespace zel {

// False for a record that is too short; the correction is then not written.
bool DecodeLensManufactData(ByteView record, ZelLensManuCorrection* out);
// Values that a lens developer set take the place of the recorded ones.
void ApplyManufacturingOverrides(const ZelLensDebugSettings& settings, ZelLensManuCorrection* out);

}  // namespace zel
