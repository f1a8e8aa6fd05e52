#include "retouch/stamps/covered_pixels.h"

#include <algorithm>
#include <new>

using namespace zel;

void ZelCoveredPixels::Forget(size_t next) {
  records_.clear(), start_.clear();
  first_ = firstHeld_ = next;
  heldTiles_ = 0, turned_ = 0;
}

void ZelCoveredPixels::KeepRecords(size_t count) {
  if (count <= first_) return Forget(count);
  for (; end() > count; records_.pop_back()) Drop(records_.back());
  firstHeld_ = std::min(firstHeld_, end());
}

void ZelCoveredPixels::Begin(size_t record, Size picture) {
  KeepRecords(record);
  if (record != end() || picture.Turned(turned_) != whole_) Forget(record);
  if (records_.empty()) whole_ = picture.Turned(turned_);
  records_.emplace_back();
}

// A record whose beginning was not seen cannot go back.
void ZelCoveredPixels::Continue(size_t record, Size picture) {
  KeepRecords(record + 1);
  if (!Knows(record) || picture.Turned(turned_) != whole_) Forget(record + 1);
}

// Calls `move` with each row of a tile, colour by colour: the samples there, the first one in the picture, the way from
// one to the next, and their number.
template <class Move>
void ZelCoveredPixels::ForEachRow(int64_t tile, const RgbView16& picture, Move&& move) const {
  const int64_t columns = (whole_.width + kSide - 1) / kSide;
  const Rect place = Rect{tile % columns * kSide, tile / columns * kSide, kSide, kSide}.Intersect(Rect::Of(whole_));
  const auto pixelOf = [&](int64_t x, int64_t y) { return Rect{x, y, 1, 1}.Turned(whole_, turned_); };
  for (size_t colour = 0; colour < 3; ++colour) {
    const Plane<uint16_t>& plane = picture.planes[colour];
    for (int64_t y = 0; y < place.height; ++y) {
      const Rect first = pixelOf(place.x, place.y + y), second = pixelOf(place.x + 1, place.y + y);
      const auto step = static_cast<ptrdiff_t>((second.y - first.y) * (plane.rowBytes() / ptrdiff_t{sizeof(uint16_t)}) +
                                               second.x - first.x);
      move(colour, y, plane[static_cast<int32_t>(first.y)] + first.x, step, place.width);
    }
  }
}

void ZelCoveredPixels::Save(const RgbView16& picture, const Rect& rect) {
  constexpr size_t kMostTiles = (size_t{1} << 29) / sizeof(Tile);
  if (records_.empty()) return;
  Tiles& record = records_.back();
  const bool held = firstHeld_ < end();
  const Rect area = rect.Intersect(Rect::Of(picture.size())).Turned(picture.size(), 360 - turned_);
  const int64_t columns = (whole_.width + kSide - 1) / kSide;
  try {
    for (int64_t y = area.y / kSide; y * kSide < area.bottom(); ++y) {
      for (int64_t x = area.x / kSide; x * kSide < area.right(); ++x) {
        const int64_t place = y * columns + x;
        if (held ? record.contains(place) : start_.contains(place)) continue;
        const auto tile = std::make_shared_for_overwrite<Tile>();
        ForEachRow(place, picture,
                   [&](size_t colour, int64_t row, const uint16_t* from, ptrdiff_t step, int64_t count) {
                     uint16_t* to = tile->samples[colour][row];
                     if (step == 1) {
                       std::copy_n(from, count, to);
                     } else {
                       for (int64_t i = 0; i < count; ++i) to[i] = from[i * step];
                     }
                   });
        start_.try_emplace(place, tile);
        if (held) record.emplace(place, tile), ++heldTiles_;
      }
    }
    // The record that is being made always stays.
    for (; heldTiles_ > kMostTiles && firstHeld_ + 1 < end(); ++firstHeld_) Drop(records_[firstHeld_ - first_]);
  } catch (const std::bad_alloc&) {
    Forget(end());
  }
}

void ZelCoveredPixels::Restore(const Tiles& tiles, const RgbView16& picture) const {
  if (picture.size().Turned(turned_) != whole_) throw CZelException(kZelError_NullPointer);
  for (const auto& [place, tile] : tiles) {
    ForEachRow(place, picture, [&](size_t colour, int64_t row, uint16_t* to, ptrdiff_t step, int64_t count) {
      const uint16_t* from = tile->samples[colour][row];
      for (int64_t i = 0; i < count; ++i) to[i * step] = from[i];
    });
  }
}

void ZelCoveredPixels::Restore(size_t record, const RgbView16& picture) const {
  Restore(records_[record - first_], picture);
}
void ZelCoveredPixels::RestoreAll(const RgbView16& picture) const { Restore(start_, picture); }

void ZelCoveredPixels::TakeFirst(const ZelCoveredPixels& played) {
  const size_t count = played.end();
  if (end() <= count) {
    *this = played;
  } else if (first_ <= count && turned_ == played.turned_ && whole_ == played.whole_) {
    std::vector<Tiles> records = played.records_;
    records.insert(records.end(), records_.begin() + static_cast<ptrdiff_t>(count - first_), records_.end());
    Tiles start = played.start_;
    start.merge(start_);
    records_ = std::move(records), start_ = std::move(start);
    firstHeld_ = firstHeld_ > count ? firstHeld_ : played.firstHeld_;
    first_ = played.first_;
    heldTiles_ = 0;
    for (const Tiles& record : records_) heldTiles_ += record.size();
  }
}
