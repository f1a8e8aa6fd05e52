/*
 * Resizes and blurs planes of real numbers, with the rows of the result shared out among workers.
 * Averaging first works out which source samples fall under each new one, then sums down and
 * across; interpolation looks up two neighbours and a share per axis. Each band works with a
 * scratch row of its own.
 */
#include "hdr/resampling.h"

#include <cmath>

#include "base/scratch.h"
#include "base/vectorised.h"

namespace zel::hdr {
namespace {

struct Window {
  int32_t first, count;
};

std::vector<Window> WindowsOf(int32_t from, int32_t to, double reach) {
  const double scale = static_cast<double>(from) / to;
  std::vector<Window> windows(to);
  for (int32_t i = 0; i < to; ++i) {
    const double centre = (i + 0.5) * scale - 0.5;
    const int32_t first = std::max(0, ToInt(std::ceil(centre - scale * reach)));
    windows[i] = {first, std::min(ToInt(std::floor(centre + scale * reach)), from - 1) - first + 1};
  }
  return windows;
}

template <class T>
ZEL_VECTORISED void AddRow(const T* in, T* sums, int32_t width) {
  for (int32_t x = 0; x < width; ++x) sums[x] += in[x];
}

template <class T>
ZEL_VECTORISED void InterpolateRow(const T* upper, const T* lower, T share, int32_t width,
                                   const typename BilinearRows<T>::Axis& across, T* between, T* __restrict out) {
  // Mixing down first, over the source's width, leaves one finished row from which the second loop
  // can pick by index.
  for (int32_t x = 0; x < width; ++x) between[x] = upper[x] * (1 - share) + lower[x] * share;
  const int32_t *first = across.first.data(), *second = across.second.data();
  const T* shares = across.share.data();
  const size_t count = across.share.size();
  for (size_t x = 0; x < count; ++x) out[x] = between[first[x]] * (1 - shares[x]) + between[second[x]] * shares[x];
}

inline float Blur121(float before, float here, float after) { return (before + 2 * here + after) * 0.25f; }

ZEL_VECTORISED void BlurRow(const float* above, const float* here, const float* below, float* between, float* out,
                            int32_t width) {
  for (int32_t x = 0; x < width; ++x) between[x + 1] = Blur121(above[x], here[x], below[x]);
  // The row between is two wider than the picture; its end places repeat the outermost samples, so
  // the loop below needs no case for the edges.
  between[0] = between[1], between[width + 1] = between[width];
  for (int32_t x = 0; x < width; ++x) out[x] = Blur121(between[x], between[x + 1], between[x + 2]);
}

}  // namespace

// A side of 1000 and a limit of 300 give 1000, 500, 250 and so 2 halvings. The limit must be at
// least 1, since the side ends at 0 and stays there.
int HalvingsUntilBelow(Size size, int64_t limit) {
  int halvings = 0;
  for (int64_t side = std::min(size.width, size.height); side >= limit; side /= 2) ++halvings;
  return halvings;
}

template <class T>
void AverageWindows(Plane<const T> in, Plane<T> out, double reach) {
  const auto columns = WindowsOf(in.width(), out.width(), reach), rows = WindowsOf(in.height(), out.height(), reach);
  ForBands(SizeOf(out), [&](int32_t begin, int32_t end) {
    Scratch<T> scratch;
    T* sums = scratch.Get(in.width());
    for (int32_t y = begin; y < end; ++y) {
      std::fill_n(sums, in.width(), T{0});
      for (int32_t i = 0; i < rows[y].count; ++i) AddRow(in[rows[y].first + i], sums, in.width());
      T* row = out[y];
      // The sums already hold rows[y].count rows, so the mean divides by the columns times the
      // rows of the window.
      for (const auto [first, count] : columns)
        *row++ = std::accumulate(sums + first, sums + first + count, T{0}) / static_cast<T>(count * rows[y].count);
    }
  });
}
template void AverageWindows(Plane<const double>, Plane<double>, double);

OwnedPlane<float> DownsampleArea(Plane<const float> in) {
  OwnedPlane<float> out(in.width() / 2, in.height() / 2);
  AverageWindows<float>(in, out, 0.5);
  return out;
}

template <class T>
BilinearRows<T>::Axis::Axis(int32_t from, int64_t to) : first(to), second(to), share(to) {
  const double scale = from / static_cast<double>(to);
  for (int32_t i = 0; i < to; ++i) {
    const double place = std::clamp((i - 0.5) * scale, 0.0, from - 1.0);
    first[i] = static_cast<int32_t>(place);
    // At the last sample there is no next one, so it stands in for its own neighbour.
    second[i] = std::min(first[i] + 1, from - 1);
    share[i] = static_cast<T>(place - first[i]);
  }
}

template <class T>
BilinearRows<T>::BilinearRows(Plane<const T> in, Size size)
    : in_(in), across_(in.width(), size.width), down_(in.height(), size.height) {}

template <class T>
void BilinearRows<T>::Get(int32_t y, T* spare, T* out) const {
  InterpolateRow<T>(in_[down_.first[y]], in_[down_.second[y]], down_.share[y], in_.width(), across_, spare, out);
}
template class BilinearRows<float>;
template class BilinearRows<double>;

OwnedPlane<float> ResampleBilinear(Plane<const float> in, Size size) {
  OwnedPlane<float> out(static_cast<int32_t>(size.width), static_cast<int32_t>(size.height));
  const BilinearRows<float> rows(in, size);
  ForBands(size, [&](int32_t begin, int32_t end) {
    Scratch<float> spare;
    for (int32_t y = begin; y < end; ++y) rows.Get(y, spare.Get(in.width()), out[y]);
  });
  return out;
}

OwnedPlane<float> BlurPlane121(Plane<const float> in) {
  OwnedPlane<float> out(in.width(), in.height());
  ForBands(SizeOf(in), [&](int32_t begin, int32_t end) {
    Scratch<float> between;
    for (int32_t y = begin; y < end; ++y)
      BlurRow(in.ClampedRow(y - 1), in[y], in.ClampedRow(y + 1), between.Get(in.width() + 2), out[y], in.width());
  });
  return out;
}

}  // namespace zel::hdr
