/*
 * Compares ColourCube with its own single-colour form and with functions whose right answer is
 * known. A cube of random colours shows that Convert, which works in place on three rows, agrees
 * with At. Cubes filled from simple formulas then show how At fills the space between the grid
 * points.
 */
#include "base/colour_cube.h"

#include <gtest/gtest.h>

#include <random>

using zel::ColourCube;

TEST(ColourCube, RowsEqualThePlainForm) {
  std::mt19937 dice(1);
  // One sample in four is 0 or 65535, because evenly spread numbers would hardly ever hit the ends
  // of the range.
  const auto sample = [&] { return static_cast<uint16_t>(dice() % 4 == 0 ? dice() % 2 * 65535 : dice()); };
  const ColourCube cube([&](int32_t, int32_t, int32_t) { return ColourCube::Colour{sample(), sample(), sample()}; });
  EXPECT_FALSE(cube.ChangesNothing());
  for (const size_t count : {0, 7, 8, 1003}) {
    std::vector<uint16_t> r(count), g(count), b(count);
    std::vector<ColourCube::Colour> expected;
    // Convert overwrites its input, so the expected colours have to be worked out first.
    for (size_t i = 0; i < count; ++i) expected.push_back(cube.At({r[i] = sample(), g[i] = sample(), b[i] = sample()}));
    cube.Convert(r.data(), g.data(), b.data(), static_cast<int32_t>(count));
    for (size_t i = 0; i < count; ++i) ASSERT_EQ((ColourCube::Colour{r[i], g[i], b[i]}), expected[i]) << i;
  }
}

// The least of three channels is straight within each tetrahedron and within no other cut of a cell.
TEST(ColourCube, InterpolatesInTetrahedra) {
  const auto level = ColourCube::LevelAt;
  EXPECT_TRUE(ColourCube([&](auto r, auto g, auto b) {
                return ColourCube::Colour{level(r), level(g), level(b)};
              }).ChangesNothing());
  // Output 0 follows b and output 2 falls as r rises, so mixed-up axes would show.
  const ColourCube cube([&](int32_t r, int32_t g, int32_t b) {
    return ColourCube::Colour{level(b), level(std::min({r, g, b})), level(32 - r)};
  });
  EXPECT_EQ(cube.At({65535, 65535, 65535}), (ColourCube::Colour{65535, 65535, 0}));
  std::mt19937 dice(2);
  for (int i = 0; i < 5000; ++i) {
    const auto grey = static_cast<uint32_t>(dice() % 62000);
    // At most 61999 + 2999 = 64998, so the sum fits 16 bits. Grid points lie about 2048 apart, so
    // the three channels often share a cell, where the choice of tetrahedron matters.
    const auto near = [&] { return static_cast<uint16_t>(grey + dice() % 3000); };
    const ColourCube::Colour in{near(), near(), near()}, out = cube.At(in);
    ASSERT_NEAR(out[0], in[2], 1);
    ASSERT_NEAR(out[1], std::min({in[0], in[1], in[2]}), 1);
    ASSERT_NEAR(out[2], 65535 - in[0], 1);
  }
}
