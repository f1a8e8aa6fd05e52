// What happens when the library is loaded.
#include "core/text.h"
#include "os/environment.h"
#include "os/module.h"

namespace {

// Hosts may bring a second copy of the threading runtime that some of the modules use; this lets both live.
__attribute__((constructor)) void AllowSecondThreadingRuntime() {
  constexpr const char* kVariable = "KMP_DUPLICATE_LIB_OK";
  const auto value = zel::os::GetEnvironment(kVariable);
  if (value && zel::EqualFolded(zel::Widen(value->substr(0, 4)), u"true")) return;
  zel::os::SetEnvironment(kVariable, "TRUE");
}

// The library may have been found by a relative name, which is good only until the host changes its directory.
__attribute__((constructor)) void RememberOwnFolder() { zel::os::OwnFolder(); }

}  // namespace
