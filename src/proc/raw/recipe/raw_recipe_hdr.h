// The RAW stage in HDR mode: from linear light in the primaries of sRGB to PQ codes in those of BT.2020. The look comes
// first, on the codes of an ordinary picture. Then each channel passes the same two curves, and no colour fades: the
// range has room for all that the sensor saw.
#pragma once

#include <optional>
#include <vector>

#include "base/colour_cube.h"
#include "proc/raw/recipe/raw_recipe_kernels.h"
#include "run/property_server.h"

namespace zel {

struct RawHdrTables {
  // Throws 224 where the run lacks one of its tone tables.
  RawHdrTables(CZelPropertyServer& run, bool newestCamera);

  float stretch;                   // brings the white level of the run to that of the curves
  std::optional<ColourCube> look;  // none where it leaves the scene as it is
  int32_t sensorLimit, limit;  // of the doubled channels: before the gains for shadows and highlights, and behind them
  std::vector<uint16_t> curve;
  // Onto the range of the output. Empty for the newest cameras, whose picture goes on as luma and differences and gets
  // its range behind their colour grid.
  std::vector<uint16_t> range;
};

}  // namespace zel

// Reads `params.hdr`, and of the rest the white balance.
void ZelRawRecipeHdrKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                           const zel::Rect& area);
