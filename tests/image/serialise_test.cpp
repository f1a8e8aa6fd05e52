/*
 * Covers the plane codec and the picture stream that carries its blocks. The codec tests fix the
 * stored bytes, the round trip and the independence from the number of workers. The Serialise
 * tests send a picture through Written into a byte vector and bring it back with ReadInto, usually
 * into a picture that starts as CreateNull. Offsets into those bytes count from the start of the
 * stream: the header takes 8444 bytes, and the raw samples or the packed block follow.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "core/memory_stream.h"
#include "image/plane_codec.h"
#include "tests/support/sample_image.h"
#include "tests/support/work_clock.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

// Copies the used bytes out, because the block is often a temporary that is gone at the end of the
// calling statement.
std::vector<uint8_t> BytesOf(const ZelPackedPlane& block) {
  return {block.bytes.get(), block.bytes.get() + block.size};
}

TEST(PlaneCodec, WritesTheStoredForm) {
  const std::array<uint8_t, 4> small{128, 127, 129, 129};
  auto bytes = BytesOf(ZelPackImagePlanes(small.data(), {2, 2}, 2, 8, 12, 0));
  // The code starts at byte 68, so three bytes of it make 71.
  ASSERT_EQ(bytes.size(), 71u);
  EXPECT_EQ(std::vector(bytes.end() - 3, bytes.end()), (std::vector<uint8_t>{0xE7, 0xCF, 0xBC}));
  // Four band offsets lie from byte 36 on, four bytes apart. Two rows are too few to share among
  // four bands, so the offsets coincide.
  for (int band = 0; band < 4; ++band) EXPECT_EQ(bytes[36 + 4 * band], 68);

  const std::vector<uint16_t> flat(40, 8192);
  bytes = BytesOf(ZelPackImagePlanes(reinterpret_cast<const uint8_t*>(flat.data()), {4, 10}, 8, 16, 1, 0));
  // 40 equal samples take 25 bytes of code, which is 5 bits a sample, and 68 + 25 = 93.
  ASSERT_EQ(bytes.size(), 93u);
  for (int i = 0; i < 25; ++i) EXPECT_EQ(bytes[68 + i], (std::array{0xE7, 0x39, 0xCE, 0x73, 0x9C})[i % 5]);
  // Ten rows give the first three bands two rows each: 8 samples of 5 bits are 5 bytes, so the
  // bands start at 68, 73, 78 and 83. The last band takes the remaining four rows and ends at 93.
  for (int band = 0; band < 4; ++band) EXPECT_EQ(bytes[36 + 4 * band], 68 + 5 * band);
}

TEST(PlaneCodec, EveryPlaneComesBackTheSame) {
  std::mt19937 random(1);
  for (const auto& [width, height] : {std::pair{1, 1}, {1, 9}, {2, 3}, {3, 8}, {17, 33}, {64, 7}, {333, 101}}) {
    for (const uint32_t bits : {8u, 16u}) {
      // The samples run from 1000 to 33767 or from 1000 to 1039, so neighbours differ widely in
      // one case and little in the other.
      for (const int range : {1 << 15, 40}) {
        const uint32_t row = width * bits / 8;
        // The buffer is counted in 16 bit words and rounded up: 1 x 9 samples of 8 bits are 9
        // bytes and need 5 words.
        std::vector<uint16_t> plane((row * height + 1) / 2);
        for (auto& sample : plane) sample = static_cast<uint16_t>(random() % range + 1000);
        const auto block = ZelPackImagePlanes(reinterpret_cast<uint8_t*>(plane.data()),
                                              {uint32_t(width), uint32_t(height)}, row, bits, 1, 7);
        const auto back = ZelUnpackImagePlanesAlloc(block.bytes.get(), block.size);
        EXPECT_EQ(back.imageKind, 7u);
        EXPECT_EQ(std::memcmp(back.plane.get(), plane.data(), row * height), 0) << width << " x " << height;
        // Without its last byte the block is damaged, and says so.
        if (width * height > 20) {
          EXPECT_THROW(ZelUnpackImagePlanesAlloc(block.bytes.get(), block.size - 1), CZelException);
        }
      }
    }
  }
}

TEST(PlaneCodec, BytesDoNotDependOnTheWorkers) {
  const auto image = SampleImage({701, 503}, kZelColorModel_Mosaic);
  auto pack = [&](int32_t workers) {
    zel::SetWorkerCountOverride(workers);
    auto bytes = BytesOf(ZelPackImagePlanes(image->planes[0], {701, 503}, image->rowBytes, 16, 1, 0));
    // The override outlives this lambda, so it is put back to 0 before later tests run.
    zel::SetWorkerCountOverride(0);
    return bytes;
  };
  EXPECT_EQ(pack(1), pack(8));
}

// Returns a copy, since the view points into a stream that ends with this function.
std::vector<uint8_t> Written(CZelImage& image) {
  const auto stream = ZelNewMemoryStream(0);
  EXPECT_EQ(image.Write(*stream), kZelError_None);
  const auto bytes = stream->view().span();
  return {bytes.begin(), bytes.end()};
}

ZelError ReadInto(CZelImage& image, std::vector<uint8_t>& bytes) {
  return image.Read(*ZelNewMemoryStream(bytes.size(), bytes.data()));
}

TEST(Serialise, EveryLayoutComesBackTheSame) {
  for (const uint32_t model : {1u, 2u, 3u, 4u, 5u, 9u, 12u}) {
    for (const uint32_t order : {kPlanar, kInterleaved}) {
      for (const uint32_t bits : {8u, 16u}) {
        for (const uint32_t automatic : {0u, 1u}) {
          SCOPED_TRACE(testing::Message() << model << " " << order << " " << bits << " " << automatic);
          const auto image = SampleImage({21, 13}, model, order, bits);
          image->automaticEncoding = automatic;
          image->SetValidRect(1, 2, 10, 10);
          // These values lie far apart in the header, and finding them again after the round trip
          // shows that the header travels whole and not just the pixels.
          image->totalRotation = 90.5, image->information[8027] = 7, image->develop.firstPreviewLevel[5] = 3,
          image->hdrPeakCode = 9;
          auto bytes = Written(*image);
          // Model 1 is packed at both depths and model 12 only at 8 bits. The other models go out
          // raw even when automatic encoding is on.
          const bool packed = automatic && ((model == 1 && bits == 16) || (bits == 8 && (model == 1 || model == 12)));
          EXPECT_EQ(image->packedSize != 0, packed);
          if (!packed) {
            // A raw stream has exactly the length that GetMemorySize announces, so a caller can
            // size a buffer by it.
            EXPECT_EQ(bytes.size(), image->GetMemorySize());
          }
          const auto back = CZelImage::CreateNull();
          ASSERT_EQ(ReadInto(*back, bytes), kZelError_None);
          ExpectSameImage(*back, *image);
          EXPECT_EQ(back->validRect.height, 10);
          EXPECT_EQ(back->totalRotation, 90.5);
          EXPECT_EQ(back->information[8027], 7);
          EXPECT_EQ(back->develop.firstPreviewLevel[5], 3);
          EXPECT_EQ(back->hdrPeakCode, 9u);
        }
      }
    }
  }
  // A picture without pixels is a valid thing to store and must be readable again.
  const auto null = CZelImage::CreateNull();
  auto bytes = Written(*null);
  EXPECT_EQ(ReadInto(*null, bytes), kZelError_None);
}

TEST(Serialise, WhatHasNoCodeIsStoredRaw) {
  const auto image = CZelImage::Create({8, 8}, kZelColorModel_Mosaic, kPlanar, true, 16);
  image->automaticEncoding = 1;
  // One sample of 32768 among its neighbours is enough to give up packing. That is no error:
  // packedSize stays 0 and the raw samples are written instead.
  image->Samples<uint16_t>(0)[3][4] = 32768;
  auto bytes = Written(*image);
  EXPECT_EQ(image->packedSize, 0u);
  const auto back = CZelImage::CreateNull();
  ASSERT_EQ(ReadInto(*back, bytes), kZelError_None);
  ExpectSameImage(*back, *image);
}

TEST(Serialise, RowsEndInZeros) {
  const auto image = SampleImage({3, 2}, kZelColorModel_Mono, kPlanar, 8);
  // Three samples of 8 bits leave 13 bytes of a 16 byte row unused. They are filled with a mark
  // that must come out as zeros.
  std::memset(image->planes[0] + 3, 0xEE, 13);
  const auto bytes = Written(*image);
  EXPECT_EQ(bytes[8444 + 2], SampleAt(*image, 2, 0));
  for (int i = 3; i < 16; ++i) EXPECT_EQ(bytes[8444 + i], 0);
}

TEST(Serialise, APictureNarrowedInsideItsBuffersGoesOutAlone) {
  const auto image = SampleImage({20, 10}, kZelColorModel_RGB, kInterleaved);
  // The copy is taken before the plane pointer moves, so it still counts from the old corner.
  const auto expected = image->Duplicate();
  image->planes[0] += 2 * image->rowBytes + 3 * image->GetBytesPerPixel();
  image->width = 6, image->height = 4;
  image->SetValidRect(0, 0, 6, 4);
  auto bytes = Written(*image);
  const auto back = CZelImage::CreateNull();
  ASSERT_EQ(ReadInto(*back, bytes), kZelError_None);
  // The new corner is row 2, column 3 of the old picture, so (5, 3) here is (3 + 5, 2 + 3) = (8,
  // 5) there.
  EXPECT_EQ(SampleAt(*back, 5, 3, 2), SampleAt(*expected, 8, 5, 2));
}

// Whatever is damaged is refused at once, and the picture stays usable.
TEST(Serialise, DamagedStreamsAreRefused) {
  const auto image = SampleImage({40, 30}, kZelColorModel_Mosaic);
  image->automaticEncoding = 1;
  const auto good = Written(*image);
  const auto back = CZelImage::CreateNull();
  const WorkClock work;
  // A refusal must also leave the target empty, without a plane or a width, and not half filled
  // from the header. The bytes come by value, so the good stream stays as it was.
  auto refuse = [&](std::vector<uint8_t> bytes, const char* what, size_t place) {
    EXPECT_NE(ReadInto(*back, bytes), kZelError_None) << what << " " << place;
    EXPECT_EQ(back->planes[0], nullptr);
    EXPECT_EQ(back->width, 0u);
  };
  // Cuts fall at every fourth byte up to 420, and at every 97th from there to the end of the
  // stream.
  for (size_t length = 0; length < good.size(); length += length < 420 ? 4 : 97)
    refuse({good.begin(), good.begin() + length}, "cut at", length);
  auto patched = [&](size_t at, uint32_t value) {
    auto bytes = good;
    zel::StoreAs<uint32_t>(bytes.data() + at, value);
    return bytes;
  };
  constexpr size_t kBlock = 8444;
  // Offsets below kBlock change the picture header, the later ones the packed block inside. At 36
  // lies the colour model and at 88 the size of the plane buffer, which 16 makes too small. kBlock
  // + 36 is the first band offset, sent far beyond the block.
  for (const auto& [at, value] : std::initializer_list<std::pair<size_t, uint32_t>>{{12, 0xFFFFFFFF},
                                                                                    {16, 0xFFFFFFFF},
                                                                                    {24, 0x100000},
                                                                                    {28, 1},
                                                                                    {36, 2},
                                                                                    {40, 0},
                                                                                    {44, 12},
                                                                                    {48, 2},
                                                                                    {88, 16},
                                                                                    {92, 5},
                                                                                    {396, 0xFFFFFFFF},
                                                                                    {396, 10},
                                                                                    {kBlock, 2},
                                                                                    {kBlock + 16, 41},
                                                                                    {kBlock + 32, 0},
                                                                                    {kBlock + 32, 9},
                                                                                    {kBlock + 36, 0x7FFFFFFF}})
    refuse(patched(at, value), "field at", at);
  // The limit covers the whole series: a huge claimed size must be refused before work or memory
  // is spent on it.
  EXPECT_LT(work.seconds(), 5);
  auto bytes = good;
  // This is the same object that has just been through the refusals, and it must still read a good
  // stream.
  ASSERT_EQ(ReadInto(*back, bytes), kZelError_None);
  ExpectSameImage(*back, *image);
}

TEST(Serialise, HeadersThatLaterOperationsCouldNotFollowAreRefusedOrEmptied) {
  const auto back = CZelImage::CreateNull();
  auto tooManyChannels = Written(*SampleImage({64, 64}));
  // Mono has one channel, but the header still lists the channels of the picture that was written,
  // and the contradiction is an error.
  zel::StoreAs<uint32_t>(tooManyChannels.data() + 36, kZelColorModel_Mono);
  EXPECT_EQ(ReadInto(*back, tooManyChannels), kZelError_InvalidObject);

  std::vector<uint8_t> zeros(8444);
  ASSERT_EQ(ReadInto(*back, zeros), kZelError_None);
  // A header of zeros is accepted as an empty picture, and its depth must be that of a fresh null
  // picture instead of the stored 0.
  EXPECT_EQ(back->bitsPerSample, CZelImage::CreateNull()->bitsPerSample);
}

TEST(Serialise, APackedPictureBringsNoStrayMemory) {
  constexpr uint32_t kClaimed = 4 << 20;
  const auto image = SampleImage({100, 100}, kZelColorModel_Mosaic);
  image->automaticEncoding = 1;
  auto bytes = Written(*image);
  // The header now asks for a buffer of 4 MiB, while the block inside fills just the 100 x 100
  // picture.
  zel::StoreAs<uint32_t>(bytes.data() + 88, kClaimed);
  std::fill_n(zel::MakePlaneBuffer<uint8_t>(kClaimed).get(), kClaimed, 0x5A);  // is kept for the next who asks
  const auto back = CZelImage::CreateNull();
  ASSERT_EQ(ReadInto(*back, bytes), kZelError_None);
  // The part behind the picture was never in the block. It must be zero and not the 0x5A left in
  // the recycled buffer.
  EXPECT_TRUE(
      std::all_of(back->planes[0] + image->planeSize, back->planes[0] + kClaimed, [](uint8_t b) { return b == 0; }));
}

TEST(StoredImage, HoldsNothingOfTheMemoryAroundItsPixels) {
  const auto written = [](uint8_t before) {
    // The picture is 4 x 2, but its buffer is laid out for 36 x 34, so nearly the whole allocation
    // is surroundings.
    const auto image = CZelImage::Create({4, 2}, kZelColorModel_Mosaic, kInterleaved, false, 16, tagZelSize{36, 34});
    std::memset(image->planes[0], before, image->allocatedPlaneSize);
    for (int32_t y = 0; y < 2; ++y) std::fill_n(image->Samples<uint16_t>(0)[y], 4, 1000);
    const auto stream = zel::MakeZel<CZelMemoryStream>();
    EXPECT_EQ(image->Write(*stream), kZelError_None);
    const zel::ByteView bytes = stream->view();
    return std::vector(bytes.data(), bytes.data() + bytes.size());
  };
  // The pixels are equal in both runs and only the bytes around them differ, so any difference in
  // the streams would be leaked memory.
  EXPECT_EQ(written(0x11), written(0x22));
}

}  // namespace
