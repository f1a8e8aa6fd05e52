#include "lens/debug_config.h"

#include "property/process_wide.h"

std::optional<ZelLensDebugSettings> zel::ActiveLensDebugSettings() {
  ZelLensDebugSettings settings;
  if (ZelGetSystemSettingF0522() == 0 || !LoadLensDebugConfig(&settings)) return std::nullopt;
  return settings;
}
