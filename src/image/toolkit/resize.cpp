/*
 * Brings pictures to other sizes, either by averaging areas in one go or by doubling and halving
 * until an interpolation can finish. The averaging works out with Shares how much each old pixel
 * gives to the new ones, then reduces across into a narrower picture and down from there. The
 * stepwise way keeps its current picture in Work, which holds on to the last good state when a
 * step fails. ResizeToolkitImage chooses between the two from the sizes.
 */
#include "image/toolkit/resize.h"

#include <algorithm>
#include <vector>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "image/rows.h"
#include "image/toolkit/pixel_kind.h"

namespace zel {

using namespace zel::toolkit;

namespace {

// For every old position the new one that its far edge falls into, its share in that one and in the one before. Shares
// are measured in new pixels, so those of one new pixel add up to 1.
struct Shares {
  // Does not decrease from one position to the next, which the binary search in Reduce relies on.
  // It can be one past the last new pixel, and then inLast is 0.
  std::vector<int32_t> last;
  std::vector<double> inLast, inBefore;

  Shares(uint32_t from, uint32_t to) : last(from), inLast(from), inBefore(from) {
    const double ratio = static_cast<double>(to) / from;
    for (uint32_t i = 0; i < from; ++i) {
      // From 5 to 2 the ratio is 0.4. Old pixel 2 ends at 1.2, so k = 1 with a = 0.2 and b = 0.2:
      // it is split between new pixels 1 and 0. New pixel 0 gets 0.4 + 0.4 + 0.2 = 1.
      int64_t k = (int64_t{i} + 1) * to / from;
      double a = (i + 1.0) * ratio - static_cast<double>(k), b = ratio - a;
      // A negative b means that the old pixel starts inside k as well, so its whole width goes
      // there.
      if (b < 0) {
        a = ratio, b = 0;
      } else if (a == 0) {
        // The far edge lies exactly on a border, so the pixel belongs wholly to the one before:
        // old pixel 4 of 5 has k = 2 and moves to new pixel 1.
        a = ratio, b = 0, --k;
      }
      // Rounding can leave a tiny share for a pixel after the end, or a negative one. It is
      // dropped, or ReduceRow would write past its sums.
      if (a < 0 || k >= to) a = 0;
      last[i] = static_cast<int32_t>(k), inLast[i] = a, inBefore[i] = b;
    }
  }
};

// `sums` has room for one new row.
template <class Kind>
void ReduceRow(const typename Kind::Sample* in, const Shares& shares, double* sums, typename Kind::Sample* out,
               int32_t count) {
  constexpr int S = Kind::kSamples;
  std::fill_n(sums, static_cast<size_t>(count) * S, 0.0);
  for (size_t i = 0; i < shares.last.size(); ++i, in += S) {
    // May point just behind the sums. That is harmless because inLast is 0 in that case, and the
    // share before lands on the last pixel.
    double* to = sums + static_cast<ptrdiff_t>(shares.last[i]) * S;
    if (const double a = shares.inLast[i]; a > 0)
      for (int s = 0; s < S; ++s) to[s] += a * Kind::Load(in, s);
    if (const double b = shares.inBefore[i]; b > 0)
      for (int s = 0; s < S; ++s) to[s - S] += b * Kind::Load(in, s);
  }
  for (int32_t x = 0; x < count; ++x)
    for (int s = 0; s < S; ++s) out[x * S + s] = Kind::Round(sums[x * S + s], s);
}

template <class Kind>
inline void AddRow(const typename Kind::Sample* in, double share, double* sums, int32_t count) {
  constexpr int S = Kind::kSamples;
  for (int32_t x = 0; x < count; ++x)
    for (int s = 0; s < S; ++s) sums[x * S + s] += share * Kind::Load(in + x * S, s);
}

template <class Kind>
ToolkitImage Reduce(const ToolkitImage& source, uint32_t width, uint32_t height) {
  using Sample = typename Kind::Sample;
  constexpr uint32_t S = Kind::kSamples;
  const ToolkitImage narrow = CreateToolkitImage(source.format, width, source.height);
  ToolkitImage result = CreateToolkitImage(source.format, width, height);
  // Both sides must not grow: Shares has room for only two new pixels per old one.
  const Shares across(source.width, width), down(source.height, height);
  const auto in = source.Samples<const Sample>(S);
  const auto middle = narrow.Samples<Sample>(S), out = result.Samples<Sample>(S);
  const auto count = static_cast<int32_t>(width);
  const auto options = RowsFor(uint64_t{source.width} * source.height * S);
  Check(ParallelRows(
      in.height(),
      [&](int32_t begin, int32_t end) {
        // Each range of rows has its own sums, so ranges that run side by side do not mix their
        // totals.
        Scratch<double> scratch;
        double* sums = scratch.Get(uint64_t{width} * S);
        for (int32_t y = begin; y < end; ++y) ReduceRow<Kind>(in[y], across, sums, middle[y], count);
      },
      options));
  Check(ParallelRows(
      out.height(),
      [&](int32_t begin, int32_t end) {
        Scratch<double> scratch;
        double* sums = scratch.Get(uint64_t{width} * S);
        for (int32_t y = begin; y < end; ++y) {
          std::fill_n(sums, size_t{width} * S, 0.0);
          // Starts at the first old row whose far edge falls into new row y; rows before it give
          // nothing to y.
          auto row = static_cast<int32_t>(std::lower_bound(down.last.begin(), down.last.end(), y) - down.last.begin());
          for (; row < in.height() && down.last[row] <= y + 1; ++row) {
            // Rows that end in y give their last share, those that end in y + 1 the share before.
            // From 5 rows to 2, row 0 takes 0.4, 0.4 and 0.2 of old rows 0 to 2; old rows 3 and 4
            // have 0 there and are skipped.
            const double share = down.last[row] == y ? down.inLast[row] : down.inBefore[row];
            if (share > 0) AddRow<Kind>(middle[row], share, sums, count);
          }
          for (int32_t x = 0; x < count; ++x)
            for (uint32_t s = 0; s < S; ++s) out[y][x * S + s] = Kind::Round(sums[x * S + s], static_cast<int>(s));
        }
      },
      options));
  result.CopyAttributes(source);
  return result;
}

// Whole halves for the pairs, the last pixel as it is when it has no partner. Samples count as unsigned here.
template <class Kind>
ToolkitImage HalveWidth(const ToolkitImage& source) {
  using Sample = typename Kind::Sample;
  constexpr int S = Kind::kSamples;
  // Rounded up, so an odd width keeps its last column: 5 becomes 3.
  ToolkitImage result = CreateToolkitImage(source.format, source.width / 2 + source.width % 2, source.height);
  const auto in = source.Samples<const Sample>(S);
  const auto out = result.Samples<Sample>(S);
  for (int32_t y = 0; y < out.height(); ++y) {
    const Sample* from = in[y];
    for (uint32_t x = 0; x < result.width; ++x) {
      // Without a partner the pixel is averaged with itself, which leaves it unchanged. At width 5
      // this happens for x = 2.
      const Sample* next = from + (2 * x + 1 < source.width ? S : 0);
      for (int s = 0; s < S; ++s) out[y][x * S + s] = static_cast<Sample>((from[s] + next[s]) >> 1);
      from += 2 * S;
    }
  }
  result.CopyAttributes(source);
  return result;
}

template <class Kind>
ToolkitImage HalveHeight(const ToolkitImage& source) {
  using Sample = typename Kind::Sample;
  ToolkitImage result = CreateToolkitImage(source.format, source.width, source.height / 2 + source.height % 2);
  const auto in = source.Samples<const Sample>(Kind::kSamples);
  const auto out = result.Samples<Sample>(Kind::kSamples);
  for (int32_t y = 0; y < out.height(); ++y) {
    // With an odd height the last row has no partner below, so the clamped row is that same row
    // again.
    const Sample *upper = in[2 * y], *lower = in.ClampedRow(2 * y + 1);
    for (int32_t x = 0; x < out.width(); ++x) out[y][x] = static_cast<Sample>((upper[x] + lower[x]) >> 1);
  }
  result.CopyAttributes(source);
  return result;
}

// The picture that the steps have led to: the source itself until the first one.
class Work {
 public:
  // Keeps only a reference, so the source must outlive this object.
  explicit Work(const ToolkitImage& source) : source_(source) {}
  const ToolkitImage& operator*() const { return made_.data ? made_ : source_; }
  const ToolkitImage* operator->() const { return &**this; }
  // False, with the picture as it was, when the step fails: the last interpolation then does more.
  template <class Step>
  bool Try(Step&& step) {
    try {
      // The step reads the current picture, which may be made_ itself. made_ is replaced only
      // after the step has returned, so an exception leaves it whole.
      made_ = step(**this);
      return true;
    } catch (const CZelException&) {
      return false;
    }
  }
  // Moves the made picture out, so this has to be the last use. An untouched source is copied,
  // since it belongs to the caller.
  ToolkitImage Take() { return made_.data ? std::move(made_) : CopyToolkitImage(source_); }

 private:
  const ToolkitImage& source_;
  ToolkitImage made_;
};

// Both wanted sizes must be at least 1. With 0 the test for twice the size would hold for ever, as
// halving a side of 1 gives 1 again.
void HalveTowards(Work& work, uint32_t width, uint32_t height) {
  for (bool halved = work->width > width || work->height > height; halved;) {
    halved = false;
    // A side is halved only while it is at least twice the wanted size, so it never falls below
    // it: 1000 towards 300 stops at 500. A failed step does not count as halved, which ends the
    // loop.
    if (work->width >= uint64_t{width} * 2) halved |= work.Try(HalveToolkitImageWidth);
    if (work->height >= uint64_t{height} * 2) halved |= work.Try(HalveToolkitImageHeight);
  }
}

ToolkitImage Stepwise(const ToolkitImage& source, uint32_t width, uint32_t height, bool cubic) {
  RefuseEmpty(source);
  const uint32_t w = std::max(width, 1u), h = std::max(height, 1u);
  Work work(source);
  // Cubic also doubles at exactly half the size: 100 to 200 then needs no interpolation, while
  // linear leaves that last factor of 2 to it.
  auto isShort = [cubic](uint32_t now, uint32_t wanted) { return cubic ? now <= wanted / 2 : now < wanted / 2; };
  // Doubling affects both sides even if only one is short. From 100 x 100 to 400 x 100 cubic goes
  // up to 400 x 400, and HalveTowards brings the height back.
  if (work->width < w || work->height < h)
    while ((isShort(work->width, w) || isShort(work->height, h)) && work.Try(UpscaleToolkitImage2x)) {
    }
  HalveTowards(work, w, h);
  if (work->width == w && work->height == h) return work.Take();
  return cubic ? ResampleToolkitImageBicubic(*work, w, h) : ResampleToolkitImageBilinear(*work, w, h);
}

}  // namespace

ToolkitImage ReduceToolkitImageByArea(const ToolkitImage& source, uint32_t width, uint32_t height) {
  RefuseEmpty(source);
  if (width > source.width || height > source.height) throw CZelException(kZelError_OutOfMemory);
  if (width == source.width && height == source.height) return CopyToolkitImage(source);
  return WithKind(source.format, [&]<class Kind>(Kind) { return Reduce<Kind>(source, width, height); });
}

ToolkitImage HalveToolkitImageWidth(const ToolkitImage& source) {
  return WithKind(source.format, [&]<class Kind>(Kind) { return HalveWidth<Kind>(source); });
}

ToolkitImage HalveToolkitImageHeight(const ToolkitImage& source) {
  return WithKind(source.format, [&]<class Kind>(Kind) { return HalveHeight<Kind>(source); });
}

ToolkitImage ResizeToolkitImageStepwiseBicubic(const ToolkitImage& source, uint32_t width, uint32_t height) {
  return Stepwise(source, width, height, true);
}

ToolkitImage ResizeToolkitImageStepwiseBilinear(const ToolkitImage& source, uint32_t width, uint32_t height) {
  return Stepwise(source, width, height, false);
}

ToolkitImage ResizeToolkitImage(const ToolkitImage& source, uint32_t width, uint32_t height) {
  // Only checks the format. Later Work::Try would swallow the exception, and a picture that
  // already has the right size would be copied without any check.
  WithKind(source.format, [](auto) {});
  if (width < source.width && height < source.height) return ReduceToolkitImageByArea(source, width, height);
  // More than twice the size on either side leads to linear steps: 100 to 200 is still cubic, 100
  // to 201 is not.
  const bool far = uint64_t{source.width} * 2 < width || uint64_t{source.height} * 2 < height;
  return Stepwise(source, width, height, !far);
}

ToolkitImage ShrinkToolkitImage(const ToolkitImage& source, uint32_t width, uint32_t height) {
  return ReduceToolkitImageByArea(source, width, height);
}

ToolkitImage ShrinkToolkitImageByHalving(const ToolkitImage& source, uint32_t width, uint32_t height) {
  RefuseEmpty(source);
  if (width > source.width || height > source.height) throw CZelException(kZelError_OutOfMemory);
  const uint32_t w = std::max(width, 1u), h = std::max(height, 1u);
  Work work(source);
  HalveTowards(work, w, h);
  // If the halvings succeeded, less than a factor of 2 is left on each side for the averaging. If
  // one failed, the averaging covers the rest all the same.
  return work->width == w && work->height == h ? work.Take() : ReduceToolkitImageByArea(*work, w, h);
}

}  // namespace zel
