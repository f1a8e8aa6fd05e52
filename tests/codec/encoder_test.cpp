/*
 * Checks the JPEG encoder at two levels. Whole pictures go through Describe and Encode, and the
 * stream is then decoded by libjpeg-turbo, compared with a stream made another way, or taken apart
 * by Segment. Below that, the steps are tested alone: joining bit strings, fetching pixels, the
 * forward transform and the quantisation, each against a simple calculation in the test or against
 * the plain kernels. The choice of plain kernels and the number of workers are switches outside
 * the encoder, so tests that change them must put them back for those that follow.
 */
#include "codec/jpeg_encoder/encoder.h"

#include <gtest/gtest.h>
#include <turbojpeg.h>

#include <cmath>
#include <cstring>
#include <random>

#include "base/parallel.h"
#include "codec/jpeg_encoder/bit_output.h"
#include "codec/jpeg_encoder/encoder_kernels.h"
#include "codec/jpeg_encoder/entropy_coder_body.h"
#include "codec/jpeg_encoder/pixel_fetch.h"
#include "codec/zigzag.h"
#include "tests/support/sample_picture.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;

// Describes rows without padding, 8 bits to a sample. The result points into pixels, which must
// therefore outlive it and keep its size.
JpegImageDesc Describe(Bytes& pixels, uint32_t width, uint32_t height, uint32_t components = 3) {
  JpegImageDesc desc;
  desc.width = width;
  desc.height = height;
  desc.stride = width * components;
  desc.bitsPerPixel = 8 * components;
  desc.components = components;
  desc.bitsPerSample = 8;
  desc.data = pixels.data();
  desc.byteSize = pixels.size();
  return desc;
}

struct Settings {
  uint32_t sampling = kJpegDefaultSampling;
  uint32_t quality = kJpegDefaultQuality;
  uint32_t band = 0;  // rows of one call; 0: all
  uint16_t restart = 0;
  uint32_t features = ~0U;
  uint32_t averaging = 0;
};

// All settings and the size come before the first rows, since the header depends on them. The
// bands then follow from top to bottom, the last one with the rows that are left, and closing
// takes the encoder over and gives back the stream.
Bytes Encode(const JpegImageDesc& image, const Settings& settings) {
  JpegEncoder encoder;
  EXPECT_EQ(JpegEncoderCreateMemory(encoder), kCodecOk);
  EXPECT_EQ(JpegEncoderSetSampling(encoder.get(), settings.sampling), kCodecOk);
  EXPECT_EQ(JpegEncoderSetQuality(encoder.get(), settings.quality), kCodecOk);
  EXPECT_EQ(JpegEncoderSetRestartInterval(encoder.get(), settings.restart), kCodecOk);
  EXPECT_EQ(JpegEncoderSetCpuFeatures(encoder.get(), settings.features), kCodecOk);
  EXPECT_EQ(JpegEncoderSetSmoothDownsampling(encoder.get(), settings.averaging), kCodecOk);
  EXPECT_EQ(JpegEncoderSetImageSize(encoder.get(), image.width, image.height), kCodecOk);
  const uint32_t band = settings.band ? settings.band : image.height;
  for (uint32_t y = 0; y < image.height; y += band) {
    const uint32_t rows = std::min(band, image.height - y);
    EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), image.Band(y, rows), rows), kCodecOk);
  }
  Bytes stream;
  EXPECT_EQ(JpegEncoderCloseGetBuffer(std::move(encoder), stream), kCodecOk);
  return stream;
}

// Decodes with the library that everybody uses; a warning counts as a failure.
Bytes Decode(const Bytes& stream, uint32_t width, uint32_t height) {
  tjhandle decoder = tjInitDecompress();
  int w = 0, h = 0, sampling = 0, space = 0;
  EXPECT_EQ(tjDecompressHeader3(decoder, stream.data(), stream.size(), &w, &h, &sampling, &space), 0);
  EXPECT_EQ(w, static_cast<int>(width));
  EXPECT_EQ(h, static_cast<int>(height));
  Bytes pixels(size_t{width} * height * 3);
  EXPECT_EQ(tjDecompress2(decoder, stream.data(), stream.size(), pixels.data(), w, 0, h, TJPF_BGR, TJFLAG_ACCURATEDCT),
            0)
      << tjGetErrorStr2(decoder);
  tjDestroy(decoder);
  return pixels;
}

double Psnr(const Bytes& a, const Bytes& b) {
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += (a[i] - b[i]) * (a[i] - b[i]);
  // Equal pictures would divide by zero, so the sum is at least 1e-9. For scale: an error of 1 in
  // every byte gives 48.1 dB. Both pictures must have the same size.
  return 10 * std::log10(255.0 * 255.0 * static_cast<double>(a.size()) / std::max(sum, 1e-9));
}

// The payload of the first segment with this marker.
Bytes Segment(const Bytes& stream, uint8_t marker) {
  // Starts behind the two bytes of the start marker and goes from segment to segment. A length
  // counts its own two bytes, so the payload ends, and the next marker stands, at + 2 + length.
  // Coded data has no lengths to follow, so this serves only for segments in front of it.
  for (size_t at = 2; at + 4 <= stream.size() && stream[at] == 0xFF;) {
    const size_t length = size_t{stream[at + 2]} << 8 | stream[at + 3];
    if (stream[at + 1] == marker) return {stream.begin() + at + 4, stream.begin() + at + 2 + length};
    at += 2 + length;
  }
  return {};
}

// Holds the plain kernels for one scope. The destructor also runs when an ASSERT leaves the test
// early, so later tests get the usual ones again.
struct PlainKernels {
  PlainKernels() { UsePlainEncoderKernels(true); }
  ~PlainKernels() { UsePlainEncoderKernels(false); }
};
// Likewise for the number of workers; 0 takes the override back.
struct Workers {
  explicit Workers(int32_t count) { SetWorkerCountOverride(count); }
  ~Workers() { SetWorkerCountOverride(0); }
};

TEST(JpegEncoder, OtherDecodersSeeThePicture) {
  Bytes pixels(1001 * 667 * 3);
  for (uint32_t y = 0; y < 667; ++y) {
    for (uint32_t x = 0; x < 1001; ++x) {
      uint8_t* p = &pixels[(y * 1001 + x) * 3];
      p[0] = static_cast<uint8_t>(x * 255 / 1000), p[1] = static_cast<uint8_t>(y * 255 / 666),
      p[2] = static_cast<uint8_t>((x + y) * 255 / 1666);
    }
  }
  const JpegImageDesc image = Describe(pixels, 1001, 667);
  // Two hex digits stand for each component, its factors in both directions. 0x221111 gives the
  // first component four blocks in an MCU and the others one each.
  for (const uint32_t sampling : {0x111111U, 0x211111U, 0x221111U, 0x121111U, 0x411111U}) {
    for (const auto& [quality, least] : {std::pair{100U, 38.0}, {75U, 32.0}, {19U, 25.0}}) {
      const Bytes stream = Encode(image, {.sampling = sampling, .quality = quality});
      EXPECT_GT(Psnr(Decode(stream, 1001, 667), pixels), least) << std::hex << sampling << " " << std::dec << quality;
    }
  }
  EXPECT_GT(Psnr(Decode(Encode(image, {.averaging = 1}), 1001, 667), pixels), 36);
  EXPECT_GT(Psnr(Decode(Encode(image, {.features = 0}), 1001, 667), pixels), 36);
}

TEST(JpegEncoder, TablesAreThoseOfTheCommonQualityScale) {
  Bytes pixels(16 * 16 * 3, 100);
  const JpegImageDesc image = Describe(pixels, 16, 16);
  for (const int quality : {1, 19, 50, 75, 90, 96, 100}) {
    const Bytes stream = Encode(image, {.quality = static_cast<uint32_t>(quality)});
    tjhandle compressor = tjInitCompress();
    uint8_t* other = nullptr;
    unsigned long size = 0;
    ASSERT_EQ(tjCompress2(compressor, pixels.data(), 16, 0, 16, TJPF_BGR, &other, &size, TJSAMP_420, quality, 0), 0);
    const Bytes theirs(other, other + size);
    tjFree(other);
    tjDestroy(compressor);
    const Bytes ours = Segment(stream, 0xDB), first = Segment(theirs, 0xDB);  // theirs has one table in each segment
    // Two tables of 64 steps, each behind one byte that names it: 2 * 65 = 130. Only the first is
    // compared, as Segment stops at the first one of theirs.
    ASSERT_EQ(ours.size(), 130U);
    EXPECT_TRUE(std::equal(first.begin(), first.end(), ours.begin())) << quality;
    // The usual Huffman tables in one segment: each has a byte for its name, 16 counts and its
    // symbols, 12 for DC and 162 for AC. That makes 2 * 29 + 2 * 179 = 416.
    EXPECT_EQ(Segment(stream, 0xC4).size(), 416U);
  }
}

TEST(JpegEncoder, FullColoursKeepTheirSign) {
  for (const uint32_t colour : {0xFF0000U, 0x00FF00U, 0x0000FFU, 0xFFFFFFU, 0x000000U, 0xFFFF00U, 0x00FFFFU}) {
    Bytes pixels(64 * 64 * 3);
    // The lowest byte of the colour comes first, so 0xFF0000 is pure red in B G R order. Such
    // colours drive the chroma to the ends of its range, where a value that wrapped round would
    // come out as the opposite colour.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint8_t>(colour >> (8 * (i % 3)));
    const JpegImageDesc image = Describe(pixels, 64, 64);
    for (const bool plain : {false, true}) {
      UsePlainEncoderKernels(plain);
      const Bytes decoded = Decode(Encode(image, {.sampling = 0x211111, .quality = 100}), 64, 64);
      for (size_t i = 0; i < pixels.size(); ++i) ASSERT_NEAR(decoded[i], pixels[i], 3) << std::hex << colour;
    }
    UsePlainEncoderKernels(false);
  }
}

TEST(JpegEncoder, BytesDependOnNeitherBandsNorWorkersNorProcessor) {
  test::SamplePicture source(40, 40);
  const Bytes all = source.Interleaved8();
  for (uint32_t width = 1; width <= 40; width += 3) {
    for (uint32_t height = 1; height <= 40; ++height) {
      Bytes pixels;
      // Cuts the upper left corner out of the 40 x 40 picture, whose rows have 120 bytes. Widths
      // go in steps of 3 and heights one by one, so the edge cuts the MCUs in many ways.
      for (uint32_t y = 0; y < height; ++y) pixels.insert(pixels.end(), &all[y * 120], &all[y * 120] + 3 * width);
      const JpegImageDesc image = Describe(pixels, width, height);
      const Settings settings{.sampling = height % 2 ? 0x211111U : 0x221111U, .quality = 95};
      const Bytes stream = Encode(image, settings);
      Decode(stream, width, height);
      Settings bands = settings;
      // 16 rows are whole rows of MCUs for both samplings, so only the last band can end inside
      // one.
      bands.band = 16;
      ASSERT_EQ(Encode(image, bands), stream) << width << " x " << height;
      // Lasts until the end of this round, so the next one starts with the usual kernels again.
      PlainKernels plain;
      ASSERT_EQ(Encode(image, settings), stream) << width << " x " << height;
    }
  }
  test::SamplePicture large(2000, 1500);
  Bytes pixels = large.Interleaved8();
  const JpegImageDesc image = Describe(pixels, 2000, 1500);
  for (const Settings settings :
       {Settings{.sampling = 0x211111}, {.sampling = 0x221111, .quality = 98}, {.sampling = 0x111111}}) {
    Bytes one;
    {
      // The braces end this override before the next one begins. Otherwise its destructor would
      // run later and undo the wrong one.
      Workers workers(1);
      one = Encode(image, settings);
    }
    Decode(one, 2000, 1500);
    for (const int32_t count : {2, 8}) {
      Workers workers(count);
      ASSERT_EQ(Encode(image, settings), one);
      Settings bands = settings;
      // 496 is 31 * 16, so 1500 rows make three such bands and a last one of 12.
      bands.band = 496;
      ASSERT_EQ(Encode(image, bands), one);
    }
  }
}

// Parts of different workers, some of them shorter than a byte, many full of ones.
TEST(JpegEncoder, JoinedPartsAreOneStringOfBits) {
  std::mt19937 random(5);
  for (int round = 0; round < 300; ++round) {
    JpegOutput output;
    ASSERT_EQ(CodecIoOpenWrite(output.io), kCodecOk);
    std::vector<BitString> parts(1 + random() % 40);
    std::string all;
    for (BitString& part : parts) {
      // Kind 0 has 0 to 7 bits and may be empty, kind 1 fewer than 30, the others up to 2999. Kind
      // 2 is all ones, and elsewhere 15 of 16 bits are. Bytes of 0xFF therefore often arise across
      // the seam of two parts, where neither part alone could see them.
      const uint32_t kind = random() % 4, length = kind == 0 ? random() % 8 : random() % (kind == 1 ? 30 : 3000);
      BitSink& sink = part.Reserve(length / 8 + 1);
      for (uint32_t i = 0; i < length; ++i) {
        const uint32_t bit = kind == 2 || random() % 16 != 0;
        body::Put(sink, bit, 1);
        body::Store(sink);
        all += bit ? '1' : '0';
      }
    }
    ASSERT_EQ(JpegPutBitStrings(output, std::move(parts)), kCodecOk);
    ASSERT_EQ(JpegFlushBits(output), kCodecOk);
    ASSERT_EQ(JpegFlushOutput(output), kCodecOk);
    // The last byte is filled up with ones, so 13 bits become 16.
    all.resize((all.size() + 7) / 8 * 8, '1');
    Bytes expected;
    for (size_t at = 0; at < all.size(); at += 8) {
      expected.push_back(static_cast<uint8_t>(std::stoi(all.substr(at, 8), nullptr, 2)));
      // JPEG puts a zero behind each 0xFF in coded data, so that it is not taken for a marker.
      // That holds for the padded byte as well: seven ones at the end become 0xFF and 0.
      if (expected.back() == 0xFF) expected.push_back(0);
    }
    ASSERT_EQ(output.io.written, expected) << round;
  }
}

TEST(JpegEncoder, RestartMarkersCycleAndChangeNoPixel) {
  test::SamplePicture source(160, 64);
  Bytes pixels = source.Interleaved8();
  const JpegImageDesc image = Describe(pixels, 160, 64);  // 40 MCUs
  const Bytes with = Encode(image, {.restart = 2});
  Bytes markers;
  for (size_t i = 0; i + 1 < with.size(); ++i) {
    // Coded data has a zero behind each 0xFF, so these pairs are real markers there. Their numbers
    // go from 0xD0 to 0xD7 and then start again.
    if (with[i] == 0xFF && with[i + 1] >= 0xD0 && with[i + 1] <= 0xD7) markers.push_back(with[i + 1]);
  }
  ASSERT_EQ(markers.size(), 20U);
  for (size_t i = 0; i < markers.size(); ++i) EXPECT_EQ(markers[i], 0xD0 + i % 8);
  EXPECT_EQ(Segment(with, 0xDD), (Bytes{0, 2}));
  EXPECT_EQ(Decode(with, 160, 64), Decode(Encode(image, {}), 160, 64));
}

TEST(JpegEncoder, AnUnknownHeightFollowsTheScan) {
  Bytes pixels(24 * 40 * 3, 77);
  JpegImageDesc image = Describe(pixels, 24, 40);
  // 0 says that the height is not known yet; the 40 rows are counted while they are written.
  image.height = 0;
  JpegEncoder encoder;
  ASSERT_EQ(JpegEncoderCreateMemory(encoder), kCodecOk);
  ASSERT_EQ(JpegEncoderWriteRows(encoder.get(), image, 40), kCodecOk);
  Bytes stream;
  ASSERT_EQ(JpegEncoderCloseGetBuffer(std::move(encoder), stream), kCodecOk);
  // Behind the bits per sample come two bytes for the lines, and this is the lower one. The count
  // follows the scan in its own segment, right in front of the end marker.
  EXPECT_EQ(Segment(stream, 0xC0)[2], 0);
  EXPECT_EQ(Bytes(stream.end() - 8, stream.end()), (Bytes{0xFF, 0xDC, 0, 4, 0, 40, 0xFF, 0xD9}));
}

TEST(JpegEncoder, RefusesWhatNoStreamCanHold) {
  Bytes pixels(70000 * 3);
  JpegEncoder encoder;
  ASSERT_EQ(JpegEncoderCreateMemory(encoder), kCodecOk);
  // JPEG allows factors up to 4 and ten blocks in an MCU. The first two values have 19 and 18
  // blocks, the third and the last have a factor of 5, and in the fourth 3 stands beside 2, which
  // does not divide it.
  for (const uint32_t sampling : {0x44111111U, 0x441111U, 0x511111U, 0x322111U, 0x15111111U}) {
    EXPECT_EQ(JpegEncoderSetSampling(encoder.get(), sampling), kCodecBadParameter) << std::hex << sampling;
  }
  EXPECT_EQ(JpegEncoderSetQuality(encoder.get(), 0), kCodecBadParameter);
  EXPECT_EQ(JpegEncoderSetQuality(encoder.get(), 101), kCodecBadParameter);
  // The header has 16 bits for each side, so 65535 is the most. These refusals do not stick: the
  // same encoder goes on to give each later call its own answer.
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), Describe(pixels, 70000, 1), 1), kCodecBadParameter);
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), Describe(pixels, 1, 70000), 70000), kCodecBadParameter);
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), Describe(pixels, 100, 10), 0), kCodecBadParameter);
  JpegImageDesc deep = Describe(pixels, 100, 10);
  deep.bitsPerSample = 16;
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), deep, 10), kCodecNotSupported);
  deep = Describe(pixels, 100, 10);
  deep.components = 5;
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), deep, 10), kCodecBadParameter);
  EXPECT_EQ(JpegEncoderSetQuality(nullptr, 50), kCodecBadHandle);
  // Four components need a fourth factor; the failure sticks, and no second attempt scales the tables again.
  deep.components = 4;
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), deep, 1), kCodecBadSampling);
  EXPECT_EQ(JpegEncoderWriteRows(encoder.get(), deep, 1), kCodecWrongState);
}

// Anything else would ring inside the picture. The first of two components has 2 x 2 blocks, the second one block of
// every other pixel.
TEST(PixelFetch, MirrorsBlocksThatTheEdgeCutsAndFillsThoseBeyondItWithOneMean) {
  // Runs forwards and then backwards, with the last sample twice: for a count of 3 the indices 0
  // to 7 become 0 1 2 2 1 0 0 1.
  const auto mirrored = [](uint32_t i, uint32_t count) {
    return std::min(i % (2 * count), 2 * count - 1 - i % (2 * count));
  };
  // The third value is what each sample of a block wholly outside the picture must have. With 4 x
  // 16 those are the two blocks on the right, with 16 x 5 the two below.
  for (const auto& [width, height, beyond] : {std::tuple{4u, 16u, 13}, {4u, 11u, 13}, {16u, 5u, 50}, {3u, 2u, 4}}) {
    Bytes pixels;
    // ~0u acts as -1 in unsigned arithmetic, so the second component is the first one mirrored at
    // 128. Once 128 is taken off, the samples are 4x + 2y and its negative.
    for (uint32_t i = 0; i < width * height; ++i)
      for (const uint32_t sign : {1u, ~0u})
        pixels.push_back(static_cast<uint8_t>(128 + sign * (4 * (i % width) + 2 * (i / width))));
    const McuJob job{.pixels = pixels.data(),
                     .stride = 2 * width,
                     .width = width,
                     .rows = height,
                     .components = 2,
                     .h = {2, 1},
                     .v = {2, 1},
                     .h_max = 2,
                     .v_max = 2,
                     .blocks = 5};
    int16_t blocks[5 * 64];
    FetchMcuPlain(job, 0, 0, blocks);
    for (uint32_t i = 0; i < 5 * 64; ++i) {
      // Blocks 0 to 3 are the four of the first component, from left to right and then down. Block
      // 4 starts at the corner again and takes every other pixel.
      const uint32_t block = i / 64, step = block == 4 ? 2 : 1, left = block % 4 % 2 * 8, top = block % 4 / 2 * 8;
      int expected = beyond;
      if (left < width && top < height) {
        // The number of samples is rounded up: with a step of 2, a width of 3 still gives two
        // samples, at x = 0 and 2.
        const uint32_t x = left + step * mirrored(i % 8, (width - left + step - 1) / step);
        const uint32_t y = top + step * mirrored(i % 64 / 8, (height - top + step - 1) / step);
        expected = static_cast<int>(4 * x + 2 * y) * (block == 4 ? -1 : 1);
      }
      ASSERT_EQ(blocks[i], expected) << width << " x " << height << ", block " << block << ", sample " << i % 64;
    }
  }
}

TEST(ForwardTransform, StaysCloseToTheExactOne) {
  std::mt19937 random(7);
  for (int round = 0; round < 200; ++round) {
    int16_t block[64];
    for (int16_t& sample : block) {
      const int range = round % 3 == 0 ? 1 : 128;  // flat, noisy, and only the two ends
      sample = round % 3 == 2 ? (random() % 2 ? 127 : -128) : static_cast<int16_t>(random() % (2 * range) - range);
    }
    double exact[64];
    for (int v = 0; v < 8; ++v) {
      for (int u = 0; u < 8; ++u) {
        double sum = 0;
        for (int y = 0; y < 8; ++y) {
          for (int x = 0; x < 8; ++x) {
            sum += block[8 * y + x] * std::cos((2 * x + 1) * u * M_PI / 16) * std::cos((2 * y + 1) * v * M_PI / 16);
          }
        }
        // This is 8 times the usual transform, whose factor is 1/4, because the kernels leave
        // their results at that scale. The limits of 7 and 3 below are therefore less than one
        // whole coefficient.
        exact[8 * v + u] = 2 * sum * (u ? 1 : M_SQRT1_2) * (v ? 1 : M_SQRT1_2);
      }
    }
    int16_t scalar[64], vector[64];
    // The transforms work in place, so each gets its own copy.
    std::memcpy(scalar, block, sizeof block);
    std::memcpy(vector, block, sizeof block);
    ForwardDct(scalar);
    ForwardDctVector(vector);
    for (int i = 0; i < 64; ++i) {
      ASSERT_NEAR(scalar[i], exact[i], 7);
      ASSERT_NEAR(vector[i], exact[i], 3);
    }
  }
}

TEST(ForwardTransform, FastFormEqualsThePlainOne) {
  if (!FastEncoderKernels()) GTEST_SKIP();
  std::mt19937 random(9);
  for (int round = 0; round < 500; ++round) {
    alignas(32) int16_t fast[5 * 64], plain[5 * 64];
    for (int16_t& sample : fast) {
      // Chroma reaches +128; whole rows of it are the hard case.
      sample = round % 4 == 0   ? 128
               : round % 4 == 1 ? (random() % 2 ? 128 : -127)
                                : static_cast<int16_t>(random() % 256 - 127);
    }
    if (round % 4 == 0) {
      // The bits of round / 4 choose the rows that are all 128, and rows 6 and 7 share the bits of
      // rows 0 and 1. In round 20 that number is 5, so rows 0, 2 and 6 are full and the rest are
      // nearly flat. 125 such rounds go through all 64 patterns.
      for (int i = 0; i < 5 * 64; ++i)
        fast[i] = (round >> 2 >> (i % 64 / 8 % 6)) & 1 ? 128 : static_cast<int16_t>(random() % 3);
    }
    std::memcpy(plain, fast, sizeof fast);
    std::array<uint8_t, 64> table;
    // Steps of 1 keep the values as large as they can get; the other rounds mix steps from 1 to
    // 255.
    for (uint8_t& step : table) step = static_cast<uint8_t>(round % 2 ? 1 : 1 + random() % 255);
    const QuantSteps steps = QuantSteps::From(table);
    CodedBlock coded_fast[5], coded_plain[5];
    ASSERT_TRUE(TransformBlocksFast(fast, 5, steps, coded_fast));
    TransformBlocksPlain(plain, 5, steps, true, coded_plain);
    // The coefficients left in the blocks must agree as well, not only what is coded from them.
    ASSERT_EQ(std::memcmp(fast, plain, sizeof fast), 0) << round;
    for (int b = 0; b < 5; ++b) {
      ASSERT_EQ(coded_fast[b].values, coded_plain[b].values);
      ASSERT_EQ(coded_fast[b].non_zero, coded_plain[b].non_zero);
    }
  }
}

TEST(Quantisation, EqualsTheDivision) {
  for (uint32_t q = 1; q <= 255; ++q) {
    std::array<uint8_t, 64> table;
    table.fill(static_cast<uint8_t>(q));
    const QuantSteps steps = QuantSteps::From(table);
    // Coefficients come 8 times too large, so the divisor is 8q, and adding 4q rounds halves up:
    // for q = 3, 12 becomes 24 / 24 = 1 and 11 becomes 0. The range covers 8192, the DC value of a
    // block that is all -128, without its sign. All entries are alike, so position 5 stands for
    // any other.
    for (uint32_t c = 0; c < 8200; ++c) ASSERT_EQ(steps.Quotient(c, 5), (c + 4 * q) / (8 * q)) << c << " / " << q;
  }
}

}  // namespace
}  // namespace zel::codec
