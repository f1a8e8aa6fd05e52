// The curves of the automatic brightness that a camera sends along with a RAW file: three strengths in two groups, and
// a reference curve at which colours have followed in full. Everything here comes from a file and may hold anything.
#pragma once

#include <optional>
#include <vector>

#include "colour/curves/fixed_spline.h"
#include "colour/curves/preset_curve_block.h"
#include "colour/profiles/colour_grid.h"

namespace zel {

inline constexpr uint32_t kPresetCurveStrengths = 3;

// Our own curves, for files without any: halfway to the limits that hold for the curves of cameras.
const ZelPresetCurveBlock& DefaultPresetCurves();

using CurvePoints = std::vector<ZelCurvePoint32>;

// None when the block tells more points than it has room for. 256 and 288 count as the last level below them, and a
// point replaces one of the same x before it.
CurvePoints TonePointsOf(const ZelPresetCurveBlock& block, uint32_t strength, bool secondGroup);
CurvePoints ReferencePointsOf(const ZelPresetCurveBlock& block);

// The points for one frame of a series: the curve limited by how bright that frame is, behind the frame's own levels.
CurvePoints BuildKnotCurvePoints(const ZelPresetCurveBlock& block, uint32_t strength, bool secondGroup);

// For the levels of 8 bits, the light behind them on 16 bits.
using FineCurve = std::array<uint32_t, 256>;
// The one that stands in the block, else one for cameras in general.
FineCurve FineCurveOf(const ZelPresetCurveBlock& block);

// A curve as gains by light, at those of the knots (levels of 8 bits) at which it does something. Word 1 tells how
// many.
void BuildSegmentTable(const HalfStepCurve& curve, const FineCurve& fine, std::span<const uint8_t> knots,
                       ZelSegmentRecord& record);

}  // namespace zel
