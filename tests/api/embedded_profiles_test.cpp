// JPEG files that bring a colour profile, sound and damaged ones.
#include <filesystem>
#include <fstream>
#include <iterator>

#include "core/text.h"
#include "tests/api/opened_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Builds a JPEG of one colour around a given profile, develops it to a wanted colour space and
// compares a pixel. A profile that is used and one that is ignored lead to different numbers.
struct EmbeddedProfiles : Started {
  using Colour = std::array<int, 3>;

  static Bytes AdobeProfile() {
    ZelWChar path[kMaxPath] = {};
    EXPECT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_AdobeRGB, kMaxPath, path), kZelError_None);
    std::ifstream file(std::filesystem::path(path), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // One colour, 32 x 32, with the profile in its own segment behind the start of the file.
  static Bytes Jpeg(const Colour& colour, const Bytes& profile) {
    Bytes pixels;
    for (int i = 0; i < 32 * 32; ++i)
      for (const int c : {2, 1, 0}) pixels.push_back(static_cast<uint8_t>(colour[static_cast<size_t>(c)]));
    Bytes file = CompressJpeg(pixels, 32, 32, {.quality = 100});
    // The length counts its own 2 bytes, the 12 of the name with its closing zero, the 2 numbers
    // and the profile, but not the marker. A profile of 560 bytes gives 576, stored as 0x02, 0x40.
    const size_t length = 2 + 14 + profile.size();
    Bytes segment{0xFF, 0xE2, static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)};
    // The loop runs over the closing zero of the literal too, which the format asks for.
    for (const char c : "ICC_PROFILE") segment.push_back(static_cast<uint8_t>(c));
    // Part 1 of 1: the whole profile has to fit into one segment, whose length is 16 bits wide.
    segment.insert(segment.end(), {1, 1});
    segment.insert(segment.end(), profile.begin(), profile.end());
    // Behind the two bytes of the start marker, which have to stay first.
    file.insert(file.begin() + 2, segment.begin(), segment.end());
    return file;
  }

  static void ExpectColour(const CZelImage& image, const Colour& expected) {
    for (uint32_t c = 0; c < 3; ++c) {
      const uint8_t* at = image.GetChannelPointerByCode(6 + c) + size_t{16} * image.rowBytes;
      EXPECT_NEAR(image.bitsPerSample == 16 ? at[1] : at[0], expected[c], 3) << c;
    }
  }
};

constexpr std::array<int, 3> kInAdobe{180, 119, 66}, kInSrgb{200, 120, 60};  // the same orange

}  // namespace

TEST_F(EmbeddedProfiles, LeadToTheColourSpaceThatIsWanted) {
  const OpenedPhoto photo(Jpeg(kInAdobe, AdobeProfile()));
  ASSERT_EQ(Set(photo.server, kZelPropertyColorSpace, uint32_t{kZelColorSpace_sRGB}), kZelError_None);
  auto image = photo.Develop();
  ASSERT_TRUE(image);
  ExpectColour(*image, kInSrgb);
  ASSERT_EQ(Set(photo.server, kZelPropertyColorSpace, uint32_t{kZelColorSpace_AdobeRGB}), kZelError_None);
  image = photo.Develop();
  ASSERT_TRUE(image);
  ExpectColour(*image, kInAdobe);
}

// The pixels hold the sRGB numbers of the orange. If a damaged profile were still used, they would
// stay near 200, 120, 60 in Adobe RGB; taken as sRGB they become 180, 119, 66.
TEST_F(EmbeddedProfiles, DamagedOnesCountAsNone) {
  // The copies are made from left to right before any damage is done, so each one gets a single
  // kind of it.
  Bytes tooLong = AdobeProfile(), cut = tooLong, otherColours = tooLong, noTags = tooLong;
  // The first four bytes are the size, highest byte first, so the profile now claims far more than
  // the segment holds.
  tooLong[0] = 0x7F;
  // The header of 128 bytes and three of the four bytes of the tag count.
  cut.resize(131);
  ++cut[30];  // else its beginning alone tells the colour space
  std::copy_n("CMYK", 4, otherColours.begin() + 16);
  std::fill_n(noTags.begin() + 128, 4, 0);  // their count, behind the header
  int count = 0;
  for (const Bytes& profile : {tooLong, cut, otherColours, noTags, Bytes{}}) {
    SCOPED_TRACE(count++);
    const OpenedPhoto photo(Jpeg(kInSrgb, profile));
    ASSERT_EQ(Set(photo.server, kZelPropertyColorSpace, uint32_t{kZelColorSpace_AdobeRGB}), kZelError_None);
    const auto image = photo.Develop();
    ASSERT_TRUE(image) << profile.size();
    ExpectColour(*image, kInAdobe);
  }
}
