/*
 * Paints a room with a bright window as a function of place alone, so that shots of any exposure,
 * shift and turn show the same scene. RoomLight samples it as linear light. That light goes
 * straight into BracketOr2, or through CodesOf and a JPEG encoder of the caller into BracketJpeg.
 * Both record an exposure time that follows from the stops, which should be those the light was
 * made with.
 */
#include "tests/support/sample_bracket.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/error.h"
#include "base/numbers.h"
#include "base/parallel.h"

namespace zel::test {
namespace {

// 1 fills the sensor in the middle shot.
struct Light {
  double red, green, blue;
  Light operator*(double factor) const { return {red * factor, green * factor, blue * factor}; }
};

Light Over(Light under, Light over, double cover) {
  return {under.red + (over.red - under.red) * cover, under.green + (over.green - under.green) * cover,
          under.blue + (over.blue - under.blue) * cover};
}

// 0 to 1, another for every pair of numbers.
double Chance(int32_t a, int32_t b) {
  // Both numbers keep their own half of the 64 bits, so swapping them gives another value. The top
  // 24 bits of the hash make the result, which stays below 1. No state is kept, so threads can
  // call it in any order.
  uint64_t bits = (uint64_t{static_cast<uint32_t>(a)} << 32 | static_cast<uint32_t>(b)) * 0x9E3779B97F4A7C15;
  bits = (bits ^ bits >> 32) * 0xD6E8FEB86659FD93;
  return static_cast<double>(((bits ^ bits >> 32) * 0xD6E8FEB86659FD93) >> 40) / (1 << 24);
}

// Soft blotches of 0 to 1, about one unit wide; for places above -1000.
double Blotches(double x, double y) {
  // Casts cut towards zero; the shift keeps places positive, so that cells on both sides of 0 do
  // not fall together.
  const auto column = static_cast<int32_t>(x += 1000), row = static_cast<int32_t>(y += 1000);
  // The weight is flat at both ends, which hides the borders of the cells.
  const auto between = [](double a, double b, double t) { return a + (b - a) * t * t * (3 - 2 * t); };
  return between(between(Chance(column, row), Chance(column + 1, row), x - column),
                 between(Chance(column, row + 1), Chance(column + 1, row + 1), x - column), y - row);
}

// A place in the view, which is 1.5 wide and 1 high. Edges are as soft as a lens makes them.
struct Place {
  double x, y, softness;

  // Half covered on the edge itself, and fully from half the softness inside. With a softness of
  // 0.01, a distance of 0.0025 gives 0.75.
  double Beyond(double distance) const { return std::clamp(0.5 + distance / softness, 0.0, 1.0); }
  double In(double left, double top, double right, double bottom) const {
    // The nearest edge decides; outside, the distance is negative.
    return Beyond(std::min(std::min(x - left, right - x), std::min(y - top, bottom - y)));
  }
};

// Nearly all of it is too bright for the middle shot.
Light Outside(const Place& at) {
  const double clouds = 0.7 * Blotches(at.x * 9, at.y * 22) + 0.3 * Blotches(at.x * 31, at.y * 60);
  // Clouds begin at a blotch value of 0.45 and are full at 0.7.
  Light light = Over({1.05, 1.7, 3.2}, {3.6, 3.6, 3.6}, std::clamp(4 * clouds - 1.8, 0.0, 1.0));
  // A fixed second coordinate makes the blotches a wavy line across the view. Later layers cover
  // earlier ones.
  light = Over(light, {1.1, 1.4, 1.7}, at.Beyond(at.y - 0.36 - 0.08 * Blotches(at.x * 8, 3)));
  const Light meadow = Light{1.0, 1.7, 0.45} * (0.7 + 0.6 * Blotches(at.x * 40, at.y * 90));
  return Over(light, meadow, at.Beyond(at.y - 0.46 - 0.05 * Blotches(at.x * 5, 7)));
}

// Four shelves of books, the lowest nearly without light.
Light Shelves(const Place& at) {
  const double rows = (at.y - 0.16) / 0.17, columns = at.x / 0.028;
  const auto shelf = static_cast<int32_t>(rows), book = static_cast<int32_t>(columns);
  const double inShelf = (rows - shelf) * 0.17, inBook = (columns - book) * 0.028;
  // Shifted and negative shelf numbers give each channel its own chances.
  const Light cover = {0.1 + Chance(book, shelf), 0.1 + 0.7 * Chance(book, shelf + 9),
                       0.1 + 0.8 * Chance(book, -shelf - 1)};
  const double spine =
      at.Beyond(std::min({inBook - 0.002, 0.026 - inBook, inShelf - 0.02 - 0.04 * Chance(shelf, book)}));
  const Light light = Over(Over({0.04, 0.03, 0.02}, cover, spine), {0.7, 0.4, 0.2},
                           at.Beyond(std::max(inShelf - 0.155, 0.004 - inShelf)));
  // Every shelf gets 0.9 stops less than the one above; at the top of the lowest, 2 to the power
  // of -2.7 leaves about 0.15.
  return light * std::exp2(-0.9 * rows);
}

Light Room(const Place& at) {
  const double dx = at.x - 1.03, dy = at.y - 0.4, lit = 0.02 + 0.13 / (1 + 7 * (dx * dx + dy * dy));
  const double plaster = 0.35 + 0.8 * Blotches(at.x * 24, at.y * 24) + 0.3 * Blotches(at.x * 110, at.y * 110);
  Light light = Light{0.9, 0.75, 0.55} * plaster;
  // Skipping a layer without cover saves its blotches and changes nothing.
  if (const double floor = at.Beyond(at.y - 0.8); floor > 0) {
    const double grain = 0.3 + 0.9 * Blotches(at.x * 16, at.y * 36) + 0.3 * Blotches(at.x * 30, at.y * 200);
    const double slant = 0.9 * (at.y - 0.8), sun = at.In(0.74 - slant, 0.86, 1.3 - slant, 0.97);
    light = Over(light, Light{0.6, 0.33, 0.15} * (grain * (1 + 22 * sun)), floor);
  }
  if (const double shelves = at.In(0.11, 0.16, 0.53, 0.84); shelves > 0) light = Over(light, Shelves(at), shelves);
  // The room's light is applied to everything up to here. The view through the panes comes after
  // it and keeps its full brightness.
  light = Over(light, {1.6, 1.6, 1.5}, at.In(0.72, 0.12, 1.34, 0.64)) * lit;
  const double panes = at.In(0.745, 0.145, 1.02, 0.615) + at.In(1.04, 0.145, 1.315, 0.615);
  return panes > 0 ? Over(light, Outside(at), panes * (1 - at.In(0, 0.3, 2, 0.315))) : light;
}

ShotOptions ShotAt(uint32_t width, uint32_t height, int stops) {
  ShotOptions shot = ShotOf(width, height);
  // The 8 keeps the shift from going negative down to -8 stops: 0 gives 256/15360 = 1/60 s, and -2
  // gives 64/15360 = 1/240 s.
  shot.exposureTime[0] = 1u << (stops + 8);
  shot.exposureTime[1] = 60 << 8;
  return shot;
}

}  // namespace

std::vector<uint16_t> RoomLight(uint32_t width, uint32_t height, const BracketShot& shot, double grain) {
  std::vector<uint16_t> samples(size_t{width} * height * 3);
  const double angle = shot.degrees * std::numbers::pi / 180, sine = std::sin(angle), cosine = std::cos(angle);
  const double pixel = 1.0 / height, gain = std::exp2(shot.stops);
  // Each band writes only its own rows, so the result does not depend on how they are divided.
  Check(ParallelRows(static_cast<int32_t>(height), [&](int32_t begin, int32_t end) {
    uint16_t* out = samples.data() + size_t{width} * begin * 3;
    for (int32_t row = begin; row < end; ++row) {
      for (int32_t column = 0; column < static_cast<int32_t>(width); ++column) {
        const double x = column - width / 2.0, y = row - height / 2.0;
        // Turns about the centre of the picture. Shifts count in pixels, and the height spans the
        // view, so a picture of 3 to 2 shows it whole.
        const Light light = Room({0.75 + (x * cosine - y * sine + shot.right) * pixel,
                                  0.5 + (x * sine + y * cosine + shot.down) * pixel, 2.5 * pixel});
        // The noise of counted light grows with its root.
        const double noise = grain == 0 ? 0 : grain * 0.027 * (Chance(column, row * 17 + shot.stops) - 0.5);
        // All channels of a pixel share one noise value, and the stops in its seed give each
        // exposure of a bracket its own. At grain 1, a value of 0.25 moves by at most 0.00675.
        for (const double seen : {light.red * gain, light.green * gain, light.blue * gain})
          *out++ = ToInt<uint16_t>((seen + noise * std::sqrt(seen)) * 65535 + 0.5);
      }
    }
  }));
  return samples;
}

std::vector<uint16_t> CodesOf(std::span<const uint16_t> light) {
  std::vector<uint16_t> table(65536), codes(light.size());
  for (size_t i = 0; i < table.size(); ++i) table[i] = RoundToInt<uint16_t>(65535 * CodeOfLight(i / 65535.0));
  std::ranges::transform(light, codes.begin(), [&](uint16_t sample) { return table[sample]; });
  return codes;
}

PhotoFile BracketJpeg(std::vector<uint8_t> picture, uint32_t width, uint32_t height, int stops) {
  JpegOptions options;
  options.shot = ShotAt(width, height, stops);
  options.withThumbnail = false;
  options.picture = std::move(picture);
  return JpegPhoto(options);
}

PhotoFile BracketOr2(std::span<const uint16_t> light, uint32_t width, uint32_t height, int stops) {
  // Both calls use the default Sensor, so the recorded levels fit the mosaic.
  return Or2Photo(ShotAt(width, height, stops), MosaicOfLight(light, width, height));
}

}  // namespace zel::test
