// What follows the colours: the picture is freed from lens distortion, turned upright, and the retouching in the
// photo's settings is played again. Each answers the picture that it was given, or a new one in its place.
#pragma once

#include "base/geometry.h"
#include "image/image.h"
#include "run/property_server.h"

namespace zel {

ZelRef<CZelImage> CorrectDistortionAndRotate(const ZelRef<CZelPropertyServer>& run, ZelRef<CZelImage> image);

// Whether stamps, part adjustments or dust deletion of the settings count for this run.
bool HasActiveCopyStamps(CZelPropertyServer& run);
bool HasActivePartAdjustments(CZelPropertyServer& run);
bool HasActiveDustDeletion(CZelPropertyServer& run);

bool IsWholePictureAsked(CZelPropertyServer& run);
// Where the developed picture begins in the coordinates of the run's histories.
Point ScaledCornerOf(const RunValues& values);

}  // namespace zel

class CZelPartAdjustmentApplyer;
// A picture of 16 bits. `reduced` is the same picture without moire, or null. One `applyer` serves all pictures of a
// request.
zel::ZelRef<CZelImage> ZelReplayPartAdjustments(const zel::ZelRef<CZelPropertyServer>& run,
                                                zel::ZelRef<CZelImage> image, CZelImage* reduced,
                                                CZelPartAdjustmentApplyer& applyer);
// Only full views have such data.
zel::ZelRef<CZelImage> ZelReplayDustDeleteData(const zel::ZelRef<CZelPropertyServer>& run,
                                               zel::ZelRef<CZelImage> image);
