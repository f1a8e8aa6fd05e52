/*
 * Rebuilds an Exif block from chosen entries, or copies one whole and rewrites its orientation.
 * For the filtered block, a main table is read first and its two pointer entries lead to the Exif
 * and GPS tables; the writer then lays the tables out anew with fresh offsets. Reading errors
 * travel as CZelException up to FilterExif, which answers them with an empty block.
 */
#include "container/exif_filter.h"

#include <algorithm>

#include "container/ifd.h"
#include "container/ifd_entries.h"
#include "container/tags.h"

namespace zel {
namespace {

constexpr uint16_t kMainTags[] = {tag::Make,   tag::Model,     tag::Software, tag::DateTime,
                                  tag::Artist, tag::Copyright, tag::ExifIfd,  tag::GpsIfd};
// Exposure, sensitivity, version and dates, flash, focal length, comment, sub-seconds, rendering, camera and lens.
constexpr uint16_t kExifTags[] = {33434, 33437, 34850, 34855, 34864, 34866, 36864, 36867, 36868, 37121,
                                  37377, 37378, 37380, 37383, 37385, 37386, 37510, 37520, 37521, 37522,
                                  40960, 41985, 41986, 41987, 41990, 42032, 42033, 42034, 42036, 42037};
constexpr size_t kMostGpsEntries = 32;

using Table = std::vector<ZelIfdEntry>;

struct Tables {
  Table main, exif, gps;
};

void ReadTable(Table& table, ByteView block, uint32_t offset, std::span<const uint16_t> tags, size_t capacity) {
  uint32_t total = 0;
  Check(ZelReadIfdEntries(table, total, block, offset, tags, capacity));
}

Tables ZelReadIFDBlock(ByteView block) {
  // 0x4949 is "II", which reads the same in either byte order. The size test comes first, so that
  // the read at 4 stays inside the block.
  if (block.size() < 8 || block.GetOr<uint16_t>(0, 0) != 0x4949) throw CZelException(kZelError_InvalidObject);
  const uint32_t start = block.Get<uint32_t>(4);
  if (!block.Holds(start, 2)) throw CZelException(kZelError_InvalidObject);
  Tables tables;
  ReadTable(tables.main, block, start, kMainTags, std::size(kMainTags));
  if (const auto* exif = ZelFindIfdEntry(tag::ExifIfd, tables.main))
    ReadTable(tables.exif, block, exif->value, kExifTags, std::size(kExifTags));
  if (const auto* gps = ZelFindIfdEntry(tag::GpsIfd, tables.main))
    ReadTable(tables.gps, block, gps->value, {}, kMostGpsEntries);
  return tables;
}

// Appends an IFD: its entries, then the values that do not fit into them.
void ZelWriteIFD(ByteWriter& out, const Table& table) {
  // Where the first value outside the entries will land: with 8 bytes written and three entries, 8
  // + 2 + 36 + 4 = 50. The loop that writes the values must keep the order of the loop that hands
  // out offsets.
  size_t data = out.size() + 2 + 12 * table.size() + 4;
  out.Put(static_cast<uint16_t>(table.size()));
  for (const ZelIfdEntry& entry : table) {
    out.Put(entry.tag).Put(entry.type).Put(entry.count);
    out.Put(entry.data ? static_cast<uint32_t>(data) : entry.value);
    if (entry.data) data += entry.size;
  }
  out.Put(uint32_t{0});
  for (const ZelIfdEntry& entry : table)
    if (entry.data) out.PutBytes(entry.data, entry.size);
}

std::vector<uint8_t> ZelWriteIFDBlock(Tables tables) {
  constexpr uint32_t kStart = 8;
  ByteWriter out;
  out.Put(uint16_t{0x4949}).Put(uint16_t{42}).Put(kStart);
  // A pointer to nothing is left out, and the others are written once their place is known.
  std::erase_if(tables.main, [&](const ZelIfdEntry& entry) {
    return (entry.tag == tag::ExifIfd && tables.exif.empty()) || (entry.tag == tag::GpsIfd && tables.gps.empty());
  });
  ZelWriteIFD(out, tables.main);
  for (const auto& [pointer, table] : {std::pair(tag::ExifIfd, &tables.exif), std::pair(tag::GpsIfd, &tables.gps)}) {
    if (table->empty()) continue;
    // Sought after the erasing, which shifts entries. It is found, since a table is filled only
    // through its pointer.
    const auto entry = std::ranges::find(tables.main, pointer, &ZelIfdEntry::tag) - tables.main.begin();
    // The value field of the pointer, for entry 5 at 8 + 2 + 60 + 8 = 78. This has to precede the
    // writing, while the output's size is still the table's start.
    out.Patch(kStart + 2 + 12 * entry + 8, static_cast<uint32_t>(out.size()));
    ZelWriteIFD(out, *table);
  }
  return out.Take();
}

}  // namespace

std::vector<uint8_t> FilterExif(ByteView exif) {
  try {
    return ZelWriteIFDBlock(ZelReadIFDBlock(exif.WithOrder(ByteOrder::Little)));
  } catch (const CZelException&) {
    return {};
  }
}

std::vector<uint8_t> UprightExif(ByteView exif) {
  constexpr uint16_t kShort = 3, kUpright = 1;
  std::vector<uint8_t> block(exif.data(), exif.data() + exif.size());
  const auto order = block.size() < 8 ? std::nullopt : ByteOrderMark(block.data());
  if (!order) return block;
  exif = exif.WithOrder(*order);
  const uint64_t start = exif.Get<uint32_t>(4);
  // A start outside the block gives a count of 0 and no pass through the loop; 64 bits keep the
  // sum from wrapping.
  const uint64_t end = start + 2 + 12 * uint64_t{exif.GetOr<uint16_t>(start, 0)};
  for (uint64_t at = start + 2; at < end && exif.Holds(at, 12); at += 12) {
    if (exif.Get<uint16_t>(at) != tag::Orientation) continue;
    // Type, count and value are all rewritten, so the entry becomes a single short whatever it was
    // before.
    StoreAs(&block[at + 2], kShort, *order);
    StoreAs(&block[at + 4], uint32_t{1}, *order);
    StoreAs(&block[at + 8], kUpright, *order);
  }
  return block;
}

}  // namespace zel
