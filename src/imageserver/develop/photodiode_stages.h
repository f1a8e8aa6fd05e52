// The two stages between decoding and developing a shot whose settings use its second photodiodes: one measures the
// shot, the other aims the sharpening. Hosts may run them one by one; a request for a picture runs both. Results and
// failures are those of proc/photodiode_operation.h.
#pragma once

#include "imageserver/develop/decode_source.h"

namespace zel {

// The kinds of work that sharpen with the maps which the stages make. The later levels of composites get a picture that
// is sharp already.
constexpr bool UsesPhotodiodeMaps(uint32_t sequence, uint32_t level) {
  if (sequence == kZelProcessSequenceType_ExpComposite || sequence == kZelProcessSequenceType_HDRComposite)
    return level == kZelProcessLV_1st;
  return sequence == kZelProcessSequenceType_Normal || sequence == kZelProcessSequenceType_FastPreview ||
         sequence == kZelProcessSequenceType_FastPreviewForPrint;
}

// `request` tells the settings: its information and its recipe count, nothing else.
ZelRef<CZelImageArray> RunMeasuringStage(PhotoState& photo, const ZelDevelopRequest& request,
                                         const CZelImageArray& inputs);
// The request's information receives the record by which a develop sharpens.
ZelRef<CZelImageArray> RunAimingStage(PhotoState& photo, const ZelDevelopRequest& request,
                                      const CZelImageArray& inputs);

// Both. The maps stay beside a source that is kept, so that a changed setting neither decodes nor measures again.
ZelRef<CZelImageArray> RunBothPhotodiodeStages(PhotoState& photo, const ZelDevelopRequest& request,
                                               const Source& source);

}  // namespace zel
