// What the RAW steps take from the run in the same way: four values for the cells of the mosaic, the level at which
// channels clip, and how far colours fade towards it.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "run/property_server.h"

namespace zel {

// One value for each cell of the colour filter: gains (1024 neutral), black levels.
struct CellValues {
  int32_t red, green1, green2, blue;

  static constexpr CellValues Same(int32_t value) { return {value, value, value, value}; }
  int32_t green() const { return static_cast<int32_t>((int64_t{green1} + green2) / 2); }
};
static_assert(sizeof(CellValues) == 16);

namespace prop {
inline constexpr auto RunWhiteBalanceGains = RecordProperty<CellValues, kZelPropertyRunWhiteBalanceGains>();
inline constexpr auto RunExtraGains = RecordProperty<CellValues, kZelPropertyRunExtraGains>();
inline constexpr auto RunExtraCompanionGains = RecordProperty<CellValues, kZelPropertyRunExtraCompanionGains>();
inline constexpr auto RunPreviewGains = RecordProperty<CellValues, kZelPropertyRunPreviewGains>();
inline constexpr auto RunPackageGains = RecordProperty<CellValues, kZelPropertyRunPackageGains>();
inline constexpr auto RawBlackLevels = RecordProperty<CellValues, kZelPropertyRawBlackLevels>();
inline constexpr auto ThumbnailBlackLevels = RecordProperty<CellValues, kZelPropertyThumbnailBlackLevels>();
inline constexpr auto SmallRawChannelOffsets = RecordProperty<CellValues, kZelPropertySmallRawChannelOffsets>();
inline constexpr auto ChannelGains = RecordProperty<CellValues, kZelPropertyChannelGains>();
}  // namespace prop

// What filled the sensor is white in data that are balanced already, be it by the camera that reduced them or by an
// earlier level of a preview. It stays white under another white balance: towards white all channels get the gain of
// green. This tells how far a pixel has gone over into white, in 1 << kWhitenessBits.
inline constexpr int32_t kWhitenessBits = 11;
struct WhiteRange {
  int32_t from = 14272, to = 16320;  // by the lowest channel; these are those of reduced data

  template <class T>
  int32_t Whiteness(T red, T green, T blue) const {
    constexpr int32_t kAll = 1 << kWhitenessBits;
    const T lowest = std::min(std::min(red, green), blue);
    const float share = static_cast<float>(lowest - from) * (static_cast<float>(kAll) / static_cast<float>(to - from));
    return std::clamp(static_cast<int32_t>(share), 0, kAll);
  }
};

inline constexpr CellValues kDefaultBlackLevels = CellValues::Same(1024);
inline constexpr CellValues kDefaultGains{2048, 1024, 1024, 1600};

// Stored settings and the blocks of a camera can hold anything.
inline double FiniteOrZero(double value) { return std::isfinite(value) ? value : 0; }

// The white-balance gains that the data of this run get: those of fast previews on the screen, else the ordinary ones.
CellValues ReadRunGains(CZelPropertyServer& run, const CellValues& otherwise = kDefaultGains);

// The white level on 12 bits (4095), raised where a negative exposure makes room for highlights above it. 0 without a
// level record.
int32_t RaisedWhiteLevel(CZelPropertyServer& run);
// The same as the highest value of a channel on 14 bits: 16383 to 32767.
int32_t HighestRawValue(int32_t raisedWhiteLevel);
// For data that get the gains of this run. Those of fast previews leave room above white: their second level may take a
// part of a gain back, and what is blown has to stay white.
int32_t HighestBalancedValue(CZelPropertyServer& run);

// y at x on the line between two points; outside them the nearer point's.
int32_t InterpolateClampedLinear(tagZelPoint a, tagZelPoint b, int32_t x);

// How much colour is left at a brightness of i (1023 is white), in 1/1016.
inline constexpr std::array<uint16_t, 1024> kHighlightChroma = [] {
  std::array<uint16_t, 1024> table{};
  for (int i = 0; i < 1024; ++i)
    table[static_cast<size_t>(i)] = static_cast<uint16_t>(i <= 870 ? 1016 : i < 1020 ? 1016 * (1020 - i) / 150 : 0);
  return table;
}();

}  // namespace zel

// The sensitivity at which the highlights of an old model are as its pictures show them; 0 for other models.
uint32_t ZelGetReferenceIso(uint32_t modelIndex, uint32_t iso);
