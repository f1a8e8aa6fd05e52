// Starting and stopping the library: one table of named steps.
#pragma once

#include "ZelCore.h"

namespace zel {

// 0, 2 when the library runs already, or the code of the step that failed; then everything was stopped again.
ZelError StartLibrary();
ZelError StopLibrary();

}  // namespace zel
