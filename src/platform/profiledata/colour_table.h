// Changes of colour in their two forms: a function, and a table of what it makes of evenly spaced colours. All of this
// library counts on coded values, from 0 for black to 1 for white.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/luminance.h"

namespace zel {

struct RgbColour {
  double red, green, blue;

  double Luma() const { return Luminance(red, green, blue); }
  // The same done to each channel.
  template <class Function>
  RgbColour Each(Function&& function) const {
    return {function(red), function(green), function(blue)};
  }
};

// Several threads may call it at once.
using ColourChange = std::function<RgbColour(RgbColour)>;

class ColourTable {
 public:
  // Asks for every node, on all workers. The tenth of 10 points lies beyond white; all other tables end there.
  static ColourTable Of(int32_t points, const ColourChange& change);
  // From planes of red, green and blue, as presets hold them: white is 256 with 9 or 10 points, 1023 with 17.
  static ColourTable OfPlanes(int32_t points, const int32_t* planes);
  // Nodes in their order: red varies slowest.
  ColourTable(int32_t points, std::vector<RgbColour> nodes) : points_(points), nodes_(std::move(nodes)) {}

  // Between the nodes in tetrahedra; a table is a ColourChange.
  RgbColour operator()(RgbColour colour) const;

  int32_t points() const { return points_; }
  const std::vector<RgbColour>& nodes() const { return nodes_; }

 private:
  int32_t points_;
  std::vector<RgbColour> nodes_;
};

// The table of a preset, as files and recipes store it.
struct PresetTableBlock {
  uint32_t colourSpace;  // of the colours that it gives
  ColourTable table;

  // Nothing for a block of another kind, or one that announces more than it holds.
  static std::optional<PresetTableBlock> Read(ByteView block);
};

}  // namespace zel
