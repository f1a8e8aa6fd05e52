// The weights that the strokes of a part-adjustment group paint. There is never a mask of the whole picture: it is
// drawn tile by tile, only where strokes are, and handed on while it is in the cache. A weight depends on its place
// alone, so a part of the picture gets those of the whole.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "base/plane.h"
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

}  // namespace zel

class ZelPartAdjustmentMask {
 public:
  // Of the strokes that count, within `area` of a picture of size `whole`. Throws 3 for strokes that would take too
  // much time or memory.
  ZelPartAdjustmentMask(const CZelCopyStampHistoryData& history, const zel::Rect& area, zel::Size whole);

  // Around all weights that are not 0; it counts from the corner of the area, as tiles do.
  const zel::Rect& bounds() const { return bounds_; }

  // Calls `use` for every tile that strokes reach, from several threads at once.
  using TileFunction = std::function<void(const zel::Rect& tile, zel::Plane<const uint16_t> weights)>;
  void ForEachTile(const TileFunction& use) const;

 private:
  // The first dab of a stroke, which adds to what is there, or a line of dabs that only raise it.
  struct Segment {
    zel::LineWalk walk;
    bool begins;
    zel::Rect reach;
    const zel::WeightGrid* dab;
  };
  void Add(Segment segment, const ZelPartBrush& brush, zel::Size whole, zel::WorkBudget& budget);
  static bool Draw(const Segment& segment, const zel::Rect& place, zel::Plane<uint16_t> mask);

  zel::Rect area_, bounds_;
  std::vector<Segment> segments_;
  std::map<ZelPartBrush, zel::WeightGrid> dabs_;
};
