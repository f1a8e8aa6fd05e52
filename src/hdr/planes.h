// What merging, aligning and tone mapping all need of planes: loops over rows whose results
// do not depend on the number of workers, and the one way from a real number to a sample.
#pragma once

#include <algorithm>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

#include "base/error.h"
#include "base/geometry.h"
#include "base/owned_plane.h"
#include "base/parallel.h"

namespace zel::hdr {

template <class T>
Size SizeOf(const Plane<T>& plane) {
  return {plane.width(), plane.height()};
}

// band(begin, end) for all rows of a picture of this size; throws the code of the first band that failed.
template <class Band>
void ForBands(Size size, Band&& band) {
  constexpr int64_t kWorthWaking = 100000;  // pixels
  Check(ParallelRows(static_cast<int32_t>(size.height), band,
                     {.workers = size.width * size.height < kWorthWaking ? 1 : 0}));
}

template <class Row>
void ForEachRow(Size size, Row&& row) {
  ForBands(size, [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) row(y);
  });
}

// What row(y) answers, joined from the top down.
template <class Row, class Join = std::plus<>>
auto JoinRows(Size size, Row&& row, Join join = {}) {
  std::vector<decltype(row(0))> results(size.height);
  ForEachRow(size, [&](int32_t y) { results[y] = row(y); });
  return std::accumulate(results.begin() + 1, results.end(), results.front(), join);
}

// The sum of term(0) to term(count - 1), in an order that is fixed and lets the compiler use vectors.
template <class Term>
double SumOf(int32_t count, Term&& term) {
  constexpr int32_t kLanes = 16;
  decltype(term(0)) lanes[kLanes] = {};
  int32_t i = 0;
  for (; i + kLanes <= count; i += kLanes)
    for (int32_t lane = 0; lane < kLanes; ++lane) lanes[lane] += term(i + lane);
  double sum = std::accumulate(lanes, lanes + kLanes, 0.0);
  for (; i < count; ++i) sum += term(i);
  return sum;
}

template <class T>
struct Range {
  T least, most;

  // Of value(0) to value(count - 1); there is at least one.
  template <class Value>
  static Range Of(int32_t count, Value&& value) {
    Range range{value(0), value(0)};
    for (int32_t i = 1; i < count; ++i) range = Join(range, {value(i), value(i)});
    return range;
  }
  static Range Join(Range a, Range b) { return {std::min(a.least, b.least), std::max(a.most, b.most)}; }
};

Range<uint8_t> RangeOf(Plane<const uint8_t> plane);
Range<uint16_t> RangeOf(Plane<const uint16_t> plane);

inline constexpr double kFullScale = 65535;

// Truncated and limited; not-a-number gives 0. Unlike ToInt it has no branches.
inline uint16_t ToCode(double value) {
  const double above = value > 0 ? value : 0;
  return static_cast<uint16_t>(static_cast<int32_t>(above < kFullScale ? above : kFullScale));
}

}  // namespace zel::hdr
