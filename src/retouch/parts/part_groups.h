// The six groups of part adjustments: where their strokes are kept, and which of them show.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "ZelCore.h"
#include "core/property_types.h"

inline constexpr size_t kZelPartGroupCount = 6;
inline constexpr size_t kZelMoireGroup = 5;  // counted from 0; it reduces moire, the others change tone and colour

inline constexpr ZelPropertyID kZelPartAdjustmentHistories[kZelPartGroupCount] = {
    kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory2, kZelPropertyPartAdjustmentHistory3,
    kZelPropertyPartAdjustmentHistory4, kZelPropertyPartAdjustmentHistory5, kZelPropertyPartAdjustmentHistory6};
// The same in the coordinates of a run.
inline constexpr ZelPropertyID kZelRunPartAdjustmentHistories[kZelPartGroupCount] = {
    kZelPropertyRunPartAdjustmentHistory1, kZelPropertyRunPartAdjustmentHistory2,
    kZelPropertyRunPartAdjustmentHistory3, kZelPropertyRunPartAdjustmentHistory4,
    kZelPropertyRunPartAdjustmentHistory5, kZelPropertyRunPartAdjustmentHistory6};

// Groups 1 to 6 have edits (words 0 to 5) and are switched on (words 6 to 11): kZelPropertyPartAdjustmentState.
using ZelPartAdjustmentState = std::array<uint32_t, 2 * kZelPartGroupCount>;
inline constexpr ZelPartAdjustmentState kZelNoPartAdjustments = {0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1};

constexpr bool ZelIsGroupSwitchedOn(const ZelPartAdjustmentState& state, size_t group) {
  return state[kZelPartGroupCount + group] != 0;
}
constexpr bool ZelIsGroupShown(const ZelPartAdjustmentState& state, size_t group) {
  return state[group] != 0 && ZelIsGroupSwitchedOn(state, group);
}

namespace zel::prop {
inline constexpr auto PartAdjustmentState = RecordProperty<ZelPartAdjustmentState, kZelPropertyPartAdjustmentState>();
}  // namespace zel::prop
