// Lifts shadows and holds highlights back without flattening what lies in them. As with Durand and Dorsey (2002) the
// picture is split into a base, which alone decides the gain, and the detail on it, which so keeps its contrast.
#pragma once

#include "proc/operations.h"

namespace zel {

// From the doubled luminance of a picture and two coarser copies of it, which are 0 where they do not cover it, to a
// gain for every pixel. 96 for planes of different sizes.
ZelError ShadowHighlightOperation(const OperationCall& call);

// Negative shadows and positive highlights are a matter of the tone tables.
bool AdjustsShadowsOrHighlights(CZelPropertyServer& run);

}  // namespace zel
