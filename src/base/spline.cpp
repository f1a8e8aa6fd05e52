/*
 * Interpolates control points with a piecewise cubic. The constructor filters the points and
 * solves once for the second derivative at each; At, DampedAt and Sample then only read these
 * arrays. All of them evaluate through Segment, which keeps single values and whole tables equal.
 */
#include "base/spline.h"

#include <algorithm>
#include <cmath>

#include "base/vectorised.h"

namespace zel {
namespace {

struct Segment {
  double x0, x1, y0, y1, bend0, bend1;

  // a and b are the weights of the two ends and add up to 1; the bend term vanishes at both ends,
  // so the curve passes through the points. For y = t * t from 0 to 2 both bends are 2, and t = 1
  // gives 2 - 1 = 1.
  double Cubic(double t) const {
    const double h = x1 - x0;
    const double a = (x1 - t) / h, b = (t - x0) / h;
    return a * y0 + b * y1 + ((a * a * a - a) * bend0 + (b * b * b - b) * bend1) * (h * h) / 6;
  }
  double Line(double t) const {
    const double h = x1 - x0;
    return (x1 - t) / h * y0 + (t - x0) / h * y1;
  }
};

// Each position is computed from i, not by adding steps, so no error builds up and samples do not
// depend on each other.
ZEL_VECTORISED void FillCubic(Segment s, double start, double step, int32_t first, int32_t last, double* out) {
  for (int32_t i = first; i < last; ++i) out[i] = s.Cubic(start + i * step);
}

ZEL_VECTORISED void FillLine(Segment s, double start, double step, int32_t first, int32_t last, double* out) {
  for (int32_t i = first; i < last; ++i) out[i] = s.Line(start + i * step);
}

}  // namespace

Spline::Spline(std::span<const double> x, std::span<const double> y, double firstSlope, double lastSlope) {
  const size_t given = std::min(x.size(), y.size());
  x_.reserve(given);
  y_.reserve(given);
  for (size_t i = 0; i < given; ++i) {
    if (!std::isfinite(x[i]) || !std::isfinite(y[i])) continue;
    // Compared with the last point kept, not the last one given: x of 1, 3, 2, 4 keeps 1, 3, 4.
    if (!x_.empty() && x[i] == x_.back()) {
      y_.back() = y[i];
    } else if (x_.empty() || x[i] > x_.back()) {
      x_.push_back(x[i]);
      y_.push_back(y[i]);
    }
  }
  const size_t n = x_.size();
  bend_.assign(n, 0.0);
  if (n < 2) return;

  // The tridiagonal sweep: down with the carried part in `work`, then back.
  std::vector<double> work(n, 0.0);
  // The margin lets a slope that lost some digits still count as natural. One that is not a number
  // fails the comparison and is natural too.
  const double natural = 0.99 * kNaturalEnd;
  if (firstSlope <= natural) {
    bend_[0] = -0.5;
    work[0] = (3 / (x_[1] - x_[0])) * ((y_[1] - y_[0]) / (x_[1] - x_[0]) - firstSlope);
  }
  // Until the way back, bend_ holds the factor of the next point's bend, not a derivative. p stays
  // above 1, so the division holds. Heights 0, 1, 0 at x = 0, 1, 2 with natural ends give work[1]
  // = -12 / 2 / 2 = -3, the final bend there.
  for (size_t i = 1; i + 1 < n; ++i) {
    const double sig = (x_[i] - x_[i - 1]) / (x_[i + 1] - x_[i - 1]);
    const double p = sig * bend_[i - 1] + 2;
    bend_[i] = (sig - 1) / p;
    const double turn = (y_[i + 1] - y_[i]) / (x_[i + 1] - x_[i]) - (y_[i] - y_[i - 1]) / (x_[i] - x_[i - 1]);
    work[i] = (6 * turn / (x_[i + 1] - x_[i - 1]) - sig * work[i - 1]) / p;
  }
  double qn = 0, un = 0;
  if (lastSlope <= natural) {
    const double h = x_[n - 1] - x_[n - 2];
    qn = 0.5;
    un = (3 / h) * (lastSlope - (y_[n - 1] - y_[n - 2]) / h);
  }
  bend_[n - 1] = (un - qn * work[n - 2]) / (qn * bend_[n - 2] + 1);
  for (size_t k = n - 1; k-- > 0;) bend_[k] = bend_[k] * bend_[k + 1] + work[k];
}

size_t Spline::IntervalAt(double t) const {
  // Leaving out both end points sends any t beyond them to the outermost interval. A t on an inner
  // point belongs to the interval on its right. Needs at least two points.
  const auto above = std::upper_bound(x_.begin() + 1, x_.end() - 1, t);
  return static_cast<size_t>(above - x_.begin()) - 1;
}

bool Spline::IsCalm(size_t interval) const {
  const double a = bend_[interval], b = bend_[interval + 1];
  // Bends of 10 and 8 are calm, 10 and 7 are not, as 3 exceeds 2.1. Opposite signs never pass; two
  // zeros fail as well, but there line and cubic agree.
  return 0.3 * std::abs(a) > std::abs(a - b) && 0.3 * std::abs(b) > std::abs(a - b);
}

double Spline::At(double t) const {
  if (x_.size() < 2) return x_.empty() ? 0 : y_[0];
  const size_t k = IntervalAt(t);
  return Segment{x_[k], x_[k + 1], y_[k], y_[k + 1], bend_[k], bend_[k + 1]}.Cubic(t);
}

double Spline::DampedAt(double t) const {
  if (x_.size() < 2) return x_.empty() ? 0 : y_[0];
  const size_t k = IntervalAt(t);
  const Segment s{x_[k], x_[k + 1], y_[k], y_[k + 1], bend_[k], bend_[k + 1]};
  return IsCalm(k) ? s.Cubic(t) : s.Line(t);
}

void Spline::Sample(double start, double step, std::span<double> out, bool damped) const {
  const auto count = static_cast<int32_t>(out.size());
  if (x_.size() < 2) {
    std::fill(out.begin(), out.end(), x_.empty() ? 0 : y_[0]);
    return;
  }
  int32_t next = 0;
  for (size_t k = 0; k + 1 < x_.size() && next < count; ++k) {
    const int32_t first = next;
    if (k + 2 == x_.size()) {
      next = count;
    } else {
      // Limited before the cast, since the quotient may not fit an int32_t. An interval that ends
      // before `start` gets no samples.
      const double reach = std::clamp((x_[k + 1] - start) / step, 0.0, static_cast<double>(count));
      next = std::max(first, static_cast<int32_t>(reach));
      // The division may be one off: the comparison that At() makes decides.
      while (next > first && start + (next - 1) * step >= x_[k + 1]) --next;
      while (next < count && start + next * step < x_[k + 1]) ++next;
    }
    const Segment s{x_[k], x_[k + 1], y_[k], y_[k + 1], bend_[k], bend_[k + 1]};
    if (damped && !IsCalm(k)) {
      FillLine(s, start, step, first, next, out.data());
    } else {
      FillCubic(s, start, step, first, next, out.data());
    }
  }
}

}  // namespace zel
