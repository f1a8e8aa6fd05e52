// What is not built yet in this room, with the answers of a missing service.
#include "imageserver/open/file_rules.h"

// ---- file_rules.h ----
// Without the table of restoration files no lens has any.
bool HasRestorationLensData(const CZelImageServer&) { return false; }
