/*
 * Answers only while lens debugging is on: modeRecovery 1 in prs.ini gives 1, another number 0.
 */
#include "property/debug_override.h"

#include "core/resource_files.h"
#include "property/process_wide.h"

std::optional<uint32_t> zel::ForcedRestorationState() {
  if (!ZelIsLensDebuggingOn()) return std::nullopt;
  const auto number = ReadSwitch(u"prs.ini", "modeRecovery");
  return number ? std::optional<uint32_t>(*number == 1 ? 1 : 0) : std::nullopt;
}
