/*
 * Blends the pixels around a source into those around a destination, weighted by a brush, as a
 * single stamp, a row of dabs or one sweep. ZelStampPosition chooses among the three, and all end
 * in Copy, which cuts the stamp to the picture and orders its rows so that it reads no pixel that
 * it has already changed. Where canvas.covered is set, the old pixels are saved there before they
 * are blended. ZelPayForStampPosition needs only the radius, so the cost can be charged before any
 * weights are built.
 */
#include "retouch/stamps/stamp_pixels.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "base/scratch.h"
#include "base/vectorised.h"

using namespace zel;

namespace {

constexpr double kWorthWorkers = 3e5;  // nanoseconds

Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point CornerOf(const Rect& rect) { return {rect.x, rect.y}; }
Rect Moved(const Rect& rect, Point by) { return {rect.x + by.x, rect.y + by.y, rect.width, rect.height}; }

// __restrict promises that the row written is not read through `source` as well, so a source that
// overlaps it has to be set aside first.
ZEL_VECTORISED void BlendRow(const uint16_t* __restrict source, const uint16_t* __restrict weights,
                             uint16_t* __restrict destination, int64_t count) {
  for (int64_t x = 0; x < count; ++x)
    destination[x] = static_cast<uint16_t>(BlendByWeight(source[x], destination[x], weights[x]));
}

void BlendRowThroughCurve(const uint16_t* source, const uint16_t* weights, uint16_t* destination, int64_t count,
                          const BlendCurve& curve) {
  for (int64_t x = 0; x < count; ++x) {
    // The weight depends on both samples, so it is looked for anew at each pixel and in each
    // colour.
    const int32_t weight = ZelFindCurveBlendWeight(source[x], destination[x], weights[x], curve);
    destination[x] = static_cast<uint16_t>(BlendByWeight(source[x], destination[x], weight));
  }
}

// The part of a stamp whose source and destination both lie inside the picture.
class Copy {
 public:
  // offset_ leads from the destination to the source, the reverse of the offset that Dab gets.
  // Canvas and weights are kept by reference and have to outlive the Copy.
  Copy(const ZelStampCanvas& canvas, Point source, Point destination, const WeightGrid& weights)
      : canvas_(canvas), weights_(weights), corner_(destination), offset_(source - destination) {
    const Rect picture = Rect::Of(canvas.to.size());
    // In a picture 100 wide, a stamp 21 wide at x 90 with its source at 70 has offset -20. The
    // picture moved by 20 spans 20 to 120, which leaves columns 90 to 99. A stamp onto itself
    // within one picture is left out, as it would change nothing.
    if (offset_ != Point{} || canvas.fromSecond)
      area_ = Moved(Rect::Of(weights.size()), corner_).Intersect(picture).Intersect(Moved(picture, Point{} - offset_));
  }

  const Rect& area() const { return area_; }

  // False when there is nothing to do.
  bool Run() const {
    if (area_.empty()) return false;
    const double work = static_cast<double>(WorkBudget::AreaOf(area_.size())) *
                        (canvas_.curve ? price::kCurvedPixel : price::kStampedPixel);
    const bool overlaps = !canvas_.fromSecond && !Moved(area_, offset_).Intersect(area_).empty();
    const auto rows = static_cast<int32_t>(area_.height);
    // So many rows can be blended at once: none of them reads what another writes.
    const auto apart = static_cast<int32_t>(overlaps && offset_.y != 0 ? std::abs(offset_.y) : rows);
    // What counts is the work in one band of `apart` rows, as the workers start anew for each.
    // With offset_.y -8 and 50 rows, the first band writes rows 42 to 49 and reads 34 to 41; only
    // then may the next band write those.
    if (work * apart / rows < kWorthWorkers) return BlendRows(0, rows, overlaps), true;
    for (int32_t first = 0; first < rows; first += apart)
      Check(ParallelRows(std::min(apart, rows - first),
                         [&](int32_t begin, int32_t end) { BlendRows(first + begin, first + end, overlaps); }));
    return true;
  }

 private:
  using Span = CZelCopyStampCoordinateAxisConverter::Span;

  // Those of the columns whose pixels, moved `by`, show the photo: an empty corner is neither painted nor copied.
  Span Valid(int64_t y, Span columns, Point by) const {
    // The converter counts from canvas_.origin, so the columns are moved there and back again.
    const int64_t shift = canvas_.origin.x + by.x;
    const Span valid = canvas_.converter->GetRowSpan(canvas_.origin.y + by.y + y,
                                                     {columns.first + shift, columns.end + shift}, canvas_.budget);
    return {valid.first - shift, valid.end - shift};
  }

  // Away from the source, so that no row is read after it was written; within a row the source is set aside first.
  void BlendRows(int32_t begin, int32_t end, bool overlaps) const {
    Scratch<uint16_t> aside;
    const bool limited = canvas_.converter && canvas_.converter->HasValidAreaLimits();
    for (int32_t i = begin; i < end; ++i) {
      // `i` counts rows in the order of work, not from the top. With the source above, the bottom
      // row goes first, because rows further up are still to be read.
      const int64_t y = offset_.y < 0 ? area_.bottom() - 1 - i : area_.y + i;
      const Span columns{area_.x, area_.right()};
      // First the columns that may be painted, then those of them whose source shows the photo
      // too. From here on `end` is a column, while the loop condition still means the last row.
      const auto [x, end] = limited ? Valid(y, Valid(y, columns, {}), offset_) : columns;
      const int64_t count = end - x;
      if (count == 0) continue;
      // Counted from the uncut corner: with corner_.x -5, column 0 of the picture takes weight 5
      // of the row.
      const uint16_t* weights = weights_.Row(y - corner_.y) + (x - corner_.x);
      for (size_t c = 0; c < 3; ++c) {
        const uint16_t* source = canvas_.from.planes[c][static_cast<int32_t>(y + offset_.y)] + x + offset_.x;
        uint16_t* destination = canvas_.to.planes[c][static_cast<int32_t>(y)] + x;
        // Source and destination share this row, so blending would soon read samples it has just
        // written. copy_n returns the end of the copy, hence the step back by count.
        if (overlaps && offset_.y == 0)
          source = std::copy_n(source, count, aside.Get(static_cast<uint64_t>(area_.width))) - count;
        canvas_.curve ? BlendRowThroughCurve(source, weights, destination, count, *canvas_.curve)
                      : BlendRow(source, weights, destination, count);
      }
    }
  }

  const ZelStampCanvas& canvas_;
  const WeightGrid& weights_;
  const Point corner_, offset_;
  Rect area_;
};

// `offset` leads from the source to the destination.
bool Dab(const ZelStampCanvas& canvas, Point centre, Point offset, const WeightGrid& brush) {
  // The grid has an odd width of twice the radius plus one, so half of it, rounded down, is the
  // radius.
  const Point corner = CornerOf(SquareAround(centre, brush.size().width / 2));
  const Copy copy(canvas, corner - offset, corner, brush);
  // Has to come before Run, which overwrites the pixels.
  if (canvas.covered) canvas.covered->Save(canvas.to, copy.area());
  return copy.Run();
}

Rect AreaOfLine(const ZelStampCanvas& canvas, const LineWalk& walk, const WeightGrid& brush) {
  return SweptArea(walk.line().from, walk.line().to, brush.size().width / 2).Intersect(Rect::Of(canvas.to.size()));
}

ZelStampResult ZelStampLine(const ZelStampCanvas& canvas, const LineWalk& walk, Point offset, const WeightGrid& brush) {
  ZelStampResult result{.changed = AreaOfLine(canvas, walk, brush)};
  // Only the dabs that can touch the picture.
  const auto [first, end] = walk.DabsWithin(Grown(Rect::Of(canvas.to.size()), brush.size().width));
  // One after the other, since a dab may read what an earlier one painted. `done` is true as soon
  // as one dab did something, while `changed` is the whole swept area in any case.
  for (int64_t dab = first; dab < end; ++dab) result.done |= Dab(canvas, walk[dab], offset, brush);
  return result;
}

// The weights within `area` of a brush that is drawn from one point to another: its cross-section along the way, closed
// by the whole brush at the end and open at the start.
WeightGrid ZelBuildSegmentMask(const Rect& area, Point from, Point to, const WeightGrid& brush) {
  // Both points have to differ, or the divisions by `more` and `length` would be by zero.
  // ZelStampPosition stamps once in that case.
  const int64_t radius = brush.size().width / 2;
  // The right half of the brush's middle row: index 0 is the middle, index `radius` the edge.
  const uint16_t* section = brush.Row(radius) + radius;
  const Point way = to - from;
  const int64_t squared = way.x * way.x + way.y * way.y;
  // `along` below is the distance along the way times its length, and so is `end`. For a way of
  // 10, 0 both are measured against 100: columns 0 to 9 belong to the sweep, and column 10 is left
  // to the cap.
  const double length = std::sqrt(static_cast<double>(squared)), end = std::floor(length + 0.5) * length;
  // Pixels are squares: a slanted line meets them earlier than their middles.
  const auto [less, more] = std::minmax({std::abs(way.x), std::abs(way.y)});
  // 0 for a level or upright line, 0.25 for a way of 10, 5 and 0.5 for a diagonal.
  const double slant = 0.5 * static_cast<double>(less) / static_cast<double>(more);
  // `aside` is the distance from the line times the length, so far pixels drop out by a comparison
  // of integers. The extra 1 leaves room for the slant, which is 0.5 at most.
  const auto reach = ToInt<int64_t>((static_cast<double>(radius) + 1) * length);

  WeightGrid mask(area.size());
  const Rect square = SquareAround(to, radius), cap = square.Intersect(area);
  const auto buildRow = [&](int64_t y) {
    uint16_t* weights = mask.Row(y - area.y);
    for (int64_t x = area.x; x < area.right(); ++x) {
      const Point p = Point{x, y} - from;
      const int64_t along = p.x * way.x + p.y * way.y, aside = std::abs(p.x * way.y - p.y * way.x);
      if (aside > reach || along < 0 || along > squared || static_cast<double>(along) >= end) continue;
      const double distance = std::max(static_cast<double>(aside) / length - slant, 0.0);
      if (distance > static_cast<double>(radius)) continue;
      const auto inner = static_cast<int64_t>(distance);
      const double part = distance - static_cast<double>(inner);
      // Distance 10.25 takes three quarters of section[10] and one quarter of section[11]. The min
      // keeps the second index inside the row when the distance is exactly the radius.
      weights[x - area.x] =
          static_cast<uint16_t>(section[inner] * (1 - part) + section[std::min(inner + 1, radius)] * part + 0.5);
    }
    if (y < cap.y || y >= cap.bottom()) return;
    const uint16_t* round = brush.Row(y - square.y) + (cap.x - square.x);
    weights += cap.x - area.x;
    // The cap fills only what the sweep left at 0, so where both meet it never replaces a weight
    // of the sweep.
    for (int64_t x = 0; x < cap.width; ++x)
      if (weights[x] == 0) weights[x] = round[x];
  };
  constexpr uint64_t kLargeArea = 1 << 18;  // smaller areas are done before the workers have started
  Check(ParallelRows(static_cast<int32_t>(area.height),
                     [&](int32_t begin, int32_t end) {
                       for (int64_t y = begin; y < end; ++y) buildRow(area.y + y);
                     },
                     {.workers = WorkBudget::AreaOf(area.size()) > kLargeArea ? 0 : 1}));
  return mask;
}

ZelStampResult ZelStampLineWithSegmentMask(const ZelStampCanvas& canvas, const LineWalk& walk, Point offset,
                                           const WeightGrid& brush) {
  const auto& [from, to] = walk.line();
  ZelStampResult result{.changed = AreaOfLine(canvas, walk, brush)};
  if (result.changed.empty()) return result;
  // A long thin line changes little of the rectangle around it.
  const auto [first, end] = walk.DabsWithin(Grown(result.changed, brush.size().width));
  // All is saved before the sweep, which changes the whole line in one go. The squares are larger
  // than the brush, so that they also take in what lies between two dabs: a brush 31 wide reaches
  // 15 pixels, its square 21.
  for (int64_t dab = first; canvas.covered && dab < end; ++dab)
    canvas.covered->Save(canvas.to, SquareAround(walk[dab], brush.size().width * 5 / 8 + 2));
  const WeightGrid segment = ZelBuildSegmentMask(result.changed, from, to, brush);
  const Point corner = CornerOf(result.changed);
  result.done = Copy(canvas, corner - offset, corner, segment).Run();
  // The cap is already part of the sweep, so the end is blended twice: at half weight, with the
  // same source, about a quarter of the old pixel remains.
  if (result.done) Dab(canvas, to, offset, brush);
  return result;
}

RgbView16 ViewOf(const CZelImage& image, ZelError otherwise) {
  const auto view = RgbView16::Of(image);
  if (!view) throw CZelException(otherwise);
  return *view;
}

}  // namespace

// `from` is built out of `to` when there is no second picture, so `to` has to be declared before
// it in the class.
ZelStampCanvas::ZelStampCanvas(CZelImage& picture, const CZelImage* second)
    : image(picture),
      to(ViewOf(picture, kZelError_NotSupported)),
      from(second ? ViewOf(*second, kZelError_NullPointer) : to),
      fromSecond(second != nullptr) {
  // Copy cuts source and destination to the size of `to` alone, so a smaller second picture would
  // be read past its edge.
  if (from.size() != to.size()) throw CZelException(kZelError_NullPointer);
}

ZelStampResult ZelStampCopy(const ZelStampCanvas& canvas, Point source, Point destination, const WeightGrid& weights) {
  const Copy copy(canvas, source, destination, weights);
  if (canvas.covered) canvas.covered->Save(canvas.to, copy.area());
  // Braced initialisers run in order, and `changed` is the area after cutting, empty when the
  // stamp lies outside.
  return {.done = copy.Run(), .changed = copy.area()};
}

ZelStampResult ZelStampPosition(const ZelStampCanvas& canvas, Point source, Point destination,
                                const std::optional<LineWalk>& way, ZelBrushMask& brush) {
  const WeightGrid& weights = brush.Weights();
  // A hard line without length has no direction for a segment mask and becomes one stamp. A soft
  // one still goes through its dabs.
  if (!way || (brush.IsHard() && way->line().from == way->line().to)) {
    const Point half{brush.radius(), brush.radius()};
    return ZelStampCopy(canvas, source - half, destination - half, weights);
  }
  // Only the way from source to destination counts here; where the dabs lie comes from the walk.
  return (brush.IsHard() ? ZelStampLineWithSegmentMask : ZelStampLine)(canvas, *way, destination - source, weights);
}

void ZelPayForStampPosition(WorkBudget& budget, Size whole, const std::optional<LineWalk>& way, int64_t radius,
                            bool isHard) {
  const int64_t side = 2 * radius + 1, height = std::min(side, whole.height);
  const auto pixels = [](Size size) { return static_cast<double>(WorkBudget::AreaOf(size)); };
  double dabs = 1;
  if (way && isHard) {
    const Rect line = SweptArea(way->line().from, way->line().to, radius).Intersect(Rect::Of(whole));
    // Pays for building the mask and blending it. `dabs` stays 1 for the full dab at the end of
    // the line.
    budget.Spend(pixels(line.size()), price::kLinePixel + price::kStampedPixel);
  } else if (way) {
    const auto [first, end] = way->DabsWithin(Grown(Rect::Of(whole), radius));
    dabs = static_cast<double>(end - first);
  }
  // A dab costs a fixed part, a part for each row and one for each pixel, cut to the picture's
  // size: radius 15 gives up to 31 rows and 961 pixels.
  budget.Spend(dabs, price::kStamp + static_cast<double>(height) * price::kStampedRow +
                         pixels({std::min(side, whole.width), height}) * price::kStampedPixel);
}
