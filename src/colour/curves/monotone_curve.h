// A smooth curve through rising points that never overshoots them: for tables of which only some values are known.
#pragma once

#include <span>
#include <vector>

namespace zel {

class MonotoneCurve {
 public:
  // x must rise strictly.
  MonotoneCurve(std::span<const double> x, std::span<const double> y);
  double At(double t) const;  // the end values beyond the ends

 private:
  std::vector<double> x_, y_, slope_;
};

}  // namespace zel
