// Folders and files by their paths, with result codes: make, remove, ask for them and for room on the medium.
#pragma once

#include "core/path.h"

namespace zel {

// Makes the last level only; a folder that is there already is no failure.
ZelError CreateFolder(const CZelPath& path);
// Removes an empty folder.
ZelError RemoveFolder(const CZelPath& path);
ZelError DeleteFileAtPath(const CZelPath& path);

// Folders count too. 65, with `exists` unchanged, when the system does not tell.
ZelError ProbePathExists(const ZelWChar* path, uint32_t* exists);
ZelError ProbePathExists(const CZelPath& path, uint32_t* exists);

// Bytes that can still be written beside the path, which need not exist.
ZelError GetFreeDiskSpace(const ZelWChar* path, uint64_t* bytes);
ZelError GetFreeDiskSpaceForPath(const CZelPath& path, uint64_t* bytes);
ZelError GetFreeDiskSpaceChecked(const CZelPath* path, uint64_t* bytes);

}  // namespace zel
