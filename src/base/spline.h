// The one cubic spline of the engine: tone curves, tone tables and lens curves all pass through it.
// Make it once from the control points, then ask for single values (At) or for a whole table (Sample), which walks the
// intervals instead of searching them and gives exactly the same values.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace zel {

class Spline {
 public:
  static constexpr double kNaturalEnd = 1e30;  // a slope this steep asks for an end without curvature

  // Control points must rise in x: a point with the x of the one before replaces it, a falling x (or one that is not a
  // number) is left out. One point gives a constant, none gives 0.
  Spline(std::span<const double> x, std::span<const double> y, double firstSlope = kNaturalEnd,
         double lastSlope = kNaturalEnd);

  // The cubic of the interval around t; beyond the ends the outermost cubic goes on.
  double At(double t) const;
  // The same, but the straight line between the two points where the curvature changes too much to be trusted.
  double DampedAt(double t) const;

  // out[i] = At(start + i * step), or DampedAt; step must be above 0.
  void Sample(double start, double step, std::span<double> out, bool damped = false) const;

  size_t size() const { return x_.size(); }

 private:
  size_t IntervalAt(double t) const;
  bool IsCalm(size_t interval) const;

  std::vector<double> x_, y_, bend_;  // bend: the second derivative at each point
};

}  // namespace zel
