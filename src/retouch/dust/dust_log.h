// Text files that tell, for each spot of a camera's list, where it was looked for and why it was or was not repaired.
// There are none until a host names a folder.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ZelCore.h"

namespace zel {

// Makes the folder when its parent exists (else 66). 65 when no file can be written there.
ZelError SetDddLogFolder(std::u16string_view folder);

}  // namespace zel

namespace zel::dust {

// One file, for one list. What cannot be written is left out.
class Log {
 public:
  // The next of "DDD_LOG(1).txt", "DDD_LOG(2).txt" ...; nothing without a folder.
  static std::optional<Log> Start(std::string_view firstLine);
  // Reaches the file when it ends a line.
  void Write(std::string_view text);

 private:
  explicit Log(std::u16string path) : path_(std::move(path)) {}

  std::u16string path_;
  std::string line_;
};

inline void Tell(Log* log, std::string_view text) {
  if (log) log->Write(text);
}

}  // namespace zel::dust
