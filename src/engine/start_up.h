// Starting and stopping the library: one table of named steps.
#pragma once

#include "ZelCore.h"
#include "core/lock.h"

namespace zel {

// 0, 2 when the library runs already, or the code of the step that failed; then everything was stopped again.
ZelError StartLibrary();
ZelError StopLibrary();

// Held while the library starts or stops and while a setting of the whole library changes.
CZelLock& SystemLock();

}  // namespace zel
