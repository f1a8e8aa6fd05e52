// Planes of real numbers at other sizes, for the pyramids of tone mapping. T is float or double.
#pragma once

#include "hdr/planes.h"

namespace zel::hdr {

// How often the shorter side must be halved to get below `limit`.
int HalvingsUntilBelow(Size size, int64_t limit);

// Each new sample is the mean of the old ones within `reach` new pixels of its centre.
template <class T>
void AverageWindows(Plane<const T> in, Plane<T> out, double reach);

// Half the size, rounded down.
OwnedPlane<float> DownsampleArea(Plane<const float> in);

// Rows of a plane at another size, one at a time, so that a large result need not be stored. Beyond the edges the
// nearest sample counts.
template <class T>
class BilinearRows {
 public:
  BilinearRows(Plane<const T> in, Size size);
  // `spare` has room for a row of the source.
  void Get(int32_t y, T* spare, T* out) const;

  struct Axis {
    Axis(int32_t from, int64_t to);
    std::vector<int32_t> first, second;
    std::vector<T> share;  // of the second
  };

 private:
  Plane<const T> in_;
  Axis across_, down_;
};

OwnedPlane<float> ResampleBilinear(Plane<const float> in, Size size);

// Weights 1, 2, 1 both ways.
OwnedPlane<float> BlurPlane121(Plane<const float> in);

}  // namespace zel::hdr
