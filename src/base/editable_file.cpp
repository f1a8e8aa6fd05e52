/*
 * Passes each call on to one os::File and turns a failure into a CZelException whose code depends
 * on the operation. Open alone hands the system's own error back, so its caller has to look at the
 * result.
 */
#include "base/editable_file.h"

namespace zel {

os::SystemError SystemFile::Open(std::u16string_view path, os::FileAccess access, os::FileSharing sharing) {
  return file_.Open(path, access, os::FileCreation::OpenExisting, sharing);
}

uint64_t SystemFile::length() const {
  uint64_t size = 0;
  if (!file_.GetSize(size)) throw CZelException(kZelError_PositionFailed);
  return size;
}

size_t SystemFile::ReadAt(uint64_t at, void* to, size_t count) const {
  size_t done = 0;
  if (!file_.ReadAt(at, to, count, done)) throw CZelException(kZelError_NoBuffer);
  // Fewer bytes than `count` are no failure here: the caller must compare.
  return done;
}

void SystemFile::Write(uint64_t at, ByteView bytes) {
  size_t done = 0;
  if (!file_.WriteAt(at, bytes.data(), bytes.size(), done)) throw CZelException(kZelError_WriteFailed);
}

void SystemFile::SetLength(uint64_t length) {
  if (file_.SetSize(length) != os::kSystemError_None) throw CZelException(kZelError_WriteFailed);
}

void SystemFile::Flush() {
  if (file_.Flush() != os::kSystemError_None) throw CZelException(kZelError_WriteFailed);
}

void SystemFile::Close() {
  // A failed close counts as a failed write, so it is not passed over.
  if (file_.Close() != os::kSystemError_None) throw CZelException(kZelError_WriteFailed);
}

}  // namespace zel
