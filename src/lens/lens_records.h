// The records in which maker notes bring the lens data of a picture, as parse properties hold them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/property_types.h"

// kZelPropertyAsShotLensCorrections: what the camera corrected, and how much.
struct ZelLensParam {
  int32_t bApplyVignetting, bChromaticAberration, bApplyBlot;
  int32_t vignettingValue, chromaticAberrationValue;  // percent
  int32_t vignettingOffsetFromCenter[2];              // x, y
  int32_t bApplyDiffraction, DiffractionMaxGain, DiffractionRatio;
  int32_t ImageRecoveryMaxGain;
};
static_assert(sizeof(ZelLensParam) == 44);

// kZelPropertyLensEntry: points of the three correction curves. Only the first `...Num` of each array count. Positions
// are distances from the centre, 4095 of them 21.635 mm.
struct ZelLensEntry {
  static constexpr int kMaxVignetting = 115, kMaxOthers = 23;

  int16_t version;
  int16_t VignettingNum, ChromaticAberrationNum, DistortionNum;
  int16_t Vignetting[kMaxVignetting];  // 8191 is full illumination
  int16_t VignettingBase[kMaxVignetting];
  int16_t ChromaticAberrationR[kMaxOthers];  // 16384 and 4096 are no shift
  int16_t ChromaticAberrationB[kMaxOthers];
  int16_t ChromaticAberrationBase[kMaxOthers];
  int16_t Distortion[kMaxOthers];  // 16384 is none
  int16_t DistortionBase[kMaxOthers];
  uint8_t BlotSwitch, BlotColor;
  uint8_t reserved[4];
  uint32_t lensID;
  int16_t isUseLensEntry2;  // 1: from the camera, takes the place of the lens-data file
  int16_t isLensCommunicationCamera;
};
static_assert(sizeof(ZelLensEntry) == 712 && offsetof(ZelLensEntry, Distortion) == 606 &&
              offsetof(ZelLensEntry, lensID) == 704);

// The lower half of the lens ids that tell the lens in their upper half.
inline constexpr uint32_t kLensWithSecondId = 0xEEFE;

// kZelPropertyLensManufacturingCorrection: how this one lens deviates from its design.
struct ZelLensManuCorrection {
  uint8_t valid;
  uint8_t reserved[7];
  double R_H, R_V, B_H, B_V;  // shifts of the aberration centre
  double R_c1, R_c2, R_c3, B_c1, B_c2, B_c3;
  double G_H, G_V;  // shift of the light centre
};
static_assert(sizeof(ZelLensManuCorrection) == 104);

// kZelPropertyVignettingCenterShift: in pixels; both count.
struct ZelVignettingCenterShift {
  struct {
    int16_t x, y;
  } pairs[2];
};

// What a restoration leaves in the cache of a photo: by how much it raises the finest detail, at equal steps from the
// optical centre to `radius` millimetres.
struct ZelRestorationProfile {
  double gains[10] = {};
  double radius = 0;
};

namespace zel::prop {
inline constexpr auto AsShotLensCorrections = RecordProperty<ZelLensParam, kZelPropertyAsShotLensCorrections>();
inline constexpr auto LensEntry = RecordProperty<ZelLensEntry, kZelPropertyLensEntry>();
inline constexpr auto LensManufacturingCorrection =
    RecordProperty<ZelLensManuCorrection, kZelPropertyLensManufacturingCorrection>();
inline constexpr auto VignettingCenterShift =
    RecordProperty<ZelVignettingCenterShift, kZelPropertyVignettingCenterShift>();
}  // namespace zel::prop
