// Stamps on samples that have not been through their tone curve. A plain blend of such samples looks different
// afterwards from the one that the user saw, so each gets the weight that makes it look the same.
#pragma once

#include <array>
#include <cstdint>

namespace zel {

// What becomes of each sample of 14 bits.
using BlendCurve = std::array<uint16_t, 16384>;

}  // namespace zel

// The weight near `weight` with which the blend of both samples, looked up in the curve, comes closest to the blend of
// what they are looked up as.
int32_t ZelFindCurveBlendWeight(int32_t source, int32_t destination, int32_t weight, const zel::BlendCurve& curve);
