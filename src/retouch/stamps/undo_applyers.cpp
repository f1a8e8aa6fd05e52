#include "retouch/stamps/undo_applyers.h"

#include "image/picture_operations.h"

using namespace zel;

void ZelSaveAreaOfRecord(CCopyStampInfo& record, const CZelImage& image, WorkBudget* budget) {
  const CopyStampArea area = CopyStampArea::Of(record);
  const Rect changed = (record.IsDustRepair() ? area.source : area.destination).Intersect(Rect::Of(ValidSizeOf(image)));
  if (changed.empty()) return;
  if (budget) {
    budget->SpendMemory(WorkBudget::AreaOf(changed.size()), image.channels * sizeof(uint16_t));
    budget->SpendMemory(sizeof(CZelImage));
  }
  auto saved = CopyOfArea(image, changed);
  for (CCopyStampPositionInfo& position : record.positions) position.savedArea = nullptr;
  record.positions.front().SetSavedArea(std::move(saved), changed.Record());
}

ZelError CZelCopyStampApplyer2::Apply(CZelImage& image) {
  return Guarded([&] {
    const Size size = ValidSizeOf(image);
    CZelCopyStampApplyer applyer(size, Rect::Of(size), history_, converter_);
    const ZelStampCanvas canvas = applyer.MakeCanvas(image, nullptr, {});
    for (const size_t index : applyer.selected_) {
      CCopyStampInfo& record = *history_.GetRecord(static_cast<uint32_t>(index));
      ZelSaveAreaOfRecord(record, image, canvas.budget);
      applyer.ApplyRecord(canvas, record);
    }
    return kZelError_None;
  });
}

ZelError CZelUndoCopyStampApplyer::Restore(CZelImage& image) const {
  const auto& records = history_.records();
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
