// The weights that the strokes of a part-adjustment group paint. They are drawn tile by tile, only where strokes are,
// and handed on while they are in the cache. A mask of the whole area is kept only while somebody edits, or when the
// brushes together would need more memory. A weight depends on its place alone, so a part of the picture gets those of
// the whole.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "base/plane.h"
#include "base/plane_memory.h"
#include "property/retouching/stamp_history.h"
#include "retouch/line_walk.h"
#include "retouch/weight_grid.h"
#include "retouch/work_budget.h"

// Nearly full up to the radius `size` less half the soft edge, which is `strength` percent of it.
struct ZelPartBrush {
  uint32_t size = 32, strength = 100;

  int64_t radius() const;
  friend auto operator<=>(const ZelPartBrush&, const ZelPartBrush&) = default;
};

namespace zel {

WeightGrid BuildPartBrushDab(const ZelPartBrush& brush);

// Pays for the strokes of a group that count, in a picture of size `whole`; and for one more position of a record.
void PayForLight(WorkBudget& budget, const CZelCopyStampHistoryData& history, Size whole);
void PayForLightPosition(WorkBudget& budget, const std::optional<LineWalk>& way, int64_t radius, Size whole);

}  // namespace zel

// The weights of brushes, kept from one mask to the next.
class ZelPartBrushes {
 public:
  explicit ZelPartBrushes(uint64_t mostBytes = 1 << 28) : mostBytes_(mostBytes) {}
  // Null when there is no room for another brush until those that are kept are forgotten.
  const zel::WeightGrid* Find(const ZelPartBrush& brush);
  void Forget() { dabs_.clear(), bytes_ = 0; }

 private:
  std::map<ZelPartBrush, zel::WeightGrid> dabs_;
  uint64_t mostBytes_, bytes_ = 0;
};

class ZelPartAdjustmentMask {
 public:
  // The mask of the strokes that count, within `area` of the picture; they are paid for. `brushes` serve one mask at a
  // time.
  ZelPartAdjustmentMask(const CZelCopyStampHistoryData& history, const zel::Rect& area, ZelPartBrushes& brushes);

  const zel::Rect& place() const { return place_; }
  // Adds the positions that are new in the history. What was drawn so far is kept, so that a move of the brush takes no
  // longer after a thousand others.
  void Continue(const CZelCopyStampHistoryData& history, ZelPartBrushes& brushes);

  // Around all weights that are not 0; it counts from the corner of the area, as tiles do.
  const zel::Rect& bounds() const { return bounds_; }

  // Calls `use` for every tile that strokes reach, from several threads at once.
  using TileFunction = std::function<void(const zel::Rect& tile, zel::Plane<const uint16_t> weights)>;
  void ForEachTile(const TileFunction& use) const;

 private:
  // The first dab of a stroke, which adds to what is there, or a line of dabs that only raise it.
  struct Segment {
    zel::Point to;
    std::optional<zel::LineWalk> way;
    zel::Rect reach;
    const zel::WeightGrid* dab;
  };
  void AddNew(const CZelCopyStampHistoryData& history, ZelPartBrushes& brushes);
  void Add(Segment segment, const ZelPartBrush& brush, ZelPartBrushes& brushes);
  void DrawSegments();
  static bool Draw(const Segment& segment, const zel::Rect& place, zel::Plane<uint16_t> mask);

  zel::Rect place_;  // in the picture
  int32_t smoothings_;
  zel::Rect area_, bounds_;
  int64_t columns_;
  std::vector<zel::Rect> reached_;  // of each tile what strokes reach, row by row
  std::vector<Segment> segments_;
  size_t nextRecord_ = 0, nextPosition_ = 0;
  // What earlier segments have drawn, within the area and the reach of the filter around it.
  zel::PlaneBuffer<uint16_t> drawn_;
};
