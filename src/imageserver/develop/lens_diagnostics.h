// What the files in the folder "prs" do to a develop while lens diagnostics are switched on.
#pragma once

#include "run/property_server.h"

namespace zel {

// Adds the path of each photo that is restored to "log.txt", and lets "prs.ini" switch the removal of purple fringes.
void ApplyLensDiagnostics(CZelPropertyServer& run);

}  // namespace zel
