/*
 * Finds and repairs single spots on a copy of their surroundings, and writes back only what
 * succeeded. Place reads that copy as a Site and writes it back. FindAndRepair detects a new spot
 * and records its mask as a position; StoredSpot repairs such a position again, from its mask if
 * it has one. CZelDDDApplyer charges a whole history through PayForSpot first, then repairs in
 * batches of spots that do not touch each other's pixels, in the order of the history.
 */
#include "retouch/dust/dust_reduction.h"

#include "base/mask_runs.h"
#include "base/parallel.h"
#include "retouch/coordinate_converter.h"
#include "retouch/dust/dust_detection.h"
#include "retouch/dust/dust_repair.h"
#include "retouch/rgb_view.h"

using namespace zel;
using namespace zel::dust;

namespace {

// Far larger than any speck of dust. Stored radii may have been doubled with the RAW size.
constexpr uint32_t kLargestRadius = 512, kLargestStoredRadius = 2 * kLargestRadius;

RgbView16 PixelsOf(const CZelImage& image) {
  const auto pixels = RgbView16::Of(image);
  if (!pixels) throw CZelException(kZelError_NotSupported);
  return *pixels;
}

// A spot in a picture.
class Place {
 public:
  // The canvas is copied but refers to the image, which has to outlive the Place.
  Place(const ZelDustCanvas& canvas, Point centre, int64_t radius)
      : canvas_(canvas), picture_(PixelsOf(canvas.image)), centre_(centre), radius_(radius) {}

  Rect WorkingArea() const { return SquareAround(centre_, kDustReach * radius_).Intersect(Rect::Of(picture_.size())); }
  // What a repair may change.
  Rect Square() const { return SquareAround(centre_, radius_).Intersect(Rect::Of(picture_.size())); }
  // Takes at least two pixels each way after clipping to the picture, so a spot outside it fails
  // too.
  bool CanBeRepaired() const { return std::min(Square().width, Square().height) > 1; }

  Site Read(Spot spot) const {
    const Rect area = WorkingArea();
    // The Site counts from three radii before the centre even where the picture ends sooner: a
    // centre at x = 10 with radius 10 puts picture column 0 at 20.
    const Point corner = InSite({area.x, area.y});
    Site site{Patch<Rgb>({corner.x, corner.y, area.width, area.height}), InSite(centre_), radius_, spot, {}};
    // Both the patch and ForEachPoint go row by row over the same size, so one running pointer is
    // enough.
    Rgb* next = site.pixels.cells().data();
    ForEachPoint(area, [&](Point p) { *next++ = {Sample(0, p), Sample(1, p), Sample(2, p)}; });
    if (canvas_.converter && canvas_.converter->HasValidAreaLimits()) FillCorners(site, area);
    return site;
  }
  void Write(const Site& site) const {
    ForEachPoint(Square(), [&](Point p) {
      // Pixels invented by FillCorners are not written back, so the empty corners stay as they
      // were.
      if (!site.Shows(InSite(p))) return;
      const Rgb pixel = site.pixels[InSite(p)];
      Sample(0, p) = pixel.r, Sample(1, p) = pixel.g, Sample(2, p) = pixel.b;
    });
  }

 private:
  Point InSite(Point p) const {
    return {p.x - centre_.x + kDustReach * radius_, p.y - centre_.y + kDustReach * radius_};
  }
  uint16_t& Sample(size_t colour, Point p) const { return picture_.planes[colour][static_cast<int32_t>(p.y)][p.x]; }

  // Continues the photo into its empty corners: their black would pass for dust, or be copied into a repair.
  void FillCorners(Site& site, const Rect& area) const {
    Rgb* const pixels = site.pixels.cells().data();
    // The converter counts in the whole picture, the canvas from its own corner; adding the origin
    // leads from the second to the first.
    const Point by = canvas_.origin;
    Rgb *first = nullptr, *last = nullptr;  // rows that show something of the photo
    for (int64_t y = area.y; y < area.bottom(); ++y) {
      Rgb* const row = pixels + (y - area.y) * area.width;
      const auto shown = canvas_.converter->GetRowSpan(y + by.y, {area.x + by.x, area.right() + by.x}, canvas_.budget);
      const int64_t left = shown.first - by.x - area.x;
      // Pushed for rows that show nothing as well, because Site::Shows finds a row's columns by
      // its index.
      site.shown.push_back({site.pixels.rect().x + left, site.pixels.rect().x + left + shown.count()});
      if (shown.count() == 0) {
        // An empty row repeats the last row that showed something. Those before the first such row
        // have nothing to copy yet and are filled after the loop.
        if (last) std::copy_n(last, area.width, row);
        continue;
      }
      Rgb *const begin = row + left, *const end = begin + shown.count();
      // The outermost shown pixels are stretched to both ends of the row.
      std::fill(row, begin, *begin);
      std::fill(end, row + area.width, end[-1]);
      if (!first) first = row;
      last = row;
    }
    if (first)
      for (Rgb* row = pixels; row != first; row += area.width) std::copy_n(first, area.width, row);
  }

  ZelDustCanvas canvas_;
  RgbView16 picture_;
  Point centre_;
  int64_t radius_;
};

// Of bright spots: 1/90 of the longer side.
int64_t SizeLimitOf(Size picture) {
  // The 45 added rounds to the nearest: 1800 pixels give 20. From 4005 pixels on, the upper limit
  // of 45 holds.
  return std::clamp<int64_t>((std::max(picture.width, picture.height) + 45) / 90, 3, 45);
}

std::optional<CCopyStampPositionInfo> FindAndRepair(const ZelDustCanvas& canvas, tagZelPoint point, uint32_t radius,
                                                    Spot spot, bool listed, Log* log) {
  const Place place(canvas, {point.x, point.y}, radius);
  if (radius > kLargestRadius || !place.CanBeRepaired()) {
    // Ends the line that the caller has begun in the log.
    Tell(log, "\n");
    return std::nullopt;
  }
  Site site = place.Read(spot);
  std::optional<SpotMap> map = DetectDustSpot(site, {SizeLimitOf(canvas.whole), listed, log});
  // The repair works on the Site alone, so giving up here leaves the picture untouched. The map is
  // not moved from, as its cells become the position's mask below.
  if (!map || !RepairDustSpot(site, *map, MapSource::Found, log)) return std::nullopt;
  // All that can fail comes before the picture changes.
  auto position =
      CCopyStampPositionInfo::Masked(point, radius, place.WorkingArea().Record(), EncodeMaskRuns(map->cells()));
  if (canvas.budget) PayForSpot(*canvas.budget, position, canvas.whole);
  place.Write(site);
  return position;
}

std::optional<std::vector<uint8_t>> StoredMapOf(const CCopyStampPositionInfo& position) {
  // The mask covers the unclipped square: a radius of 10 has 21 cells to a side.
  return position.mask.empty() ? std::nullopt : DecodeMaskRuns(position.mask, 2 * position.brushSize + 1);
}

// A stored spot that is paid for.
class StoredSpot {
 public:
  StoredSpot(const ZelDustCanvas& canvas, const CCopyStampPositionInfo& position, uint32_t kind)
      : position_(&position),
        place_(canvas, PixelOf(position.destination, canvas.origin), position.brushSize),
        search_{SizeLimitOf(canvas.whole), kind == CCopyStampInfo::kDustDelete, nullptr},
        spot_(kind == CCopyStampInfo::kDustRepair1 ? Spot::Bright : Spot::Dark) {}

  const Place& place() const { return place_; }

  // Without its mask the spot is found anew.
  bool Repair() const {
    if (!place_.CanBeRepaired()) return false;
    Site site = place_.Read(spot_);
    std::optional<SpotMap> map;
    if (position_->mask.empty()) {
      map = DetectDustSpot(site, search_);
    } else if (auto cells = StoredMapOf(*position_)) {
      // The stored cells replace those of a map over the whole square, even where it reaches
      // outside the picture; their number has to match it.
      map.emplace(site.square()).cells() = std::move(*cells);
    }
    const MapSource source = position_->mask.empty() ? MapSource::Found : MapSource::Stored;
    if (!map || !RepairDustSpot(site, std::move(*map), source, nullptr)) return false;
    place_.Write(site);
    return true;
  }

 private:
  const CCopyStampPositionInfo* position_;
  Place place_;
  Search search_;
  Spot spot_;
};

// The longest run from the start in which no spot reads what another writes: those are repaired side by side.
size_t CountIndependent(std::span<const StoredSpot> spots) {
  constexpr size_t kMost = 64;
  const auto reads = [](const StoredSpot& a, const StoredSpot& b) {
    return !a.place().WorkingArea().Intersect(b.place().Square()).empty();
  };
  size_t count = 1;
  for (; count < std::min(spots.size(), kMost); ++count) {
    const StoredSpot& next = spots[count];
    // Tested both ways, since with different radii one spot may read the other's square without
    // the reverse.
    if (std::ranges::any_of(spots.first(count),
                            [&](const auto& spot) { return reads(spot, next) || reads(next, spot); }))
      break;
  }
  return count;
}

}  // namespace

std::optional<CCopyStampPositionInfo> zel::CreateDustReductionPosition(
    CZelImage& image, tagZelPoint point, uint32_t radius, uint32_t mode, WorkBudget& budget,
    const CZelCopyStampCoordinateAxisConverter* converter) {
  return FindAndRepair({image, {}, PixelsOf(image).size(), converter, &budget}, point, radius,
                       mode == 1 ? Spot::Bright : Spot::Dark, false, nullptr);
}

std::optional<CCopyStampPositionInfo> zel::CreateDustDeletePosition(CZelImage& image, tagZelPoint point,
                                                                    uint32_t radius, Log* log) {
  // Without a budget or a converter: the caller has to charge the search itself, and empty corners
  // are not filled.
  return FindAndRepair({image, {}, PixelsOf(image).size()}, point, radius, Spot::Dark, true, log);
}

void zel::PayForSpot(WorkBudget& budget, const CCopyStampPositionInfo& position, Size whole) {
  const Rect square = SquareAround(PixelOf(position.destination), position.brushSize);
  // A spot wholly outside the picture costs nothing, whatever its size.
  if (square.Intersect(Rect::Of(whole)).empty()) return;
  // Has to come before the mask is decoded, because the decoded map grows with the square of the
  // radius.
  if (position.brushSize > kLargestStoredRadius) throw CZelException(kZelError_OutOfMemory);
  budget.Spend(1, price::kSpot);
  budget.Spend(static_cast<double>(WorkBudget::AreaOf(square.size())),
               position.mask.empty() ? price::kSearchedCell : price::kSpotCell);
  // On top of the square's area, a stored mask pays for the cells marked as dust.
  if (const auto map = StoredMapOf(position))
    budget.Spend(static_cast<double>(std::ranges::count(*map, kSpotCell)), price::kRepairedCell);
}

// Charges nothing and does not check the radius; PayForSpot has to be called for the position
// beforehand.
bool zel::ReplayDustReductionPosition(const ZelDustCanvas& canvas, const CCopyStampPositionInfo& position,
                                      uint32_t kind) {
  return StoredSpot(canvas, position, kind).Repair();
}

ZelError CZelDDDApplyer::Apply(CZelImage& image, Point origin, Size whole) const {
  return Guarded([&] {
    WorkBudget budget(whole);
    std::vector<StoredSpot> spots;
    for (const CCopyStampInfo& record : history_.records())
      for (const CCopyStampPositionInfo& position : record.positions) {
        // The entire history is paid for before the first repair, so one that costs too much
        // leaves the picture as it was.
        PayForSpot(budget, position, whole);
        const StoredSpot spot({image, origin, whole}, position, CCopyStampInfo::kDustDelete);
        // Spots that miss this part of the picture are paid for but not kept.
        if (spot.place().CanBeRepaired()) spots.push_back(spot);
      }
    for (std::span<const StoredSpot> rest = spots; !rest.empty();) {
      const size_t count = CountIndependent(rest);
      Check(ParallelRows(static_cast<int32_t>(count), [&](int32_t begin, int32_t end) {
        // A spot that cannot be repaired is passed over and does not stop the others.
        for (int32_t i = begin; i < end; ++i) rest[static_cast<size_t>(i)].Repair();
      }));
      // The next batch starts only when this one is done, so its spots read the repaired pixels.
      rest = rest.subspan(count);
    }
    return kZelError_None;
  });
}
