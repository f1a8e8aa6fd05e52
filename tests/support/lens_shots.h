// Shots through a lens with faults: the lens as physics has it, what it makes of a scene, and the records in which a
// camera or a block of lens data describe it.
#pragma once

#include <array>
#include <functional>
#include <optional>

#include "ZelCore.h"
#include "tests/support/raw_photo.h"

namespace zel::test {

// Distances from the optical centre count in parts of 21.635 mm.
struct Optics {
  double darkening = 0;                // the light at distance r is 1 / (1 + darkening r^2)^2
  double bulge = 0;                    // what belongs at r is drawn at r (1 + bulge r^2); below 0 a barrel
  double redShift = 0, blueShift = 0;  // millimetres by which these are drawn farther out at r = 1

  double Light(double r) const { return 1 / ((1 + darkening * r * r) * (1 + darkening * r * r)); }
  double Drawn(double r) const { return r * (1 + bulge * r * r); }
};

// The light, from 0 to 1, of a grey scene at a place that counts in pixels from the optical axis.
using GreyScene = std::function<double(double x, double y)>;

// Interleaved 16-bit light on a sensor with pixels of `pitch` millimetres, whose optical centre lies at (x, y) from its
// corner.
std::vector<uint16_t> LightBehind(const Optics& optics, const GreyScene& scene, uint32_t width, uint32_t height,
                                  double centreX, double centreY, double pitch);

// What a camera records about its lens.
struct LensRecord {
  Optics optics;
  uint32_t lensId = 1;       // a 50 mm lens, whose restoration data have the number 1074
  uint32_t pitch = 0;        // nanometres
  uint32_t sensorWidth = 0;  // for which that pitch holds; 0: that of the picture
  bool withPoints = true;
  bool switchedOn = false;  // the camera corrected its own pictures
  uint32_t recordingFormat = 0xFFFF;
  bool smallRaw = false;
  bool switchedDiffractionOn = false;  // only the newest records tell
  // The newest records tell where vignetting, fringes, distortion and blur have their centres: in pixels from the
  // middle, to the right and downwards.
  std::optional<std::array<tagZelPoint, 4>> centres = {};
  // How far a tilt-shift lens is shifted, in tenths of a millimetre, and the direction in degrees.
  std::optional<std::array<int32_t, 2>> shift = {};

  // At what the lens was set: its range and focal length in millimetres, the widest f-number and that of the shot as
  // 64 times their binary logarithm, and the distance in the unit of the lens data.
  uint32_t shortest = 50, longest = 50, focalLength = 50, widest = 64, aperture = 160;
  std::optional<uint32_t> distance = {};

  // As tags of the maker note.
  void AddTo(ShotOptions& shot) const;
};

// What a recent camera with a fixed lens records: curves by pixels for half of the distortion, which it always
// corrects, for all of it, and for the light.
struct CompactLensRecord {
  Optics optics = {};
  uint32_t points = 17;
  std::optional<uint32_t> enlargement = {};  // in 1/1024; only later records have one
  bool correctedFringes = false;

  std::vector<uint32_t> Words() const;
};

// One record of a block of lens data. Its grids are filled by functions of their zones.
struct LensDataRecord {
  using Cell = std::function<int(int focal, int distance, int aperture, int index)>;
  static Cell Same(int value) {
    return [value](int, int, int, int) { return value; };
  }

  std::array<uint16_t, 8> key{1, 0, 50, 0, 450};  // lens id, -, focal length, shortest, near limit, extended id
  std::array<uint8_t, 16> marks{};
  uint16_t farCode = 0;
  std::array<int, 4> focals{50, 0, 0, 0}, distances{400, 200, 100, 0};
  std::array<std::array<int, 4>, 4> apertures{{{28, 40, 56, 80}, {28, 40, 56, 80}, {28, 40, 56, 80}, {28, 40, 56, 80}}};
  std::array<int, 6> radii{0, 1024, 2048, 3072, 4095, 5000};
  std::array<int32_t, 4> openAperture{};
  Cell vignetting = Same(8191), distortion = Same(16384), aberration = Same(16384);
  std::array<uint8_t, 32> blot{};

  // The same faults at every setting of the lens.
  static LensDataRecord Of(const Optics& optics);
};
std::vector<uint8_t> LensDataBlock(const std::vector<LensDataRecord>& records);

}  // namespace zel::test
