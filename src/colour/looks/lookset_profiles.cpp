#include "colour/looks/lookset_profiles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "colour/curves/curve_tables.h"
#include "colour/looks/monochrome_look.h"
#include "colour/profiles/grid_profile.h"
#include "colour/profiles/profile_manager.h"

using namespace zel;

namespace {

// Where the curve leads a luma from 0 to 1.
class LumaCurve {
 public:
  explicit LumaCurve(std::span<const int32_t> entries) : entries_(entries) {}
  double operator()(double luma) const {
    const double place = std::clamp(luma, 0.0, 1.0) * kWhite;
    const auto i = static_cast<size_t>(place);
    return (entries_[i] + (place - static_cast<double>(i)) * (static_cast<double>(entries_[i + 1]) - entries_[i])) /
           kWhite;
  }

 private:
  static constexpr double kWhite = 510;
  std::span<const int32_t> entries_;
};

// Hue in degrees, from red over green to blue.
struct Hue {
  double degrees = 0, saturation = 0;

  explicit Hue(const RgbColour& c) {
    const double most = std::max({c.red, c.green, c.blue}), chroma = most - std::min({c.red, c.green, c.blue});
    if (chroma <= 0) return;
    saturation = chroma / most;
    const double sixth = most == c.red     ? (c.green - c.blue) / chroma
                         : most == c.green ? (c.blue - c.red) / chroma + 2
                                           : (c.red - c.green) / chroma + 4;
    degrees = sixth < 0 ? sixth * 60 + 360 : sixth * 60;
  }
};

RgbColour WithHue(const RgbColour& colour, double degrees) {
  const double most = std::max({colour.red, colour.green, colour.blue});
  const double chroma = most - std::min({colour.red, colour.green, colour.blue});
  const auto channel = [&](double offset) {
    const double k = std::fmod(offset + degrees / 60 + 12, 6.0);
    return most - chroma * std::clamp(std::min(k, 4 - k), 0.0, 1.0);
  };
  return {channel(5), channel(3), channel(1)};
}

// Between the middles of two neighbouring axes the one goes over into the other.
ZelHueAxisChange ChangeAt(double degrees, std::span<const ZelHueAxisChange, kHueAxisCount> axes) {
  constexpr double kMiddles[kHueAxisCount + 1] = {0, 30, 60, 120, 187.5, 232.5, 277.5, 322.5, 360};
  const auto above = std::upper_bound(std::begin(kMiddles) + 1, std::end(kMiddles) - 1, degrees);
  const auto i = static_cast<size_t>(above - std::begin(kMiddles));
  const double t = (degrees - kMiddles[i - 1]) / (kMiddles[i] - kMiddles[i - 1]);
  const ZelHueAxisChange &from = axes[i - 1], &to = axes[i % kHueAxisCount];
  return {std::lerp(from.hue, to.hue, t), std::lerp(from.saturation, to.saturation, t),
          std::lerp(from.luminance, to.luminance, t)};
}

RgbColour Adjusted(const RgbColour& colour, std::span<const ZelHueAxisChange, kHueAxisCount> axes) {
  const Hue hue(colour);
  if (hue.saturation == 0) return colour;
  const ZelHueAxisChange change = ChangeAt(hue.degrees, axes);
  const RgbColour turned = WithHue(colour, hue.degrees + change.hue);
  // Hue and saturation keep the luma; pale colours follow a change of luminance less than strong ones.
  const double luma = colour.Luma(), from = turned.Luma(), chroma = std::max(1 + change.saturation / 10, 0.0);
  const double light = std::max(1 + change.luminance / 10 * hue.saturation / 2, 0.0);
  const auto channel = [&](double value) { return (luma + (value - from) * chroma) * light; };
  return {channel(turned.red), channel(turned.green), channel(turned.blue)};
}

CZelProfile* SpaceOf(uint32_t colourSpace) {
  auto* manager = CZelColorProfileManager::GetExisting();
  return manager ? manager->GetWorkingSpaceProfile(static_cast<int32_t>(colourSpace)) : nullptr;
}

}  // namespace

ZelRef<CZelProfile> BuildLooksetProfileFromArchive(uint32_t colourSpace, uint32_t style) {
  auto* manager = CZelColorProfileManager::GetExisting();
  if (!manager) return nullptr;
  return ZelRef<CZelProfile>::Retain(manager->GetPresetProfile(static_cast<int32_t>(style), colourSpace == 1 ? 1 : 2));
}

ZelRef<CZelProfile> BuildMonochromeProfile(uint32_t filter, uint32_t toning) {
  constexpr uint32_t kSrgb = 1;  // as all presets count their input
  CZelProfile* space = SpaceOf(kSrgb);
  if (!space) return nullptr;
  const MonochromeWeights w = kMonochromeFilters[filter < std::size(kMonochromeFilters) ? filter : 0];
  const MonochromeToning t = kMonochromeTonings[toning < std::size(kMonochromeTonings) ? toning : 0];
  constexpr double kTop = 65535;
  const double red = (1.402 * t.v + t.red) / kTop, blue = (1.772 * t.u + t.blue) / kTop;
  const double green = (t.green - 0.344 * t.u - 0.714 * t.v) / kTop;
  return MakeGridProfile(*space, [=](RgbColour c) -> RgbColour {
    const double luma = (w.red * c.red + w.green * c.green + w.blue * c.blue) / 16384;
    return {luma + red, luma + green, luma + blue};
  });
}

ZelRef<CZelProfile> WrapProfileData(std::span<const int32_t> lumaCurve) {
  constexpr uint32_t kFixedSpace = 32;
  CZelProfile* space = SpaceOf(kFixedSpace);
  if (!space || lumaCurve.size() < kZelLumaCurveEntries) return nullptr;
  const LumaCurve curve(lumaCurve);
  return MakeGridProfile(*space, [&](RgbColour c) -> RgbColour {
    const double from = c.Luma(), to = curve(from);
    if (from > 0 && to >= from) return {c.red * to / from, c.green * to / from, c.blue * to / from};
    return {c.red + to - from, c.green + to - from, c.blue + to - from};
  });
}

std::vector<int32_t> ZelCameraLumaCurve(std::span<const uint16_t, 940> block, uint32_t strength, bool secondGroup) {
  constexpr uint32_t kMostPoints = 20;
  const uint32_t count = block[0] | uint32_t{block[1]} << 16;
  if (strength > 2 || count < 2 || count > kMostPoints) return {};
  const size_t at = (secondGroup ? 202 : 82) + size_t{40} * (strength + 1);
  std::vector<ZelCurvePoint32> points;
  for (size_t i = 0; i < count; ++i) {
    const auto level = [](int32_t value) { return value == 256 ? 255 : value == 288 ? 287 : value; };
    const ZelCurvePoint32 point{2 * level(block[at + i]), 2 * level(block[at + kMostPoints + i])};
    if (!points.empty() && points.back().x == point.x) {
      points.back() = point;
    } else {
      points.push_back(point);
    }
  }
  if (points.size() < 2) return {};
  std::vector<uint32_t> table(kZelLumaCurveEntries);
  ZelBuildSplineCurveTable(points.data(), static_cast<uint32_t>(points.size()), table.data(), kZelLumaCurveEntries,
                           kZelLumaCurveEntries, false);
  return {table.begin(), table.end()};
}

ZelRef<CZelProfile> BuildColorAdjustProfile(uint32_t colourSpace, const ZelHueAxisChange (&axes)[kHueAxisCount]) {
  const auto isNeutral = [](const ZelHueAxisChange& a) { return a.hue == 0 && a.saturation == 0 && a.luminance == 0; };
  if (std::all_of(std::begin(axes), std::end(axes), isNeutral)) return nullptr;
  CZelProfile* space = SpaceOf(colourSpace);
  if (!space) return nullptr;
  std::array<ZelHueAxisChange, kHueAxisCount> limited;
  for (size_t i = 0; i < limited.size(); ++i) {
    const auto within = [](double value, double most) { return value == value ? std::clamp(value, -most, most) : 0; };
    limited[i] = {within(axes[i].hue, 180), within(axes[i].saturation, 100), within(axes[i].luminance, 100)};
  }
  return MakeGridProfile(*space, [&](const RgbColour& colour) { return Adjusted(colour, limited); });
}
