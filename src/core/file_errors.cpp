/*
 * Turns system errors into result codes with two tables, one for streams and one for paths. They
 * differ on purpose-bound cases, so a caller has to pick the one that fits its operation.
 */
#include "core/file_errors.h"

#include "base/debug_print.h"

namespace zel {

using namespace zel::os;

ZelError MapWin32FileError(SystemError error, ZelError otherwise) {
  switch (error) {
    case kSystemError_None:
      return kZelError_None;
    case kSystemError_FileNotFound:
      return kZelError_FileNotFound;
    case kSystemError_AccessDenied:
    case kSystemError_WriteProtected:
      return kZelError_AccessDenied;
    // Streams tell a file in use apart from a forbidden one; the path table below makes both
    // AccessDenied.
    case kSystemError_SharingViolation:
      return kZelError_SharingViolation;
    case kSystemError_FileExists:
      return kZelError_AlreadyExists;
    default:
      // PathNotFound ends up here too, as this table has no case for it.
      ZelDebugPrint("Win32 File I/O Error : %u\n", error);
      return otherwise;
  }
}

ZelError MapWin32PathError(SystemError error, ZelError otherwise) {
  switch (error) {
    case kSystemError_None:
      return kZelError_None;
    case kSystemError_FileNotFound:
      return kZelError_FileNotFound;
    case kSystemError_PathNotFound:
      return kZelError_PathNotFound;
    case kSystemError_AccessDenied:
    case kSystemError_SharingViolation:
      return kZelError_AccessDenied;
    // FileExists is a different system error and gives the fallback code here.
    case kSystemError_AlreadyExists:
      return kZelError_AlreadyExists;
    default:
      return otherwise;
  }
}

}  // namespace zel
