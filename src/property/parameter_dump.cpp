/*
 * Turns arrays of numbers into text and writes them to a file in the host's log folder. Both
 * public functions check the switch first, build the whole text through NumberText and leave the
 * file to WriteDump, which gives up without a word when a folder or path does not suit.
 */
#include "property/parameter_dump.h"

#include <cinttypes>
#include <cstdio>

#include "base/bytes.h"
#include "core/folder.h"
#include "os/file.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Counted in UTF-16 units of the joined path; one of 512 or more is not written.
constexpr size_t kLongestPath = 512;

std::string NumberText(uint32_t valueType, const void* values, size_t index) {
  // Room for the longest %f: a double near its maximum takes 309 digits, a point, 6 decimals,
  // perhaps a sign, and the closing zero, 318 in all.
  char text[400];
  const auto whole = [&](int64_t value) {
    std::snprintf(text, sizeof text, "%" PRId64, value);
    return std::string(text);
  };
  const auto real = [&](double value) {
    std::snprintf(text, sizeof text, "%f", value);
    return std::string(text);
  };
  // The argument only carries the type, whose size scales the index: for int16_t, index 3 reads at
  // byte 6.
  const auto at = [&]<class T>(T) { return LoadAs<T>(static_cast<const T*>(values) + index); };
  switch (valueType) {
    case 4:
      return whole(at(int8_t{}));
    case 5:
      return whole(at(uint8_t{}));
    case 6:
      return whole(at(int16_t{}));
    case 7:
      return whole(at(uint16_t{}));
    // Both codes are read as signed, so the bits 0xFFFFFFFF print as -1.
    case 8:
    case 9:
      return whole(at(int32_t{}));
    case 10:
    case 11:
      return whole(at(int64_t{}));
    case 12:
      return real(at(float{}));
    case 13:
      return real(at(double{}));
    default:
      return {};
  }
}

void WriteDump(std::u16string_view subfolder, std::u16string_view fileName, const std::string& text) {
  const auto log = ZelGetImageParameterLogFolder();
  // The log folder itself must exist already; only the subfolder is created.
  if (!log || log->IsEmpty() || !log->FileExists()) return;
  std::u16string folder(log->view());
  if (!subfolder.empty()) {
    folder = JoinPath(folder, subfolder);
    BestEffort(CreateFolder(CZelPath(folder)));
  }
  const std::u16string path = JoinPath(folder, fileName);
  if (path.size() >= kLongestPath) return;
  os::File file;
  size_t done = 0;
  if (file.Open(path, os::FileAccess::Write, os::FileCreation::CreateAlways) == os::kSystemError_None) {
    BestEffort(file.WriteAt(0, text.data(), text.size(), done));
  }
}

}  // namespace

void ZelDumpParameterArray(std::u16string_view subfolder, std::u16string_view fileName, uint32_t valueType,
                           const void* values, int32_t count) {
  // The count is tested while still signed, since a negative one would turn into a huge size_t in
  // the loop.
  if (!ZelIsImageParameterLogEnabled() || count <= 0) return;
  std::string text;
  for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
    const std::string number = NumberText(valueType, values, i);
    // A type without numbers adds no lines, yet WriteDump is still called with the empty text.
    if (!number.empty()) text += number + "\n";
  }
  WriteDump(subfolder, fileName, text);
}

void ZelDumpParameterTable(std::u16string_view subfolder, std::u16string_view fileName, std::u16string_view title,
                           uint32_t valueType, const void* first, const void* second, int32_t count) {
  if (!ZelIsImageParameterLogEnabled() || count <= 0) return;
  std::string text = Narrow(title) + "\n";
  for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
    const std::string number = NumberText(valueType, first, i);
    // Both arrays share the value type and must hold count values; only the first decides whether
    // a line is written.
    if (!number.empty()) text += number + "\t\t" + NumberText(valueType, second, i) + "\n";
  }
  WriteDump(subfolder, fileName, text);
}
