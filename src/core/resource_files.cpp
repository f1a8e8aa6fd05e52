#include "core/resource_files.h"

#include <charconv>
#include <vector>

#include "core/path.h"
#include "os/folder.h"
#include "os/module.h"

namespace zel {

std::u16string FindInFolder(std::u16string_view folder, std::u16string_view name) {
  std::u16string path = JoinPath(folder, name);
  if (platform::Probe(path) == platform::kSystemError_None) return path;
  std::vector<platform::FolderEntry> entries;
  if (platform::ListFolder(folder, entries) == platform::kSystemError_None) {
    for (const auto& entry : entries) {
      if (EqualFolded(entry.name, name)) return JoinPath(folder, entry.name);
    }
  }
  return path;
}

std::u16string ResourceFile(std::u16string_view folder, std::u16string_view name) {
  const std::u16string& own = platform::OwnFolder();
  if (own.empty()) return {};
  const auto above = ParentOf(std::u16string_view(own).substr(0, own.size() - 1));  // `own` ends in a separator
  return above ? FindInFolder(JoinPath(*above, folder), name) : std::u16string();
}

std::optional<int32_t> ReadSwitch(std::u16string_view name, std::string_view key) {
  return ReadSwitchOf(ResourceFile(u"prs", name), key);
}

std::optional<int32_t> ReadSwitchOf(std::u16string_view path, std::string_view key) {
  platform::File file;
  if (path.empty() || file.Open(path, platform::FileAccess::Read, platform::FileCreation::OpenExisting) !=
                          platform::kSystemError_None) {
    return std::nullopt;
  }
  std::string text(64 << 10, '\0');  // far more than anybody writes by hand
  size_t size = 0;
  if (!file.ReadAt(0, text.data(), text.size(), size)) return std::nullopt;
  const std::string_view all = std::string_view(text).substr(0, size);
  for (size_t start = 0; start < all.size(); start = all.find('\n', start) + 1) {
    std::string_view line = all.substr(start, all.find('\n', start) - start);
    if (line.starts_with(key) && line.substr(key.size()).starts_with('=')) {
      line.remove_prefix(key.size() + 1);
      line.remove_prefix(std::min(line.find_first_not_of(" \t+"), line.size()));
      int32_t number = 0;
      std::from_chars(line.data(), line.data() + line.size(), number);
      return number;
    }
    if (all.find('\n', start) == all.npos) break;
  }
  return std::nullopt;
}

}  // namespace zel
