// An opened photo of a host: a JPEG file in a folder of its own, and the picture that the common library decodes.
#pragma once

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "image/image.h"
#include "tests/api/started_library.h"
#include "tests/codec/jpeg_files.h"
#include "tests/support/sample_picture.h"
#include "tests/support/temporary_folder.h"

namespace zel::test {

// B, G, R side by side, of ordinary colours.
inline Bytes PhotoPixels(uint32_t width, uint32_t height) {
  return SamplePicture(static_cast<int32_t>(width), static_cast<int32_t>(height)).Interleaved8();
}

class OpenedPhoto {
 public:
  explicit OpenedPhoto(const std::string& bytes, const char* name = "photo.jpg") {
    folder.Write(name, bytes);
    Open(name);
  }
  explicit OpenedPhoto(const Bytes& bytes) : OpenedPhoto(std::string(bytes.begin(), bytes.end())) {}
  ~OpenedPhoto() { Close(); }

  void Open(const char* name = "photo.jpg") {
    Close();
    Handle stream;
    const std::string path = (folder.path() / name).string();
    ASSERT_EQ(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
              kZelError_None);
    ASSERT_EQ(ZelCreateImageServer(stream, &server), kZelError_None);
  }
  void Close() {
    if (server) ZelRelease(server);
    server = nullptr;
  }

  tagZelSize Size() const { return Get<tagZelSize>(server, kZelPropertyTrimmedSize); }
  // The whole picture. Without one the test ends, but for those that take the code in `error`: they get null.
  ZelRef<CZelImage> Develop(tagZelSize size = {}, ZelHandle info = nullptr, ZelError* error = nullptr,
                            kZelProcessSequenceType sequence = kZelProcessSequenceType_Normal,
                            kZelProcessLV level = kZelProcessLV_All,
                            std::source_location asked = std::source_location::current()) const {
    ZelHandle image = nullptr;
    const ZelError result = ZelProcessImageEx(server, kZelImageSrc_FullView, sequence, level, {}, size, info, &image);
    if (error)
      *error = result;
    else
      RequirePicture(image, result, asked);
    return ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
  }
  // What becomes of a picture that was developed at the first level.
  ZelRef<CZelImage> SecondLevel(CZelImage& first, kZelProcessSequenceType sequence, tagZelSize size = {},
                                ZelHandle info = nullptr,
                                std::source_location asked = std::source_location::current()) const {
    ZelHandle image = nullptr;
    const ZelError result =
        ZelProcessImageWithImageEx(server, HandleOf(&first), sequence, kZelProcessLV_2nd, {}, size, info, &image);
    RequirePicture(image, result, asked);
    return ZelRef<CZelImage>::Adopt(As<CZelImage>(ObjectOf(image)));
  }

  TemporaryFolder folder;
  ZelHandle server = nullptr;

 private:
  static void RequirePicture(ZelHandle image, ZelError result, const std::source_location& asked) {
    if (result == kZelError_None && image) return;
    ADD_FAILURE_AT(asked.file_name(), static_cast<int>(asked.line())) << "the develop answers " << result;
    throw std::runtime_error("no picture");
  }
};

// How far a developed picture is from 8-bit pixels: R, G, B side by side.
struct Distance {
  double mean = 0;
  int largest = 0;
  double within3 = 0;  // part of all samples
};
inline Distance Compare(const CZelImage& image, const Bytes& expected, uint32_t width, uint32_t height) {
  Distance distance;
  EXPECT_EQ(image.ValidWidth(), width);
  EXPECT_EQ(image.ValidHeight(), height);
  if (image.ValidWidth() != width || image.ValidHeight() != height) return {255, 255, 0};
  uint64_t sum = 0, near = 0;
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t channel = 0; channel < 3; ++channel) {
      const uint8_t* row = image.GetChannelPointerByCode(6 + channel) + size_t{y + image.ValidY()} * image.rowBytes;
      for (uint32_t x = 0; x < width; ++x) {
        const uint8_t* sample = row + size_t{x + image.ValidX()} * image.GetBytesPerPixel();
        const int value = image.bitsPerSample == 16 ? sample[1] : sample[0];
        const int difference = std::abs(value - expected[(size_t{y} * width + x) * 3 + channel]);
        distance.largest = std::max(distance.largest, difference);
        sum += static_cast<uint64_t>(difference);
        near += difference <= 3;
      }
    }
  const double count = 3.0 * width * height;
  distance.mean = static_cast<double>(sum) / count;
  distance.within3 = static_cast<double>(near) / count;
  return distance;
}

}  // namespace zel::test
