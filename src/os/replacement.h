// Saving a whole file without ever harming the old one: the new file grows beside it and takes its place in one step,
// once every byte is on the disk. Where the system can, it has no name until then, so that a killed process leaves
// nothing. Exports come here, and whatever else writes a file anew.
#pragma once

#include <string>
#include <string_view>

#include "os/file.h"

namespace zel::os {

// Makes an empty file "cmp..." in the folder, or in the system's temporary folder when none is named.
[[nodiscard]] SystemError MakeTemporaryFile(std::u16string_view folder, std::u16string& path);

class ReplacementFile {
 public:
  ReplacementFile() = default;
  ~ReplacementFile();  // what was not committed disappears
  ReplacementFile(const ReplacementFile&) = delete;
  ReplacementFile& operator=(const ReplacementFile&) = delete;

  // Makes the new file, with the rights, owner and tags of the one it shall replace. A symbolic link is followed. A
  // target that another program keeps open is refused; one that only reads it for a moment is waited for, and may read
  // again while the new file is written. A file that the host names by its descriptor (/proc/self/fd/5) is written
  // itself, as the host goes on with that.
  [[nodiscard]] SystemError Begin(std::u16string_view target);
  // Where to write. Close the file before committing.
  const std::u16string& path() const { return path_; }
  [[nodiscard]] SystemError Commit();

 private:
  File old_;  // held while the new one is written
  std::string target_;
  int descriptor_ = -1;  // the new file
  std::string made_;     // its name, while it has one of its own
  std::u16string path_;
};

}  // namespace zel::os
