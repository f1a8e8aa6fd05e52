/*
 * Finds a record by name in an archive and reads it in one of two ways: as hue tables, or as a
 * packed profile whose grid is unpacked in place. The bytes before and behind the grid are passed
 * on unchanged. Lengths and counts come from the file, so they are checked against the bytes at
 * hand or a fixed limit, and a record that fails gives an empty result.
 */
#include "colour/looks/preset_archive.h"

#include <algorithm>

namespace zel {
namespace {

bool BeginsWith(ByteView bytes, std::string_view text) {
  return bytes.Holds(0, text.size()) && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

// A length and as many bytes; moves `bytes` behind them.
std::optional<ByteView> TakeCounted(ByteView& bytes) {
  const auto length = bytes.TryGet<uint32_t>(0);
  if (!length || !bytes.Holds(sizeof *length, *length)) return {};
  const ByteView taken = bytes.Part(sizeof *length, *length);
  // The sum is made in 64 bits, as a length near the top of 32 bits would wrap around.
  bytes = bytes.Part(sizeof *length + uint64_t{*length});
  return taken;
}

// The highest bit first. Reading past the end throws.
class BitReader {
 public:
  explicit BitReader(ByteView bytes) : bytes_(bytes) {}

  uint16_t Take(int count) {
    uint32_t value = 0;
    for (; count > 0; --count, ++at_) value = value << 1 | (bytes_.Get<uint8_t>(at_ / 8) >> (7 - at_ % 8) & 1);
    return static_cast<uint16_t>(value);
  }
  // Two bits tell how many follow; each longer form begins where the shorter one ends.
  int32_t TakeDifference() {
    // The forms cover -1 to 2, then -9 to -2 and 3 to 10, then -137 to -10 and 11 to 138; the last
    // is a plain number of 16 bits. The bits 01 1 101 give -(5 + 2) = -7.
    const auto withSign = [&](int bits, int32_t leastNegative) {
      const bool negative = Take(1) != 0;
      return negative ? -(Take(bits) + leastNegative) : Take(bits) + leastNegative + 1;
    };
    switch (Take(2)) {
      case 0:
        return (Take(2) + 1) % 4 - 1;
      case 1:
        return withSign(3, 2);
      case 2:
        return withSign(7, 10);
      default:
        return Take(16);
    }
  }
  // A byte that was begun counts as used: after 13 bits the rest starts at byte 2.
  ByteView Untouched() const { return bytes_.Part((at_ + 7) / 8); }

 private:
  const ByteView bytes_;
  uint64_t at_ = 0;
};

// One line of the grid: 33 nodes of three values, all of it modulo 65536.
void UnpackLine(BitReader& in, ByteWriter& out) {
  constexpr int kNodes = 33;
  int32_t value[3], slope[3], bend[3];
  for (int32_t* start : {value, slope, bend})
    for (int c = 0; c < 3; ++c) start[c] = in.Take(16);
  for (int node = 0; node < kNodes; ++node) {
    for (int c = 0; c < 3; ++c) {
      out.Put(static_cast<uint16_t>(value[c]));
      value[c] = (c == 2 ? value[c] - slope[c] : value[c] + slope[c]) & 0xFFFF;
      slope[c] = (slope[c] + bend[c]) & 0xFFFF;
      // A difference reaches the output three nodes later, by way of bend, slope and value. Those
      // of the last three nodes would have no effect, and the stream does not hold them; reading
      // them would shift all that follows.
      if (node < kNodes - 3) bend[c] = (bend[c] + in.TakeDifference()) & 0xFFFF;
    }
  }
}

// The nodes begin at a fixed distance in the tag that stands before "A2B1" in the table.
std::optional<uint64_t> FindPackedGrid(ByteView profile) {
  constexpr uint64_t kTagCountAt = 128, kEntryBytes = 12, kNodesInTag = 148;
  const ByteView entries = profile.Part(kTagCountAt + sizeof(uint32_t));
  // The count in the file is limited to the entries that fit, so a wrong one cannot prolong the
  // search.
  const uint64_t count = std::min<uint64_t>(profile.GetOr<uint32_t>(kTagCountAt, 0), entries.size() / kEntryBytes);
  for (uint64_t i = 0; i < count; ++i)
    if (BeginsWith(entries.Part((i + 1) * kEntryBytes), "A2B1"))
      return Field<uint32_t, 4>::Read(entries.Part(i * kEntryBytes)) + kNodesInTag;
  return {};
}

}  // namespace

ByteView FindArchiveRecord(ByteView archive, std::string_view name) {
  uint32_t count = archive.GetOr<uint32_t>(0, 0);
  for (ByteView rest = archive.Part(sizeof count); count > 0; --count) {
    const auto stored = TakeCounted(rest);
    const auto data = stored ? TakeCounted(rest) : std::nullopt;
    if (!data) break;
    // The stored name must end here or go on with a zero byte, or else a longer name with the same
    // beginning would match.
    if (BeginsWith(*stored, name) && stored->GetOr<uint8_t>(name.size(), 0) == 0) return *data;
  }
  return {};
}

std::optional<ArchiveTables> ArchiveTables::Read(ByteView record) {
  constexpr size_t kTablesAt = 256;
  using HasTables = Field<uint32_t, 32>;
  ArchiveTables read{BeginsWith(record, "SDEX"), {}};
  if (record.size() < kTablesAt || !(read.extended || BeginsWith(record, "SEED"))) return {};
  // Such a record counts as read, with a formula that has had no tables put into it.
  if (read.extended && HasTables::Read(record) != 1) return read;

  ByteView tables = record.Part(kTablesAt);
  const HueTable::Layout layout{.mostQuadruples = read.extended ? 5u : 4u, .packed = true};
  const auto first = HueTable::Read(tables, layout);
  const auto second = read.extended && first ? HueTable::Read(tables, layout) : HueTable();
  if (!first || !second) return {};
  read.formula.firstHues = *first;
  read.formula.secondHues = *second;
  return read;
}

std::vector<uint8_t> UnpackArchiveProfile(ByteView record) {
  constexpr uint64_t kRecordHead = 16, kBlockHead = 6, kLineBytes = 198, kMostPacked = 150000, kMostUnpacked = 300000;
  using RecordEnd = Field<uint32_t, 0>;
  using LineCount = Field<uint16_t, 4>;
  const ByteView profile = record.Part(kRecordHead).WithOrder(ByteOrder::Big);
  const auto start = BeginsWith(record, "ARCHIV") ? FindPackedGrid(profile) : std::nullopt;
  if (!start) return {};
  const ByteView block = profile.Part(*start);
  const uint64_t end = RecordEnd::Read(block), lines = LineCount::Read(block),
                 first = kRecordHead + *start + kBlockHead;
  // `end` counts from the start of the record, not of the block. The size of the unpacked grid is
  // known before any work: 1089 lines of 33 nodes, 198 bytes each, make 215622 bytes.
  if (end < first || end > record.size() || end - first >= kMostPacked || *start + lines * kLineBytes > kMostUnpacked)
    return {};

  BitReader in(record.Part(first, end - first));
  ByteWriter out(ByteOrder::Big);
  out.PutBytes(profile.Part(0, *start).span());
  try {
    for (uint64_t line = 0; line < lines; ++line) UnpackLine(in, out);
  } catch (const CZelException&) {
    return {};
  }
  out.PutBytes(in.Untouched().span());
  // The check above left out the bytes behind the grid, so the whole is measured again.
  return out.size() <= kMostUnpacked ? out.Take() : std::vector<uint8_t>();
}

}  // namespace zel
