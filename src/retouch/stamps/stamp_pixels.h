// The pixel work of copy stamps: a dab, and lines of them. Editing and every later develop come through the same
// functions, which is why they show the same pixels.
#pragma once

#include <optional>

#include "retouch/coordinate_converter.h"
#include "retouch/line_walk.h"
#include "retouch/rgb_view.h"
#include "retouch/stamps/covered_pixels.h"
#include "retouch/stamps/curve_blend.h"
#include "retouch/stamps/stamp_masks.h"
#include "retouch/work_budget.h"

// What is stamped on. Points count from the corner of its valid rectangle.
struct ZelStampCanvas {
  // Sources lie in `second` where there is one. Throws 7 for a picture that is no RgbView16, and 96 for a second one
  // that is not like it.
  explicit ZelStampCanvas(CZelImage& picture, const CZelImage* second = nullptr);

  CZelImage& image;
  zel::RgbView16 to, from;
  bool fromSecond;

  const CZelCopyStampCoordinateAxisConverter* converter = nullptr;  // keeps stamps out of empty corners
  zel::Point origin;                                                // of the canvas in the converter's picture
  const zel::BlendCurve* curve = nullptr;
  zel::WorkBudget* budget = nullptr;    // for the gaps of a lens
  ZelCoveredPixels* covered = nullptr;  // saves what is about to change
};

struct ZelStampResult {
  bool done = false;  // something of it lay inside the picture
  zel::Rect changed;
};

// Blends the pixels from the corner `source` on over those from the corner `destination` on, as far as both lie inside
// the picture. They may overlap.
ZelStampResult ZelStampCopy(const ZelStampCanvas& canvas, zel::Point source, zel::Point destination,
                            const zel::WeightGrid& weights);

// One position of a stroke: a dab, or the line that leads to it, along which the source keeps its offset. Only
// what lies inside the picture is painted.
ZelStampResult ZelStampPosition(const ZelStampCanvas& canvas, zel::Point source, zel::Point destination,
                                const std::optional<zel::LineWalk>& way, ZelBrushMask& brush);
// Pays for a position with a brush of `radius`, anywhere in a picture of size `whole`.
void ZelPayForStampPosition(zel::WorkBudget& budget, zel::Size whole, const std::optional<zel::LineWalk>& way,
                            int64_t radius, bool isHard);
