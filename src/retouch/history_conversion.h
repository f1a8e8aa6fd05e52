// Stored histories in the coordinates of one picture: what develops play and editing servers go on from. Each result is
// a history of its own, whose converted records remember what they were made from. All throw 3 for a history that
// would take too long.
#pragma once

#include "property/retouching/stamp_history.h"
#include "retouch/coordinate_converter.h"

enum class ZelDustRepairs { Kept, LeftOut };

namespace zel {

ZelRef<CZelCopyStampHistoryData> ConvertCopyStampHistory(const CZelCopyStampHistoryData& stored,
                                                         CZelCopyStampCoordinateAxisConverter& converter,
                                                         ZelDustRepairs repairs = ZelDustRepairs::Kept);

// Dust lies on the sensor and is repaired before the picture is turned, so only the scale counts.
ZelRef<CZelCopyStampHistoryData> ConvertDustDeleteHistory(const CZelCopyStampHistoryData& stored,
                                                          CZelCopyStampCoordinateAxisConverter& converter);

ZelRef<CZelPartAdjustmentHistoryData> ConvertPartAdjustmentHistory(const CZelPartAdjustmentHistoryData& stored,
                                                                   CZelCopyStampCoordinateAxisConverter& converter);

}  // namespace zel
