// Where the hosts of optional modules look for them.
#pragma once

#include "os/module.h"

namespace zel {

// `name` counts from the folder of the library. Empty when there is no such module, or that folder is not known.
inline os::Module LoadOwnModule(std::u16string_view name) {
  const std::u16string& folder = os::OwnFolder();
  return folder.empty() ? os::Module() : os::Module::Load(folder + std::u16string(name));
}

}  // namespace zel
