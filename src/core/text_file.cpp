/*
 * Reads and writes lines of UTF-16 text through one buffer, which holds units read ahead in one
 * mode and units waiting to be written in the other. ReadUtf16TextLine draws single units from
 * NextUnit, which refills the buffer from the running file position; WriteUtf16TextLine appends to
 * it and lets Flush drain it. A failed transfer sets failed_, which stays set until Close reports
 * it and resets the state for the next open.
 */
#include "core/text_file.h"

#include <bit>

namespace zel {

static_assert(std::endian::native == std::endian::little);  // units travel as they lie in memory

namespace {
constexpr size_t kBufferUnits = 8192;
constexpr char16_t kByteOrderMark = 0xFEFF;
}  // namespace

bool CSimpleTextDataFile::OpenUtf16TextFileForRead(const CZelPath& path) {
  Close();
  if (file_.Open(path.view(), os::FileAccess::Read, os::FileCreation::OpenExisting) != os::kSystemError_None) {
    return false;
  }
  char16_t first;
  // A first unit that is not the mark belongs to the text, so going back to 0 hands it out again.
  // A read error here still lets the open succeed and shows in the next ReadUtf16TextLine.
  if (NextUnit(first) && first != kByteOrderMark) next_ = 0;
  return true;
}

bool CSimpleTextDataFile::OpenUtf16TextFileForWrite(const CZelPath& path) {
  Close();
  if (file_.Open(path.view(), os::FileAccess::Write, os::FileCreation::CreateAlways) != os::kSystemError_None) {
    return false;
  }
  writing_ = true;
  buffer_.assign(1, kByteOrderMark);
  return true;
}

bool CSimpleTextDataFile::NextUnit(char16_t& unit) {
  if (next_ == buffer_.size()) {
    buffer_.resize(kBufferUnits);
    size_t done = 0;
    if (!file_.ReadAt(position_, buffer_.data(), kBufferUnits * 2, done)) failed_ = true, done = 0;
    position_ += done;
    buffer_.resize(done / 2);
    next_ = 0;
    if (buffer_.empty()) return false;
  }
  unit = buffer_[next_++];
  return true;
}

bool CSimpleTextDataFile::ReadUtf16TextLine(ZelWChar* buffer, int64_t capacity, uint32_t* endOfFile) {
  if (endOfFile) *endOfFile = 0;
  if (!buffer || capacity < 1 || !file_.IsOpen() || writing_) return false;
  std::u16string line;
  char16_t unit;
  // The loop takes up to capacity + 1 units, because CR LF needs two places where the terminator
  // needs one: with a capacity of 4, "abc" and its line end make 5 units and still fit.
  while (static_cast<int64_t>(line.size()) <= capacity && NextUnit(unit)) {
    line += unit;
    if (unit == u'\n') break;
  }
  // Tested before the empty line, else a read error would pass for the end of the file.
  if (failed_) return false;
  if (line.empty()) {
    if (endOfFile) *endOfFile = 1;
    return true;
  }
  if (!line.ends_with(u"\r\n")) return false;
  line.erase(line.size() - 2);
  return CopyText(line, buffer, static_cast<uint64_t>(capacity));
}

bool CSimpleTextDataFile::WriteUtf16TextLine(std::u16string_view text) {
  if (!writing_ || text.find_first_of(u"\r\n") != text.npos) return false;
  buffer_.insert(buffer_.end(), text.begin(), text.end());
  buffer_.push_back(u'\r');
  buffer_.push_back(u'\n');
  return buffer_.size() < kBufferUnits || Flush();
}

bool CSimpleTextDataFile::Flush() {
  size_t done = 0;
  if (!file_.WriteAt(position_, buffer_.data(), buffer_.size() * 2, done)) failed_ = true;
  position_ += done;
  buffer_.clear();
  return !failed_;
}

bool CSimpleTextDataFile::Close() {
  if (!file_.IsOpen()) return false;
  // The own buffer must go out before the file is flushed, and both before `good` is taken, or a
  // late failure would be lost.
  if (writing_ && Flush() && file_.Flush() != os::kSystemError_None) failed_ = true;
  const bool good = !failed_;
  file_.Close();
  buffer_.clear();
  position_ = next_ = 0;
  writing_ = failed_ = false;
  return good;
}

}  // namespace zel
