#include "step/band.h"

#include <algorithm>

#include "base/parallel.h"
#include "step/step.h"

namespace zel {
namespace {

// Even, so that every band starts at an even row of a colour-filter mosaic.
int64_t Margin(int32_t filter) { return (filter / 2 + 1) & ~1; }

}  // namespace

BandPlan PlanBands(Size output, const BandRules& rules, int32_t workers) {
  const int64_t marginX = Margin(rules.filterWidth), marginY = Margin(rules.filterHeight);
  BandPlan plan;
  plan.work = {marginX, marginY, std::max<int64_t>(output.width - 2 * marginX, 0),
               std::max<int64_t>(output.height - 2 * marginY, 0)};
  const int64_t rows = plan.work.height;
  plan.height = static_cast<int32_t>(rows);
  if (!rules.banding) return plan;

  int64_t count = ZelClampBandCount(workers, rules.filterHeight, plan.height);
  if (count <= 1 || rows <= 2 * count) return plan;
  int64_t height = (rows / count) & ~int64_t{1};
  if (const int64_t multiple = rules.heightMultiple; multiple > 0 && multiple < rows) {
    height = (height + multiple - 1) / multiple * multiple;
    const int64_t wanted = count;
    while (height * count > rows) --count;
    if (count <= 1)
      return plan;
    else if (count < wanted && height * count < rows)
      ++count;  // the rest is a band of its own, smaller than the others
  }
  plan.count = static_cast<int32_t>(count);
  plan.height = static_cast<int32_t>(height);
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
