// Operation 41, for shots with a second picture of their other photodiodes. It takes and makes arrays, whose pictures
// go by their kind, and has two levels: the first measures, the second says what the settings want of that.
#pragma once

#include "image/image_array.h"
#include "image/image_kind.h"
#include "run/property_server.h"

namespace zel {

// The start of CZelImage::processingRecord of the certainty map: what the sharpening does with the maps.
struct FocusRecord {
  static constexpr uint32_t kVersion = 4096;
  uint32_t version = 0;
  uint32_t unused[2] = {};
  // In thousandths: the shift that gets sharper, in pixels; by how much; and how far from it things begin to get
  // softer.
  int32_t offset = 0, gain = 0, scale = 0;

  static FocusRecord Of(const CZelImage& image);
};

// From kinds 1 and 2 it makes 2, 3, 5 and 6; maps that are among the inputs already are not measured again.
// Both throw 13 when an input is missing, and 96 when it does not fit the main picture.
ZelRef<CZelImageArray> MeasurePhotodiodes(CZelPropertyServer& run, const CZelImageArray& inputs);
// From kinds 1, 5 and 6 it makes 4, 5 and 6: views of them, with the record. The run gets the record too.
ZelRef<CZelImageArray> AimPhotodiodeSharpening(CZelPropertyServer& run, const CZelImageArray& inputs);

// Throws 7 when a setting of the second photodiodes other than their sharpening is on.
void RefusePhotodiodeSettingsButSharpening(ICZelPropertyContainer& settings);

}  // namespace zel
