/*
 * Reads and writes whole files and takes their text apart. Both writers go through WriteAtEnd and
 * differ only in how the file is opened. SplitLines, TrimBlanks and TextScanner copy nothing:
 * their views point into the caller's text, which must outlive them. The scanner keeps the unread
 * part in rest_, so its calls continue where the last one stopped.
 */
#include "core/plain_text.h"

#include <algorithm>
#include <charconv>

#include "os/file.h"

namespace zel {
namespace {

using os::File;
using os::FileAccess;
using os::FileCreation;

constexpr std::string_view kBlanks = " \t\r\n";

bool WriteAtEnd(std::u16string_view path, FileCreation creation, std::string_view text) {
  File file;
  uint64_t end = 0;
  size_t done = 0;
  return !path.empty() && file.Open(path, FileAccess::Write, creation) == os::kSystemError_None && file.GetSize(end) &&
         file.WriteAt(end, text.data(), text.size(), done);
}

}  // namespace

ZelRef<CZelData> ReadWholeFile(std::u16string_view path, uint32_t typeCode) {
  File file;
  uint64_t size = 0;
  // The limit is checked before the size is narrowed to 32 bits for the blob.
  if (path.empty() || file.Open(path, FileAccess::Read, FileCreation::OpenExisting) != os::kSystemError_None ||
      !file.GetSize(size) || size >= CZelData::kSizeLimit)
    return nullptr;
  // An empty file is a success with an empty blob; null is kept for failures.
  if (size == 0) return CZelData::CreateEmpty();
  auto data = CZelData::Create(static_cast<uint32_t>(size), typeCode);
  size_t done = 0;
  return data && file.ReadAt(0, data->data(), data->size(), done) && done == size ? data : nullptr;
}

bool WriteTextFile(std::u16string_view path, std::string_view text) {
  return WriteAtEnd(path, FileCreation::CreateAlways, text);
}

bool AppendToTextFile(std::u16string_view path, std::string_view text) {
  return WriteAtEnd(path, FileCreation::OpenAlways, text);
}

std::vector<std::string_view> SplitLines(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its "\n", so the step is capped at what is left. "a\r\n\nb" gives
    // "a", "" and "b", and a final "\n" adds no empty line.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    // Dropped only after the step above, which needs the length with the "\r".
    if (line.ends_with('\r')) line.remove_suffix(1);
    lines.push_back(line);
  }
  return lines;
}

std::string_view TrimBlanks(std::string_view text) {
  const size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

bool TextScanner::Take(std::string_view expected) {
  if (!rest_.starts_with(expected)) return false;
  rest_.remove_prefix(expected.size());
  return true;
}

char TextScanner::SkipTo(std::string_view anyOf) {
  // Without a match the search gives npos, and the cap moves to the end. A character that is found
  // stays unread.
  rest_.remove_prefix(std::min(rest_.find_first_of(anyOf), rest_.size()));
  return rest_.empty() ? '\0' : rest_.front();
}

template <class T, class... Base>
std::optional<T> TextScanner::Read(Base... base) {
  // Line breaks count as blanks here, so a number may be taken from a following line.
  std::string_view digits = rest_.substr(std::min(rest_.find_first_not_of(kBlanks), rest_.size()));
  // from_chars accepts "-" for signed types but never "+".
  if (digits.starts_with('+')) digits.remove_prefix(1);
  T value{};
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base...);
  // A number out of range fails too, such as 2147483648 for Integer, and rest_ still stands before
  // the blanks.
  if (error != std::errc()) return std::nullopt;
  rest_ = digits.substr(static_cast<size_t>(end - digits.data()));
  return value;
}

std::optional<double> TextScanner::Number() { return Read<double>(); }
std::optional<int32_t> TextScanner::Integer() { return Read<int32_t>(); }
// from_chars knows no "0x" prefix: "0x1F" reads as 0 and leaves "x1F".
std::optional<uint32_t> TextScanner::Hexadecimal() { return Read<uint32_t>(16); }

}  // namespace zel
