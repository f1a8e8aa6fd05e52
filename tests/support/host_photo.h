// A photo and its pictures as a host sees them, through nothing but the C interface.
#pragma once

#include <cmath>
#include <memory>
#include <stdexcept>
#include <vector>

#include "tests/api/started_library.h"
#include "tests/support/raw_photo.h"
#include "tests/support/temporary_folder.h"

namespace zel::test {

// The result of a request: a code, and with 0 a picture.
class HostPicture {
 public:
  // Takes over the reference.
  explicit HostPicture(ZelHandle image, ZelError error = kZelError_None)
      : error(error), image_(std::make_shared<Handle>(image)) {
    // Without an image, detail stays zero and the planes null: the width is 0 and Samples is
    // empty.
    if (!image) return;
    EXPECT_EQ(ZelGetImageDetailInformation(image, &detail), kZelError_None);
    for (uint32_t c = 0; c < 3; ++c)
      EXPECT_EQ(ZelGetImageBufferPointer(image, static_cast<ZelChannel>(kZelChannel_Red + c), &planes_[c]), 0u);
  }
  operator ZelHandle() const { return *image_; }
  uint32_t width() const { return detail.validWidth; }
  uint32_t height() const { return detail.validHeight; }

  // Of the valid rectangle of a picture with planes.
  int At(uint32_t x, uint32_t y, uint32_t channel = 0) const {
    // Turns a failed request into a message with its code instead of a read through null.
    if (!planes_[channel]) throw std::runtime_error("no picture: code " + std::to_string(error));
    // rowBytes counts bytes, so the row is found before the cast to 16 bits; x counts samples and
    // is applied after it.
    const uint8_t* row = static_cast<const uint8_t*>(planes_[channel]) + size_t{y + detail.validY} * detail.rowBytes;
    x += detail.validX;
    return detail.bitsPerSample == 8 ? row[x] : reinterpret_cast<const uint16_t*>(row)[x];
  }
  // Empty without a picture.
  std::vector<uint16_t> Samples() const {
    std::vector<uint16_t> samples;
    for (uint32_t y = 0; y < height(); ++y)
      for (uint32_t x = 0; x < width(); ++x)
        for (uint32_t c = 0; c < std::min(detail.channels, 3u); ++c)
          samples.push_back(static_cast<uint16_t>(At(x, y, c)));
    return samples;
  }
  // Two requests that both failed do not count as the same picture.
  bool SameAs(const HostPicture& other) const { return width() != 0 && Samples() == other.Samples(); }

  ZelError error;
  ZelImageDetail detail{};

 private:
  // Copies share one Handle, so the planes stay valid until the last copy is gone.
  std::shared_ptr<Handle> image_;
  void* planes_[3] = {};
};

struct HostPictures {
  ZelError error;
  std::vector<HostPicture> pictures;
};

struct HostRequest {
  tagZelRect rect{};  // all of it
  tagZelSize size{};  // that of the rectangle
  uint32_t sequence = kZelProcessSequenceType_Normal;
  kZelProcessLV level = kZelProcessLV_All;
  kZelImageSrc source = kZelImageSrc_FullView;
};

class HostPhoto {
 public:
  // The file has to be written before Reopen, which opens it by its path.
  HostPhoto(const PhotoFile& file, std::string name) : name_(std::move(name)) {
    folder.Write(name_, {file.bytes.begin(), file.bytes.end()});
    EXPECT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    Reopen();
  }
  void Reopen() {
    Handle stream;
    // Gives up the former server first. Pictures already made keep Handles of their own.
    server_ = std::make_unique<Handle>();
    EXPECT_EQ(ZelCreateFileStreamA((folder.path() / name_).c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read,
                                   &stream),
              kZelError_None);
    EXPECT_EQ(ZelCreateImageServer(stream, &*server_), kZelError_None);
  }
  operator ZelHandle() const { return *server_; }

  // With an input, r.source is not used. A failure is not reported to the test here but kept in
  // the result, so that tests can ask for an error code.
  HostPicture Develop(const HostRequest& r = {}, ZelHandle input = nullptr) const {
    const auto sequence = static_cast<kZelProcessSequenceType>(r.sequence);
    ZelHandle image = nullptr;
    const ZelError error =
        input ? ZelProcessImageWithImageEx(*this, input, sequence, r.level, r.rect, r.size, info, &image)
              : ZelProcessImageEx(*this, r.source, sequence, r.level, r.rect, r.size, info, &image);
    return HostPicture(image, error);
  }
  HostPicture Decode() const { return Develop({.sequence = kZelProcessSequenceType_Decode}); }

  // Without inputs there is no array.
  HostPictures DevelopArray(const HostRequest& r, const std::vector<HostPicture>& inputs) const {
    Handle given, made;
    if (!inputs.empty()) {
      EXPECT_EQ(ZelCreateImageArray(&given), kZelError_None);
    }
    for (const HostPicture& input : inputs) EXPECT_EQ(ZelAddImageArrayItem(given, input), kZelError_None);
    HostPictures result{
        ZelProcessImageArrayWithImageArrayEx(*this, given, static_cast<kZelProcessSequenceType>(r.sequence), r.level,
                                             r.rect, r.size, info, &made),
        {}};
    // Stays 0 if no array was made, and the result then has the code and no pictures.
    uint32_t count = 0;
    if (made) {
      EXPECT_EQ(ZelGetArrayCount(made, &count), kZelError_None);
    }
    for (uint32_t i = 0; i < count; ++i) {
      ZelHandle image = nullptr;
      EXPECT_EQ(ZelGetImageArrayItem(made, i, &image), kZelError_None);
      // The array keeps its own reference to the item, while HostPicture takes one over. Without
      // this the picture would be released once too often.
      ZelRetain(image);
      result.pictures.emplace_back(image);
    }
    return result;
  }

  // Declared before server_ and therefore destroyed after it, so the server is gone before the
  // folder with its file.
  TemporaryFolder folder;
  Handle info;

 private:
  const std::string name_;
  std::unique_ptr<Handle> server_;
};

// The mean of a few pixels in the middle of a patch of the chart, on 0 to 255.
inline double PatchOf(const HostPicture& picture, uint32_t column, uint32_t row, uint32_t channel) {
  // The centre of the patch, multiplied before dividing to keep the precision: with 6 columns on a
  // width of 600, column 1 gives 3 * 600 / 12 = 150.
  const uint32_t x = (2 * column + 1) * picture.width() / (2 * ColourChart::kColumns);
  const uint32_t y = (2 * row + 1) * picture.height() / (2 * ColourChart::kRows);
  double sum = 0;
  // A block of 4 by 4 pixels, from 2 before the centre to 1 after it. The coordinates are
  // unsigned, so the centre must be at least 2 from the left and top edges.
  for (uint32_t i = 0; i < 16; ++i) sum += picture.At(x - 2 + i % 4, y - 2 + i / 4, channel);
  // 65535 / 257 is 255, so this expects a picture with 16 bits per sample.
  return sum / 16 / 257;
}

}  // namespace zel::test
