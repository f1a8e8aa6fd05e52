// How much noise reduction a run asks for, and how much noise its RAW data have.
#pragma once

#include "run/property_server.h"

namespace zel {

struct NoiseLevels {
  static constexpr double kMost = 20;
  double luminance = 0, colour = 0;  // 0 to kMost

  // Stored settings may hold anything: what is negative or no number counts as 0.
  static NoiseLevels Of(CZelPropertyServer& run, double offset = 0) {
    const auto limited = [offset](double level) { return std::min((level > 0 ? level : 0) + offset, kMost); };
    return {limited(run.GetOr(prop::LuminanceNoiseReduction, 0)),
            limited(run.GetOr(prop::ChrominanceNoiseReduction, 0))};
  }
  bool any() const { return luminance > 0 || colour > 0; }
};

// Light comes in particles: the variance of a value on 14 bits grows with the value, from a floor that the sensor adds.
struct SensorNoise {
  float perValue = 0, floor = 0;

  // `gain`: by how much the variance was multiplied since the sensor was read, as by white balance.
  static SensorNoise Of(CZelPropertyServer& run, double gain) {
    constexpr double kUnityIso = 400;  // at which one particle counts 1
    constexpr double kReadVariance = 4;
    const uint32_t iso = run.GetOr(prop::ISOSpeed, 0);
    const double particle = gain * (iso ? std::clamp(iso, 25u, 1u << 22) : kUnityIso) / kUnityIso;
    return {static_cast<float>(particle), static_cast<float>(kReadVariance * (particle * particle + gain))};
  }
};

}  // namespace zel
