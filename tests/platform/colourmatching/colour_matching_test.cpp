// The colour-matching module through the engine's own calls, judged by published colours and by Little CMS.
#include <gtest/gtest.h>
#include <lcms2.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "platform/colourmatching/colour_matching_module.h"
#include "tests/support/source_folder.h"

using namespace zel;

namespace {

using Bytes = std::vector<uint8_t>;
using Colour = std::array<uint16_t, 3>;

// A file that cannot be opened gives an empty vector and no failure here.
Bytes ReadProfile(const std::string& name) {
  std::ifstream file(test::SourceFolder() + "/resources/icc/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Takes over the profile and closes it, so callers must not use the handle afterwards. The first
// call has no buffer and only asks for the size, the second fills the bytes.
Bytes Saved(cmsHPROFILE profile) {
  cmsUInt32Number size = 0;
  cmsSaveProfileToMem(profile, nullptr, &size);
  Bytes bytes(size);
  EXPECT_TRUE(cmsSaveProfileToMem(profile, bytes.data(), &size));
  cmsCloseProfile(profile);
  return bytes;
}

// The record points into the caller's bytes and does not copy them. The vector has to outlive the
// record and must not be resized meanwhile.
VcmOpenRecord RecordOf(const Bytes& profile) {
  VcmOpenRecord record{};
  record.word0 = 0x2000000;
  record.word4 = 4;
  record.profile = profile.data();
  return record;
}

// Loads the module once for all tests and wraps its calls: MakeTransform, Match and
// VCMDisposeXform in this order, which Convert does in one go. Who calls MakeTransform directly
// has to dispose of the handle.
class ColourMatching : public testing::Test {
 protected:
  static void SetUpTestSuite() { ASSERT_EQ(LoadColourMatchingModule(), 0); }

  // Gives null when the module refuses a profile. It checks only that the error code and the
  // handle agree, so tests that expect a refusal can use it too.
  static VcmTransformHandle MakeTransform(const Bytes& from, const Bytes& to, uint16_t rendering = 2) {
    const VcmOpenRecord source = RecordOf(from), destination = RecordOf(to);
    VcmTransformHandle transform = nullptr;
    const uint32_t failed =
        VCMCreateColorMatchingXform(&source, &destination, 0, &transform, 0, 0, 0x60032, rendering, 0);
    EXPECT_EQ(failed == 0, transform != nullptr);
    return transform;
  }

  // Overwrites the colours, as the same map is source and destination. The list must not be empty,
  // because the pointers are taken from its first colour.
  static void Match(VcmTransformHandle transform, std::vector<Colour>& colours) {
    VcmPixmap map{};
    map.word0 = 1;
    map.channels = 3;
    for (int c = 0; c < 3; ++c) {
      map.samples[c] = &colours[0][c];
      map.bits[c] = 16;
    }
    map.pixels = static_cast<uint32_t>(colours.size());
    // A colour is three samples of two bytes, so the next sample of the same channel is 6 bytes
    // on. All colours form a single row: 1000 of them make rowBytes 6000.
    map.step = 6;
    map.rowBytes = map.pixels * 6;
    EXPECT_EQ(VCMMatchPixmap(transform, &map, &map, 0, 0, 0), 0u);
  }

  // The colours come by value, so the caller keeps the input to compare with.
  static std::vector<Colour> Convert(const Bytes& from, const Bytes& to, std::vector<Colour> colours) {
    VcmTransformHandle transform = MakeTransform(from, to);
    Match(transform, colours);
    EXPECT_EQ(VCMDisposeXform(transform, 0), 0u);
    return colours;
  }
};

// The start value is fixed, so every run sees the same colours and a failure can be repeated.
// Samples come from the upper 16 bits, since the lowest bits of such a generator repeat after a
// few steps.
std::vector<Colour> RandomColours(size_t count) {
  std::vector<Colour> colours(count);
  uint32_t state = 7;
  for (Colour& colour : colours)
    for (uint16_t& sample : colour) sample = static_cast<uint16_t>((state = state * 1664525 + 1013904223) >> 16);
  return colours;
}

// The greatest difference in any one channel, in 16-bit codes. The second list must be at least as
// long as the first. Samples widen to int before the subtraction, so 0 less 65535 does not wrap.
int Distance(const std::vector<Colour>& a, const std::vector<Colour>& b) {
  int most = 0;
  for (size_t i = 0; i < a.size(); ++i)
    for (int c = 0; c < 3; ++c) most = std::max(most, std::abs(a[i][c] - b[i][c]));
  return most;
}

// The yardstick for the module. Without optimisation Little CMS works through the steps of both
// profiles itself instead of putting a precalculated shortcut in their place, which would add
// errors of its own.
std::vector<Colour> ConvertWithLittleCms(const Bytes& from, const Bytes& to, std::vector<Colour> colours,
                                         uint32_t intent = INTENT_RELATIVE_COLORIMETRIC) {
  cmsHPROFILE a = cmsOpenProfileFromMem(from.data(), from.size()), b = cmsOpenProfileFromMem(to.data(), to.size());
  cmsHTRANSFORM transform = cmsCreateTransform(a, TYPE_RGB_16, b, TYPE_RGB_16, intent, cmsFLAGS_NOOPTIMIZE);
  cmsDoTransform(transform, colours.data(), colours.data(), colours.size());
  cmsDeleteTransform(transform);
  cmsCloseProfile(a);
  cmsCloseProfile(b);
  return colours;
}

TEST_F(ColourMatching, PublishedPrimariesGiveThePublishedColours) {
  const Bytes srgb = ReadProfile("sRGB Profile.icc");
  // The third colour is 200, 120, 60 in 8 bits, each times 257 to fill 16 bits.
  const std::vector<Colour> in{{65535, 0, 0}, {0, 65535, 0}, {51400, 30840, 15420}, {65535, 65535, 65535}};
  const auto adobe = Convert(srgb, ReadProfile("AdobeRGB.icc"), in);
  const auto wide = Convert(srgb, ReadProfile("WideGamutRGB.icc"), in);
  const auto expectNear = [](const Colour& colour, const Colour& wanted) {
    // A wanted zero may be off by 500, other values by 8. Gamma curves are steep at black: with
    // gamma 2.2, code 500 of 65535 is only about 0.00002 of full light, so a tiny error in light
    // makes a large one in codes.
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(colour[c], wanted[c], wanted[c] == 0 ? 500 : 8) << c;
  };
  // Pure sRGB red is 219 of 255 in Adobe RGB, and 56268 is that number in 16 bits.
  expectNear(adobe[0], {56268, 0, 0});
  expectNear(adobe[1], {37025, 65535, 15363});
  expectNear(adobe[2], {46336, 30637, 16944});
  expectNear(wide[2], {44109, 32664, 18403});
  EXPECT_EQ(adobe[3], in[3]);
}

TEST_F(ColourMatching, RoundTripsKeepGreysAndColours) {
  const Bytes srgb = ReadProfile("sRGB Profile.icc");
  // Every grey that 16 bits can hold, not a selection, so a single bad entry of a curve shows.
  std::vector<Colour> greys(65536);
  for (size_t i = 0; i < greys.size(); ++i) greys[i].fill(static_cast<uint16_t>(i));
  const auto random = RandomColours(100000);
  // The wider a space, the coarser its numbers.
  for (const auto& [other, limit] : {std::pair{"AdobeRGB.icc", 16}, {"WideGamutRGB.icc", 32}}) {
    const Bytes space = ReadProfile(other);
    const auto back = Convert(space, srgb, Convert(srgb, space, greys));
    EXPECT_LE(Distance(back, greys), 2) << other;
    // The three channels must be equal to the last bit, as even a slight tint shows in greys. The
    // assertion ends the test at the first tinted one instead of reporting up to 65536.
    for (const Colour& colour : back) ASSERT_TRUE(colour[0] == colour[1] && colour[1] == colour[2]);
    EXPECT_LE(Distance(Convert(space, srgb, Convert(srgb, space, random)), random), limit) << other;
  }
}

// Tries all 25 pairs, among them each profile to itself. The limit of 24 codes is less than a
// tenth of an 8-bit step, which is 257.
TEST_F(ColourMatching, AgreesWithLittleCms) {
  const auto colours = RandomColours(50000);
  const char* names[] = {"sRGB Profile.icc", "AdobeRGB.icc", "WideGamutRGB.icc", "AppleRGB.icc", "ColorMatchRGB.icc"};
  for (const char* from : names) {
    for (const char* to : names) {
      const Bytes a = ReadProfile(from), b = ReadProfile(to);
      EXPECT_LE(Distance(Convert(a, b, colours), ConvertWithLittleCms(a, b, colours)), 24) << from << " to " << to;
    }
  }
}

// An RGB profile with tables instead of primaries: Lab behind a curve, as printers and scanners have them.
constexpr cmsCIExyYTRIPLE kOfScreens{{0.64, 0.33, 1}, {0.3, 0.6, 1}, {0.15, 0.06, 1}},
    kOfSpectrum{{0.735, 0.265, 1}, {0.115, 0.826, 1}, {0.157, 0.018, 1}};
// Makes an ordinary RGB profile from gamma and primaries, joins it to Lab and lets Little CMS
// write the whole way as tables. The flag gives the result the class of a device profile instead
// of that of a link, so it can be opened as a source.
Bytes TableProfile(double gamma = 2.2, double version = 2.1, const cmsCIExyYTRIPLE& primaries = kOfScreens) {
  constexpr cmsCIExyY kD65{0.3127, 0.329, 1};
  cmsToneCurve* curve = cmsBuildGamma(nullptr, gamma);
  // All three channels share one curve, which is therefore freed once.
  cmsToneCurve* const curves[] = {curve, curve, curve};
  cmsHPROFILE rgb = cmsCreateRGBProfile(&kD65, &primaries, curves), lab = cmsCreateLab2Profile(nullptr);
  cmsHTRANSFORM link = cmsCreateTransform(rgb, TYPE_RGB_16, lab, TYPE_Lab_16, INTENT_RELATIVE_COLORIMETRIC, 0);
  cmsHPROFILE profile = cmsTransform2DeviceLink(link, version, cmsFLAGS_GUESSDEVICECLASS);
  cmsDeleteTransform(link);
  cmsCloseProfile(rgb);
  cmsCloseProfile(lab);
  cmsFreeToneCurve(curve);
  return Saved(profile);
}

// In units of the eye, the mean and the greatest.
std::pair<double, double> DistanceSeen(const std::vector<Colour>& a, const std::vector<Colour>& b, const Bytes& space) {
  // Both lists must be in the given space. They are compared in Lab because equal steps of codes
  // are not equally visible. The first list must not be empty, as the mean divides by its length.
  cmsHPROFILE profile = cmsOpenProfileFromMem(space.data(), space.size()), lab = cmsCreateLab4Profile(nullptr);
  cmsHTRANSFORM transform =
      cmsCreateTransform(profile, TYPE_RGB_16, lab, TYPE_Lab_DBL, INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
  double sum = 0, most = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    cmsCIELab x, y;
    cmsDoTransform(transform, a[i].data(), &x, 1);
    cmsDoTransform(transform, b[i].data(), &y, 1);
    const double distance = cmsDeltaE(&x, &y);
    sum += distance;
    most = std::max(most, distance);
  }
  cmsDeleteTransform(transform);
  cmsCloseProfile(profile);
  cmsCloseProfile(lab);
  return {sum / static_cast<double>(a.size()), most};
}

// Scanners and cameras on a copy stand write codes that are nearly light itself: half of what the eye tells apart lies
// in their lowest fifth. Half of the colours of a very wide space are cut off on the way.
TEST_F(ColourMatching, TablesInAProfileGoThroughAGrid) {
  struct Case {
    double version;
    cmsCIExyYTRIPLE primaries;
  };
  for (const char* to : {"sRGB Profile.icc", "AdobeRGB.icc"})
    for (const double gamma : {1.0, 1.4, 1.8, 2.2})
      for (const auto& [version, primaries] : {Case{2.1, kOfScreens}, {4.3, kOfScreens}, {2.1, kOfSpectrum}}) {
        SCOPED_TRACE(testing::Message() << to << ' ' << gamma << ' ' << version << ' ' << primaries.Red.x);
        const Bytes scanner = TableProfile(gamma, version, primaries), space = ReadProfile(to);
        auto colours = RandomColours(20000);
        // The random codes are spread evenly for gamma 2.2 and are recoded here for the scanner's
        // own gamma, so each round covers about the same light. With gamma 1.0 the code 32768
        // becomes about 14263, and with 2.2 it stays.
        for (Colour& colour : colours)
          for (uint16_t& sample : colour)
            sample = static_cast<uint16_t>(65535 * std::pow(sample / 65535.0, 2.2 / gamma) + 0.5);
        // The first 2000 become greys, where a false tint is easiest to see.
        for (size_t i = 0; i < 2000; ++i) colours[i].fill(colours[i][0]);
        const auto [mean, most] =
            DistanceSeen(Convert(scanner, space, colours), ConvertWithLittleCms(scanner, space, colours), space);
        EXPECT_LT(mean, 0.1);
        EXPECT_LT(most, 2);
      }
}

TEST_F(ColourMatching, ChainsPassThroughEveryProfile) {
  const Bytes srgb = ReadProfile("sRGB Profile.icc"), adobe = ReadProfile("AdobeRGB.icc"),
              apple = ReadProfile("AppleRGB.icc");
  // sRGB to Adobe RGB, whose numbers then count as Apple RGB.
  const Bytes* chain[] = {&srgb, &adobe, &apple, &srgb};
  // Left unset on purpose of the check below: the refused call must itself put null here.
  VcmMappingHandle mappings[4];
  for (int i = 0; i < 4; ++i) {
    VcmOpenRecord record = RecordOf(*chain[i]);
    VcmProfileHandle profile;
    ASSERT_EQ(VCMOpenProfile(&record, &profile, 1, 0), 0u);
    EXPECT_NE(VCMGetMappingFromProfile(profile, kVcmUse_Simulation, 2, &mappings[i], 0), 0u);
    EXPECT_EQ(mappings[i], nullptr);
    // Even places open their profile as a source, odd ones as a destination. The chain is thus two
    // conversions, sRGB to Adobe RGB and Apple RGB to sRGB.
    ASSERT_EQ(VCMGetMappingFromProfile(profile, i % 2 ? kVcmUse_Destination : kVcmUse_Source, 2, &mappings[i], 0), 0u);
    EXPECT_EQ(VCMCloseProfile(profile, 0), 0u);
  }
  VcmTransformHandle transform;
  ASSERT_EQ(VCMCreateXform(mappings, 4, &transform, 0, 0, 0x60032, 0), 0u);
  // The profiles are closed and the mappings gone before the first colour is matched, so the
  // transform has to hold everything it needs.
  for (VcmMappingHandle mapping : mappings) EXPECT_EQ(VCMDisposeMapping(mapping, 0), 0u);
  const auto colours = RandomColours(1000);
  auto matched = colours;
  Match(transform, matched);
  EXPECT_EQ(VCMDisposeXform(transform, 0), 0u);
  // The same two conversions one after the other. They round to 16 bits in between, hence the
  // difference of 1.
  EXPECT_LE(Distance(matched, Convert(apple, srgb, Convert(srgb, adobe, colours))), 1);
}

TEST_F(ColourMatching, RefusesWhatItCannotConvert) {
  const Bytes srgb = ReadProfile("sRGB Profile.icc");
  cmsHPROFILE cmyk = cmsCreateInkLimitingDeviceLink(cmsSigCmykData, 200);
  EXPECT_EQ(MakeTransform(srgb, Saved(cmyk)), nullptr);
  EXPECT_EQ(MakeTransform(srgb, Saved(cmsCreateXYZProfile())), nullptr);
  Bytes noProfile = srgb;
  // An ICC header has the signature "acsp" in bytes 36 to 39. Without it the data do not count as
  // a profile.
  noProfile[36] = 'x';
  EXPECT_EQ(MakeTransform(noProfile, srgb), nullptr);

  // Damage behind the header: a transform or none, but never a fault.
  uint32_t state = 3;
  const Bytes table = TableProfile();
  for (int round = 0; round < 120; ++round) {
    // Every fourth round damages the profile with tables, the others the one with primaries, so
    // both ways of reading are tried.
    Bytes damaged = round % 4 ? srgb : table;
    for (int i = 0; i < 6; ++i) {
      state = state * 1664525 + 1013904223;
      // The first 128 bytes are the header and stay whole, otherwise most rounds would end at its
      // checks. The remainder keeps the place inside: of 628 bytes, those from 128 to 627 can be
      // hit.
      damaged[128 + (state >> 8) % (damaged.size() - 128)] = static_cast<uint8_t>(state >> 3);
    }
    VcmTransformHandle transform = MakeTransform(damaged, srgb);
    if (!transform) continue;
    auto colours = RandomColours(50);
    // A transform made from damaged data has to run as well. What colours it gives is not checked.
    Match(transform, colours);
    EXPECT_EQ(VCMDisposeXform(transform, 0), 0u);
  }

  // Disposing must return an error for null and for a pointer to something that is no transform.
  int notAHandle = 0;
  EXPECT_NE(VCMDisposeXform(nullptr, 0), 0u);
  EXPECT_NE(VCMDisposeXform(reinterpret_cast<VcmTransformHandle>(&notAHandle), 0), 0u);
}

}  // namespace
