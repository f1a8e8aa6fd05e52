#include "core/folder.h"

#include "core/file_errors.h"
#include "os/folder.h"

namespace zel {

ZelError CreateFolder(const CZelPath& path) {
  const auto error = os::CreateFolder(path.view());
  // A file of that name is no folder.
  if (error == os::kSystemError_AlreadyExists && (os::GetAttributes(path.view()) & os::kFileAttribute_Directory))
    return kZelError_None;
  return MapWin32PathError(error, kZelError_NullPointer);
}

ZelError RemoveFolder(const CZelPath& path) {
  return MapWin32PathError(os::RemoveFolder(path.view()), kZelError_NullPointer);
}

ZelError DeleteFileAtPath(const CZelPath& path) {
  return MapWin32PathError(os::DeleteFile(path.view()), kZelError_ImageFileNotOpened);
}

ZelError ProbePathExists(const CZelPath& path, uint32_t* exists) {
  const auto error = os::Probe(path.view());
  const bool absent = os::IsMissing(error);
  if (error != os::kSystemError_None && !absent) return kZelError_FileOperationFailed;
  if (exists) *exists = absent ? 0 : 1;
  return kZelError_None;
}

ZelError ProbePathExists(const ZelWChar* path, uint32_t* exists) { return ProbePathExists(CZelPath(path), exists); }

ZelError GetFreeDiskSpaceForPath(const CZelPath& path, uint64_t* bytes) {
  if (!bytes) return kZelError_NullPointer;
  return MapWin32PathError(os::GetFreeSpace(path.view(), *bytes), kZelError_NullPointer);
}

ZelError GetFreeDiskSpace(const ZelWChar* path, uint64_t* bytes) {
  if (!bytes) return kZelError_NullPointer;
  *bytes = 0;
  return path ? GetFreeDiskSpaceForPath(CZelPath(path), bytes) : kZelError_NullPointer;
}

ZelError GetFreeDiskSpaceChecked(const CZelPath* path, uint64_t* bytes) {
  return path ? GetFreeDiskSpaceForPath(*path, bytes) : kZelError_NullPointer;
}

}  // namespace zel
