/*
 * Checks the turning of pictures at two levels: the byte mover ZelRotatePlaneRightAngle on bare
 * buffers, and CreateRotatedImage on whole pictures, by quarter turns and by free angles. The
 * expected place or value of a pixel is worked out here from the geometry and then compared with
 * the result. Pictures compared through Turned have a valid rectangle smaller than themselves, so
 * a turn that took in the margin would show.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "image/rotate_plane.h"
#include "tests/support/sample_image.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

// Despite its name, quarters takes degrees, such as 90 or -90, and the turn made is the sum of
// quarters and angle.
CZelImage::Ref Turned(const CZelImage& image, int32_t quarters, double angle = 0) {
  CZelImage::Ref turned;
  tagZelSize size;
  EXPECT_EQ(image.CreateRotatedImage(quarters, angle, &size, &turned), kZelError_None);
  EXPECT_EQ(size.width, turned->width);
  return turned;
}

TEST(RotatePlane, MovesWholePixelsOfEverySize) {
  for (const uint32_t bytes : {1u, 2u, 3u, 4u, 6u, 8u, 10u}) {
    for (const auto& [w, h] : {std::pair{1, 1}, {6, 4}, {7, 9}, {70, 131}, {200, 65}}) {
      std::vector<uint8_t> in(w * h * bytes), out(in.size());
      // i * 7 alone repeats after 256 bytes; the slow term i / 251 shifts it, so byte 0 is 0 but
      // byte 256 is 1, and rows mixed up at that distance do not look alike.
      for (size_t i = 0; i < in.size(); ++i) in[i] = static_cast<uint8_t>(i * 7 + i / 251);
      for (const int angle : {0, 90, 180, 270}) {
        const bool upright = angle % 180 == 0;
        const uint32_t newWidth = upright ? w : h, newHeight = upright ? h : w;
        ASSERT_EQ(ZelRotatePlaneRightAngle({in.data(), w * bytes, {uint32_t(w), uint32_t(h)}, {0, 0}},
                                           {out.data(), newWidth * bytes, {newWidth, newHeight}, {0, 0}}, angle, bytes),
                  kZelError_None);
        for (int y = 0; y < h; ++y) {
          for (int x = 0; x < w; ++x) {
            // Turns are clockwise. In a 6 x 4 plane turned by 90, the top right pixel (5, 0) goes
            // to column 4 - 1 - 0 = 3, row 5.
            const int toX = angle == 0 ? x : angle == 90 ? h - 1 - y : angle == 180 ? w - 1 - x : y;
            const int toY = angle == 0 ? y : angle == 90 ? x : angle == 180 ? h - 1 - y : w - 1 - x;
            ASSERT_EQ(std::memcmp(&in[(y * w + x) * bytes], &out[(toY * newWidth + toX) * bytes], bytes), 0)
                << bytes << " " << w << " " << angle << " " << x << " " << y;
          }
        }
      }
    }
  }
}

TEST(Rotate, QuartersAreExactHoweverTheyAreGiven) {
  for (const uint32_t model : {2u, 5u, 9u, 12u}) {
    for (const uint32_t order : {kPlanar, kInterleaved}) {
      for (const uint32_t bits : {8u, 16u}) {
        const auto image = SampleImage({33, 20}, model, order, bits);
        image->SetValidRect(2, 1, 30, 17);
        const auto right = Turned(*image, 90);
        EXPECT_EQ(right->width, 17u);
        // Pixel (5, 0) of the valid rectangle is (7, 1) of the picture and lands at column 17 - 1
        // - 0 = 16, row 5.
        EXPECT_EQ(SampleAt(*right, 16, 5), SampleAt(*image, 7, 1));  // the top row is the right column
        ExpectSameImage(*Turned(*image, 0, 90), *right);
        ExpectSameImage(*Turned(*image, 45, 45), *right);
        ExpectSameImage(*Turned(*image, -90), *Turned(*image, 270));
        // Three more turns complete the circle, but the margin is gone by then, so (29, 16) here
        // answers to (2 + 29, 1 + 16) in the source.
        const auto around = Turned(*Turned(*Turned(*right, 90), 90), 90);
        EXPECT_EQ(SampleAt(*around, 29, 16, image->channels - 1), SampleAt(*image, 31, 17, image->channels - 1));
      }
    }
  }
}

// Against the definition: centre of the valid rectangle, weights in hundredths, black outside.
TEST(Rotate, OtherAnglesInterpolate) {
  for (const auto& [angle, width, height] :
       {std::tuple{45.0, 100, 100}, {-7.5, 61, 40}, {200.25, 40, 61}, {0.01, 30, 30}}) {
    const auto image = SampleImage({141, 141}, kZelColorModel_RGB);
    image->SetValidRect(20, 20, width, height);
    const auto turned = Turned(*image, 0, angle);
    // The angle is negated because the loops below go backwards, from a pixel of the result to its
    // place in the source.
    const double t = -angle * 3.141592653 / 180, c = std::cos(t), s = std::sin(t);
    ASSERT_EQ(turned->width, static_cast<uint32_t>(std::fabs(width * c) + std::fabs(height * s) + 0.5));
    EXPECT_EQ(turned->validRect.width, turned->width);
    const int cx = width / 2, cy = height / 2;
    int minX = INT32_MAX, minY = INT32_MAX;
    for (const int x : {-cx, width - cx}) {
      for (const int y : {-cy, height - cy}) {
        // For 45 degrees and 100 x 100 the lowest corner is at -70.71 + 50 = -20.71, which the
        // cast cuts towards zero to -20.
        minX = std::min(minX, static_cast<int>(x * c - y * s + cx));
        minY = std::min(minY, static_cast<int>(x * s + y * c + cy));
      }
    }
    auto at = [&, width = width, height = height](int x, int y) {
      return x < 0 || y < 0 || x >= width || y >= height ? 0.0 : SampleAt(*image, 20 + x, 20 + y, 1);
    };
    int filled = 0;
    for (uint32_t row = 0; row < turned->height; ++row) {
      for (uint32_t column = 0; column < turned->width; ++column) {
        const double x = minX + int(column) - cx, y = minY + int(row) - cy;
        const double sx = x * c - y * s + cx, sy = x * s + y * c + cy;
        const int x0 = static_cast<int>(std::floor(sx)), y0 = static_cast<int>(std::floor(sy));
        const double fx = sx - x0, fy = sy - y0;
        const double expected = (at(x0, y0) * (1 - fx) + at(x0 + 1, y0) * fx) * (1 - fy) +
                                (at(x0, y0 + 1) * (1 - fx) + at(x0 + 1, y0 + 1) * fx) * fy;
        // A weight that is off by 0.01 in both directions moves a value by up to about 2 * 655 on
        // a scale of 65535, which 1400 still admits.
        ASSERT_NEAR(SampleAt(*turned, column, row, 1), expected, 1400) << angle << " " << column << " " << row;
        filled += SampleAt(*turned, column, row, 1) != 0;
      }
    }
    // The comparison alone would accept black wherever the expected value is below the tolerance,
    // so the lit pixels are counted too.
    EXPECT_GT(filled, width * height * 95 / 100);
    if (angle == 45) {
      EXPECT_EQ(turned->width, 141u);
    }
  }
  const auto image = SampleImage({10, 10});
  // The next line passes the same null outputs and succeeds, so it is the angle that is refused
  // here.
  EXPECT_EQ(image->CreateRotatedImage(0, NAN, nullptr, nullptr), kZelError_NullPointer);
  EXPECT_EQ(image->CreateRotatedImage(0, 3, nullptr, nullptr), kZelError_None);
  // Model 12 turns by quarters in the test above, but a free angle is refused for it.
  EXPECT_EQ(SampleImage({10, 10}, 12)->CreateRotatedImage(0, 3, nullptr, nullptr), kZelError_NullPointer);
}

}  // namespace
