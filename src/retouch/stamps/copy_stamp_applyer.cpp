/*
 * Replays recorded copy stamps and dust repairs on an image. For a requested rectangle, the
 * constructor goes back through the history to pick the records that matter to it and widens the
 * bounds to what they read and write; the image given to ApplyToImage has to cover those bounds.
 * Stamps are paid for from a budget before any is played. The picked records then run in waves,
 * side by side where they keep clear of each other. The second class plays a range of records
 * strictly in order on a whole image.
 */
#include "retouch/stamps/copy_stamp_applyer.h"

#include <algorithm>

#include "base/parallel.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/line_walk.h"

using namespace zel;

namespace {

// Whether they overlap or touch.
bool ZelRectsMeet(const Rect& a, const Rect& b) {
  return !a.empty() && !b.empty() && a.x <= b.right() && b.x <= a.right() && a.y <= b.bottom() && b.y <= a.bottom();
}

CopyStampArea AreaOfStroke(const CCopyStampInfo& record) {
  CopyStampArea area;
  std::optional<Point> previous;
  for (const CCopyStampPositionInfo& position : record.positions) {
    const Point source = PixelOf(position.source), destination = PixelOf(position.destination);
    const int64_t radius = CZelStampMask::RadiusOf(position.brushSize);
    const Rect written = SweptArea(previous.value_or(destination), destination, radius);
    area.destination = Enclosing(area.destination, written);
    // The source is the written rectangle moved by the distance between the two points: with the
    // destination at x = 100 and the source at 160, it lies 60 further right.
    area.source = Enclosing(area.source, {written.x + source.x - destination.x, written.y + source.y - destination.y,
                                          written.width, written.height});
    previous = destination;
  }
  return area;
}

// Sorts records into waves, to be played one after the other. Those of one wave keep clear of each other, so they give
// the same pixels side by side as in the order of the history.
std::vector<std::vector<size_t>> SortIntoWaves(const CZelCopyStampHistoryData& history,
                                               std::span<const size_t> indices) {
  constexpr uint64_t kLargeArea = 1 << 20;  // such a record has work, and needs memory, for all workers by itself
  struct Placed {
    CopyStampArea area;
    bool large;
    size_t wave;
  };
  std::vector<Placed> placed;
  std::vector<std::vector<size_t>> waves;
  for (const size_t index : indices) {
    const CCopyStampInfo& record = history.records()[index];
    CopyStampArea area = CopyStampArea::Of(record);
    // A repair is taken to write all that it reads, so two repairs whose surroundings overlap
    // never share a wave.
    if (record.IsDustRepair()) area.destination = area.source;
    const bool large = WorkBudget::AreaOf(area.destination.size()) > kLargeArea;
    size_t wave = 0;
    // A record goes one wave after the latest one it conflicts with; two that merely read the same
    // place don't conflict. If B reads what A writes and C is clear of both, the waves are A and
    // C, then B. A large record gets a wave to itself.
    for (const Placed& earlier : placed) {
      if (large || earlier.large || ZelRectsMeet(area.destination, earlier.area.destination) ||
          ZelRectsMeet(area.destination, earlier.area.source) || ZelRectsMeet(area.source, earlier.area.destination))
        wave = std::max(wave, earlier.wave + 1);
    }
    placed.push_back({area, large, wave});
    // `wave` is at most one past the last, so one new wave is enough.
    if (wave == waves.size()) waves.emplace_back();
    waves[wave].push_back(index);
  }
  return waves;
}

// A brush that was too large to paint with has painted nothing.
bool HasPainted(const CCopyStampPositionInfo& position, int64_t radius, Size whole) {
  return position.applied || radius <= LargestBrushRadius(whole);
}

// Plays records that are paid for. Its brush keeps its weights from one position to the next.
class RecordPlayer {
 public:
  // `whole` is the picture that the canvas is a part of.
  RecordPlayer(const ZelStampCanvas& canvas, Size whole) : canvas_(canvas), whole_(whole) {}

  void ApplyRecord(const CZelCopyStampHistoryData& history, size_t index) {
    const CCopyStampInfo& record = history.records()[index];
    if (record.IsDustRepair()) {
      // The pixels have to be saved before the repair writes over them.
      if (canvas_.covered) canvas_.covered->Save(canvas_.to, CopyStampArea::Of(record).destination);
      ReplayDustReductionPosition({canvas_.image, canvas_.origin, whole_, canvas_.converter, canvas_.budget},
                                  record.positions.back(), record.kind);
    } else {
      ApplyCopyStampRecord(record, history.PaintedAs(index));
    }
  }

 private:
  // Positions draw with their own brush size, but the way to them is found with the size in
  // `painted`, which therefore needs as many positions as `record`.
  void ApplyCopyStampRecord(const CCopyStampInfo& record, const CCopyStampInfo& painted) {
    for (size_t i = 0; i < record.positions.size(); ++i) {
      const CCopyStampPositionInfo& position = record.positions[i];
      brush_.SetParams(record.brushShape, position.brushSize);
      if (HasPainted(position, brush_.radius(), whole_))
        ZelStampPosition(
            canvas_, PixelOf(position.source, canvas_.origin), PixelOf(position.destination, canvas_.origin),
            WayTo(i, record, painted, CZelStampMask::RadiusOf(painted.positions[i].brushSize), canvas_.origin), brush_);
    }
  }

  // Held by reference, so the canvas has to outlive the player.
  const ZelStampCanvas& canvas_;
  const Size whole_;
  CZelStampMask brush_;
};

}  // namespace

void zel::PayForStamps(WorkBudget& budget, const CZelCopyStampHistoryData& history, size_t first, size_t end,
                       Size whole) {
  int64_t known = -1;  // the radius of the brush that is paid for
  for (size_t index = first; index < end; ++index) {
    const CCopyStampInfo &record = history.records()[index], &painted = history.PaintedAs(index);
    if (record.IsDustRepair()) PayForSpot(budget, record.positions.back(), whole);
    if (record.kind != CCopyStampInfo::kCopyStamp) continue;
    for (size_t i = 0; i < record.positions.size(); ++i) {
      const int64_t radius = CZelStampMask::RadiusOf(record.positions[i].brushSize);
      // A brush that painted nothing is passed over before the size check, so it costs nothing and
      // can't stop the replay.
      if (!HasPainted(record.positions[i], radius, whole)) continue;
      if (radius > LargestReplayedRadius(whole)) throw CZelException(kZelError_OutOfMemory);
      // Paid at each change of radius; -1 matches none, so the first brush is paid for too.
      if (std::exchange(known, radius) != radius) PayForBrush(budget, radius);
      ZelPayForStampPosition(budget, whole,
                             WayTo(i, record, painted, CZelStampMask::RadiusOf(painted.positions[i].brushSize)), radius,
                             record.brushShape != CZelStampMask::kSoft);
    }
  }
}

// Other kinds of records, and repairs without a position, get empty areas. These meet nothing, so
// such records are never selected.
CopyStampArea CopyStampArea::Of(const CCopyStampInfo& record) {
  if (record.kind == CCopyStampInfo::kCopyStamp) return AreaOfStroke(record);
  if (!record.IsDustRepair() || record.positions.empty()) return {};
  const CCopyStampPositionInfo& spot = record.positions.back();
  const Point centre = PixelOf(spot.destination);
  return {SquareAround(centre, CZelStampMask::RadiusOf(spot.brushSize)),
          SquareAround(centre, kDustReach * spot.brushSize)};
}

CZelCopyStampApplyer::CZelCopyStampApplyer(Size imageSize, const Rect& request, const CZelCopyStampHistoryData& history,
                                           const CZelCopyStampCoordinateAxisConverter* converter)
    : picture_(Rect::Of(imageSize)),
      request_(request),
      history_(history),
      converter_(converter),
      budget_(imageSize),
      bounds_(request) {
  SelectRecords();
}

// From the last record back: one counts when it writes where the request, or a later one that counts, reads.
void CZelCopyStampApplyer::SelectRecords() {
  // `read` holds what counted records read beyond the request. Say record 3 writes into the
  // request and copies from a place outside: record 1, which wrote that place, then counts too,
  // while record 2, which wrote elsewhere, is dropped.
  std::vector<Rect> read;
  std::vector<CopyStampArea> shown, copied;
  for (auto index = static_cast<size_t>(history_.current() + 1); index-- > 0;) {
    const CopyStampArea area = CopyStampArea::Of(history_.records()[index]);
    const bool isShown = ZelRectsMeet(area.destination, request_);
    if (!isShown) {
      budget_.Spend(static_cast<double>(read.size()), price::kComparison);
      if (std::ranges::none_of(read, [&](const Rect& rect) { return ZelRectsMeet(area.destination, rect); })) continue;
    }
    selected_.push_back(index);
    (isShown ? shown : copied).push_back(area);
    // A source wholly inside the request needs no entry, since a record that writes there meets
    // the request anyway.
    if (const Rect source = area.source.Intersect(picture_); !request_.Contains(source)) read.push_back(source);
  }
  std::ranges::reverse(selected_);
  std::for_each(shown.rbegin(), shown.rend(), [this](const CopyStampArea& area) { Register(area); });
  for (const CopyStampArea& area : copied) Register(area);
}

void CZelCopyStampApplyer::Register(const CopyStampArea& area) {
  const Rect source = area.source.Intersect(picture_);
  bounds_ = Enclosing(Enclosing(bounds_, source), area.destination.Intersect(picture_));
  if (source.empty() || request_.Contains(source)) return;
  // Sources that reach outside the request are compared with those already kept, and one that lies
  // inside a known rectangle adds nothing.
  budget_.Spend(static_cast<double>(affected_.size()), price::kComparison);
  if (std::ranges::none_of(affected_, [&](const Rect& known) { return known.Contains(source); }))
    affected_.push_back(source);
}

ZelStampCanvas CZelCopyStampApplyer::MakeCanvas(CZelImage& image, const Rect& rect) {
  // The image shows `rect` of the picture. If that left out part of the bounds, selected records
  // would read or write outside it.
  if (!rect.Contains(bounds_)) throw CZelException(kZelError_NullPointer);
  ZelStampCanvas canvas(image);
  canvas.converter = converter_;
  canvas.origin = {rect.x, rect.y};
  canvas.curve = curve_;
  canvas.budget = &budget_;
  return canvas;
}

ZelError CZelCopyStampApplyer::ApplyToImage(CZelImage& image, const Rect& rect) {
  constexpr size_t kSortedTogether = 256;  // each is compared with all before it
  return Guarded([&] {
    const ZelStampCanvas canvas = MakeCanvas(image, rect);
    // Records up to the current one are paid for whether selected or not, and before the first
    // write, so a refusal here leaves the image as it was.
    PayForStamps(budget_, history_, 0, static_cast<size_t>(history_.current() + 1), picture_.size());
    RecordPlayer alone(canvas, picture_.size());
    // Groups are played one after the other, so records of different groups need no comparison. A
    // full group takes at most 256 * 255 / 2 = 32640.
    for (size_t first = 0; first < selected_.size(); first += kSortedTogether) {
      const auto some = std::span(selected_).subspan(first, std::min(kSortedTogether, selected_.size() - first));
      for (const std::vector<size_t>& wave : SortIntoWaves(history_, some)) {
        // A lone record is played on this thread, and `alone` keeps its brush weights from one
        // such record to the next.
        if (wave.size() == 1) {
          alone.ApplyRecord(history_, wave[0]);
        } else {
          ApplySideBySide(canvas, wave);
        }
      }
    }
    return kZelError_None;
  });
}

void CZelCopyStampApplyer::ApplySideBySide(const ZelStampCanvas& canvas, std::span<const size_t> wave) const {
  Check(ParallelRows(static_cast<int32_t>(wave.size()), [&](int32_t begin, int32_t end) {
    // Each worker needs its own player, because a player changes its brush as it goes. The canvas
    // is shared, which relies on the records of a wave keeping clear of each other.
    RecordPlayer player(canvas, picture_.size());
    for (int32_t i = begin; i < end; ++i) player.ApplyRecord(history_, wave[static_cast<size_t>(i)]);
  }));
}

ZelError CZelCopyStampApplyer2::Apply(CZelImage& image, size_t first, size_t end) {
  return Guarded([&] {
    ZelStampCanvas canvas(image);
    // Here the image counts as the whole picture, so the size limits for brushes come from it.
    const Size whole = canvas.to.size();
    WorkBudget budget(whole);
    PayForStamps(budget, history_, first, end, whole);
    canvas.converter = converter_;
    canvas.budget = &budget;
    canvas.covered = &covered_;
    RecordPlayer player(canvas, whole);
    for (size_t index = first; index < end; ++index) {
      // This has to come before the record is played, so that what it saves goes with its index.
      covered_.Begin(index, whole);
      player.ApplyRecord(history_, index);
    }
    return kZelError_None;
  });
}
