/*
 * Reads and sets process variables; an unset one gives nullopt, an empty one an empty string.
 */
#include "os/environment.h"

#include <stdlib.h>

namespace zel::os {

std::optional<std::string> GetEnvironment(const char* name) {
  const char* value = ::getenv(name);
  return value ? std::optional<std::string>(value) : std::nullopt;
}

void SetEnvironment(const char* name, const char* value) { ::setenv(name, value, 1); }

}  // namespace zel::os
