// Writes the tone tables of a run as text, for people who work on a camera's curves.
#pragma once

#include "run/property_server.h"

namespace zel {

// Does nothing unless the run asks for it (kZelPropertyRunDumpMode is 2). Files that cannot be written are left out.
void DumpToneTables(CZelPropertyServer& run);

}  // namespace zel
