// Stamps on samples that have not been through their tone curve. A plain blend of such samples looks different
// afterwards from the one that the user saw, so each gets the weight that makes it look the same.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace zel {

class BlendCurve {
 public:
  static constexpr int32_t kLast = 16383;
  using Table = std::array<uint16_t, kLast + 1>;

  // What becomes of each sample of 14 bits, from 0 to kLast.
  explicit BlendCurve(const Table& coded);

  int32_t Coded(int32_t sample) const { return coded_[static_cast<size_t>(sample)]; }
  // The sample that becomes `coded`, or nearly.
  int32_t SampleFor(int32_t coded) const { return samples_[static_cast<size_t>(coded)]; }

 private:
  Table coded_, samples_{};
};

}  // namespace zel

// The weight near `weight` with which the blend of both samples, looked up in the curve, comes closest to the blend of
// what they are looked up as.
int32_t ZelFindCurveBlendWeight(int32_t source, int32_t destination, int32_t weight, const zel::BlendCurve& curve);
