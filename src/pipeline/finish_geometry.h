// What follows the colours: the picture is freed from lens distortion, turned upright, and the retouching in the
// photo's settings is played again.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

namespace zel {

// Works on the picture in `image`, which shows `area` of the source; 12 without one.
ZelError CorrectDistortionAndRotate(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage>& image,
                                    const tagZelFRect& area);

// Whether stamps, part adjustments or dust deletion of the settings count for this run.
bool HasActiveCopyStamps(CZelPropertyServer& run);
bool HasActivePartAdjustments(CZelPropertyServer& run);
bool HasActiveDustDeletion(CZelPropertyServer& run);

}  // namespace zel

// 96 without a picture. `mask` may be null.
ZelError ZelReplayPartAdjustments(const zel::ZelRef<CZelPropertyServer>& run, zel::ZelRef<CZelImage>& image,
                                  CZelImage* mask);
// `rect` is the area of the source that the picture shows. Only full views have such data.
ZelError ZelReplayDustDeleteData(const zel::ZelRef<CZelPropertyServer>& run, zel::ZelRef<CZelImage>& image,
                                 const tagZelFRect& rect);
