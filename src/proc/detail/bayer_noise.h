// Removes single bright or dark samples from a mosaic, before colours are made of it: a sample that disagrees with most
// neighbours of its colour is drawn towards their mean, unless the other colours beside it are bright too, as in a
// star. The tolerance grows with the light, as the noise of photons does.
#pragma once

#include <cstdint>

#include "ZelCore.h"
#include "base/plane.h"

namespace zel {

// The value of kZelPropertyModelBayerNoiseReduction.
struct BayerNoiseParameters {
  double signalScale = 8.0, toleranceScale = 50.0;
  double levelFactor = 0.8, levelOffset = 0.0;
  double unused = 0.7;
  int32_t enabled = 1, reserved = 0;
};
static_assert(sizeof(BayerNoiseParameters) == 48);

struct BayerNoiseCall {
  BayerNoiseParameters parameters;
  uint32_t pattern = 1;  // which colour is where, 1 to 4; others count as 1
  uint16_t levels[4]{};  // black levels R, G1, G2, B
  bool bits12 = false;   // tolerances for data of 12 bits
};

// 3 when there is no memory; the mosaic is then unchanged.
ZelError BayerRangeFilterNR(Plane<uint16_t> mosaic, const BayerNoiseCall& call);

}  // namespace zel
