#include "codec/jpeg_decoder/post_filter.h"

#include <gtest/gtest.h>

#include "base/parallel.h"
#include "tests/support/sample_picture.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;

JpegImageDesc Describe(Bytes& pixels, uint32_t width, uint32_t height) {
  JpegImageDesc desc;
  desc.data = pixels.data();
  desc.byteSize = pixels.size();
  EXPECT_EQ(JpegImageDescSetup(desc, width, height, 3, 8), kCodecOk);
  return desc;
}

Bytes Filter(Bytes pixels, uint32_t width, uint32_t height, uint32_t luma, uint32_t chroma) {
  JpegPostFilter filter;
  EXPECT_EQ(JpegPostFilterInit(filter, width, height, 5, luma, chroma), JpegPostFilterNeed::Ready);
  Bytes out(pixels.size());
  EXPECT_EQ(JpegPostFilterRun(filter, Describe(pixels, width, height), Describe(out, width, height)), kZelError_None);
  return out;
}

TEST(PostFilter, StrengthFollowsTheCoarsenessOfTheFile) {
  JpegPostFilter filter;
  EXPECT_EQ(JpegPostFilterInit(filter, 8, 8, 5, 18, 14), JpegPostFilterNeed::Nothing);
  EXPECT_EQ(JpegPostFilterInit(filter, 0, 8, 5, 50, 50), JpegPostFilterNeed::EmptyPicture);
  for (const auto& [step, luma, chroma] : {std::tuple{15u, 0, 3352},
                                           {18u, 0, 4050},
                                           {19u, 3138, 4283},
                                           {50u, 8466, 11503},
                                           {100u, 17061, 23148},
                                           {199u, 34078, 46204},
                                           {5000u, 34078, 46204}}) {
    EXPECT_EQ(JpegPostFilterInit(filter, 8, 8, 5, step, step), JpegPostFilterNeed::Ready);
    EXPECT_EQ(filter.luma, luma);
    EXPECT_EQ(filter.chroma, chroma);
  }
}

TEST(PostFilter, SmoothsEdgesBetweenBlocksAndNothingElse) {
  // Two grey halves that meet between blocks: too small a step for the second pass.
  const uint32_t width = 16, height = 8;
  Bytes pixels(size_t{3} * width * height);
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = i / 3 % width < 8 ? 100 : 110;
  EXPECT_EQ(Filter(Bytes(pixels.size(), 77), width, height, 100, 100), Bytes(pixels.size(), 77));
  // At the border the weighted mean lies 511 (of 65536) above the darker side; 70 % of that, 358, are added. The
  // lighter side sees the result and loses 310, at the corners of the block 359.
  Bytes expected = pixels;
  for (size_t i = 0; i < pixels.size(); ++i) {
    if (i / 3 % width == 7) expected[i] = 101;
    if (i / 3 % width == 8) expected[i] = 108;
  }
  EXPECT_EQ(Filter(pixels, width, height, 100, 10), expected);
}

// Worked out pixel by pixel, apart from the filter: a place far from all edges, some beside borders in both directions
// and at corners, and two inside a block that a strong edge crosses.
TEST(PostFilter, SmoothsColoursAcrossEveryBorderAndTheSurfacesBesideAStrongEdge) {
  constexpr uint32_t kSide = 16;
  Bytes pixels;
  for (uint32_t y = 0; y < kSide; ++y)
    for (uint32_t x = 0; x < kSide; ++x) {
      const uint32_t edge = x + y > 17 ? 110 : 0;
      for (const uint32_t sample :
           {30 + edge + 9 * ((3 * x + 5 * y) % 7), 60 + edge + (7 * x + y) % 11, 100 - edge / 2 + 4 * x + 2 * y})
        pixels.push_back(static_cast<uint8_t>(sample));
    }
  const Bytes filtered = Filter(pixels, kSide, kSide, 100, 100);
  using Pixel = std::array<int, 3>;
  for (const auto& [x, y, expected] : {std::tuple{3u, 4u, Pixel{39, 63, 120}},
                                       {4u, 7u, Pixel{66, 62, 129}},
                                       {11u, 8u, Pixel{161, 172, 99}},
                                       {8u, 5u, Pixel{39, 66, 142}},
                                       {7u, 7u, Pixel{38, 62, 141}},
                                       {12u, 12u, Pixel{182, 175, 114}},
                                       {15u, 15u, Pixel{147, 178, 134}}}) {
    const uint8_t* pixel = &filtered[3 * (y * kSide + x)];
    EXPECT_EQ((Pixel{pixel[0], pixel[1], pixel[2]}), expected) << x << ", " << y;
  }
}

TEST(PostFilter, EveryNumberOfWorkersGivesTheSameBytes) {
  const Bytes pixels = test::SamplePicture(203, 301).Interleaved8();
  SetWorkerCountOverride(1);
  const Bytes serial = Filter(pixels, 203, 301, 60, 60);
  SetWorkerCountOverride(8);
  EXPECT_EQ(Filter(pixels, 203, 301, 60, 60), serial);
  SetWorkerCountOverride(0);
  EXPECT_NE(serial, pixels);
  Filter({1, 2, 3}, 1, 1, 60, 60);
}

}  // namespace
}  // namespace zel::codec
