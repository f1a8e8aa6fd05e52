/*
 * Cuts the rows of a step into bands for the workers and turns the row a band has reached into a
 * percentage for the step's relay.
 */
#include "step/band.h"

#include <algorithm>

#include "base/parallel.h"
#include "step/step.h"

namespace zel {

BandPlan PlanBands(Size output, const BandRules& rules, int32_t workers) {
  const int64_t rim = rules.rim;
  BandPlan plan;
  plan.work = {rim, rim, std::max<int64_t>(output.width - 2 * rim, 0), std::max<int64_t>(output.height - 2 * rim, 0)};
  plan.height = static_cast<int32_t>(plan.work.height);
  if (!rules.banding) return plan;
  plan.count = ZelClampBandCount(workers, /*overlapRows=*/1, plan.height);
  // Rounding down to even leaves the rest to the last band: 1005 rows in 4 bands give 250, 250,
  // 250 and 255.
  if (plan.count > 1) plan.height = plan.height / plan.count & ~1;  // every band starts at an even row of a mosaic
  return plan;
}

ZelError Band::ReportPercent(double percent) { return step_.relay_.Update(*this, percent); }

ZelError Band::ReportRow(int32_t row) {
  if (row % 8 != 0) return kZelError_None;
  const double rows = static_cast<double>(rect_.height);
  return ReportPercent(rows <= 1 ? 100.0
                                 : std::clamp((row - static_cast<double>(rect_.y)) * 100 / (rows - 1), 0.0, 100.0));
}

}  // namespace zel
