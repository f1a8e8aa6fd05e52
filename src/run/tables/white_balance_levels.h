// Works out the white balance of a run from the mode that is set and the colour data of the camera.
#pragma once

#include "colour/white_balance/white_balance_record.h"
#include "run/process_data.h"

namespace zel {

// Stores the levels and their companions as properties of the process data. Without a mode nothing is written.
ZelError BuildWhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source);

}  // namespace zel

// A clicked sample as it is stored in a recipe (kZelPropertyClickWhiteBalanceSample).
struct ZelClickSample {
  uint32_t bitDepth;
  uint32_t values[4];  // R, G1, G2, B; four zeros: automatic
  bool IsAutomatic() const { return (values[0] | values[1] | values[2] | values[3]) == 0; }
};
static_assert(sizeof(ZelClickSample) == 20);

// The levels that a clicked sample stands for.
ZelError ZelResolveWhiteBalanceValues(int32_t levels[4], const ZelWbRecord& record, const ZelClickSample& sample,
                                      uint32_t styleCode, uint32_t modelId);
