#include "retouch/parts/stroke_mask.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

using namespace zel;

namespace {

constexpr int32_t kTileWidth = 512, kTileHeight = 64;
constexpr int32_t kBlurReach = 4;  // two rounds of five taps
// See WorkBudget. Eight weights are combined in the time of one blend.
constexpr uint64_t kWeightsPerUnit = 8, kDabCost = 256, kRowCost = 8, kWeightCost = 4;

// Both planes have one size.
ZEL_VECTORISED void CombineDab(const WeightGrid& dab, Point first, Plane<uint16_t> mask, bool adds) {
  const int32_t width = mask.width();
  for (int32_t y = 0; y < mask.height(); ++y) {
    const uint16_t* __restrict from = dab.Row(first.y + y) + first.x;
    uint16_t* __restrict to = mask[y];
    if (adds) {
      for (int32_t x = 0; x < width; ++x)
        to[x] = std::min<uint16_t>(static_cast<uint16_t>(to[x] + from[x]), kFullWeight);
    } else {
      for (int32_t x = 0; x < width; ++x) to[x] = std::max(to[x], from[x]);
    }
  }
}

// 1 4 6 4 1 over samples that lie `step` apart, the first of them at the place of the result.
ZEL_VECTORISED void SmoothPass(Plane<const uint16_t> from, Plane<uint16_t> to, ptrdiff_t step) {
  const int32_t width = to.width();
  for (int32_t y = 0; y < to.height(); ++y) {
    const uint16_t* __restrict in = from[y];
    uint16_t* __restrict out = to[y];
    for (int32_t x = 0; x < width; ++x)
      out[x] = static_cast<uint16_t>(
          (in[x] + in[x + 4 * step] + 4 * (in[x + step] + in[x + 3 * step]) + 6 * in[x + 2 * step]) >> 4);
  }
}

// Answers what is left inside the reach of the filter, in the memory of `mask`. `scratch` has the same layout.
Plane<uint16_t> BlurPartMask(Plane<uint16_t> mask, Plane<uint16_t> scratch) {
  for (int round = 0; round < 2; ++round) {
    scratch = scratch.Part(0, 0, mask.width() - kBlurReach, mask.height());
    SmoothPass(mask, scratch, 1);
    mask = mask.Part(0, 0, scratch.width(), scratch.height() - kBlurReach);
    SmoothPass(scratch, mask, scratch.rowBytes() / ptrdiff_t{sizeof(uint16_t)});
  }
  return mask;
}

bool Meet(const Rect& a, const Rect& b) { return !a.Intersect(b).empty(); }

}  // namespace

int64_t ZelPartBrush::radius() const { return size + ToInt<int64_t>(strength / 100.0 * size); }

WeightGrid zel::BuildPartBrushDab(const ZelPartBrush& brush) {
  const double size = brush.size, soft = brush.strength / 100.0 * size;
  const double inner = std::max(std::trunc(size - brush.strength / 200.0 * size), 1.0);
  const double edge = std::trunc((soft + (size - inner)) / inner * 100) / 100 * inner;
  const auto radius = static_cast<double>(brush.radius());
  return WeightGrid::Round(brush.radius(), [&](double distance) -> uint16_t {
    if (distance > radius) return 0;
    if (edge <= 0) return distance <= inner ? kFullWeight : 0;
    return SoftEdgeWeight((distance - inner) / edge);
  });
}

ZelPartAdjustmentMask::ZelPartAdjustmentMask(const CZelCopyStampHistoryData& history, const Rect& area, Size whole)
    : area_(Rect::Of(area.size())) {
  WorkBudget budget(whole);
  for (int32_t index = 0; index <= history.current(); ++index) {
    const auto& positions = history.records()[static_cast<size_t>(index)].positions;
    const auto& painted = history.PaintedAs(static_cast<size_t>(index)).positions;
    LineWalk::Line line, paintedLine;
    for (size_t i = 0; i < positions.size(); ++i) {
      line = {line.to, PixelOf(positions[i].destination, {area.x, area.y})};
      paintedLine = {paintedLine.to, PixelOf(painted[i].destination)};
      if (i == 0) line.from = line.to, paintedLine.from = paintedLine.to;
      if (i != 0 && paintedLine.from == paintedLine.to) continue;
      const ZelPartBrush brush{painted[i].brushSize, painted[i].strength};
      Add({{line, paintedLine, brush.radius()}, i == 0, {}, nullptr}, {positions[i].brushSize, positions[i].strength},
          whole, budget);
    }
  }
}

void ZelPartAdjustmentMask::Add(Segment segment, const ZelPartBrush& brush, Size whole, WorkBudget& budget) {
  const int64_t radius = brush.radius();
  if (radius > LargestReplayedRadius(whole)) throw CZelException(kZelError_OutOfMemory);
  segment.reach =
      Grown(SweptArea(segment.walk.line().from, segment.walk.line().to, radius), kBlurReach).Intersect(area_);
  if (segment.reach.empty()) return;

  const int64_t side = 2 * radius + 1;
  const Size drawn{std::min(side, area_.width), std::min(side, area_.height)};
  const auto [first, end] = segment.walk.DabsWithin(Grown(area_, radius + kBlurReach));
  budget.SpendWork(
      static_cast<uint64_t>(end - first + 1),
      WorkBudget::AreaOf(drawn) / kWeightsPerUnit + static_cast<uint64_t>(drawn.height) * kRowCost + kDabCost);
  auto dab = dabs_.find(brush);
  if (dab == dabs_.end()) {
    budget.SpendWork(WorkBudget::AreaOf({side, side}), kWeightCost);
    budget.SpendMemory(WorkBudget::AreaOf({side, radius + 1}), sizeof(uint16_t));
    dab = dabs_.emplace(brush, BuildPartBrushDab(brush)).first;
  }
  segment.dab = &dab->second;
  bounds_ = Enclosing(bounds_, segment.reach);
  segments_.push_back(segment);
}

// `mask` shows `place`. False when no dab reaches it.
bool ZelPartAdjustmentMask::Draw(const Segment& segment, const Rect& place, Plane<uint16_t> mask) {
  const int64_t radius = segment.dab->size().width / 2;
  const auto stamp = [&](Point centre) {
    const Rect square = SquareAround(centre, radius), part = square.Intersect(place);
    if (part.empty()) return false;
    const tagZelRect to = Rect{part.x - place.x, part.y - place.y, part.width, part.height}.Record();
    CombineDab(*segment.dab, {part.x - square.x, part.y - square.y}, mask.Part(to.x, to.y, to.width, to.height),
               segment.begins);
    return true;
  };
  if (segment.begins) return stamp(segment.walk.line().to);
  const LineWalk::Range dabs = segment.walk.DabsWithin(Grown(place, radius));
  bool drawn = false;
  for (int64_t dab = dabs.first; dab < dabs.end; ++dab) drawn |= stamp(segment.walk[dab]);
  return drawn;
}

void ZelPartAdjustmentMask::ForEachTile(const TileFunction& use) const {
  constexpr int32_t kStride = kTileWidth + 2 * kBlurReach, kCells = kStride * (kTileHeight + 2 * kBlurReach);
  const auto drawBand = [&](const Rect& band, uint16_t* cells) {
    std::vector<const Segment*> near;
    for (const Segment& segment : segments_)
      if (Meet(segment.reach, band)) near.push_back(&segment);
    for (int64_t x = band.x; x < band.right(); x += kTileWidth) {
      Rect tile;  // shrunk to what the strokes reach
      for (const Segment* segment : near)
        tile = Enclosing(tile, segment->reach.Intersect({x, band.y, kTileWidth, band.height}));
      if (tile.empty()) continue;
      const Rect place = Grown(tile, kBlurReach);
      const tagZelRect size = place.Record();
      const Plane<uint16_t> mask(cells, kStride * sizeof *cells, size.width, size.height);
      std::fill_n(cells, kStride * size.height, 0);
      bool drawn = false;
      for (const Segment* segment : near)
        if (Meet(segment->reach, tile)) drawn |= Draw(*segment, place, mask);
      if (drawn) use(tile, BlurPartMask(mask, {cells + kCells, mask.rowBytes(), size.width, size.height}));
    }
  };
  const auto bands = static_cast<int32_t>((bounds_.height + kTileHeight - 1) / kTileHeight);
  Check(ParallelRows(bands, [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> cells;
    for (int64_t band = begin; band < end; ++band)
      drawBand({bounds_.x, bounds_.y + band * kTileHeight, bounds_.width, kTileHeight}, cells.Get(2 * kCells));
  }));
}
