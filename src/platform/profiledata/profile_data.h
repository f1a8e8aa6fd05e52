// Changes of colour as ICC profiles: a grid of 33 points that holds RGB numbers, then the curve and the primaries of a
// working space. Such a profile keeps every colour of its space, and on the way into that space only the grid is left
// to do. Bytes go in and come out; no colour-matching module is needed.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/profiledata/colour_table.h"

namespace zel {

inline constexpr size_t kProfileDataBytes = 217756;

// The light of full red, green and blue, as rows of X, Y and Z in 16.16.
using Primaries = std::array<int32_t, 9>;
// Nothing for a profile without them, or of other colours than RGB.
std::optional<Primaries> ReadPrimaries(ByteView profile);

// A space of three primaries and one tone curve that is a formula.
class RgbSpace {
 public:
  // Nothing for any other profile.
  static std::optional<RgbSpace> Read(ByteView profile);
  // From the numbers of this space to those of the same colour in another one; what lies outside it is cut.
  ColourChange ConversionTo(const RgbSpace& other) const;

  // light = (a code + b) ^ gamma from d on, c code below it; as profiles hold them, in 16.16
  struct Curve {
    int32_t gamma, a, b, c, d;
  } curve;
  Primaries toXyz;
};

// The profile in which every colour stands for what `change` makes of it in this space: kProfileDataBytes of them.
std::vector<uint8_t> MakeProfileData(const RgbSpace& space, const ColourChange& change);

// The profile `base` with a change in front of it. Empty unless `base` is an RgbSpace or was made here.
std::vector<uint8_t> MergeProfileData(const ColourChange& added, ByteView base);

// Whether these bytes were made here and are still all that they were.
bool IsIntactProfileData(ByteView profile);

}  // namespace zel
