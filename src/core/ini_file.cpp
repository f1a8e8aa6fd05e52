#include "core/ini_file.h"

#include "core/plain_text.h"
#include "core/text.h"

namespace zel {
namespace {

constexpr size_t kLongestName = 256, kLongestValue = 1023;  // bytes

std::string DecodedText(ByteView bytes) {
  constexpr uint16_t kByteOrderMark = 0xFEFF;
  bytes = bytes.WithOrder(ByteOrder::Little);
  if (bytes.GetOr<uint16_t>(0, 0) == kByteOrderMark) {
    std::u16string wide;
    for (size_t at = 2; bytes.Holds(at, 2); at += 2) wide += static_cast<char16_t>(bytes.Get<uint16_t>(at));
    return Narrow(wide);
  }
  TextScanner text({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
  text.Take("\xEF\xBB\xBF");
  return std::string(text.rest());
}

std::u16string NameOf(std::string_view text) { return Widen(TrimBlanks(text).substr(0, kLongestName)); }

std::string ValueOf(std::string_view text) {
  text = TrimBlanks(text.substr(0, text.find('\0')));
  if (text.size() >= 2 && text.front() == text.back() && (text.front() == '"' || text.front() == '\''))
    text = text.substr(1, text.size() - 2);
  size_t length = std::min(text.size(), kLongestValue);
  const auto continuesCharacter = [&](size_t at) { return at < text.size() && (text[at] & 0xC0) == 0x80; };
  while (length > 0 && continuesCharacter(length)) --length;
  return std::string(text.substr(0, length));
}

}  // namespace

IniFile::IniFile(ByteView bytes) {
  const std::string text = DecodedText(bytes);
  std::u16string section;
  for (std::string_view line : SplitLines(text)) {
    line = TrimBlanks(line);
    if (line.starts_with('[')) {
      section = NameOf(line.substr(1, line.find(']') - 1));
    } else if (const size_t sign = line.find('='); sign != line.npos && !line.starts_with(';')) {
      entries_.push_back({section, NameOf(line.substr(0, sign)), ValueOf(line.substr(sign + 1))});
    }
  }
}

std::optional<IniFile> IniFile::Open(std::u16string_view path) {
  const auto data = ReadWholeFile(path);
  return data ? std::optional(IniFile(data->view())) : std::nullopt;
}

std::optional<std::string> IniFile::Text(std::string_view section, std::string_view key) const {
  const std::u16string wideSection = Widen(section), wideKey = Widen(key);
  for (const Entry& entry : entries_)
    if (EqualFolded(entry.section, wideSection) && EqualFolded(entry.key, wideKey)) return entry.value;
  return std::nullopt;
}

int32_t IniFile::IntegerOr(std::string_view section, std::string_view key, int32_t missing) const {
  const auto text = Text(section, key);
  return text ? TextScanner(*text).Integer().value_or(0) : missing;
}

}  // namespace zel
