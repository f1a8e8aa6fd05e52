// Files as the system knows them: open with sharing rules, read and write at a place, cut, flush.
// Streams come here; everybody else reads and writes through a stream.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace zel::os {

// Failures of files and folders, numbered as hosts know them from Windows; other numbers may occur.
enum SystemError : uint32_t {
  kSystemError_None = 0,
  kSystemError_FileNotFound = 2,
  kSystemError_PathNotFound = 3,
  kSystemError_AccessDenied = 5,
  kSystemError_WriteProtected = 19,
  kSystemError_SharingViolation = 32,
  kSystemError_FileExists = 80,
  kSystemError_InvalidParameter = 87,
  kSystemError_DiskFull = 112,
  kSystemError_FolderNotEmpty = 145,
  kSystemError_AlreadyExists = 183,
  kSystemError_Unknown = 1117,
};

// Whether nothing has the name. After any other failure the file may well be there, and open the next time.
constexpr bool IsMissing(SystemError error) {
  return error == kSystemError_FileNotFound || error == kSystemError_PathNotFound;
}

enum class FileAccess : uint32_t { Read = 0, Write = 1, ReadWrite = 2 };

enum class FileCreation : uint32_t {
  CreateNew = 0,
  CreateAlways = 1,
  OpenExisting = 2,
  OpenAlways = 3,
  TruncateExisting = 4
};

// A writer has the file alone, unless readers only look at parts that it does not write (WritesBesideReaders). Who
// reads those parts keeps such writers out (ReadsWhatTheyWrite). All but the usual ones wait up to a second for others.
enum class FileSharing { Usual, WaitsForOthers, WritesBesideReaders, ReadsWhatTheyWrite };

// The bytes by which the system finds a path. The text is taken as it stands; only when that does not exist, and the
// folder that its backslashes would name does, are they read as separators.
std::string NativePath(std::u16string_view path);

// Tells whether a file is still the one, with the same bytes, that was seen before.
struct FileStamp {
  uint64_t device = 0, number = 0, size = 0;
  int64_t seconds = 0, nanoseconds = 0;
  friend bool operator==(const FileStamp&, const FileStamp&) = default;
};

// An open file. While it is open others may read it, unless it is open for writing.
class File {
 public:
  File() = default;
  File(File&& other) noexcept : descriptor_(other.descriptor_) { other.descriptor_ = -1; }
  File& operator=(File&& other) noexcept;
  ~File() { Close(); }

  // A file that is held by somebody else is refused before a byte of it is touched; who only reads waits at least 50 ms
  // first.
  [[nodiscard]] SystemError Open(std::u16string_view path, FileAccess access, FileCreation creation,
                                 FileSharing sharing = FileSharing::Usual);
  bool IsOpen() const { return descriptor_ >= 0; }
  // Whoever has written looks at the answer: a network folder may tell only now that it was full.
  SystemError Close();

  // Reads up to count bytes; fewer only at the end of the file. False when the system refuses.
  [[nodiscard]] bool ReadAt(uint64_t position, void* buffer, size_t count, size_t& done) const;
  // False when not all of it was written; done tells how much was.
  [[nodiscard]] bool WriteAt(uint64_t position, const void* buffer, size_t count, size_t& done) const;
  [[nodiscard]] bool GetSize(uint64_t& size) const;
  FileStamp GetStamp() const;
  [[nodiscard]] SystemError SetSize(uint64_t size) const;
  // Waits until the medium has everything.
  [[nodiscard]] SystemError Flush() const;

 private:
  SystemError OpenNow(std::u16string_view path, FileAccess access, FileCreation creation, FileSharing sharing);

  int descriptor_ = -1;
};

}  // namespace zel::os
