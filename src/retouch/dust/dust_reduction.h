// Removes single specks of dust: where the user points or the camera's list says, and again from the stored positions
// in every develop. Only the pixels around a spot are ever looked at.
#pragma once

#include <optional>

#include "property/retouching/stamp_history.h"
#include "retouch/dust/dust_log.h"
#include "retouch/work_budget.h"

class CZelCopyStampCoordinateAxisConverter;

namespace zel {

// A repair reads the square of so many times its radius.
inline constexpr int64_t kDustReach = 3;

// Finds the spot within `radius` of the point and repairs it: a dark one in mode 0, a bright one in mode 1. The
// position holds its mask, and `budget` pays for repairing it again. Nothing, and an unchanged picture, when there is
// no spot. `image` is an RgbView16, and `converter` knows its empty corners.
std::optional<CCopyStampPositionInfo> CreateDustReductionPosition(
    CZelImage& image, tagZelPoint point, uint32_t radius, uint32_t mode, WorkBudget& budget,
    const CZelCopyStampCoordinateAxisConverter* converter = nullptr);
// The same for a place of the camera's list, where the dust may be gone or lie on detail.
std::optional<CCopyStampPositionInfo> CreateDustDeletePosition(CZelImage& image, tagZelPoint point, uint32_t radius,
                                                               dust::Log* log);

// A part of the picture that stored positions belong to.
struct ZelDustCanvas {
  CZelImage& image;  // an RgbView16
  Point origin;      // of its valid rectangle
  Size whole;
  const CZelCopyStampCoordinateAxisConverter* converter = nullptr;  // knows the empty corners of the whole
  WorkBudget* budget = nullptr;                                     // for new spots, and the gaps of a lens
};
// For repairing a stored position. Throws 3 also for one that is larger than any speck.
void PayForSpot(WorkBudget& budget, const CCopyStampPositionInfo& position, Size whole);
// Repairs the spot of a record of `kind` again; false when nothing was repaired.
bool ReplayDustReductionPosition(const ZelDustCanvas& canvas, const CCopyStampPositionInfo& position, uint32_t kind);

}  // namespace zel

// Plays a dust-delete history: all its records, wherever its current position is.
class CZelDDDApplyer {
 public:
  explicit CZelDDDApplyer(const CZelCopyStampHistoryData& history) : history_(history) {}
  // 7 for a picture that is no RgbView16, 3 for a history that would take too long.
  ZelError Apply(CZelImage& image, zel::Point origin, zel::Size whole) const;

 private:
  const CZelCopyStampHistoryData& history_;
};
