// Text files with the tables of a develop run, for whoever looks for a fault. Written only while a host has named a
// folder for them; a failure is silent.
#pragma once

#include <cstdint>
#include <string_view>

// One value a line. The type is a value type code; types without numbers write none.
void ZelDumpParameterArray(std::u16string_view subfolder, std::u16string_view fileName, uint32_t valueType,
                           const void* values, int32_t count);
// A title, then two values a line.
void ZelDumpParameterTable(std::u16string_view subfolder, std::u16string_view fileName, std::u16string_view title,
                           uint32_t valueType, const void* first, const void* second, int32_t count);
