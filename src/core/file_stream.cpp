/*
 * A file stream that keeps its own position and passes it to the file with reads and writes.
 * Prefetch can hold the start of the file in memory; reads that fit are served from there, and
 * writing or resizing drops it. Opening on demand differs from Open in that it does not create or
 * empty the file again once it has been opened.
 */
#include "core/file_stream.h"

#include <algorithm>
#include <cstring>

#include "core/file_errors.h"
#include "core/large_reads.h"

using namespace zel;

CZelWinFileStream::CZelWinFileStream(std::u16string_view path, Access access, Creation creation)
    : CZelFileStream(path, access, creation), created_(std::make_shared<std::atomic<bool>>(false)) {}

ZelRef<CZelFileStream> ZelNewFileStream(std::u16string_view path, CZelFileStream::Creation creation,
                                        CZelFileStream::Access access) {
  return MakeZel<CZelWinFileStream>(path, access, creation);
}

ZelRef<CZelObject> CZelWinFileStream::Clone() const {
  auto clone = MakeZel<CZelWinFileStream>(GetPath().view(), access(), creation());
  clone->CopySettingsFrom(*this);
  // Shared, not copied: once either stream has opened the file, opening the other on demand does
  // not empty it.
  clone->created_ = created_;
  return clone;
}

ZelError CZelWinFileStream::Open() { return OpenWith(creation()); }

ZelError CZelWinFileStream::OpenOnDemand() {
  // A stream that replaces existing files would otherwise lose its content when reopened.
  // OpenAlways can stay, since it keeps an existing file and still creates a missing one.
  return OpenWith(created_->load() && creation() != Creation::OpenAlways ? Creation::OpenExisting : creation());
}

ZelError CZelWinFileStream::OpenWith(Creation creation) {
  if (file_.IsOpen()) return kZelError_None;
  // Catches numbers outside the enumerations, and relies on these two being their last values.
  if (creation > Creation::TruncateExisting || access() > Access::ReadWrite) return kZelError_BadOpenCode;
  const ZelError error = MapWin32FileError(file_.Open(GetPath().view(), access(), creation), kZelError_OpenFailed);
  if (error != kZelError_None) return error;
  created_->store(true);
  ClearCancelled();
  position_ = 0;
  // Somebody may have written the file while it was closed.
  if (!head_.empty() && file_.GetStamp() != headStamp_) FreePrefetchBuffer();
  return kZelError_None;
}

ZelError CZelWinFileStream::Close() {
  position_ = 0;
  const os::SystemError error = file_.Close();
  // With read access no written data can be lost, so a failed close is not reported.
  return access() == Access::Read ? kZelError_None : MapWin32FileError(error, kZelError_WriteBeyondEnd);
}

ZelError CZelWinFileStream::ReadData(uint64_t count, void* buffer, uint64_t* read) {
  if (read) *read = 0;
  if (!buffer) return kZelError_NullPointer;
  if (count > 0xFFFFFFFF) return kZelError_ReadPastEnd;
  return Guarded([&]() -> ZelError {
    OpenScope open(*this);
    size_t done = 0;
    // The position is compared first so that the subtraction cannot wrap. With 1000 bytes held and
    // position 900, a read of 100 comes from memory and one of 101 from the file.
    if (buffered() && position_ <= head_.size() && count <= head_.size() - position_) {
      std::memcpy(buffer, head_.data() + position_, count);
      done = count;
    } else if (ReadInParts(count, [&](uint64_t at, uint64_t size) {
                 size_t got = 0;
                 return file_.ReadAt(position_ + at, static_cast<uint8_t*>(buffer) + at, size, got) && got == size;
               })) {
      done = count;
    } else if (!file_.ReadAt(position_, buffer, count, done)) {
      return kZelError_NoBuffer;
    }
    position_ += done;
    // A short read can still return success, so callers have to compare this number with what they
    // asked for.
    if (read) *read = done;
    return kZelError_None;
  });
}

ZelError CZelWinFileStream::WriteData(uint64_t count, const void* buffer, uint64_t* written) {
  if (written) *written = 0;
  if (!buffer && count > 0) return kZelError_NullPointer;
  if (count > 0xFFFFFFFF) return kZelError_WriteFailed;
  return Guarded([&] {
    OpenScope open(*this);
    // The bytes held may be about to change in the file.
    FreePrefetchBuffer();
    size_t done = 0;
    const bool all = file_.WriteAt(position_, buffer, count, done);
    // Moves on by what was really written, even when the write failed partway.
    position_ += done;
    if (written) *written = done;
    return all ? kZelError_None : kZelError_WriteBeyondEnd;
  });
}

ZelError CZelWinFileStream::Seek(int64_t offset, Origin origin) {
  return Guarded([&]() -> ZelError {
    OpenScope open(*this);
    uint64_t from = 0;
    if (origin == Origin::Current) {
      from = position_;
    } else if (origin == Origin::End) {
      Check(GetLength(&from));
    } else if (origin != Origin::Begin) {
      return kZelError_SeekFailed;
    }
    int64_t target = 0;
    // A place before the start is refused: from position 10, an offset of -10 gives 0 and -11
    // fails. Behind the end is allowed, which lets SetEndOfStream make the file longer.
    if (__builtin_add_overflow(static_cast<int64_t>(from), offset, &target) || target < 0) return kZelError_SeekFailed;
    position_ = static_cast<uint64_t>(target);
    return kZelError_None;
  });
}

ZelError CZelWinFileStream::GetPosition(uint64_t* position) {
  if (!position) return kZelError_NullPointer;
  *position = 0;
  return Guarded([&] {
    OpenScope open(*this);
    *position = position_;
    return kZelError_None;
  });
}

ZelError CZelWinFileStream::GetLength(uint64_t* length) {
  if (!length) return kZelError_NullPointer;
  *length = 0;
  return Guarded([&] {
    OpenScope open(*this);
    return file_.GetSize(*length) ? kZelError_None : kZelError_PositionFailed;
  });
}

ZelError CZelWinFileStream::SetEndOfStream() {
  return Guarded([&] {
    OpenScope open(*this);
    // The bytes held could reach beyond the new end.
    FreePrefetchBuffer();
    return MapWin32FileError(file_.SetSize(position_), kZelError_ImageFileNotOpened);
  });
}

ZelError CZelWinFileStream::Prefetch(uint64_t most) {
  FreePrefetchBuffer();
  SetBufferedMode(false);
  return Guarded([&] {
    OpenScope open(*this);
    uint64_t length = 0;
    Check(GetLength(&length));
    // Never more than the file has: asking for 4096 bytes of a file of 1000 holds 1000.
    head_.resize(std::min(most, length));
    size_t done = 0;
    // A failed read is no error here. Nothing is held, buffered mode stays off, and later reads go
    // to the file.
    if (!file_.ReadAt(0, head_.data(), head_.size(), done)) done = 0;
    head_.resize(done);
    // OpenWith compares this stamp to find out whether the bytes held still belong to the file.
    headStamp_ = file_.GetStamp();
    SetBufferedMode(done > 0);
    return kZelError_None;
  });
}

// Swapping with an empty vector gives the memory back, which clear() would not do.
void CZelWinFileStream::FreePrefetchBuffer() { std::vector<uint8_t>().swap(head_); }
