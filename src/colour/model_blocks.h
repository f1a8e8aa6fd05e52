// The names under which settings and runs hold the blocks of a camera model.
#pragma once

#include "camera/auto_brightness_block.h"
#include "camera/model_parameters.h"
#include "core/property_types.h"

namespace zel::prop {
inline constexpr auto ModelParameters = RecordProperty<ZelModelParameters, kZelPropertyModelParameters>();
inline constexpr auto ModelToneParameters = RecordProperty<ZelModelToneParameters, kZelPropertyModelToneParameters>();
inline constexpr auto ModelAutoBrightness = RecordProperty<BvxRawParams, kZelPropertyModelAutoBrightness>();
inline constexpr auto ModelShadowHighlight = RecordProperty<BvxRawThresholds, kZelPropertyModelShadowHighlight>();
}  // namespace zel::prop
