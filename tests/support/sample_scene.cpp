/*
 * Paints a landscape by computing every pixel from its position alone. SampleScene spreads the
 * rows over ParallelRows and asks Scene::At for each pixel's colour; At lays sky, mountains, wood,
 * house and boat over one another from back to front, and below the shore it looks the land up
 * again as a reflection. Shapes are soft masks that Mix blends by. All randomness is a hash of
 * coordinates and a seed, with no state between pixels, so the order in which rows are done does
 * not change the result.
 */
#include "tests/support/sample_scene.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"

namespace zel::test {
namespace {

// Channels run from 0 to 1 by intent, but sums such as the sun's glow may pass 1; only SampleScene
// cuts them.
struct Colour {
  double r, g, b;
  Colour operator+(Colour o) const { return {r + o.r, g + o.g, b + o.b}; }
  Colour operator*(double f) const { return {r * f, g * f, b * f}; }
};
Colour Mix(Colour a, Colour b, double t) { return a * (1 - t) + b * t; }

// 0 below a, 1 above b, soft between.
double Step(double a, double b, double x) {
  // a and b must differ, as their distance divides. Step(0, 1, 0.25) gives 0.0625 * 2.5 = 0.156.
  const double t = std::clamp((x - a) / (b - a), 0.0, 1.0);
  return t * t * (3 - 2 * t);
}

// From 0 up to, but not including, 1. Equal arguments give equal values, on which the whole
// picture relies.
double Random(int32_t x, int32_t y, uint32_t seed) {
  uint32_t h = static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
  h = (h ^ (h >> 15)) * 0x2C1B3C6Du;
  h = (h ^ (h >> 12)) * 0x297A2D39u;
  return (h ^ (h >> 15)) / 4294967296.0;
}

// Random values at the four whole-numbered corners around the point, blended by Step, which is
// flat at both ends and so leaves no crease between cells. Floor, unlike a cast, puts -0.3 into
// cell -1.
double Hills(double x, double y, uint32_t seed) {
  const double left = std::floor(x), top = std::floor(y);
  const auto at = [&](int dx, int dy) {
    return Random(static_cast<int32_t>(left) + dx, static_cast<int32_t>(top) + dy, seed);
  };
  const double tx = Step(0, 1, x - left), ty = Step(0, 1, y - top);
  return (at(0, 0) * (1 - tx) + at(1, 0) * tx) * (1 - ty) + (at(0, 1) * (1 - tx) + at(1, 1) * tx) * ty;
}
// Hills on hills, 0 to 1.
double Rough(double x, double y, uint32_t seed, int octaves) {
  double sum = 0, weight = 0.5;
  for (int i = 0; i < octaves; ++i, weight /= 2, x *= 2, y *= 2) sum += weight * Hills(x, y, seed + i);
  // Divides by the sum of the weights used: after 3 octaves that is 0.5 + 0.25 + 0.125 = 0.875,
  // and weight is 0.0625. At least one octave is needed, else this divides by zero.
  return sum / (1 - weight * 2);
}

// Everything lies on a field from 0 to 1 downwards, and as much across as the picture is wide; `pixel` is the size of
// a pixel there, over which edges are softened.
struct Scene {
  double width, pixel;
  static constexpr double kShore = 0.62;

  // Positive distances are inside; the edge itself gives 0.5. A product of several masks is the
  // area that they share.
  double Inside(double distance) const { return Step(-pixel, pixel, distance); }  // of a thing's edge

  Colour Sky(double x, double y) const {
    Colour sky = Mix({0.20, 0.36, 0.62}, {0.96, 0.74, 0.52}, std::pow(std::clamp(y / kShore, 0.0, 1.0), 1.6));
    const double clouds = Step(0.5, 0.75, Rough(x * 2.2, y * 7, 11, 6));
    sky = Mix(sky, {0.98, 0.84, 0.76}, clouds * 0.7);
    const double sun = std::hypot(x - width * 0.27, y - 0.36);
    // The glow is added rather than mixed, and the disc comes after it, so that the disc keeps its
    // own colour.
    sky = sky + Colour{0.5, 0.32, 0.12} * std::exp(-sun * 9);
    return Mix(sky, {1.0, 0.96, 0.82}, Inside(0.035 - sun));
  }
  Colour Land(double x, double y) const {
    Colour colour = Sky(x, y);
    // The height of the ridge at this x; y grows downwards, so a smaller value is a higher peak.
    // The fixed 0 for y makes the noise a line.
    const double peaks = 0.30 + 0.30 * (1 - Rough(x * 2.6 + 3, 0, 23, 8)) + 0.06 * std::abs(x / width - 0.65);
    // Rock pushes the snow line down: at rock 0.5 snow is full to 0.025 below the ridge and gone
    // at 0.055.
    const double rock = Rough(x * 16 + y * 12, y * 22, 31, 5), snow = Step(0, 0.03, peaks + 0.13 * rock - 0.01 - y);
    colour = Mix(colour, Mix(Colour{0.36, 0.38, 0.50} * (0.7 + 0.5 * rock), {0.90, 0.88, 0.92}, snow * 0.85),
                 Inside(y - peaks));
    const double wood = 0.545 + 0.07 * Rough(x * 3, 0, 47, 4) - 0.06 * x / width + 0.012 * Rough(x * 90, 0, 53, 2);
    return Mix(colour, Colour{0.20, 0.34, 0.14} * (0.5 + Rough(x * 70, y * 70, 59, 4)), Inside(y - wood));
  }
  // Walls, roof and two windows.
  Colour House(double x, double y, Colour behind) const {
    const double u = x - width * 0.80, v = y - 0.60;
    behind = Mix(behind, {0.93, 0.90, 0.82}, Inside(0.05 - std::abs(u)) * Inside(0.035 - std::abs(v)));
    // Drawn after the wall, whose top at v = -0.035 it overlaps by 0.005. At its lower edge it
    // reaches 0.055 / 0.85 = 0.065 to each side, past the wall's 0.05.
    behind = Mix(behind, {0.66, 0.16, 0.11}, Inside(v + 0.085 - std::abs(u) * 0.85) * Inside(-0.03 - v));
    for (const double window : {-0.025, 0.025})
      behind = Mix(behind, {0.16, 0.20, 0.30}, Inside(0.01 - std::abs(u - window)) * Inside(0.012 - std::abs(v)));
    return behind;
  }
  Colour Boat(double x, double y, Colour behind) const {
    const double u = x - width * 0.42, v = y - 0.76;
    const double sail = Inside(v + 0.20 - std::abs(u + 0.01) * 2.2) * Inside(-0.015 - v) * Inside(u + 0.012);
    const double jib = Inside(v + 0.17 + u * 3) * Inside(-0.015 - v) * Inside(-0.016 - u) * Inside(u * 1.6 + v + 0.19);
    behind = Mix(behind, Colour{0.97, 0.95, 0.90} * (0.92 + 0.08 * std::sin(v * 160)), sail);
    behind = Mix(behind, {0.95, 0.62, 0.12}, jib);
    // The hull narrows downwards, from 0.09 to each side at v = 0 to 0.063 at v = 0.03.
    return Mix(behind, {0.10, 0.30, 0.60}, Inside(0.09 - std::abs(u) - v * 0.9) * Inside(v) * Inside(0.03 - v));
  }
  Colour At(double x, double y) const {
    Colour colour;
    if (y < kShore) {
      colour = Land(x, y);
    } else {  // the lake mirrors the land, more broken up the nearer it is
      const double depth = y - kShore;
      // Waves shift the mirrored place by at most 0.01 at the shore and 0.077 at the lower edge.
      // The root draws ripples out towards the viewer.
      const double wave = (Rough(x * 14, 60 * std::sqrt(depth), 71, 3) - 0.5) * (0.02 + depth * 0.35);
      // The house is mirrored exactly, y = 0.66 showing 0.58, while the land is squeezed by 1.3.
      // Taking off the wave's absolute value keeps the land's lookup from passing below the shore.
      colour =
          Mix(House(x + wave * 0.2, 2 * kShore - y + wave, Land(x + wave * 0.2, kShore - depth * 1.3 - std::abs(wave))),
              {0.08, 0.20, 0.28}, 0.30 + depth * 0.7);
    }
    // The house stands to y = 0.635, a little below the shore, so it is also drawn over the first
    // strip of water.
    return Boat(x, y, y < kShore + 0.02 ? House(x, y, colour) : colour);
  }
};

}  // namespace

std::vector<uint16_t> SampleScene(uint32_t width, uint32_t height, double grain) {
  std::vector<uint16_t> samples(size_t{width} * height * 3);
  const double pixel = 1.0 / height;
  const Scene scene{width * pixel, pixel};
  (void)ParallelRows(static_cast<int32_t>(height), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      uint16_t* out = samples.data() + size_t{static_cast<uint32_t>(y)} * width * 3;
      for (int32_t x = 0; x < static_cast<int32_t>(width); ++x) {
        const Colour colour = scene.At((x + 0.5) * pixel, (y + 0.5) * pixel);
        // Runs on through all three channels, 101 to 109, so that each has noise of its own, apart
        // from the seeds of the scene.
        uint32_t seed = 101;
        for (const double value : {colour.r, colour.g, colour.b}) {
          // The sum of a few even spreads is close to the bell of a sensor's noise.
          double noise = -1.5;
          // Three values from 0 to 1 less 1.5 have mean 0 and standard deviation 0.5; the factor 2
          // below makes `grain` the deviation itself.
          for (int i = 0; i < 3; ++i) noise += Random(x, y, seed++);
          *out++ = static_cast<uint16_t>(std::clamp(value + noise * 2 * grain / 255, 0.0, 1.0) * 65535 + 0.5);
        }
      }
    }
  });
  return samples;
}

}  // namespace zel::test
