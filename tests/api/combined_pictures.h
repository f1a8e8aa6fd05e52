// What a host does for an HDR series, and the pixels that it gets of any picture.
#pragma once

#include <cmath>
#include <list>
#include <optional>

#include "tests/api/opened_photo.h"
#include "tests/support/sample_bracket.h"

namespace zel::test {

// Red, green and blue of 16 bits, as the engine hands them out. Empty without a picture.
struct Pixels {
  Pixels() = default;
  // The output is three channels of two bytes, hence 6 bytes a pixel. A null image leaves 0 x 0
  // with no samples, for which Decibels gives 0.
  explicit Pixels(ZelHandle image) {
    if (!image) return;
    ZelImageInfo info{};
    EXPECT_EQ(ZelGetImageInfo(image, &info), kZelError_None);
    width = info.width, height = info.height;
    samples.resize(size_t{width} * height * 3);
    Handle stream;
    // The stream lies over the vector's own memory, so samples must have its full size before this
    // line and must not grow until the output is done.
    EXPECT_EQ(ZelCreateMemoryStreamFromPointer(samples.data(), width * height * 6, &stream), kZelError_None);
    EXPECT_EQ(ZelOutputImageToStream(image, kZelImageType_RGB16, width * 6, stream), kZelError_None);
  }
  // The channel may run past 2 into the next pixels of the row, which Part relies on; at() throws
  // only past the end of the whole picture.
  int At(uint32_t x, uint32_t y, uint32_t channel = 1) const {
    return samples.at((size_t{y} * width + x) * 3 + channel);
  }
  // Each row is read from its left edge with i as a running channel: with left 2, i = 4 reads
  // sample 2 * 3 + 4 = 10 of the row, the green of pixel 3.
  Pixels Part(uint32_t left, uint32_t top, uint32_t partWidth, uint32_t partHeight) const {
    Pixels part;
    part.width = partWidth, part.height = partHeight;
    for (uint32_t y = 0; y < partHeight; ++y)
      for (uint32_t i = 0; i < partWidth * 3; ++i) part.samples.push_back(At(left, top + y, i));
    return part;
  }
  // Samples are not printed when two differ.
  friend bool operator==(const Pixels&, const Pixels&) = default;
  friend void PrintTo(const Pixels& pixels, std::ostream* out) { *out << pixels.width << " x " << pixels.height; }

  uint32_t width = 0, height = 0;
  std::vector<uint16_t> samples;
};

// The peak against the noise of their difference.
inline double Decibels(const Pixels& a, const Pixels& b) {
  if (a.samples.empty() || a.width != b.width || a.height != b.height) return 0;
  // Starting at 1 keeps the quotient finite for equal pictures. If every sample is 655 off, the
  // result is about 40.
  double squares = 1;
  for (size_t i = 0; i < a.samples.size(); ++i) squares += std::pow(a.samples[i] - b.samples[i], 2);
  return 10 * std::log10(65535.0 * 65535 * static_cast<double>(a.samples.size()) / squares);
}

enum class Kind { Jpeg, Raw };
struct ShotFile {
  std::string bytes;
  const char* name;
};

inline ShotFile FileOfLight(Kind kind, std::span<const uint16_t> light, uint32_t width, uint32_t height, int stops) {
  const auto text = [](const PhotoFile& file) { return std::string(file.bytes.begin(), file.bytes.end()); };
  if (kind == Kind::Raw) return {text(BracketOr2(light, width, height, stops)), "photo.or2"};
  const auto codes = CodesOf(light);
  Bytes blueFirst(codes.size());
  // Swaps red and blue: for i % 3 of 0, 1 and 2 the index moves by 2, 0 and -2. The division
  // rounds to 8 bits: 128 gives 0, 129 gives 1, 65535 gives 255.
  for (size_t i = 0; i < codes.size(); ++i) blueFirst[i] = static_cast<uint8_t>((codes[i + 2 - i % 3 * 2] + 128) / 257);
  return {text(BracketJpeg(CompressJpeg(blueFirst, width, height, {.quality = 98}), width, height, stops)),
          "photo.jpg"};
}

inline std::vector<ShotFile> RoomBracket(Kind kind, uint32_t width, uint32_t height,
                                         std::span<const BracketShot> shots = kTripodBracket,
                                         std::optional<int> toldStops = {}) {
  // toldStops changes only the stops handed to the file writer; the light is still that of each
  // shot.
  std::vector<ShotFile> files;
  for (const BracketShot& shot : shots)
    files.push_back(FileOfLight(kind, RoomLight(width, height, shot), width, height, toldStops.value_or(shot.stops)));
  return files;
}

inline bool IsEdited(ZelHandle photo) {
  // Starts at 1, so that a call that fails without writing counts as edited.
  uint32_t edited = 1;
  EXPECT_EQ(ZelIsRecipeModified(photo, &edited), kZelError_None);
  return edited != 0;
}

class Series {
 public:
  explicit Series(const std::vector<ShotFile>& files) {
    EXPECT_EQ(ZelCreateHDRServer(&server), kZelError_None);
    for (const ShotFile& file : files)
      EXPECT_EQ(ZelSetHDRImageServer(server, photos.emplace_back(file.bytes, file.name).server, &sameSize),
                kZelError_None);
  }

  Series& Merge(uint32_t align = 0) {
    EXPECT_EQ(ZelCreateHDRImage(server, align, nullptr, nullptr, &aligned), kZelError_None);
    return *this;
  }
  tagZelSize Size() const { return Get<tagZelSize>(server, kZelPropertyTrimmedSize); }
  tagZelRect Whole() const { return {0, 0, static_cast<int32_t>(Size().width), static_cast<int32_t>(Size().height)}; }

  Pixels MapPart(const ZelHDRToneParameter& look, uint32_t preview, tagZelRect rect, tagZelSize size,
                 ZelError expected = kZelError_None) const {
    Handle image;
    EXPECT_EQ(ZelHDRApplyToneMapping(server, &look, preview, rect, size, &image), expected);
    EXPECT_EQ(image != nullptr, expected == kZelError_None);
    // A failed EXPECT lets the test run on, so the throw keeps callers from measuring an empty
    // picture. An expected error returns empty Pixels instead.
    if (!image && expected == kZelError_None) throw std::runtime_error("no picture");
    return Pixels(image);
  }
  Pixels Map(const ZelHDRToneParameter& look, uint32_t preview = 0, ZelError expected = kZelError_None) const {
    return MapPart(look, preview, Whole(), Size(), expected);
  }

  // A list never moves its photos when it grows. Members are destroyed in reverse order, so the
  // server goes before the photos it was given.
  std::list<OpenedPhoto> photos;
  Handle server;
  uint32_t sameSize = 9, aligned = 9;
};

}  // namespace zel::test
