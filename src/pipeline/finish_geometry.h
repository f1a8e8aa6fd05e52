// What follows the colours: the picture is freed from lens distortion, turned upright, and the retouching in the
// photo's settings is played again.
#pragma once

#include "base/geometry.h"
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

bool IsWholePictureAsked(CZelPropertyServer& run);
// Where the developed picture begins in the coordinates of the run's histories.
Point ScaledCornerOf(const RunValues& values);

}  // namespace zel

class CZelPartAdjustmentApplyer;
// Leaves a picture of 16 bits; 96 without one. `reduced` is the same picture without moire, or null. One `applyer`
// serves all pictures of a request.
ZelError ZelReplayPartAdjustments(const zel::ZelRef<CZelPropertyServer>& run, zel::ZelRef<CZelImage>& image,
                                  CZelImage* reduced, CZelPartAdjustmentApplyer& applyer);
// `rect` is the area of the source that the picture shows. Only full views have such data.
ZelError ZelReplayDustDeleteData(const zel::ZelRef<CZelPropertyServer>& run, zel::ZelRef<CZelImage>& image,
                                 const tagZelFRect& rect);
