/*
 * Unpacks LZW and PackBits strips into as many bytes as a call asks for. Begin points a decoder at
 * one strip and resets its state; Read then goes on where the last call stopped, so rows have to
 * be asked for in stream order. A string or run that crosses the end of a call is held over, in
 * pending_ for LZW and in run_ for PackBits. The packed bytes are read in place.
 */
#include "codec/files/tiff_packing.h"

#include <algorithm>
#include <cstring>

namespace zel::codec {

bool LzwDecoder::Begin(const uint8_t* data, uint64_t size) {
  if (size >= 2 && data[0] == 0 && (data[1] & 1) != 0) return false;  // the old variant with reversed bits
  for (uint32_t i = 0; i < 256; ++i) {
    const auto byte = static_cast<uint8_t>(i);
    entries_[i] = {0, 1, byte, byte};
  }
  std::fill(entries_.begin() + 256, entries_.end(), Entry{});
  at_ = data;
  end_ = data + size;
  bits_ = 0;
  held_ = 0;
  width_ = 9;
  free_ = kFirstFree;
  previous_ = -1;
  pending_at_ = pending_end_ = 0;
  return true;
}

// Codes come highest bit first. Spent bits stay in bits_ above held_, where the mask drops them.
int32_t LzwDecoder::NextCode() {
  while (held_ < width_) {
    if (at_ == end_) return -1;
    bits_ = bits_ << 8 | *at_++;
    held_ += 8;
  }
  held_ -= width_;
  return static_cast<int32_t>(bits_ >> held_ & ((1U << width_) - 1));
}

// The prefix chain yields the string from its last byte to its first, so it is written backwards
// from its known end.
void LzwDecoder::Expand(uint32_t code, uint8_t* end) const {
  for (uint32_t left = entries_[code].length; left > 0; --left) {
    *--end = entries_[code].last;
    code = entries_[code].prefix;
  }
}

bool LzwDecoder::Read(uint8_t* to, uint64_t count) {
  const auto rest = static_cast<uint32_t>(std::min<uint64_t>(count, pending_end_ - pending_at_));
  std::memcpy(to, pending_.data() + pending_at_, rest);
  pending_at_ += rest;
  to += rest;
  count -= rest;
  while (count > 0) {
    const int32_t code = NextCode();
    if (code < 0 || code == kEnd) return false;
    if (code == kClear) {
      std::fill(entries_.begin() + kFirstFree, entries_.begin() + free_, Entry{});
      width_ = 9;
      free_ = kFirstFree;
      previous_ = -1;
      continue;
    }
    const auto known = static_cast<uint32_t>(code);
    if (previous_ < 0) {
      if (known > 255) return false;
    } else {
      // A new entry: the previous code's string and the first byte of this code's, which may be the new entry itself.
      if (free_ >= kEntries || known > free_) return false;
      const Entry& before = entries_[static_cast<uint32_t>(previous_)];
      // A code equal to free_ names the entry made just below. After the string "a", code 258 in a
      // fresh table means "aa".
      const uint8_t first = known == free_ ? before.first : entries_[known].first;
      // Keeps strings within 4096 bytes, the size of pending_.
      if (before.length == 0 || before.length >= kEntries) return false;
      entries_[free_] = {static_cast<uint16_t>(previous_), static_cast<uint16_t>(before.length + 1), first,
                         before.first};
      ++free_;
      // The width grows one code early: once free_ is 511, the next code already has 10 bits.
      if (free_ == (1U << width_) - 1 && width_ < 12) ++width_;
    }
    previous_ = code;
    const uint32_t length = entries_[known].length;
    if (length == 0) return false;
    if (length <= count) {
      Expand(known, to + length);
      to += length;
      count -= length;
    } else {
      // pending_ is empty by now, because count only stays above zero when the copy at the top has
      // drained it.
      Expand(known, pending_.data() + length);
      std::memcpy(to, pending_.data(), count);
      pending_at_ = static_cast<uint32_t>(count);
      pending_end_ = length;
      count = 0;
    }
  }
  return true;
}

bool PackBitsDecoder::Begin(const uint8_t* data, uint64_t size) {
  at_ = data;
  end_ = data + size;
  run_ = 0;
  return true;
}

bool PackBitsDecoder::Read(uint8_t* to, uint64_t count) {
  while (count > 0) {
    if (run_ == 0) {
      if (at_ == end_) return false;
      const auto control = static_cast<int8_t>(*at_++);
      if (control == -128) continue;
      repeat_ = control < 0;
      // Control 2 announces 3 literal bytes, control -2 a single byte that is repeated 3 times.
      run_ = static_cast<uint32_t>(repeat_ ? 1 - control : control + 1);
    }
    auto part = static_cast<uint32_t>(std::min<uint64_t>(run_, count));
    if (at_ == end_) return false;
    if (repeat_) {
      std::memset(to, *at_, part);
      // The repeated byte is left in place until its run is used up, since the next call may need
      // it again.
      if (part == run_) ++at_;
    } else {
      if (static_cast<uint64_t>(end_ - at_) < part) return false;
      std::memcpy(to, at_, part);
      at_ += part;
    }
    run_ -= part;
    to += part;
    count -= part;
  }
  return true;
}

}  // namespace zel::codec
