// A file that is changed in small steps while it stays whole: whoever edits a photo in place comes here. Reading what
// was just written sees it at once; Flush() waits until the medium has everything.
//
// What a stop at any moment can leave of a write: any part of it, except that a write that stays inside one page
// (see FitsOnePage) happens wholly or not at all. Between two flushes the order of writes is not certain.
#pragma once

#include <string_view>

#include "base/byte_source.h"
#include "os/file.h"

namespace zel {

class EditableFile {
 public:
  virtual ~EditableFile() = default;

  virtual uint64_t length() const = 0;
  virtual size_t ReadAt(uint64_t at, void* to, size_t count) const = 0;
  // These throw 40 when they fail; part of the bytes may be written then.
  virtual void Write(uint64_t at, ByteView bytes) = 0;
  virtual void SetLength(uint64_t length) = 0;
  virtual void Flush() = 0;
};

constexpr uint64_t kFilePage = 4096;
constexpr bool FitsOnePage(uint64_t at, uint64_t count) { return at / kFilePage == (at + count - 1) / kFilePage; }

// The file as it is now, for the readers of containers. Make a new one after writing.
class EditableFileSource final : public ByteSource {
 public:
  explicit EditableFileSource(const EditableFile& file) : ByteSource(file.length()), file_(file) {}

 private:
  size_t ReadSome(uint64_t at, void* to, size_t count) override { return file_.ReadAt(at, to, count); }
  const EditableFile& file_;
};

// An existing file of the system.
class SystemFile final : public EditableFile {
 public:
  [[nodiscard]] os::SystemError Open(std::u16string_view path, os::FileAccess access,
                                     os::FileSharing sharing = os::FileSharing::Usual);
  void Close();  // throws 40 too

  uint64_t length() const override;
  size_t ReadAt(uint64_t at, void* to, size_t count) const override;
  void Write(uint64_t at, ByteView bytes) override;
  void SetLength(uint64_t length) override;
  void Flush() override;
  os::FileStamp GetStamp() const { return file_.GetStamp(); }

 private:
  os::File file_;
};

}  // namespace zel
