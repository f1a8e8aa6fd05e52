// The codec's files, on top of the system's.
#include "os/file.h"
#include "codec/io.h"
#include "os/folder.h"
#include "os/replacement.h"

namespace zel::codec {

// Gives the codec a file object and a few path operations on top of the system's files. An open
// file is one whose impl_ exists, so calls on a closed one fail without reaching the system. The
// position is kept here and handed to the system with each transfer: Read and Write move it on by
// the bytes really transferred, while ReadAt leaves it alone. System errors shrink to kCodecOk or
// kCodecFailed, to -1 for transfers and to an empty optional for sizes.
struct CodecFile::Impl {
  os::File file;
};

// Defaulted here because destroying impl_ needs the complete Impl.
CodecFile::CodecFile() = default;
CodecFile::~CodecFile() = default;
CodecFile::CodecFile(CodecFile&&) noexcept = default;
CodecFile& CodecFile::operator=(CodecFile&&) noexcept = default;

bool CodecFile::Open(const std::u16string& path, FileMode mode) {
  impl_ = std::make_unique<Impl>();
  position_ = 0;
  using os::FileAccess, os::FileCreation;
  const FileAccess access = mode == FileMode::Read        ? FileAccess::Read
                            : mode == FileMode::ReadWrite ? FileAccess::ReadWrite
                                                          : FileAccess::Write;
  // Only Create empties or makes a file; other modes need an existing one, and writing starts at
  // its first byte.
  const FileCreation creation = mode == FileMode::Create ? FileCreation::CreateAlways : FileCreation::OpenExisting;
  if (impl_->file.Open(path, access, creation) == os::kSystemError_None) return true;
  // Without this a failed Open would leave IsOpen true.
  impl_.reset();
  return false;
}

bool CodecFile::IsOpen() const { return impl_ != nullptr; }

int64_t CodecFile::ReadAt(uint64_t position, void* to, uint64_t count) {
  size_t done = 0;
  return impl_ && impl_->file.ReadAt(position, to, count, done) ? static_cast<int64_t>(done) : -1;
}

int64_t CodecFile::Read(void* to, uint64_t count) {
  const int64_t done = ReadAt(position_, to, count);
  if (done > 0) position_ += static_cast<uint64_t>(done);
  return done;
}

int64_t CodecFile::Write(const void* from, uint64_t count) {
  size_t done = 0;
  if (!impl_ || !impl_->file.WriteAt(position_, from, count, done)) return -1;
  position_ += done;
  return static_cast<int64_t>(done);
}

std::optional<uint64_t> CodecFile::Size() const {
  uint64_t size = 0;
  return impl_ && impl_->file.GetSize(size) ? std::optional(size) : std::nullopt;
}

CodecStatus CodecFile::Flush() {
  return impl_ && impl_->file.Flush() == os::kSystemError_None ? kCodecOk : kCodecFailed;
}

CodecStatus CodecFile::Close() {
  // impl_ goes even when the system's close fails, so a second Close reports kCodecFailed.
  const bool closed = impl_ && impl_->file.Close() == os::kSystemError_None;
  impl_.reset();
  return closed ? kCodecOk : kCodecFailed;
}

std::optional<uint64_t> CodecFileSize(const std::u16string& path) {
  CodecFile file;
  return file.Open(path, FileMode::Read) ? file.Size() : std::nullopt;
}

CodecStatus CodecMoveFile(const std::u16string& from, const std::u16string& to) {
  return os::MoveFileOver(from, to) == os::kSystemError_None ? kCodecOk : kCodecFailed;
}

CodecStatus CodecDeleteFile(const std::u16string& path) {
  return os::DeleteFile(path) == os::kSystemError_None ? kCodecOk : kCodecFailed;
}

CodecStatus CodecTempFileName(const std::u16string& reference, std::u16string& name) {
  // The folder keeps its separator: "a/b.jpg" gives "a/", "c:b.jpg" gives "c:", and a bare "b.jpg"
  // gives "./".
  const size_t separator = reference.find_last_of(u"/\\:");
  const std::u16string folder = reference.empty()                   ? u""
                                : separator == std::u16string::npos ? u"./"
                                                                    : reference.substr(0, separator + 1);
  return os::MakeTemporaryFile(folder, name) == os::kSystemError_None ? kCodecOk : kCodecFailed;
}

}  // namespace zel::codec
