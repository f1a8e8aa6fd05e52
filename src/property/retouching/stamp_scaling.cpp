/*
 * Copies a retouching history and fits its records to the same picture at another width. One
 * factor, new width over old, scales them all, and they share one budget of mask cells. A position
 * with a mask has it resampled if the budget and the mask functions allow; otherwise it drops the
 * mask and keeps scaled points and a scaled brush size. The history passed in stays as it is.
 */
#include "property/retouching/stamp_scaling.h"

#include <algorithm>

#include "base/numbers.h"

namespace zel {
namespace {

// The nearest cells of the old mask, around the same place of the picture. False leaves the position as it was.
bool ScaleMask(CCopyStampPositionInfo& position, double factor) {
  std::vector<uint8_t> cells;
  tagZelSize size{};
  if (position.DecodeBrushMask(cells, &size) != kZelError_None) return false;
  const auto old = static_cast<int32_t>(size.width);
  // An odd side, which encoding demands, leaves one cell in the middle: 3 cells at factor 2 give
  // 6, then 7.
  const int32_t side = ToInt(old * factor) | 1;
  const auto sources = [&](double centre) {
    const double scaledCentre = ToInt(centre * factor);
    std::vector<int32_t> places(static_cast<size_t>(side));
    for (int32_t i = 0; i < side; ++i) {
      // Goes from a cell of the new mask to its place in the scaled picture, back through the
      // factor, and on to a cell of the old mask. The clamp repeats edge cells where the new side
      // reaches past the old mask.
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
  // Moved last: the samples above are measured from the old destination, and after a failure
  // ScaleStampRecord scales it itself.
  position.destination = {static_cast<double>(ToInt(position.destination.x * factor)),
                          static_cast<double>(ToInt(position.destination.y * factor))};
  return true;
}

// Stored masks and the factor both come from a file.
class MaskLimit {
 public:
  MaskLimit(const tagZelSize& picture, double factor)
      : longestSide_(std::max(picture.width, picture.height)),
        factor_(std::max(factor, 1.0)),
        cellsLeft_(kSpareCells + static_cast<double>(picture.width) * picture.height) {}

  bool Allows(uint32_t radius) {
    // Counted at no less than the old size, as a mask to be shrunk is still decoded whole. Radius
    // 10 at factor 2 takes 42 * 42 = 1764 cells.
    const double side = (2.0 * radius + 1) * factor_;
    if (side > longestSide_ || side * side > cellsLeft_) return false;
    cellsLeft_ -= side * side;
    return true;
  }

 private:
  static constexpr double kSpareCells = 1 << 26;
  const double longestSide_, factor_;
  double cellsLeft_;
};

void ScaleStampRecord(CCopyStampInfo& record, double factor, MaskLimit& limit) {
  tagZelSize& size = record.geometry.size;
  size = {RoundToInt<uint32_t>(size.width * factor), RoundToInt<uint32_t>(size.height * factor)};
  for (CCopyStampPositionInfo& position : record.positions) {
    position.changedRect = {};
    if (!position.mask.empty() && limit.Allows(position.brushSize) && ScaleMask(position, factor)) continue;
    position.mask.clear();  // a spot of dust is then found anew
    for (double* value : {&position.source.x, &position.source.y, &position.destination.x, &position.destination.y})
      *value *= factor;
    // Never down to nothing: the result may be saved, and enlarged again.
    position.brushSize = std::max(ScaleBrushSize(position.brushSize, factor), std::min(position.brushSize, 1u));
  }
}

}  // namespace

uint32_t ScaleBrushSize(uint32_t size, double factor) {
  // The cap is even, so making an odd size even cannot wrap round to 0. 5 at factor 3 gives 15,
  // then 16.
  const auto scaled = std::min(ToInt<uint32_t>(size * factor), UINT32_MAX - 1);
  return scaled + scaled % 2;
}

ZelRef<CZelCopyStampHistoryData> ScaleStampHistory(const CZelCopyStampHistoryData& history,
                                                   const tagZelSize& imageSize) {
  const auto copy = history.Clone();
  auto scaled = ZelRef<CZelCopyStampHistoryData>::Retain(As<CZelCopyStampHistoryData>(copy.get()));
  if (!scaled) throw CZelException(kZelError_OutOfMemory);
  const double factor = static_cast<double>(imageSize.width) / history.imageSize().width;
  MaskLimit limit(imageSize, factor);
  for (uint32_t i = 0; CCopyStampInfo* record = scaled->GetRecord(i); ++i) ScaleStampRecord(*record, factor, limit);
  scaled->SetImageSize(imageSize);
  return scaled;
}

}  // namespace zel
