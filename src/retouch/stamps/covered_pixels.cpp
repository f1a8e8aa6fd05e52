/*
 * Keeps copies of 32 by 32 pixel tiles from before they change, so that single records or all of
 * them can be taken back. Begin or Continue opens the last record, Save then copies the tiles that
 * the next edit will touch, and Restore, RestoreAll or Exchange put them back. Tiles are counted
 * in the picture as it lay at the first save, and ForEachRow maps them onto the picture as it is
 * turned now. By savedBy_ and now_ Save knows which tiles the open record already has.
 */
#include "retouch/stamps/covered_pixels.h"

#include <algorithm>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "os/memory.h"

using namespace zel;

// now_ need not go back: with savedBy_ empty, all tiles count as never saved. Save does nothing
// after this until Begin adds a record.
void ZelCoveredPixels::Forget(size_t next) {
  records_.clear(), start_.clear(), savedBy_.clear();
  startRoom_ = recordRoom_ = {};
  first_ = firstHeld_ = next;
  heldTiles_ = 0, turned_ = 0;
}

void ZelCoveredPixels::KeepRecords(size_t count) {
  if (count <= first_) return Forget(count);
  for (; end() > count; records_.pop_back()) Drop(records_.back());
  // With records 0 to 4 and firstHeld_ 3, keeping two moves firstHeld_ to 2, the new end: none of
  // those that remain can go back by itself.
  firstHeld_ = std::min(firstHeld_, end());
}

void ZelCoveredPixels::Begin(size_t record, Size picture) {
  KeepRecords(record);
  if (record != end() || picture.Turned(turned_) != whole_) Forget(record);
  if (records_.empty()) whole_ = picture.Turned(turned_);
  records_.emplace_back();
  // A new number makes tiles that earlier records saved due again for this one.
  ++now_;
}

// A record whose beginning was not seen cannot go back.
void ZelCoveredPixels::Continue(size_t record, Size picture) {
  // Tiles last saved by a later, undone record still carry the current now_. Without a new number
  // Save would take them for tiles of this record and skip them.
  if (record + 1 != end()) ++now_;
  KeepRecords(record + 1);
  if (!Knows(record) || picture.Turned(turned_) != whole_) Forget(record + 1);
}

// Calls `move` with each row of a tile, colour by colour: the first sample in the picture, the way from one to the
// next, and their number.
template <class Move>
void ZelCoveredPixels::ForEachRow(size_t place, const RgbView16& picture, Move&& move) const {
  // With whole_ 100 wide there are 4 tiles across, so place 7 begins at 96, 32 and is cut to a
  // width of 4.
  const Rect tile = Rect{static_cast<int64_t>(place % TilesAcross()) * kSide,
                         static_cast<int64_t>(place / TilesAcross()) * kSide, kSide, kSide}
                        .Intersect(Rect::Of(whole_));
  const auto pixelAt = [&](int64_t x, int64_t y) { return Rect{tile.x + x, tile.y + y, 1, 1}.Turned(whole_, turned_); };
  // Three pixels give the steps for any turn: after a quarter turn the next sample of a tile's row
  // lies a whole picture row away. In a tile one pixel wide the second lies outside, but only its
  // coordinates are used.
  const Rect first = pixelAt(0, 0), second = pixelAt(1, 0), below = pixelAt(0, 1);
  for (size_t colour = 0; colour < 3; ++colour) {
    const Plane<uint16_t>& plane = picture.planes[colour];
    const auto wayTo = [&](const Rect& next) {
      return (next.y - first.y) * (plane.rowBytes() / ptrdiff_t{sizeof(uint16_t)}) + next.x - first.x;
    };
    uint16_t* corner = plane[static_cast<int32_t>(first.y)] + first.x;
    for (int64_t y = 0; y < tile.height; ++y) move(colour, y, corner + y * wayTo(below), wayTo(second), tile.width);
  }
}

void ZelCoveredPixels::Read(size_t place, const RgbView16& picture, Pixels& pixels) const {
  ForEachRow(place, picture, [&](size_t colour, int64_t row, const uint16_t* from, ptrdiff_t step, int64_t count) {
    uint16_t* to = pixels.samples[colour][row];
    if (step == 1 && count == kSide) {
      std::copy_n(from, kSide, to);  // much faster with a fixed number
    } else {
      for (int64_t i = 0; i < count; ++i) to[i] = from[i * step];
    }
  });
}

std::shared_ptr<ZelCoveredPixels::Pixels> ZelCoveredPixels::Room::Take() {
  constexpr size_t kTiles = os::kHugePage / sizeof(Pixels);
  if (left == 0) tiles = MakePlaneBuffer<Pixels>(kTiles), left = kTiles;
  --left;
  // Points at one tile but shares ownership of the whole room, so a used-up room lives until the
  // last of its tiles is gone.
  return {tiles, &tiles[static_cast<ptrdiff_t>(left)]};
}

// Tiles of start_ and of records come from separate rooms, because memory is freed a whole room at a time.
void ZelCoveredPixels::Save(const RgbView16& picture, const Rect& rect) {
  constexpr size_t kWorthWorkers = 400;
  const Rect shown = rect.Intersect(Rect::Of(picture.size()));
  if (records_.empty() || shown.empty()) return;
  Tiles& record = records_.back();
  // False when undoing led back to a record whose tiles were dropped. It could go back only in
  // part, so just start_ is filled.
  const bool held = firstHeld_ < end();
  const Rect area = shown.Turned(picture.size(), 360 - turned_);
  const ZelError error = Guarded([&] {
    savedBy_.resize(TilesAcross() * static_cast<size_t>((whole_.height + kSide - 1) / kSide));
    std::vector<size_t> untouched, again;
    for (int64_t y = area.y / kSide; y * kSide < area.bottom(); ++y) {
      for (int64_t x = area.x / kSide; x * kSide < area.right(); ++x) {
        const size_t place = static_cast<size_t>(y) * TilesAcross() + static_cast<size_t>(x);
        const uint32_t before = std::exchange(savedBy_[place], now_);
        if (before == 0) untouched.push_back(place);
        if (before != 0 && before != now_ && held) again.push_back(place);
      }
    }
    Tiles saved;
    for (const size_t place : untouched) saved.push_back({place, startRoom_.Take()});
    for (const size_t place : again) saved.push_back({place, recordRoom_.Take()});
    const auto read = [&](int32_t begin, int32_t end) {
      for (auto i = static_cast<size_t>(begin); i < static_cast<size_t>(end); ++i)
        Read(saved[i].place, picture, *saved[i].pixels);
    };
    Check(ParallelRows(static_cast<int32_t>(saved.size()), read, {.workers = saved.size() < kWorthWorkers ? 1 : 0}));
    start_.insert(start_.end(), saved.begin(), saved.begin() + static_cast<ptrdiff_t>(untouched.size()));
    // A tile touched for the first time is in start_ and in the record, as one shared copy. The
    // default limit of 3 << 27 bytes is 65536 tiles of 6144 bytes.
    if (held) record.insert(record.end(), saved.begin(), saved.end()), heldTiles_ += saved.size();
    // The record that is being made always stays.
    for (; heldTiles_ > mostTiles_ && firstHeld_ + 1 < end(); ++firstHeld_) Drop(records_[firstHeld_ - first_]);
    return kZelError_None;
  });
  // Places are marked before their tiles are copied, so after a failure the marks promise tiles
  // that do not exist, and all has to go.
  if (error != kZelError_None) Forget(end());
}

// A record that went on after a later one was undone may hold a tile twice: the first one is older.
template <class Move>
void ZelCoveredPixels::ForEachRowBack(const Tiles& tiles, const RgbView16& picture, Move&& move) const {
  if (picture.size().Turned(turned_) != whole_) throw CZelException(kZelError_NullPointer);
  for (auto tile = tiles.rbegin(); tile != tiles.rend(); ++tile) {
    ForEachRow(tile->place, picture, [&](size_t colour, int64_t row, uint16_t* shown, ptrdiff_t step, int64_t count) {
      move(tile->pixels->samples[colour][row], shown, step, count);
    });
  }
}

void ZelCoveredPixels::Restore(const Tiles& tiles, const RgbView16& picture) const {
  ForEachRowBack(tiles, picture, [](const uint16_t* kept, uint16_t* shown, ptrdiff_t step, int64_t count) {
    for (int64_t i = 0; i < count; ++i) shown[i * step] = kept[i];
  });
}

// Ask Holds first: the index is not checked, and a dropped record has no tiles left to write.
void ZelCoveredPixels::Restore(size_t record, const RgbView16& picture) const {
  Restore(records_[record - first_], picture);
}
void ZelCoveredPixels::RestoreAll(const RgbView16& picture) const { Restore(start_, picture); }

void ZelCoveredPixels::Exchange(size_t record, const RgbView16& picture) {
  Tiles& tiles = records_[record - first_];
  ForEachRowBack(tiles, picture, [](uint16_t* kept, uint16_t* shown, ptrdiff_t step, int64_t count) {
    for (int64_t i = 0; i < count; ++i) std::swap(kept[i], shown[i * step]);
  });
  // Matters for a tile held twice. With older A and newer B kept and C shown, the swaps leave B
  // and C kept and A shown; the way forward needs B first, then C.
  std::ranges::reverse(tiles);
}

// When this reaches no further than `played`, it becomes a copy of it. Otherwise its later records
// are put behind those of `played`, provided that they join without a gap and size and turn agree;
// if not, it keeps its own.
void ZelCoveredPixels::TakeFirst(const ZelCoveredPixels& played) {
  const size_t count = played.end();
  if (end() <= count) {
    *this = played;
  } else if (first_ <= count && turned_ == played.turned_ && whole_ == played.whole_) {
    ZelCoveredPixels both = played;
    both.savedBy_.resize(savedBy_.size());
    // Only places that `played` never touched are added, because both may have saved the same one.
    // The 1 just marks them as saved.
    for (const Tile& tile : start_)
      if (std::exchange(both.savedBy_[tile.place], 1) == 0) both.start_.push_back(tile);
    both.records_.insert(both.records_.end(), records_.begin() + static_cast<ptrdiff_t>(count - first_),
                         records_.end());
    // Holds counts all records from firstHeld_ on as held, so dropped ones among the later records
    // push it past them.
    both.firstHeld_ = firstHeld_ > count ? firstHeld_ : played.firstHeld_;
    both.heldTiles_ = 0;
    for (const Tiles& record : both.records_) both.heldTiles_ += record.size();
    // Higher than all marks, so a record that goes on saves its tiles again rather than missing
    // one.
    both.now_ = std::max(now_, played.now_) + 1;
    *this = std::move(both);
  }
  // Two copies of a room would hand out the same tile, and one would overwrite what the other had
  // saved.
  startRoom_ = recordRoom_ = {};  // `played` has the same
}
