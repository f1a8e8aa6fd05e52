// The files that are installed with the engine: tables and diagnostic switches in folders beside the one that holds the
// library, such as bin/ and prs/.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zel {

// The name in the folder. Where no such file exists, one that differs only in the case of A-Z: resource sets mix it.
std::u16string FindInFolder(std::u16string_view folder, std::u16string_view name);

// ResourceFile(u"bin", u"ZELData3.tbl"): the path, whether or not the file exists. Empty when the engine does not know
// where it lies.
std::u16string ResourceFile(std::u16string_view folder, std::u16string_view name);

// The number behind "key=" in the first line of prs/NAME that starts so, 0 when none stands there; nothing without such
// a line. Files like prs.ini are written by hand to look for faults.
std::optional<int32_t> ReadSwitch(std::u16string_view name, std::string_view key);
// The same in any file.
std::optional<int32_t> ReadSwitchOf(std::u16string_view path, std::string_view key);

}  // namespace zel
