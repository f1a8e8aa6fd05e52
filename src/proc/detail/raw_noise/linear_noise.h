// Takes the noise out of red, green and blue in linear light, tile by tile. Luminance and colour each have their level
// and leave the other alone; the mean of the light is kept, so shadows do not darken.
// Luminance: luminance_shrinkage.h. Colour: ever wider smoothing that stops where neighbours differ by more than noise,
// after H. Dammertz and others, "Edge-avoiding a-trous wavelet transform" (2010).
#pragma once

#include "base/geometry.h"
#include "base/plane.h"
#include "base/scratch.h"
#include "proc/detail/raw_noise/noise_levels.h"

namespace zel {

struct LinearNoiseSettings {
  NoiseLevels levels;
  SensorNoise noise;
  int32_t colourRounds = 4;  // at most; each doubles the size of the spots that go
};

// One for each worker.
class LinearNoiseFilter {
 public:
  using Planes = Plane<uint16_t>[4];
  static constexpr int32_t kMargin = 16;
  static constexpr int32_t kWidest = 1024;  // of a tile

  // Where to put the colours of a tile, with kMargin pixels around it. The fourth plane is empty.
  const Planes& Input(int32_t width, int32_t height);
  // Writes that tile: red, green, blue and luminance, up to `highest`. `place` is where it lies in the whole picture.
  void Filter(const LinearNoiseSettings& settings, Point place, int32_t highest, const Planes& out);

  struct Rings;

 private:
  Scratch<uint16_t> samples_;
  Planes input_;
  Scratch<Rings> memory_;
  Rings* rings_ = nullptr;
};

}  // namespace zel
