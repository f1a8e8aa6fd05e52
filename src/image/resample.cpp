/*
 * Resizes a rectangle of a plane by weighing old samples along each axis separately. The entry
 * points fill a Task, have it checked, and pick the instance of Run for the sample type and
 * channel count. Run computes one Axis of weights for the columns and one for the rows; then for
 * each new row SumRows blends old rows into a line of real numbers and StoreAcross blends along
 * that line and rounds. New rows don't depend on each other, so they are shared among workers,
 * each with a line of its own. Copies and exact halvings take shortcuts past the weights.
 */
#include "image/resample.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <vector>

#include "base/error.h"
#include "base/plane.h"
#include "base/prefetch.h"
#include "base/scratch.h"
#include "base/vectorised.h"
#include "image/rows.h"

#if defined(__SSE2__)
#include <xmmintrin.h>
#endif

namespace zel {
namespace {

// Enough for every size between half and full. Up to it each count has a loop of its own, which may read that many sums
// from any place on.
constexpr int kMostTaps = 8;

// For every new position the first old one that counts and its weights. All have the same number of taps, padded with
// zeros, and the weights of one tap lie side by side, so that the loops over positions vectorise.
template <class Real>
struct Axis {
  int32_t taps = 0;
  // Also false for an unscaled piece that doesn't start at the edge, because its first position is
  // then not its own index.
  bool same = true;    // every position takes just its own old one
  bool halves = true;  // every position averages two whole old ones
  // Counted from the edge of the whole plane, not of the rectangle, and in pixels, not samples.
  std::vector<int32_t> first;
  std::vector<Real> weights;  // tap t of position i at t * count + i

  const Real* Tap(int32_t t) const { return weights.data() + static_cast<size_t>(t) * first.size(); }
};

double CubicWeight(double distance) {  // Catmull-Rom
  // It is 1 at distance 0 and 0 at 1 and 2, so old pixels that are hit exactly keep their value.
  // Halfway between two, the four neighbours weigh -0.0625, 0.5625, 0.5625 and -0.0625. The
  // negative ones can push a sum outside the sample range, which Rounded cuts off.
  const double d = std::fabs(distance);
  if (d < 1) return (1.5 * d - 2.5) * d * d + 1;
  if (d < 2) return ((-0.5 * d + 2.5) * d - 4) * d + 2;
  return 0;
}

// Averages of one or two whole pixels would be sharp in one place and soft in the next.
bool ShrinksALittle(int64_t from, int64_t to, bool cubic) { return cubic && to < from && from < 2 * to; }

// The most old positions that one new position touches.
int32_t TapsFor(int64_t from, int64_t to, bool cubic) {
  // Enlarging takes the four nearest old positions for cubic and two for linear, whatever the
  // ratio.
  if (to >= from) return to == from ? 1 : cubic ? 4 : 2;
  // The stretched curve spans 4 * from / to old positions, rounded up: 3 to 2 gives 6. As from < 2
  // * to, this never exceeds 8, which is kMostTaps.
  if (ShrinksALittle(from, to, cubic)) return static_cast<int32_t>((4 * from + to - 1) / to);
  // A new position starts at some multiple of the common divisor behind an old one.
  const int64_t latestStart = to - std::gcd(from, to);
  // Shrinking 5 to 2, the latest start is 1 half behind an old position, so (1 + 5 + 1) / 2 = 3
  // old ones are touched at most. Shrinking 4 to 2, each start falls on an old one and the answer
  // is 2.
  return static_cast<int32_t>((latestStart + from + to - 1) / to);
}

// `to` positions over the old positions start .. start + from of `limit`.
template <class Real>
Axis<Real> MakeAxis(int32_t start, int32_t from, int32_t limit, int32_t to, bool cubic) {
  Axis<Real> axis;
  const int32_t wanted = TapsFor(from, to, cubic);
  // A plane may have fewer positions than the curve wants; then all of them are taps and the
  // surplus weights are added to those at the edges.
  axis.taps = std::min(wanted, limit);
  axis.first.resize(to);
  // The zeros from resize matter: weights are added to them below, and unused taps must weigh
  // nothing.
  axis.weights.resize(static_cast<size_t>(axis.taps) * to);
  const bool little = ShrinksALittle(from, to, cubic);
  // Shrinking widens the curve by the ratio, so no old pixel is skipped: for 3 to 2 it reaches 3
  // old positions to each side instead of 2.
  const double stretch = little ? static_cast<double>(from) / to : 1;
  double stretched[kMostTaps];
  for (int32_t i = 0; i < to; ++i) {
    // Old positions a .. a + n and what they weigh; those beyond the edge count for the edge.
    int32_t a, n;
    double left = 0, right = 0, position = 0, sum = 1;
    if (little) {
      position = (i + 0.5) * from / to - 0.5;
      // The first whole position inside the curve's reach; the last of the `n` may lie outside it
      // and then weighs 0.
      a = static_cast<int32_t>(std::floor(position - 2 * stretch)) + 1;
      n = wanted;
      // Sampled at a shifting offset, the stretched curve does not add up to exactly 1, so its sum
      // is kept to divide by.
      sum = 0;
      for (int32_t k = 0; k < n; ++k) sum += stretched[k] = CubicWeight((position - (a + k)) / stretch);
    } else if (to < from) {
      // In units of 1 / to of an old position everything is whole, so shares are exact.
      const int64_t begin = int64_t{i} * from, end = begin + from;
      // For 5 to 2 and i = 1, the span is 5 to 10 in halves: it starts in old position 2 and takes
      // n = 5 - 2 = 3 of them.
      a = static_cast<int32_t>(begin / to);
      n = static_cast<int32_t>((end + to - 1) / to) - a;
      left = static_cast<double>(begin), right = static_cast<double>(end);
    } else if (to == from) {
      a = i, n = 1;
    } else {
      // Pixel centres are mapped onto each other. For 2 to 4 and i = 0 this is -0.25, so linear
      // starts at a = -1 with weights 0.25 and 0.75.
      position = (i + 0.5) * from / to - 0.5;
      // Cubic needs one more old position on each side of the two that enclose the point.
      a = static_cast<int32_t>(std::floor(position)) - (cubic ? 1 : 0);
      n = cubic ? 4 : 2;
    }
    // Moves the window back inside the plane, so that all taps can be read, even those with weight
    // 0. The limit is the plane and not the rectangle: pixels around the rectangle do count where
    // the curve reaches them.
    const int32_t first = std::clamp(a + start, 0, limit - axis.taps);
    axis.first[i] = first;
    for (int32_t k = 0; k < n; ++k) {
      double weight = 1;
      if (little) {
        weight = stretched[k] / sum;
      } else if (to < from) {
        // The overlap of old position a + k with the span, as a share of the span. With 5 to 2 and
        // i = 1, old position 2 covers 4 to 6, of which 5 to 6 lies inside: 1 / 5. Positions 3 and
        // 4 give 2 / 5 each.
        weight = (std::min(right, (a + k + 1.0) * to) - std::max(left, static_cast<double>(a + k) * to)) / from;
      } else if (to > from) {
        weight = cubic ? CubicWeight(position - (a + k)) : 1 - std::fabs(position - (a + k));
      }
      // Several positions beyond the edge fall on the same tap, hence the addition: in the case of
      // 2 to 4 above, -1 and 0 both land on tap 0, which gets 0.25 + 0.75 = 1.
      const int32_t tap = ClampIndex(a + k + start, limit) - first;
      axis.weights[static_cast<size_t>(tap) * to + i] += static_cast<Real>(weight);
    }
    axis.same &= axis.taps == 1 && first == i;
  }
  // Holds for cubic too, since shrinking to exactly half is already done by averaging; both
  // weights are then 0.5.
  axis.halves = to * int64_t{2} == from && axis.taps == 2;
  return axis;
}

// acc = (add ? acc : 0) + the weighted rows.
template <class Sample, class Real>
ZEL_VECTORISED void WeighRow(const Sample* row, Real weight, Real* acc, int32_t count, bool add) {
  // The first rows of a sum overwrite the line, which still holds the sums of the new row before.
  if (add) {
    for (int32_t x = 0; x < count; ++x) acc[x] += weight * static_cast<Real>(row[x]);
  } else {
    for (int32_t x = 0; x < count; ++x) acc[x] = weight * static_cast<Real>(row[x]);
  }
}
template <class Sample, class Real>
ZEL_VECTORISED void WeighTwoRows(const Sample* row0, const Sample* row1, Real weight0, Real weight1, Real* acc,
                                 int32_t count) {
  for (int32_t x = 0; x < count; ++x)
    acc[x] = weight0 * static_cast<Real>(row0[x]) + weight1 * static_cast<Real>(row1[x]);
}
template <class Sample, class Real>
ZEL_VECTORISED void WeighFourRows(const Sample* row0, const Sample* row1, const Sample* row2, const Sample* row3,
                                  Real weight0, Real weight1, Real weight2, Real weight3, Real* acc, int32_t count,
                                  bool add) {
  if (add) {
    for (int32_t x = 0; x < count; ++x)
      acc[x] = acc[x] + weight0 * static_cast<Real>(row0[x]) + weight1 * static_cast<Real>(row1[x]) +
               weight2 * static_cast<Real>(row2[x]) + weight3 * static_cast<Real>(row3[x]);
  } else {
    for (int32_t x = 0; x < count; ++x)
      acc[x] = weight0 * static_cast<Real>(row0[x]) + weight1 * static_cast<Real>(row1[x]) +
               weight2 * static_cast<Real>(row2[x]) + weight3 * static_cast<Real>(row3[x]);
  }
}

template <class Sample, class Real>
inline Sample Rounded(Real value) {
  constexpr int32_t kMost = sizeof(Sample) == 1 ? 255 : 65535;
  // The cast cuts towards zero, so adding a half rounds values from zero up to the nearest; what
  // comes out negative is set to 0 below.
  const int32_t whole = static_cast<int32_t>(value + Real(0.5));
  return static_cast<Sample>(whole < 0 ? 0 : whole > kMost ? kMost : whole);
}

template <class Sample, class Real>
ZEL_VECTORISED void StoreRow(const Real* acc, Sample* out, int32_t count) {
  for (int32_t x = 0; x < count; ++x) out[x] = Rounded<Sample>(acc[x]);
}
template <class Sample, class Real>
ZEL_VECTORISED void StoreHalvedRow(const Real* acc, Sample* out, int32_t count) {
  // Needs no table of positions, because pairs lie one behind the other; the caller has already
  // moved `acc` to the first pair.
  for (int32_t x = 0; x < count; ++x) out[x] = Rounded<Sample>(acc[2 * x] * Real(0.5) + acc[2 * x + 1] * Real(0.5));
}

// What the sums come to where both sides are halved.
template <class Sample>
ZEL_VECTORISED void HalveRows(Plane<const Sample> in, Plane<Sample> out) {
  // Works in short pieces, so that the next two rows are fetched shortly before they are needed
  // and not a whole row ahead.
  constexpr int32_t kPiece = 128;
  for (int32_t y = 0; y < out.height(); ++y) {
    const Sample *upper = in[2 * y], *lower = in[2 * y + 1];
    Sample* __restrict to = out[y];
    for (int32_t left = 0; left < out.width(); left += kPiece) {
      const int32_t right = std::min(left + kPiece, out.width());
      // Below the last pair there are no more rows; ClampedRow keeps the row number in range
      // there.
      for (const int32_t next : {2 * y + 2, 2 * y + 3}) Prefetch(in.ClampedRow(next) + 2 * left, 2 * (right - left));
      for (int32_t x = left; x < right; ++x)
        to[x] = static_cast<Sample>((upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1] + 2) >> 2);
    }
  }
}

// Adds the taps up in order; kTaps 0 stands for any number.
template <class Sample, class Real, int kChannels, int kTaps>
ZEL_VECTORISED void StoreWeighedRow(const Real* acc, const int32_t* first, const Real* weights, int32_t anyTaps,
                                    Sample* out, int32_t count) {
  // With a fixed count the compiler can unroll the inner loop; only the instance for 0 reads
  // `anyTaps`.
  const int32_t taps = kTaps ? kTaps : anyTaps;
  for (int32_t x = 0; x < count; ++x) {
    // Positions count pixels while the line holds samples, so both the start and the step between
    // taps are multiplied by the channels.
    const Real* from = acc + first[x] * kChannels;
    for (int c = 0; c < kChannels; ++c) {
      Real sum = 0;
      for (int32_t t = 0; t < taps; ++t)
        sum += weights[static_cast<ptrdiff_t>(t) * count + x] * from[t * kChannels + c];
      out[x * kChannels + c] = Rounded<Sample>(sum);
    }
  }
}

#if defined(__SSE2__)
constexpr int32_t kGroup = 4;

// The same for one channel, four positions at once. Each takes from a place of its own, so compilers find no vectors.
template <class Sample, int kTaps>
ZEL_VECTORISED void StoreWeighedGroups(const float* acc, const int32_t* first, const float* weights, Sample* out,
                                       int32_t count) {
  // The sums of up to 256 positions are gathered on the stack, and StoreRow then rounds them in
  // one go.
  constexpr int32_t kBlock = 64 * kGroup;
  float sums[kBlock];
  for (int32_t left = 0; left < count; left += kBlock) {
    // The last block is moved back to be full instead of handling a rest: with 300 positions the
    // second one runs from 44 to 300. Some positions are computed twice, with the same result.
    left = std::min(left, std::max(count - kBlock, 0));
    const int32_t right = std::min(left + kBlock, count);
    for (int32_t x = left; x < right; x += kGroup) {
      // The last group moves back in the same way: with 6 positions, the groups start at 0 and 2.
      // This needs at least kGroup positions, which StoreWeighed makes sure of.
      x = std::min(x, right - kGroup);
      __m128 taps[kMostTaps];
      for (int t = 0; t < kTaps; t += 4) {
        // Loads four neighbouring sums for each of the four positions. Five taps thus read eight
        // sums, which can run past the end of the row; the kMostTaps spare places in Run's line
        // are there for this.
        for (int i = 0; i < kGroup; ++i) taps[t + i] = _mm_loadu_ps(acc + first[x + i] + t);
        // Before this each vector holds the taps of one position; after it, one tap of all four,
        // matching how the weights lie in memory.
        _MM_TRANSPOSE4_PS(taps[t], taps[t + 1], taps[t + 2], taps[t + 3]);
      }
      __m128 sum = _mm_setzero_ps();
      for (int t = 0; t < kTaps; ++t)
        sum = _mm_add_ps(sum, _mm_mul_ps(_mm_loadu_ps(weights + static_cast<ptrdiff_t>(t) * count + x), taps[t]));
      _mm_storeu_ps(sums + x - left, sum);
    }
    StoreRow(sums, out + left, right - left);
  }
}
#endif

template <class Sample, class Real, int kChannels, int kTaps>
void StoreWeighed(const Real* acc, const int32_t* first, const Real* weights, Sample* out, int32_t count) {
#if defined(__SSE2__)
  // The vector loop handles only one channel in float; doubles, several channels and rows of fewer
  // than four positions use the plain loop.
  if constexpr (kChannels == 1 && std::is_same_v<Real, float>)
    if (count >= kGroup) return StoreWeighedGroups<Sample, kTaps>(acc, first, weights, out, count);
#endif
  StoreWeighedRow<Sample, Real, kChannels, kTaps>(acc, first, weights, kTaps, out, count);
}

template <class Sample, class Real, int kChannels>
void StoreAcross(const Axis<Real>& across, const Real* acc, Sample* out) {
  const auto count = static_cast<int32_t>(across.first.size());
  const int32_t* first = across.first.data();
  const Real* weights = across.weights.data();
  if (across.same) return StoreRow(acc, out, count * kChannels);
  // Only for one channel: with more, two neighbouring samples belong to different colours.
  if (kChannels == 1 && across.halves) return StoreHalvedRow(acc + first[0], out, count);
  switch (across.taps) {
    case 2:
      return StoreWeighed<Sample, Real, kChannels, 2>(acc, first, weights, out, count);
    case 3:
      return StoreWeighed<Sample, Real, kChannels, 3>(acc, first, weights, out, count);
    case 4:
      return StoreWeighed<Sample, Real, kChannels, 4>(acc, first, weights, out, count);
    case 5:
      return StoreWeighed<Sample, Real, kChannels, 5>(acc, first, weights, out, count);
    case 6:
      return StoreWeighed<Sample, Real, kChannels, 6>(acc, first, weights, out, count);
    case 7:
      return StoreWeighed<Sample, Real, kChannels, 7>(acc, first, weights, out, count);
    case 8:
      return StoreWeighed<Sample, Real, kChannels, 8>(acc, first, weights, out, count);
    // Takes more than eight taps, and also a single one where the columns are merely shifted, as
    // in an unscaled piece from the middle.
    default:
      return StoreWeighedRow<Sample, Real, kChannels, 0>(acc, first, weights, across.taps, out, count);
  }
}

template <class Sample, class Real>
void SumRows(const Axis<Real>& down, int32_t y, Plane<const Sample> in, Real* acc) {
  const int32_t first = down.first[y];
  auto weight = [&](int32_t t) { return down.Tap(t)[y]; };
  // The commonest small case gets by with one pass and needs no earlier contents of the line.
  if (down.taps == 2) return WeighTwoRows(in[first], in[first + 1], weight(0), weight(1), acc, in.width());
  int32_t t = 0;
  // Four rows per pass mean fewer loads and stores of the sums; only the first group overwrites
  // them.
  for (; t + 4 <= down.taps; t += 4) {
    const int32_t row = first + t;
    WeighFourRows(in[row], in[row + 1], in[row + 2], in[row + 3], weight(t), weight(t + 1), weight(t + 2),
                  weight(t + 3), acc, in.width(), t > 0);
  }
  bool add = t > 0;
  for (; t < down.taps; ++t) {
    // Rows without weight are passed over, but if nothing was written yet the last one is taken
    // all the same, since the line would otherwise keep the sums of another row.
    if (weight(t) == 0 && (add || t + 1 < down.taps)) continue;
    WeighRow(in[first + t], weight(t), acc, in.width(), add);
    add = true;
  }
}

// Down first, into one row of sums, then across: no picture of a size in between.
template <class From, class Sample, class Real, int kChannels>
ZelError Run(Plane<const From> in, const tagZelRect& rect, Plane<Sample> out, bool cubic) {
  constexpr bool kWidens = sizeof(From) < sizeof(Sample);
  // A plane's width counts samples, so it is divided by the channels to get pixels.
  const auto across = MakeAxis<Real>(rect.x, rect.width, in.width() / kChannels, out.width() / kChannels, cubic);
  auto down = MakeAxis<Real>(rect.y, rect.height, in.height(), out.height(), cubic);
  // Going from 8 to 16 bits, the factor sits in the row weights and costs nothing per sample.
  // Scaling before rounding keeps the fractions: a mean of 1.5 becomes 384, and 255 becomes 65280.
  if (kWidens)
    for (Real& weight : down.weights) weight *= 256;
  return ParallelRows(
      out.height(),
      [&](int32_t begin, int32_t end) {
        // With nothing to weigh in either direction, rows are copied; down.first already includes
        // the top of the rectangle. Widening can't take this way or the next, because neither
        // would apply the factor of 256.
        if (!kWidens && across.same && down.taps == 1) {
          for (int32_t y = begin; y < end; ++y) std::memcpy(out[y], in[down.first[y]], out.width() * sizeof(Sample));
          return;
        }
        if constexpr (!kWidens && kChannels == 1) {
          // Whole-number averages give what the sums would: 1, 2, 2 and 1 make (6 + 2) >> 2 = 2,
          // as 1.5 rounds up to 2.
          if (across.halves && down.halves)
            return HalveRows(in.Part(rect.x, down.first[begin], rect.width, 2 * (end - begin)), out.Rows(begin, end));
        }
        Scratch<Real> scratch;
        // Covers the full width of the plane and not just the rectangle, as the columns are
        // counted from the plane's edge. The extra places are for loads that reach past the last
        // tap.
        Real* sums = scratch.Get(in.width() + kMostTaps);
        for (int32_t y = begin; y < end; ++y) {
          SumRows(down, y, in, sums);
          StoreAcross<Sample, Real, kChannels>(across, sums, out[y]);
        }
      },
      RowsFor(sizeof(Sample) * std::max(uint64_t(in.width()) * rect.height, uint64_t(out.width()) * out.height())));
}

struct Task {
  const void* source;
  tagZelSize sourceSize;
  uint32_t sourceRowBytes;
  // In pixels of the source; it must lie entirely inside it.
  tagZelRect rect;
  void* destination;
  tagZelSize destinationSize;
  uint32_t destinationRowBytes;
  bool cubic;
};

template <class From, class Sample, int kChannels>
ZelError RunSamples(const Task& task) {
  // Widths are given in samples here, which is why FitsInt tests the product with the channels.
  const Plane<const From> in(static_cast<const From*>(task.source), task.sourceRowBytes,
                             static_cast<int32_t>(task.sourceSize.width) * kChannels,
                             static_cast<int32_t>(task.sourceSize.height));
  const Plane<Sample> out(static_cast<Sample*>(task.destination), task.destinationRowBytes,
                          static_cast<int32_t>(task.destinationSize.width) * kChannels,
                          static_cast<int32_t>(task.destinationSize.height));
  // Sums of many samples need more than the 24 bits of a float to keep a constant picture constant.
  const bool many = TapsFor(task.rect.width, static_cast<int32_t>(task.destinationSize.width), false) > 40 ||
                    TapsFor(task.rect.height, static_cast<int32_t>(task.destinationSize.height), false) > 40;
  // One direction is enough to switch to double: 8000 to 100 touches 80 old positions.
  return many ? Run<From, Sample, double, kChannels>(in, task.rect, out, task.cubic)
              : Run<From, Sample, float, kChannels>(in, task.rect, out, task.cubic);
}

template <class Sample>
ZelError RunChannels(uint32_t channels, const Task& task) {
  switch (channels) {
    case 1:
      return RunSamples<Sample, Sample, 1>(task);
    case 2:
      return RunSamples<Sample, Sample, 2>(task);
    case 3:
      return RunSamples<Sample, Sample, 3>(task);
    // Stands for four channels, as Dispatch lets no other count through.
    default:
      return RunSamples<Sample, Sample, 4>(task);
  }
}

bool FitsInt(tagZelSize size, uint32_t channels) {
  // Empty sizes are refused too, so that the divisions by the new size are never by zero.
  return size.width != 0 && size.height != 0 && uint64_t{size.width} * channels <= INT32_MAX &&
         size.height <= INT32_MAX;
}

ZelError CheckTask(uint32_t channels, const Task& task) {
  if (!task.source || !task.destination) return kZelError_NullPointer;
  // Sizes come before the rectangle: one too large for an int would have given a wrong width in
  // ResamplePlane's cast.
  if (!FitsInt(task.sourceSize, channels) || !FitsInt(task.destinationSize, channels)) return kZelError_NullPointer;
  const tagZelRect& r = task.rect;
  // The sums are 64 bits wide, so a rectangle near the largest int cannot wrap round and seem to
  // fit.
  if (r.x < 0 || r.y < 0 || r.width <= 0 || r.height <= 0 || int64_t{r.x} + r.width > task.sourceSize.width ||
      int64_t{r.y} + r.height > task.sourceSize.height)
    return kZelError_NullPointer;
  return kZelError_None;
}

ZelError Dispatch(uint32_t channels, uint32_t bits, const Task& task) {
  if (channels < 1 || channels > 4 || (bits != 8 && bits != 16)) return kZelError_NullPointer;
  if (const ZelError error = CheckTask(channels, task); error != kZelError_None) return error;
  return bits == 8 ? RunChannels<uint8_t>(channels, task) : RunChannels<uint16_t>(channels, task);
}

}  // namespace

ZelError ResamplePlane(uint32_t method, uint32_t channels, uint32_t bits, const void* source, tagZelSize sourceSize,
                       uint32_t sourceRowBytes, void* destination, tagZelSize destinationSize,
                       uint32_t destinationRowBytes) {
  const tagZelRect whole{0, 0, static_cast<int32_t>(sourceSize.width), static_cast<int32_t>(sourceSize.height)};
  // Each method but kResample_Linear counts as cubic. The choice matters for enlarging and for
  // shrinking to more than half; below that both average.
  return Dispatch(channels, bits,
                  {source, sourceSize, sourceRowBytes, whole, destination, destinationSize, destinationRowBytes,
                   method != kResample_Linear});
}

ZelError ResamplePlaneRect(uint32_t, uint32_t channels, uint32_t bits, const void* source, tagZelSize sourceSize,
                           uint32_t sourceRowBytes, const tagZelRect& rect, void* destination,
                           tagZelSize destinationSize, uint32_t destinationRowBytes) {
  // The method is not looked at: a rectangle is resized as cubic.
  return Dispatch(channels, bits,
                  {source, sourceSize, sourceRowBytes, rect, destination, destinationSize, destinationRowBytes, true});
}

ZelError WidenPlaneRect(const void* source, tagZelSize sourceSize, uint32_t sourceRowBytes, const tagZelRect& rect,
                        void* destination, tagZelSize destinationSize, uint32_t destinationRowBytes) {
  const Task task{source, sourceSize, sourceRowBytes, rect, destination, destinationSize, destinationRowBytes, true};
  // Depth and channels are fixed here, so the task is checked directly instead of going through
  // Dispatch.
  if (const ZelError error = CheckTask(1, task); error != kZelError_None) return error;
  return RunSamples<uint8_t, uint16_t, 1>(task);
}

}  // namespace zel
