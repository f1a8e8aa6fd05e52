// The small linear picture that RAW files keep for quick looks.
#include "proc/raw/decode/stored_colours.h"

#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "proc/raw/raw_values.h"
#include "property/image_area_record.h"
#include "tests/support/fake_run.h"

using namespace zel;

namespace {

constexpr uint32_t kWidth = 40;

// One row of grey pixels whose bytes all count the column, from 1.
struct Block {
  uint32_t modelIndex = 68, bits = 16;
  int32_t x = 0;
  uint32_t width = kWidth;
  uint32_t storedPixels = kWidth;
  std::vector<test::Setting> settings;

  // The red samples.
  std::vector<int> Decode() const {
    const uint32_t pixelBytes = 3 * bits / 8;
    std::vector<uint8_t> bytes(storedPixels * pixelBytes);
    // Steps by whole samples and fills the first byte of each, so 16-bit samples are low byte
    // first with a high byte of 0. Pixel 9 holds 10 in all its channels at either depth.
    for (size_t i = 0; i < bytes.size(); i += bits / 8) bytes[i] = static_cast<uint8_t>(1 + i / pixelBytes);
    ZelImageAreaRecord area{};
    area.size = bytes.size(), area.format = bits;
    area.width = kWidth, area.height = area.validHeight = 1;
    area.x = x, area.validWidth = width;
    const auto parse = MakeZel<CZelParseData>();
    std::vector<test::Setting> all{{kZelPropertyModelID, GetModelIdFromIndex(modelIndex)},
                                   {kZelPropertyReducedImageArea, area},
                                   {kZelPropertyThumbnailBlackLevels, CellValues::Same(0)}};
    // These come after the defaults so that a test can set a property again, as the black levels
    // of 4 do over the default 0.
    all.insert(all.end(), settings.begin(), settings.end());
    for (const auto& [id, value] : all)
      EXPECT_EQ(parse->SetPropertyData(id, 0, static_cast<uint32_t>(value.size()), value.data()), kZelError_None);
    const auto stream = MakeZel<CZelMemoryStream>(bytes.size(), bytes.data());
    CZelPropertyServer::Source source;
    source.stream = stream.get();
    source.parse = parse.get();
    const auto step = MakeZel<CZelTwainDecodeProc>(MakeZel<CZelPropertyServer>(source));
    EXPECT_EQ(step->Execute(nullptr), kZelError_None);
    const auto red = step->outputImage()->Samples<const uint16_t>(0);
    return {red[0], red[0] + red.width()};
  }
};

TEST(StoredColours, ARectangleThatReachesOutsideMovesIn) {
  // A rectangle that fits into the 40 columns keeps its width and moves: 30 + 20 would end at 50,
  // so it starts at 20. One that is wider than the row, or has width 0, gives the whole row.
  const struct {
    int32_t x;
    uint32_t width;
    int firstColumn;
    size_t columns;
  } cases[] = {{5, 20, 5, 20}, {-5, 20, 0, 20}, {30, 20, 20, 20}, {5, 60, 0, 40}, {50, 10, 30, 10}, {5, 0, 0, 40}};
  for (const auto& c : cases) {
    const std::vector<int> red = Block{.x = c.x, .width = c.width, .settings = {}}.Decode();
    // Column c is stored as c + 1 and comes through unscaled here, so one less than the first
    // sample is the first column.
    EXPECT_EQ(red.front() - 1, c.firstColumn) << c.x << ", " << c.width;
    EXPECT_EQ(red.size(), c.columns) << c.x << ", " << c.width;
  }
}

TEST(StoredColours, SamplesComeTo14Bits) {
  std::array<uint16_t, 256> levels{};
  levels[10] = 1000;
  const test::Setting table{kZelPropertySampleConversionTable, levels};
  const test::Setting gains{kZelPropertyChannelGains, CellValues::Same(2048)};
  const test::Setting black{kZelPropertyThumbnailBlackLevels, CellValues::Same(4)};
  // The tenth pixel is stored as 10. Eight bits are scaled by 16, to 160, but with the table 10
  // becomes 1000 and then 4000. Model 9 multiplies by 4. Model 23 takes off the black level before
  // the gain, (10 - 4) * 2 = 12, while model 22 ignores the gain. With 9 stored pixels the tenth
  // has no data and reads 0; bytes beyond the row change nothing.
  const struct {
    Block block;
    int tenth;
  } cases[] = {{{.bits = 8, .settings = {}}, 160},
               {{.bits = 8, .settings = {table}}, 4000},
               {{.modelIndex = 2, .settings = {}}, 10 * 256 * 4},  // the high byte first
               {{.modelIndex = 9, .settings = {}}, 40},
               {{.modelIndex = 22, .settings = {gains}}, 10},
               {{.modelIndex = 23, .settings = {gains, black}}, 12},
               {{.storedPixels = 9, .settings = {}}, 0},
               {{.storedPixels = 2 * kWidth, .settings = {}}, 10}};
  for (const auto& c : cases) EXPECT_EQ(c.block.Decode().at(9), c.tenth) << "case " << &c - cases;
}

}  // namespace
