/*
 * Reads single TIFF tables and checks which entries are delivered, how the bytes stored outside
 * the table are added up, and how damaged counts and offsets are met. The files come from the TIFF
 * writer, with their first table at offset 8.
 */
#include "container/ifd_entries.h"

#include <gtest/gtest.h>

#include "tests/support/tiff_file.h"

using namespace zel;
using namespace zel::test;

TEST(IfdEntries, KeepsWhatIsAskedForAndFits) {
  const auto tiff =
      WriteTiff({Ifd().Short(256, {7, 8}).Short(258, {8, 8, 8}).Text(271, "OSTRA").Long(273, {1, 2})}).bytes;
  std::vector<ZelIfdEntry> table;
  // Starts at a wrong value to show that the call sets the sum anew and does not add to it.
  uint32_t total = 1;
  ASSERT_EQ(ZelReadIfdEntries(table, total, tiff, 8, {}, 8), 0);
  ASSERT_EQ(table.size(), 4u);
  EXPECT_EQ(table[0].size, 4u);
  EXPECT_EQ(table[0].data, nullptr);
  // Two 16-bit values share the four bytes of the entry: 7 in the low half, 8 in the high half.
  EXPECT_EQ(table[0].value, 0x80007u);
  EXPECT_EQ(table[1].size, 6u);
  // Three shorts, "OSTRA" with its zero, and two longs. The 4 bytes of tag 256 lie in the entry
  // and do not count.
  EXPECT_EQ(total, 6u + 6 + 8);
  EXPECT_EQ(std::memcmp(ZelFindIfdEntry(271, table)->data, "OSTRA", 6), 0);
  EXPECT_EQ(ZelFindIfdEntry(272, table), nullptr);

  const uint16_t tags[] = {258, 273};
  // The call appends to the table, and its limit is for the whole table, so the old entries must
  // go first.
  table.clear();
  ASSERT_EQ(ZelReadIfdEntries(table, total, tiff, 8, tags, 2), 0);
  EXPECT_EQ(table.size(), 2u);
  ASSERT_EQ(ZelReadIfdEntries(table, total, tiff, 8, tags, 2), 0);  // full: nothing is added
  EXPECT_EQ(table.size(), 2u);
  EXPECT_EQ(total, 0u);
}

TEST(IfdEntries, DamagedEntriesAreLeftOut) {
  std::vector<uint8_t> tiff = WriteTiff({Ifd().Short(258, {8, 8, 8}).Short(262, {2})}).bytes;
  std::vector<ZelIfdEntry> table;
  uint32_t total = 0;
  for (const uint32_t count : {0x80000001u, 0xFFFFFFFFu, 1000u}) {  // the first wraps to 2 bytes in 32 bits
    // Skips the 8 bytes of the header, the 2 of the entry count and the tag and type of the first
    // entry, to reach that entry's count.
    StoreAs<uint32_t>(tiff.data() + 8 + 2 + 4, count);
    table.clear();
    ASSERT_EQ(ZelReadIfdEntries(table, total, tiff, 8, {}, 8), 0);
    ASSERT_EQ(table.size(), 1u);
    EXPECT_EQ(table[0].tag, 262);
  }
  // The table now claims far more entries than the file can hold, which is no error as long as its
  // start is readable.
  StoreAs<uint16_t>(tiff.data() + 8, 65535);
  EXPECT_EQ(ZelReadIfdEntries(table, total, tiff, 8, {}, 8), 0);
  const auto size = static_cast<uint32_t>(tiff.size());
  // One byte before the end there is no room for the two-byte entry count.
  for (const uint32_t offset : {size - 1, size, 0xFFFFFFFFu})
    EXPECT_EQ(ZelReadIfdEntries(table, total, tiff, offset, {}, 8), kZelError_IndexOutOfRange);
  EXPECT_EQ(ZelReadIfdEntries(table, total, {}, 0, {}, 8), kZelError_IndexOutOfRange);
}
