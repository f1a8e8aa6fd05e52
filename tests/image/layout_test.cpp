/*
 * Checks how a picture's samples survive a change of layout, how they come out as bytes, and where
 * clip warnings are painted. SampleAt reads a sample by column, row and channel whatever the
 * layout, so expectations compare against it and not against raw memory. Output writes a picture
 * to a growing stream, checks the error code and hands the bytes back. Coordinates in the output
 * count from the valid rectangle, while SampleAt counts from the whole picture, hence the added
 * offsets.
 */
#include <gtest/gtest.h>

#include "core/memory_stream.h"
#include "tests/support/sample_image.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPlanar = kZelPixelOrder_Planar, kInterleaved = kZelPixelOrder_Interleaved;

TEST(PixelLayout, ThereAndBackKeepsEveryChannel) {
  for (const uint32_t model : {1u, 2u, 3u, 4u, 5u, 12u}) {
    for (const uint32_t bits : {8u, 16u}) {
      // SampleImage must give a pixel the same samples in both orders, because the converted copy
      // is compared with a freshly built interleaved picture.
      const auto planar = SampleImage({29, 5}, model, kPlanar, bits), image = planar->Duplicate();
      ASSERT_EQ(image->ConvertPixelOrder(kInterleaved, 0), kZelError_None);
      ExpectSameImage(*image, *SampleImage({29, 5}, model, kInterleaved, bits));
      ASSERT_EQ(image->ConvertPixelOrder(kPlanar, 0), kZelError_None);
      ExpectSameImage(*image, *planar);
    }
  }
}

TEST(PixelLayout, ChannelOrderCanBeChosenForColoursOnly) {
  const auto image = SampleImage({8, 3}, kZelColorModel_BGR), before = image->Duplicate();
  // The refused call must leave the picture untouched, since the conversion after it is compared
  // with the copy taken before.
  EXPECT_EQ(image->ConvertPixelOrder(3, 1), kZelError_NullPointer);
  ASSERT_EQ(image->ConvertPixelOrder(kInterleaved, 1), kZelError_None);
  EXPECT_EQ(image->colorModel, kZelColorModel_RGB);
  // Going from BGR to RGB swaps the outer channels: channel 0 now holds what was in channel 2.
  EXPECT_EQ(SampleAt(*image, 7, 2, 0), SampleAt(*before, 7, 2, 2));
  const auto mono = SampleImage({8, 3}, kZelColorModel_Mono);
  // Asking for a channel order on a picture without colours is accepted and leaves the model
  // alone.
  ASSERT_EQ(mono->ConvertPixelOrder(kInterleaved, 2), kZelError_None);
  EXPECT_EQ(mono->colorModel, kZelColorModel_Mono);
  EXPECT_EQ(CZelImage::CreateNull()->ConvertPixelOrder(kPlanar, 0), kZelError_OutOfMemory);
}

// Checks the error itself, so callers that expect a failure can drop the returned bytes. The bytes
// are copied out because the stream ends with this function.
std::vector<uint8_t> Output(const CZelImage& image, uint32_t type, uint32_t rowLength,
                            ZelError expected = kZelError_None) {
  const auto stream = ZelNewMemoryStream(0);
  EXPECT_EQ(image.OutputToStream(type, rowLength, stream.get()), expected) << "type " << type;
  const auto bytes = stream->view().span();
  return {bytes.begin(), bytes.end()};
}

// Every output type from every layout: red, green and blue end up where the type wants them, or the answer is 7.
TEST(Output, PlacesColoursByType) {
  // The channels list the colours in the order they are written, so {2, 1, 0} means blue comes
  // first; bits is the size of a written sample.
  struct Type {
    uint32_t code, bits;
    std::vector<uint32_t> channels;  // of R, G, B, fourth
    bool bottomUp;
  };
  const std::vector<Type> types{{9, 8, {0, 1, 2}, false}, {10, 16, {0, 1, 2}, false}, {11, 16, {2, 1, 0}, false},
                                {12, 8, {2, 1, 0}, true}, {13, 8, {2, 1, 0}, false},  {30, 16, {0, 1, 2, 3}, false}};
  for (const Type& type : types) {
    for (const uint32_t model : {2u, 3u, 4u, 5u, 12u}) {
      for (const uint32_t order : {kPlanar, kInterleaved}) {
        for (const uint32_t bits : {8u, 16u}) {
          SCOPED_TRACE(testing::Message() << type.code << " from " << model << " " << order << " " << bits);
          const auto image = SampleImage({7, 5}, model, order, bits);
          image->SetValidRect(1, 1, 5, 3);
          const bool four = type.channels.size() == 4;
          // Model 4 is refused outright. Four-channel types also refuse models 2 and 3, and
          // interleaved pictures unless the model is 5. Three-channel types take interleaved
          // pictures just from models 2 and 3, but planar ones from 5 and 12 too.
          const bool refused = model == 4 || (four ? model == 2 || model == 3 || (order == kInterleaved && model != 5)
                                                   : order == kInterleaved && model != 2 && model != 3);
          // The row is three bytes longer than five pixels need, so that the filling behind them
          // can be checked: type 9 gives 5 * 3 * 1 + 3 = 18.
          const uint32_t bytes = type.bits / 8, row = 5 * static_cast<uint32_t>(type.channels.size()) * bytes + 3;
          const auto out = Output(*image, type.code, row, refused ? kZelError_NotSupported : kZelError_None);
          if (refused) continue;
          ASSERT_EQ(out.size(), row * 3);
          for (uint32_t y = 0; y < 3; ++y) {
            const uint8_t* at = out.data() + (type.bottomUp ? 2 - y : y) * row;
            for (uint32_t x = 0; x < 5; ++x) {
              for (const uint32_t colour : type.channels) {
                // Model 12 gives its channel 0 for each colour, and model 3 stores the colours the
                // other way round.
                const uint32_t channel = model == 12 ? 0 : model == 3 ? 2 - colour : colour;
                uint32_t expected = SampleAt(*image, x + 1, y + 1, channel);
                // Depth changes by a plain shift: 0xAB becomes 0xAB00, not 0xABAB.
                if (bits != type.bits) expected = bits == 8 ? expected << 8 : expected >> 8;
                const uint32_t actual = bytes == 1 ? at[0] : at[0] | at[1] << 8;
                ASSERT_EQ(actual, expected) << x << " " << y;
                at += bytes;
              }
            }
            // After five pixels the pointer stands on the three spare bytes, which must be zero.
            EXPECT_EQ(at[0] + at[1] + at[2], 0);
          }
        }
      }
    }
  }
}

TEST(Output, OneChannelRunsOnPastTheValidRectangleButNotIntoPadding) {
  const auto image = SampleImage({6, 2}, kZelColorModel_Mono);
  image->SetValidRect(1, 0, 3, 2);
  image->Samples<uint16_t>(0)[0][6] = 0xEEEE;  // padding
  const auto out = Output(*image, kZelImageType_Mono16, 16);
  auto sample = [&](int i) { return static_cast<uint32_t>(out[2 * i] | out[2 * i + 1] << 8); };
  // The valid rectangle covers columns 1 to 3, yet the row goes on to column 5, the picture's
  // last. Sixteen bytes hold eight samples, so the remaining three must be zero and not the 0xEEEE
  // planted behind column 5.
  for (int x = 0; x < 5; ++x) EXPECT_EQ(sample(x), SampleAt(*image, x + 1, 0));
  EXPECT_EQ(sample(5) | sample(6) | sample(7), 0u);
  EXPECT_EQ(Output(*image, kZelImageType_Mono8, 5)[4], SampleAt(*image, 5, 0) >> 8);
}

TEST(Output, FailuresAreTold) {
  const auto image = SampleImage({2, 2});
  EXPECT_EQ(image->OutputToStream(9, 6, nullptr), kZelError_NullPointer);
  // Two pixels of three bytes need six, so a row length of 5 is one byte short.
  Output(*image, 9, 5, kZelError_NullPointer);
  Output(*image, 2, 100, kZelError_NotSupported);
  std::array<uint8_t, 11> small;
  const auto stream = ZelNewMemoryStream(small.size(), small.data());
  // Two rows of six bytes need 12 and the stream has room for 11.
  EXPECT_EQ(zel::Guarded([&] { return image->OutputToStream(13, 6, stream.get()); }), kZelError_WriteBeyondEnd);
}

TEST(WarningColor, PaintsWhatClipsInsideTheValidRectangle) {
  const ZelWarningColor dark{8, 255, 0, 0}, bright{16, 1, 2, 65535};
  for (const uint32_t model : {2u, 3u, 5u}) {
    for (const uint32_t order : {kPlanar, kInterleaved}) {
      for (const uint32_t bits : {8u, 16u}) {
        const auto image = CZelImage::Create({3, 1}, model, order, true, bits);
        // The grey equals both limits of 128, so it counts as too dark and too bright at once,
        // which shows which colour wins.
        const uint32_t grey = bits == 8 ? 128 : 128 << 8;
        auto set = [&](uint32_t x, uint32_t value) {
          for (uint32_t c = 0; c < image->channels; ++c) {
            uint8_t* at = image->GetPlanePointer(c) + x * image->GetBytesPerPixel();
            bits == 8 ? * at = static_cast<uint8_t>(value)
                      : *reinterpret_cast<uint16_t*>(at) = static_cast<uint16_t>(value);
          }
        };
        set(0, grey), set(1, grey), set(2, 0);
        image->SetValidRect(1, 0, 2, 1);
        ASSERT_EQ(image->ApplyWarningColor({true, 8, 128, &dark}, {true, 8, 128, &bright}), kZelError_None);
        // The warning colours come in one depth and are painted in the picture's own: 255 must
        // become 65535 in 16 bits, where a shift would give 65280.
        const uint32_t red = model == 3 ? 2 : 0, most = bits == 8 ? 255 : 65535;
        // Column 0 has the same grey as column 1 but lies outside the valid rectangle, so it
        // stays.
        EXPECT_EQ(SampleAt(*image, 0, 0, red), grey);
        EXPECT_EQ(SampleAt(*image, 1, 0, 2 - red), most);  // both apply: the highlight wins
        EXPECT_EQ(SampleAt(*image, 2, 0, red), most);
        EXPECT_EQ(SampleAt(*image, 2, 0, 1), 0u);
      }
    }
  }
  const auto image = CZelImage::Create({3, 1}, 4, kPlanar, true, 8);
  EXPECT_EQ(image->ApplyWarningColor({true, 8, 0, &dark}, {}), kZelError_NotInitialized);
  // The picture still has the model refused above, so this also shows that a null colour is told
  // before the model.
  EXPECT_EQ(image->ApplyWarningColor({true, 8, 0, nullptr}, {}), kZelError_NullPointer);
}

}  // namespace
