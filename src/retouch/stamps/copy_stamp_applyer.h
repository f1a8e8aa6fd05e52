// Plays the stamps and dust repairs of a history on a picture, or on a part of it. A stamp may copy from beside that
// part, and from what an earlier stamp left there: the applyer finds those records, and the areas that they read.
#pragma once

#include <span>
#include <vector>

#include "property/retouching/stamp_history.h"
#include "retouch/stamps/stamp_pixels.h"

namespace zel {

// What a stamp or a dust repair may write and read, uncut. Empty for other records.
struct CopyStampArea {
  Rect destination, source;
  static CopyStampArea Of(const CCopyStampInfo& record);
};

// Pays for the records of a history from `first` to before `end`, played on a picture of size `whole`.
void PayForStamps(WorkBudget& budget, const CZelCopyStampHistoryData& history, size_t first, size_t end, Size whole);

}  // namespace zel

// Made for one replay, on one thread. History and converter have to outlive it.
class CZelCopyStampApplyer {
 public:
  // `request` is the part that is wanted of a picture of `imageSize`. Undone records do not count. Throws 3 for a
  // history that would take too long.
  CZelCopyStampApplyer(zel::Size imageSize, const zel::Rect& request, const CZelCopyStampHistoryData& history,
                       const CZelCopyStampCoordinateAxisConverter* converter);

  // What has to be developed beside the request; none of them lies inside it or inside an earlier one.
  std::span<const zel::Rect> GetRects() const { return affected_; }
  // Around the request, those areas and all that is written.
  const zel::Rect& GetBounds() const { return bounds_; }

  void SetCurve(const zel::BlendCurve* curve) { curve_ = curve; }
  // `image` shows `rect`, which has to contain the bounds (96). 7 for a picture that is no RgbView16.
  ZelError ApplyToImage(CZelImage& image, const zel::Rect& rect);

 private:
  void SelectRecords();
  void Register(const zel::CopyStampArea& area);
  // Throws 96 when `rect` lacks something of the bounds.
  ZelStampCanvas MakeCanvas(CZelImage& image, const zel::Rect& rect);
  void ApplySideBySide(const ZelStampCanvas& canvas, std::span<const size_t> wave) const;

  const zel::Rect picture_, request_;
  const CZelCopyStampHistoryData& history_;
  const CZelCopyStampCoordinateAxisConverter* const converter_;
  const zel::BlendCurve* curve_ = nullptr;
  zel::WorkBudget budget_;
  std::vector<size_t> selected_;  // in the order of the history
  std::vector<zel::Rect> affected_;
  zel::Rect bounds_;
};

// Plays records one after the other on a whole picture, and saves what they cover.
class CZelCopyStampApplyer2 {
 public:
  CZelCopyStampApplyer2(const CZelCopyStampHistoryData& history, const CZelCopyStampCoordinateAxisConverter* converter,
                        ZelCoveredPixels& covered)
      : history_(history), converter_(converter), covered_(covered) {}
  // Plays the records from `first` to before `end`. 7 for a picture that is no RgbView16, 3 for a history that would
  // take too long.
  ZelError Apply(CZelImage& image, size_t first, size_t end);

 private:
  const CZelCopyStampHistoryData& history_;
  const CZelCopyStampCoordinateAxisConverter* const converter_;
  ZelCoveredPixels& covered_;
};
