// Changes that concern the colours of some hues only: the eight axes of the user, the tables of presets, our own looks.
// Greys never change.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "ZelCore.h"
#include "platform/profiledata/colour_table.h"

namespace zel {

struct HueRange {
  double lower, upper;  // degrees, from red over green to blue; may run through 0
  ZelHueAxisChange change;
};

// A range goes over into one that adjoins it between their two middles; where none adjoins, it counts in full to its
// end and fades over 15 degrees.
class HueTable {
 public:
  HueTable() = default;
  // Changes may hold anything: they are limited, and what is no number counts as 0.
  explicit HueTable(std::span<const HueRange> ranges);

  // How stored tables keep the quadruples of a range: in slots of equal size, or each range behind the one before it.
  struct Layout {
    uint32_t mostQuadruples;
    bool packed;
  };
  // Reads a stored table and moves `bytes` behind it. Nothing when it is damaged.
  static std::optional<HueTable> Read(ByteView& bytes, Layout layout);

  RgbColour operator()(RgbColour colour) const;

 private:
  ZelHueAxisChange ChangeAt(double degrees) const;

  std::vector<ZelHueAxisChange> changes_;  // for every half degree, 360 included; empty when nothing changes
};

}  // namespace zel
