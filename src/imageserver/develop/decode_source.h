// The picture that the file of a photo holds, as every develop of its full view starts from it. Decoding builds no
// develop parameters: it sees what the file says about itself and the few settings of source_key.h.
#pragma once

#include "imageserver/develop/photo_moment.h"
#include "imageserver/parameters/develop_request.h"
#include "run/property_server.h"

namespace zel {

struct Source {
  ZelRef<CZelImage> picture;  // with the samples of its file; a develop may change it unless it is kept
  // Where it is kept for later requests, if anywhere. What is measured on it can stay beside it.
  std::shared_ptr<const DecodedSource> store;
  std::vector<uint8_t> key;
};

// Of a photo that can be developed; decodes unless an earlier request left the picture. Of `request` its recipes and
// its threads count. `halvings`: how often a JPEG file may be halved on the way.
Source DecodeSource(PhotoMoment& photo, const ZelDevelopRequest& request, const ProgressTarget& progress,
                    uint32_t halvings = 0);

// After a run that failed: the photo tells its host when the RAW data were at fault.
void NoteDecodeFailure(PhotoState& photo, CZelPropertyServer& run);

}  // namespace zel
