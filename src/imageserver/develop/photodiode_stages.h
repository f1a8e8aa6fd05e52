// The two stages between decoding and developing a shot whose settings use its second photodiodes. Hosts may run them
// one by one; a request for a picture runs both. Results and failures are those of proc/photodiode_operation.h.
#pragma once

#include "imageserver/develop/develop_parameters.h"

namespace zel {

// The kinds of work that sharpen with them.
constexpr bool UsesPhotodiodeMaps(uint32_t sequence) {
  return sequence == kZelProcessSequenceType_Normal || sequence == kZelProcessSequenceType_FastPreview ||
         sequence == kZelProcessSequenceType_ExpComposite || sequence == kZelProcessSequenceType_HDRComposite;
}

// `request` tells the settings: its information and its recipe count, nothing else.
ICZelImageServer::Images RunSubEngineDecodeStage(CZelImageServer& server, const ZelDevelopRequest& request,
                                                 const CZelImageArray& inputs);
// The request's information receives the record.
ICZelImageServer::Images RunSubEngineStage(CZelImageServer& server, const ZelDevelopRequest& request,
                                           const CZelImageArray& inputs);

// Both, for `main`, the decoded picture of the photo. Where there is a `store`, the maps stay in it under `key`, so
// that a changed setting neither decodes nor measures again.
ICZelImageServer::Images RunSubEngineStages(CZelImageServer& server, const ZelDevelopRequest& request, CZelImage& main,
                                            const DecodedSource* store, const std::vector<uint8_t>& key);

}  // namespace zel
