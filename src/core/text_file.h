// CSimpleTextDataFile, a file of UTF-16LE lines that end with CR LF. It starts with a byte-order mark when written and
// may have one when read. It is for completeness; the engine does without.
#pragma once

#include <vector>

#include "core/path.h"
#include "os/file.h"

namespace zel {

class CSimpleTextDataFile {
 public:
  CSimpleTextDataFile() = default;
  virtual ~CSimpleTextDataFile() { Close(); }
  CSimpleTextDataFile(const CSimpleTextDataFile&) = delete;
  CSimpleTextDataFile& operator=(const CSimpleTextDataFile&) = delete;

  bool OpenUtf16TextFileForRead(const CZelPath& path);
  // Creates or empties the file.
  bool OpenUtf16TextFileForWrite(const CZelPath& path);

  // The next line without its end. At the end of the file the answer is true with `endOfFile` set. A line without CR
  // LF, or one that needs more than `capacity` units with its terminator, is a failure.
  bool ReadUtf16TextLine(ZelWChar* buffer, int64_t capacity, uint32_t* endOfFile);
  // Refuses text that would read back as more than one line.
  bool WriteUtf16TextLine(std::u16string_view text);
  // False when not everything reached the medium. The destructor closes too, but cannot tell.
  bool Close();

 private:
  bool Flush();
  bool NextUnit(char16_t& unit);

  os::File file_;
  uint64_t position_ = 0;         // what was read or written so far
  std::vector<char16_t> buffer_;  // read ahead, or waiting to be written
  size_t next_ = 0;
  bool writing_ = false, failed_ = false;
};

}  // namespace zel
