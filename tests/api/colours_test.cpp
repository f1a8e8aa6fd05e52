// Colour profiles and colour spaces as a host uses them.
#include <algorithm>
#include <string>

#include "core/memory_stream.h"
#include "core/path.h"
#include "image/image.h"
#include "tests/api/started_library.h"

namespace {

using Colours = Started;
using zel::HandleOf;

CZelImage::Ref Orange() {
  auto image = CZelImage::Create({3, 2}, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  const uint16_t colour[] = {51400, 30840, 15420};
  for (uint32_t c = 0; c < 3; ++c) std::fill_n(image->Samples<uint16_t>(c)[0], 6, colour[c]);
  return image;
}

TEST_F(Colours, APictureMovesToAdobeRgbAndSaysSo) {
  const auto image = Orange();
  const ZelHandle handle = HandleOf(image.get());
  ASSERT_EQ(ZelConvertImageColorSpace(handle, kZelColorSpace_AdobeRGB), kZelError_None);
  const int expected[] = {46336, 30637, 16944};
  for (uint32_t c = 0; c < 3; ++c) EXPECT_NEAR(image->Samples<uint16_t>(c)[1][2], expected[c], 8);
  uint32_t space = 0;
  EXPECT_EQ(ZelGetImageColorSpace(handle, &space), kZelError_None);
  EXPECT_EQ(space, 2u);

  // The profile to embed is the file that the path names.
  Handle stream;
  ASSERT_EQ(ZelCopyICCProfileDataFromImage(handle, &stream), kZelError_None);
  ZelWChar path[zel::kMaxPath] = {};
  ASSERT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_AdobeRGB, zel::kMaxPath, path), kZelError_None);
  EXPECT_EQ(zel::FileNameOf(path), u"AdobeRGB.icc");
  ZelWChar cut[4] = {u'a', u'b', u'c', u'd'};
  EXPECT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_AdobeRGB, 4, cut), kZelError_SizeMismatch);
  EXPECT_EQ(cut[3], 0);
  Handle file;
  ASSERT_EQ(ZelCreateFileStream(path, kZelFileCreation_OpenExisting, kZelFileAccess_Read, &file), kZelError_None);
  uint32_t fromImage = 0, fromFile = 1;
  EXPECT_EQ(ZelGetLength(stream, &fromImage), kZelError_None);
  EXPECT_EQ(ZelGetLength(file, &fromFile), kZelError_None);
  EXPECT_EQ(fromImage, fromFile);
  EXPECT_EQ(ZelApplyMonitorProfile(handle, 2, path), kZelError_None);
}

TEST_F(Colours, WhatIsMissingIsSaid) {
  const auto image = Orange();
  const ZelHandle handle = HandleOf(image.get());
  ZelWChar untouched[4] = {u'a', u'b', u'c', 0};
  EXPECT_EQ(ZelCopyColorSpaceProfilePath(static_cast<ZelColorSpace>(0), 4, untouched), kZelError_NullPointer);
  EXPECT_EQ(untouched[0], u'a');
  EXPECT_EQ(ZelConvertImageColorSpace(handle, static_cast<ZelColorSpace>(9)), kZelError_DataMissing);
  EXPECT_EQ(ZelApplySimulationProfile(handle, 2, u"/there/is/no/profile.icc"), kZelError_NotAnImage);
  EXPECT_EQ(ZelConvertImageHDRProcessMode(handle, 1), kZelError_NotSupported);
  image->colorSpace = 9;
  Handle stream;
  EXPECT_EQ(ZelCopyICCProfileDataFromImage(handle, &stream), kZelError_NullPointer);
}

}  // namespace
