// Removes single specks of dust: where the user points, and again from the stored position in every develop.
#pragma once

#include <optional>

#include "property/retouching/stamp_record.h"
#include "retouch/work_budget.h"

// A repair reads the square of so many times its radius.
inline constexpr int64_t kDustReach = 3;

// Finds the spot within `radius` of the point and repairs it: a dark one in mode 0, a bright one in mode 1. The
// position holds its mask and the saved area. Nothing, and an unchanged picture, when there is no spot. `image` is an
// RgbView16.
std::optional<CCopyStampPositionInfo> CreateDustReductionPosition(CZelImage& image, tagZelPoint point, uint32_t radius,
                                                                  uint32_t mode);

// A part of the picture that stored positions belong to.
struct ZelDustCanvas {
  CZelImage& image;   // an RgbView16
  zel::Point origin;  // of its valid rectangle
  zel::Size whole;
  zel::WorkBudget& budget;
};
// Repairs the spot of a record of `kind` again; false when nothing was repaired. Throws 3 without memory or budget.
bool ReplayDustReductionPosition(const ZelDustCanvas& canvas, const CCopyStampPositionInfo& position, uint32_t kind);
