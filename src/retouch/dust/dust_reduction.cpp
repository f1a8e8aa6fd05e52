#include "retouch/dust/dust_reduction.h"

#include "base/mask_runs.h"
#include "base/parallel.h"
#include "retouch/dust/dust_detection.h"
#include "retouch/dust/dust_repair.h"
#include "retouch/rgb_view.h"

using namespace zel;
using namespace zel::dust;

namespace {

// No speck is near that. Stored ones may have been doubled with the RAW size.
constexpr uint32_t kLargestRadius = 512, kLargestStoredRadius = 2 * kLargestRadius;

// A spot in a picture.
struct Place {
  RgbView16 picture;
  Point centre;
  int64_t radius;

  Rect WorkingArea() const { return SquareAround(centre, kDustReach * radius).Intersect(Rect::Of(picture.size())); }
  // What a repair may change.
  Rect Square() const { return SquareAround(centre, radius).Intersect(Rect::Of(picture.size())); }
  bool CanBeRepaired() const { return std::min(Square().width, Square().height) > 1; }
  Point InSite(Point p) const { return {p.x - centre.x + kDustReach * radius, p.y - centre.y + kDustReach * radius}; }
  uint16_t& Sample(size_t colour, Point p) const { return picture.planes[colour][static_cast<int32_t>(p.y)][p.x]; }

  Site Read(Spot spot) const {
    const Rect area = WorkingArea();
    const Point corner = InSite({area.x, area.y});
    Site site{Patch<Rgb>({corner.x, corner.y, area.width, area.height}), InSite(centre), radius, spot};
    Rgb* next = site.pixels.cells().data();
    ForEachPoint(area, [&](Point p) { *next++ = {Sample(0, p), Sample(1, p), Sample(2, p)}; });
    return site;
  }
  void Write(const Site& site) const {
    ForEachPoint(Square(), [&](Point p) {
      const Rgb pixel = site.pixels[InSite(p)];
      Sample(0, p) = pixel.r, Sample(1, p) = pixel.g, Sample(2, p) = pixel.b;
    });
  }
};

RgbView16 PixelsOf(const CZelImage& image) {
  const auto pixels = RgbView16::Of(image);
  if (!pixels) throw CZelException(kZelError_NotSupported);
  return *pixels;
}

// Of bright spots: 1/90 of the longer side.
int64_t SizeLimitOf(Size picture) {
  return std::clamp<int64_t>((std::max(picture.width, picture.height) + 45) / 90, 3, 45);
}

std::optional<CCopyStampPositionInfo> FindAndRepair(CZelImage& image, tagZelPoint point, uint32_t radius, Spot spot,
                                                    bool listed, Log* log, WorkBudget* budget) {
  const Place place{PixelsOf(image), {point.x, point.y}, radius};
  if (radius > kLargestRadius || !place.CanBeRepaired()) {
    Tell(log, "\n");
    return std::nullopt;
  }
  Site site = place.Read(spot);
  std::optional<SpotMap> map = DetectDustSpot(site, {SizeLimitOf(place.picture.size()), listed, log});
  if (!map || !RepairDustSpot(site, *map, MapSource::Found, log)) return std::nullopt;
  // All that can fail comes before the picture changes.
  auto position =
      CCopyStampPositionInfo::Masked(point, radius, place.WorkingArea().Record(), EncodeMaskRuns(map->cells()));
  if (budget) PayForSpot(*budget, position, place.picture.size());
  place.Write(site);
  return position;
}

std::optional<std::vector<uint8_t>> StoredMapOf(const CCopyStampPositionInfo& position) {
  return position.mask.empty() ? std::nullopt : DecodeMaskRuns(position.mask, 2 * position.brushSize + 1);
}

// A stored spot that is paid for.
class StoredSpot {
 public:
  StoredSpot(const ZelDustCanvas& canvas, const CCopyStampPositionInfo& position, uint32_t kind)
      : position_(&position),
        place_{PixelsOf(canvas.image), PixelOf(position.destination, canvas.origin), position.brushSize},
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
    if (std::ranges::any_of(spots.first(count),
                            [&](const auto& spot) { return reads(spot, next) || reads(next, spot); }))
      break;
  }
  return count;
}

}  // namespace

std::optional<CCopyStampPositionInfo> zel::CreateDustReductionPosition(CZelImage& image, tagZelPoint point,
                                                                       uint32_t radius, uint32_t mode,
                                                                       WorkBudget& budget) {
  return FindAndRepair(image, point, radius, mode == 1 ? Spot::Bright : Spot::Dark, false, nullptr, &budget);
}

std::optional<CCopyStampPositionInfo> zel::CreateDustDeletePosition(CZelImage& image, tagZelPoint point,
                                                                    uint32_t radius, Log* log) {
  return FindAndRepair(image, point, radius, Spot::Dark, true, log, nullptr);
}

void zel::PayForSpot(WorkBudget& budget, const CCopyStampPositionInfo& position, Size whole) {
  const Rect square = SquareAround(PixelOf(position.destination), position.brushSize);
  if (square.Intersect(Rect::Of(whole)).empty()) return;
  if (position.brushSize > kLargestStoredRadius) throw CZelException(kZelError_OutOfMemory);
  budget.Spend(1, price::kSpot);
  budget.Spend(static_cast<double>(WorkBudget::AreaOf(square.size())),
               position.mask.empty() ? price::kSearchedCell : price::kSpotCell);
  if (const auto map = StoredMapOf(position))
    budget.Spend(static_cast<double>(std::ranges::count(*map, kSpotCell)), price::kRepairedCell);
}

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
        PayForSpot(budget, position, whole);
        const StoredSpot spot({image, origin, whole}, position, CCopyStampInfo::kDustDelete);
        if (spot.place().CanBeRepaired()) spots.push_back(spot);
      }
    for (std::span<const StoredSpot> rest = spots; !rest.empty();) {
      const size_t count = CountIndependent(rest);
      Check(ParallelRows(static_cast<int32_t>(count), [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i) rest[static_cast<size_t>(i)].Repair();
      }));
      rest = rest.subspan(count);
    }
    return kZelError_None;
  });
}
