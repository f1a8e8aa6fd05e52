// Settings that people write by hand: "[Section]", then lines of "Key=value"; ";" starts a line of comment. UTF-16LE
// with its mark, else UTF-8. Names count without regard to the case of A-Z, and the first line of a key holds.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace zel {

class IniFile {
 public:
  explicit IniFile(ByteView bytes);
  // Nothing for a file that cannot be read.
  static std::optional<IniFile> Open(std::u16string_view path);

  // Without the blanks and one pair of quotes around it; nothing for a key that is missing.
  std::optional<std::string> Text(std::string_view section, std::string_view key) const;
  // The digits at the start of the value, 0 when there are none.
  int32_t IntegerOr(std::string_view section, std::string_view key, int32_t missing) const;

 private:
  struct Entry {
    std::u16string section, key;
    std::string value;
  };
  std::vector<Entry> entries_;
};

}  // namespace zel
