// The kernels written for AVX2 against the plain ones that define the results.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "codec/features.h"
#include "codec/jpeg_decoder/dct.h"
#include "codec/jpeg_decoder/pixel_rows.h"

namespace zel::codec {
namespace {

// The blocks lie side by side in one row, with a stride of side * count bytes: pixel x of line y
// in block b stands at y * side * count + b * side + x, which is y * 800 + b * 8 + x for 100
// blocks at scale 3.
std::vector<uint8_t> Transform(int scale, DctForm form, bool avx2, const std::vector<int16_t>& blocks,
                               const std::vector<uint8_t>& last, const std::vector<int16_t>& steps) {
  const int side = 1 << scale, count = static_cast<int>(last.size());
  std::vector<uint8_t> out(static_cast<size_t>(side * side * count));
  SelectBlockTransform(scale, form, avx2)({blocks.data(), last.data(), count, steps.data(), out.data(), side * count});
  return out;
}

TEST(DecoderKernels, TransformsAgreeWithTheirPlainForm) {
  if (!HasAvx2()) GTEST_SKIP() << "no AVX2";
  std::mt19937 random(3);
  std::vector<int16_t> steps(64);
  for (int16_t& step : steps) step = static_cast<int16_t>(1 + random() % 40);
  // Values start at -range / 2: 3 gives -1 to 1, and 65536 gives -32768 to 32767, all that an
  // int16_t holds. Times a step of up to 40 they leave 16 bits, so both forms must also agree on
  // what happens then.
  for (const int range : {3, 60, 800, 65536}) {  // up to values that no picture has
    for (const size_t count : {1u, 2u, 5u, 64u}) {
      std::vector<int16_t> blocks(count * 64);
      std::vector<uint8_t> last(count);
      for (size_t i = 0; i < count; ++i) {
        // Every third block, the first included, claims nothing behind its DC value, and its other
        // coefficients do stay zero. Short and full blocks thus meet in one call; a count of 1
        // tests a short one alone.
        last[i] = i % 3 == 0 ? 0 : 63;
        for (size_t k = 0; k < (last[i] ? 64u : 1u); ++k) {
          blocks[i * 64 + k] = static_cast<int16_t>(static_cast<int>(random() % range) - range / 2);
        }
      }
      for (const int scale : {2, 3}) {
        EXPECT_EQ(Transform(scale, DctForm::DirectSums, true, blocks, last, steps),
                  Transform(scale, DctForm::DirectSums, false, blocks, last, steps))
            << "scale " << scale << ", range " << range << ", " << count << " blocks";
      }
    }
  }
}

TEST(DecoderKernels, BothFormulasLieWithinOneOfTheExactTransform) {
  std::mt19937 random(5);
  const std::vector<int16_t> steps(64, 1);
  std::vector<int16_t> blocks(64 * 100);
  const std::vector<uint8_t> last(100, 63);
  for (size_t i = 0; i < blocks.size(); ++i) {
    // A DC value of 800 alone moves a block by 800 / 8 = 100 levels. The other limits shrink with
    // the row, from 120 in row 0 to 120 / 8 = 15 in row 7.
    const int most = i % 64 == 0 ? 800 : 120 / (1 + static_cast<int>(i % 64) / 8);
    blocks[i] = static_cast<int16_t>(static_cast<int>(random() % static_cast<unsigned>(2 * most)) - most);
  }
  const std::vector<uint8_t> direct = Transform(3, DctForm::DirectSums, false, blocks, last, steps);
  const std::vector<uint8_t> rounded = Transform(3, DctForm::RoundedRotation, false, blocks, last, steps);
  for (size_t block = 0; block < 100; ++block) {
    for (size_t y = 0; y < 8; ++y) {
      for (size_t x = 0; x < 8; ++x) {
        double sum = 0;
        for (size_t v = 0; v < 8; ++v) {
          for (size_t u = 0; u < 8; ++u) {
            sum += (u ? 1 : std::sqrt(0.5)) * (v ? 1 : std::sqrt(0.5)) * blocks[block * 64 + v * 8 + u] *
                   std::cos((2 * static_cast<double>(x) + 1) * static_cast<double>(u) * M_PI / 16) *
                   std::cos((2 * static_cast<double>(y) + 1) * static_cast<double>(v) * M_PI / 16);
          }
        }
        const double exact = std::clamp(sum / 4 + 128, 0.0, 255.0);
        // A byte one off the rounded exact value is at most 1.5 away from the exact one, so 1.6
        // lets that pass.
        EXPECT_NEAR(direct[y * 800 + block * 8 + x], exact, 1.6);
        EXPECT_NEAR(rounded[y * 800 + block * 8 + x], exact, 1.6);
      }
    }
  }
}

TEST(DecoderKernels, ColoursOfSinglePixels) {
  struct Case {
    uint8_t y, u, v, b, g, r;
  };
  // u carries blue and v red, as distances from 128. In the second case blue is 30 + 1.772 * 127 =
  // 255, green falls below 0 and is clamped; in the last one red is 20 + 1.402 * 127 = 198.
  for (const auto& c : {Case{128, 128, 128, 128, 128, 128},
                        {30, 255, 128, 255, 0, 30},
                        {40, 0, 128, 0, 84, 40},
                        {20, 128, 255, 20, 0, 198}}) {
    uint8_t out[3];
    kPlainPixelRows.yccToBgr(&c.y, &c.u, &c.v, out, 1);
    EXPECT_EQ(out[0], c.b);
    EXPECT_EQ(out[1], c.g);
    EXPECT_EQ(out[2], c.r);
  }
}

#if defined(__x86_64__)
TEST(DecoderKernels, PixelRowsAgreeWithTheirPlainForm) {
  if (!HasAvx2()) GTEST_SKIP() << "no AVX2";
  // All pairs of colour samples at several lightnesses, in rows of odd lengths.
  constexpr int kCount = 65536;
  std::vector<uint8_t> y(kCount + 64), u(kCount + 64), v(kCount + 64), a(3 * kCount), b(3 * kCount);
  for (int i = 0; i < kCount; ++i) {
    u[static_cast<size_t>(i)] = static_cast<uint8_t>(i);
    v[static_cast<size_t>(i)] = static_cast<uint8_t>(i >> 8);
  }
  const PixelRowKernels &fast = kAvx2PixelRows, &plain = kPlainPixelRows;
  for (const int light : {0, 1, 90, 128, 200, 255}) {
    std::fill(y.begin(), y.end(), static_cast<uint8_t>(light));
    // Takes 0 to 31 pixels off the end, so that rows do not always stop at a multiple of 32: a
    // lightness of 90 gives 65510.
    const int count = kCount - light % 32;
    fast.yccToBgr(y.data(), u.data(), v.data(), a.data(), count);
    plain.yccToBgr(y.data(), u.data(), v.data(), b.data(), count);
    // The whole buffers are compared. What lies behind the row is left from earlier calls and
    // equal in both, so a stray write by one form alone shows up.
    ASSERT_EQ(a, b);
    fast.yccToPlanes(y.data(), u.data(), v.data(), a.data(), a.data() + kCount, a.data() + 2 * kCount, count);
    plain.yccToPlanes(y.data(), u.data(), v.data(), b.data(), b.data() + kCount, b.data() + 2 * kCount, count);
    ASSERT_EQ(a, b);
  }
  for (const int count : {1, 31, 32, 33, 1000}) {
    fast.interpolate2(u.data(), a.data(), count);
    plain.interpolate2(u.data(), b.data(), count);
    ASSERT_EQ(a, b);
    fast.repeat2(u.data(), a.data(), count);
    plain.repeat2(u.data(), b.data(), count);
    ASSERT_EQ(a, b);
    fast.interleave3(u.data(), v.data(), y.data(), a.data(), count);
    plain.interleave3(u.data(), v.data(), y.data(), b.data(), count);
    ASSERT_EQ(a, b);
  }
}
#endif

}  // namespace
}  // namespace zel::codec
