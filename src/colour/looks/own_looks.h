// The looks of the Looksets. Nobody has the cameras' tables, so these are our own: one formula on coded sRGB and a row
// of numbers for each. The style files, the built-in tables and the steps of a look all come from here.
#pragma once

#include <array>
#include <cstdint>

#include "platform/profiledata/hue_table.h"

namespace zel {

// What the user adds to a look, each from -4 to 4; other values are limited.
struct LookSteps {
  double contrast = 0, colourTone = 0, saturation = 0;

  friend bool operator==(const LookSteps&, const LookSteps&) = default;
};

// A ColourChange. Greys stay grey, black and white stay; colours may leave the range.
class OwnLook {
 public:
  // Looksets without a row of their own leave the scene as it is.
  explicit OwnLook(uint32_t lookset, LookSteps steps = {});

  bool ChangesNothing() const { return changesNothing_; }
  RgbColour operator()(RgbColour colour) const;

 private:
  double contrast_, lift_, saturation_;
  HueTable hues_;
  bool changesNothing_;
};

// Black and white by the numbers of its filter and its toning, with the contrast step of a look.
ColourChange MonochromeLook(uint32_t filter, uint32_t toning, double contrastStep);

// The ranges of the eight hue axes, from red to magenta, with these changes.
std::array<HueRange, 8> HueAxesWith(const std::array<ZelHueAxisChange, 8>& changes);

}  // namespace zel
