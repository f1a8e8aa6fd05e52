// Starting and stopping the library: one table of named steps.
#pragma once

#include "ZelCore.h"

namespace zel {

// 0, 2 when the library runs already, or the code of the step that failed; then everything was stopped again.
ZelError StartLibrary();
ZelError StopLibrary();

// Reports every object from now on to the monitoring module "ZelMWare", when the host has loaded one.
void HookObjectRegistry();

}  // namespace zel
