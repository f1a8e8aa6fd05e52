// Makes ICC profiles for changes of colour that no curve and matrix can tell: a grid of colours in the space of another
// profile.
#pragma once

#include <functional>

#include "colour/profiles/profile.h"

namespace zel {

struct RgbColour {
  double red, green, blue;  // as coded, 0 to 1

  double Luma() const { return 0.299 * red + 0.587 * green + 0.114 * blue; }
};

// A profile in which every colour stands for what `change` makes of it in the given space. Null when the space is not
// one of three primaries with one tone curve.
ZelRef<CZelProfile> MakeGridProfile(CZelProfile& space, const std::function<RgbColour(RgbColour)>& change);

}  // namespace zel
