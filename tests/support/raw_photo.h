// Turns a photo into the RAW data from which a camera would have developed it, so that a develop can be compared with
// the photo. The camera is one whose RAW data need nothing special.
#pragma once

#include <array>
#include <functional>

#include "tests/support/photo_files.h"

namespace zel::test {

struct Sensor {
  static constexpr uint32_t kModelID = 0x80000355;
  uint16_t red = 2048, green = 1024, blue = 1600;  // white-balance levels, 1024 for a gain of 1
  uint16_t black = 512;
  uint32_t pattern = 2;   // of the colour filter
  bool balanced = false;  // the camera has applied its levels already, as to small RAW data
};

// The sRGB coding and its inverse, on 0 to 1.
double LightOfCode(double code);
double CodeOfLight(double light);
// The light of a photo whose samples are coded as sRGB, both on 16 bits.
std::vector<uint16_t> LightOf(std::span<const uint16_t> photo);

// A sensor counts light: optics, noise, brackets and sums of exposures are modelled in it, before these are called.
// Interleaved red, green and blue of 16 bits; values near white do not fit above the black level and are cut.
std::vector<uint16_t> MosaicOfLight(std::span<const uint16_t> light, uint32_t width, uint32_t height,
                                    const Sensor& sensor = {});
// The same at an eighth of the size, in colour, as files keep it for quick looks.
std::vector<uint16_t> ThumbnailOfLight(std::span<const uint16_t> light, uint32_t width, uint32_t height,
                                       const Sensor& sensor = {});
// Small RAW data as cameras write them: luminance for every pixel and two colour differences for every pair, in light
// from 0 to 1. `count` makes a whole number of a value that counts to 16383.
std::vector<uint8_t> SmallRawFrame(uint32_t width, uint32_t height,
                                   const std::function<std::array<double, 3>(int32_t x, int32_t y)>& light,
                                   const std::function<int(double)>& count);
// Both for a photo as one sees it, coded as sRGB.
std::vector<uint16_t> MosaicOf(std::span<const uint16_t> photo, uint32_t width, uint32_t height,
                               const Sensor& sensor = {});
std::vector<uint16_t> ThumbnailOf(std::span<const uint16_t> photo, uint32_t width, uint32_t height,
                                  const Sensor& sensor = {});
// What such a camera records about a shot, colour data included. All of the picture is valid.
ShotOptions ShotOf(uint32_t width, uint32_t height, const Sensor& sensor = {});

// Patches of even colours and of greys, 8 across and 6 down, as an interleaved photo.
struct ColourChart {
  static constexpr uint32_t kColumns = 8, kRows = 6;
  ColourChart(uint32_t width, uint32_t height);
  const uint16_t* Patch(uint32_t column, uint32_t row) const { return colours[row * kColumns + column]; }

  uint32_t width, height;
  uint16_t colours[kColumns * kRows][3];
  std::vector<uint16_t> photo;
};

}  // namespace zel::test
