/*
 * Maps a property id to a new object of the class that its value needs, by one switch over the
 * ids. Nothing is kept between calls, and each call that finds a case makes a separate object.
 */
#include "property/object_values.h"

#include "core/arrays.h"
#include "core/blob.h"
#include "property/custom_preset.h"
#include "property/retouching/stamp_history.h"

namespace zel {

ZelRef<CZelObject> CreateObjectForProperty(ZelPropertyID id) {
  switch (id) {
    case kZelPropertyCustomLookset:
      return MakeZel<CZelCustomLKData>();

    case kZelPropertyCameraParameterData:
    case kZelPropertyRestorationData:
    case kZelPropertyRestorationAnalysis:
    case kZelPropertyRestorationFilter:
      return CZelData::CreateEmpty();

    // The ids with Run in their name get the same class as their counterparts without it, here and
    // for the part adjustments below.
    case kZelPropertyCopyStampHistory:
    case kZelPropertyDustDeleteHistory:
    case kZelPropertyRunCopyStampHistory:
    case kZelPropertyRunDustDeleteHistory:
      return MakeZel<CZelCopyStampHistoryData>();

    case kZelPropertyFaceInfo:
      return MakeZel<CZelFaceInfoArray>();

    case kZelPropertyPartAdjustmentHistory1:
    case kZelPropertyPartAdjustmentHistory2:
    case kZelPropertyPartAdjustmentHistory3:
    case kZelPropertyPartAdjustmentHistory4:
    case kZelPropertyPartAdjustmentHistory5:
    case kZelPropertyPartAdjustmentHistory6:
    case kZelPropertyRunPartAdjustmentHistory1:
    case kZelPropertyRunPartAdjustmentHistory2:
    case kZelPropertyRunPartAdjustmentHistory3:
    case kZelPropertyRunPartAdjustmentHistory4:
    case kZelPropertyRunPartAdjustmentHistory5:
    case kZelPropertyRunPartAdjustmentHistory6:
      return MakeZel<CZelPartAdjustmentHistoryData>();

    // Null is the normal answer for a property held as bytes, so callers must expect it. A new
    // property that holds an object needs a case above.
    default:
      return nullptr;
  }
}

}  // namespace zel
