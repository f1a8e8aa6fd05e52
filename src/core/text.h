// CZelString, the text that objects carry, and the small functions on wide text that others share.
// Case is folded for A-Z only, whatever the locale of the host: the order of stored maps must not depend on it.
#pragma once

#include <string>
#include <string_view>

#include "core/object.h"

namespace zel {

// Text of a host: null is an empty text.
std::u16string_view ViewOf(const ZelWChar* text);

// Negative, zero or positive: the difference of the first units that differ after A-Z became a-z.
int CompareFolded(std::u16string_view a, std::u16string_view b);
// -1, 0 or 1 by the units themselves.
int CompareExact(std::u16string_view a, std::u16string_view b);
inline bool EqualFolded(std::u16string_view a, std::u16string_view b) {
  return a.size() == b.size() && CompareFolded(a, b) == 0;
}

// UTF-8 and back; bytes that are not UTF-8 come back unchanged.
std::u16string Widen(std::string_view text);
std::string Narrow(std::u16string_view text);
// A number in decimal digits.
std::u16string WideNumber(int64_t number);

// Copies with the terminator. A text that does not fit is cut and answers false; without room nothing is written.
bool CopyText(std::u16string_view text, ZelWChar* buffer, uint64_t capacity);

}  // namespace zel

class CZelString : public CZelObject {
 public:
  CZelString() : CZelObject(kZelObjectType_String) {}
  explicit CZelString(std::u16string_view text) : CZelObject(kZelObjectType_String), text_(text) {}
  explicit CZelString(const ZelWChar* text) : CZelString(zel::ViewOf(text)) {}
  explicit CZelString(const char* text);  // UTF-8
  CZelString(const CZelString& other) : CZelString(other.view()) {}
  CZelString& operator=(const CZelString& other) {
    Assign(other);
    return *this;
  }

  // Valid until the text changes.
  const ZelWChar* GetString() const { return text_.c_str(); }
  const ZelWChar* GetBuffer() const { return text_.c_str(); }
  std::u16string_view view() const { return text_; }

  void Assign(const CZelString& other) { text_ = other.text_; }
  void SetString(const ZelWChar* text) { SetString(zel::ViewOf(text)); }
  void SetString(std::u16string_view text) { text_ = std::u16string(text); }
  void SetStringA(const char* text);  // UTF-8; null changes nothing
  // False, with the text unchanged, when there is no memory.
  bool Append(const CZelString& other);

  int Compare(const CZelString& other) const { return zel::CompareFolded(text_, other.text_); }
  int Compare(const ZelWChar* other) const { return zel::CompareFolded(text_, zel::ViewOf(other)); }
  int CompareOrdinal(const CZelString& other) const { return zel::CompareExact(text_, other.text_); }
  int CompareOrdinal(const ZelWChar* other) const { return zel::CompareExact(text_, zel::ViewOf(other)); }
  // Without regard to the case of A-Z ...
  bool IsEqual(const CZelString& other) const { return Compare(other) == 0; }
  bool IsEqualTo(const ZelWChar* other) const { return Compare(other) == 0; }
  // ... and exactly.
  bool IsIdentical(const CZelString& other) const { return text_ == other.text_; }
  bool IsIdenticalTo(const ZelWChar* other) const { return text_ == zel::ViewOf(other); }

 private:
  using CZelObject::IsEqual;
  std::u16string text_;
};
