// Exactly twice the size: every pixel stays, those between come from four neighbours, first across, then down.
#include <algorithm>
#include <array>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "image/rows.h"
#include "image/toolkit/pixel_kind.h"
#include "image/toolkit/resize.h"

namespace zel {

using namespace zel::toolkit;

namespace {

// Weights -1, 5, 5, -1 over 8 keep flat areas flat but can overshoot: 0, 255, 255, 0 with rounding
// 4 gives 2554 / 8 = 319. The results are therefore clamped when stored.
inline int32_t Between(int32_t before, int32_t a, int32_t b, int32_t after, int32_t rounding) {
  return (5 * (a + b) - before - after + rounding) / 8;
}

// Not limited here: the pass downwards wants what lies beyond the range.
template <class Sample, int S>
ZEL_VECTORISED void DoubleRow(const Sample* in, int32_t* out, int32_t width) {
  auto put = [&](int32_t x, int32_t before, int32_t next, int32_t after) {
    for (int s = 0; s < S; ++s) {
      out[2 * x * S + s] = in[x * S + s];
      out[(2 * x + 1) * S + s] = Between(in[before * S + s], in[x * S + s], in[next * S + s], in[after * S + s], 4);
    }
  };
  // Neighbours beyond the ends are replaced by the end pixel, even for a width of 1. The middle
  // loop needs x + 2 inside the row and so goes without limits. For width 5 it takes 1 and 2, the
  // last loop 3 and 4; starting that loop at 1 or later keeps a narrow row from reading x - 1 =
  // -1.
  const int32_t last = width - 1;
  put(0, 0, std::min(1, last), std::min(2, last));
  for (int32_t x = 1; x < width - 2; ++x) put(x, x - 1, x + 1, x + 2);
  for (int32_t x = std::max(1, width - 2); x < width; ++x) put(x, x - 1, std::min(x + 1, last), last);
}

template <class Sample>
ZEL_VECTORISED void StoreRow(const int32_t* in, Sample* out, int32_t count) {
  constexpr int32_t kMost = sizeof(Sample) == 1 ? 255 : 65535;
  for (int32_t i = 0; i < count; ++i) out[i] = static_cast<Sample>(std::clamp(in[i], 0, kMost));
}
template <class Sample>
ZEL_VECTORISED void StoreBetween(const int32_t* before, const int32_t* a, const int32_t* b, const int32_t* after,
                                 Sample* out, int32_t count) {
  constexpr int32_t kMost = sizeof(Sample) == 1 ? 255 : 65535;
  for (int32_t i = 0; i < count; ++i)
    out[i] = static_cast<Sample>(std::clamp(Between(before[i], a[i], b[i], after[i], 0), 0, kMost));
}

template <class Kind>
ToolkitImage Enlarge(const ToolkitImage& source) {
  using Sample = typename Kind::Sample;
  constexpr int S = Kind::kSamples;
  // Keeps the doubled sides within int32_t, in which the loops count.
  if (source.width > INT32_MAX / 2 || source.height > INT32_MAX / 2) throw CZelException(kZelError_OutOfMemory);
  ToolkitImage result = CreateToolkitImage(source.format, source.width * 2, source.height * 2);
  const auto in = source.Samples<const Sample>(S);
  const auto out = result.Samples<Sample>(S);
  Check(ParallelRows(
      in.height(),
      [&](int32_t begin, int32_t end) {
        // The four doubled rows around the one that is made; each is used four times.
        Scratch<int32_t> scratch;
        const auto count = static_cast<size_t>(out.width());
        int32_t* memory = scratch.Get(4 * count);
        std::array<int32_t*, 4> rows{memory, memory + count, memory + 2 * count, memory + 3 * count};
        // y runs from one row above the range to two below it, so at the picture's edges it relies
        // on ClampedRow for rows -1, height and height + 1.
        auto fill = [&](int32_t* row, int32_t y) {
          DoubleRow<Sample, S>(in.ClampedRow(y), row, static_cast<int32_t>(source.width));
        };
        // Each range prepares its own window and shares no rows with others. Starting at 10 it
        // holds rows 9, 10 and 11; the first pass adds 12 and writes output rows 20 and 21.
        for (int i = 0; i < 3; ++i) fill(rows[i], begin - 1 + i);
        for (int32_t y = begin; y < end; ++y) {
          fill(rows[3], y + 2);
          StoreRow(rows[1], out[2 * y], out.width());
          StoreBetween(rows[0], rows[1], rows[2], rows[3], out[2 * y + 1], out.width());
          // Moves the pointers, not the samples: the oldest buffer comes last and is overwritten
          // by the next fill.
          std::rotate(rows.begin(), rows.begin() + 1, rows.end());
        }
      },
      RowsFor(uint64_t(out.width()) * out.height())));
  result.CopyAttributes(source);
  return result;
}

}  // namespace

ToolkitImage UpscaleToolkitImage2x(const ToolkitImage& source) {
  // Has to come first, since DoubleRow handles pixel 0 without looking at the width.
  RefuseEmpty(source);
  return WithKind(source.format, [&]<class Kind>(Kind) { return Enlarge<Kind>(source); });
}

}  // namespace zel
