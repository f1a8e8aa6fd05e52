// The translation of errno; for the files of this folder only.
#pragma once

#include <string>

#include "os/file.h"

namespace zel::os {

// "Not found" becomes "path not found" when already the folder that should hold the path is missing.
SystemError SystemErrorFromErrno(int number, const std::string& nativePath, SystemError exists);

}  // namespace zel::os
