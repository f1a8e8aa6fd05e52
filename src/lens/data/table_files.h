// Correction tables as text files, for the people who measure lenses: read in the place of the tables that were built,
// and written for looking at. The lens debug configuration names the files.
#pragma once

#include <span>
#include <string_view>

#include "lens/coefficients.h"

namespace zel {

// One number in a line, 1 for a million; a line without one counts as 0. Entries beyond the last line stay.
void ReadScaledTable(std::string_view text, std::span<int32_t> table);

// Reads before it writes, so that the dump shows what is used. Nothing happens without lens diagnostics.
void OverrideAndDumpCoefficients(ZelLensTable kind, std::span<int32_t> table);

}  // namespace zel
