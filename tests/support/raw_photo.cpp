/*
 * Runs a develop backwards: sRGB codes become light, light is divided by the white-balance levels,
 * and the black level is added. The results are a mosaic, a small colour picture or a frame of
 * luminance and colour differences. ShotOf writes the colour data that belong to them, so the same
 * Sensor must go to it and to the function that makes the samples. ColourChart supplies a photo
 * with known patches to start from.
 */
#include "tests/support/raw_photo.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/luminance.h"
#include "base/numbers.h"
#include "tests/support/lossless_frame.h"

namespace zel::test {

double LightOfCode(double code) { return code <= 0.04045 ? code / 12.92 : std::pow((code + 0.055) / 1.055, 2.4); }
double CodeOfLight(double light) {
  return light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
}

std::vector<uint16_t> LightOf(std::span<const uint16_t> photo) {
  // Made once, at the first call, so that a large photo costs one lookup per sample and not a
  // power.
  static const std::vector<uint16_t> table = [] {
    std::vector<uint16_t> made(65536);
    for (size_t code = 0; code < made.size(); ++code)
      made[code] = static_cast<uint16_t>(std::lround(65535 * LightOfCode(static_cast<double>(code) / 65535)));
    return made;
  }();
  std::vector<uint16_t> light(photo.size());
  std::transform(photo.begin(), photo.end(), light.begin(), [](uint16_t code) { return table[code]; });
  return light;
}

std::vector<uint16_t> MosaicOfLight(std::span<const uint16_t> light, uint32_t width, uint32_t height,
                                    const Sensor& sensor) {
  constexpr size_t kRed = 0, kGreen = 1, kBlue = 2;
  // By pattern, then by odd or even row, then by odd or even column.
  constexpr size_t kPatterns[4][2][2] = {
      {{kRed, kGreen}, {kGreen, kBlue}},
      {{kGreen, kRed}, {kBlue, kGreen}},
      {{kGreen, kBlue}, {kRed, kGreen}},
      {{kBlue, kGreen}, {kGreen, kRed}},
  };
  const auto& colours = kPatterns[(sensor.pattern - 1) % 4];  // behind the infrared filter as in the first
  const uint32_t levels[] = {sensor.red, sensor.green, sensor.blue};
  std::vector<uint16_t> mosaic(size_t{width} * height);
  for (size_t y = 0; y < height; ++y) {
    for (size_t x = 0; x < width; ++x) {
      const size_t colour = colours[y % 2][x % 2];
      // From 16 bits to 14, the range of the mosaic.
      const uint32_t counted = light[(y * width + x) * 3 + colour] / 4;
      // Dividing by the level undoes the gain that a develop applies; half a level is added to
      // round. Red light of 40000 counts 10000, becomes 5000 at level 2048, and is stored as 5512
      // above a black of 512. Levels must not be 0.
      mosaic[y * width + x] = static_cast<uint16_t>(
          std::min<uint32_t>((counted * 1024 + levels[colour] / 2) / levels[colour] + sensor.black, 16383));
    }
  }
  return mosaic;
}

// Averages blocks of 8 by 8 pixels; columns and rows that do not fill a block are left out.
std::vector<uint16_t> ThumbnailOfLight(std::span<const uint16_t> light, uint32_t width, uint32_t height,
                                       const Sensor& sensor) {
  constexpr uint32_t kBlack = 2048;  // of such pictures, whatever the sensor has
  const uint32_t levels[] = {sensor.red, sensor.green, sensor.blue};
  std::vector<uint16_t> pixels;
  for (size_t y = 0; y < height / 8; ++y)
    for (size_t x = 0; x < width / 8; ++x)
      for (size_t c = 0; c < 3; ++c) {
        uint32_t sum = 0;
        for (size_t i = 0; i < 64; ++i) sum += light[((8 * y + i / 8) * width + 8 * x + i % 8) * 3 + c];
        // Dividing the sum of 64 samples by 256 gives their mean on 14 bits. A block of red 40000
        // gives 10000, then 5000 at level 2048, and 7048 with the black level. Nothing is cut at
        // 16383 here.
        pixels.push_back(static_cast<uint16_t>(sum / 256 * 1024 / levels[c] + kBlack));
      }
  return pixels;
}

// Writes two luminances, then blue and red less luminance, for each pair of pixels. The width must
// be even, or the last pixel of a row has no partner to complete its pair.
std::vector<uint8_t> SmallRawFrame(uint32_t width, uint32_t height,
                                   const std::function<std::array<double, 3>(int32_t x, int32_t y)>& light,
                                   const std::function<int(double)>& count) {
  constexpr int kNeutral = 16384;
  FrameWriter frame(15, width, height, {0x21, 0x11, 0x11}, 1, 0);
  std::array<int, 3> above{kNeutral, kNeutral, kNeutral}, before{};
  for (int32_t y = 0; y < static_cast<int32_t>(height); ++y) {
    // The first sample of each component in a row is predicted from the first one of the row
    // above, the others from the one before. The first row starts from the neutral value.
    before = above;
    for (int32_t x = 0; x < static_cast<int32_t>(width); ++x) {
      const auto [red, green, blue] = light(x, y);
      const auto write = [&](size_t component, double value, int offset) {
        const int sample = count(value * 16383) + offset;
        frame.Difference(sample - before[component]);
        before[component] = sample;
        // Colour samples first occur at x = 1, when the pair is complete, luminance at x = 0.
        if (x == (component == 0 ? 0 : 1)) above[component] = sample;
      };
      write(0, Luminance(red, green, blue), 0);
      if (x % 2 == 0) continue;
      const auto [leftRed, leftGreen, leftBlue] = light(x - 1, y);
      const double bothRed = (leftRed + red) / 2, bothBlue = (leftBlue + blue) / 2;
      // Shifts the differences so that grey lies at 16384 and none is negative. With a mean
      // luminance of 0.25 this is 16384 - 4096 = 12288; blue of 0.75, rounded to 12287, is then
      // written as 24575.
      const int neutral = kNeutral - RoundToInt(Luminance(bothRed, (leftGreen + green) / 2, bothBlue) * 16383);
      write(1, bothBlue, neutral);
      write(2, bothRed, neutral);
    }
  }
  return frame.Finish();
}

std::vector<uint16_t> MosaicOf(std::span<const uint16_t> photo, uint32_t width, uint32_t height, const Sensor& sensor) {
  return MosaicOfLight(LightOf(photo), width, height, sensor);
}

// Decodes before it averages, since a mean of sRGB codes stands for less light than the mean of
// the light itself.
std::vector<uint16_t> ThumbnailOf(std::span<const uint16_t> photo, uint32_t width, uint32_t height,
                                  const Sensor& sensor) {
  return ThumbnailOfLight(LightOf(photo), width, height, sensor);
}

namespace {

// What red and blue of sRGB are beside green in the light of a black body.
std::array<double, 2> RedAndBlueAt(double kelvin) {
  const double square = kelvin * kelvin;
  const double u = (0.860117757 + 1.54118254e-4 * kelvin + 1.28641212e-7 * square) /
                   (1 + 8.42420235e-4 * kelvin + 7.08145163e-7 * square);
  const double v = (0.317398726 + 4.22806245e-5 * kelvin + 4.20481691e-8 * square) /
                   (1 - 2.89741816e-5 * kelvin + 1.61456053e-7 * square);
  // From u and v to XYZ. The common divisor 2u - 8v + 4 is left out, as it cancels when red and
  // blue are divided by green.
  const double x = 3 * u, y = 2 * v, z = 4 - u - 10 * v;
  const double green = -0.9689 * x + 1.8758 * y + 0.0415 * z;
  return {(3.2406 * x - 1.5372 * y - 0.4986 * z) / green, (0.0557 * x - 0.2040 * y + 1.0570 * z) / green};
}

// The levels that make a grey in such a light neutral. The shot was taken at 5200 K.
Sensor SensorAt(double kelvin, Sensor sensor) {
  const auto [shotRed, shotBlue] = RedAndBlueAt(5200);
  const auto [red, blue] = RedAndBlueAt(kelvin);
  // Warmer light holds more red, so its level falls while that of blue rises. At 5200 K both stay
  // as they are.
  sensor.red = RoundToInt<uint16_t>(sensor.red * shotRed / red);
  sensor.blue = RoundToInt<uint16_t>(sensor.blue * shotBlue / blue);
  return sensor;
}

// How much red and blue the sensor sees beside green, from 10000 K down to 2500 K.
void PutTemperatures(std::vector<uint32_t>& words, const Sensor& sensor) {
  // Byte offsets, halved to index 16-bit words. The 15 rows of four words end at 0x222, where
  // ShotOf puts the shift steps, so a further row would be overwritten.
  constexpr uint32_t kRows = 0x1AA / 2, kBrightness = 0x36A / 2, kOutput = 0x36E / 2, kKeys = 0x33A / 2;
  for (uint32_t i = 0; i < 15; ++i) {
    // Equal ratios between rows: row 0 is 10000 K, row 7 is 5000 K and row 14 is 2500 K.
    const double kelvin = 10000 * std::pow(0.25, i / 14.0);
    const Sensor levels = SensorAt(kelvin, sensor);
    const int red = 1048576 / levels.red, blue = 1048576 / levels.blue;
    // Levels of 2048 and 1600 give 512 and 655, and so a key of -143 * 1024 / 1608 = -91. The cast
    // below stores it as a 16-bit two's complement.
    const int key = (red - blue) * 1024 / ((red + blue + 2049) / 2);
    const int row[] = {key, red, blue, static_cast<int>(kelvin)};
    for (uint32_t w = 0; w < 4; ++w) words[kRows + 4 * i + w] = static_cast<uint16_t>(row[w]);
  }
  for (const uint32_t unity : {kBrightness, kBrightness + 1, kOutput, kKeys}) words[unity] = 1024;
}

}  // namespace

ShotOptions ShotOf(uint32_t width, uint32_t height, const Sensor& sensor) {
  // The light of the shot, also as the camera measured it, and those of the presets 1, 8 and 2 to 5.
  constexpr struct {
    uint32_t place;
    double kelvin;
  } kSets[] = {{0x07E, 5200}, {0x088, 5200}, {0x0BA, 5200}, {0x100, 5200}, {0x10A, 7000},
               {0x114, 6000}, {0x11E, 3200}, {0x128, 4000}, {0x13C, 6500}};
  constexpr uint32_t kShiftSteps = 0x222, kBlack = 0x228, kWhite = 0x3F8;
  std::vector<uint32_t> words(512);
  // Takes byte offsets too, and does not check that the values fit into the 512 words.
  const auto put = [&words](uint32_t place, std::initializer_list<uint32_t> values) {
    std::copy(values.begin(), values.end(), words.begin() + place / 2);
  };
  for (const auto& [place, kelvin] : kSets) {
    const Sensor levels = SensorAt(kelvin, sensor);
    put(place, {levels.red, levels.green, levels.green, levels.blue});
  }
  constexpr uint32_t kUnity = 1024 * 1024;
  // The gains already in the data: a red level of 2048 gives 512, so that level times gain is 1024
  // * 1024. Data not yet balanced get 1024 throughout.
  put(0x0F6, {sensor.balanced ? kUnity / sensor.red : 1024, 1024, 1024, sensor.balanced ? kUnity / sensor.blue : 1024});
  for (const uint32_t place : {0x002u, 0x01Au}) {  // both reference sets say the same, so nothing is carried over
    put(place, {sensor.red * 3u / 4, 1024, 1024, sensor.blue * 4u / 3, sensor.red, 1024, 1024, sensor.blue,
                sensor.red * 4u / 3, 1024, 1024, sensor.blue * 3u / 4});
  }
  PutTemperatures(words, sensor);
  put(kBlack, {sensor.black, sensor.black, sensor.black, sensor.black});
  put(kWhite, {16380, 16380});
  put(kShiftSteps, {700, 2089, 2089});  // 7 mired, and 2 % of red and blue

  ShotOptions shot;
  shot.width = width;
  shot.height = height;
  shot.iso = 100;
  shot.modelID = Sensor::kModelID;
  shot.pattern = sensor.pattern;
  shot.border[0] = shot.border[1] = 0;
  shot.border[2] = width - 1;
  // Right and bottom are the last valid column and row, not the ones behind them.
  shot.border[3] = height - 1;
  shot.moreMakerNote.Short(0x4001, words);
  return shot;
}

ColourChart::ColourChart(uint32_t width, uint32_t height)
    : width(width), height(height), photo(size_t{width} * height * 3) {
  for (uint32_t i = 0; i < std::size(colours); ++i) {
    const bool grey = i % kColumns < 2;
    // Seeded by the patch number alone, so a chart has the same colours at every size and in every
    // run.
    uint32_t seed = i * 2654435761u + 12345;
    for (uint16_t& channel : colours[i]) {
      seed = seed * 1664525u + 1013904223u;
      // Greys climb with the patch number, as patch 9 has 2000 + 9900 = 11900. The channels of
      // colours lie from 9000 to 44999.
      channel = static_cast<uint16_t>(grey ? 2000 + i * 1100 : 9000 + (seed >> 16) % 36000);
    }
  }
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      std::copy_n(Patch(x * kColumns / width, y * kRows / height), 3, &photo[(size_t{y} * width + x) * 3]);
}

}  // namespace zel::test
