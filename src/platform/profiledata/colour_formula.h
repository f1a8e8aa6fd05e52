// What preset files and the records of archives do to colours: curves, a matrix and tables of hues, one after the
// other. Each part changes nothing until it is read; a part that is damaged is read as nothing.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/profiledata/hue_table.h"

namespace zel {

// A curve of straight lines for each channel.
class ChannelCurves {
 public:
  static constexpr size_t kBytes = 300;
  // For each channel a count and room for 12 points, on a scale up to 300.
  static std::optional<ChannelCurves> Read(ByteView block);

  RgbColour operator()(RgbColour colour) const;

 private:
  struct Point {
    double x, y;
  };
  static double Follow(const std::vector<Point>& curve, double value);

  std::array<std::vector<Point>, 3> curves_;
};

class ColourMatrix {
 public:
  // Three rows of 20 numbers in 16.16, of which the first three count. Rows that use more of them belong to a camera,
  // whose further terms nobody here knows: they are scaled so that white stays white. Zeros throughout change nothing.
  static std::optional<ColourMatrix> Read(ByteView rows);

  RgbColour operator()(RgbColour colour) const;

 private:
  std::array<RgbColour, 3> rows_{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
};

// In the order in which they act.
struct ColourFormula {
  ChannelCurves firstCurves;
  ColourMatrix matrix;
  ChannelCurves middleCurves;
  HueTable firstHues, secondHues;
  ChannelCurves lastCurves;

  RgbColour operator()(RgbColour colour) const {
    return lastCurves(secondHues(firstHues(middleCurves(matrix(firstCurves(colour))))));
  }
};

}  // namespace zel
