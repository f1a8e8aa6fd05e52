/*
 * Builds cubes of colours and looks colours up in them. The nodes come from a function or from
 * stored planes, and PresetTableBlock::Read checks a block before it hands its numbers to
 * OfPlanes. Filling and lookup rely on the same order: the index is red * points * points + green
 * * points + blue. A lookup outside the cube gets the colour at its border.
 */
#include "platform/profiledata/colour_table.h"

#include <algorithm>
#include <utility>

#include "base/parallel.h"

namespace zel {
namespace {

// From black to white.
int32_t CellsOf(int32_t points) { return points == 10 ? 8 : points - 1; }

size_t NodeCount(int32_t points) { return static_cast<size_t>(points * points * points); }

}  // namespace

ColourTable ColourTable::Of(int32_t points, const ColourChange& change) {
  std::vector<RgbColour> nodes(NodeCount(points));
  // With 10 points the step is 1/8, so the last node is asked for at 9/8 = 1.125.
  const double step = 1.0 / CellsOf(points);
  Check(ParallelRows(points, [&](int32_t begin, int32_t end) {
    // Each part finds its first node from its first red row, so parts with different rows write to
    // different nodes.
    RgbColour* node = nodes.data() + begin * points * points;
    for (int32_t r = begin; r < end; ++r)
      for (int32_t g = 0; g < points; ++g)
        for (int32_t b = 0; b < points; ++b) *node++ = change({r * step, g * step, b * step});
  }));
  return {points, std::move(nodes)};
}

ColourTable ColourTable::OfPlanes(int32_t points, const int32_t* planes) {
  const double white = points == 17 ? 1023 : 256;
  std::vector<RgbColour> nodes(NodeCount(points));
  const size_t count = nodes.size();
  for (size_t i = 0; i < count; ++i)
    nodes[i] = {planes[i] / white, planes[count + i] / white, planes[2 * count + i] / white};
  return {points, std::move(nodes)};
}

RgbColour ColourTable::operator()(RgbColour colour) const {
  struct Axis {
    double fraction;
    int32_t step;
  };
  const RgbColour* node = nodes_.data();
  const auto enter = [&](double value, int32_t step) {
    // The comparison also sends a value that is no number to 0.
    const double place = value > 0 ? std::min(value * CellsOf(points_), points_ - 1.0) : 0;
    // The last cell begins one node before the end, so that a step along each axis stays inside.
    // With 17 points, white has place 16, cell 15 and fraction 1.
    const int32_t cell = std::min(static_cast<int32_t>(place), points_ - 2);
    node += cell * step;
    return Axis{place - cell, step};
  };
  Axis axes[] = {enter(colour.red, points_ * points_), enter(colour.green, points_), enter(colour.blue, 1)};
  // Three compared pairs sort the axes by falling fraction.
  for (const int i : {0, 1, 0})
    if (axes[i].fraction < axes[i + 1].fraction) std::swap(axes[i], axes[i + 1]);

  RgbColour result = *node;
  // Walks from the low corner of the cell to the opposite one, largest fraction first, and so
  // reads four nodes. Fractions of 0.7, 0.4 and 0.1 weight them 0.3, 0.3, 0.3 and 0.1.
  for (const auto& [fraction, step] : axes) {
    const RgbColour &from = *node, &to = *(node += step);
    result.red += fraction * (to.red - from.red);
    result.green += fraction * (to.green - from.green);
    result.blue += fraction * (to.blue - from.blue);
  }
  return result;
}

std::optional<PresetTableBlock> PresetTableBlock::Read(ByteView block) {
  using Kind = Field<uint32_t, 0>;
  using Space = Field<uint32_t, 4>;
  using Channels = Field<uint32_t, 8>;
  using Points = Field<int32_t, 12>;
  using TableBytes = Field<uint32_t, 16>;
  constexpr uint32_t kTable = 1;

  const int32_t points = Points::Read(block);
  // The number of points is checked before it sizes anything below.
  if (Kind::Read(block) != kTable || Channels::Read(block) != 3 || (points != 9 && points != 10 && points != 17))
    return {};
  const size_t start = TableBytes::Read(block) != 0 ? 20 : 24;  // without the size, blocks have one more word
  const size_t values = 3 * NodeCount(points);
  if (!block.Holds(start, values * sizeof(int32_t))) return {};
  std::vector<int32_t> planes(values);
  for (size_t i = 0; i < values; ++i) planes[i] = block.Get<int32_t>(start + i * sizeof(int32_t));
  return PresetTableBlock{Space::Read(block), ColourTable::OfPlanes(points, planes.data())};
}

}  // namespace zel
