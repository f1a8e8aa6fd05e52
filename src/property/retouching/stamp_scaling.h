// Retouching edits carried over to the same picture at another size.
#pragma once

#include "property/retouching/stamp_history.h"

// Points, brushes and masks of a record for a picture whose sides are `factor` times as long.
void ScaleStampRecord(CCopyStampInfo& record, double factor);
// A new history of the same kind with all records, also those that could be redone, for a picture of `imageSize`.
zel::ZelRef<CZelCopyStampHistoryData> ScaleStampHistory(const CZelCopyStampHistoryData& history,
                                                        const tagZelSize& imageSize);
