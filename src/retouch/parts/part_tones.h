// What a group of part adjustments does to a pixel, in proportion to its weight: brightness, then contrast, then hue
// and saturation.
#pragma once

#include <array>
#include <vector>

#include "property/property_container.h"
#include "retouch/rgb_view.h"

struct ZelPartSettings {
  double brightness = 0, contrast = 0, hue = 0, saturation = 100;

  // Whatever a stored recipe holds: a value that is no number counts as absent.
  static ZelPartSettings Of(ICZelPropertyContainer& groupRecipe);
  friend bool operator==(const ZelPartSettings&, const ZelPartSettings&) = default;
};

// The tables of one set of settings. They are kept while the brush moves; empty ones stand for neutral values.
class ZelPartTones {
 public:
  void Prepare(const ZelPartSettings& settings);
  // `weights` has the size of `pixels`. Any number of threads may call at once.
  void RunPartAdjustmentRows(const zel::RgbView16& pixels, zel::Plane<const uint16_t> weights) const;

  using ColourMatrix = std::array<int32_t, 9>;  // in 1/1024

 private:
  ZelPartSettings settings_;
  std::vector<uint16_t> brightness_, contrast_;  // by sample, and by luminance
  std::vector<ColourMatrix> colours_;            // by weight
};

namespace zel {

// Blends `level` fifths of the way from `unblended` to `reduced` over the pixels.
void RunPartMoireBlendRows(const RgbView16& unblended, const RgbView16& reduced, const RgbView16& pixels,
                           Plane<const uint16_t> weights, uint32_t level);

}  // namespace zel
