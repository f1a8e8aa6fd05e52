/*
 * Playing a history forward hands ApplyOneByOne a callback that copies the pixels a record may
 * change; restoring walks the same records backwards and merges those copies into the picture. The
 * copies are kept in the position records of the history that both sides refer to, so there is
 * nothing to take back until they have been saved.
 */
#include "retouch/stamps/undo_applyers.h"

#include "image/picture_operations.h"

using namespace zel;

void ZelSaveAreaOfRecord(CCopyStampInfo& record, const CZelImage& image, WorkBudget* budget) {
  const CopyStampArea area = CopyStampArea::Of(record);
  const Rect changed = (record.IsDustRepair() ? area.source : area.destination).Intersect(Rect::Of(ValidSizeOf(image)));
  if (changed.empty()) return;
  // Paid before the copy is made, so that a budget that is too small throws while the record still
  // has its old areas.
  if (budget) {
    budget->SpendMemory(WorkBudget::AreaOf(changed.size()), image.channels * sizeof(uint16_t));
    budget->SpendMemory(sizeof(CZelImage));
  }
  auto saved = CopyOfArea(image, changed);
  for (CCopyStampPositionInfo& position : record.positions) position.savedArea = nullptr;
  record.positions.front().SetSavedArea(std::move(saved), changed.Record());
}

ZelError CZelCopyStampApplyer2::Apply(CZelImage& image) {
  const Rect whole = Rect::Of(ValidSizeOf(image));
  const auto save = [&](size_t index, WorkBudget& budget) {
    ZelSaveAreaOfRecord(*history_.GetRecord(static_cast<uint32_t>(index)), image, &budget);
  };
  return CZelCopyStampApplyer(whole.size(), whole, history_, converter_).ApplyOneByOne(image, whole, save);
}

ZelError CZelUndoCopyStampApplyer::Restore(CZelImage& image) const {
  const auto& records = history_.records();
  // The order has to be the reverse of playing: where edits overlap, the oldest saved area must be
  // written last to win.
  for (auto record = records.rbegin(); record != records.rend(); ++record) {
    for (auto position = record->positions.rbegin(); position != record->positions.rend(); ++position) {
      if (!position->savedArea) continue;
      const tagZelRect& place = position->changedRect;
      const ZelError error =
          MergeImage(*position->savedArea, {0, 0, place.width, place.height}, image, {place.x, place.y});
      if (error != kZelError_None) return error;
    }
  }
  return kZelError_None;
}
