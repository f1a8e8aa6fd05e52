/*
 * Finds the least and greatest sample of an integer plane: each row is scanned by itself, and the
 * row results are joined from the top down.
 */
#include "hdr/planes.h"

#include "base/vectorised.h"

namespace zel::hdr {
namespace {

template <class T>
ZEL_VECTORISED Range<T> RangeOfRow(const T* row, int32_t width) {
  // Starting from the first sample needs a width of at least one.
  T least = row[0], most = row[0];
  for (int32_t x = 0; x < width; ++x) {
    const T value = row[x];
    least = value < least ? value : least;
    most = value > most ? value : most;
  }
  return {least, most};
}

template <class T>
Range<T> RangeOfPlane(Plane<const T> plane) {
  return JoinRows(
      SizeOf(plane), [&](int32_t y) { return RangeOfRow(plane[y], plane.width()); }, Range<T>::Join);
}

}  // namespace

Range<uint8_t> RangeOf(Plane<const uint8_t> plane) { return RangeOfPlane(plane); }
Range<uint16_t> RangeOf(Plane<const uint16_t> plane) { return RangeOfPlane(plane); }

}  // namespace zel::hdr
