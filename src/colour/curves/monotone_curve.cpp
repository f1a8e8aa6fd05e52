/*
 * Interpolates between known points with cubic Hermite pieces. The constructor works out one slope
 * per point, and At finds the piece around t and mixes its end values and slopes. At needs at
 * least one point.
 */
#include "colour/curves/monotone_curve.h"

#include <algorithm>

namespace zel {

MonotoneCurve::MonotoneCurve(std::span<const double> x, std::span<const double> y)
    : x_(x.begin(), x.end()), y_(y.begin(), y.end()), slope_(x.size(), 0.0) {
  const size_t n = x_.size();
  const auto secant = [&](size_t i) { return (y_[i + 1] - y_[i]) / (x_[i + 1] - x_[i]); };
  if (n < 2) return;
  slope_[0] = secant(0);
  slope_[n - 1] = secant(n - 2);
  // The weighted harmonic mean of the neighbouring slopes keeps every piece between its ends.
  for (size_t i = 1; i + 1 < n; ++i) {
    const double before = secant(i - 1), after = secant(i);
    // Where the curve turns or runs flat the slope stays 0, which prevents an overshoot.
    if (before * after <= 0) continue;
    const double h0 = x_[i] - x_[i - 1], h1 = x_[i + 1] - x_[i];
    // With equal widths, slopes of 1 and 3 give 1.5, nearer the flatter one.
    slope_[i] = 3 * (h0 + h1) / ((2 * h1 + h0) / before + (h1 + 2 * h0) / after);
  }
}

double MonotoneCurve::At(double t) const {
  if (t <= x_.front()) return y_.front();
  if (t >= x_.back()) return y_.back();
  const auto k = static_cast<size_t>(std::upper_bound(x_.begin(), x_.end(), t) - x_.begin()) - 1;
  const double h = x_[k + 1] - x_[k], u = (t - x_[k]) / h, v = 1 - u;
  return y_[k] * (1 + 2 * u) * v * v + y_[k + 1] * u * u * (3 - 2 * u) +
         h * u * v * (slope_[k] * v - slope_[k + 1] * u);
}

}  // namespace zel
