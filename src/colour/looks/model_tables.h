// Makes a table of 10 points of a tone curve: the automatic brightness of RAW files, from the curves of their camera,
// and that of finished pictures. Colours that are lifted gain chroma with their light, so that they do not turn pale.
#pragma once

#include <optional>

#include "colour/looks/preset_curves.h"
#include "colour/looks/yuv_tables.h"

namespace zel {

struct ModelTableRequest {
  // Who else lifts the picture. Cameras with the KTO step do it on their RAW data.
  enum class Stage {
    Alone,         // nobody: the luma follows the curve
    InsteadOfKto,  // in pictures that do not go through the step: each channel follows the curve
    BehindKto,     // only what the step leaves to do
  };

  uint32_t model = 0;
  ZelPresetCurveBlock curves = DefaultPresetCurves();
  std::optional<uint32_t> strength;  // 0 to 2; none while the automatic brightness is off
  bool secondGroup = false;          // of the curves: for Lookset 135
  bool series = false;               // the picture is one frame of a series
  Stage stage = Stage::Alone;
};

// Nothing where no colour would change.
std::optional<PresetTable10> ComputeModelPresetTable(const ModelTableRequest& request);
// The same for six early cameras, whose lifted colours move towards those of the matrix in their block.
std::optional<PresetTable10> BuildLegacyModelPresetTable(const ModelTableRequest& request);
// The same of any curve.
std::optional<PresetTable10> BuildToneChromaTable(const HalfStepCurve& curve);

// The request's curve as the KTO step takes it.
ZelSegmentRecord BuildCurveSegments(const ModelTableRequest& request);

}  // namespace zel
