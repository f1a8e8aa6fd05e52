// RAW files of a row of even patches, for any camera, and the colours that a develop gives them.
#pragma once

#include <array>
#include <ostream>

#include "camera/model_table.h"
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

namespace zel::test {

// From 0 to 255.
struct Colour {
  double r, g, b;

  double Luma() const { return 0.299 * r + 0.587 * g + 0.114 * b; }
  double Chroma() const { return std::max({r, g, b}) - std::min({r, g, b}); }
  double DistanceTo(const Colour& o) const {
    return std::max({std::abs(r - o.r), std::abs(g - o.g), std::abs(b - o.b)});
  }
  friend std::ostream& operator<<(std::ostream& out, const Colour& c) { return out << c.r << ' ' << c.g << ' ' << c.b; }
};
using Colours = std::vector<Colour>;

inline constexpr uint32_t kPatchSide = 48;

// Interleaved, 16 bits; the patches lie side by side.
inline std::vector<uint16_t> PatchPixels(const Colours& patches) {
  std::vector<uint16_t> pixels;
  for (uint32_t y = 0; y < kPatchSide; ++y)
    for (const Colour& patch : patches)
      for (uint32_t x = 0; x < kPatchSide; ++x)
        for (const double value : {patch.r, patch.g, patch.b}) pixels.push_back(static_cast<uint16_t>(value * 257));
  return pixels;
}

// The colour data of the fixture are those of one camera; the others take daylight and a black level of 0.
inline ShotOptions PatchShot(const Colours& patches, uint32_t modelIndex) {
  ShotOptions shot = ShotOf(static_cast<uint32_t>(patches.size()) * kPatchSide, kPatchSide, {.black = 0});
  shot.modelID = GetModelIdFromIndex(modelIndex);
  return shot;
}
inline std::string PatchFile(const Colours& patches, const ShotOptions& shot) {
  const std::vector<uint16_t> pixels = PatchPixels(patches);
  const auto file = Or2Photo(shot, MosaicOf(pixels, shot.width, shot.height, {.black = 0}),
                             ThumbnailOf(pixels, shot.width, shot.height, {.black = 0}))
                        .bytes;
  return {file.begin(), file.end()};
}
inline std::string PatchFile(const Colours& patches, uint32_t modelIndex = 68) {
  return PatchFile(patches, PatchShot(patches, modelIndex));
}

// By the published matrix and curves of the two spaces.
inline Colour SrgbOfAdobeRgb(const Colour& c) {
  const auto light = [](double code) { return std::pow(code / 255, 563.0 / 256); };
  const auto code = [](double value) { return 255 * CodeOfLight(std::clamp(value, 0.0, 1.0)); };
  const double r = light(c.r), g = light(c.g), b = light(c.b);
  return {code(1.39836 * r - 0.39836 * g), code(g), code(1.04293 * b - 0.04293 * g)};
}

// The middles of `count` patches.
inline Colours PatchesOf(const ZelRef<CZelImage>& image, size_t count) {
  Colours patches(count);
  for (size_t i = 0; image && i < count; ++i) {
    const size_t x = image->ValidX() + (2 * i + 1) * image->ValidWidth() / (2 * count);
    const size_t at = (image->ValidY() + image->ValidHeight() / 2) * image->rowBytes + x * image->GetBytesPerPixel();
    const auto sample = [&](uint32_t channel) {
      return LoadAs<uint16_t>(image->GetChannelPointerByCode(kZelChannel_Red + channel) + at) / 257.0;
    };
    patches[i] = {sample(0), sample(1), sample(2)};
  }
  return patches;
}

inline void ExpectColours(const Colours& found, const Colours& expected, double tolerance) {
  ASSERT_EQ(found.size(), expected.size());
  for (size_t i = 0; i < found.size(); ++i)
    EXPECT_LE(found[i].DistanceTo(expected[i]), tolerance)
        << "patch " << i << ": " << found[i] << ", not " << expected[i];
}

template <class Change>
Colours Changed(Colours colours, Change&& change) {
  std::ranges::transform(colours, colours.begin(), change);
  return colours;
}

}  // namespace zel::test
