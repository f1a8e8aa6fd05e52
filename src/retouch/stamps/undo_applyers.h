// Edits are taken back by putting saved areas into the picture again. Files do not hold them: for the edits of an
// earlier day they come from playing those once more.
#pragma once

#include "retouch/stamps/copy_stamp_applyer.h"

// Plays a history on the whole picture, and leaves in each record what it covered.
class CZelCopyStampApplyer2 {
 public:
  CZelCopyStampApplyer2(CZelCopyStampHistoryData& history, const CZelCopyStampCoordinateAxisConverter* converter)
      : history_(history), converter_(converter) {}
  // 7 for a picture that is no RgbView16, 3 for a history that would take too much time or memory.
  ZelError Apply(CZelImage& image);

 private:
  CZelCopyStampHistoryData& history_;
  const CZelCopyStampCoordinateAxisConverter* const converter_;
};

// Takes back all records of a history, from the last position to the first. Those without a saved area are passed over.
class CZelUndoCopyStampApplyer {
 public:
  explicit CZelUndoCopyStampApplyer(const CZelCopyStampHistoryData& history) : history_(history) {}
  ZelError Restore(CZelImage& image) const;

 private:
  const CZelCopyStampHistoryData& history_;
};

// Before a record is played: all that it may change becomes its one saved area.
void ZelSaveAreaOfRecord(zel::CCopyStampInfo& record, const CZelImage& image, zel::WorkBudget* budget = nullptr);
