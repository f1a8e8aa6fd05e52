/*
 * Measures the luminance inside a circle and marks the pixels that stand out from its mean. Three
 * detectors with different thresholds each build a map of candidates, drop regions that cannot be
 * dust, and widen what is left; two of them also grow it over the soft edge. Their maps are united
 * and filtered once more. DetectDustSpot drives this and answers with no map when the contrast is
 * too low, when nothing is left, or when a listed spot lies on uneven ground.
 */
#include "retouch/dust/dust_detection.h"

#include <cstdlib>
#include <utility>

namespace zel::dust {
namespace {

constexpr int32_t kLeastContrast = 1024;

// The outermost cells stay as they are.
Patch<uint16_t> BoxMean3x3(const Patch<uint16_t>& map) {
  Patch<uint16_t> smooth = map;
  if (std::min(map.rect().width, map.rect().height) < 4) return smooth;
  ForEachPoint(Grown(map.rect(), -1), [&](Point p) {
    int32_t sum = 0;
    ForEachPoint(SquareAround(p, 1), [&](Point near) { sum += map[near]; });
    smooth[p] = static_cast<uint16_t>(sum / 9);
  });
  return smooth;
}

void DilateDustMap(SpotMap& map, int steps) {
  for (int step = 0; step < steps; ++step) {
    // Reads from a copy, so one step widens by one cell; otherwise cells just marked would spread
    // again in the same pass. A single cell becomes 5 after one step and 13 after two.
    const SpotMap before = map;
    ForEachPoint(map.rect(), [&](Point p) {
      if (before[p] != kSpotCell) return;
      for (const Point way : kFourWays)
        if (map.Holds(Step(p, way))) map[Step(p, way)] = kSpotCell;
    });
  }
}

// False when nothing is left.
bool RemoveIsolatedCells(SpotMap& map, const Rect& within) {
  // An area this small is not looked at, and the answer is true whether or not it holds cells.
  if (std::min(within.width, within.height) < 3) return true;
  bool any = false;
  ForEachPoint(Grown(within, -1), [&](Point p) {
    if (map[p] != kSpotCell) return;
    const bool joined = std::ranges::any_of(kFourWays, [&](Point way) { return map[Step(p, way)] != 0; });
    // Clearing in place is harmless to the cells still to come: a cell goes only if none of its
    // four neighbours is set, so it was nobody's neighbour.
    if (!joined) map[p] = 0;
    any |= joined;
  });
  return any;
}

class Detection {
 public:
  Detection(const Site& site, const Search& search)
      : site_(site),
        search_(search),
        clipped_(site.clipped()),
        luminance_(ExtractLuminanceMap(site)),
        smooth_(BoxMean3x3(luminance_)) {
    int64_t sum = 0, count = 0;
    ForEachPoint(clipped_, [&](Point p) {
      if (!site.InCircle(p)) return;
      sum += luminance_[p], ++count;
      darkest_ = std::min<int32_t>(darkest_, luminance_[p]), brightest_ = std::max<int32_t>(brightest_, luminance_[p]);
    });
    // With no pixel in the circle the mean is 0 and darkest_ stays above brightest_, so Run ends
    // at its contrast test.
    mean_ = count ? sum / count : 0;
  }

  // Two detectors grow a core over its soft edge; the third is for sloping ground, where they would flood everything.
  std::optional<SpotMap> Run() const {
    struct Detector {
      int32_t percent;  // of the way from the mean to the extreme
      bool grows;
      int widening;
    };
    constexpr Detector kDetectors[] = {{45, true, 2}, {50, true, 3}, {30, false, 3}};
    if (brightest_ - darkest_ < kLeastContrast) return std::nullopt;
    std::optional<SpotMap> all;
    for (const Detector& detector : kDetectors) {
      SpotMap map = BuildDustCandidates(detector.percent);
      // A detector that grows is not yet asked to cover the centre, because growth may still carry
      // the region there; it is asked after widening.
      FilterDustComponents(map, !detector.grows && search_.listed);
      if (detector.grows) GrowDustRegion(map);
      DilateDustMap(map, detector.widening);
      if (detector.grows) FilterDustComponents(map, search_.listed);
      if (!RemoveIsolatedCells(map, clipped_)) continue;
      if (!all) all.emplace(site_.square());
      ForEachPoint(WithoutFirstLines(), [&](Point p) { (*all)[p] |= map[p]; });
    }
    if (!all) return std::nullopt;
    // Regions that passed singly may have joined into one that is too large or touches the rim, so
    // the union is judged again.
    FilterDustComponents(*all, search_.listed);
    RemoveIsolatedCells(*all, clipped_);
    return all;
  }

  bool IsFlatAround(const SpotMap& map) const {
    if (std::min(clipped_.width, clipped_.height) < 7) return true;
    std::vector<int32_t> clean;
    ForEachPoint({clipped_.x + 1, clipped_.y + 1, clipped_.width - 1, clipped_.height - 1}, [&](Point p) {
      if (site_.InCircle(p) && map[p] == 0) clean.push_back(smooth_[p]);
    });
    // Without a clean pixel there is nothing to speak against flatness. Otherwise the mean
    // absolute deviation of the smoothed luminance decides.
    if (clean.empty()) return true;
    int64_t sum = 0, deviation = 0;
    for (const int32_t value : clean) sum += value;
    for (const int32_t value : clean) deviation += std::abs(sum / std::ssize(clean) - value);
    return deviation / std::ssize(clean) <= kLeastContrast;
  }

 private:
  // Whether `a` lies further towards the spot's kind of luminance.
  bool IsDustier(int64_t a, int64_t b) const { return site_.spot == Spot::Bright ? a > b : a < b; }

  // The clipped square without the first row and column of the whole one.
  Rect WithoutFirstLines() const {
    const Rect square = site_.square();
    return clipped_.Intersect({square.x + 1, square.y + 1, square.width, square.height});
  }

  SpotMap BuildDustCandidates(int32_t percent) const {
    constexpr int64_t kNearlyGrey = 16384;
    const int64_t extreme = site_.spot == Spot::Bright ? brightest_ : darkest_;
    // With mean 30000, darkest 20000 and 45 percent this is (900000 + 1650000) / 100 = 25500, and
    // a dark candidate has to lie below that.
    const int64_t threshold = (extreme * percent + mean_ * (100 - percent)) / 100;
    SpotMap map(site_.square());
    ForEachPoint(clipped_, [&](Point p) {
      if (site_.InCircle(p) && IsDustier(luminance_[p], threshold) &&
          Yuv::Of(site_.pixels[p]).SquaredChromaDistance({}) < kNearlyGrey * kNearlyGrey)
        map[p] = kSpotCell;
    });
    return map;
  }

  // Regions that reach the rim go on outside it, so they are no specks.
  void FilterDustComponents(SpotMap& map, bool atCentre) const {
    const bool bright = site_.spot == Spot::Bright;
    // Compared as squares to avoid roots; a single cell further than radius - 1 from the centre
    // rules out its whole region.
    const int64_t rim = (site_.radius - 1) * (site_.radius - 1);
    for (const Region& region : LabelMapRegions(map)) {
      const bool isDust =
          region.cells.size() >= (bright ? 3u : 8u) && (!atCentre || SpotMap::Inside(region.box, site_.centre)) &&
          !(bright && std::max(region.box.width, region.box.height) - 1 > 2 * search_.sizeLimit) &&
          std::ranges::none_of(region.cells, [&](Point p) { return SquaredDistance(p, site_.centre) > rim; });
      if (isDust) continue;
      for (const Point p : region.cells) map[p] = 0;
    }
  }

  // Outwards, as long as the pixels become cleaner.
  void GrowDustRegion(SpotMap& map) const {
    constexpr Point kWays[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}, {-1, -1}, {-1, 1}, {1, -1}, {1, 1}};
    const auto isOpen = [&](Point p) { return smooth_.Holds(p) && map[p] != kSpotCell; };
    std::vector<Point> front, next;
    ForEachPoint(clipped_, [&](Point p) {
      if (map[p] != kSpotCell) return;
      for (const Point way : kWays)
        if (isOpen(Step(p, way))) front.push_back(Step(p, way));
    });
    for (; !front.empty(); front = std::exchange(next, {})) {
      for (const Point cell : front) {
        // A cell can be queued by several neighbours, and may have been marked since.
        if (map[cell] == kSpotCell) continue;
        for (const Point way : kWays) {
          const Point beside = Step(cell, way);
          // A cell joins the spot only if an open neighbour is cleaner than itself, so growth
          // stops on level ground. Cells that queue others are marked at once, which is why the
          // loop ends.
          if (!isOpen(beside) || !IsDustier(smooth_[cell], smooth_[beside])) continue;
          next.push_back(beside);
          map[cell] = kSpotCell;
        }
      }
    }
  }

  const Site& site_;
  const Search& search_;
  const Rect clipped_;
  const Patch<uint16_t> luminance_, smooth_;
  // Start at the opposite extremes, so that the first pixel replaces both.
  int32_t darkest_ = 65535, brightest_ = 0;  // inside the circle
  int64_t mean_;
};

}  // namespace

std::optional<SpotMap> DetectDustSpot(const Site& site, const Search& search) {
  const Detection detection(site, search);
  std::optional<SpotMap> map = detection.Run();
  if (map && (!search.listed || detection.IsFlatAround(*map))) return map;
  Tell(search.log, map ? "x: ([DDD] not flat area)\n" : "x: (no dust)\n");
  return std::nullopt;
}

}  // namespace zel::dust
