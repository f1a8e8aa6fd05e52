// Which part of a host's Exif block goes into files, and what damaged blocks do: nothing.
#include "container/exif_filter.h"

#include <gtest/gtest.h>

#include "container/ifd_entries.h"

using namespace zel;

namespace {

// The fields have the sizes of a TIFF table entry, 2 + 2 + 4 + 4 = 12 bytes, and are written one
// by one in this order.
struct Entry {
  uint16_t tag, type;
  uint32_t count, value;
};

// A little-endian block with one table at 8 and another one, for `pointer` entries of value 0, behind it.
std::vector<uint8_t> Block(const std::vector<Entry>& main, const std::vector<Entry>& second, const char* tail = "") {
  // A table is a count of 2 bytes, 12 bytes for each entry and 4 bytes for the offset of the next
  // table. Four entries take 54 bytes.
  const auto size = [](const std::vector<Entry>& table) { return static_cast<uint32_t>(6 + 12 * table.size()); };
  ByteWriter out;
  out.PutText("II").Put(uint16_t{42}).Put(uint32_t{8});
  for (const std::vector<Entry>* table : {&main, &second}) {
    out.Put(static_cast<uint16_t>(table->size()));
    for (const Entry& entry : *table) {
      // Only a value of 0 is replaced by the place of the second table, 62 behind a main table of
      // four entries. Any other value stays as given, which lets a test write a bad pointer.
      const bool pointer = (entry.tag == 34665 || entry.tag == 34853) && entry.value == 0;
      out.Put(entry.tag).Put(entry.type).Put(entry.count).Put(pointer ? 8 + size(main) : entry.value);
    }
    out.Put(uint32_t{0});
  }
  out.PutText(tail);
  return out.Take();
}

std::vector<ZelIfdEntry> Read(const std::vector<uint8_t>& block, uint32_t offset = 8) {
  std::vector<ZelIfdEntry> table;
  uint32_t total = 0;
  EXPECT_EQ(ZelReadIfdEntries(table, total, block, offset, {}, 100), kZelError_None);
  return table;
}

}  // namespace

TEST(ExifFilter, KeepsWhatViewersUse) {
  // The first byte behind both tables: 8 + 54 + 42 = 104. The text of 271 starts there with 9
  // bytes and the rational of 33437 follows at 113 with 8, so the block must reach 121, which is
  // end + 17.
  const uint32_t end = 8 + 6 + 12 * 4 + 6 + 12 * 3;
  const auto block = Block({{271, 2, 9, end}, {272, 2, 3, 0x0058}, {700, 1, 1, 5}, {34665, 4, 1, 0}},
                           {{33437, 5, 1, end + 9}, {37500, 7, 8, end}, {36864, 7, 4, 0x32333230}},
                           "Makerxxx\0"
                           "87654321");
  std::vector<uint8_t> padded = block;
  // The tail arrives as a plain C string and so ends at its first zero byte. The rest of the
  // values is filled up here.
  padded.resize(end + 17, '1');
  const auto filtered = FilterExif(padded);
  const auto main = Read(filtered);
  // Tag 700 is left out, the other three keep their order.
  ASSERT_EQ(main.size(), 3u);
  EXPECT_EQ(main[0].tag, 271);
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(main[0].data), 8), "Makerxxx");
  EXPECT_EQ(main[1].value, 0x0058u);
  ASSERT_EQ(main[2].tag, 34665);
  // The second table is found through the filtered block's own pointer, since entries that are
  // left out shift what follows.
  const auto exif = Read(filtered, main[2].value);
  ASSERT_EQ(exif.size(), 2u);  // the maker note is gone
  EXPECT_EQ(exif[0].tag, 33437);
  EXPECT_EQ(exif[0].size, 8u);
  EXPECT_EQ(exif[1].value, 0x32333230u);
}

TEST(ExifFilter, DamagedBlocks) {
  const auto with = [](std::vector<Entry> main) { return Block(main, {}); };
  const auto tags = [](const std::vector<uint8_t>& block) {
    std::string text;
    // An empty result is a valid answer of the filter, but Read would report it as an error.
    if (!block.empty())
      for (const auto& entry : Read(block)) text += std::to_string(entry.tag) + " ";
    return text;
  };
  auto bigEndian = with({{271, 2, 3, 0x58}});
  bigEndian[0] = bigEndian[1] = 'M';
  // The length does not depend on the value, so it can be measured first and then used for a
  // pointer. The block has 32 bytes, and a table at 31 has one byte where its count needs two.
  const auto size = static_cast<uint32_t>(with({{34665, 4, 1, 1}}).size());
  // In the wrapping case 0x80000001 values of 2 bytes make 0x100000002, which is 2 in 32 bits and
  // would seem to fit into the entry itself. Good entries beside a bad one are kept, and pointers
  // to tables without entries go.
  const struct {
    const char* name;
    std::vector<uint8_t> block;
    const char* kept;
  } cases[] = {
      {"empty", {}, ""},
      {"big-endian", bigEndian, ""},
      {"a pointer to the last byte", with({{34665, 4, 1, size - 1}}), ""},
      {"a count that wraps", with({{271, 2, 2, 0x58}, {305, 3, 0x80000001, 8}}), "271 "},
      {"a value outside", with({{271, 2, 2, 0x58}, {305, 2, 10, 0xFFFFFFF0}}), "271 "},
      {"pointers to empty tables", with({{271, 2, 2, 0x58}, {34665, 4, 1, 0}, {34853, 4, 1, 0}}), "271 "},
  };
  for (const auto& [name, block, kept] : cases) {
    // Exactly as large as the block, so that the sanitizer sees every byte behind it.
    const std::unique_ptr<uint8_t[]> exact(new uint8_t[block.size()]);
    std::copy(block.begin(), block.end(), exact.get());
    EXPECT_EQ(tags(FilterExif({exact.get(), block.size()})), kept) << name;
  }
}
