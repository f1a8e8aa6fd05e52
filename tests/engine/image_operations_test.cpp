// Pictures as a host handles them: through handles and streams.
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <vector>

#include "core/memory_stream.h"
#include "engine/core.h"
#include "image/image.h"
#include "image/picture_operations.h"

using zel::HandleOf;
using zel::ObjectOf;

namespace {

CZelCore core;

// Releases the handle when the test ends.
class Held {
 public:
  Held() = default;
  // Takes over a reference that the caller already owns; nothing is counted up here.
  explicit Held(ZelHandle handle) : handle_(handle) {}
  // A copy would release the same reference a second time.
  Held(const Held&) = delete;
  ~Held() {
    if (handle_) ObjectOf(handle_)->Release();
  }
  // Lets a holder stand where a call expects an output handle. A handle that is already inside
  // would be overwritten without a Release, so pass an empty holder.
  ZelHandle* operator&() { return &handle_; }
  operator ZelHandle() const { return handle_; }

 private:
  ZelHandle handle_ = nullptr;
};

// Detach moves the reference out of the smart pointer and into the handle, which the caller has to
// release. The stream works directly on the vector, so the vector must outlive it and keep its
// size.
ZelHandle StreamOf(std::vector<uint8_t>& bytes) {
  return HandleOf(ZelNewMemoryStream(bytes.size(), bytes.data()).Detach());
}

TEST(ImageOperations, RowsOfEveryTypeComeBackAsTheyWentIn) {
  for (const auto& [type, pixel] : {std::pair{kZelImageType_RGB8, 3u},
                                    {kZelImageType_RGB16, 6u},
                                    {kZelImageType_BGR16, 6u},
                                    {kZelImageType_BGR8, 3u},
                                    {kZelImageType_Mono8, 1u},
                                    {kZelImageType_Mono16, 2u},
                                    {kZelImageType_Mosaic16, 2u}}) {
    for (const uint32_t padding : {0u, 10u}) {
      // Row lengths are in bytes: seven RGB8 pixels with padding make 7 * 3 + 10 = 31, so five
      // rows take 155.
      const uint32_t row = 7 * pixel + padding;
      // The output starts as 0xEE, so bytes that are not written show up in the comparison.
      std::vector<uint8_t> in(row * 5), out(in.size(), 0xEE);
      std::iota(in.begin(), in.end(), uint8_t{1});
      // The padding is zeroed because the output writes zeros there, whatever the input held.
      // Without this the final comparison would fail.
      for (uint32_t y = 0; y < 5; ++y) std::fill_n(in.begin() + y * row + 7 * pixel, padding, uint8_t{0});
      Held image, from(StreamOf(in)), to(StreamOf(out));
      ASSERT_EQ(core.CreateImage(type, from, {7, 5}, row, &image), kZelError_None);
      ZelImageInfo info;
      ASSERT_EQ(core.GetImageInfo(image, &info), kZelError_None);
      // Checks that the type was understood: for RGB8 it is 7 * 3 * 8 / 8 = 21 bytes per row.
      EXPECT_EQ(info.width * info.channels * info.bitsPerSample / 8, 7 * pixel);
      ASSERT_EQ(core.OutputImageToStream(image, type, row, to), kZelError_None);
      EXPECT_EQ(out, in) << type;
    }
  }
}

TEST(ImageOperations, ShortStreamsKeepWhatWasRead) {
  const struct {
    uint32_t rowLength, streamBytes;
    ZelError answer;
    int pixels;  // of 6 x 2 that come from the stream
  } cases[] = {{6, 10, kZelError_ShortRead, 10}, {16, 22, kZelError_None, 12}, {16, 21, kZelError_ShortRead, 6}};
  for (const auto& c : cases) {
    std::vector<uint8_t> in(c.streamBytes, 7);
    Held image, from(StreamOf(in));
    EXPECT_EQ(core.CreateImage(kZelImageType_Mono8, from, {6, 2}, c.rowLength, &image), c.answer) << c.streamBytes;
    // A picture is handed out even with kZelError_ShortRead, so the caller has to release it in
    // that case too.
    ASSERT_NE(static_cast<ZelHandle>(image), nullptr);
    const auto samples = zel::As<CZelImage>(ObjectOf(image))->Samples<uint8_t>(0);
    // Pixels that the stream did not supply are zero, not leftover memory.
    for (int i = 0; i < 12; ++i) EXPECT_EQ(samples[i / 6][i % 6], i < c.pixels ? 7 : 0) << c.streamBytes << ": " << i;
  }
}

TEST(ImageOperations, PicturesWithoutPixelsAnswerACode) {
  Held empty;
  EXPECT_EQ(core.CreateEmptyImage(nullptr, {4, 4}, &empty), kZelError_NullPointer);
  for (const uint32_t order : {kZelPixelOrder_Planar, kZelPixelOrder_Interleaved}) {
    const auto destination = CZelImage::Create({4, 4}, kZelColorModel_None, order, true, 8);
    // The source exists as an object but has no pixels. The merge has to answer with an error for
    // both pixel orders and not read from it.
    EXPECT_EQ(zel::MergeImage(*CZelImage::CreateNull(), {0, 0, 2, 2}, *destination, {}), kZelError_NullPointer);
  }
}

TEST(ImageOperations, WithoutAStreamAPictureIsPlanar) {
  Held black;
  // With no stream there are no rows to describe, so the row length may be 0. The type still
  // decides the color model, but the pixels are kept in planes.
  ASSERT_EQ(core.CreateImage(kZelImageType_BGR8BottomUp, nullptr, {6, 2}, 0, &black), kZelError_None);
  ZelImageDetail detail;
  ASSERT_EQ(core.GetImageDetailInformation(black, &detail), kZelError_None);
  EXPECT_EQ(detail.colorModel, kZelColorModel_BGR);
  EXPECT_EQ(detail.pixelOrder, kZelPixelOrder_Planar);
  EXPECT_EQ(detail.headerWord, 0xFFFFFFFF);
}

TEST(ImageOperations, MergingCutsAndExchangesChannels) {
  struct Case {
    uint32_t fromModel, fromOrder, fromBits, toModel, toOrder, toBits;
    ZelError answer;
  };
  constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kPixels = kZelPixelOrder_Interleaved;
  for (const Case& c : {Case{2, kPlanar, 16, 3, kPlanar, 16, kZelError_None},
                        {3, kPlanar, 16, 2, kPixels, 8, kZelError_None},
                        {2, kPixels, 8, 2, kPixels, 8, kZelError_None},
                        {2, kPixels, 8, 3, kPixels, 8, kZelError_None},
                        {2, kPlanar, 8, 2, kPlanar, 16, kZelError_OutOfMemory},
                        {12, kPlanar, 8, 12, kPlanar, 8, kZelError_None},
                        {12, kPlanar, 8, 12, kPlanar, 16, kZelError_NotSupported},
                        {1, kPlanar, 8, 1, kPlanar, 8, kZelError_NotSupported},
                        {1, kPlanar, 16, 12, kPlanar, 16, kZelError_NullPointer}}) {
    const auto from = CZelImage::Create({8, 6}, c.fromModel, c.fromOrder, true, c.fromBits);
    const auto to = CZelImage::Create({10, 5}, c.toModel, c.toOrder, true, c.toBits);
    // The arguments are a corner and a size: 7 x 5 pixels from 1, 1 here, and 8 x 5 from 2, 0 in
    // the target. Merge coordinates count from these corners.
    from->SetValidRect(1, 1, 7, 5);
    to->SetValidRect(2, 0, 8, 5);
    uint8_t* red = from->channels == 1 ? from->planes[0] : from->GetChannelPointerByCode(kZelChannel_Red);
    // Marks the last byte of the sample, on a little-endian machine the high one of 16 bits. The
    // value 99 therefore survives when the target has 8 bits.
    red[3 * from->rowBytes + 4 * from->GetBytesPerPixel() + c.fromBits / 8 - 1] = 99;  // 3, 2 in the valid rectangle
    // The oversized rectangle is cut to what both sides offer. The source has 5 x 4 pixels left
    // from 2, 1 and the target 3 x 2 from 5, 3, so 3 x 2 are merged.
    EXPECT_EQ(core.MergeImage(HandleOf(from.get()), {2, 1, 100, 100}, HandleOf(to.get()), {5, 3}), c.answer);
    if (c.answer != kZelError_None) continue;
    red = to->channels == 1 ? to->planes[0] : to->GetChannelPointerByCode(kZelChannel_Red);
    // The marked pixel lies 1, 1 inside the source rectangle. In the target that is 5 + 1, 3 + 1
    // in the valid rectangle, so column 2 + 6 = 8 and row 4. Red is looked up by its code, since
    // the channel order may differ.
    EXPECT_EQ(red[4 * to->rowBytes + 8 * to->GetBytesPerPixel() + c.toBits / 8 - 1], 99)
        << c.fromModel << " " << c.toModel;
  }
  const auto image = CZelImage::Create({8, 6}, 2, kPlanar, true, 8),
             other = CZelImage::Create({8, 6}, 2, kPlanar, true, 8);
  // Too large a size is cut, but a start outside the picture is refused. In a picture 8 wide the
  // columns are 0 to 7, so 8 is already outside.
  for (const auto& [rect, point] : {std::pair{tagZelRect{8, 0, 1, 1}, tagZelPoint{0, 0}},
                                    {{-1, 0, 5, 5}, {0, 0}},
                                    {{0, 0, 5, 5}, {9, 0}},
                                    {{0, 0, 5, 5}, {0, -1}}})
    EXPECT_EQ(core.MergeImage(HandleOf(image.get()), rect, HandleOf(other.get()), point), kZelError_NullPointer);
}

TEST(ImageOperations, FailuresAnswerWithoutAPicture) {
  const auto image = CZelImage::Create({20, 10}, 2, kZelPixelOrder_Planar, true, 8);
  const ZelHandle handle = HandleOf(image.get());
  Held none, stream(HandleOf(ZelNewMemoryStream(0).Detach()));
  // The picture is 20 wide, so a part that starts at column 20 holds no pixel.
  EXPECT_EQ(core.PartialImage(handle, {20, 0, 5, 5}, &none), kZelError_OutOfMemory);
  EXPECT_EQ(core.CopyImage(handle, 16, &none), kZelError_OutOfMemory);
  EXPECT_EQ(core.ResizeImage(handle, {0, 5}, 0, &none), kZelError_OutOfMemory);
  EXPECT_EQ(core.RotateImage(handle, 0, NAN, 0, nullptr, &none), kZelError_NullPointer);
  // A stream is a valid handle of the wrong kind. The answer names that and not the missing
  // output.
  EXPECT_EQ(core.GetImageInfo(stream, nullptr), kZelError_NotSupported);
  EXPECT_EQ(core.ConvertImagePixelOrder(nullptr, kZelPixelOrder_Planar, 0), kZelError_None);  // nothing to do
  EXPECT_EQ(core.Serialize(handle, stream), kZelError_None);
  EXPECT_EQ(core.Serialize(stream, stream), kZelError_NotSupported);
}

}  // namespace
