// How much a lens blurs, from its centre outwards: what restoration data say about one shot, and the filter data in
// which the settings of a photo keep that. ZelCore.h describes the text of restoration data.
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "core/blob.h"
#include "property/property_container.h"

namespace zel {

struct LensBlur {
  static constexpr size_t kPlaces = 10;
  // Of a Gaussian, in micrometres, at equal steps from the optical centre to kLensRadius.
  std::array<double, kPlaces> sigmas{};

  // Straight between the places, level beyond the last.
  double SigmaAt(double millimetres) const;

  // The blur at the measured setting that is nearest to the shot. Nothing for anything but restoration data.
  static std::optional<LensBlur> FromRestorationData(std::string_view text, double focalLength, double fNumber);

  // Filter data alone suffice to restore the photo, also on a machine without restoration data.
  ZelRef<CZelData> ToFilterData() const;
  static std::optional<LensBlur> FromFilterData(ByteView bytes);
};

// Makes kZelPropertyRestorationFilter of `target` from the restoration data of the photo; without any it stays what it
// is. 39 for data that cannot be read.
ZelError AttachLensObject(ICZelPropertyContainer& target, ICZelPropertyContainer& parseData);

}  // namespace zel
