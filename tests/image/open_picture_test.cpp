/*
 * Opens JPEG, TIFF and embedded RAW pictures through the memory, stream and path entry points, and
 * checks the error, the kind, the size and the samples that come back. The files are built in
 * memory, so the expected samples follow from simple arithmetic. Open is the short way in: it sets
 * up callbacks for a single call and gathers the results. The other tests call the entry points
 * directly when they need a stream, a path or a holder used more than once.
 */
#include "image/open_picture.h"

#include <gtest/gtest.h>

#include "codec/jpeg_encoder/encoder.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "image/image.h"
#include "tests/support/lossless_frame.h"
#include "tests/support/photo_files.h"
#include "tests/support/sample_picture.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

using codec::DecodeRequest;
using Bytes = std::vector<uint8_t>;
using Image = ZelRef<CZelImage>;

constexpr DecodeRequest kAnyPicture{.sampleFormat = 1, .photometric = 2};

// A JPEG file with smooth colours: red grows to the right, green downwards.
Bytes GradientJpeg(uint32_t width, uint32_t height) {
  using namespace zel::codec;
  Bytes pixels(size_t{3} * width * height);
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      // A pixel's bytes lie blue, green, red: blue stays at 60 while the other two grow from 0 to
      // at most 254.
      uint8_t* pixel = pixels.data() + (size_t{y} * width + x) * 3;
      pixel[0] = 60;
      pixel[1] = static_cast<uint8_t>(y * 255 / height);
      pixel[2] = static_cast<uint8_t>(x * 255 / width);
    }
  }
  JpegImageDesc image;
  image.data = pixels.data();
  image.byteSize = pixels.size();
  EXPECT_EQ(JpegImageDescSetup(image, width, height, 3, 8), kCodecOk);
  // The encoder wants its calls in this order: create, set the size, write the rows, close.
  // Closing takes the encoder over, so it must not be used afterwards.
  JpegEncoder encoder;
  EXPECT_EQ(JpegEncoderCreateMemory(encoder), kCodecOk);
  EXPECT_EQ(JpegEncoderSetImageSize(encoder.get(), width, height), kCodecOk);
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), image, height), kCodecOk);
  Bytes file;
  EXPECT_EQ(JpegEncoderCloseGetBuffer(std::move(encoder), file), kCodecOk);
  return file;
}

struct Opened {
  ZelError error;
  Image image;
  uint32_t kind = 0;
};
// Makes a fresh callback holder for each call, so a progress function given to one call cannot
// reach the next. The context goes to the progress function as its second argument.
Opened Open(const Bytes& file, uint32_t reduction = 0, const DecodeRequest& request = kAnyPicture,
            ZelComplibProgress progress = nullptr, uint64_t context = 0) {
  ZelComplibCallbacks holder;
  ZelComplibInitDecodeCallback(holder, progress, context);
  Opened opened;
  opened.error =
      ZelComplibDecodeMemory(holder, file.data(), file.size(), reduction, request, opened.image, opened.kind);
  return opened;
}

TEST(OpenPicture, JpegFilesOpenAtEverySize) {
  const Bytes file = GradientJpeg(1280, 800);
  // A reduction halves both sides that many times: 3 turns 1280 by 800 into 160 by 100.
  for (const auto& [reduction, width, height] : {std::tuple{0u, 1280u, 800u}, {1u, 640u, 400u}, {3u, 160u, 100u}}) {
    const Opened opened = Open(file, reduction);
    ASSERT_EQ(opened.error, kZelError_None);
    EXPECT_EQ(opened.kind, 1u);
    ASSERT_EQ(opened.image->width, width);
    ASSERT_EQ(opened.image->height, height);
    // At three quarters of the width red is 255 * 3 / 4 = 191, and at a quarter of the height
    // green is 255 / 4 = 64. The tolerance of 4 leaves room for JPEG losses.
    const uint32_t x = width * 3 / 4, y = height / 4;
    // The row length in bytes serves as the step between rows of samples, which holds for one-byte
    // samples in separate planes.
    const auto at = [&, place = size_t{y} * opened.image->rowBytes + x](uint32_t code) {
      return opened.image->GetChannelPointerByCode(code)[place];
    };
    EXPECT_NEAR(at(6), 191, 4);
    EXPECT_NEAR(at(7), 64, 4);
    EXPECT_NEAR(at(8), 60, 4);
  }
}

Bytes Tiff(uint32_t width, uint32_t height, uint32_t bits) {
  test::TiffPictureOptions options;
  options.width = width;
  options.height = height;
  options.bits = bits;
  return test::TiffPicture(options).bytes;
}

TEST(OpenPicture, ReductionsBeyondTheOfferedSizesAreDoneOnce) {
  const auto tiff = Tiff(1280, 800, 8);
  // Were the reduction applied by the decoder and once more afterwards, the picture would shrink
  // to 20 by 12.
  const Opened opened = Open(tiff, 3);
  ASSERT_EQ(opened.error, kZelError_None);
  EXPECT_EQ(opened.kind, 16u);
  EXPECT_EQ(opened.image->width, 160u);
  EXPECT_EQ(opened.image->height, 100u);
  const Opened deep = Open(Tiff(32, 24, 16));
  ASSERT_EQ(deep.error, kZelError_None);
  // The kind tells the depth of a TIFF apart: 16 for eight bits, 17 for sixteen.
  EXPECT_EQ(deep.kind, 17u);
  EXPECT_EQ(deep.image->bitsPerSample, 16u);
}

TEST(OpenPicture, ThumbnailsAndSizesOfPhotosWithExif) {
  Bytes file = test::JpegPhoto().bytes;
  ZelComplibCallbacks holder;
  ZelComplibInitDecodeCallback(holder, nullptr, 0);
  const auto stream = ZelNewMemoryStream(file.size(), file.data());
  Image image;
  uint32_t kind = 0;
  ASSERT_EQ(ZelComplibDecodeStreamDetectKind(holder, stream.get(), kAnyPicture, image, kind), kZelError_None);
  EXPECT_EQ(kind, 1u);
  ASSERT_TRUE(image);
  ZelComplibImageInfo info;
  // The same stream was just read for the thumbnail and is not rewound here, so the call must find
  // the start by itself.
  ASSERT_EQ(ZelComplibReadImageInfo(stream.get(), 0, info), kZelError_None);
  EXPECT_EQ(info.width, 64u);
  EXPECT_EQ(info.height, 48u);
  EXPECT_EQ(info.components, 3u);
  // Without a thumbnail there is nothing to show, which is no error; its size cannot be told, which is one.
  file = GradientJpeg(64, 48);
  const auto plain = ZelNewMemoryStream(file.size(), file.data());
  // The image still holds the thumbnail from the first file, so the call has to empty it when it
  // finds none.
  ASSERT_EQ(ZelComplibDecodeStreamDetectKind(holder, plain.get(), kAnyPicture, image, kind), kZelError_None);
  EXPECT_FALSE(image);
  EXPECT_EQ(ZelComplibReadImageInfo(plain.get(), 1, info), kZelError_NotAnImage);
}

TEST(OpenPicture, DamagedTagsDoNotCostThePhoto) {
  const Bytes plain = GradientJpeg(64, 48);
  // Read as a little-endian offset, the second value is 0x12345678, far past the end of this small
  // segment.
  const uint8_t beyondTheEnd[4] = {0x78, 0x56, 0x34, 0x12}, nothing[4] = {};
  for (const uint8_t* nextIfd : {nothing, beyondTheEnd}) {
    // The length 42 is big-endian and counts its own two bytes but not the marker, so the segment
    // takes 44 bytes. The tags behind the Exif name are little-endian, as II says, and their first
    // directory starts at offset 8.
    Bytes segment{0xFF, 0xE1, 0, 42, 'E', 'x', 'i', 'f', 0, 0, 'I', 'I', 42, 0, 8, 0, 0, 0};
    // One directory entry: tag 0x0112, type 3, one value, which is 1. The four bytes added next
    // are the offset of the following directory, the part that gets damaged.
    segment.insert(segment.end(), {1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 1, 0, 0, 0});
    segment.insert(segment.end(), nextIfd, nextIfd + 4);
    // The parts so far make 18 + 14 + 4 = 36 bytes; zeros fill the segment up to its declared
    // length.
    segment.resize(2 + 42);
    Bytes file = plain;
    // The segment goes behind the two-byte marker that opens a JPEG file.
    file.insert(file.begin() + 2, segment.begin(), segment.end());
    const Opened opened = Open(file);
    ASSERT_EQ(opened.error, kZelError_None);
    EXPECT_EQ(opened.image->width, 64u);
  }
}

// A file is opened by its path a second time, beside the stream that holds it.
TEST(OpenPicture, FilesGiveThePictureOfTheirBytes) {
  const TemporaryFolder folder;
  const Bytes jpeg = GradientJpeg(320, 200), tiff = Tiff(320, 200, 8);
  for (const auto& [name, bytes] : {std::pair{"a.jpg", jpeg}, {"b.tif", tiff}}) {
    folder.Write(name, {bytes.begin(), bytes.end()});
    const std::u16string path = folder.wide(name);
    const auto stream =
        MakeZel<CZelWinFileStream>(path, CZelFileStream::Access::Read, CZelFileStream::Creation::OpenExisting);
    // The stream stays open to the end of the round, so decoding by path must manage while the
    // file is already in use.
    OpenScope open(*stream);
    ZelComplibCallbacks holder;
    ZelComplibInitDecodeCallback(holder, nullptr, 0);
    const Opened expected = Open(bytes);
    ASSERT_EQ(expected.error, kZelError_None);
    Image byStream, byPath;
    uint32_t kind = 0;
    ASSERT_EQ(ZelComplibDecodeStream(holder, stream.get(), 0, kAnyPicture, byStream, kind), kZelError_None);
    ASSERT_EQ(ZelComplibDecodeFile(holder, path, 0, kAnyPicture, byPath, kind), kZelError_None);
    EXPECT_EQ(kind, expected.kind);
    for (const Image& image : {byStream, byPath}) {
      for (uint32_t plane = 0; plane < 3; ++plane) {
        // Samples are compared and not just sizes, so the three ways in must decode alike.
        test::ExpectSamePicture(image->Samples<uint8_t>(plane), expected.image->Samples<uint8_t>(plane));
      }
    }
  }
}

// A RAW file's small picture: luma and colour differences in a lossless frame somewhere in the file.
TEST(OpenPicture, EmbeddedFramesComeOutAsTheirSamples) {
  // The first component, with 0x21, has two samples per unit and the others one, so a unit takes
  // four differences and covers two columns. A picture of 4 by 2 therefore has four units.
  test::FrameWriter writer(15, 4, 2, {0x21, 0x11, 0x11}, 1, 0);
  for (const int difference : {-384, 0, 616, -384}) writer.Difference(difference);  // from 16384: 16000, 17000, 16000
  // A difference of zero repeats the predicted value, so the remaining three units keep the levels
  // set by the first.
  for (int unit = 1; unit < 4; ++unit) {
    for (int sample = 0; sample < 4; ++sample) writer.Difference(0);
  }
  const Bytes frame = writer.Finish();
  // The filling in front makes sure that the frame is found by its offset and not at the start of
  // the file.
  Bytes file(100, 0x55);
  file.insert(file.end(), frame.begin(), frame.end());
  DecodeRequest request;
  request.mode = 4;
  request.frameOffset = 100;
  request.frameLength = frame.size();
  for (const bool whole : {false, true}) {
    request.wholeFrame = whole;
    const Opened opened = Open(file, 0, request);
    ASSERT_EQ(opened.error, kZelError_None);
    EXPECT_EQ(opened.kind, 6u);
    for (const auto& [plane, value] : {std::pair{0u, 16000}, {1u, 17000}, {2u, 16000}}) {
      for (int32_t y = 0; y < 2; ++y) {
        // The colour differences were stored at half the width, so reading four columns shows that
        // they were stretched to the luma's size.
        for (int32_t x = 0; x < 4; ++x) EXPECT_EQ(opened.image->Samples<uint16_t>(plane)[y][x], value);
      }
    }
  }
  // The tags may name another size than the frame, but none that so few bytes cannot fill.
  for (const auto& [side, error] : {std::pair{2u, kZelError_None}, {8000u, kZelError_NotAnImage}}) {
    request.outputWidth = request.outputHeight = side;
    const Opened opened = Open(file, 0, request);
    EXPECT_EQ(opened.error, error);
    // Without an image the side is compared with itself, so the refused size passes here and is
    // judged by its error alone.
    EXPECT_EQ(opened.image ? opened.image->width : side, side);
  }
  // The file is 100 + frame.size() bytes long, so this offset lies one byte past its end.
  request.frameOffset = 101 + frame.size();
  EXPECT_EQ(Open(file, 0, request).error, kZelError_NotAnImage);
}

TEST(OpenPicture, ProgressStopsTheCall) {
  const Bytes file = GradientJpeg(320, 200);
  // A nonzero answer ends the call and becomes its error: from 50 percent on this returns the
  // context, 3.
  const auto code = [](uint32_t percent, uint64_t wanted, uint32_t*) -> uint32_t { return percent >= 50 ? wanted : 0; };
  // Here the answer is 0 and the stop flag alone ends the call, which then reports
  // kZelError_Stopped.
  const auto cancel = [](uint32_t, uint64_t, uint32_t* stop) -> uint32_t { return *stop = 1, 0; };
  EXPECT_EQ(Open(file, 0, kAnyPicture, code, 3).error, 3);
  EXPECT_EQ(Open(file, 0, kAnyPicture, cancel).error, kZelError_Stopped);
}

TEST(OpenPicture, WhatIsNoPictureAnswers44) {
  // Half a JPEG file still has a sound header, but it must give an error and not a partly filled
  // picture.
  Bytes cut = GradientJpeg(320, 200);
  cut.resize(cut.size() / 2);
  EXPECT_EQ(Open(cut).error, kZelError_NotAnImage);
  EXPECT_EQ(Open(Bytes(100, 7)).error, kZelError_NotAnImage);
  EXPECT_EQ(Open({}).error, kZelError_NotAnImage);
  // Case does not matter, but the dot does: a bare "jpg" is a name without an extension and gives
  // 0.
  for (const auto& [name, kind] : {std::pair{u"A.JPG", 1u}, {u"b.tiff", 16u}, {u"c.Or2", 6u}, {u"jpg", 0u}}) {
    EXPECT_EQ(GetFileKindByExtension(name), kind);
  }
  ZelComplibCallbacks holder;
  Image image;
  uint32_t kind = 0;
  // For this extension the kind is answered although no such file exists, so success alone does
  // not mean that a picture came back. A missing JPEG file is an error.
  EXPECT_EQ(ZelComplibDecodeFile(holder, u"/nowhere/a.or2", 0, kAnyPicture, image, kind), kZelError_None);
  EXPECT_EQ(kind, 6u);
  EXPECT_EQ(ZelComplibDecodeFile(holder, u"/nowhere/a.jpg", 0, kAnyPicture, image, kind), kZelError_NotAnImage);
}

}  // namespace
