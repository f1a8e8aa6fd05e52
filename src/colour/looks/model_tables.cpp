/*
 * Turns a tone curve into a table of Y, U and V for the nodes of a 10 x 10 x 10 grid of R, G, B,
 * or into the segments of the KTO step. The stage of a request decides whether the curve acts on
 * luma or on each channel, and TableOf runs that choice over the nodes. The base grid supplies the
 * nodes and also leads from R, G, B back to Y, U, V. Early cameras take a path of their own, in
 * whole levels.
 */
#include "colour/looks/model_tables.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/curves/fixed_blends.h"
#include "platform/profiledata/colour_formula.h"

namespace zel {
namespace {

using Stage = ModelTableRequest::Stage;

// Grids count in half steps of 8 bits, like the curves; what lies between their nodes counts ten times finer.
constexpr int32_t kHalfStepTop = 2 * kGrid10Top, kFine = 10;
// A cell is 64 half steps, or 32 levels, times kFine. Nine cells end at 5760, which would count as
// cell 9 and need a node beyond the grid; 5750 stays in cell 8.
constexpr int32_t kFineCell = 640, kFineTop = 5750;  // the last node itself would begin another cell

using Triple = std::array<int32_t, 3>;  // Y, U, V or R, G, B
using YuvGrid = std::array<Triple, kGrid10Nodes>;

// Every node with its own colour.
const YuvGrid& BaseGrid() {
  // Made once and shared by all requests, so it must stay unchanged; ToneChromaGrid alters a copy.
  static const YuvGrid grid = [] {
    YuvGrid made;
    for (size_t node = 0; node < made.size(); ++node) {
      const auto [y, u, v] = kLooksetYuv.FromRgb(Grid10Levels(node));
      made[node] = {RoundToInt(2 * y), RoundToInt(2 * u), RoundToInt(2 * v)};
    }
    return made;
  }();
  return grid;
}

const HalfStepCurve& UsualReferenceCurve() {
  static const HalfStepCurve curve = BuildSplineCurve577(ReferencePointsOf(DefaultPresetCurves()));
  return curve;
}

// Curves come from files; what they tell beyond the grid is cut.
int32_t Follow(const HalfStepCurve& curve, int32_t level) {
  return std::clamp(curve[static_cast<size_t>(level)], 0, kHalfStepTop);
}

// The conversion keeps the unit of its input, so `top` must be in that unit too: kHalfStepTop or
// kFineTop. The limit lets callers use the result as an index into a curve or for finding a cell.
Triple ToRgb(const Triple& yuv, int32_t top) {
  const auto rgb = kLooksetYuv.ToRgb({1.0 * yuv[0], 1.0 * yuv[1], 1.0 * yuv[2]});
  const auto level = [&](double value) { return std::clamp(RoundToInt(value), 0, top); };
  return {level(rgb.red), level(rgb.green), level(rgb.blue)};
}

// From fine R, G, B to fine Y, U, V.
Triple LookupGrid10Tetrahedral(const Triple& rgb, const YuvGrid& grid) {
  std::array<std::pair<int32_t, size_t>, 3> ways;  // fraction and step of each axis
  size_t node = 0;
  for (size_t axis = 0, step = 100; axis < 3; ++axis, step /= 10) {
    node += static_cast<size_t>(rgb[axis] / kFineCell) * step;
    ways[axis] = {rgb[axis] % kFineCell, step};
  }
  // The walk from the lower corner takes the axis with the largest fraction first. For 700, 320,
  // 100 it starts at node 100 with the fractions 60, 320 and 100, and goes by green, blue and red
  // through the nodes 110, 111 and 211.
  std::ranges::sort(ways, std::greater());
  Triple sum;
  for (size_t c = 0; c < 3; ++c) sum[c] = grid[node][c] * kFineCell;
  for (const auto& [fraction, step] : ways) {
    for (size_t c = 0; c < 3; ++c) sum[c] += fraction * (grid[node + step][c] - grid[node][c]);
    node += step;
  }
  // The sum is in half steps times 640; dividing by 64 leaves them times ten, which is the fine
  // unit.
  for (int32_t& value : sum) value /= kFineCell / kFine;
  return sum;
}

// Chroma goes the share of the way to its target that the curve goes from the identity to the reference. The target is
// what keeps the saturation under the usual reference curve.
YuvGrid ToneChromaGrid(const HalfStepCurve& curve, const HalfStepCurve& reference) {
  YuvGrid grid = BaseGrid();
  for (Triple& node : grid) {
    const int32_t luma = node[0], lifted = Follow(curve, luma);
    if (luma == 0 || lifted <= luma) continue;
    for (int32_t* chroma : {&node[1], &node[2]}) {
      // Chroma 40 at luma 100 with a usual reference of 150 has the target 60. If the curve lifts
      // to 120 and `reference` to 140, the weights are 20 and 20, and the chroma ends halfway, at
      // 50.
      const int32_t target = std::clamp(*chroma * Follow(UsualReferenceCurve(), luma) / luma, -kGrid10Top, kGrid10Top);
      const int32_t blended = BlendFixed4096(*chroma, target, Follow(reference, luma) - lifted, lifted - luma);
      *chroma = std::clamp(blended, -kHalfStepTop, kHalfStepTop);
    }
  }
  return grid;
}

// `toned` tells the fine R, G, B of a node of the base grid.
template <class Toned>
std::optional<PresetTable10> TableOf(const HalfStepCurve& curve, Toned&& toned) {
  constexpr ptrdiff_t kSeen = 513;  // up to the node of white
  if (std::equal(curve.begin(), curve.begin() + kSeen, IdentityCurve<HalfStepCurve>().begin())) return {};
  PresetTable10 table;
  for (size_t node = 0; node < kGrid10Nodes; ++node) {
    const auto [y, u, v] = LookupGrid10Tetrahedral(toned(BaseGrid()[node]), BaseGrid());
    const auto level = [](int32_t fine) { return static_cast<double>(DivideRounded(fine, kFine) / 2); };
    table.Set(node, {level(y), level(u), level(v)});
  }
  return table;
}

// The luma is lifted first, and `chromaGrid` is then read where the lifted colour lands, not where
// it started. The base grid adds no chroma.
std::optional<PresetTable10> TableByLuma(const HalfStepCurve& curve, const YuvGrid& chromaGrid) {
  return TableOf(curve, [&](const Triple& node) {
    const Triple lifted = ToRgb({kFine * Follow(curve, node[0]), kFine * node[1], kFine * node[2]}, kFineTop);
    return ToRgb(LookupGrid10Tetrahedral(lifted, chromaGrid), kFineTop);
  });
}

std::optional<PresetTable10> TableByChannels(const HalfStepCurve& curve) {
  return TableOf(curve, [&](const Triple& node) {
    Triple rgb = ToRgb(node, kHalfStepTop);
    for (int32_t& level : rgb) level = std::min(kFine * Follow(curve, level), kFineTop);
    return rgb;
  });
}

// Without a strength this is the identity, from which BuildCurveSegments still makes its record;
// the functions for tables return before they come here.
HalfStepCurve ToneCurveOf(const ModelTableRequest& r) {
  if (!r.strength) return IdentityCurve<HalfStepCurve>();
  const bool byFrame = r.series && r.stage != Stage::Alone && IsRecentModel(r.model);
  return BuildSplineCurve577((byFrame ? BuildKnotCurvePoints : TonePointsOf)(r.curves, *r.strength, r.secondGroup));
}

// Whether the KTO step of a newer camera does all of the curve, also where it falls below the identity.
bool KtoTakesWholeCurve(const ModelTableRequest& r) {
  return GetModelIndex(r.model) <= 90 || ZelIsGen100GroupModel(r.model) || r.strength == 2u;
}

std::array<uint32_t, kGrid10Top> LegacyCurveOf(const CurvePoints& points, bool rounding) {
  auto curve = IdentityCurve<std::array<uint32_t, kGrid10Top>>();
  CurvePoints rising;
  // The spline gets only points whose x rises: of 0, 32, 32, 64 the second 32 is dropped. With
  // fewer than two left, the identity stays.
  for (const ZelCurvePoint32& point : points)
    if (rising.empty() || point.x > rising.back().x) rising.push_back(point);
  if (rising.size() >= 2)
    ZelBuildSplineCurveTable(rising.data(), static_cast<uint32_t>(rising.size()), curve.data(), kGrid10Top, kGrid10Top,
                             rounding);
  return curve;
}

RgbColour WithinGrid(RgbColour levels) {
  return levels.Each([](double level) { return std::clamp<double>(level, 0, kGrid10Top); });
}

}  // namespace

std::optional<PresetTable10> ComputeModelPresetTable(const ModelTableRequest& request) {
  if (!request.strength) return {};
  HalfStepCurve curve = ToneCurveOf(request);
  if (request.stage == Stage::Alone)
    return TableByLuma(curve, ToneChromaGrid(curve, BuildSplineCurve577(ReferencePointsOf(request.curves))));
  if (request.stage == Stage::InsteadOfKto) return TableByChannels(curve);
  if (IsRecentModel(request.model) && KtoTakesWholeCurve(request)) return {};
  // Only the dips are left: at level 200 an entry of 220 becomes 200, and one of 190 stays. As
  // nothing is lifted now, the base grid serves for the chroma. A curve without dips becomes the
  // identity, for which TableOf gives nothing.
  for (int32_t level = 0; int32_t & entry : curve) entry = std::min(entry, level++);
  return TableByLuma(curve, BaseGrid());
}

// The same reference sets the target and the share, so chroma grows as luma does, apart from
// rounding and limits: with luma 100 lifted to 120 and a reference of 150, chroma 40 goes 20/50 of
// the way to 60, to 48.
std::optional<PresetTable10> BuildToneChromaTable(const HalfStepCurve& curve) {
  return TableByLuma(curve, ToneChromaGrid(curve, UsualReferenceCurve()));
}

// The first pass fills the chroma grid and notes the lifted colour of each node. The second reads
// the grid at those colours, and must wait until it is full, as they fall between other nodes.
std::optional<PresetTable10> BuildLegacyModelPresetTable(const ModelTableRequest& request) {
  if (!request.strength) return {};
  const bool rounding = GetModelIndex(request.model) >= 33;
  const auto curve = LegacyCurveOf(TonePointsOf(request.curves, *request.strength, false), rounding);
  const auto reference = LegacyCurveOf(ReferencePointsOf(request.curves), rounding);
  const ColourMatrix matrix = ColourMatrix::Read({request.curves.matrix, sizeof request.curves.matrix}).value();

  std::vector<RgbColour> lifted(kGrid10Nodes), withChroma(kGrid10Nodes);  // the second holds Y, U and V
  for (size_t node = 0; node < kGrid10Nodes; ++node) {
    const YuvColour own = kLooksetYuv.FromRgb(Grid10Levels(node));
    const YuvColour camera = kLooksetYuv.FromRgb(WithinGrid(matrix(Grid10Levels(node))));
    const int32_t luma = std::min(RoundToInt(own.y), kGrid10Top - 1);
    const auto toned = static_cast<int32_t>(curve[static_cast<size_t>(luma)]);
    const auto rest = static_cast<int32_t>(reference[static_cast<size_t>(luma)]) - toned;
    const auto moved = [&](double from, double to) {
      return toned <= luma ? from : BlendFixed4096(RoundToInt(from), RoundToInt(to), rest, toned - luma);
    };
    // Y stays as it was, since the lift is already in the colour that the grid is read with; here
    // it would count twice.
    withChroma[node] = {own.y, moved(own.u, camera.u), moved(own.v, camera.v)};
    // Adding the difference keeps the fraction that rounding took from the index: Y 100.4 with
    // luma 100 and toned 110 gives 110.4.
    lifted[node] = WithinGrid(kLooksetYuv.ToRgb({own.y + (toned - luma), own.u, own.v}));
  }
  const ColourTable chromaGrid(10, std::move(withChroma));
  PresetTable10 table;
  for (size_t node = 0; node < kGrid10Nodes; ++node) {
    const auto [y, u, v] = chromaGrid(lifted[node].Each([](double level) { return level / 256; }));
    table.Set(node, {y, u, v});
  }
  return table;
}

// The camera picks the knots, and sometimes the strength decides on the last one: a recent camera
// of index 95 outside the newest group ends at 234 with strength 1, at 244 with strength 2.
ZelSegmentRecord BuildCurveSegments(const ModelTableRequest& request) {
  static constexpr uint8_t kOlder[] = {16, 32, 48, 64, 80, 96, 128, 160, 192, 224, 234};
  static constexpr uint8_t kNewer[] = {16, 32, 48, 64, 80, 96, 128, 144, 160, 176, 192, 208, 224, 234, 244};
  static constexpr uint8_t kNewest[] = {16, 32, 64, 96, 128, 144, 160, 176, 192, 208, 224, 234, 244, 250};
  const uint32_t index = GetModelIndex(request.model);
  const bool newer = IsRecentModel(request.model), newest = ZelIsGen100GroupModel(request.model);
  std::span<const uint8_t> knots = kOlder;
  if (newer) {
    knots = newest ? std::span<const uint8_t>(kNewest) : kNewer;
    const bool withLast = newest ? index != 100 : index < 92 || request.strength == 2u;
    if (!withLast) knots = knots.first(knots.size() - 1);
  }
  ZelSegmentRecord record{.words = {newer, 0, 0, 1}, .x = {}, .slope = {}, .shift = {}, .quarterY = {}};
  BuildSegmentTable(ToneCurveOf(request), FineCurveOf(newer ? request.curves : DefaultPresetCurves()), knots, record);
  return record;
}

}  // namespace zel
