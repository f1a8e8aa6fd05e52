// One band of one step: the rows and columns it processes, its pixels, and where it reports how far it is.
#pragma once

#include "base/geometry.h"
#include "base/plane.h"
#include "image/image.h"

class CZelBaseProc;
class CZelPropertyServerProgress;

namespace zel {

// How the rows of a step may be cut into bands.
struct BandPlan {
  Rect work;  // what the step writes, inside its rim
  int32_t count = 1;
  int32_t height = 0;  // of every band but the last, which takes the rest

  Rect BandRect(int32_t i) const {
    const int64_t top = static_cast<int64_t>(i) * height;
    return {work.x, work.y + top, work.width, i == count - 1 ? work.height - top : height};
  }
};

struct BandRules {
  bool banding = false;  // whether the rows may be cut into bands
  int32_t rim = 0;       // how many rows and columns at each edge Process is not given; even, for mosaics
};

BandPlan PlanBands(Size output, const BandRules& rules, int32_t workers);

class Band {
 public:
  Band(CZelBaseProc& step, CZelImage* input, const Rect& rect) : step_(step), input_(input), rect_(rect) {}

  // Rows and columns of the output that this band writes.
  const Rect& rect() const { return rect_; }
  int32_t top() const { return static_cast<int32_t>(rect_.y); }
  int32_t bottom() const { return static_cast<int32_t>(rect_.bottom()); }
  int32_t left() const { return static_cast<int32_t>(rect_.x); }
  int32_t right() const { return static_cast<int32_t>(rect_.right()); }

  // One channel of the output, and of an input picture (0: the primary one). Rows keep their numbers in the whole
  // picture; a band touches only its own rows of the output, and of the input those that the filter reaches from there.
  template <class T = uint16_t>
  Plane<T> out(int channel) const;
  template <class T = uint16_t>
  Plane<const T> in(int channel, int input = 0) const;

  // Call it in row loops; answers 0, or the code with which to leave the loop. Cheap: looks up every 8th row only.
  ZelError ReportRow(int32_t row);
  ZelError ReportPercent(double percent);

 private:
  friend class ::CZelPropertyServerProgress;
  CZelBaseProc& step_;
  CZelImage* input_;  // the picture given to Execute
  Rect rect_;
  double percent_ = 0;
};

}  // namespace zel
