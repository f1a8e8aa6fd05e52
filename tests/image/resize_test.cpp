/*
 * Checks resampling on bare sample planes first and then resizing of whole pictures, where the
 * valid rectangle decides the scale. Exact averages, constant pictures and repeated runs with
 * different worker counts serve as references. Line wraps a one-row plane for the small numeric
 * cases, and the picture tests read samples back with SampleAt.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "image/picture_operations.h"
#include "image/resample.h"
#include "tests/support/sample_image.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

// Both strides are 0, which is enough as there is just one row.
std::vector<uint16_t> Line(std::vector<uint16_t> in, uint32_t to, uint32_t method = 0) {
  std::vector<uint16_t> out(to);
  EXPECT_EQ(
      zel::ResamplePlane(method, 1, 16, in.data(), {static_cast<uint32_t>(in.size()), 1}, 0, out.data(), {to, 1}, 0),
      kZelError_None);
  return out;
}

TEST(Resample, ShrinkingAveragesTheAreaAndGrowingKeepsCentres) {
  using Samples = std::vector<uint16_t>;
  // Each new pixel covers one and a half old ones: (300 + 600 / 2) / 1.5 = 400 and (600 / 2 + 900)
  // / 1.5 = 800.
  EXPECT_EQ(Line({300, 600, 900}, 2, zel::kResample_Linear), (Samples{400, 800}));
  EXPECT_EQ(Line({10, 20, 30, 40, 50, 60, 70}, 1), (Samples{40}));
  // The centre of new pixel 1 lies at 1.5 * 2 / 4 - 0.5 = 0.25 between the old ones, which gives
  // 25. The outer pixels fall beyond the old centres and take the edge value.
  EXPECT_EQ(Line({0, 100}, 4, zel::kResample_Linear), (Samples{0, 25, 75, 100}));
  EXPECT_EQ(Line({5, 6, 7}, 3), (Samples{5, 6, 7}));
  const auto cubic = Line({1000, 1000, 50000, 50000}, 8),
             linear = Line({1000, 1000, 50000, 50000}, 8, zel::kResample_Linear);
  // The default method overshoots beside a hard edge and so falls below the darkest input; the
  // linear one stays within the range of its input.
  EXPECT_LT(*std::min_element(cubic.begin(), cubic.end()), 1000);
  EXPECT_EQ(*std::min_element(linear.begin(), linear.end()), 1000);
}

// Area averages against sums in whole numbers, in every layout.
TEST(Resample, MatchesExactAverages) {
  for (const auto& [w, h, toW, toH] : {std::tuple{64, 48, 32, 24}, {61, 47, 20, 23}, {500, 9, 3, 2}}) {
    for (const uint32_t channels : {1u, 3u, 4u}) {
      const SamplePicture picture(w, h, static_cast<int32_t>(channels));
      std::vector<uint16_t> out(toW * toH * channels);
      ASSERT_EQ(zel::ResamplePlane(0, channels, 16, picture.Interleaved16().data(), {uint32_t(w), uint32_t(h)},
                                   w * channels * 2, out.data(), {uint32_t(toW), uint32_t(toH)}, toW * channels * 2),
                kZelError_None);
      for (int y = 0; y < toH; ++y) {
        for (int x = 0; x < toW; ++x) {
          double sum = 0;  // shares in units of 1 / toW and 1 / toH of an old pixel
          // Rows and columns are compared in whole numbers scaled by the new size. Going from 61
          // to 20 columns, new column 1 spans 61 to 122 while old column 3 spans 60 to 80, so its
          // share is 19. The shares of columns 3 to 6 are 19, 20, 20 and 2, together 61.
          for (int sy = y * h / toH; sy * toH < (y + 1) * h; ++sy) {
            for (int sx = x * w / toW; sx * toW < (x + 1) * w; ++sx) {
              const int shareX = std::min((sx + 1) * toW, (x + 1) * w) - std::max(sx * toW, x * w);
              const int shareY = std::min((sy + 1) * toH, (y + 1) * h) - std::max(sy * toH, y * h);
              sum += double(shareX) * shareY * picture.At(sx, sy, static_cast<int32_t>(channels) - 1);
            }
          }
          // The shares add up to w * h, so dividing by it gives the mean. Rounding to whole
          // samples costs up to 0.5, and the rest of the 0.6 is for the arithmetic. Checking the
          // last channel would reveal a wrong step between channels.
          ASSERT_NEAR(out[(y * toW + x) * channels + channels - 1], sum / (double(w) * h), 0.6) << x << " " << y;
        }
      }
    }
  }
}

// Also where the new pixels lie between the old ones.
TEST(Resample, FineTextureKeepsItsContrastEverywhere) {
  // A wave lasts about 5.2 samples and swings by 20000 from low to high.
  std::vector<uint16_t> texture(1200);
  for (size_t x = 0; x < texture.size(); ++x)
    texture[x] = static_cast<uint16_t>(std::lround(30000 + 10000 * std::sin(1.2 * static_cast<double>(x))));
  // With sizes this close to the old one, the new centres drift slowly from lying on old pixels to
  // lying midway between them, where simple interpolation would flatten the wave.
  for (const uint32_t to : {1199u, 1190u, 1100u, 900u}) {
    const auto line = Line(texture, to);
    double least = 1e9;
    // Windows of 40 samples overlap by half and keep 20 samples away from both ends, so the
    // weakest stretch counts and the borders do not.
    for (size_t left = 20; left + 60 < line.size(); left += 20) {
      const auto [low, high] = std::minmax_element(line.begin() + left, line.begin() + left + 40);
      least = std::min<double>(least, *high - *low);
    }
    EXPECT_GT(least, 0.85 * 20000) << to;
  }
}

TEST(Resample, RefusesWhatItCannotAddress) {
  uint16_t pixel[4]{};
  const tagZelSize one{1, 1};
  EXPECT_EQ(zel::ResamplePlane(0, 1, 16, nullptr, one, 2, pixel, one, 2), kZelError_NullPointer);
  EXPECT_EQ(zel::ResamplePlane(0, 1, 16, pixel, {0, 1}, 2, pixel, one, 2), kZelError_NullPointer);
  // Too many channels, an empty size and a rectangle wider than its picture get the same error as
  // a null pointer.
  EXPECT_EQ(zel::ResamplePlane(0, 5, 16, pixel, one, 2, pixel, one, 2), kZelError_NullPointer);
  EXPECT_EQ(zel::ResamplePlaneRect(0, 1, 16, pixel, one, 2, {0, 0, 2, 1}, pixel, one, 2), kZelError_NullPointer);
}

TEST(Resize, ScalesTheWholePictureByItsValidRectangle) {
  const auto image = SampleImage({400, 300});
  auto half = image->CreateResizedImage({100, 75}, 0);
  EXPECT_EQ(half->width, 100u);
  EXPECT_EQ(half->validRect.width, 100);
  image->SetValidRect(10, 10, 200, 150);
  // The requested size is meant for the valid rectangle: 200 by 150 becomes 100 by 75, so the
  // whole picture is halved to 200 by 150 and the rectangle's corner moves from 10 to 5.
  half = image->CreateResizedImage({100, 75}, 0);
  EXPECT_EQ(half->width, 200u);
  EXPECT_EQ(half->height, 150u);
  EXPECT_EQ(half->validRect.x, 5);
  EXPECT_EQ(half->validRect.height, 75);
  image->SetValidRect(0, 0, 0, 10);
  EXPECT_THROW(image->CreateResizedImage({100, 75}, 0), CZelException);
}

TEST(Resize, NothingComesInFromAroundTheValidRectangle) {
  for (const auto& [order, method] : {std::pair{kPlanar, 0u}, {kInterleaved, 0u}, {kInterleaved, 0xFFFFFFFFu}}) {
    const auto image = CZelImage::Create({1000, 700}, kZelColorModel_RGB, order, true, 8);
    // Fills just the valid rectangle, columns 99 to 898 and rows 99 to 598, so a sample taken from
    // outside would pull the result away from 234.
    for (uint32_t p = 0; p < image->planeCount; ++p)
      for (size_t y = 99; y < 599; ++y)
        std::memset(image->planes[p] + y * image->rowBytes + 99 * image->GetBytesPerPixel(), 234,
                    800 * image->GetBytesPerPixel());
    image->SetValidRect(99, 99, 800, 500);
    // Halving, shrinking by a single pixel, doubling, and a change of height alone.
    for (const tagZelSize size : {tagZelSize{400, 250}, {799, 499}, {1600, 1000}, {800, 300}}) {
      const auto resized = image->CreateResizedImage(size, method);
      ASSERT_EQ(resized->ValidWidth(), size.width);
      // The corner is read from the result, because scaling 99 does not always give a whole
      // number.
      const uint32_t left = resized->ValidX(), top = resized->ValidY();
      for (uint32_t c = 0; c < 3; ++c)
        for (const uint32_t x : {0u, size.width / 2, size.width - 1})
          for (const uint32_t y : {0u, size.height / 2, size.height - 1})
            ASSERT_EQ(SampleAt(*resized, left + x, top + y, c), 234u) << x << " " << y << " of " << size.width;
      // The part counts from the corner of the valid rectangle. Counted from the picture's own
      // corner it would start at column 0, outside the painted area.
      const auto part = zel::PartialImageWithResize(*image, {0, 0, 800, 500}, size, CZelImage::kAutomaticMode);
      for (const uint32_t x : {0u, size.width - 1})
        for (const uint32_t y : {0u, size.height - 1}) ASSERT_EQ(SampleAt(*part, x, y), 234u) << size.width;
    }
  }
}

TEST(Resize, AConstantPictureStaysConstantInEveryLayout) {
  for (const uint32_t model : {1u, 2u, 3u, 4u, 5u, 9u, 12u}) {
    for (const uint32_t order : {kPlanar, kInterleaved}) {
      for (const uint32_t bits : {8u, 16u}) {
        for (const uint32_t method : {0u, 2u, 0xFFFFFFFFu}) {
          SCOPED_TRACE(testing::Message() << model << " " << order << " " << bits << " " << method);
          const auto image = CZelImage::Create({90, 61}, model, order, true, bits);
          // Filling by bytes gives 0xFE in eight bits and 0xFEFE in sixteen, hence the two
          // expected values below.
          for (uint32_t p = 0; p < image->planeCount; ++p) std::memset(image->planes[p], 0xFE, image->planeSize);
          if (order == kInterleaved && (model == 4 || model == 9)) {
            // Interleaved pictures of these two models are refused by each method tried here.
            EXPECT_THROW(image->CreateResizedImage({9, 9}, method), CZelException);
            continue;
          }
          for (const tagZelSize size : {tagZelSize{45, 30}, {200, 20}, {1, 1}, {91, 150}}) {
            const auto resized = image->CreateResizedImage(size, method);
            for (uint32_t c = 0; c < image->channels; ++c)
              for (uint32_t y = 0; y < size.height; ++y)
                for (uint32_t x = 0; x < size.width; ++x)
                  ASSERT_EQ(SampleAt(*resized, x, y, c), bits == 8 ? 0xFEu : 0xFEFEu) << x << " " << y;
          }
        }
      }
    }
  }
}

TEST(Resize, ManyTapsKeepAConstantPictureConstant) {
  const auto image = CZelImage::Create({9000, 50}, kZelColorModel_Mono, kPlanar, true, 16);
  std::memset(image->planes[0], 0xFE, image->planeSize);
  // Each new sample averages 4500 columns and 50 rows, so tiny rounding errors in that many
  // weights would add up and show.
  EXPECT_EQ(SampleAt(*image->CreateResizedImage({2, 1}, 0), 1, 0), 0xFEFEu);
}

TEST(Resize, NearestTakesWholePixels) {
  const auto image = SampleImage({100, 4}, kZelColorModel_RGB, kInterleaved, 8);
  const auto wide = image->CreateResizedImage({250, 4}, 0xFFFFFFFF);
  // The expected column is 249 / 3 = 83, as if each old pixel filled three columns; the plain
  // ratio of 100 to 250 would give 99.
  for (uint32_t c = 0; c < 3; ++c) EXPECT_EQ(SampleAt(*wide, 249, 3, c), SampleAt(*image, 83, 3, c));
}

TEST(Resize, PartsOfPicturesStayInside) {
  const auto image = SampleImage({50, 200});
  tagZelRect rect{10, 20, 40, 40};
  const auto part = image->CreatePartialImageWithResize(rect, {80, 80}, CZelImage::kAutomaticMode, true);
  // The part is doubled in size, so its pixel 40, 40 comes from 10 + 20 and 20 + 20 in the
  // picture. The tolerance is wide because neighbouring samples are mixed in.
  EXPECT_NEAR(SampleAt(*part, 40, 40), SampleAt(*image, 30, 40), 12000);
  EXPECT_EQ(part->validRect.width, 80);
  // In turn: one column past the right edge (11 + 40 = 51 of 50), no width, a negative start and a
  // negative size.
  for (tagZelRect bad : {tagZelRect{11, 0, 40, 10}, {0, 0, 0, 5}, {-1, 0, 5, 5}, {1, 1, -1, -1}})
    EXPECT_THROW(image->CreatePartialImageWithResize(bad, {8, 8}, 0, true), CZelException);
  image->SetValidRect(20, 0, 30, 200);
  // The rectangle is changed by the call. Column 10 counted from the valid rectangle is 30 in the
  // picture, and 30 + 30 would pass the width of 50, so the start moves to 20.
  rect = {10, 0, 30, 10};
  (void)image->CreatePartialImageWithResize(rect, {8, 8}, 0, true);
  EXPECT_EQ(rect.x, 20);  // pushed back from 30
}

TEST(Resize, ResultsDoNotDependOnTheWorkers) {
  const auto image = SampleImage({701, 503});
  for (const tagZelSize size : {tagZelSize{350, 251}, {900, 700}, {499, 503}}) {
    // One worker gives the reference that eight must match sample for sample, for resizing and for
    // turning.
    zel::SetWorkerCountOverride(1);
    const auto alone = image->CreateResizedImage(size, 0);
    CZelImage::Ref turnedAlone, turned;
    EXPECT_EQ(image->CreateRotatedImage(0, 3.5, nullptr, &turnedAlone), kZelError_None);
    zel::SetWorkerCountOverride(8);
    ExpectSameImage(*image->CreateResizedImage(size, 0), *alone);
    EXPECT_EQ(image->CreateRotatedImage(0, 3.5, nullptr, &turned), kZelError_None);
    ExpectSameImage(*turned, *turnedAlone);
    // Zero lifts the override, so later tests do not inherit this worker count.
    zel::SetWorkerCountOverride(0);
  }
}

TEST(PictureOperations, HalvingStepsTheProcessRatioOn) {
  const auto image = SampleImage({40, 30});
  // The ratio moves from 1 to 2 and from 3 to 4, ends at 0 after 4, and stays as it is for 0 and
  // 9.
  for (const auto& [before, after] : {std::pair{1u, 2u}, {3u, 4u}, {4u, 0u}, {0u, 0u}, {9u, 9u}}) {
    image->processRatio = before;
    const auto half = zel::ResizeHalfImage(*image, 0);
    EXPECT_EQ(half->processRatio, after);
    EXPECT_EQ(half->scale, 0.5);
  }
  const auto third = zel::ResizeImage(*image, {10, 8}, 0);
  // The scale follows the width, 10 / 40, and not the height, 8 / 30. The ratio was left at 9 by
  // the loop, so the 0 below shows that a free resize resets it.
  EXPECT_EQ(third->scale, 0.25);
  EXPECT_EQ(third->processRatio, 0u);
}

}  // namespace
