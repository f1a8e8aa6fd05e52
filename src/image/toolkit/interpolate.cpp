// The last step to an exact size: linear, cubic or nearest. Across first, into a picture of the new width, then down.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "base/vectorised.h"
#include "image/rows.h"
#include "image/toolkit/pixel_kind.h"
#include "image/toolkit/resize.h"

namespace zel {

using namespace zel::toolkit;

namespace {

// `across(from, to)` gives one row its new width; `down(rows, y, to)` makes row y of the result from those.
template <class Kind, class Across, class Down>
ToolkitImage AcrossThenDown(const ToolkitImage& source, uint32_t width, uint32_t height, Across across, Down down) {
  using Sample = typename Kind::Sample;
  constexpr int S = Kind::kSamples;
  // The picture in between has the new width but still the old height, and its samples are already
  // rounded to the format's own type.
  const ToolkitImage wide = CreateToolkitImage(source.format, width, source.height);
  ToolkitImage result = CreateToolkitImage(source.format, width, height);
  const auto in = source.Samples<const Sample>(S);
  const auto middle = wide.Samples<Sample>(S), out = result.Samples<Sample>(S);
  const auto options = RowsFor(uint64_t(middle.width()) * std::max(middle.height(), out.height()));
  const auto eachRow = [&](int32_t rows, auto&& make) {
    Check(ParallelRows(
        rows,
        [&](int32_t begin, int32_t end) {
          for (int32_t y = begin; y < end; ++y) make(y);
        },
        options));
  };
  eachRow(in.height(), [&](int32_t y) { across(in[y], middle[y]); });
  // A row of the result may draw on several rows of middle, so the pass across has to be finished
  // first.
  eachRow(out.height(), [&](int32_t y) { down(middle, y, out[y]); });
  result.CopyAttributes(source);
  return result;
}

// ---- linear ----

struct LinearTap {
  int32_t a, b;
  uint32_t share;  // of b, in 1 / 65536
};

std::vector<LinearTap> LinearTaps(uint32_t from, uint32_t to) {
  const double scale = static_cast<double>(to) / from;
  std::vector<LinearTap> taps(to);
  for (uint32_t i = 0; i < to; ++i) {
    // Centres of pixels are matched, and places before the first centre are held at 0. From 4 to
    // 8, i = 0 gives -0.25 and so 0, while i = 1 gives 0.25: pixels 0 and 1 with a share of 16384.
    const double place = std::max((i + 0.5) / scale - 0.5, 0.0);
    const auto a = std::min(static_cast<int32_t>(place), static_cast<int32_t>(from) - 1);
    // At the far end b stays on the last pixel, which is then mixed with itself, so the share no
    // longer matters there.
    taps[i] = {a, std::min(a + 1, static_cast<int32_t>(from) - 1), static_cast<uint32_t>((place - a) * 65536)};
  }
  return taps;
}

// Both branches cut down instead of rounding to the nearest: 100 and 200 with a share of 16384
// make 8192000 >> 16 = 125.
template <class Kind>
inline typename Kind::Sample Mix(const typename Kind::Sample* a, const typename Kind::Sample* b, uint32_t share,
                                 int s) {
  if (Kind::IsSigned(s)) {
    // The sum is signed and 64 bits wide because share is unsigned and would turn negative samples
    // into large positive ones. The shift goes downwards: -1 and -2 in equal shares give -2.
    const int64_t value = int64_t{Kind::Load(a, s)} * (65536 - share) + int64_t{Kind::Load(b, s)} * share;
    return static_cast<typename Kind::Sample>(value >> 16);
  }
  // The shares add up to 65536, so even 65535 * 65536 still fits 32 unsigned bits.
  return static_cast<typename Kind::Sample>((a[s] * (65536 - share) + b[s] * share) >> 16);
}

template <class Kind>
ToolkitImage Linear(const ToolkitImage& source, uint32_t width, uint32_t height) {
  using Sample = typename Kind::Sample;
  constexpr int S = Kind::kSamples;
  const auto across = LinearTaps(source.width, width), down = LinearTaps(source.height, height);
  const auto makeAcross = [&](const Sample* from, Sample* to) {
    for (const LinearTap& tap : across) {
      for (int s = 0; s < S; ++s) to[s] = Mix<Kind>(from + tap.a * S, from + tap.b * S, tap.share, s);
      to += S;
    }
  };
  // Without the exception for one row, 4 source rows would give place 1.5, an even mix of rows 1
  // and 2. Across there is no such exception: a single column does take that middle.
  const auto makeDown = [&](Plane<Sample> rows, int32_t y, Sample* to) {
    // A single row is the first one, not the middle.
    const LinearTap tap = height < 2 ? LinearTap{0, 0, 0} : down[y];
    const Sample *a = rows[tap.a], *b = rows[tap.b];
    for (uint32_t x = 0; x < width; ++x, a += S, b += S, to += S)
      for (int s = 0; s < S; ++s) to[s] = Mix<Kind>(a, b, tap.share, s);
  };
  return AcrossThenDown<Kind>(source, width, height, makeAcross, makeDown);
}

// ---- cubic ----

// 8-bit samples are weighed in whole numbers of 1 / 2^22, 16-bit ones in doubles.
template <class Kind>
struct Cubic {
  using Sample = typename Kind::Sample;
  using Weight = std::conditional_t<sizeof(Sample) == 1, int32_t, double>;
  struct Tap {
    // The four neighbours in the line, from one before the place to two after it, with the weight
    // of each at the same index.
    int32_t place[4];
    Weight weight[4];
  };

  // d is a distance and must not be negative. The curve is 1 at 0, 0 at 1 and 2, and negative in
  // between those two, so sums can leave the range of a sample and have to be clamped.
  static double Kernel(double d) {
    if (d < 1) return d * d * d - 2 * d * d + 1;
    return d < 2 ? -d * d * d + 5 * d * d - 8 * d + 4 : 0;
  }
  static std::vector<Tap> Taps(uint32_t from, uint32_t to) {
    // Unlike the linear taps, these match the first pixels and not the centres: at twice the size,
    // result pixel 2 is source pixel 1 itself.
    const double scale = static_cast<double>(to) / from, half = std::floor(scale * 0.5);
    std::vector<Tap> taps(to);
    for (uint32_t x = 0; x < to; ++x) {
      // x - half can be negative, but never by more than half a source pixel, so cutting towards
      // zero gives 0 and i does not go below it.
      const auto i = static_cast<int32_t>((x - half) / scale);
      const double t = x / scale - i;
      double weights[4] = {Kernel(1 + t), Kernel(t), Kernel(1 - t), Kernel(2 - t)};
      // Outside the open range from 0 to 1 one pixel counts alone, the one at i or the one after
      // it. At twice the size x = 2 has i = 0 and t = 1 and takes pixel 1; x = 1 has t = 0.5 and
      // weights -0.125, 0.625, 0.625, -0.125.
      if (t <= 0 || t >= 1) {
        for (int k = 0; k < 4; ++k) weights[k] = k == (t <= 0 ? 1 : 2);
      }
      for (int k = 0; k < 4; ++k) {
        // Near the ends i - 1 and i + 2 fall outside the line, so the places are clamped before
        // they serve as indices.
        taps[x].place[k] = ClampIndex(i - 1 + k, static_cast<int32_t>(from));
        taps[x].weight[k] = static_cast<Weight>(sizeof(Sample) == 1 ? weights[k] * 4194304 : weights[k]);
      }
    }
    return taps;
  }
  static Sample Sum(const Sample* a, const Sample* b, const Sample* c, const Sample* d, const Weight* w, int s) {
    const auto sum =
        Kind::Load(a, s) * w[0] + Kind::Load(b, s) * w[1] + Kind::Load(c, s) * w[2] + Kind::Load(d, s) * w[3];
    // 32 bits are enough: the positive weights add up to at most 1.25, and 1.25 * 255 * 2^22 is
    // about 1.34e9. Samples 0, 255, 255, 0 halfway between pixels reach 318 and are clamped to
    // 255.
    if constexpr (sizeof(Sample) == 1) {
      return static_cast<Sample>(std::clamp(sum >> 22, 0, 255));
    } else {
      return Kind::Round(sum, s);
    }
  }
};

template <class Kind>
ToolkitImage ResampleCubic(const ToolkitImage& source, uint32_t width, uint32_t height) {
  using Sample = typename Kind::Sample;
  constexpr int S = Kind::kSamples;
  const auto across = Cubic<Kind>::Taps(source.width, width), down = Cubic<Kind>::Taps(source.height, height);
  const auto makeAcross = [&](const Sample* from, Sample* to) {
    for (const auto& tap : across) {
      auto at = [&](int k) { return from + static_cast<ptrdiff_t>(tap.place[k]) * S; };
      for (int s = 0; s < S; ++s) to[s] = Cubic<Kind>::Sum(at(0), at(1), at(2), at(3), tap.weight, s);
      to += S;
    }
  };
  const auto makeDown = [&](Plane<Sample> rows, int32_t y, Sample* to) {
    const auto& tap = down[y];
    const Sample *a = rows[tap.place[0]], *b = rows[tap.place[1]], *c = rows[tap.place[2]], *d = rows[tap.place[3]];
    for (uint32_t x = 0; x < width; ++x, a += S, b += S, c += S, d += S, to += S)
      for (int s = 0; s < S; ++s) to[s] = Cubic<Kind>::Sum(a, b, c, d, tap.weight, s);
  };
  return AcrossThenDown<Kind>(source, width, height, makeAcross, makeDown);
}

// ---- nearest ----

std::vector<uint32_t> NearestPlaces(uint32_t from, uint32_t to) {
  // Places start in the middle of the first new pixel. From 5 to 2 the step is 2.5, and 1.25 and
  // 3.75 pick pixels 1 and 3.
  const double step = static_cast<double>(from) / to;
  std::vector<uint32_t> places(to);
  double place = step * 0.5;
  // The step is added up over the whole line, so the limit guards against rounding that would lead
  // past the last pixel.
  for (uint32_t& result : places) result = std::min(static_cast<uint32_t>(place), from - 1), place += step;
  return places;
}

}  // namespace

ToolkitImage ResampleToolkitImageBilinear(const ToolkitImage& source, uint32_t width, uint32_t height) {
  RefuseEmpty(source);
  return WithKind(source.format, [&]<class Kind>(Kind) {
    if (width == source.width && height == source.height) return CopyToolkitImage(source);
    return Linear<Kind>(source, std::max(width, 1u), std::max(height, 1u));
  });
}

// An equal size needs no shortcut: every t is then 0, one weight is 1 and both passes return the
// samples unchanged.
ToolkitImage ResampleToolkitImageBicubic(const ToolkitImage& source, uint32_t width, uint32_t height) {
  RefuseEmpty(source);
  return WithKind(source.format, [&]<class Kind>(Kind) {
    return ResampleCubic<Kind>(source, std::max(width, 1u), std::max(height, 1u));
  });
}

ToolkitImage ResampleToolkitImageNearest(const ToolkitImage& source, uint32_t width, uint32_t height) {
  // NearestPlaces computes from - 1 without a sign, which would wrap for an empty side.
  RefuseEmpty(source);
  ToolkitImage result = CreateToolkitImage(source.format, std::max(width, 1u), std::max(height, 1u));
  const auto columns = NearestPlaces(source.width, result.width), rows = NearestPlaces(source.height, result.height);
  const size_t pixel = GetToolkitBytesPerPixel(source.format);
  for (uint32_t y = 0; y < result.height; ++y) {
    const uint8_t* from = source.data + static_cast<ptrdiff_t>(rows[y]) * source.stride;
    uint8_t* to = result.data + static_cast<ptrdiff_t>(y) * result.stride;
    for (const uint32_t x : columns) std::memcpy(to, from + x * pixel, pixel), to += pixel;
  }
  result.CopyAttributes(source);
  return result;
}

}  // namespace zel
