// The variables that surround the process.
#pragma once

#include <optional>
#include <string>

namespace zel::platform {

std::optional<std::string> GetEnvironment(const char* name);
void SetEnvironment(const char* name, const char* value);

}  // namespace zel::platform
