// Colour grids of user Looksets, scrambled by the test with tables of its own.
#include "container/maker_note/preset_records.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace zel;

namespace {

// Byte i is the low eight bits of i * factor / 8, rounded down. With factor 77 the bytes begin 0,
// 9, 19, and 27 gives 2079 / 8 = 259, stored as 3.
std::vector<uint8_t> Table(size_t size, uint32_t factor) {
  std::vector<uint8_t> table(size);
  for (size_t i = 0; i < size; ++i) table[i] = static_cast<uint8_t>(i * factor >> 3);
  return table;
}
const std::vector<uint8_t> kA = Table(512, 77), kB = Table(513, 191);
const PresetScrambling kScrambling = {kA, kB, 0x5A, {{11, 600}, {511, 70000}}};

struct Format {
  uint32_t version;
  size_t places[2], bytes, blockBytes;
  uint32_t points;
};
// The second grid begins where the first ends: 884 + 2916 = 3800. Nine and 17 points fill the
// payload exactly (9 * 9 * 9 * 4 = 2916), but ten need 4000 of 4096 bytes, which leaves 24 words
// over.
const Format kFormats[] = {{0x10000000, {884 + 6672, 3800 + 6672}, 2916, 20072, 9},
                           {0x20000005, {304, 4400}, 4096, 8496, 10},
                           {0x2000000D, {304, 19956}, 19652, 39608, 17}};

std::vector<uint8_t> PresetBlock(const Format& format, std::span<const uint32_t> points, size_t size) {
  std::vector<uint8_t> block(format.blockBytes);
  StoreAs(block.data(), static_cast<uint32_t>(size));
  StoreAs(block.data() + 4, format.version);
  for (int kind = 0; kind < 2; ++kind) {
    const std::span payload(block.data() + format.places[kind], format.bytes);
    std::memcpy(payload.data(), points.data(), std::min(format.bytes, points.size_bytes()));
    // Descrambling plain points is what scrambles them here, so the test rests on the step undoing
    // itself when the decoder applies it again. The seed depends on both version and kind.
    DescrambleMakerNoteBlock(payload, kScrambling.seeds[format.version != 0x10000000][kind], kScrambling);
  }
  return block;
}

}  // namespace

TEST(PresetRecords, GridsKeepTheirAxes) {
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.points);
    const uint32_t n = format.points;
    // Luma tells the place in the payload.
    std::vector<uint32_t> points(format.bytes / 4);
    for (uint32_t i = 0; i < points.size(); ++i) points[i] = (i % 256) << 20;
    const auto grids =
        DecodeMakerNotePresets(PresetBlock(format, points, format.blockBytes), 0x42, 0, 0x80000424, kScrambling);
    ASSERT_TRUE(grids);
    // Five header words come before three planes of n * n * n words; nine points give 8748 + 20
    // bytes.
    EXPECT_EQ(grids->sRGB.size() * 4, 12 * n * n * n + 20);
    EXPECT_EQ(std::vector(grids->other.begin(), grids->other.begin() + 5),
              (std::vector<uint32_t>{1, 2, 3, n, 12 * n * n * n}));
    const uint32_t* red = grids->sRGB.data() + 5;
    const auto luma = [&](uint32_t place) { return n == 17 ? place % 256 : (place % 256 + 1) / 2; };
    // The fastest axis of the result is the slowest of the payload. For nine points red[1] comes
    // from place 81, whose luma 81 becomes (81 + 1) / 2 = 41.
    EXPECT_EQ(red[1], luma(n == 10 ? 25 : n * n));
    EXPECT_EQ(red[n], luma(n == 10 ? 5 : n));
    EXPECT_EQ(red[5 * n * n], luma(n == 10 ? 129 : 5));
    EXPECT_EQ(red[5 + 5 * n + 5 * n * n], luma(n == 10 ? 899 : 5 * (n * n + n + 1)));
  }
}

TEST(PresetRecords, ColoursOfAPoint) {
  struct Point {
    uint32_t packed;
    GridConversion conversion;
    uint32_t r, g, b;
  };
  // The luma sits in bits 20 to 29. The two lower fields are signed: 0x3FF is -1 and stays next to
  // black, and 512 is -512, which pulls blue down to 141.
  for (const Point& c : {Point{0x3FF00000, kP1023, 1023, 1023, 1023},
                         {0x3FF00000, kQ320, 320, 320, 320},
                         {0x3FF00000, kP288, 288, 288, 288},
                         {0x000003FF, kP1023, 0, 1, 0},
                         {0x3FF00000 | 512 << 10, kP1023, 1023, 1023, 141}}) {
    std::vector<uint8_t> packed(17 * 17 * 17 * 4);
    StoreAs(packed.data(), c.packed);
    const auto grid = UnpackPresetGrid(packed, 1, 17, c.conversion);
    const size_t plane = 17 * 17 * 17;
    EXPECT_EQ((std::array{grid[5], grid[5 + plane], grid[5 + 2 * plane]}), (std::array{c.r, c.g, c.b}));
  }
}

TEST(PresetRecords, WhatCannotBeReadGivesNoGrid) {
  const Format& format = kFormats[1];
  const std::vector<uint32_t> points(1024, 0x10000000);
  const auto decode = [&](std::vector<uint8_t> block, uint32_t slot, const PresetScrambling& scrambling) {
    return DecodeMakerNotePresets(block, slot, 0, 0x80000424, scrambling).has_value();
  };
  const auto whole = PresetBlock(format, points, format.blockBytes);
  // The same block must decode here, or the refusals below would prove nothing.
  EXPECT_TRUE(decode(whole, 0x41, kScrambling));
  EXPECT_FALSE(decode(whole, 0x44, kScrambling));
  EXPECT_FALSE(decode(whole, 0x41, {}));
  EXPECT_FALSE(decode({whole.begin(), whole.end() - 1}, 0x41, kScrambling));
  // This block is whole but states one byte less than it has.
  EXPECT_FALSE(decode(PresetBlock(format, points, format.blockBytes - 1), 0x41, kScrambling));
  EXPECT_FALSE(DecodeLargeMakerNotePresets(whole, 0x41, 0, 0x80000424, kScrambling));
  auto unknown = whole;
  StoreAs(unknown.data() + 4, 0x20000002u);
  EXPECT_FALSE(decode(unknown, 0x41, kScrambling));
}
