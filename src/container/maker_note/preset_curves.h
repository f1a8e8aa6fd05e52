// The curves of a Lookset as the camera records them: one block of many versions, or a value of their own.
#pragma once

#include "container/maker_note/conversion.h"

namespace zel {

inline constexpr uint32_t kFirstPresetBlock = 0x10000000;  // the oldest version

// Stores the curves and what stands beside them; nothing when the block is shorter than its version needs.
void TakePresetCurves(MakerNote& note, ByteView block);

}  // namespace zel
