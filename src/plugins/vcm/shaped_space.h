// Profiles that our own kernels can follow exactly: three rising curves and three primaries, with or without a cube of
// RGB numbers in front of them. Little CMS reads them.
#pragma once

#include <lcms2.h>

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "base/colour_cube.h"
#include "plugins/vcm/kernels.h"

namespace zel::vcm {

// The tables of one tone curve. They take milliseconds to make, so profiles with the same curve share them.
struct ToneTables {
  std::vector<float> light;  // of every 16-bit code, never falling
  std::vector<MatrixStep::Cell> codes;
};

struct ShapedSpace {
  std::shared_ptr<const ColourCube> cube;  // may be null
  std::array<std::shared_ptr<const ToneTables>, 3> curves;
  std::array<double, 9> toXyz;

  // Nothing for any other profile; one with a cube can only be a source.
  static std::optional<ShapedSpace> Read(cmsHPROFILE profile, bool asSource);
};

}  // namespace zel::vcm
