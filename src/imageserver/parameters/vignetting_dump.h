// The vignetting of the lens of a photo as a text file, for whoever looks for a fault. Only while a host has named a
// folder for such files.
#pragma once

#include "run/property_server.h"

namespace zel {

void DumpVignettingTable(CZelPropertyServer& run);

}  // namespace zel
