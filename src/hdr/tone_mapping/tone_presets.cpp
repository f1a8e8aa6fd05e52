/*
 * Looks up one of five fixed sets of six values by its number.
 */
#include "hdr/tone_mapping/tone_presets.h"

#include <iterator>

namespace {
constexpr ZelHDRToneParameter kPresets[] = {{{50, 50, 30, 0, 0, 0}},
                                            {{50, 50, 30, 25, 10, 20}},
                                            {{50, 70, 50, 25, 0, 20}},
                                            {{50, 60, 70, 40, 10, 20}},
                                            {{45, 20, 50, 55, 10, 20}}};
}

// The zeros are written before the number is checked, so `parameter` must point to a structure
// even for a preset out of range.
ZelError ZelHDRLoadPresetParameter(uint32_t preset, ZelHDRToneParameter* parameter) {
  *parameter = {};
  if (preset >= std::size(kPresets)) return kZelError_NullPointer;
  *parameter = kPresets[preset];
  return kZelError_None;
}
