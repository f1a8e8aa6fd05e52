// Fills a C table of function pointers from a module: one name for each place of the table.
#pragma once

#include <cstring>

#include "os/module.h"

namespace zel::os {

// False, with the table unchanged, when the module lacks one of the functions.
template <class Table, size_t count>
bool FillTable(const Module& module, const char* const (&names)[count], Table& table) {
  using Function = void (*)();
  static_assert(sizeof(Table) == count * sizeof(Function));
  Function found[count];
  for (size_t i = 0; i < count; ++i)
    if (!(found[i] = module.Entry<void()>(names[i]))) return false;
  std::memcpy(&table, found, sizeof table);
  return true;
}

}  // namespace zel::os
