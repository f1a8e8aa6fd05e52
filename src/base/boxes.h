// The boxes of ISO base media files: a size, a type of four characters and a payload, which may be boxes again.
// Readers of OR3 and HEIF files walk them; the walk always moves forward and never leaves the parent box.
#pragma once

#include <optional>

#include "base/byte_source.h"

namespace zel {

constexpr uint32_t BoxType(const char (&name)[5]) {
  return static_cast<uint32_t>(static_cast<uint8_t>(name[0])) << 24 |
         static_cast<uint32_t>(static_cast<uint8_t>(name[1])) << 16 |
         static_cast<uint32_t>(static_cast<uint8_t>(name[2])) << 8 | static_cast<uint8_t>(name[3]);
}

struct Box {
  uint32_t type;
  uint64_t start;    // of the head
  uint64_t payload;  // behind the head
  uint64_t end;      // never past the parent's end
  bool sizeOpen;     // size 0: the last box, which reaches to the end of the file
  bool damaged;      // its head states a size that it cannot have: less than the head, or more than the parent holds

  uint64_t size() const { return end - start; }
  uint64_t payloadSize() const { return end - payload; }
};

// The box at `at` inside a parent that ends at `parentEnd`, or nothing where no head fits any more.
inline std::optional<Box> BoxAt(ByteSource& source, uint64_t at, uint64_t parentEnd) {
  parentEnd = std::min(parentEnd, source.length());
  if (at >= parentEnd || parentEnd - at < 8) return std::nullopt;
  uint8_t head[16];
  source.Read(at, head, 16);
  uint64_t size = LoadAs<uint32_t>(head, ByteOrder::Big);
  Box box{LoadAs<uint32_t>(head + 4, ByteOrder::Big), at, at + 8, parentEnd, size == 0, false};
  if (size == 1) {
    size = LoadAs<uint64_t>(head + 8, ByteOrder::Big);
    box.payload = std::min(at + 16, parentEnd);
  }
  if (!box.sizeOpen) box.end = at + std::min(std::max(size, box.payload - at), parentEnd - at);
  box.damaged = !box.sizeOpen && size != box.size();
  return box;
}

// Reads the fields of a payload one after the other; behind the box's end they are zero.
class BoxFields {
 public:
  BoxFields(ByteSource& source, const Box& box) : source_(source), at_(box.payload), end_(box.end) {}

  template <class T>
  T Get() {
    const T value = Holds(1, sizeof(T)) ? source_.Get<T>(at_, ByteOrder::Big) : T{};
    at_ += sizeof(T);
    return value;
  }
  uint32_t U8() { return Get<uint8_t>(); }
  uint32_t U16() { return Get<uint16_t>(); }
  uint32_t U32() { return Get<uint32_t>(); }
  void Skip(uint64_t count) { at_ += count; }
  void Bytes(void* to, size_t count) {
    if (Holds(1, count)) source_.Read(at_, to, count);
    at_ += count;
  }

  uint64_t position() const { return at_; }
  bool AtEnd() const { return at_ >= end_; }
  // How many of `count` entries of a table really follow.
  uint64_t Holds(uint64_t count, uint64_t entryBytes) const {
    return std::min(count, at_ < end_ ? (end_ - at_) / entryBytes : 0);
  }

 private:
  ByteSource& source_;
  uint64_t at_;
  const uint64_t end_;
};

// Calls `visit(box)` for every box from `begin` to `end`; `visit` answers false to stop.
template <class Visit>
void ForEachBox(ByteSource& source, uint64_t begin, uint64_t end, Visit&& visit) {
  for (auto box = BoxAt(source, begin, end); box && visit(*box) && !box->sizeOpen;) box = BoxAt(source, box->end, end);
}

}  // namespace zel
