/*
 * Turns the brush positions of a stroke history into tiles of weights. AddNew walks the history
 * and makes segments of the positions that reach the area; Add finds their brush weights and notes
 * the tiles they touch. ForEachTile draws pending segments into scratch memory, blurs them and
 * hands each tile on. Continue, or a full brush store, draws them into a kept plane instead, from
 * which later tiles start. Segments point into the brush store, so they must be drawn before it
 * forgets, and in the order of the history.
 */
#include "retouch/parts/stroke_mask.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

using namespace zel;

namespace {

constexpr int32_t kTileWidth = 512, kTileHeight = 64;
constexpr int32_t kMostSmoothings = 2, kBlurReach = 4;  // two rounds of five taps

// Both planes have one size.
ZEL_VECTORISED void CombineDab(const WeightGrid& dab, Point first, Plane<uint16_t> mask, bool adds) {
  const int32_t width = mask.width();
  for (int32_t y = 0; y < mask.height(); ++y) {
    const uint16_t* __restrict from = dab.Row(first.y + y) + first.x;
    uint16_t* __restrict to = mask[y];
    // The sum is cut to 16 bits before it is capped, so twice kFullWeight has to fit into them.
    // Unlike the maximum, adding can't be repeated: a first dab may meet a pixel just once.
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
  // `from` has to reach four steps further than `to`. The factors add up to 16, so an even area
  // keeps its value exactly. Each pass moves the picture by two samples towards the start.
  const int32_t width = to.width();
  for (int32_t y = 0; y < to.height(); ++y) {
    const uint16_t* __restrict in = from[y];
    uint16_t* __restrict out = to[y];
    for (int32_t x = 0; x < width; ++x)
      out[x] = static_cast<uint16_t>(
          (in[x] + in[x + 4 * step] + 4 * (in[x + step] + in[x + 3 * step]) + 6 * in[x + 2 * step]) >> 4);
  }
}

// Smoothing is meant for the photo at full size; as many rounds on a small picture would wipe out a small brush.
int32_t SmoothingsAt(double scale) {
  // Scale 1 gives 2 rounds, 0.6 gives 0.72 and so 1 round, 0.4 gives 0.32 and so none.
  return static_cast<int32_t>(std::lround(kMostSmoothings * std::min(scale * scale, 1.0)));
}

// Answers what is left inside the reach of the filter, in the memory of `mask`. `scratch` has the same layout.
Plane<uint16_t> BlurPartMask(Plane<uint16_t> mask, Plane<uint16_t> scratch, int32_t smoothings) {
  // A round uses up two samples on every side. What the missing rounds would have used is cut off
  // first, so the result has the same size and place for any number of rounds.
  const int32_t spare = kBlurReach * (kMostSmoothings - smoothings) / kMostSmoothings;
  mask = mask.Part(spare, spare, mask.width() - 2 * spare, mask.height() - 2 * spare);
  for (int32_t round = 0; round < smoothings; ++round) {
    scratch = scratch.Part(0, 0, mask.width() - kBlurReach, mask.height());
    // Across into `scratch`, then down and back into `mask`: with two rounds, 520 x 72 shrinks to
    // 516 x 68 and then to 512 x 64.
    SmoothPass(mask, scratch, 1);
    mask = mask.Part(0, 0, scratch.width(), scratch.height() - kBlurReach);
    SmoothPass(scratch, mask, scratch.rowBytes() / ptrdiff_t{sizeof(uint16_t)});
  }
  return mask;
}

bool Meet(const Rect& a, const Rect& b) { return !a.Intersect(b).empty(); }

ZelPartBrush BrushOf(const CCopyStampPositionInfo& position) { return {position.brushSize, position.strength}; }

}  // namespace

int64_t ZelPartBrush::radius() const { return size + ToInt<int64_t>(strength / 100.0 * size); }

WeightGrid zel::BuildPartBrushDab(const ZelPartBrush& brush) {
  const double size = brush.size, soft = brush.strength / 100.0 * size;
  // Size 32 and strength 100 make `soft` 32, `inner` 16 and `edge` 48, so the edge runs from 16 to
  // 64, which is the radius. `edge` is cut to hundredths of `inner`.
  const double inner = std::max(std::trunc(size - brush.strength / 200.0 * size), 1.0);
  const double edge = std::trunc((soft + (size - inner)) / inner * 100) / 100 * inner;
  const auto radius = static_cast<double>(brush.radius());
  return WeightGrid::Round(brush.radius(), [&](double distance) -> uint16_t {
    if (distance > radius) return 0;
    // Strength 0 leaves no edge and size 0 makes it negative; both get a hard border, and nothing
    // is divided by 0.
    if (edge <= 0) return distance <= inner ? kFullWeight : 0;
    return SoftEdgeWeight((distance - inner) / edge);
  });
}

void zel::PayForLightPosition(WorkBudget& budget, const std::optional<LineWalk>& way, int64_t radius, Size whole) {
  if (radius > LargestReplayedRadius(whole)) throw CZelException(kZelError_OutOfMemory);
  // The price covers the dabs whose weights or blur can reach the picture, and for each no more
  // rows and columns than the picture has. Without a way there is one dab.
  const int64_t side = 2 * radius + 1, height = std::min(side, whole.height);
  const LineWalk::Range dabs =
      way ? way->DabsWithin(Grown(Rect::Of(whole), radius + kBlurReach)) : LineWalk::Range{0, 1};
  budget.Spend(
      static_cast<double>(dabs.end - dabs.first),
      price::kLight + static_cast<double>(height) * price::kLightRow +
          static_cast<double>(WorkBudget::AreaOf({std::min(side, whole.width), height})) * price::kLightWeight);
}

void zel::PayForLight(WorkBudget& budget, const CZelCopyStampHistoryData& history, Size whole) {
  int64_t known = -1;  // the radius of the brush that is paid for
  for (size_t index = 0; index < static_cast<size_t>(history.current() + 1); ++index) {
    const CCopyStampInfo &record = history.records()[index], &painted = history.PaintedAs(index);
    for (size_t i = 0; i < record.positions.size(); ++i) {
      // The way is found with the brush of `painted`, the price with that of `record`, just as
      // AddNew takes them. A later position without a way draws nothing, so it is free.
      const auto way = WayTo(i, record, painted, BrushOf(painted.positions[i]).radius());
      if (i != 0 && !way) continue;
      const int64_t radius = BrushOf(record.positions[i]).radius();
      PayForLightPosition(budget, way, radius, whole);
      if (std::exchange(known, radius) != radius) PayForBrush(budget, radius);
    }
  }
}

const WeightGrid* ZelPartBrushes::Find(const ZelPartBrush& brush) {
  if (const auto known = dabs_.find(brush); known != dabs_.end()) return &known->second;
  const auto radius = static_cast<uint64_t>(brush.radius());
  const uint64_t bytes = (radius + 1) * (2 * radius + 1) * sizeof(uint16_t);
  // When no brush is kept, one is taken whatever its size, so a call after Forget never returns
  // null.
  if (!dabs_.empty() && bytes_ + bytes > mostBytes_) return nullptr;
  // Entries of a map stay where they are while others are added, so the pointer holds until
  // Forget.
  const WeightGrid* dab = &dabs_.emplace(brush, BuildPartBrushDab(brush)).first->second;
  bytes_ += bytes;
  return dab;
}

// Tiles are rounded up: a width of 1300 takes 3 columns. The segments stay pending unless the
// brush store fills up, so a mask that is used once can do without a plane of the whole area.
ZelPartAdjustmentMask::ZelPartAdjustmentMask(const CZelCopyStampHistoryData& history, const Rect& area,
                                             ZelPartBrushes& brushes)
    : place_(area),
      smoothings_(SmoothingsAt(history.scale)),
      area_(Rect::Of(area.size())),
      columns_((area.width + kTileWidth - 1) / kTileWidth),
      reached_(static_cast<size_t>(columns_ * ((area.height + kTileHeight - 1) / kTileHeight))) {
  AddNew(history, brushes);
}

void ZelPartAdjustmentMask::Continue(const CZelCopyStampHistoryData& history, ZelPartBrushes& brushes) {
  AddNew(history, brushes);
  DrawSegments();
}

// The last record may get more positions.
void ZelPartAdjustmentMask::AddNew(const CZelCopyStampHistoryData& history, ZelPartBrushes& brushes) {
  const Point corner{place_.x, place_.y};
  const auto end = static_cast<size_t>(history.current() + 1);
  while (nextRecord_ < end) {
    const CCopyStampInfo &record = history.records()[nextRecord_], &painted = history.PaintedAs(nextRecord_);
    for (; nextPosition_ < record.positions.size(); ++nextPosition_) {
      const CCopyStampPositionInfo& position = record.positions[nextPosition_];
      const bool begins = nextPosition_ == 0;
      const Point to = PixelOf(position.destination, corner),
                  from = begins ? to : PixelOf(record.positions[nextPosition_ - 1].destination, corner);
      // The blur carries weight beyond the dabs, so its reach is added. A position that is skipped
      // here still serves the next one as its start.
      const Rect reach = Grown(SweptArea(from, to, BrushOf(position).radius()), kBlurReach).Intersect(area_);
      if (reach.empty()) continue;
      const auto way =
          WayTo(nextPosition_, record, painted, BrushOf(painted.positions[nextPosition_]).radius(), corner);
      if (begins || way) Add({to, way, reach, nullptr}, BrushOf(position), brushes);
    }
    // The last record is not left behind: nextPosition_ stays at its end, and the next call goes
    // on with positions added since.
    if (nextRecord_ + 1 == end) return;
    ++nextRecord_, nextPosition_ = 0;
  }
}

void ZelPartAdjustmentMask::Add(Segment segment, const ZelPartBrush& brush, ZelPartBrushes& brushes) {
  segment.dab = brushes.Find(brush);
  if (!segment.dab) {
    // The order matters: pending segments point to the weights that Forget destroys.
    DrawSegments();
    brushes.Forget();
    segment.dab = brushes.Find(brush);
  }
  bounds_ = Enclosing(bounds_, segment.reach);
  // The reach lies inside the area, so the indices fit. One from y = 60 to a bottom of 130 touches
  // bands 0, 1 and 2.
  for (int64_t band = segment.reach.y / kTileHeight; band * kTileHeight < segment.reach.bottom(); ++band) {
    for (int64_t column = segment.reach.x / kTileWidth; column * kTileWidth < segment.reach.right(); ++column) {
      Rect& reached = reached_[static_cast<size_t>(band * columns_ + column)];
      reached = Enclosing(reached,
                          segment.reach.Intersect({column * kTileWidth, band * kTileHeight, kTileWidth, kTileHeight}));
    }
  }
  segments_.push_back(segment);
}

void ZelPartAdjustmentMask::DrawSegments() {
  constexpr uint64_t kWorthWorkers = 1 << 20;
  if (segments_.empty()) return;
  // The margin holds weights just outside the area, which the blur of its border pixels reads.
  // Each reach was cut to the area and is grown again below to take them in.
  const Rect all = Grown(area_, kBlurReach);
  const tagZelRect size = all.Record();
  if (!drawn_) {
    drawn_ = MakePlaneBuffer<uint16_t>(WorkBudget::AreaOf(all.size()));
    std::fill_n(drawn_.get(), WorkBudget::AreaOf(all.size()), 0);
  }
  const Plane<uint16_t> mask(drawn_.get(), size.width * ptrdiff_t{sizeof(uint16_t)}, size.width, size.height);
  Rect changed;
  for (const Segment& segment : segments_) changed = Enclosing(changed, Grown(segment.reach, kBlurReach));
  // Tiles don't overlap, so threads write apart and a first dab adds to a pixel once. Segments
  // keep their order, since adding and raising can't be swapped: from 0, adding 10 and raising to
  // 15 gives 15, the other way round 25.
  const auto drawTile = [&](const Rect& tile) {
    const tagZelRect part = Rect{tile.x - all.x, tile.y - all.y, tile.width, tile.height}.Record();
    for (const Segment& segment : segments_)
      if (Meet(Grown(segment.reach, kBlurReach), tile))
        Draw(segment, tile, mask.Part(part.x, part.y, part.width, part.height));
  };
  const auto bands = static_cast<int32_t>((changed.height + kTileHeight - 1) / kTileHeight);
  const auto drawBands = [&](int32_t begin, int32_t end) {
    for (int64_t band = begin; band < end; ++band)
      for (int64_t x = changed.x; x < changed.right(); x += kTileWidth)
        drawTile(Rect{x, changed.y + band * kTileHeight, kTileWidth, kTileHeight}.Intersect(changed));
  };
  Check(ParallelRows(bands, drawBands,
                     {.workers = segments_.size() * WorkBudget::AreaOf(changed.size()) < kWorthWorkers ? 1 : 0}));
  segments_.clear();
}

// `mask` shows `place`. False when no dab reaches it.
bool ZelPartAdjustmentMask::Draw(const Segment& segment, const Rect& place, Plane<uint16_t> mask) {
  const int64_t radius = segment.dab->size().width / 2;
  const auto stamp = [&](Point centre) {
    const Rect square = SquareAround(centre, radius), part = square.Intersect(place);
    if (part.empty()) return false;
    const tagZelRect to = Rect{part.x - place.x, part.y - place.y, part.width, part.height}.Record();
    CombineDab(*segment.dab, {part.x - square.x, part.y - square.y}, mask.Part(to.x, to.y, to.width, to.height),
               !segment.way);
    return true;
  };
  if (!segment.way) return stamp(segment.to);
  const LineWalk::Range dabs = segment.way->DabsWithin(Grown(place, radius));
  bool drawn = false;
  // With `||` instead of `|=`, stamping would stop after the first dab that hits.
  for (int64_t dab = dabs.first; dab < dabs.end; ++dab) drawn |= stamp((*segment.way)[dab]);
  return drawn;
}

void ZelPartAdjustmentMask::ForEachTile(const TileFunction& use) const {
  // Room for a full tile and its margin, 520 x 72; narrower tiles keep the same stride.
  constexpr int32_t kStride = kTileWidth + 2 * kBlurReach, kCells = kStride * (kTileHeight + 2 * kBlurReach);
  const auto drawBand = [&](int64_t band, uint16_t* cells) {
    std::vector<const Segment*> near;
    for (const Segment& segment : segments_)
      if (Meet(segment.reach, {0, band * kTileHeight, area_.width, kTileHeight})) near.push_back(&segment);
    for (int64_t column = 0; column < columns_; ++column) {
      const Rect& tile = reached_[static_cast<size_t>(band * columns_ + column)];
      if (tile.empty()) continue;
      const Rect place = Grown(tile, kBlurReach);
      const tagZelRect size = place.Record();
      const Plane<uint16_t> mask(cells, kStride * sizeof *cells, size.width, size.height);
      // With a kept plane the tile starts from its weights, else from 0. That plane begins
      // kBlurReach before the area on both axes, hence the offsets.
      bool drawn = drawn_ != nullptr;
      if (drawn) {
        for (int32_t y = 0; y < size.height; ++y)
          std::copy_n(&drawn_[static_cast<size_t>((place.y + y + kBlurReach) * (area_.width + 2 * kBlurReach) +
                                                  place.x + kBlurReach)],
                      size.width, mask[y]);
      } else {
        std::fill_n(cells, kStride * size.height, 0);
      }
      for (const Segment* segment : near)
        if (Meet(segment->reach, tile)) drawn |= Draw(*segment, place, mask);
      // Without a kept plane, a tile that was reached but that no dab hit is left out. The second
      // half of the cells serves as scratch.
      if (drawn) use(tile, BlurPartMask(mask, {cells + kCells, mask.rowBytes(), size.width, size.height}, smoothings_));
    }
  };
  // Bounds from y = 100 to a bottom of 200 give first = 1 and 4 - 1 = 3 bands.
  const int64_t first = bounds_.y / kTileHeight, bands = (bounds_.bottom() + kTileHeight - 1) / kTileHeight - first;
  Check(ParallelRows(static_cast<int32_t>(bands), [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> cells;
    for (int64_t band = begin; band < end; ++band) drawBand(first + band, cells.Get(2 * kCells));
  }));
}
