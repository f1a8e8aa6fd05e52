// Steps that the chains call for and that the engine does not have yet. This list shrinks until it is gone.
#pragma once

#include "run/property_server.h"

namespace zel {

enum class MissingStep { Sharpness, JpegNoiseReduction, ColorMoireReduction, LensCorrection };

// 0 when the settings behind the step are neutral or as shot: the picture is right without it. Else 7.
ZelError LeaveOut(CZelPropertyServer& run, MissingStep step);

}  // namespace zel
