// Combined pictures.
#include "engine/core.h"
#include "hdr/tone_presets.h"

ZelError CZelCore::HDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter) {
  return parameter ? ZelHDRLoadPresetParameter(preset, parameter) : kZelError_NullPointer;
}
