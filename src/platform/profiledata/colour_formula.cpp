/*
 * Reads and applies two kinds of colour change: a curve for each channel and a matrix of three by
 * three. Read checks the stored numbers and scales them once, so that the call operators only
 * calculate. Neither operator limits its result, so values below 0 or above 1 go on to whatever
 * acts next.
 */
#include "platform/profiledata/colour_formula.h"

#include <algorithm>

namespace zel {

std::optional<ChannelCurves> ChannelCurves::Read(ByteView block) {
  constexpr uint32_t kMostPoints = 12;
  constexpr double kWhite = 300;
  if (block.size() != kBytes) return {};
  ChannelCurves read;
  for (size_t channel = 0; channel < 3; ++channel) {
    // Each channel has 100 bytes: one word for the count and 12 * 2 for the points.
    const ByteView stored = block.Part(channel * kBytes / 3);
    const auto word = [&](size_t index) { return stored.Get<uint32_t>(index * sizeof(uint32_t)); };
    const uint32_t count = word(0);
    // One point makes no line; a count of 0 leaves the channel as it is.
    if (count == 1 || count > kMostPoints) return {};
    std::vector<Point>& curve = read.curves_[channel];
    for (size_t i = 0; i < count; ++i) {
      const Point point{word(1 + 2 * i) / kWhite, word(2 + 2 * i) / kWhite};
      // Follow divides by the distance in x between neighbours, so x must rise strictly.
      if (point.x > 1 || point.y > 1 || (!curve.empty() && point.x <= curve.back().x)) return {};
      curve.push_back(point);
    }
    // A curve on the diagonal gives back its input, so it is stored as the empty one that Follow
    // skips.
    if (std::ranges::all_of(curve, [](Point point) { return point.x == point.y; })) curve.clear();
  }
  return read;
}

// Beyond its ends a curve goes on as it began or ended.
double ChannelCurves::Follow(const std::vector<Point>& curve, double value) {
  if (curve.empty()) return value;
  // The search leaves out both end points, so `from` and `to` are always a valid pair. With points
  // at 0, 0.5 and 1, a value of 1.2 finds the last one and extends the line from 0.5 to 1.
  const auto to = std::find_if(curve.begin() + 1, curve.end() - 1, [&](Point point) { return point.x >= value; });
  const auto from = to - 1;
  return from->y + (value - from->x) * (to->y - from->y) / (to->x - from->x);
}

RgbColour ChannelCurves::operator()(RgbColour colour) const {
  return {Follow(curves_[0], colour.red), Follow(curves_[1], colour.green), Follow(curves_[2], colour.blue)};
}

std::optional<ColourMatrix> ColourMatrix::Read(ByteView rows) {
  constexpr size_t kColumns = 20;
  constexpr int32_t kOne = 65536;
  if (!rows.Holds(0, 3 * kColumns * sizeof(int32_t))) return {};
  ColourMatrix read;
  bool empty = true;
  for (size_t r = 0; r < 3; ++r) {
    std::array<int32_t, kColumns> row;
    for (size_t c = 0; c < kColumns; ++c) row[c] = rows.Get<int32_t>((r * kColumns + c) * sizeof(int32_t));
    const auto isZero = [](int32_t value) { return value == 0; };
    empty = empty && std::ranges::all_of(row, isZero);
    if (row[r] == kOne - 1) row[r] = kOne;  // some write 1 so
    const double sum = static_cast<double>(row[0]) + row[1] + row[2];
    // With further terms in use, a row of 2, 1, 1 is divided by its sum and becomes 0.5, 0.25,
    // 0.25. A sum that is not positive cannot serve as divisor.
    const double one = sum > 0 && !std::all_of(row.begin() + 3, row.end(), isZero) ? sum : kOne;
    read.rows_[r] = {row[0] / one, row[1] / one, row[2] / one};
  }
  // Used as read, a matrix of zeros would turn every colour black.
  return empty ? ColourMatrix() : read;
}

RgbColour ColourMatrix::operator()(RgbColour colour) const {
  const auto mix = [&](const RgbColour& row) {
    return row.red * colour.red + row.green * colour.green + row.blue * colour.blue;
  };
  return {mix(rows_[0]), mix(rows_[1]), mix(rows_[2])};
}

}  // namespace zel
