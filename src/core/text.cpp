/*
 * Compares, converts and copies wide text for CZelString and for callers that hold only views.
 * Comparison works on single units without any locale, and conversion from and to bytes is left to
 * the os functions.
 */
#include "core/text.h"

#include <algorithm>
#include <charconv>

#include "os/text.h"

namespace zel {
namespace {

int Folded(char16_t unit) { return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit; }

}  // namespace

std::u16string_view ViewOf(const ZelWChar* text) { return text ? std::u16string_view(text) : std::u16string_view(); }

int CompareFolded(std::u16string_view a, std::u16string_view b) {
  const size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    if (const int difference = Folded(a[i]) - Folded(b[i])) return difference;
  }
  // When one text starts the other, the next unit of the longer one decides: "ab" against "abC"
  // gives -99. A zero unit there gives 0 despite the different lengths, which is why EqualFolded
  // compares sizes first.
  return a.size() > common ? Folded(a[common]) : b.size() > common ? -Folded(b[common]) : 0;
}

int CompareExact(std::u16string_view a, std::u16string_view b) {
  const int order = a.compare(b);
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

std::u16string Widen(std::string_view text) { return os::WideFromBytes(text); }
std::string Narrow(std::u16string_view text) { return os::BytesFromWide(text); }

std::u16string WideNumber(int64_t number) {
  // The longest value, -9223372036854775808, takes 20 characters, so the conversion cannot run out
  // of room.
  char digits[24];
  const char* end = std::to_chars(digits, digits + sizeof digits, number).ptr;
  return std::u16string(static_cast<const char*>(digits), end);
}

bool CopyText(std::u16string_view text, ZelWChar* buffer, uint64_t capacity) {
  if (!buffer || capacity == 0) return false;
  // Capacity includes the terminator: "abcde" with a capacity of 4 is cut to "abc" and answers
  // false.
  const size_t count = std::min<uint64_t>(text.size(), capacity - 1);
  std::copy_n(text.data(), count, buffer);
  buffer[count] = 0;
  return count == text.size();
}

}  // namespace zel

// A null text leaves the new string empty.
CZelString::CZelString(const char* text) : CZelObject(kZelObjectType_String) { SetStringA(text); }

void CZelString::SetStringA(const char* text) {
  if (text) text_ = zel::Widen(text);
}

bool CZelString::Append(const CZelString& other) {
  try {
    // A failed append leaves a standard string as it was, so nothing needs undoing.
    text_ += other.text_;
    return true;
  } catch (const std::exception&) {
    return false;
  }
}
