/*
 * Checks the picture class itself: how rows and planes are laid out, which sizes are refused, how
 * channels are found by their code, and how the valid rectangle, attributes and properties behave.
 * Most tests run a table of cases through one call. The expected values describe limits that
 * callers depend on, such as null for a channel that does not exist and buffers that are not
 * written past the size given.
 */
#include "image/image.h"

#include <gtest/gtest.h>

#include "tests/support/sample_picture.h"

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

TEST(Image, RowsAreWholePixelsAndVectors) {
  struct Case {
    uint32_t width, bits, model, order;
    bool aligned;
    uint32_t row;
  };
  // An aligned row is a multiple of both 16 bytes and the pixel size. 1001 samples of two bytes
  // take 2002, rounded up to 2016; ten pixels of three bytes take 30, which becomes 48 because 32
  // would split a pixel.
  for (const Case& c : {Case{1001, 16, 2, kPlanar, true, 2016},
                        {10, 8, 2, kInterleaved, true, 48},
                        {10, 8, 2, kInterleaved, false, 30},
                        {0, 16, 5, kInterleaved, true, 0}}) {
    const auto image = CZelImage::Create({c.width, 3}, c.model, c.order, c.aligned, c.bits);
    EXPECT_EQ(image->rowBytes, c.row);
    EXPECT_EQ(image->planeCount, c.order == kPlanar ? image->channels : 1);
  }
}

TEST(Image, SizesThatNoPlaneCanHoldAreRefused) {
  // 65536 x 65536 is 0 in 32 bits, so a wrapped product must not pass for a small one. 40000 x
  // 40000 fits in 32 bits and is refused all the same.
  for (const tagZelSize size : {tagZelSize{65536, 65536}, {0xFFFFFFFF, 0xFFFFFFFF}, {40000, 40000}})
    EXPECT_THROW(CZelImage::Create(size, 2, kPlanar, true, 8), CZelException);
  // The last argument is a least size for the memory, taken for each direction alone: the larger
  // of 100 and 10, and of 50 and 60.
  const auto image = CZelImage::Create({100, 50}, 2, kPlanar, true, 8, tagZelSize{10, 60});
  EXPECT_EQ(image->allocatedWidth, 100u);
  EXPECT_EQ(image->allocatedHeight, 60u);
}

TEST(Image, ChannelsAreFoundInEveryLayout) {
  for (const auto& [model, order, code, place] : {std::tuple{2u, kPlanar, 8u, 2},
                                                  {3u, kPlanar, 6u, 2},
                                                  {3u, kInterleaved, 6u, 2},
                                                  {5u, kInterleaved, 9u, 3},
                                                  {4u, kPlanar, 10u, 1},
                                                  {12u, kPlanar, 8u, 0},
                                                  {4u, kInterleaved, 9u, -1},
                                                  {2u, kPlanar, 9u, -1},
                                                  {9u, kInterleaved, 6u, -1}}) {
    const auto image = CZelImage::Create({4, 4}, model, order, true, 16);
    // The place is a plane in planar pictures and a sample within the pixel in interleaved ones,
    // two bytes each: place 3 lies 6 bytes in. A negative place stands for a channel that the
    // model lacks.
    const uint8_t* expected = place < 0          ? nullptr
                              : order == kPlanar ? image->planes[place]
                                                 : image->planes[0] + 2 * place;
    EXPECT_EQ(image->GetChannelPointerByCode(code), expected) << model << " " << order << " " << code;
  }
  const auto image = CZelImage::Create({4, 4}, 12, kPlanar, true, 16);
  image->colorModel = 2;  // a model that promises more than there is
  image->channels = 3;
  // The answer must follow the planes that were allocated, not the changed channel count.
  EXPECT_EQ(image->GetPlanePointer(2), nullptr);
}

TEST(Image, ValidRectangleStaysInside) {
  const auto image = CZelImage::Create({40, 25}, 2, kPlanar, true, 8);
  image->SetValidRect(-5, 10, 50, 20);
  const tagZelFRect& r = image->validRect;
  // The size is cut to the picture first and then the rectangle is moved inside: 50 columns become
  // 40 from 0, and 20 rows from 10 would end at 30, so they start at 5.
  EXPECT_EQ((std::array{r.x, r.y, r.width, r.height}), (std::array{0., 5., 40., 20.}));
  image->SetValidRect(tagZelRect{3, 4, -1, 5});  // -1: as wide as possible
  EXPECT_EQ((std::array{r.x, r.y, r.width, r.height}), (std::array{0., 4., 40., 5.}));
  image->SetValidRect(0, 0, NAN, 1);
  // A width that is not a number makes the whole picture valid. `r` refers to the picture's own
  // rectangle, so it shows each change.
  EXPECT_EQ(r.height, 25);
}

TEST(Image, AttributesTravelWithoutTheWorkingMark) {
  const auto a = CZelImage::Create({4, 4}, 2, kPlanar, true, 8), b = CZelImage::Create({4, 4}, 2, kPlanar, true, 8),
             other = CZelImage::Create({5, 4}, 2, kPlanar, true, 8);
  a->scale = 0.5, a->imageKind = 4, a->workingCopy = 1;
  a->SetValidRect(1, 1, 2, 2);
  b->CopyAttributes(*a);
  other->CopyAttributes(*a);
  EXPECT_EQ(b->scale, 0.5);
  EXPECT_EQ(b->imageKind, 4u);
  EXPECT_EQ(b->workingCopy, 0u);
  EXPECT_EQ(b->validRect.width, 2);
  // The valid rectangle is taken over only between pictures of equal size, so this one keeps its
  // full width.
  EXPECT_EQ(other->validRect.width, 5);
}

TEST(Image, PropertiesNeverPassTheirBuffers) {
  const auto image = CZelImage::Create({4, 2}, 12, kPlanar, true, 8);
  image->SetValidRect(1, 0, 2, 2);
  std::array<uint8_t, 140> buffer;
  // `written` is the number of bytes that a read may change. It can be 0 although the call
  // succeeds, as for a valid rectangle with 15 bytes of room instead of 16.
  struct Case {
    ZelPropertyID id;
    uint32_t size;
    ZelError answer;
    int written;
  };
  for (const Case& c : {Case{kZelPropertyTotalRotation, 8, kZelError_None, 8},
                        {kZelPropertyTotalRotation, 4, kZelError_SizeMismatch, 0},
                        {kZelPropertyRunProcessingRecord, 132, kZelError_None, 132},
                        {kZelPropertyRunProcessingRecord, 131, kZelError_SizeMismatch, 0},
                        {kZelPropertyImageValidRect, 15, kZelError_None, 0},
                        {kZelPropertyImageValidRect, 16, kZelError_None, 16},
                        {kZelPropertyImageFilePath, 2, kZelError_None, 0},
                        {kZelPropertyFileKind, 4, kZelError_NotSupported, 0}}) {
    // The fill makes a write past the expected end visible.
    buffer.fill(0xEE);
    EXPECT_EQ(image->GetPropertyData(c.id, 0, c.size, buffer.data()), c.answer) << c.id;
    for (size_t i = c.written; i < buffer.size(); ++i) ASSERT_EQ(buffer[i], 0xEE) << c.id;
    // Setting the path would store the filler bytes as text, so this property is left out here and
    // tested below.
    if (c.id != kZelPropertyImageFilePath) {
      EXPECT_EQ(image->SetPropertyData(c.id, 0, c.size, buffer.data()), c.answer);
    }
  }
  EXPECT_EQ(image->SetPropertyData(kZelPropertyImageFilePath, 0, 8, u"a/b"), kZelError_None);
  // Three characters and the terminator take 8 bytes, so 7 are too few.
  EXPECT_EQ(image->GetPropertyData(kZelPropertyImageFilePath, 0, 7, buffer.data()), kZelError_SizeMismatch);
  EXPECT_EQ(image->GetPropertyData(kZelPropertyImageFilePath, 0, 8, buffer.data()), kZelError_None);
  // Under its attached id a picture is its first plane, without the padding of its rows.
  image->attachedPropertyID = 0x2E0FF0;
  const std::array<uint8_t, 8> pixels{1, 2, 3, 4, 5, 6, 7, 8};
  EXPECT_EQ(image->SetPropertyData(0x2E0FF0, 0, 8, pixels.data()), kZelError_None);
  // Row 1 begins with the fifth byte supplied, although in memory it starts after the padding of
  // row 0.
  EXPECT_EQ(image->Samples<uint8_t>(0)[1][0], 5);
  EXPECT_EQ(image->GetPropertyData(0x2E0FF0, 0, 7, buffer.data()), kZelError_SizeMismatch);
  // The size must be exactly 4 x 2 bytes: 7 is refused on reading and 9 on writing.
  EXPECT_EQ(image->SetPropertyData(0x2E0FF0, 0, 9, buffer.data()), kZelError_SizeMismatch);
}

}  // namespace
