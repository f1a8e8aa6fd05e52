#include "proc/lens/resampling.h"

#include <algorithm>
#include <limits>

#include "base/prefetch.h"
#include "base/vectorised_widest.h"
#include "os/processor.h"
#include "proc/lens/resampling_runs.h"

namespace zel {
namespace {

using namespace resampling;

inline bool Holds(const tagZelFRect& rect, const tagZelFPoint& p) {
  return (p.x >= rect.x) & (p.y >= rect.y) & (p.x <= rect.x + rect.width) & (p.y <= rect.y + rect.height);
}

inline double Within(double value, double last) {
  value = value > 0 ? value : 0;
  return value < last ? value : last;
}

ZEL_VECTORISED_WIDEST void MapRun(PictureMapping mapping, int32_t left, int32_t y, int32_t count, double lastColumn,
                                  double lastRow, Places& places) {
  float scales[kRun];
  if (mapping.scales) {
    for (int32_t i = 0; i < count; ++i) scales[i] = mapping.LengthOf(mapping.PointOf(left + i, y));
    mapping.scales.LookUp(scales, count);
  } else {
    std::fill_n(scales, count, 1.0f);
  }
  for (int32_t i = 0; i < count; ++i) {
    const tagZelFPoint q = mapping.PointOf(left + i, y), place = mapping.PlaceOf(q, scales[i]);
    const double across = Within(place.x, lastColumn), along = Within(place.y, lastRow);
    const auto column = static_cast<int32_t>(across), row = static_cast<int32_t>(along);
    const bool framed = Holds(mapping.frame, q), seen = Holds(mapping.seen, place);
    places.column[i] = static_cast<int32_t>((framed & seen) ? across : Places::kBlack);
    places.row[i] = row;
    places.right[i] = static_cast<float>(across - column);
    places.down[i] = static_cast<float>(along - row);
  }
}

ZEL_VECTORISED_WIDEST void WeighRows(Places& places, int32_t count) {
  for (int tap = 0; tap < 6; ++tap)
    for (int32_t i = 0; i < count; ++i) places.rowWeights[tap][i] = TapWeight(tap, places.down[i]);
}

template <class T>
T Limited(float value) {
  return static_cast<T>(std::clamp<int32_t>(static_cast<int32_t>(value + 0.5f), 0, std::numeric_limits<T>::max()));
}

// In the order in which the wide form adds.
template <class Part>
float SumOfSix(Part&& part) {
  return ((part(0) + part(1)) + (part(2) + part(3))) + (part(4) + part(5));
}

template <class T>
T SixTaps(const Plane<const T>& plane, const Places& places, int32_t i) {
  float columns[6];
  for (int across = 0; across < 6; ++across) {
    const auto part = [&](int tap) {
      return places.rowWeights[tap][i] * plane[places.row[i] - 2 + tap][places.column[i] - 2 + across];
    };
    columns[across] = SumOfSix(part) * TapWeight(across, places.right[i]);
  }
  return Limited<T>(SumOfSix([&](int across) { return columns[across]; }));
}

template <class T>
T Bilinear(const Plane<const T>& plane, const Places& places, int32_t i) {
  const int32_t left = places.column[i], right = std::min(left + 1, plane.width() - 1), top = places.row[i];
  const auto mix = [&](const T* row) {
    return row[left] + static_cast<float>(row[right] - row[left]) * places.right[i];
  };
  const float above = mix(plane[top]);
  return Limited<T>(above + (mix(plane[std::min(top + 1, plane.height() - 1)]) - above) * places.down[i]);
}

bool IsBilinear(Interpolation how) { return how == Interpolation::Bilinear || how == Interpolation::BilinearPlain; }

template <class T>
void SampleRun(const MappedPlanes<T>& planes, const Places& places, Interpolation interpolation, int32_t count,
               T* const (&out)[4]) {
  const int32_t width = planes.from[0].width(), height = planes.from[0].height();
  const bool linear = IsBilinear(interpolation);
  const bool wide =
      (interpolation == Interpolation::SixTaps || interpolation == Interpolation::Bilinear) && os::HasAvx2();
  auto sampleInside = linear ? MixInsideAvx2<T> : SampleInsideAvx2<T>;
  if constexpr (sizeof(T) == 2) {
    if (os::HasAvx512()) sampleInside = linear ? MixInsideAvx512 : SampleInsideAvx512;
  }
  for (int32_t i = 0; i < count; ++i) {
    if (wide && (i = sampleInside(planes, places, i, count, out)) == count) break;
    const int32_t x = places.column[i], y = places.row[i];
    if (x == Places::kBlack) {
      for (int32_t c = 0; c < planes.count; ++c) out[c][i] = 0;
    } else if (!linear && x >= 2 && y >= 2 && x + 3 < width && y + 3 < height) {
      for (int32_t c = 0; c < planes.count; ++c) out[c][i] = SixTaps(planes.from[c], places, i);
    } else {
      for (int32_t c = 0; c < planes.count; ++c) out[c][i] = Bilinear(planes.from[c], places, i);
    }
  }
}

// What the run in the next row reads beyond this one.
template <class T>
void PrefetchBelow(const MappedPlanes<T>& planes, const Places& places, int32_t left, int32_t y) {
  constexpr int32_t kReach = 4;
  const int32_t column = std::max(places.column[0], 0);
  for (int32_t c = 0; c < planes.count; ++c) {
    const Plane<const T> from = planes.from[c];
    const Plane<T> to = planes.to[c];
    Prefetch(from.ClampedRow(places.row[0] + kReach) + column, std::min(kRun, from.width() - column));
    Prefetch(to.ClampedRow(y + 1) + left, std::min(kRun, to.width() - left));
  }
}

}  // namespace

template <class T>
void SampleMappedRows(const MappedPlanes<T>& planes, const PictureMapping& mapping, Interpolation interpolation,
                      int32_t top, int32_t bottom) {
  Places places;
  const int32_t width = planes.to[0].width();
  const auto sample = [&](int32_t left, int32_t y) {
    const int32_t count = std::min(kRun, width - left);
    MapRun(mapping, left, y, count, planes.from[0].width() - 1, planes.from[0].height() - 1, places);
    if (!IsBilinear(interpolation)) WeighRows(places, count);
    T* out[4]{};
    for (int32_t c = 0; c < planes.count; ++c) out[c] = planes.to[c][y] + left;
    SampleRun(planes, places, interpolation, count, out);
  };
  if (mapping.column.y == 0) {
    // Not turned: along the rows, where it is easy to tell what is read next.
    for (int32_t y = top; y < bottom; ++y) {
      for (int32_t left = 0; left < width; left += kRun) {
        sample(left, y);
        PrefetchBelow(planes, places, left, y);
      }
    }
  } else {
    // Run by run downwards: whatever the angle, the next row finds most of its samples in the cache.
    for (int32_t left = 0; left < width; left += kRun)
      for (int32_t y = top; y < bottom; ++y) sample(left, y);
  }
}
template void SampleMappedRows(const MappedPlanes<uint8_t>&, const PictureMapping&, Interpolation, int32_t, int32_t);
template void SampleMappedRows(const MappedPlanes<uint16_t>&, const PictureMapping&, Interpolation, int32_t, int32_t);

}  // namespace zel
