// Small JPEG streams for tests: an evenly grey picture of any size, and lossless RAW data of a given mosaic.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace zel::test {

// A baseline picture in mid grey, 4:2:0 or with one component. Without its scan only headers can be read, which is
// enough for sizes of many megapixels.
std::vector<uint8_t> GreyJpeg(uint32_t width, uint32_t height, int components = 3, bool withScan = true);

// A lossless frame of 14 bits with two components side by side, as RAW files store their mosaic. The width is even.
std::vector<uint8_t> LosslessJpeg(uint32_t width, uint32_t height, std::span<const uint16_t> samples);

// A mosaic with soft changes, different in each row and column, within 14 bits.
std::vector<uint16_t> SampleMosaic(uint32_t width, uint32_t height, uint32_t seed = 0);

// A segment with its marker and length, to put into a JPEG file.
std::vector<uint8_t> JpegSegment(uint8_t marker, std::span<const uint8_t> payload);

}  // namespace zel::test
