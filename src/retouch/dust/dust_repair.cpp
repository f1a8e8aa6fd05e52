/*
 * Compares the spot with the clean pixels in its circle, then repairs it in passes that share one
 * map. Regions too wide for an axis are filled from eight ways first. A faint spot then has its
 * remaining cells filled likewise; otherwise they are copied or interpolated one by one, checked
 * for edges and smoothed. The repairing passes overwrite a cell's mark with a code for its repair,
 * and later passes choose their cells by these codes, so the order of calls in RepairDustSpot
 * shapes the result.
 */
#include "retouch/dust/dust_repair.h"

#include <cstdlib>

#include "retouch/dust/dust_fill.h"
#include "retouch/dust/dust_texture.h"

namespace zel::dust {
namespace {

// How a cell was repaired.
enum Repaired : uint8_t { kFilled = 252, kCopied = 253, kInterpolated = 254, kAveraged = 255 };

struct Assessment {
  enum Verdict { kNoSpot, kFaint, kDistinct } verdict = kNoSpot;
  int32_t contrast = 0;
};

// The spread of the clean luminances sets how much contrast counts as distinct. With a spread of
// 6000, a contrast of 1100 is distinct (limit 1024); with 9000 it is faint (limit 1536).
Assessment AssessRepairArea(const Site& site, const SpotMap& map) {
  struct {
    int64_t sum = 0, count = 0;
  } spot, clean;
  int32_t least = 65535, highest = 0;
  ForEachPoint(site.clipped(), [&](Point p) {
    if (!site.InCircle(p)) return;
    const int32_t luminance = Yuv::Of(site.pixels[p]).y;
    auto& kind = map[p] ? spot : clean;
    kind.sum += luminance, ++kind.count;
    if (!map[p]) least = std::min(least, luminance), highest = std::max(highest, luminance);
  });
  // Without pixels of both kinds a mean would divide by zero; the answer is then kNoSpot with
  // contrast 0.
  if (spot.count == 0 || clean.count == 0) return {};
  const auto contrast = static_cast<int32_t>(std::abs(clean.sum / clean.count - spot.sum / spot.count));
  const int32_t range = highest - least;
  const bool distinct = range > 32768 || contrast >= (range <= 8192 ? 1024 : 1536);
  return {distinct ? Assessment::kDistinct : Assessment::kFaint, contrast};
}

class Repair {
 public:
  Repair(Site& site, SpotMap& map, int32_t contrast)
      : site_(site), map_(map), clipped_(site.clipped()), boundaries_(site, map), contrast_(contrast) {}

  // Regions that are too wide for an axis to reach across.
  bool FillWideRegions() {
    // The longer side of the box decides: a region of 52 by 3 is filled here, one of 51 by 51 is
    // left to the later passes.
    constexpr int64_t kWidest = 51;
    Patch<Work> work(map_.rect());
    for (const Region& region : LabelMapRegions(map_))
      if (std::max(region.box.width, region.box.height) > kWidest)
        for (const Point p : region.cells) work[p] = Work::Filled;
    return FillEightWay(work);
  }

  bool FillTheRest() {
    Patch<Work> work(map_.rect());
    ForEachOpenCell([&](Point p) { work[p] = Work::Filled; });
    return FillEightWay(work);
  }

  void RepairCellByCell() {
    constexpr int64_t kLargestWithoutCopies = 10;
    if (site_.radius > kLargestWithoutCopies) {
      ForEachOpenCell([&](Point p) {
        // A cell without a successful copy keeps kSpotCell, so the next pass still finds it.
        if (RepairAlongAxes(site_, p, boundaries_.FindEightWayBoundary(p))) map_[p] = kCopied;
      });
    }
    ForEachOpenCell([&](Point p) {
      const Boundary boundary = boundaries_.FindEightWayBoundary(p);
      const bool interpolated = InterpolateBestAxis(site_, p, boundary);
      if (!interpolated) FillWithEightWayMean(site_, p, boundary);
      map_[p] = interpolated ? kInterpolated : kAveraged;
    });
  }

  // Cells that come from different sides may not fit together: with an edge in one of twenty, all are filled softly.
  void CheckWideRepair() {
    constexpr int32_t kEdge = 5120;
    if (!site_.pixels.rect().Contains(Grown(clipped_, 1))) return;
    const Patch<uint16_t> luminance = ExtractLuminanceMap(site_);
    Patch<Work> work(map_.rect());
    int64_t cells = 0, edges = 0;
    ForEachPoint(Grown(clipped_, -1), [&](Point p) {
      if (map_[p] == 0) return;
      work[p] = Work::Filled, ++cells;
      edges += std::ranges::any_of(kFourWays,
                                   [&](Point way) { return std::abs(luminance[p] - luminance[Step(p, way)]) > kEdge; });
    });
    // Of 100 cells, 5 with an edge leave the repair alone (100 < 100 fails), 6 have all of them
    // refilled. The refill sets their codes to kFilled, which keeps them out of the final
    // smoothing.
    if (cells < 20 * edges) FillEightWay(work);
  }

  void FinalRepairSmoothing() {
    const Rect rows{clipped_.x, clipped_.y + 1, clipped_.width, clipped_.height - 2};
    ForEachPoint(rows.Intersect(Grown(site_.pixels.rect(), -1)), [&](Point p) {
      if (map_[p] < kCopied) return;
      // The eight neighbours weigh 1 each, so a copied cell keeps 6 parts of 14, an interpolated
      // one 8 of 16 and an averaged one 12 of 20.
      const int32_t own = map_[p] == kCopied ? 6 : map_[p] == kInterpolated ? 8 : 12, total = own + 8;
      Yuv sum{};
      ForEachPoint(SquareAround(p, 1), [&](Point near) { sum.Add(Yuv::Of(site_.pixels[near]), near == p ? own : 1); });
      site_.pixels[p] = Yuv{sum.y / total, sum.u / total, sum.v / total}.ToRgb();
    });
  }

 private:
  template <class Visit>
  void ForEachOpenCell(Visit&& visit) {
    ForEachPoint(clipped_, [&](Point p) {
      if (map_[p] == kSpotCell) visit(p);
    });
  }

  // The cells that `work` marks; false when the picture has none of them.
  bool FillEightWay(Patch<Work>& work) {
    bool any = false;
    ForEachPoint(clipped_, [&](Point p) {
      if (work[p] != Work::Filled) return;
      FillWithEightWayMean(site_, p, boundaries_.FindEightWayBoundary(p));
      map_[p] = kFilled;
      any = true;
    });
    if (any) RestoreTexture(site_, work, contrast_);
    return any;
  }

  Site& site_;
  SpotMap& map_;
  const Rect clipped_;
  const Boundaries boundaries_;
  const int32_t contrast_;
};

}  // namespace

bool RepairDustSpot(Site& site, SpotMap map, MapSource source, Log* log) {
  const Assessment assessment = AssessRepairArea(site, map);
  if (assessment.verdict == Assessment::kNoSpot && source == MapSource::Found) {
    Tell(log, "x (pre-8way)\n");
    return false;
  }
  Repair repair(site, map, assessment.contrast);
  const bool wide = repair.FillWideRegions();
  if (assessment.verdict == Assessment::kFaint) {
    Tell(log, "o.\n");
    // FillTheRest stands first because `wide ||` would skip it after a wide region was filled.
    return repair.FillTheRest() || wide;
  }
  // A stored map with the verdict kNoSpot also comes here, with contrast 0.
  repair.RepairCellByCell();
  repair.CheckWideRepair();
  repair.FinalRepairSmoothing();
  Tell(log, "o\n");
  return true;
}

}  // namespace zel::dust
