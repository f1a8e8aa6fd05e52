// The photos on which the laws are tried: small files of every kind that all show one scene, whose pixels tell their
// place. A new kind of photo is one more row in photos.cpp.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "ZelCore.h"

namespace zel::test::laws {

// What a photo has; a setting names those that it needs.
enum Trait : uint32_t {
  kAnyPhoto = 0,
  kPictureFile = 1 << 0,
  kRaw = 1 << 1,
  kColourData = 1 << 2,  // the camera's levels for every kind of light
  kRawSizes = 1 << 3,
  kRawThumbnail = 1 << 4,  // shows the scene too
  kLens = 1 << 5,          // brings the points of its lens, with the corrections off
  kHdrMode = 1 << 6,
  kAutoBrightness = 1 << 7,  // early cameras and old compact ones refuse it
  kRetouched = 1 << 8,       // each host begins by saving stamps and a local adjustment with it
  kCurveRows = 1 << 9,
};

struct Photo {
  const char* name;
  const char* fileName;
  uint32_t traits;
  tagZelSize size;  // of the valid area
  std::string bytes;

  bool Has(uint32_t wanted) const { return (traits & wanted) == wanted; }
};
const std::vector<Photo>& Photos();
const Photo& PhotoNamed(std::string_view name, const std::vector<Photo>& photos = Photos());

// Small photos of every group of cameras and kind of file, of several shapes and held in several ways: for what goes
// from one photo to another.
const std::vector<Photo>& Travellers();

// Red, green and blue, coded from 0 to 255, at a place that runs from 0 to 1 across and down. Red grows with x, blue
// with y; green has waves, and there is a dark, a bright and a striped spot for the settings that look for those.
std::array<double, 3> Scene(double x, double y);
// The scene with a little grain as 16-bit pixels of a sensor whose `valid` area shows it.
std::vector<uint16_t> ScenePixels(tagZelSize sensor, tagZelRect valid);

}  // namespace zel::test::laws
