// The cheap last steps of a tone mapping, which a host's sliders repeat: curves over the codes, and saturation.
#pragma once

#include "hdr/colour_picture.h"

namespace zel::hdr {

class CodeCurve {
 public:
  // One of a family of seven, or between two of them: 0 the darkest, 0.5 the identity, 1 and more the brightest.
  static CodeCurve Brightness(double strength);
  // A picture blended with itself; 0 percent is the identity.
  static CodeCurve Contrast(double percent);
  // A straight line through mid grey.
  static CodeCurve Slope(double degrees);

  // `out` may be `in`.
  void Apply(const uint16_t* in, uint16_t* out, int32_t count) const;

 private:
  CodeCurve();  // the identity
  std::vector<uint16_t> table_;
};

class SaturationControl {
 public:
  // 0 grey, 50 unchanged; up to 80 vividness rises, beyond that all colours alike. Throws 96 above 100.
  explicit SaturationControl(uint32_t setting);
  void Apply(Rows3<uint16_t> row, int32_t width) const;

 private:
  int32_t vividness_ = 0, percent_ = 100;
  std::array<int32_t, 9> matrix_;  // in thousandths
};

}  // namespace zel::hdr
