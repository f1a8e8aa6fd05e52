// A develop without an image server: the photo's bytes, what its metadata say, settings as shot, and a request.
#pragma once

#include "colour/profiles/profile_manager.h"
#include "pipeline/develop_server.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "run/geometry/reduction.h"
#include "tests/codec/jpeg_files.h"
#include "tests/container/file_metadata.h"
#include "tests/support/sample_picture.h"

namespace zel::test {

// A photo as JPEG, and the same file as the common library decodes it: B, G, R.
struct JpegSample {
  uint32_t width, height;
  Bytes file, decoded;

  // Within the body `width` and `height` are the parameters, so the decoder writes its size there
  // and the members keep what was asked for.
  JpegSample(uint32_t width, uint32_t height, const CompressOptions& options = {.quality = 95})
      : width(width), height(height) {
    const SamplePicture picture(static_cast<int32_t>(width), static_cast<int32_t>(height));
    file = CompressJpeg(picture.Interleaved8(), width, height, options);
    decoded = DecodeWithLibrary(file, &width, &height, JCS_EXT_BGR);
  }
};

// Holds what a develop needs between calls. Set values and settings, then call Process, as often
// as needed: whatever was set stays for the next call.
class DevelopRun {
 public:
  // The stream is given the address of the bytes, so keep `file` alive as long as the run.
  explicit DevelopRun(const Bytes& file)
      : DevelopRun(ZelRef<CZelStream>(MakeZel<CZelMemoryStream>(file.size(), const_cast<uint8_t*>(file.data())))) {}
  explicit DevelopRun(ZelRef<CZelStream> stream) : stream_(std::move(stream)) {
    EXPECT_EQ(ZelReadFileMetadata(stream_.get(), parse_.get(), nullptr), kZelError_None);
    // Loaded once for the whole test program; later runs only look at the result.
    static const bool colours = LoadColourMatchingModule() == 0 && CZelColorProfileManager::GetInstance();
    EXPECT_TRUE(colours);
    // Starting values as shot; a test replaces them by calling Shot again.
    Shot(kZelPropertyOrientation, 0u);
    Shot(kZelPropertyFineRotation, 0.0);
  }

  // Stores exactly sizeof(T) bytes, so the literal must have the type of the property: 0u is four
  // bytes, 0.0 eight.
  template <class T>
  void Shot(ZelPropertyID id, const T& value) {
    EXPECT_EQ(atCapture_->SetPropertyData(id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
  }
  // The same for the recipe. The tests expect it to win: a fine rotation of 7.0 set here turns a
  // picture that was shot with 0.0.
  template <class T>
  void Change(ZelPropertyID id, const T& value) {
    EXPECT_EQ(memory_->SetPropertyData(id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
  }
  CZelParseData& parse() { return *parse_; }

  RunValues values;
  ProgressTarget progress;
  ZelRef<CZelImageArray> images;

  // `rect` of the picture as it is shown; an empty one means all of it.
  ZelError Process(ZelRef<CZelImage>& output, tagZelSize size = {}, tagZelRect rect = {}, CZelImage* input = nullptr) {
    const CZelPropertyServer::Source source{stream_.get(), memory_.get(), nullptr, atCapture_.get(),
                                            nullptr,       parse_.get(),  nullptr};
    // Asks a server of its own for the size, since the one for the develop needs the rectangle in
    // its values first.
    if (rect.width == 0) {
      tagZelSize whole{};
      EXPECT_EQ(MakeZel<CZelPropertyServer>(source)->Get(prop::TrimmedSize, &whole), kZelError_None);
      rect = {0, 0, static_cast<int32_t>(whole.width), static_cast<int32_t>(whole.height)};
    }
    // Without a size the part is not scaled: {30, 50, 100, 70} gives 100 x 70. This needs the
    // rectangle from the step above.
    if (size.width == 0) size = {static_cast<uint32_t>(rect.width), static_cast<uint32_t>(rect.height)};
    uint32_t ratio = 0;
    EXPECT_EQ(ZelSelectProcessRatio(rect, size.width, &ratio, nullptr, false), kZelError_None);
    // Overwrites what a test put there: ratio, rectangle and sizes always follow from the
    // arguments, while sequence, level and source are the test's own.
    values.ratio = static_cast<kZelProcessRatio>(ratio);
    values.sourceRect = rect;
    values.outputSize = size;
    values.requestedSequenceType = values.sequenceType;
    // A new server for each call, made from the recipes and values as they are now.
    const auto server = MakeZel<CZelPropertyServer>(source, values);
    server->progress = progress;
    const auto develop = ZelCreateDevelopServer(server, nullptr);
    return develop ? develop->ProcessImage(input, output, nullptr, &images, 0) : kZelError_OutOfMemory;
  }

 private:
  ZelRef<CZelStream> stream_;
  ZelRef<CZelParseData> parse_ = MakeZel<CZelParseData>();
  ZelRef<CZelRecipe> memory_ = MakeZel<CZelRecipe>();
  ZelRef<CZelAtCaptureRecipe> atCapture_ = MakeZel<CZelAtCaptureRecipe>();
};

// In steps of 8 bits, over all three colours together.
struct Difference {
  int largest = 0;
  double mean = 0;
  double within3 = 0;  // share of the samples
};

// The picture's samples as 8 bits against B, G, R pixels.
template <class Expected>
Difference Compare(const CZelImage& image, Expected&& expected) {
  // `expected` is called with x, y and the colour: 0 is blue, 1 green, 2 red. The picture must
  // have pixels, as the sums are divided by their number.
  Difference difference;
  int64_t sum = 0, close = 0;
  for (uint32_t c = 0; c < 3; ++c) {
    const uint8_t* start = image.GetChannelPointerByCode(kZelChannel_Blue - c);
    for (uint32_t y = 0; y < image.height; ++y) {
      for (uint32_t x = 0; x < image.width; ++x) {
        // Going by the channel's pointer and the bytes per pixel serves separate planes and
        // interleaved samples alike.
        const uint8_t* at = start + size_t{y} * image.rowBytes + size_t{x} * image.GetBytesPerPixel();
        // Of 16 bits the high byte counts, which comes second in memory: 0x12FF is taken as 0x12,
        // not rounded up.
        const int sample = image.bitsPerSample == 8 ? *at : at[1];
        const int off = std::abs(sample - static_cast<int>(expected(x, y, c)));
        difference.largest = std::max(difference.largest, off);
        sum += off;
        close += off <= 3;
      }
    }
  }
  const double samples = 3.0 * image.width * image.height;
  difference.mean = static_cast<double>(sum) / samples;
  difference.within3 = static_cast<double>(close) / samples;
  return difference;
}

}  // namespace zel::test
