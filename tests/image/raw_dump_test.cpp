/*
 * Writes pictures to files in a temporary folder and checks the bytes, both for raw sample dumps
 * and for BMP files. Raw dumps carry the size and the valid rectangle in their names, so the names
 * are part of what is tested.
 */
#include "image/raw_dump.h"

#include <gtest/gtest.h>

#include <cstring>

#include "image/toolkit/exchange.h"
#include "tests/support/sample_image.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

using namespace zel::test;

TEST(RawDump, SignedPlanesAreTakenApart) {
  const TemporaryFolder folder;
  const auto image = CZelImage::Create({3, 2}, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
  // As a signed number 0xFFFB is -5. Its place in the file is (1 * 3 + 2) * 2 = 10, where the
  // minus file holds 5 and the plus file 0.
  image->Samples<uint16_t>(0)[1][2] = 0xFFFB;
  image->Samples<uint16_t>(0)[1][0] = 9;
  DumpSignedRawImage(*image, folder.wide(), u"Plane", true);
  const std::string plus = folder.Read("Plane_size(3x2)_valid(0,0)(3x2)_plus.raw");
  const std::string minus = folder.Read("Plane_size(3x2)_valid(0,0)(3x2)_minus.raw");
  ASSERT_EQ(plus.size(), 12u);
  ASSERT_EQ(minus.size(), 12u);
  EXPECT_EQ(plus[6], 9);
  EXPECT_EQ(plus[10], 0);
  EXPECT_EQ(minus[10], 5);
  DumpRawImage(*SampleImage({4, 3}, kZelColorModel_RGB, kZelPixelOrder_Interleaved, 8), folder.wide("any"));
  // Eight-bit samples are dumped as two bytes, hence the last factor.
  EXPECT_EQ(folder.Read("any_size(4x3)_valid(0,0)(4x3).raw").size(), 4u * 3 * 3 * 2);
  // The dump returns no error, so a missing folder must simply pass without an exception.
  DumpRawImage(*image, folder.wide("missing/any"));
}

TEST(BmpFile, HoldsTheValidRectangle) {
  const TemporaryFolder folder;
  const auto image = SampleImage({9, 6}, kZelColorModel_RGB, kZelPixelOrder_Planar, 16);
  image->SetValidRect(1, 1, 7, 5);
  ASSERT_EQ(WriteZelImageBmpFile(*image, folder.wide("x.bmp")), kZelError_None);
  const std::string file = folder.Read("x.bmp");
  // A row of 7 * 3 = 21 bytes is filled up to 24, a multiple of four.
  ASSERT_EQ(file.size(), 58u + 24 * 5);
  EXPECT_EQ(file.substr(0, 2), "BM");
  auto word = [&](size_t at) {
    int32_t value;
    std::memcpy(&value, file.data() + at, 4);
    return value;
  };
  EXPECT_EQ(word(10), 58);
  EXPECT_EQ(word(18), 7);
  // A negative height means that the rows run from top to bottom.
  EXPECT_EQ(word(22), -5);
  EXPECT_EQ(static_cast<uint8_t>(file[58 + 24 * 4 + 6 * 3 + 2]), SampleAt(*image, 7, 5, 0) >> 8);  // red comes last
  EXPECT_NE(WriteZelImageBmpFile(*image, folder.wide("missing/x.bmp")), kZelError_None);
}
