// Colour profiles and colour spaces as a host uses them.
#include <lcms2.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "core/memory_stream.h"
#include "core/path.h"
#include "image/image.h"
#include "tests/api/opened_photo.h"

namespace {

using Colours = Started;
using zel::HandleOf;

// The samples are 200, 120 and 60 in 8 bits, times 257. One fill writes all six pixels of a
// channel through the pointer of its first row, so it needs rows that follow each other without a
// gap.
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
  // Adobe RGB reaches further into green, so the same orange needs less red there: 51400 becomes
  // 46336. Green keeps its linear light and moves only by the other tone curve, from 30840 to
  // 30637.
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
  // The buffer starts without a terminator, so the zero at its end can only come from the call: a
  // path that does not fit is still ended inside the buffer.
  ZelWChar cut[4] = {u'a', u'b', u'c', u'd'};
  EXPECT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_AdobeRGB, 4, cut), kZelError_SizeMismatch);
  EXPECT_EQ(cut[3], 0);
  Handle file;
  ASSERT_EQ(ZelCreateFileStream(path, kZelFileCreation_OpenExisting, kZelFileAccess_Read, &file), kZelError_None);
  // The two lengths start unequal, so calls that write nothing cannot pass for a match.
  uint32_t fromImage = 0, fromFile = 1;
  EXPECT_EQ(ZelGetLength(stream, &fromImage), kZelError_None);
  EXPECT_EQ(ZelGetLength(file, &fromFile), kZelError_None);
  EXPECT_EQ(fromImage, fromFile);
  EXPECT_EQ(ZelApplyMonitorProfile(handle, 2, path), kZelError_None);
}

// sRGB of an Adobe RGB colour, both in 8 bits.
std::array<double, 3> ToSRgb(const uint8_t (&adobe)[3]) {
  double linear[3];
  for (int c = 0; c < 3; ++c) linear[c] = std::pow(adobe[c] / 255.0, 563.0 / 256.0);
  const auto [r, g, b] = linear;
  // The factors of a row add up to 1, so greys stay grey. A colour outside sRGB can fall below 0
  // here; it then takes the straight part of the curve in the next step, so the power does not get
  // a negative number.
  std::array<double, 3> result{1.39836 * r - 0.39836 * g, g, 1.04293 * b - 0.04293 * g};
  for (double& v : result) v = 255 * (v <= 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055);
  return result;
}

TEST_F(Colours, APhotoWithAProfileShowsTheColoursThatItMeans) {
  constexpr uint32_t kSide = 64;
  constexpr uint8_t kColour[3] = {150, 130, 90};
  zel::test::Bytes pixels;
  for (uint32_t i = 0; i < kSide * kSide; ++i) pixels.insert(pixels.end(), {kColour[2], kColour[1], kColour[0]});
  zel::test::Bytes file = zel::test::CompressJpeg(pixels, kSide, kSide, {.quality = 100});
  ZelWChar path[zel::kMaxPath] = {};
  ASSERT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_AdobeRGB, zel::kMaxPath, path), kZelError_None);
  Handle stream;
  ASSERT_EQ(ZelCreateFileStream(path, kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream), kZelError_None);
  uint32_t length = 0, read = 0;
  ASSERT_EQ(ZelOpen(stream), kZelError_None);
  ASSERT_EQ(ZelGetLength(stream, &length), kZelError_None);
  // An APP2 segment: marker, two bytes of length still to be filled in, the name with its zero,
  // and chunk 1 of 1, together 2 + 2 + 12 + 2 = 18 bytes. The count is given because the literal
  // holds zeros. One segment takes a profile of at most 65519 bytes.
  std::string segment = std::string("\xFF\xE2\0\0ICC_PROFILE\0\1\1", 18) + std::string(length, '\0');
  ASSERT_EQ(ZelRead(stream, length, segment.data() + 18, &read), kZelError_None);
  // The length is big-endian and counts itself but not the marker. A profile of 560 bytes makes a
  // segment of 578, so the length is 576, written as 02 and 40 in hexadecimal.
  segment[2] = static_cast<char>((segment.size() - 2) >> 8);
  segment[3] = static_cast<char>(segment.size() - 2);
  // Behind the two bytes of the start marker, before the other segments.
  file.insert(file.begin() + 2, segment.begin(), segment.end());

  const zel::test::OpenedPhoto photo(file);
  EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyColorSpace), 2u);
  // 150, 130, 90 in Adobe RGB comes to about 159, 131, 87 in sRGB, so red alone tells the two
  // apart by far more than the tolerance of 2.
  const auto srgb = ToSRgb(kColour);
  for (const uint32_t space : {2u, 1u}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyColorSpace, space), kZelError_None);
    const auto image = photo.Develop();
    ASSERT_TRUE(image);
    for (uint32_t c = 0; c < 3; ++c) {
      const auto* row = reinterpret_cast<const uint16_t*>(image->GetChannelPointerByCode(kZelChannel_Red + c) +
                                                          size_t{30} * image->rowBytes);
      EXPECT_NEAR(row[30] / 256.0, space == 2 ? kColour[c] : srgb[c], 2) << space << ' ' << c;
    }
  }
}

// Four inks on paper that is not quite white, where black is not quite black, as tables in both directions.
std::string PrinterProfile() {
  cmsHPROFILE srgb = cmsCreate_sRGBProfile(), lab = cmsCreateLab2Profile(nullptr),
              profile = cmsCreateProfilePlaceholder(nullptr);
  // The samplers below are passed to the library as plain function pointers and so can capture
  // nothing; static handles are what they can still reach. They are set anew in each call and
  // deleted at its end, so two calls must not overlap.
  static cmsHTRANSFORM toLab, fromLab;
  toLab = cmsCreateTransform(srgb, TYPE_RGB_16, lab, TYPE_LabV2_16, INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
  fromLab =
      cmsCreateTransform(lab, TYPE_LabV2_16, srgb, TYPE_RGB_16, INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
  static constexpr double kDarkest = 6000, kRange = 56000;
  // Bare paper gives 62000 and full black 6000. With full cyan and half black, red is 6000 and
  // green and blue are about 34000.
  const auto print = [](const uint16_t* inks, uint16_t* colour, void*) -> cmsInt32Number {
    uint16_t rgb[3];
    for (int c = 0; c < 3; ++c)
      rgb[c] = static_cast<uint16_t>(kDarkest + kRange * (1 - inks[c] / 65535.0) * (1 - inks[3] / 65535.0));
    cmsDoTransform(toLab, rgb, colour, 1);
    return TRUE;
  };
  // The inverse of print: black takes what even the lightest channel lacks, and the other inks are
  // measured against that channel. 62000, 34000, 6000 becomes light 1, 0.5, 0 and inks 0, 32767,
  // 65535 and no black. At light 0 the division is left out and black prints alone.
  const auto separate = [](const uint16_t* colour, uint16_t* inks, void*) -> cmsInt32Number {
    uint16_t rgb[3];
    cmsDoTransform(fromLab, colour, rgb, 1);
    double light[3];
    for (int c = 0; c < 3; ++c) light[c] = std::clamp((rgb[c] - kDarkest) / kRange, 0.0, 1.0);
    const double most = *std::max_element(light, light + 3);
    for (int c = 0; c < 3; ++c) inks[c] = static_cast<uint16_t>(most > 0 ? 65535 * (1 - light[c] / most) : 0);
    inks[3] = static_cast<uint16_t>(65535 * (1 - most));
    return TRUE;
  };
  const auto write = [&](cmsTagSignature tag, uint32_t from, uint32_t to, cmsSAMPLER16 sampler) {
    cmsPipeline* table = cmsPipelineAlloc(nullptr, from, to);
    cmsStage* grid = cmsStageAllocCLut16bit(nullptr, from == 4 ? 9 : 33, from, to, nullptr);
    EXPECT_TRUE(cmsStageSampleCLut16bit(grid, sampler, nullptr, 0));
    // The pipeline owns the grid from here on, and the tag keeps a copy of the pipeline, so
    // freeing the pipeline is enough.
    cmsPipelineInsertStage(table, cmsAT_END, grid);
    EXPECT_TRUE(cmsWriteTag(profile, tag, table));
    cmsPipelineFree(table);
  };
  cmsSetProfileVersion(profile, 2.1);
  cmsSetDeviceClass(profile, cmsSigOutputClass);
  cmsSetColorSpace(profile, cmsSigCmykData);
  cmsSetPCS(profile, cmsSigLabData);
  write(cmsSigAToB0Tag, 4, 3, print);
  write(cmsSigBToA0Tag, 3, 4, separate);
  cmsUInt32Number size = 0;
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::string bytes(size, 0);
  EXPECT_TRUE(cmsSaveProfileToMem(profile, bytes.data(), &size));
  for (cmsHTRANSFORM transform : {toLab, fromLab}) cmsDeleteTransform(transform);
  for (cmsHPROFILE open : {srgb, lab, profile}) cmsCloseProfile(open);
  return bytes;
}

// On a picture in a colour space that `screen` describes too.
void ExpectSoftProof(ZelColorSpace space, cmsHPROFILE screen) {
  constexpr uint32_t kSide = 48;
  const auto image = CZelImage::Create({kSide, kSide}, kZelColorModel_RGB, kZelPixelOrder_Planar, false, 16);
  image->colorSpace = space;
  using Colour = std::array<uint16_t, 3>;
  std::vector<Colour> colours;
  for (uint32_t i = 0; i < kSide * kSide; ++i) {
    // The level climbs from 0 to 65535 over the 2304 pixels. Green and blue are multiples of it
    // that wrap at 65536, which scatters them: level 10000 gives 64464 and 6064. One pixel in four
    // is then made grey.
    const uint32_t level = i * 65535 / (kSide * kSide - 1);
    colours.push_back(
        {static_cast<uint16_t>(level), static_cast<uint16_t>(level * 13), static_cast<uint16_t>(level * 171)});
    if (i % 4 == 0) colours.back().fill(colours.back()[0]);
    for (uint32_t c = 0; c < 3; ++c) image->Samples<uint16_t>(c)[i / kSide][i % kSide] = colours.back()[c];
  }
  const TemporaryFolder folder;
  const std::string printer = PrinterProfile();
  folder.Write("printer.icc", printer);
  ASSERT_EQ(ZelApplySimulationProfile(HandleOf(image.get()), 2, folder.wide("printer.icc").c_str()), kZelError_None);

  cmsHPROFILE lab = cmsCreateLab4Profile(nullptr),
              paper = cmsOpenProfileFromMem(printer.data(), static_cast<uint32_t>(printer.size()));
  // The paper stands twice: the first time colours go into its inks, the second time the inks are
  // read back as the colours they print.
  cmsHPROFILE chain[] = {screen, paper, paper, lab};
  cmsHTRANSFORM proof = cmsCreateMultiprofileTransform(chain, 4, TYPE_RGB_16, TYPE_Lab_DBL,
                                                       INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE),
                seen = cmsCreateTransform(screen, TYPE_RGB_16, lab, TYPE_Lab_DBL, INTENT_RELATIVE_COLORIMETRIC,
                                          cmsFLAGS_NOOPTIMIZE);
  double most = 0, change = 0;
  for (uint32_t i = 0; i < kSide * kSide; ++i) {
    Colour shown;
    for (uint32_t c = 0; c < 3; ++c) shown[c] = image->Samples<uint16_t>(c)[i / kSide][i % kSide];
    cmsCIELab before, after, printed;
    cmsDoTransform(seen, colours[i].data(), &before, 1);
    cmsDoTransform(seen, shown.data(), &after, 1);
    cmsDoTransform(proof, colours[i].data(), &printed, 1);
    // The picture on screen has to match the print, and the print has to differ from the original
    // somewhere; else a call that changes nothing would pass.
    most = std::max(most, cmsDeltaE(&after, &printed));
    change = std::max(change, cmsDeltaE(&before, &printed));
  }
  EXPECT_LT(most, 2);
  EXPECT_GT(change, 8);  // black ink is not black
  for (cmsHTRANSFORM transform : {proof, seen}) cmsDeleteTransform(transform);
  // The caller's profile is closed here too, so it cannot be used after the call.
  for (cmsHPROFILE open : {screen, lab, paper}) cmsCloseProfile(open);
}

TEST_F(Colours, ASoftProofShowsWhatAPrinterWouldPrint) {
  ExpectSoftProof(kZelColorSpace_sRGB, cmsCreate_sRGBProfile());
  constexpr cmsCIExyY kWhite{0.3127, 0.3290, 1};
  constexpr cmsCIExyYTRIPLE kPrimaries{{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}};
  cmsToneCurve* gamma = cmsBuildGamma(nullptr, 563.0 / 256);
  ExpectSoftProof(kZelColorSpace_AdobeRGB,
                  cmsCreateRGBProfile(&kWhite, &kPrimaries, std::array{gamma, gamma, gamma}.data()));
  cmsFreeToneCurve(gamma);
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
  // This comes last because it leaves the picture in a space without a profile.
  image->colorSpace = 9;
  Handle stream;
  EXPECT_EQ(ZelCopyICCProfileDataFromImage(handle, &stream), kZelError_NullPointer);
}

}  // namespace
