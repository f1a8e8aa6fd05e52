/*
 * Splits and joins path texts as plain strings; only FileExists asks the file system. StartOfName
 * marks where the last name begins, so FileNameOf and ParentOf cut at the same place, and
 * ExtensionOf searches that name. These three return views into the caller's text, which the
 * CZelPath methods turn into new objects.
 */
#include "core/path.h"

#include "os/folder.h"

namespace zel {
namespace {

bool IsDriveLetter(char16_t unit) { return (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z'); }

// Where the last name starts, 0 when there is no separator; behind the colon of "C:name".
size_t StartOfName(std::u16string_view path) {
  const size_t separator = path.rfind(SeparatorOf(path));
  if (separator != path.npos) return separator + 1;
  return path.size() >= 2 && IsDriveLetter(path[0]) && path[1] == u':' ? 2 : 0;
}

}  // namespace

char16_t SeparatorOf(std::u16string_view path) {
  return path.find(u'/') == path.npos && path.find(u'\\') != path.npos ? u'\\' : u'/';
}

bool IsRootPath(std::u16string_view path) {
  // "C:\" is judged by its last unit once the drive is gone; "C:" alone is no root.
  if (path.size() == 3 && IsDriveLetter(path[0]) && path[1] == u':') path.remove_prefix(2);
  return path == u"/" || path == u"\\";
}

std::u16string JoinPath(std::u16string_view folder, std::u16string_view name) {
  // The folder alone picks the separator: "C:\x" and "\y" give "C:\x\y", while a folder without
  // one gets "/".
  const char16_t separator = SeparatorOf(folder);
  while (!name.empty() && name.front() == separator) name.remove_prefix(1);
  std::u16string joined(folder);
  // An empty folder gets no separator, which would turn a relative name into an absolute path.
  if (!joined.empty() && joined.back() != separator && !name.empty()) joined += separator;
  return joined += name;
}

std::u16string_view FileNameOf(std::u16string_view path) { return path.substr(StartOfName(path)); }

std::u16string_view ExtensionOf(std::u16string_view path) {
  const std::u16string_view name = FileNameOf(path);
  const size_t dot = name.rfind(u'.');
  // "Mr. Smith" is a name, not an extension.
  return dot == name.npos || name.find(u' ', dot) != name.npos ? std::u16string_view() : name.substr(dot);
}

std::optional<std::u16string_view> ParentOf(std::u16string_view path) {
  if (IsRootPath(path)) return std::nullopt;
  const std::u16string_view folder = path.substr(0, StartOfName(path));
  // The trailing separator goes, except from a root: "/a" gives "/", not an empty text. "C:a"
  // gives "C:", and a bare name gives an empty view rather than nullopt.
  const bool ends = !folder.empty() && folder.back() == SeparatorOf(path) && !IsRootPath(folder);
  return ends ? folder.substr(0, folder.size() - 1) : folder;
}

}  // namespace zel

bool CZelPath::FileExists() const { return !text_.empty() && zel::os::Probe(text_) == zel::os::kSystemError_None; }

zel::ZelRef<CZelPath> CZelPath::CreateAppended(std::u16string_view name) const {
  if (text_.size() >= zel::kMaxPath) return nullptr;
  const std::u16string joined = zel::JoinPath(text_, name);
  // The terminator needs a unit as well, so 259 units pass and 260 give null.
  return joined.size() < zel::kMaxPath ? zel::MakeZel<CZelPath>(joined) : nullptr;
}

zel::ZelRef<CZelString> CZelPath::CreateExtension() const { return zel::MakeZel<CZelString>(zel::ExtensionOf(text_)); }

zel::ZelRef<CZelString> CZelPath::CreateFileName() const { return zel::MakeZel<CZelString>(zel::FileNameOf(text_)); }

zel::ZelRef<CZelPath> CZelPath::CreateParentPath() const {
  if (text_.size() >= zel::kMaxPath) return nullptr;
  const auto parent = zel::ParentOf(text_);
  return parent ? zel::MakeZel<CZelPath>(*parent) : nullptr;
}
