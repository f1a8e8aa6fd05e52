/*
 * Builds a new history from a stored one, in the coordinates of the converter's output. Each of
 * the three functions feeds the records in their order to one Conversion, which pays for them from
 * a single budget, converts the positions and appends the result to the target. For copy stamps
 * and part adjustments, records that were undone are appended like the others and undone again at
 * the end, so they can still be redone. The stored history is only read.
 */
#include "retouch/history_conversion.h"

#include <algorithm>

#include "property/retouching/stamp_scaling.h"
#include "retouch/work_budget.h"

namespace zel {
namespace {

using Converter = CZelCopyStampCoordinateAxisConverter;

enum class Positions { Strokes, Repairs };

class Conversion {
 public:
  Conversion(Converter& converter, CZelCopyStampHistoryData& target)
      : converter_(converter),
        target_(target),
        fullSize_{converter.outputGeometry().size.width, converter.outputGeometry().size.height},
        budget_(fullSize_) {}

  void Append(const CCopyStampInfo& record, const ZelEditGeometry& from, Positions positions) {
    for (const CCopyStampPositionInfo& position : record.positions) PayForMask(position);
    converter_.SetEditGeometry(from);
    if (!converter_.NeedsConversion()) return target_.AddRecord(record);
    CCopyStampInfo converted = record;
    for (CCopyStampPositionInfo& position : converted.positions)
      positions == Positions::Strokes ? ConvertStroke(position) : ConvertRepair(position);
    target_.AddConvertedRecord(std::move(converted), record);
  }

  // Marks the last `count` records as undone.
  void Undo(size_t count) {
    for (size_t i = 0; i < count; ++i) target_.MoveCurrent(CZelCopyStampHistoryData::Move::Undo);
  }

 private:
  void ConvertStroke(CCopyStampPositionInfo& position) {
    budget_.Spend(2, price::kPoint);
    if (!position.isSingleValue) position.source = converter_.ConvertPoint(position.source);
    position.destination = converter_.ConvertPoint(position.destination);
    if (converter_.scale() != 1.0) position.brushSize = ScaleBrushSize(position.brushSize, converter_.scale());
  }

  bool IsOversized(const CCopyStampPositionInfo& position) const {
    return position.brushSize > LargestBrushRadius(fullSize_);
  }

  // A few stored bytes can stand for millions of cells. Masks that need no conversion are paid for too, as an editing
  // mode turns them with its picture.
  void PayForMask(const CCopyStampPositionInfo& position) {
    // At scale 1 a brush size of 4095 gives a side of 8191 and stays below this limit; 4096 gives
    // 8193 and is refused.
    constexpr uint64_t kMostCells = 1 << 26;
    if (position.mask.empty() || IsOversized(position)) return;
    // Scales below 1 count as 1, since the stored mask is that large already: size 100 costs 201 x
    // 201 = 40401 cells at scale 0.5, and 402 x 402 = 161604 at scale 2.
    const auto side = ToInt<int64_t>((2.0 * position.brushSize + 1) * std::max(converter_.scale(), 1.0));
    const uint64_t cells = WorkBudget::AreaOf({side, side});
    if (cells > kMostCells) throw CZelException(kZelError_OutOfMemory);
    budget_.Spend(static_cast<double>(cells), price::kMaskCell);
  }

  void ConvertRepair(CCopyStampPositionInfo& position) {
    // PayForMask charges nothing for an oversized mask, so it is dropped before the converter can
    // work on it.
    if (IsOversized(position)) position.mask.clear();
    converter_.ConvertMask(position);
  }

  Converter& converter_;
  CZelCopyStampHistoryData& target_;
  const Size fullSize_;
  // One budget for the whole history, so many cheap records can add up to a refusal. It is built
  // from `fullSize_`, which has to be declared before it.
  WorkBudget budget_;
};

}  // namespace

ZelRef<CZelCopyStampHistoryData> ConvertCopyStampHistory(const CZelCopyStampHistoryData& stored, Converter& converter,
                                                         ZelDustRepairs repairs) {
  auto history = MakeZel<CZelCopyStampHistoryData>(stored.imageSize());
  Conversion conversion(converter, *history);
  int64_t index = 0;
  size_t undone = 0;
  for (const CCopyStampInfo& record : stored.records()) {
    // `index` moves on before the filter, as `current` counts the left-out records too, while
    // `undone` counts only those taken. With five stored records, current 2 and the last one left
    // out, one record is undone in the result.
    const bool stamp = record.kind == CCopyStampInfo::kCopyStamp, counts = index++ <= stored.current();
    if (!stamp && !(record.IsDustRepair() && repairs == ZelDustRepairs::Kept)) continue;
    conversion.Append(record, record.geometry, stamp ? Positions::Strokes : Positions::Repairs);
    undone += !counts;
  }
  conversion.Undo(undone);
  return history;
}

ZelRef<CZelCopyStampHistoryData> ConvertDustDeleteHistory(const CZelCopyStampHistoryData& stored,
                                                          Converter& converter) {
  auto history = MakeZel<CZelCopyStampHistoryData>();
  Conversion conversion(converter, *history);
  for (const CCopyStampInfo& record : stored.records())
    conversion.Append(record, converter.outputGeometry(), Positions::Repairs);
  return history;
}

ZelRef<CZelPartAdjustmentHistoryData> ConvertPartAdjustmentHistory(const CZelPartAdjustmentHistoryData& stored,
                                                                   Converter& converter) {
  auto history = MakeZel<CZelPartAdjustmentHistoryData>(stored.imageSize());
  Conversion conversion(converter, *history);
  for (const CCopyStampInfo& record : stored.records()) conversion.Append(record, record.geometry, Positions::Strokes);
  // `current` is the index of the last record in effect: five records with current 2 give 5 - 3 =
  // 2 to undo, and -1 gives all five.
  conversion.Undo(stored.records().size() - static_cast<size_t>(stored.current() + 1));
  history->SetGroupRecipe(&stored.groupRecipe());
  history->scale = converter.scale();
  return history;
}

}  // namespace zel
