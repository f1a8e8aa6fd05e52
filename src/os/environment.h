// The variables that surround the process.
#pragma once

#include <optional>
#include <string>

namespace zel::os {

std::optional<std::string> GetEnvironment(const char* name);
void SetEnvironment(const char* name, const char* value);

}  // namespace zel::os
