// The settings with which the people who measure lenses steer the corrections: an INI file beside the host program.
// Whoever lets such a setting take the place of a recorded value asks here.
#pragma once

#include <cstdint>
#include <optional>

struct ZelLensDebugSettings {
  int32_t replaceLensId = 0;  // 0 here and below: leave what the camera recorded
  bool loggingLensParams = false;
  int32_t vignettingDataWeight = 0;  // percent
  struct {
    double R_H = 0, R_V = 0, R_c1 = 0, R_c2 = 0, R_c3 = 0;
    double B_H = 0, B_V = 0, B_c1 = 0, B_c2 = 0, B_c3 = 0;
    double G_H = 0, G_V = 0;
  } manufacturingCorrection;
  bool tsLensEnable = false;
  double tsLensShift = 0, tsLensTilt = 0, tsLensAllRevo = 0, tsLensTsRevo = 0;
};

// False when there is no such file.
bool LoadLensDebugConfig(ZelLensDebugSettings* settings);

namespace zel {

// Nothing unless lens diagnostics are switched on; no file is looked for then.
std::optional<ZelLensDebugSettings> ActiveLensDebugSettings();

}  // namespace zel
