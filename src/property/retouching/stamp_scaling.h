// Retouching edits carried over to the same picture at another size.
#pragma once

#include "property/retouching/stamp_history.h"

namespace zel {

// The size of a brush in a picture whose sides are `factor` times as long; always even.
uint32_t ScaleBrushSize(uint32_t size, double factor);
// A new history of the same kind with all records, also those that could be redone, for a picture of `imageSize`.
ZelRef<CZelCopyStampHistoryData> ScaleStampHistory(const CZelCopyStampHistoryData& history,
                                                   const tagZelSize& imageSize);

}  // namespace zel
