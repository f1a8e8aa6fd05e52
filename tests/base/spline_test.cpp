/*
 * Compares Spline with curves whose values are known, a line and a sine, and then with itself,
 * since Sample has to give the same as At and DampedAt.
 */
#include "base/spline.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace zel {
namespace {

TEST(Spline, PointsOnALineStayOnItBeyondTheEnds) {
  // The points lie on 5 + 2x at uneven distances; beyond the ends the line goes on with its slope.
  const double x[] = {0, 10, 30}, y[] = {5, 25, 65};
  const Spline spline(x, y);
  for (double t : {-20.0, 0.0, 3.5, 10.0, 29.0, 30.0, 100.0}) EXPECT_NEAR(spline.At(t), 5 + 2 * t, 1e-9) << t;
}

TEST(Spline, FollowsASineAndItsEndSlopes) {
  std::vector<double> x, y;
  for (int i = 0; i <= 16; ++i) {
    x.push_back(i * M_PI / 16);
    y.push_back(std::sin(x.back()));
  }
  // The given end slopes are those of the sine, cos(0) = 1 and cos(pi) = -1.
  const Spline natural(x, y), clamped(x, y, 1.0, -1.0);
  for (double t = 0; t < M_PI; t += 0.01) {
    EXPECT_NEAR(natural.At(t), std::sin(t), 2e-5);  // a sine has no curvature at 0 and pi
    EXPECT_NEAR(clamped.At(t), std::sin(t), 2e-5);
  }
}

TEST(Spline, PointsThatDoNotRiseNeverDivideByZero) {
  // Of the six points (0, 0), (10, 10) and (20, 20) remain: 5 falls back behind 10, and NaN does
  // not compare as larger.
  const double x[] = {0, 10, 10, 5, NAN, 20}, y[] = {0, 3, 10, 99, 1, 20};
  const Spline spline(x, y);
  EXPECT_EQ(spline.size(), 3u);
  EXPECT_NEAR(spline.At(10), 10, 1e-9);  // the second point at 10 took the place of the first
  EXPECT_NEAR(spline.At(15), 15, 1e-9);
  EXPECT_EQ(Spline({}, {}).At(3), 0);
  // A single point, here (0, 3), gives its value everywhere.
  EXPECT_EQ(Spline(std::span(x, 1), std::span(y + 1, 1)).At(77), 3);
}

TEST(Spline, ATableEqualsSingleValues) {
  const double x[] = {0, 100, 101.5, 700, 5000}, y[] = {0, 400, 380, 900, 1000};
  const Spline spline(x, y);
  // The starts lie before, on and behind the points, and steps of 64 jump right over the narrow
  // piece from 100 to 101.5.
  for (const auto& [start, step] : {std::pair{-7.0, 1.0}, {0.0, 0.5}, {0.25, 64.0}, {6000.0, 1.0}}) {
    for (bool damped : {false, true}) {
      std::vector<double> table(3000);
      spline.Sample(start, step, table, damped);
      for (size_t i = 0; i < table.size(); ++i) {
        const double t = start + static_cast<double>(i) * step;
        ASSERT_DOUBLE_EQ(table[i], damped ? spline.DampedAt(t) : spline.At(t)) << start << " " << i;
      }
    }
  }
}

}  // namespace
}  // namespace zel
