// What must hold for the table of properties; checked here once, and not by every file that reads it.
#include "core/property_types.h"

namespace zel {

static_assert(std::is_sorted(std::begin(kPropertyTypes), std::end(kPropertyTypes),
                             [](const PropertyType& a, const PropertyType& b) { return a.id < b.id; }));

#define ZEL_VALUE(name, Type, code, ...) static_assert(HoldsValueType<Type>(code, sizeof(Type)), #name);
#define ZEL_BLOCK(name, code, bytes, ...)
#include "core/property_table.inc"

}  // namespace zel
