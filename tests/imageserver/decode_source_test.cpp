/*
 * Decodes a noisy raw photo several times and checks that the camera model decides on noise
 * filtering, that an unchanged photo gives the same picture object again, and that decoding alone
 * leaves the run unprepared.
 */
#include "imageserver/develop/decode_source.h"

#include <algorithm>
#include <random>

#include "camera/model_table.h"
#include "tests/imageserver/read_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

std::vector<uint16_t> SamplesOf(const CZelImage& mosaic) {
  const auto plane = mosaic.Samples<const uint16_t>(0);
  std::vector<uint16_t> samples;
  for (int32_t y = 0; y < plane.height(); ++y) samples.insert(samples.end(), plane[y], plane[y] + plane.width());
  return samples;
}

}  // namespace

// The decoder of this camera filters noise unless its model says otherwise, as the model of these tests does.
TEST(DecodeSource, HearsTheCameraModelAndBuildsNoTables) {
  ShotOptions shot;
  shot.modelID = GetModelIdFromIndex(14);
  std::vector<uint16_t> noise(size_t{shot.width} * shot.height);
  std::ranges::generate(noise, [random = std::minstd_rand()]() mutable { return 1000 + random() % 16; });
  const auto photo = ReadPhoto(Or2Photo(shot, noise));
  Put(*photo->parse, kZelPropertyRawBitsPerSample, uint32_t{14});
  Put(*photo->parse, kZelPropertyColorFilterPattern, uint32_t{2});
  Put(*photo->parse, kZelPropertyRawBlackLevels, std::array<int32_t, 4>{128, 128, 128, 128});

  const auto decode = [&] {
    PhotoMoment moment(*photo);
    const Source source = DecodeSource(moment, {}, {});
    EXPECT_FALSE(moment.process->prepared);
    return source;
  };

  const Source source = decode();
  // The first source is still held here, so equal addresses mean one shared picture and not a
  // freed address used again.
  EXPECT_EQ(decode().picture.get(), source.picture.get());

  photo->parse->ResetIfHeld(kZelPropertyRawBlackLevels);  // without them nothing is filtered
  // Equal samples show that the first decode, made with the black levels in place, was not
  // filtered either.
  EXPECT_EQ(SamplesOf(*source.picture), SamplesOf(*decode().picture));
}
