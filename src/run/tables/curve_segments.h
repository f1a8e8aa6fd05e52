// The curve of the automatic brightness as gains by light, for cameras whose RAW data go through the KTO step:
// kZelPropertyRunCurveSegments1, and for the newer ones kZelPropertyRunCurveSegments2.
#pragma once

#include "colour/looks/model_tables.h"
#include "run/process_data.h"

namespace zel {

// The tone table of the run, where it has one by now, tells the light behind each level.
void StoreCurveSegments(CZelProcessData& process, ICZelPropertyContainer& source, ModelTableRequest request);

}  // namespace zel
