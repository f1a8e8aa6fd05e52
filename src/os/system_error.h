// The translation of errno, and waiting for others; for the files of this folder only.
#pragma once

#include <unistd.h>

#include <string>

#include "os/file.h"

namespace zel::os {

// "Not found" becomes "path not found" when already the folder that should hold the path is missing.
SystemError SystemErrorFromErrno(int number, const std::string& nativePath, SystemError exists);

// Opens or locks a file again each millisecond while others hold it, but no longer than told.
template <typename Attempt>
SystemError WaitForOthers(int milliseconds, Attempt attempt) {
  SystemError error = attempt();
  for (; error == kSystemError_SharingViolation && milliseconds > 0; --milliseconds) {
    ::usleep(1000);
    error = attempt();
  }
  return error;
}

}  // namespace zel::os
