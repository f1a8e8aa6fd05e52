// The camera's list of the dust on its sensor, from a reference shot, and where that dust lies in one photo: its shadow
// grows as the aperture opens, and moves with the lens's pupil and with a distortion that the camera has corrected.
#pragma once

#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "property/property_container.h"
#include "property/retouching/stamp_record.h"

struct ZelDustDeleteParameters {
  zel::ByteView list;  // kZelPropertyDustDeleteData
  tagZelSize imageSize{};
  struct Margins {
    uint32_t top, bottom, left, right;
  } margins{};                      // of the picture on the sensor
  double aperture = 0;              // f-number
  std::vector<int32_t> distortion;  // by distance from the middle, in 1/100000; empty where the camera corrected none
  std::vector<ZelFaceInfo> faces;

  // `list` stays good while the settings are unchanged.
  static ZelDustDeleteParameters Of(ICZelPropertyContainer& settings);
};

struct ZelDustDeleteEntry {
  struct Circle {
    tagZelPoint centre;
    int32_t radius;
  };
  Circle listed, onSensor, searched;  // the last in pixels of the photo
};

namespace zel {

// From the last entry to the first. None for a list that makes no sense or ends early.
std::vector<ZelDustDeleteEntry> ReadDustDeleteEntries(const ZelDustDeleteParameters& parameters);

// Looks at each listed place outside the faces and repairs what it finds there; answers those spots in that order.
// `image` is an RgbView16 of the photo as it lies on the sensor.
std::vector<CCopyStampPositionInfo> DetectDustDeleteData(CZelImage& image, const ZelDustDeleteParameters& parameters);

}  // namespace zel
