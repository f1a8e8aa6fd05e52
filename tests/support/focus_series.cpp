/*
 * Computes each pixel of a shot from a formula, with no picture to start from. Shot turns its
 * index into a View and Sharp takes the default one; Render then sums the waves that WavesOf draws
 * for the scene. Those depend on nothing but the scene number, so all shots and the sharp picture
 * show the same thing. Rows are rendered in parallel and do not depend on each other.
 */
#include "tests/support/focus_series.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>
#include <random>

#include "base/error.h"
#include "base/parallel.h"

namespace zel::test {
namespace {

// The scene is a sum of waves from 300 to 5 pixels long. A Gaussian blur only weakens each of them.
struct Wave {
  double across, down, phase;  // radians, the first two per pixel
  std::array<double, 3> colour;
};

std::vector<Wave> WavesOf(uint32_t scene) {
  // The standard fixes the numbers of this engine, so a scene is the same with any library. The
  // order of the calls to any() is part of the scene.
  std::minstd_rand random(scene * 7919);
  const auto any = [&] { return static_cast<double>(random() % 10000) / 10000; };
  std::vector<Wave> waves;
  for (int i = 0; i < 20; ++i) {
    // The lengths fall by a constant factor, from 300 pixels at i = 0 through about 35 at i = 10
    // to 5 at i = 19.
    const double frequency = 2 * std::numbers::pi / (300 * std::pow(5.0 / 300, i / 19.0)), angle = 2.4 * i + any();
    const double height = i < 6 ? 0.028 : 0.018;
    waves.push_back({frequency * std::cos(angle),
                     frequency * std::sin(angle),
                     6.28 * any(),
                     {height * (0.5 + any()), height, height * (0.5 + any())}});
  }
  return waves;
}

struct View {
  double scale = 1, angle = 0, x = 0, y = 0, light = 1;
  double focus = -1;  // the sharp row, as a part of the height; below 0: all
};

std::vector<uint16_t> Render(const FocusSeries& series, const View& view, double noise) {
  const std::vector<Wave> waves = WavesOf(series.scene);
  std::vector<uint16_t> pixels(size_t{series.width} * series.height * 3);
  const double c = std::cos(view.angle) / view.scale, s = std::sin(view.angle) / view.scale;
  Check(ParallelRows(static_cast<int32_t>(series.height), [&](int32_t begin, int32_t end) {
    std::vector<std::array<double, 3>> row(series.width);
    for (int32_t y = begin; y < end; ++y) {
      const double u = (1.0 - series.width) / 2, v = y - (series.height - 1) / 2.0;
      const double sceneX = c * u - s * v + view.x, sceneY = s * u + c * v + view.y;
      // Sharp in its own band and a little beyond, as a photographer would space the shots.
      const double away = std::abs(sceneY / series.height + 0.5 - view.focus) - 0.55 / series.shots;
      // With 3 shots a row stays sharp up to 0.55 / 3 = 0.183 of the height from the focus; the
      // blur reaches its limit of 4 pixels 0.16 further out.
      const double blur = view.focus < 0 ? 0 : std::clamp(away * 25, 0.0, 4.0);
      std::fill(row.begin(), row.end(), std::array{0.46, 0.44, 0.40});
      for (const Wave& wave : waves) {
        // What a Gaussian blur leaves of a wave depends on its frequency only: a blur of 1 pixel
        // keeps about 45 % of a wave 5 pixels long.
        const double kept = std::exp(-0.5 * blur * blur * (wave.across * wave.across + wave.down * wave.down));
        std::complex<double> at = std::polar(kept, wave.across * sceneX + wave.down * sceneY + wave.phase);
        // Turning by this step moves one column on, so sine and cosine are not needed for each
        // pixel.
        const std::complex<double> step = std::polar(1.0, wave.across * c + wave.down * s);
        for (auto& pixel : row) {
          for (size_t i = 0; i < 3; ++i) pixel[i] += wave.colour[i] * at.real();
          at = {at.real() * step.real() - at.imag() * step.imag(), at.real() * step.imag() + at.imag() * step.real()};
        }
      }
      // Seeded by row and focus, so the grain does not depend on how the rows are shared among
      // threads, and differs from shot to shot.
      std::mt19937 random(static_cast<uint32_t>(y + 100000 * (view.focus + 1)));
      std::normal_distribution<double> grain;
      for (size_t i = 0; i < 3 * row.size(); ++i) {
        const double value = row[i / 3][i % 3] * view.light + (noise > 0 ? noise / 255 * grain(random) : 0);
        pixels[static_cast<size_t>(y) * 3 * row.size() + i] =
            static_cast<uint16_t>(std::clamp(value, 0.0, 1.0) * 65535 + 0.5);
      }
    }
  }));
  return pixels;
}

}  // namespace

std::vector<uint16_t> FocusSeries::Shot(uint32_t index) const {
  // Shot 0 has part 0 and so lies exactly on Sharp. By default, shot 1 of 3 has part 0.5 and sign
  // -1: 10 pixels across, -4 down, light 0.965.
  const double part = shots > 1 ? static_cast<double>(index) / (shots - 1) : 0, sign = index % 2 ? -1 : 1;
  return Render(*this,
                {1 + breathing * part, 0.002 * part * sign, shift * part, 0.4 * shift * part * sign,
                 1 + flicker * part * sign, (index + 0.5) / shots},
                noise);
}

std::vector<uint16_t> FocusSeries::Sharp() const { return Render(*this, {}, 0); }

}  // namespace zel::test
