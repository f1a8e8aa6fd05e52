#include "hdr/alignment/cells.h"

#include <cmath>

#include "hdr/alignment/byte_planes.h"

namespace zel::hdr {
namespace {

// Circles, measured in cells.
Regions RegionsOf(int column, int row, int columns, int rows) {
  const struct {
    int x, y, radius;
  } circles[kRegionCount] = {{columns / 2, rows / 2, 13}, {0, 0, 4}, {columns, 0, 4}, {0, rows, 4}, {columns, rows, 4}};
  Regions regions;
  for (int k = 0; k < kRegionCount; ++k)
    regions[k] = std::hypot(column + 0.5 - circles[k].x, row + 0.5 - circles[k].y) < circles[k].radius;
  return regions;
}

// In a cell of 416 x 384 both squares are the central 256 x 256.
ZelAlignCell CellOf(const Rect& area, Regions regions) {
  const double byWidth = static_cast<double>(area.width) / 416, byHeight = static_cast<double>(area.height) / 384;
  const bool wide = area.width > area.height;
  const double across = wide ? byWidth : byHeight, down = wide ? byHeight : byWidth;
  const int64_t x = ToInt(static_cast<double>(area.x) + across * 80),
                y = ToInt(static_cast<double>(area.y) + down * 64);
  const int64_t side = ToInt(byHeight * 256);
  return {regions, area, {x, y, ToInt(across * 256), ToInt(down * 256)}, {x, y, side, side}};
}

// By how much pixels stand out above their four neighbours.
double EdgeMeanOf(Plane<const uint8_t> plane, const Rect& area) {
  if (area.empty()) return 0;
  const tagZelRect part = area.Record();
  int64_t sum = 0;
  for (int32_t y = part.y; y < part.y + part.height; ++y) {
    const uint8_t *above = plane.ClampedRow(y - 1), *row = plane[y], *below = plane.ClampedRow(y + 1);
    for (int32_t x = part.x; x < part.x + part.width; ++x) {
      const int beside = row[ClampIndex(x - 1, plane.width())] + row[ClampIndex(x + 1, plane.width())];
      sum += std::max(0, (4 * row[x] - beside - above[x] - below[x]) / 4);
    }
  }
  return static_cast<double>(sum) / static_cast<double>(area.width * area.height);
}

bool IsWellExposed(Plane<const uint8_t> frame, const Rect& area) {
  constexpr uint8_t kBurnt = 240;
  constexpr int64_t kMostPercent = 5;
  const Rect inside = area.Intersect(Rect::Of(SizeOf(frame)));
  if (inside.empty()) return false;
  const auto part = PartOf(frame, inside);
  int64_t burnt = 0;
  for (int32_t y = 0; y < part.height(); ++y)
    burnt += std::count_if(part[y], part[y] + part.width(), [](uint8_t level) { return level > kBurnt; });
  return burnt * 100 < kMostPercent * inside.width * inside.height;
}

}  // namespace

std::vector<ZelAlignCell> BuildHdrAlignGrid(Size size) {
  int columns = 13, rows = 9;
  int64_t left = size.width * 176 / 5760, top = size.height * 192 / 3840;
  if (size.width < size.height) std::swap(columns, rows), std::swap(left, top);
  const int64_t width = (size.width - 2 * left) / columns, height = (size.height - 2 * top) / rows;
  std::vector<ZelAlignCell> cells;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column)
      cells.push_back(
          CellOf({left + column * width, top + row * height, width, height}, RegionsOf(column, row, columns, rows)));
  return cells;
}

bool SelectTexturedCells(Plane<const uint8_t> sixteenth, std::span<ZelAlignCell> cells) {
  constexpr double kLeastMean = 25.0 / 52;
  for (ZelAlignCell& cell : cells)
    if (EdgeMeanOf(sixteenth, cell.area.Scaled(1.0 / 16)) < kLeastMean) cell.regions.reset();
  for (int k = 0; k < kRegionCount; ++k) {
    if (std::ranges::count_if(cells, [k](const ZelAlignCell& cell) { return cell.regions[k]; }) >= 3) continue;
    if (k == kWholeRegion) return false;
    for (ZelAlignCell& cell : cells) cell.regions.reset(k);
  }
  return true;
}

void FilterCellsByExposure(Plane<const uint8_t> frame, std::span<ZelAlignCell> cells) {
  for (ZelAlignCell& cell : cells)
    if (cell.regions.any() && !IsWellExposed(frame, cell.exposureArea)) cell.regions.reset();
}

}  // namespace zel::hdr
