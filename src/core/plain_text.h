// Small files that are read or written in one piece, and the lines and numbers in them. Numbers look the same whatever
// the locale of the host.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/blob.h"

namespace zel {

// Null for a file that is missing or too large for a blob, or that shrank while it was read.
ZelRef<CZelData> ReadWholeFile(std::u16string_view path, uint32_t typeCode = 0);
inline std::string_view TextOf(const CZelData& data) {
  return {reinterpret_cast<const char*>(data.data()), data.size()};
}

// False when not all of the text reached the file.
bool WriteTextFile(std::u16string_view path, std::string_view text);
bool AppendToTextFile(std::u16string_view path, std::string_view text);

// Without their ends, which are "\n" or "\r\n".
std::vector<std::string_view> SplitLines(std::string_view text);
std::string_view TrimBlanks(std::string_view text);

// Takes a text apart from its start. What is not found leaves the place where it is.
class TextScanner {
 public:
  explicit TextScanner(std::string_view text) : rest_(text) {}
  std::string_view rest() const { return rest_; }

  // Steps over exactly these characters.
  bool Take(std::string_view expected);
  // Goes to the next of these characters and tells which it is; 0 at the end of the text.
  char SkipTo(std::string_view anyOf);
  // Numbers may have blanks and a sign before them.
  std::optional<double> Number();
  std::optional<int32_t> Integer();
  std::optional<uint32_t> Hexadecimal();

 private:
  template <class T, class... Base>
  std::optional<T> Read(Base... base);

  std::string_view rest_;
};

}  // namespace zel
