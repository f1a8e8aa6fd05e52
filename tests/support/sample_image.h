// A CZelImage of any layout with the pixels of a SamplePicture.
#pragma once

#include "image/image.h"
#include "tests/support/sample_picture.h"

namespace zel::test {

// Channel c in stored order, also of models whose channels have no colours.
inline uint8_t* ChannelStart(const CZelImage& image, uint32_t c) {
  // Interleaved samples share plane 0, so a channel starts c samples in: with 16 bits, channel 2
  // starts at byte 4.
  return image.IsPlanar() ? image.planes[c] : image.planes[0] + size_t{c} * (image.bitsPerSample / 8);
}

inline CZelImage::Ref SampleImage(tagZelSize size, uint32_t colorModel = kZelColorModel_RGB,
                                  uint32_t pixelOrder = kZelPixelOrder_Planar, uint32_t bits = 16,
                                  bool aligned = true) {
  auto image = CZelImage::Create(size, colorModel, pixelOrder, aligned, bits);
  // The channel count comes from the created image, so At is defined for every c that the loop
  // below reaches.
  const SamplePicture picture(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height),
                              static_cast<int32_t>(image->channels));
  const size_t step = image->GetBytesPerPixel();
  for (uint32_t c = 0; c < image->channels; ++c) {
    for (uint32_t y = 0; y < size.height; ++y) {
      // Rows are found through rowBytes, since a row can be longer than its samples.
      uint8_t* to = ChannelStart(*image, c) + size_t{y} * image->rowBytes;
      for (uint32_t x = 0; x < size.width; ++x, to += step) {
        const uint16_t value = picture.At(static_cast<int32_t>(x), static_cast<int32_t>(y), static_cast<int32_t>(c));
        // The high byte stays, as in Interleaved8: 0xABCD becomes 0xAB.
        if (bits == 8) {
          *to = static_cast<uint8_t>(value >> 8);
        } else {
          *reinterpret_cast<uint16_t*>(to) = value;
        }
      }
    }
  }
  return image;
}

// Planar with 16 bits, and one value in each channel.
inline CZelImage::Ref FlatImage(tagZelSize size, uint32_t colorModel, std::initializer_list<int32_t> channels) {
  auto image = CZelImage::Create(size, colorModel, kZelPixelOrder_Planar, true, 16);
  uint32_t c = 0;
  // Values go to channels in stored order. The list must not be longer than the image has
  // channels; a shorter one leaves the rest as Create made them. Each value is cut to 16 bits, so
  // -1 fills with 65535.
  for (const int32_t value : channels) {
    const auto plane = image->Samples<uint16_t>(c++);
    for (int32_t y = 0; y < plane.height(); ++y) std::fill_n(plane[y], plane.width(), static_cast<uint16_t>(value));
  }
  return image;
}

// A sample of channel c in stored order, whatever the layout.
inline uint32_t SampleAt(const CZelImage& image, uint32_t x, uint32_t y, uint32_t c = 0) {
  // The same sum of plane, row and pixel as in SampleImage. Nothing checks the range: x, y and c
  // must lie inside the image.
  const uint8_t* at = ChannelStart(image, c) + size_t{y} * image.rowBytes + size_t{x} * image.GetBytesPerPixel();
  return image.bitsPerSample == 8 ? *at : *reinterpret_cast<const uint16_t*>(at);
}

// The depth of `actual` picks the sample type for both images, so the depths must be found equal
// first. A failed ASSERT leaves only the function it stands in: a plane that differs does not keep
// the next from being compared, and the calling test goes on.
inline void ExpectSameImage(const CZelImage& actual, const CZelImage& expected) {
  ASSERT_EQ(actual.planeCount, expected.planeCount);
  ASSERT_EQ(actual.bitsPerSample, expected.bitsPerSample);
  for (uint32_t p = 0; p < actual.planeCount; ++p) {
    if (actual.bitsPerSample == 8) {
      ExpectSamePicture(actual.Samples<uint8_t>(p), expected.Samples<uint8_t>(p));
    } else {
      ExpectSamePicture(actual.Samples<uint16_t>(p), expected.Samples<uint16_t>(p));
    }
  }
}

}  // namespace zel::test
