// What edits covered, so that they can be taken back: while somebody edits, and in memory only. A record goes back as a
// whole, so each of its pixels is saved once, when it is about to change for the first time.
#pragma once

#include <memory>
#include <vector>

#include "property/retouching/stamp_record.h"
#include "retouch/rgb_view.h"

class ZelCoveredPixels {
 public:
  // `mostBytes` for records that go back by themselves; what lies under all of them comes on top.
  explicit ZelCoveredPixels(size_t mostBytes = size_t{3} << 27) : mostTiles_(mostBytes / sizeof(Pixels)) {}

  // Records are numbered as in their history, and known from the first that began here on.
  bool Knows(size_t record) const { return record >= first_ && record < end(); }
  size_t first() const { return first_; }

  // ---- before a record changes a picture ----
  // The record begins, on a picture of this size; what it and later ones covered is forgotten.
  void Begin(size_t record, zel::Size picture);
  // The record gets another position.
  void Continue(size_t record, zel::Size picture);
  // Without memory all is forgotten.
  void Save(const zel::RgbView16& picture, const zel::Rect& rect);

  // ---- back ----
  // Whether a record can go back by itself. Of a long session only the last ones can; what lies under all of them
  // stays.
  bool Holds(size_t record) const { return Knows(record) && record >= firstHeld_; }
  // 96 for a picture of another size.
  void Restore(size_t record, const zel::RgbView16& picture) const;
  void RestoreAll(const zel::RgbView16& picture) const;
  // What a record covered and what the picture shows there change places, so the next call leads back. RestoreAll is
  // of no use afterwards: it has the same pixels. Copies of this share them too, so theirs change as well. 96 as above.
  void Exchange(size_t record, const zel::RgbView16& picture);

  // ---- with the history ----
  void KeepRecords(size_t count);
  void RotateQuarterTurn(zel::ZelQuarterTurn direction) {
    turned_ = (turned_ + (direction == zel::ZelQuarterTurn::Clockwise ? 90 : 270)) % 360;
  }
  // Takes over what the first records covered on a picture that was just made.
  void TakeFirst(const ZelCoveredPixels& played);

 private:
  static constexpr int64_t kSide = 32;
  struct Pixels {
    uint16_t samples[3][kSide][kSide];
  };
  // `place` counts in the picture as it lay when the first tile was saved.
  struct Tile {
    size_t place;
    std::shared_ptr<Pixels> pixels;
  };
  using Tiles = std::vector<Tile>;
  // Memory for many tiles in one huge page: fresh small pages cost more than a stamp.
  struct Room {
    std::shared_ptr<Pixels[]> tiles;
    size_t left = 0;
    std::shared_ptr<Pixels> Take();
  };

  size_t end() const { return first_ + records_.size(); }
  size_t TilesAcross() const { return static_cast<size_t>((whole_.width + kSide - 1) / kSide); }
  void Forget(size_t next);
  void Drop(Tiles& record) { heldTiles_ -= record.size(), record = {}; }
  template <class Move>
  void ForEachRow(size_t place, const zel::RgbView16& picture, Move&& move) const;
  void Read(size_t place, const zel::RgbView16& picture, Pixels& pixels) const;
  // Calls `move` with each row of the tiles, the last one first: the sample that is kept, the one in the picture, the
  // way from that to the next, and their number.
  template <class Move>
  void ForEachRowBack(const Tiles& tiles, const zel::RgbView16& picture, Move&& move) const;
  void Restore(const Tiles& tiles, const zel::RgbView16& picture) const;

  size_t mostTiles_, first_ = 0, firstHeld_ = 0, heldTiles_ = 0;
  Tiles start_;  // the picture before the first record
  Room startRoom_, recordRoom_;
  std::vector<Tiles> records_;
  std::vector<uint32_t> savedBy_;  // by place: now_ when the tile was last saved, 0 for never
  uint32_t now_ = 0;
  zel::Size whole_;
  int turned_ = 0;  // clockwise, since the first tile was saved
};
