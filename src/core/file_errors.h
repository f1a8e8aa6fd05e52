// How failures of the system become result codes. `otherwise` is the code for every other failure.
#pragma once

#include "ZelCore.h"
#include "os/file.h"

namespace zel {

// For streams; a failure without a code of its own is told to the debug output.
ZelError MapWin32FileError(os::SystemError error, ZelError otherwise);
// For paths and folders.
ZelError MapWin32PathError(os::SystemError error, ZelError otherwise);

}  // namespace zel
