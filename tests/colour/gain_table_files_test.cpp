/*
 * Checks the reading of gain tables from text files, their reuse and the blending of two files by
 * a level. One table is kept for a kind until another variant is asked for, so a changed file is
 * noticed only after such a switch.
 */
#include "colour/curves/gain_table_files.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

std::vector<uint32_t> StartOf(const GainTableFiles::Table& table) { return {table->begin(), table->begin() + 5}; }

}  // namespace

TEST(GainTableFiles, AreReadOnceForEachChangeOfVariant) {
  const TemporaryFolder folder;
  GainTableFiles files(folder.wide() + u"/");
  constexpr auto kKind = GainTableFiles::Sharpening::NegativeDCGain;
  EXPECT_FALSE(files.Get(kKind, true));
  folder.Write("APCNegGainTableForDC_HOSEI_don.txt", "10\r\n 20\n\n2147483647");
  const auto table = files.Get(kKind, true);
  ASSERT_TRUE(table);
  // A blank line repeats the value before it, spaces and line ends are skipped, and entries after
  // the text are 0.
  EXPECT_EQ(StartOf(table), (std::vector<uint32_t>{10, 20, 20, INT32_MAX, 0}));

  folder.Write("APCNegGainTableForDC_HOSEI_don.txt", "7");
  EXPECT_EQ(files.Get(kKind, true), table);
  // This request finds no file, yet it drops the kept table, so the next one reads the 7.
  EXPECT_FALSE(files.Get(kKind, false));
  EXPECT_EQ((*files.Get(kKind, true))[0], 7u);
  EXPECT_EQ((*table)[0], 10u);  // whoever holds the old one keeps it
}

TEST(GainTableFiles, OfHdrAreBlendedByTheLevel) {
  const TemporaryFolder folder;
  GainTableFiles files(folder.wide() + u"/");
  constexpr auto kKind = GainTableFiles::Hdr::Second;
  folder.Write("hdr_doff_2nd.txt", "100\n1000\n500\n30000\n");
  folder.Write("hdr_doff_2nd_vortan_0.5.txt", "90\n2000\n600\n50000\n");
  const struct {
    uint32_t level;
    std::vector<uint32_t> start;
  } cases[] = {{0, {90, 1000, 1000, 30000, 30000}},           {4095, {90, 1000, 1000, 30000, 30000}},
               {5000, {90, 1576, 1576, 41523, 41523}},        {8190, {90, 3000, 3000, 65535, 65535}},
               {INT32_MAX, {90, 39000, 39000, 65535, 65535}}, {0x80000000, {90, 1000, 1000, 30000, 30000}}};
  // Above 4095 each doubling adds twice the difference between the files: 5000 gives 1000 + 1000 *
  // 0.576 = 1576. Entries never fall below the one before, which lifts the third, and stop at
  // 65535. 0x80000000 acts like level 0.
  for (const auto& [level, start] : cases) EXPECT_EQ(StartOf(files.Get(kKind, false, level)), start) << level;
  EXPECT_EQ(files.Get(kKind, false, 5000), files.Get(kKind, false, 5000));
  EXPECT_FALSE(files.Get(kKind, true, 5000));
  std::filesystem::remove(folder.path() / "hdr_doff_2nd_vortan_0.5.txt");
  // The failed request above forces a new read, and a blend needs both files.
  EXPECT_FALSE(files.Get(kKind, false, 5000));
}
