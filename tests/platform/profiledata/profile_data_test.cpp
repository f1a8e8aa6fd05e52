// Little CMS is the judge of what is written here.
#include "platform/profiledata/profile_data.h"

#include <gtest/gtest.h>
#include <lcms2.h>

#include <cmath>
#include <fstream>
#include <random>

#include "os/file.h"
#include "os/module.h"
#include "platform/profiledata/colour_formula.h"

using namespace zel;

namespace {

using Bytes = std::vector<uint8_t>;

// "icc/" is appended directly, so the folder has to end in a separator. A file that cannot be
// opened gives an empty array.
Bytes WorkingSpace(const std::string& name) {
  std::ifstream file(os::NativePath(os::OwnFolder()) + "icc/" + name + ".icc", std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

double Distance(RgbColour a, RgbColour b) {
  return 255 * std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

// The most, in levels of 8 bits, by which the way from one profile to the other differs from `expected`.
double WorstAgainst(const Bytes& from, const Bytes& to, const ColourChange& expected) {
  const auto open = [](const Bytes& bytes) {
    return cmsOpenProfileFromMem(bytes.data(), static_cast<uint32_t>(bytes.size()));
  };
  const cmsHPROFILE source = open(from), destination = open(to);
  // RgbColour is handed over as the pixel itself, so it has to be three doubles in the order red,
  // green, blue. Without optimization Little CMS evaluates the profiles themselves and no table
  // that it has simplified.
  const cmsHTRANSFORM transform = cmsCreateTransform(source, TYPE_RGB_DBL, destination, TYPE_RGB_DBL,
                                                     INTENT_RELATIVE_COLORIMETRIC, cmsFLAGS_NOOPTIMIZE);
  // Without a transform the answer is 255, which fails every limit used below.
  double worst = transform ? 0 : 255;
  // The fixed seed gives the same 1000 colours in each run. Channels run from 0.05 to 1.0, so the
  // darkest colours are left out.
  std::mt19937 dice(1);
  const auto any = [&] { return 0.05 + static_cast<double>(dice() % 951) / 1000; };
  for (int i = 0; transform && i < 1000; ++i) {
    RgbColour in{any(), any(), any()}, out;
    cmsDoTransform(transform, &in, &out, 1);
    worst = std::max(worst, Distance(out, expected(in)));
  }
  if (transform) cmsDeleteTransform(transform);
  cmsCloseProfile(source), cmsCloseProfile(destination);
  return worst;
}

RgbColour Turned(RgbColour c) { return {c.green, c.blue, c.red}; }
// Does not commute with Turned, so a merge in the wrong order shows: (0.8, 0.4, 0.2) becomes (0.4,
// 0.2, 0.5) if red is lessened first, but (0.3, 0.2, 0.8) if it is turned first.
RgbColour LessRed(RgbColour c) { return {0.1 + c.red / 2, c.green, c.blue}; }

// Pads with zeros up to `bytes`; a smaller number cuts nothing off.
Bytes Words(std::initializer_list<int32_t> words, size_t bytes = 0) {
  ByteWriter out;
  for (const int32_t word : words) out.Put(word);
  return out.PutZeros(bytes > out.size() ? bytes - out.size() : 0).Take();
}

}  // namespace

TEST(ProfileData, TellsItsChangeInEveryWorkingSpace) {
  for (const char* name : {"sRGB Profile", "AdobeRGB", "WideGamutRGB", "AppleRGB", "ColorMatchRGB"}) {
    const Bytes space = WorkingSpace(name), profile = MakeProfileData(RgbSpace::Read(space).value(), Turned);
    EXPECT_EQ(profile.size(), 217756u);
    // The way leads from the made profile to the plain space, so the space itself cancels out and
    // only the change remains.
    EXPECT_LT(WorstAgainst(profile, space, Turned), 1) << name;
  }
}

TEST(ProfileData, ConvertsBetweenSpaces) {
  const Bytes srgb = WorkingSpace("sRGB Profile"), adobe = WorkingSpace("AdobeRGB");
  EXPECT_LT(WorstAgainst(srgb, adobe, RgbSpace::Read(srgb)->ConversionTo(*RgbSpace::Read(adobe))), 0.1);
}

TEST(ProfileData, MergesAChangeInFrontOfAProfile) {
  const Bytes srgb = WorkingSpace("sRGB Profile");
  Bytes turned = MergeProfileData(Turned, srgb);
  // The new change comes first and the one already in the profile second.
  const Bytes both = MergeProfileData(LessRed, turned);
  EXPECT_TRUE(IsIntactProfileData(both));
  EXPECT_LT(WorstAgainst(both, srgb, [](RgbColour c) { return Turned(LessRed(c)); }), 1);
  // `both` is already made, so the flipped bit damages only `turned`. A damaged profile must be
  // noticed and must give an empty result when merged.
  turned[100000] ^= 0x80;
  EXPECT_FALSE(IsIntactProfileData(turned));
  EXPECT_TRUE(MergeProfileData(LessRed, turned).empty());
}

TEST(PresetTableBlock, HoldsPlanesOfNineTenOrSeventeenPoints) {
  for (const auto& [points, step, told] : {std::tuple{9, 32.0, true}, {10, 32.0, false}, {17, 1023 / 16.0, true}}) {
    const int32_t nodes = points * points * points;
    ByteWriter block;
    // The fifth word is the size of the planes, 12 bytes a node for three words: 8748 for 9
    // points, 58956 for 17. The block of 10 points has two zeros there instead.
    block.PutBytes(told ? Words({1, 2, 3, points, 12 * nodes}) : Words({1, 2, 3, points, 0, 0}));
    // Blue runs fastest and red slowest, while the planes hold green, blue and red, which makes
    // the table equal to Turned. With 9 points, node 100 is red 1, green 2, blue 1, and its planes
    // get 64, 32 and 32.
    for (const int32_t axis : {points, 1, points * points})  // green, blue, red
      for (int32_t node = 0; node < nodes; ++node)
        block.Put(static_cast<int32_t>(std::lround(node / axis % points * step)));
    const auto read = PresetTableBlock::Read(block.bytes());
    ASSERT_TRUE(read) << points;
    EXPECT_EQ(read->colourSpace, 2u);
    for (const RgbColour colour : {RgbColour{0.1, 0.52, 0.9}, {1, 0, 1}})
      EXPECT_LT(Distance(read->table(colour), Turned(colour)), 0.2) << points;
    EXPECT_FALSE(PresetTableBlock::Read(ByteView(block.bytes()).Part(0, block.size() - 1)));
  }
  // In turn: planes longer than the block, a first word of 0, a negative number of points, and a
  // block that ends before its planes do.
  for (const Bytes& damaged : {Words({1, 1, 3, 17, 58956}, 9000), Words({0, 1, 3, 9, 8748}, 9000),
                               Words({1, 1, 3, -1, 8748}, 9000), Words({1, 1, 3, 9, 8748}, 8747)})
    EXPECT_FALSE(PresetTableBlock::Read(damaged));
}

TEST(HueTable, RangesFadeOrGoOverIntoTheirNeighbours) {
  // Gives the share of the chroma that is left. Green stays the largest and blue the smallest
  // channel while red sets the hue: 90 degrees has red 0.4, halfway between them.
  const auto chromaLeft = [](const HueTable& table, double degrees) {  // between yellow and green
    const RgbColour colour = table({0.2 + 0.4 * (120 - degrees) / 60, 0.6, 0.2});
    return (colour.green - colour.blue) / 0.4;
  };
  // The first range takes away all chroma. Alone, it fades in from 75 to 90 degrees, outside its
  // edge. With a neighbour that changes nothing, the two go over into each other from 75 to 105,
  // so each has half the say at the shared edge of 90.
  const HueRange ranges[] = {{90, 120, {0, -10, 0}}, {60, 90, {}}};
  const HueTable alone({ranges, 1}), adjoining(ranges);
  for (const auto& [degrees, ofAlone, ofAdjoining] :
       {std::tuple{75.0, 1.0, 1.0}, {82.5, 0.5, 0.75}, {90, 0, 0.5}, {105, 0, 0}}) {
    EXPECT_NEAR(chromaLeft(alone, degrees), ofAlone, 1e-9) << degrees;
    EXPECT_NEAR(chromaLeft(adjoining, degrees), ofAdjoining, 1e-9) << degrees;
  }
}

TEST(ColourMatrix, KeepsWhiteInRowsOfACamera) {
  // The coefficients of the rows add up to 98304, 65535 and 32768, and white has to become 1, 1
  // and 0.5. Dividing by 65536 or by 65535 alone would miss one of these by more than the limit.
  Bytes rows = Words({131072, -32768, 0, 77}, 80);
  for (const Bytes& row : {Words({0, 65535}, 80), Words({0, 0, 32768}, 80)})
    rows.insert(rows.end(), row.begin(), row.end());
  EXPECT_LT(Distance(ColourMatrix::Read(rows).value()({1, 1, 1}), {1, 1, 0.5}), 1e-9);
  // Rows of nothing but zeros leave the colour exactly as it is instead of making it black.
  EXPECT_EQ(Distance(ColourMatrix::Read(Bytes(240)).value()({0.2, 0.4, 0.6}), {0.2, 0.4, 0.6}), 0);
}
