#include "property/retouching/stamp_scaling.h"

#include <algorithm>

#include "base/numbers.h"

using namespace zel;

namespace {

uint32_t ScaledBrush(uint32_t size, double factor) {
  const auto scaled = ToInt<uint32_t>(size * factor);
  return scaled + scaled % 2;
}

// The nearest cells of the old mask, around the same place of the picture. False leaves the position as it was.
bool ScaleMask(CCopyStampPositionInfo& position, double factor) {
  std::vector<uint8_t> cells;
  tagZelSize size{};
  if (position.DecodeBrushMask(cells, &size) != kZelError_None) return false;
  const auto old = static_cast<int32_t>(size.width);
  const int32_t side = ToInt(old * factor) | 1;
  const auto sources = [&](double centre) {
    const double scaledCentre = ToInt(centre * factor);
    std::vector<int32_t> places(static_cast<size_t>(side));
    for (int32_t i = 0; i < side; ++i) {
      const double at = (scaledCentre - (side / 2 - (i + 1))) / factor;
      places[static_cast<size_t>(i)] = std::clamp(ToInt(at - (centre - old / 2) + 0.5) - 1, 0, old - 1);
    }
    return places;
  };
  const auto columns = sources(position.destination.x), rows = sources(position.destination.y);
  std::vector<uint8_t> scaled;
  scaled.reserve(columns.size() * rows.size());
  for (const int32_t row : rows)
    for (const int32_t column : columns) scaled.push_back(cells[static_cast<size_t>(row) * size.width + column]);
  const tagZelSize newSize{static_cast<uint32_t>(side), static_cast<uint32_t>(side)};
  if (position.EncodeBrushMask(scaled, newSize) != kZelError_None) return false;
  position.destination = {static_cast<double>(ToInt(position.destination.x * factor)),
                          static_cast<double>(ToInt(position.destination.y * factor))};
  return true;
}

}  // namespace

void ScaleStampRecord(CCopyStampInfo& record, double factor) {
  tagZelSize& size = record.geometry.size;
  size = {RoundToInt<uint32_t>(size.width * factor), RoundToInt<uint32_t>(size.height * factor)};
  for (CCopyStampPositionInfo& position : record.positions) {
    position.SetSavedArea(nullptr, {});  // what was saved belongs to the old size
    if (!position.mask.empty() && ScaleMask(position, factor)) continue;
    for (double* value : {&position.source.x, &position.source.y, &position.destination.x, &position.destination.y})
      *value *= factor;
    if (position.mask.empty()) position.brushSize = ScaledBrush(position.brushSize, factor);
  }
}

ZelRef<CZelCopyStampHistoryData> ScaleStampHistory(const CZelCopyStampHistoryData& history,
                                                   const tagZelSize& imageSize) {
  const auto copy = history.Clone();
  auto scaled = ZelRef<CZelCopyStampHistoryData>::Retain(As<CZelCopyStampHistoryData>(copy.get()));
  if (!scaled) throw CZelException(kZelError_OutOfMemory);
  const double factor = static_cast<double>(imageSize.width) / history.imageSize().width;
  for (uint32_t i = 0; CCopyStampInfo* record = scaled->GetRecord(i); ++i) ScaleStampRecord(*record, factor);
  scaled->SetImageSize(imageSize);
  return scaled;
}
