// The ready-made looks of merged pictures.
#pragma once

#include "ZelCore.h"

// Fills the values of a preset: 0 to 4. Any other gives zeros and 96.
ZelError ZelHDRLoadPresetParameter(uint32_t preset, ZelHDRToneParameter* parameter);
