/*
 * Checks lookups that send colours through three-dimensional grids, and the conversions built on
 * them. Grid makes nodes that hold their own position, so a result can be worked out from the
 * input; where single lookups and whole planes are compared, pseudo-random nodes serve instead.
 * The plane functions write into the image they read, so the pixels are filled in again after a
 * conversion.
 */
#include "colour/profiles/colour_grid.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <vector>

#include "base/levels.h"
#include "tests/support/sample_picture.h"

using namespace zel;

namespace {

using namespace zel;

template <class Value>
std::vector<Value> Grid(uint32_t points, double perStep, bool swapRedAndBlue = false) {
  // Three planes follow each other: red, green, blue. Within a plane red moves slowest and blue
  // fastest, so with 10 points the node (1, 2, 3) is entry 123 and its green value is entry 1123.
  std::vector<Value> grid(3 * points * points * points);
  for (uint32_t i = 0; i < points * points * points; ++i) {
    const uint32_t r = i / (points * points), g = i / points % points, b = i % points;
    const uint32_t values[] = {swapRedAndBlue ? b : r, g, swapRedAndBlue ? r : b};
    for (uint32_t c = 0; c < 3; ++c) grid[c * points * points * points + i] = static_cast<Value>(values[c] * perStep);
  }
  return grid;
}

TEST(ColourGrid, IdentityGridsKeepColours) {
  const auto ten = Grid<uint32_t>(10, 32), seventeen = Grid<uint32_t>(17, 4096);
  const auto inner = Grid<int32_t>(17, 32);
  for (uint32_t i = 0; i < 65536; i += 211) {
    uint16_t r = static_cast<uint16_t>(i), g = static_cast<uint16_t>(65535 - i), b = 65535;
    LookupGrid10(r, g, b, ten.data());
    // A cell covers 8192 levels in 64 steps of 128, so inputs come out rounded down to a multiple
    // of 128. 65535 lies 7 + 63/64 cells in; times 32 per node that is 255.5, and times 256 it is
    // 65408.
    EXPECT_NEAR(r, i / 128 * 128, 1);
    EXPECT_EQ(b, 65408);  // the last cell, 63 of 64 steps on
    int32_t x = static_cast<int32_t>(i), y = 65535 - x, z = 12345;
    LookupGrid17U16(x, y, z, seventeen.data());
    EXPECT_EQ(x, static_cast<int32_t>(i));
    EXPECT_EQ(z, 12345);
    x = static_cast<int32_t>(i / 2), y = 40000, z = 100;
    ZelInterpolateColorGrid17(x, y, z, inner.data());
    EXPECT_EQ(x, static_cast<int32_t>(i / 2));
    // 40000 lies beyond the 16 cells of 2048. The cell is held at 15 but the remainder is kept:
    // 30720 + 1088 = 31808.
    EXPECT_EQ(y, 15 * 2048 + 40000 % 2048);
  }
}

TEST(ColourGrid, PlanesGetTheSameAsSingleColours) {
  std::vector<uint32_t> ten(3000), seventeen(3 * 4913);
  uint32_t state = 5;
  // The fixed start makes each run see the same grids. The shifts leave 9 bits here and 17 below,
  // so nodes of the larger grid can exceed 65535.
  for (uint32_t& v : ten) v = (state = state * 1664525 + 1013904223) >> 23;
  for (uint32_t& v : seventeen) v = (state = state * 1664525 + 1013904223) >> 15;
  const test::SamplePicture sample(61, 19);
  for (bool small : {true, false}) {
    const auto image = CZelImage::Create({61, 19}, 2, 1, true, 16);
    for (int c = 0; c < 3; ++c) sample.CopyChannel(c, image->Samples<uint16_t>(c));
    const ZelRgbPlanes planes{image->Samples<uint16_t>(0), image->Samples<uint16_t>(1), image->Samples<uint16_t>(2)};
    small ? ApplyGrid10ToPlanes(planes, ten.data()) : ApplyGrid17ToPlanes(planes, seventeen.data());
    for (int32_t y = 0; y < 19; ++y) {
      for (int32_t x = 0; x < 61; ++x) {
        uint16_t r = sample.At(x, y, 0), g = sample.At(x, y, 1), b = sample.At(x, y, 2);
        if (small) {
          LookupGrid10(r, g, b, ten.data());
        } else {
          int32_t wide[] = {r, g, b};
          LookupGrid17U16(wide[0], wide[1], wide[2], seventeen.data());
          r = static_cast<uint16_t>(wide[0]), g = static_cast<uint16_t>(wide[1]), b = static_cast<uint16_t>(wide[2]);
        }
        ASSERT_EQ(planes.r[y][x], r);
        ASSERT_EQ(planes.g[y][x], g);
        ASSERT_EQ(planes.b[y][x], b);
      }
    }
  }
}

TEST(ColourGrid, TheOutputRangeFollowsTheGrid) {
  const auto grid = Grid<uint32_t>(17, 4096);
  const auto image = CZelImage::Create({4, 1}, 2, 1, false, 16);
  const uint16_t in[] = {0, 24576, 49152, 65535};
  const auto fill = [&] {
    for (int c = 0; c < 3; ++c) std::copy(in, in + 4, image->Samples<uint16_t>(c)[0]);
  };
  fill();
  ASSERT_EQ(ConvertPlanesThroughGridAndRange(image.get(), grid.data(), 0, 16383, {0, 0, 0, 16383}), 1u);
  // With these limits 49152 already comes out as 65535, so 24576, half of it, gives 32767.
  EXPECT_EQ(image->Samples<uint16_t>(1)[0][1], 32767);
  EXPECT_EQ(image->Samples<uint16_t>(1)[0][2], 65535);
  fill();
  ASSERT_EQ(ConvertPlanesThroughGridAndRange(image.get(), grid.data(), 0, 16383, {1, 10000, 0, 16383}), 1u);
  // The 32767 of the first run is now read as a PQ code and made linear. PQ ends at 10000, and
  // 65536 / 10000 = 6.5536 brings that to 16 bits.
  EXPECT_NEAR(image->Samples<uint16_t>(1)[0][1], PqToLinear(32767) * 6.5536, 1);
  EXPECT_EQ(image->Samples<uint16_t>(1)[0][3], 65535);
  fill();
  // An empty range, a 0 in place of the 10000 and a null image each return 0 and leave the pixels
  // of the last fill alone.
  EXPECT_EQ(ConvertPlanesThroughGridAndRange(image.get(), grid.data(), 5, 5, {0, 0, 0, 16383}), 0u);
  EXPECT_EQ(ConvertPlanesThroughGridAndRange(image.get(), grid.data(), 0, 16383, {1, 0, 0, 16383}), 0u);
  EXPECT_EQ(ConvertPlanesThroughGridAndRange(nullptr, grid.data(), 0, 16383, {0, 0, 0, 16383}), 0u);
  EXPECT_TRUE(std::equal(in, in + 4, image->Samples<uint16_t>(2)[0]));
}

TEST(ColourGrid, PresetGridsBecomeProfiles) {
  auto record = std::make_unique<ZelGridRecord33>();
  record->channels = 3;
  record->points = 33;
  record->byteSize = 862488;
  record->values[0][1 * 33 * 33 + 2 * 33 + 3] = 255;  // red of the node (1, 2, 3)
  record->values[1][0] = 300;
  record->values[2][0] = -1;
  const auto profile = ZelConvertLutToGrid16(record.get());
  ASSERT_TRUE(profile);
  EXPECT_EQ(profile->kind, CZelProfile::Kind::Grid33);
  const auto data = profile->GetLoadedData();
  // Each of the 35937 nodes takes three 16-bit values, 6 bytes. Red now moves fastest and blue
  // slowest, the reverse of the record, which is why the node (1, 2, 3) is looked up at (3 * 33 +
  // 2) * 33 + 1.
  EXPECT_EQ(data->size(), 215622u);
  EXPECT_EQ(LoadAs<uint16_t>(data->data() + ((3 * 33 + 2) * 33 + 1) * 6), 65535);
  // Values outside 0 to 255 are held at the ends: 300 counts as 255, and -1 as 0.
  EXPECT_EQ(LoadAs<uint16_t>(data->data() + 2), 65535);
  EXPECT_EQ(LoadAs<uint16_t>(data->data() + 4), 0);
  record->points = 17;
  EXPECT_FALSE(ZelConvertLutToGrid16(record.get()));
}

TEST(ColourGrid, CurvesAtKnots) {
  ZelSegmentRecord a{}, b{}, out{};
  ASSERT_EQ(ZelResampleCurveAtKnots(0, a, b, 0, &out), kZelError_None);
  for (int i = 0; i < 17; ++i) {
    EXPECT_EQ(out.quarterY[i], 128u);
    EXPECT_EQ(out.slope[i], 0);
    EXPECT_EQ(out.shift[i], i < 16 ? 7 : 0);
  }
  EXPECT_EQ(ZelResampleCurveAtKnots(0, a, b, 5, &out), kZelError_NullPointer);
  EXPECT_EQ(ZelResampleCurveAtKnots(0, a, b, 0, nullptr), kZelError_NullPointer);
  for (int i = 0; i < 17; ++i) {
    a.x[i] = b.x[i] = static_cast<uint32_t>(i * 1000);
    a.quarterY[i] = 128;
    b.quarterY[i] = 10;
  }
  ASSERT_EQ(ZelResampleCurveAtKnots(1, a, b, 2, &out), kZelError_None);
  EXPECT_EQ(out.x[3], 3000u);
  // The 10 in b stands for 40, which joins the sum before it is divided by 4: 1000 / 4 = 250.
  EXPECT_EQ(out.quarterY[0], (960u + 40) / 4);
}

}  // namespace
