// Spreads a picture operation over the workers in tiles: wide enough that memory streams, small enough that the rows
// which a filter keeps stay in the cache.
#pragma once

#include <atomic>

#include "base/parallel.h"
#include "proc/detail/work_planes.h"
#include "proc/operations.h"

namespace zel {

struct Tile {
  static constexpr int32_t kWidth = 1024, kHeight = 192;  // at most
  int32_t x, y, width, height;

  template <class T>
  Plane<T> Of(Plane<T> plane) const {
    return plane.Part(x, y, width, height);
  }
};

// What a call fills of its output.
inline Rect AreaOf(const OperationCall& call) {
  const Rect all = Rect::Of({call.output.width, call.output.height}), area = Rect::From(call.area);
  return area.empty() ? all : all.Intersect(area);
}

// Calls work(tile, tools) until `area` is covered, and reports after each. A worker keeps its Tools from tile to tile.
template <class Tools, class Work>
ZelError ForEachTile(const OperationCall& call, const Rect& area, Work work) {
  const auto width = static_cast<int32_t>(area.width), height = static_cast<int32_t>(area.height);
  const int32_t across = (width + Tile::kWidth - 1) / Tile::kWidth;
  const int32_t count = across * ((height + Tile::kHeight - 1) / Tile::kHeight);
  std::atomic<int32_t> done{0};
  return ParallelRows(count, [&](int32_t first, int32_t last) -> ZelError {
    Tools tools;
    for (int32_t i = first; i < last; ++i) {
      const int32_t x = i % across * Tile::kWidth, y = i / across * Tile::kHeight;
      work(Tile{static_cast<int32_t>(area.x) + x, static_cast<int32_t>(area.y) + y, std::min(Tile::kWidth, width - x),
                std::min(Tile::kHeight, height - y)},
           tools);
      if (const ZelError error = call.Report(++done * 100.0 / count); error != kZelError_None) return error;
    }
    return kZelError_None;
  });
}

}  // namespace zel
