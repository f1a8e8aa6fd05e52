// The archives "CODE_ALL.bin" with the tables of a camera's Looksets: named records, each with one or two tables of
// hues or with a packed profile. Every offset and count comes from the file; what does not fit is read as nothing.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "platform/profiledata/colour_formula.h"

namespace zel {

// Empty when the archive has none of this name.
ByteView FindArchiveRecord(ByteView archive, std::string_view name);

struct ArchiveTables {
  bool extended;  // "SDEX", with two tables; else "SEED"
  ColourFormula formula;

  static std::optional<ArchiveTables> Read(ByteView record);
};

// The profile of an "ARCHIVE" record, whose grid is stored as third differences. Empty for other records.
std::vector<uint8_t> UnpackArchiveProfile(ByteView record);

}  // namespace zel
