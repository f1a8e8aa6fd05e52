// The decoder of RAW data against an encoder, in one piece and in many.
#include "proc/raw/decode/lossless_mosaic.h"

#include <gtest/gtest.h>

#include "base/call_scope.h"
#include "codec/jpeg_decoder/decoder.h"
#include "proc/raw/decode/lossless_frame.h"
#include "proc/raw/decode/row_positions.h"
#include "tests/support/mosaic_frame.h"
#include "tests/support/sample_picture.h"

namespace zel {
namespace {

// Shifts 16-bit samples down to the wanted depth: for 14 bits 65535 becomes 16383, the largest
// value such a frame can carry.
std::vector<uint16_t> Photo(uint32_t width, uint32_t height, int bits) {
  const test::SamplePicture picture(static_cast<int32_t>(width), static_cast<int32_t>(height), 1);
  std::vector<uint16_t> samples = picture.Interleaved16();
  for (uint16_t& sample : samples) sample = static_cast<uint16_t>(sample >> (16 - bits));
  return samples;
}

// Compares as many samples as the list holds, so a list shorter than the picture checks its first
// rows. The shift is for frames of less than 14 bits, which are decoded to the 14-bit scale: a
// 12-bit 4095 is expected as 16380.
void ExpectMosaic(const CZelImage& image, uint32_t width, const std::vector<uint16_t>& samples, int shift) {
  const Plane<uint16_t> mosaic = image.Samples<uint16_t>(0);
  for (size_t i = 0; i < samples.size(); ++i) {
    const auto x = static_cast<int32_t>(i % width), y = static_cast<int32_t>(i / width);
    ASSERT_EQ(mosaic[y][x], samples[i] << shift) << x << ", " << y;
  }
}

// Sets the number of workers for one scope and puts the override back to 0 at its end, also when
// an assertion leaves the test early. The member is built before the constructor's body and
// destroyed after the destructor's, so the call scope spans both changes of the count.
struct Workers {
  explicit Workers(int32_t count) { SetWorkerCountOverride(count); }
  ~Workers() { SetWorkerCountOverride(0); }
  const CallScope call;  // the team stays together from picture to picture
};

TEST(LosslessMosaic, GivesTheSensorsSamplesBackForEveryFrameAndNumberOfWorkers) {
  constexpr uint32_t kWidth = 1200, kHeight = 300;
  for (const int precision : {12, 14}) {
    for (const uint32_t components : {2u, 4u}) {
      for (const bool sameCodes : {false, true}) {
        const auto samples = Photo(kWidth, kHeight, precision);
        // Eight streams come out of the three outer loops, and each is decoded with four team
        // sizes. The result may not depend on how the work was shared out.
        const auto stream = test::MosaicFrame(samples, kWidth, {precision, components, sameCodes});
        const LosslessFrame frame = ReadLosslessFrame(stream);
        for (const int32_t workers : {1, 3, 8, 16}) {
          SCOPED_TRACE(testing::Message() << precision << " bits, " << components << " components, " << workers);
          const Workers team(workers);
          MosaicRequest request;
          request.size = {kWidth, kHeight};
          // Parts of 5000 bytes are small against the frame, so it is cut into many. The search
          // for row positions must still find exactly one for each of the 300 rows.
          request.partBytes = 5000;
          EXPECT_EQ(FindRowPositions(frame, request.partBytes).size(), kHeight);
          ExpectMosaic(*DecodeLosslessMosaic(stream, request), kWidth, samples, 14 - precision);
        }
      }
    }
  }
}

TEST(LosslessMosaic, AgreesWithTheJpegDecoder) {
  constexpr uint32_t kWidth = 400, kHeight = 40;
  const auto stream = test::MosaicFrame(Photo(kWidth, kHeight, 14), kWidth);
  codec::JpegDecoder decoder;
  ASSERT_EQ(codec::JpegDecoderCreateFromMemory(stream.data(), static_cast<int64_t>(stream.size()), 0, decoder), 0);
  std::vector<uint16_t> samples(size_t{kWidth} * kHeight);
  // The general decoder sees the frame as 200 pixels of two 16-bit components, which is 400 mosaic
  // samples or 800 bytes a row. Written one after the other, the components are the mosaic's row.
  const codec::JpegImageDesc rows{
      kWidth / 2, kHeight, kWidth * 2, 32, 2, 16, reinterpret_cast<uint8_t*>(samples.data()), samples.size() * 2};
  ASSERT_EQ(codec::JpegDecodeLosslessFrame(decoder.get(), rows, kHeight), 0);
  // The request is empty here, so the size has to come from the frame itself.
  ExpectMosaic(*DecodeLosslessMosaic(stream, {}), kWidth, samples, 0);
}

TEST(LosslessMosaic, PutsStripsBesideEachOther) {
  constexpr uint32_t kWidth = 520, kHeight = 60;
  const auto wanted = Photo(kWidth, kHeight, 14);
  // Two strips of 172 columns and a last one of 176 make up the 520 of the picture.
  const MosaicSlices slices{2, 172, 176, 0};
  std::vector<uint16_t> stored;
  // Strips are stored one after the other, each from top to bottom. The sample at column 172 of
  // the first row is therefore number 172 * 60 = 10320 in the stream, which is row 19, column 440
  // of a frame 520 wide.
  for (const uint32_t start : {0u, 172u, 344u})
    for (uint32_t y = 0; y < kHeight; ++y)
      for (uint32_t x = start; x < start + (start == 344 ? 176 : 172); ++x) stored.push_back(wanted[y * kWidth + x]);
  // The frame's rows may have another length than the picture's: only the order of the samples counts.
  for (const uint32_t frameWidth : {kWidth, kWidth / 2, kWidth * 2}) {
    MosaicRequest request;
    request.size = {kWidth, kHeight};
    request.slices = slices;
    request.partBytes = 1000;
    ExpectMosaic(*DecodeLosslessMosaic(test::MosaicFrame(stored, frameWidth), request), kWidth, wanted, 0);
  }
  MosaicRequest tooWide;
  tooWide.size = {kWidth, kHeight};
  // These strips would be 65535 * 65535 + 65535 columns wide against the 520 asked for. The sum
  // has to be refused before samples are placed by it.
  tooWide.slices = {65535, 65535, 65535, 0};
  EXPECT_THROW(DecodeLosslessMosaic(test::MosaicFrame(stored, kWidth), tooWide), CZelException);
}

TEST(LosslessMosaic, DropsSamplesTooManyAndRefusesTooFew) {
  const auto samples = Photo(64, 20, 14);
  const auto stream = test::MosaicFrame(samples, 64);
  MosaicRequest request;
  // The stream holds 20 rows. One row more than that is an error, while a request for 10 rows gets
  // the first 640 samples and the rest is ignored.
  request.size = {64, 21};
  EXPECT_THROW(DecodeLosslessMosaic(stream, request), CZelException);
  request.size = {64, 10};
  ExpectMosaic(*DecodeLosslessMosaic(stream, request), 64, {samples.begin(), samples.begin() + 640}, 0);
}

TEST(LosslessMosaic, AnswersDamagedDataWithAPictureOrACode) {
  const Workers team(2);
  const auto good = test::MosaicFrame(Photo(128, 64, 14), 128);
  // Guarded turns an exception into its code, so that every kind of damage can be judged by a
  // number. A crash or a hang would show up as a failure of the whole test.
  const auto decode = [](const std::vector<uint8_t>& stream) {
    return Guarded([&]() -> ZelError {
      MosaicRequest request;
      request.size = {128, 64};
      request.partBytes = 500;
      DecodeLosslessMosaic(stream, request);
      return kZelError_None;
    });
  };
  ASSERT_EQ(decode(good), kZelError_None);
  // Cuts the stream at every 97th byte, from nothing at all up to 200 bytes before its end. With
  // so much missing, a picture is no longer an acceptable answer.
  for (size_t length = 0; length + 200 < good.size(); length += 97)
    EXPECT_EQ(static_cast<uint32_t>(decode({good.begin(), good.begin() + static_cast<ptrdiff_t>(length)})), 2u)
        << length;
  // One byte near the start is changed at a time, 390 streams in all. Some of these changes do no
  // harm or set the value that was there, so 0 is allowed as well as the two refusals.
  for (size_t at = 0; at < 130; ++at) {
    for (const uint8_t value : {0, 1, 255}) {
      auto bad = good;
      bad[at] = value;
      const auto code = static_cast<uint32_t>(decode(bad));
      EXPECT_TRUE(code == 0 || code == 2 || code == kZelError_NotAnImage) << at << ": " << code;
    }
  }
  auto overfull = good;
  // Sixteen bytes in a row are overwritten together. Unlike the single bytes above, this must be
  // refused, and with this one code.
  std::fill_n(overfull.begin() + 7, 16, uint8_t{17});
  EXPECT_EQ(static_cast<uint32_t>(decode(overfull)), 2u);
}

TEST(LosslessMosaic, StopsWhenAsked) {
  MosaicRequest request;
  // The callback asks for a stop by returning false, here from 50 percent on. The decoder must
  // then throw instead of handing out a half-filled picture.
  request.progress = [](double percent) { return percent < 50; };
  EXPECT_THROW(DecodeLosslessMosaic(test::MosaicFrame(Photo(64, 400, 14), 64), request), CZelException);
}

}  // namespace
}  // namespace zel
