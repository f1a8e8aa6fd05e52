// Steps that the engine does not have yet. Each has a stand-in in the graphs, with the kind and the weight of the real
// one: it hands its picture on while the settings behind it are neutral or as shot, and answers 7 when somebody changed
// them, so that no picture lacks what was asked for. The list shrinks until it is gone.
#pragma once

#include "pipeline/step_catalogue.h"

namespace zel {

ZelRef<CZelBaseProc> MakeStandIn(GraphStep step, const ZelRef<CZelPropertyServer>& run,
                                 const CZelProcScaleMul* scale = nullptr);

// Whether a picture is right without the step behind this setting. Numbers up to `strongest` count as neutral.
bool IsNeutralOrAsShot(CZelPropertyServer& run, ZelPropertyID id, double strongest = 0);

}  // namespace zel
