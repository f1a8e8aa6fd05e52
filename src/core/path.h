// CZelPath, the path of a file or folder as it was given, and the functions that take path texts apart.
// A path is separated at "/". Only a text without any "/" is separated at its backslashes, because names may hold them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/object.h"
#include "core/text.h"

namespace zel {

// Units of a path with its terminator. CZelPath makes no path that would need more.
inline constexpr size_t kMaxPath = 260;

char16_t SeparatorOf(std::u16string_view path);
// "/", "\" and "C:\" have nothing above them.
bool IsRootPath(std::u16string_view path);
// Folder and name with one separator between them, of any length.
std::u16string JoinPath(std::u16string_view folder, std::u16string_view name);
// What follows the last separator.
std::u16string_view FileNameOf(std::u16string_view path);
// The extension with its dot, empty when the file name has none.
std::u16string_view ExtensionOf(std::u16string_view path);
// The folder that holds the path, of any length; that of "a/b/" is "a/b". Nothing above a root.
std::optional<std::u16string_view> ParentOf(std::u16string_view path);

}  // namespace zel

class CZelPath : public CZelObject {
 public:
  CZelPath() : CZelPath(std::u16string_view()) {}
  explicit CZelPath(std::u16string_view text) : CZelObject(kZelObjectType_Path), text_(text) {}
  explicit CZelPath(const ZelWChar* text) : CZelPath(zel::ViewOf(text)) {}
  explicit CZelPath(const CZelString& text) : CZelPath(text.view()) {}
  CZelPath(const CZelPath& other) : CZelPath(other.view()) {}
  CZelPath& operator=(const CZelPath& other) {
    Assign(other);
    return *this;
  }

  const ZelWChar* GetString() const { return text_.c_str(); }
  const ZelWChar* GetPathString() const { return text_.c_str(); }
  std::u16string_view view() const { return text_; }

  void Assign(const CZelPath& other) { text_ = other.text_; }
  void SetString(const CZelPath& text) { text_ = text.text_; }
  void SetString(const CZelString& text) { SetString(text.view()); }
  void SetString(const ZelWChar* text) { SetString(zel::ViewOf(text)); }
  void SetString(std::u16string_view text) { text_ = std::u16string(text); }

  bool IsEmpty() const { return text_.empty(); }
  // Paths that differ only in the case of A-Z are the same key.
  bool IsLess(const CZelPath& other) const { return zel::CompareFolded(text_, other.text_) < 0; }
  bool FileExists() const;  // true for folders too

  // Null when the result would pass kMaxPath.
  zel::ZelRef<CZelPath> CreateAppended(const CZelString& name) const { return CreateAppended(name.view()); }
  zel::ZelRef<CZelPath> CreateAppended(std::u16string_view name) const;
  zel::ZelRef<CZelString> CreateExtension() const;
  zel::ZelRef<CZelString> CreateFileName() const;
  // Null for a root and for a path of kMaxPath units or more.
  zel::ZelRef<CZelPath> CreateParentPath() const;

 private:
  std::u16string text_;
};
