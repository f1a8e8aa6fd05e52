// Two rows of samples become one: for double exposures and for the layers of tone mapping.
#pragma once

#include <cstdint>

namespace zel::hdr {

enum class CompositeMode {
  Sum,
  Mix,
  Maximum,
  Minimum,
  LightBlend,  // the first darkens or lightens the second; mid grey leaves it as it is
  Multiply,
};

struct Composite {
  CompositeMode mode;
  // Mix: the share of the second row, limited to 0 to 100. LightBlend and Multiply: how much of the effect is shown in
  // the place of the first row.
  double percent = 100;
};

// `out` may be one of the two rows.
void CompositeRow(const uint16_t* first, const uint16_t* second, uint16_t* out, int32_t count, Composite how);

}  // namespace zel::hdr
