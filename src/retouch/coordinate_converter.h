// Edits are recorded in the pixels of the picture as it was shown then. This carries them to the picture of a run,
// which may since have been turned, straightened, corrected for its lens or reduced, and knows which of that picture's
// pixels show the photo and which an empty corner.
#pragma once

#include <vector>

#include "base/geometry.h"
#include "property/retouching/stamp_record.h"
#include "run/geometry/point_conversion.h"
#include "run/property_server.h"

class CZelCopyStampCoordinateAxisConverter {
 public:
  // The output is the full view of `run`, its sides times `scale`.
  CZelCopyStampCoordinateAxisConverter(zel::ZelRef<CZelPropertyServer> run, double scale);

  const ZelEditGeometry& outputGeometry() const { return geometry_; }
  zel::Size scaledSize() const;
  double scale() const { return scale_; }
  // The output was turned.
  void RotateQuarterTurn(ZelQuarterTurn direction);

  // ---- from an edit to the output ----
  // Where the following points come from. Throws 3 for more settings of the lens than any history has seen.
  void SetEditGeometry(const ZelEditGeometry& edit);
  bool NeedsConversion() const { return edit_.otherLens || edit_.otherAngle || scale_ != 1.0; }
  tagZelFPoint ConvertPoint(const tagZelFPoint& point) const;
  // Point, radius and mask of a dust repair. A mask that cannot be read is dropped: the spot is then found anew.
  void ConvertMask(CCopyStampPositionInfo& position) const;

  // ---- the part of the output that shows the photo ----
  bool HasValidAreaLimits() const { return geometry_.rotation != 0 || output_.lensTable; }
  struct Span {
    int64_t first, end;
  };
  // What is left of some columns of a row. Any number of threads may ask at once.
  Span GetRowSpan(int64_t row, Span columns) const;

 private:
  struct EditSide {
    ZelRecipeGeometry frame;
    double angle = 0;  // from there to the output
    bool otherLens = false, otherAngle = false;
  };
  struct KnownLens {
    ZelEditGeometry settings;
    ZelRecipeGeometry frame;
  };
  const ZelRecipeGeometry& FrameWithLens(const ZelEditGeometry& edit);
  tagZelFPoint MapPoint(const tagZelFPoint& point) const;
  bool IsInValidArea(int64_t column, int64_t row) const;

  zel::ZelRef<CZelPropertyServer> run_;
  double scale_;
  ZelRecipeGeometry output_;
  ZelEditGeometry geometry_;
  EditSide edit_;
  std::vector<KnownLens> lenses_;
};
