// The curve between light and its coded signal as tables: filled once, when the first one is asked for.
#pragma once

#include <span>

// 65536 entries: cd/m2 of each 16-bit code, 0 to 10000.
std::span<const double> ZelGetPQDecodeTable();
// 80000 entries: the signal, 0 to 1, of light in eighths of a cd/m2.
std::span<const double> ZelGetPQEncodeTable();
