#include "proc/raw/raw_recipe_kernels.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <vector>

#include "proc/raw/region_colours.h"

using namespace zel;

namespace {

using Pixel = std::array<int32_t, 3>;

// A picture of one row after another, with the luminance of its channels.
struct Pixels {
  int32_t width, height;
  std::vector<uint16_t> in[4], out[3];

  Pixels(int32_t width, int32_t height) : width(width), height(height) {
    for (auto& plane : in) plane.resize(static_cast<size_t>(width * height));
    for (auto& plane : out) plane.resize(static_cast<size_t>(width * height));
  }
  void Fill(const Pixel& p) {
    for (size_t i = 0; i < in[0].size(); ++i) Set(i, p);
  }
  void Set(size_t i, const Pixel& p) {
    for (size_t c = 0; c < 3; ++c) in[c][i] = static_cast<uint16_t>(p[c]);
    in[3][i] = static_cast<uint16_t>((1224 * p[0] + 2404 * p[1] + 468 * p[2]) / 4096);
  }
  template <class T>
  Plane<T> At(std::vector<uint16_t>& plane) {
    return {plane.data(), 2 * width, width, height};
  }
  ZelRawRecipePlanes planes() {
    ZelRawRecipePlanes planes;
    for (size_t c = 0; c < 3; ++c) planes.in[c] = At<const uint16_t>(in[c]), planes.out[c] = At<uint16_t>(out[c]);
    planes.luminance = At<const uint16_t>(in[3]);
    return planes;
  }
  Rect all() const { return {0, 0, width, height}; }
  Pixel Out(size_t i) const { return {out[0][i], out[1][i], out[2][i]}; }
};

// A neutral camera without tone curves.
struct Neutral {
  std::unique_ptr<RawToneTable> doubled = std::make_unique<RawToneTable>();
  std::vector<int32_t> chroma = std::vector<int32_t>(65536);
  std::vector<uint16_t> unity = std::vector<uint16_t>(2047, 1024);
  ZelRawRecipeKernelParams params;

  Neutral() {
    for (int32_t i = 0; i < kRawToneEntries; ++i) (*doubled)[static_cast<size_t>(i)] = 2 * i;
    for (int32_t i = 0; i < 65536; ++i) chroma[static_cast<size_t>(i)] = i - 32768;
    params.firstTone = params.secondTone = doubled.get();
    params.chroma = chroma.data();
    params.luminanceLimit = params.greenBlueLimit = params.greenRedLimit = unity.data();
    params.redFromRed = 721, params.redFromBlue = -114, params.blueFromRed = -303, params.blueFromBlue = 910;
    params.base = {303, 607, 114};
  }
};

TEST(RawRecipe, WholeGroupsRoundDownAndTheRestTowardsZero) {
  const struct {
    Pixel in, rest, groups;
  } cases[] = {{{8000, 4000, 2000}, {32014, 15997, 8032}, {32014, 15996, 8028}},
               {{4000, 4000, 4000}, {16004, 16012, 16000}, {16004, 16012, 16000}},
               {{2000, 6000, 12000}, {7975, 24039, 47961}, {7970, 24041, 47958}}};
  const Neutral neutral;
  for (const auto& c : cases) {
    Pixels pixels(19, 2);
    pixels.Fill(c.in);
    ZelRawRecipeMainKernel(neutral.params, pixels.planes(), pixels.all());
    EXPECT_EQ(pixels.Out(0), c.groups);
    EXPECT_EQ(pixels.Out(15), c.groups);
    EXPECT_EQ(pixels.Out(16), c.rest);
    ZelRawRecipeMainKernelScalar(neutral.params, pixels.planes(), pixels.all());
    EXPECT_EQ(pixels.Out(0), c.rest);
  }
}

}  // namespace
