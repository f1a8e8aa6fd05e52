// Files that a host names by a descriptor, as /proc/self/fd/5 or /dev/fd/5, because they lie in memory or have no name
// that it can reach. The name lasts until the host closes the descriptor; then the next file that it opens gets it.
#pragma once

#include <string>
#include <string_view>

namespace zel::os {

// Whether a path, in the bytes of the system, is such a name.
bool NamesDescriptor(const std::string& path);

// The name that the file behind a descriptor has in its folder; `path` where it has none, or names no descriptor.
std::u16string NameBehind(std::u16string_view path);
// The same from the root; empty for a file without such a name.
std::u16string LastingPath(std::u16string_view path);

// The same file under a name that lasts as long as this.
class KeptDescriptor {
 public:
  KeptDescriptor() = default;
  // Keeps nothing when `path` is no name of a descriptor.
  explicit KeptDescriptor(std::u16string_view path);
  KeptDescriptor(KeptDescriptor&& other) noexcept;
  KeptDescriptor& operator=(KeptDescriptor&& other) noexcept;
  ~KeptDescriptor();

  explicit operator bool() const { return descriptor_ >= 0; }
  std::u16string path() const;
  // The same text for all descriptors of one file, and no path.
  std::u16string identity() const;

 private:
  int descriptor_ = -1;
};

}  // namespace zel::os
