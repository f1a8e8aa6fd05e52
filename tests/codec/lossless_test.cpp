/*
 * Tests of lossless JPEG decoding against frames that are built here. The helpers predict each
 * sample as the decoder will and give FrameWriter the difference, so prediction here and in the
 * decoder must agree in every detail. One test runs through precisions, predictors, component
 * counts and restarts; the other writes pictures in vertical slices with fewer colour samples and
 * compares rows, then a whole interpolated picture. A decoder moves on through its frame with each
 * call, so every new pass over a file opens another one.
 */
#include <gtest/gtest.h>

#include <random>

#include "codec/jpeg_decoder/decoder.h"
#include "tests/support/lossless_frame.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;
using test::FrameWriter;

// `selection` is the number of the JPEG predictor, from 1 to 7. With `restartRows` at 0 the frame
// has no restarts.
struct Frame {
  int precision, components, selection;
  uint32_t width, height, restartRows;
};

// A random walk in steps of -32 to 31 with a leap about once in 20 samples, so both small and
// large differences occur. The fixed seed makes failures repeatable.
std::vector<uint16_t> Noise(const Frame& frame) {
  std::mt19937 random(7);
  std::vector<uint16_t> samples(size_t{frame.width} * frame.height * static_cast<size_t>(frame.components));
  const uint32_t mask = (1u << frame.precision) - 1;
  uint32_t value = mask / 2;
  for (uint16_t& sample : samples) {
    value = random() % 20 == 0 ? static_cast<uint32_t>(random()) : value + static_cast<uint32_t>(random() % 64) - 32;
    // The mask wraps values into the range of the precision: at 8 bits, -1 becomes 255.
    sample = static_cast<uint16_t>(value & mask);
  }
  return samples;
}

Bytes Write(const Frame& frame, const std::vector<uint16_t>& samples) {
  // No component is subsampled, so a unit is one pixel and the restart interval is rows times
  // width.
  FrameWriter writer(frame.precision, frame.width, frame.height,
                     std::vector<uint8_t>(static_cast<size_t>(frame.components), 0x11), frame.selection,
                     frame.restartRows * frame.width);
  const auto at = [&](uint32_t x, uint32_t y, int c) -> int {
    return samples[(size_t{y} * frame.width + x) * static_cast<size_t>(frame.components) + static_cast<size_t>(c)];
  };
  for (uint32_t y = 0; y < frame.height; ++y) {
    // A row after a restart is predicted like the top row, without looking at the row above.
    const bool first = frame.restartRows ? y % frame.restartRows == 0 : y == 0;
    if (first && y > 0) writer.Restart();
    for (uint32_t x = 0; x < frame.width; ++x) {
      for (int c = 0; c < frame.components; ++c) {
        // The start value is half the range, 128 at 8 bits. It serves the first pixel of the frame
        // and of each restart.
        int guess = 1 << (frame.precision - 1);
        // The first row uses the left neighbour and the first column the one above, whatever the
        // selection says. The chosen predictor counts where left, above and above left all exist.
        if (first && x > 0) guess = at(x - 1, y, c);
        if (!first && x == 0) guess = at(x, y - 1, c);
        if (!first && x > 0) {
          const int a = at(x - 1, y, c), b = at(x, y - 1, c), d = at(x - 1, y - 1, c);
          // Indexed by selection; 0 is a filler. With a = 10, b = 20 and d = 14, selection 4 gives
          // 16 and selection 5 gives 10 + 3 = 13. The shifts round down, also for negative
          // differences.
          const int guesses[] = {0, a, b, d, a + b - d, a + ((b - d) >> 1), b + ((a - d) >> 1), (a + b) >> 1};
          guess = guesses[frame.selection];
        }
        writer.Difference(at(x, y, c) - guess);
      }
    }
  }
  return writer.Finish();
}

JpegDecoder Open(const Bytes& file) {
  JpegDecoder decoder;
  EXPECT_EQ(JpegDecoderCreateFromMemory(file.data(), static_cast<int64_t>(file.size()), 0, decoder), kCodecOk);
  return decoder;
}

TEST(LosslessFrames, EverySampleComesBack) {
  for (const int precision : {8, 12, 16}) {
    for (int selection = 1; selection <= 7; ++selection) {
      for (int components = 1; components <= 4; ++components) {
        for (const uint32_t restartRows : {0u, 3u}) {
          const Frame frame{precision, components, selection, 131, 20, restartRows};
          const std::vector<uint16_t> samples = Noise(frame);
          const Bytes file = Write(frame, samples);
          // The whole frame at once, then bands of 3. The last band starts at row 18 and asks for
          // three rows where two are left, which must neither fail nor write past the buffer.
          for (const int32_t band : {20, 3}) {
            const JpegDecoder decoder = Open(file);
            const uint32_t bytes = precision > 8 ? 2 : 1, stride = 131 * static_cast<uint32_t>(components) * bytes;
            std::vector<uint16_t> out(samples.size());
            JpegImageDesc image;
            image.stride = stride;
            CodecStatus status = kCodecOk;
            for (int32_t y = 0; y < 20 && status == kCodecOk; y += band) {
              // This function writes at the address it is given, so the caller moves on by the
              // rows already decoded.
              image.data = reinterpret_cast<uint8_t*>(out.data()) + static_cast<size_t>(y) * stride;
              status = JpegDecodeLosslessFrame(decoder.get(), image, band);
            }
            ASSERT_EQ(status, kCodecOk);
            EXPECT_EQ(JpegDecodeLosslessFrame(decoder.get(), image, 1), kCodecFailed);  // no line is left
            if (precision == 8) {
              // Samples of 8 bits are packed as bytes, so they fill just the first half of the
              // vector.
              const auto* narrow = reinterpret_cast<const uint8_t*>(out.data());
              ASSERT_TRUE(std::equal(samples.begin(), samples.end(), narrow));
            } else {
              ASSERT_EQ(out, samples) << precision << " bits, selection " << selection << ", " << components
                                      << " components";
            }
          }
        }
      }
    }
  }
}

// A picture of units: luma for each pixel, colour for each unit, written slice by slice.
struct SlicedPicture {
  uint32_t width = 24, height = 8, down;
  uint16_t Luma(uint32_t x, uint32_t y) const { return static_cast<uint16_t>(9000 + 37 * x + 911 * y); }
  uint16_t Colour(uint32_t x, uint32_t y, uint32_t c) const {  // x, y in units
    return static_cast<uint16_t>(20000 + 640 * x + 3200 * y + 8000 * c);
  }
  // Units are gathered down one slice after another, then coded in rows of full width, so coded
  // rows don't match picture rows. With slices of 5, 5 and 2 units and `down` at 1, the first
  // coded row has rows 0 and 1 of the first slice and two units of its row 2. The slices must add
  // up to half the width.
  Bytes Write(const std::vector<uint32_t>& sliceUnits, uint32_t restartRows = 0) const {
    const uint32_t rowUnits = width / 2, rows = height / down;
    std::vector<std::vector<uint16_t>> units;
    uint32_t left = 0;
    for (const uint32_t slice : sliceUnits) {
      for (uint32_t v = 0; v < rows; ++v) {
        for (uint32_t u = left; u < left + slice; ++u) {
          std::vector<uint16_t> unit;
          for (uint32_t k = 0; k < 2 * down; ++k) unit.push_back(Luma(2 * u + k % 2, v * down + k / 2));
          unit.push_back(Colour(u, v, 0));
          unit.push_back(Colour(u, v, 1));
          units.push_back(unit);
        }
      }
      left += slice;
    }
    FrameWriter writer(15, width, height, {static_cast<uint8_t>(0x20 | down), 0x11, 0x11}, 1, restartRows * rowUnits);
    uint16_t before[3] = {};
    for (size_t i = 0; i < units.size(); ++i) {
      const bool newRow = i % rowUnits == 0;
      const size_t row = i / rowUnits;
      const bool first = newRow && (restartRows ? row % restartRows == 0 : row == 0);
      if (first && i > 0) writer.Restart();
      const size_t luma = units[i].size() - 2;
      if (first) std::fill(before, before + 3, uint16_t{1 << 14});
      if (newRow && !first) {
        // Start of a coded row: each component is predicted from its first sample in the coded row
        // above, which is `rowUnits` back in the list.
        const auto& above = units[i - rowUnits];
        before[0] = above[0], before[1] = above[luma], before[2] = above[luma + 1];
      }
      for (size_t k = 0; k < units[i].size(); ++k) {
        // Luma samples share one predictor, so each follows the luma sample before it, also across
        // lines of a unit. With four of them, k = 4 and 5 are components 1 and 2.
        const size_t component = k < luma ? 0 : k - luma + 1;
        writer.Difference(units[i][k] - before[component]);
        before[component] = units[i][k];
      }
    }
    return writer.Finish();
  }
};

TEST(LosslessFrames, SlicesOfFewerColourSamplesMakeThePicture) {
  for (const uint32_t down : {1u, 2u}) {
    const SlicedPicture picture{.down = down};
    // Slice widths are given in samples, not pixels: a unit has 4, or 6 when it spans two rows.
    const uint16_t unit = static_cast<uint16_t>(2 * down + 2);
    struct Case {
      std::vector<uint32_t> units;
      JpegSlices slices;
      uint32_t restartRows;
    };
    for (const auto& [units, slices, restartRows] : {
             // Two slices of 5 units, then a last one of 2.
             Case{{5, 5, 2}, {2, static_cast<uint16_t>(5 * unit), static_cast<uint16_t>(2 * unit)}, 0},
             Case{{12}, {1, 24, 0}, 0},  // what requests say when nobody told: fits no row, so there is one slice
             Case{{12}, {0, 0, 0}, 2},
         }) {
      const Bytes file = picture.Write(units, restartRows);
      std::vector<uint16_t> out(size_t{24} * 8 * 3), smooth(out.size());
      JpegImageDesc image;
      image.data = reinterpret_cast<uint8_t*>(out.data());
      image.byteSize = out.size() * 2;
      ASSERT_EQ(JpegImageDescSetup(image, 24, 8, 3, 15), kCodecOk);
      const JpegDecoder decoder = Open(file);
      uint32_t sampling = 0;
      for (uint32_t y = 0; y < 8; y += 4) {
        // The image is the same in both calls, yet rows 4 to 7 must land below the first four:
        // here the decoder keeps the place itself.
        ASSERT_EQ(JpegDecodeYccRows(decoder.get(), image, slices, 4, &sampling), kCodecOk);
      }
      EXPECT_EQ(sampling, down == 2 ? 0x221111u : 0x211111u);
      EXPECT_EQ(JpegDecodeYccRows(decoder.get(), image, slices, 4), kCodecFailed);
      for (uint32_t y = 0; y < 8; ++y) {
        for (uint32_t x = 0; x < 24; ++x) {
          const uint16_t* pixel = out.data() + (y * 24 + x) * 3;
          const uint32_t u = x / 2, v = y / down;
          ASSERT_EQ(pixel[0], picture.Luma(x, y));
          // With one row to a unit the right pixel has the mean with the next unit.
          const bool mean = down == 1 && x % 2 == 1 && u + 1 < 12;
          // The mean rounds up. In the first row, pixel 1 gets (20000 + 1 + 20640) / 2 = 20320.
          // The last pixel of a row has no next unit and repeats its own colour.
          const uint32_t expected =
              mean ? (picture.Colour(u, v, 0) + 1u + picture.Colour(u + 1, v, 0)) / 2 : picture.Colour(u, v, 0);
          ASSERT_EQ(pixel[1], expected) << "at " << x << ", " << y;
        }
      }
      const JpegDecoder whole = Open(file);
      ASSERT_EQ(JpegDecodeYccImage(whole.get(), image, slices, 24, 8, reinterpret_cast<uint8_t*>(smooth.data())),
                kCodecOk);
      // Inside the picture the colour planes are even slopes, which interpolation keeps: a quarter of a unit's step.
      const uint32_t x = 10, y = 4;
      // Pixel 10 is the left one of unit 5, a quarter of a unit before its centre: 640 / 4 = 160.
      // With two rows to a unit, row 4 is also a quarter above the centre: 3200 / 4 = 800.
      const int slope = down == 2 ? -160 - 800 : -160;
      EXPECT_EQ(smooth[(y * 24 + x) * 3 + 1], picture.Colour(x / 2, y / down, 0) + slope);
      EXPECT_EQ(smooth[(y * 24 + x) * 3], picture.Luma(x, y));
    }
  }
}

}  // namespace
}  // namespace zel::codec
