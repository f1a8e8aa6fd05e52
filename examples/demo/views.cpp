#include "views.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "base/numbers.h"
#include "tests/support/sample_scene.h"

namespace zel::test {
namespace {

using Colour = std::array<double, 3>;

double At(const View& view, int x, int y, size_t c) {
  const auto column = static_cast<size_t>(std::clamp(x, 0, static_cast<int>(view.width) - 1));
  const auto row = static_cast<size_t>(std::clamp(y, 0, static_cast<int>(view.height) - 1));
  return view.light[(row * view.width + column) * 3 + c] / 65535.0;
}

// At a place that counts from the centre, between the pixels too.
double Around(const View& view, double x, double y, size_t c) {
  x += view.width / 2.0 - 0.5, y += view.height / 2.0 - 0.5;
  const auto left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
  const auto row = [&](int at) { return std::lerp(At(view, left, at, c), At(view, left + 1, at, c), x - left); };
  return std::lerp(row(top), row(top + 1), y - top);
}

// `light(x, y, channel)` answers 0 to 1.
template <class Light>
View Painted(uint32_t width, uint32_t height, Light light) {
  View view{width, height, {}};
  view.light.reserve(size_t{width} * height * 3);
  for (int y = 0; y < static_cast<int>(height); ++y)
    for (int x = 0; x < static_cast<int>(width); ++x)
      for (size_t c = 0; c < 3; ++c) view.light.push_back(RoundToInt<uint16_t>(light(x, y, c) * 65535));
  return view;
}

// How much of a pixel is covered by a thing whose edge lies that many pixels beyond it.
double Cover(double distance) { return std::clamp(distance + 0.5, 0.0, 1.0); }

// Things in front of a view: their light, and how much of the view they hide.
struct Foreground {
  View light, cover;

  void Dot(double centreX, double centreY, double radius, const Colour& colour) {
    const auto within = [](double at, uint32_t size) { return static_cast<size_t>(std::clamp<double>(at, 0, size)); };
    for (size_t y = within(centreY - radius - 1, light.height); y < within(centreY + radius + 2, light.height); ++y)
      for (size_t x = within(centreX - radius - 1, light.width); x < within(centreX + radius + 2, light.width); ++x) {
        const double part =
            Cover(radius - std::hypot(static_cast<double>(x) - centreX, static_cast<double>(y) - centreY));
        for (size_t c = 0, i = (y * light.width + x) * 3; c < 3; ++c, ++i) {
          light.light[i] = RoundToInt<uint16_t>(std::lerp(light.light[i], colour[c] * 65535, part));
          cover.light[i] = RoundToInt<uint16_t>(std::lerp(cover.light[i], 65535.0, part));
        }
      }
  }
};

Foreground Meadow(uint32_t width, uint32_t height) {
  const View empty{width, height, std::vector<uint16_t>(size_t{width} * height * 3)};
  Foreground meadow{empty, empty};
  std::minstd_rand random(5);
  const auto any = [&] { return static_cast<double>(random() % 1000) / 1000; };
  for (int stalk = 0; stalk < 900; ++stalk) {
    const bool flower = stalk >= 600 && stalk % 12 == 0;
    const double root = any() * width, lean = (any() - 0.5) * 90, shade = 0.25 + any();
    const double length = height * (stalk < 600 ? 0.08 + 0.11 * any() : 0.04 + 0.14 * any());
    for (double up = 0; up < length; ++up)
      meadow.Dot(root + lean * std::pow(up / length, 2), height - up, 4 - 3 * up / length,
                 {0.07 * shade, 0.17 * shade, 0.02 * shade});
    if (!flower) continue;
    const double x = root + lean, y = height - length, size = 22 + 14 * any();
    for (int petal = 0; petal < 16; ++petal) {
      const double white = 0.55 + 0.3 * any();
      for (double out = 0; out < size; ++out)
        meadow.Dot(x + out * std::cos(petal * 0.393), y + 0.8 * out * std::sin(petal * 0.393), 1 + 3 * out / size,
                   {white, white, 0.9 * white});
    }
    meadow.Dot(x, y, size / 4, {0.8, 0.45, 0.02});
  }
  return meadow;
}

}  // namespace

View View::Lake(uint32_t width, uint32_t height, double grain) {
  return {width, height, LightOf(SampleScene(width, height, grain))};
}

View View::Dimmed(double stops) const {
  const double factor = std::exp2(-stops);
  return Painted(width, height, [&](int x, int y, size_t c) { return At(*this, x, y, c) * factor; });
}

View View::Blurred(double sigma) const {
  if (sigma == 0) return *this;
  const auto reach = static_cast<int>(std::ceil(3 * sigma));
  std::vector<double> bell;
  for (int i = -reach; i <= reach; ++i) bell.push_back(std::exp(-i * i / (2 * sigma * sigma)));
  const auto along = [&](const View& from, int right, int down) {
    return Painted(width, height, [&](int x, int y, size_t c) {
      double sum = 0, weights = 0;
      for (int i = -reach; const double weight : bell)
        sum += weight * At(from, x + i * right, y + i * down, c), weights += weight, ++i;
      return sum / weights;
    });
  };
  return along(along(*this, 1, 0), 0, 1);
}

View View::Enlarged(double scale) const {
  return Painted(width, height, [&](int x, int y, size_t c) {
    return Around(*this, (x + 0.5 - width / 2.0) / scale, (y + 0.5 - height / 2.0) / scale, c);
  });
}

View View::Through(const Optics& optics, uint32_t pitch) const {
  const double nearer = 1 - std::min(1.3 * optics.bulge, 0.0);  // a barrel would look beyond the edges of the view
  View seen = *this;
  for (size_t c = 0; c < 3; ++c) {
    const auto channel = [&](double x, double y) { return Around(*this, x / nearer, y / nearer, c); };
    const auto behind = LightBehind(optics, channel, width, height, width / 2.0, height / 2.0, pitch / 1e6);
    for (size_t i = c; i < behind.size(); i += 3) seen.light[i] = behind[i];
  }
  return seen;
}

View View::OnItsSide() const {
  return Painted(height, width,
                 [&](int x, int y, size_t c) { return At(*this, static_cast<int>(width) - 1 - y, x, c); });
}

View View::BehindAWindow() const {
  const auto toBar = [](int at, uint32_t size) {
    const double part = std::abs(at + 0.5 - size / 2.0) / size;
    return std::min(std::abs(part - 0.14), std::abs(part - 0.42)) * size;
  };
  return Painted(width, height, [&](int x, int y, size_t c) {
    return std::lerp(At(*this, x, y, c), 0.015, Cover(5 - std::min(toBar(x, width), toBar(y, height))));
  });
}

View View::WithDust(std::span<const std::array<int, 2>> places) const {
  return Painted(width, height, [&](int x, int y, size_t c) {
    double light = At(*this, x, y, c);
    for (const auto& [dustX, dustY] : places)
      if (const int square = (x - dustX) * (x - dustX) + (y - dustY) * (y - dustY); square < 400)
        light *= 1 - 0.5 * std::exp(-square / 50.0);
    return light;
  });
}

View View::BehindFlowers(double nearSigma, double farSigma) const {
  const Foreground meadow = Meadow(width, height);
  const View near = meadow.light.Blurred(nearSigma), cover = meadow.cover.Blurred(nearSigma), far = Blurred(farSigma);
  return Painted(width, height, [&](int x, int y, size_t c) {
    return At(near, x, y, c) + At(far, x, y, c) * (1 - At(cover, x, y, c));
  });
}

void AddNoise(std::vector<uint16_t>& mosaic, uint32_t iso) {
  std::mt19937 random(1);
  std::normal_distribution<double> bell;
  for (uint16_t& sample : mosaic) {
    const double spread = std::sqrt((sample - Sensor{}.black) * (iso / 400.0));
    sample = RoundToInt<uint16_t>(std::min(sample + bell(random) * spread, 16383.0));
  }
}

}  // namespace zel::test
