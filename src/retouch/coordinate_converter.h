// Edits are recorded in the pixels of the picture as it was shown then. This carries them to the picture of a run,
// which may since have been turned, straightened, corrected for its lens or reduced, and knows which of that picture's
// pixels show the photo and which an empty corner.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "base/geometry.h"
#include "property/retouching/stamp_record.h"
#include "retouch/work_budget.h"
#include "run/property_server.h"

namespace zel {

struct LensFrame;

// Clockwise; quarter turns are exact.
class FrameTurn {
 public:
  explicit FrameTurn(double degrees);
  // About the origin.
  tagZelFPoint operator()(double x, double y) const { return {cosine_ * x - sine_ * y, cosine_ * y + sine_ * x}; }
  // About the middle of one frame, which becomes the middle of another.
  tagZelFPoint operator()(const tagZelFPoint& p, tagZelSize from, tagZelSize to) const;

 private:
  double cosine_, sine_;
};

}  // namespace zel

class CZelCopyStampCoordinateAxisConverter {
 public:
  // The output is the full view of `run`, its sides times `scale`.
  CZelCopyStampCoordinateAxisConverter(zel::ZelRef<CZelPropertyServer> run, double scale);

  const ZelEditGeometry& outputGeometry() const { return geometry_; }
  zel::Size scaledSize() const;
  double scale() const { return scale_; }
  // The output was turned.
  void RotateQuarterTurn(zel::ZelQuarterTurn direction);

  // ---- from an edit to the output ----
  // Where the following points come from. Throws 3 for more settings of the lens than any history has seen.
  void SetEditGeometry(const ZelEditGeometry& edit);
  bool NeedsConversion() const { return edit_.otherLens || edit_.otherAngle || scale_ != 1.0; }
  tagZelFPoint ConvertPoint(const tagZelFPoint& point) const;
  // Point, radius and mask of a dust repair. A mask that cannot be read is dropped: the spot is then found anew.
  void ConvertMask(zel::CCopyStampPositionInfo& position) const;

  // ---- the part of the output that shows the photo ----
  bool HasValidAreaLimits() const { return geometry_.rotation != 0 || lensLeavesGaps_; }
  struct Span {
    int64_t first, end;
    int64_t count() const { return std::max<int64_t>(end - first, 0); }
  };
  // The part of `columns` that shows the photo. The gaps of a lens are found pixel by pixel, and `budget` pays for
  // that. Any number of threads may ask at once.
  Span GetRowSpan(int64_t row, Span columns, zel::WorkBudget* budget) const;

 private:
  using Lens = std::shared_ptr<const zel::LensFrame>;
  struct EditSide {
    Lens lens;
    tagZelSize size{};
    double ownAngle = 0, angle = 0;  // against the sensor, and from there to the output
    bool otherLens = false, otherAngle = false;
  };
  struct KnownLens {
    ZelEditGeometry settings;
    Lens lens;
  };
  Lens LensOf(const ZelEditGeometry& edit);
  double OutputAngle() const { return geometry_.orientation + geometry_.rotation; }
  tagZelFPoint MapPoint(const tagZelFPoint& point) const;

  zel::ZelRef<CZelPropertyServer> run_;
  double scale_;
  Lens lens_;
  bool lensLeavesGaps_;
  ZelEditGeometry geometry_;
  zel::FrameTurn toSensor_;  // from the output; every row of a stamp needs it
  EditSide edit_;
  std::vector<KnownLens> lenses_;
};
