/*
 * Locates files installed beside the library's folder and reads number switches from them.
 * ReadSwitch gets its path from ResourceFile, which searches through FindInFolder, and
 * ReadSwitchOf then reads the file anew on each call.
 */
#include "core/resource_files.h"

#include <vector>

#include "core/path.h"
#include "core/plain_text.h"
#include "os/folder.h"
#include "os/module.h"

namespace zel {

std::u16string FindInFolder(std::u16string_view folder, std::u16string_view name) {
  std::u16string path = JoinPath(folder, name);
  if (os::Probe(path) == os::kSystemError_None) return path;
  std::vector<os::FolderEntry> entries;
  if (os::ListFolder(folder, entries) == os::kSystemError_None) {
    for (const auto& entry : entries) {
      // The spelling on disk is returned, since the requested one was not found.
      if (EqualFolded(entry.name, name)) return JoinPath(folder, entry.name);
    }
  }
  return path;
}

std::u16string ResourceFile(std::u16string_view folder, std::u16string_view name) {
  const std::u16string& own = os::OwnFolder();
  if (own.empty()) return {};
  // With the separator left on, ParentOf would only remove that: "/opt/zel/lib/" must become
  // "/opt/zel/lib" first to give "/opt/zel".
  const auto above = ParentOf(std::u16string_view(own).substr(0, own.size() - 1));  // `own` ends in a separator
  return above ? FindInFolder(JoinPath(*above, folder), name) : std::u16string();
}

std::optional<int32_t> ReadSwitch(std::u16string_view name, std::string_view key) {
  return ReadSwitchOf(ResourceFile(u"prs", name), key);
}

std::optional<int32_t> ReadSwitchOf(std::u16string_view path, std::string_view key) {
  const auto file = ReadWholeFile(path);
  if (!file) return std::nullopt;
  // The match is exact, so "key =5" or a leading blank is passed over. The lines are views into
  // `file`, which lives until the return.
  for (const std::string_view line : SplitLines(TextOf(*file)))
    if (TextScanner text(line); text.Take(key) && text.Take("=")) return text.Integer().value_or(0);
  return std::nullopt;
}

}  // namespace zel
