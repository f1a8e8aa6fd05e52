// Runs one request for a picture: builds what it is developed with, has a develop server develop it, and takes what the
// run learnt back into the photo.
#pragma once

#include "imageserver/develop/develop_parameters.h"

namespace zel {

// `request.info` is required. `output` is empty on failure.
ZelError RunDevelopPipeline(CZelImageServer& server, ZelDevelopRequest request, ZelRef<CZelImage>& output);

// The same with all that comes before it, from decoding on (process_image.cpp). `request.info` may be null.
ZelError RunProcessImage(CZelImageServer& server, const ZelDevelopRequest& request, ZelRef<CZelImage>& output);

// The layers that a request is developed with. For the duration of the lock.
ZelLayers LayersOf(const PhotoLayers& server, const ZelDevelopRequest& request);
// The size of the full view with these; 13 for a photo without any.
tagZelSize FullViewSize(const ZelLayers& layers);
// Below 0: automatic.
int32_t ThreadCountOf(const CZelProcessImageInfo& info);

}  // namespace zel
