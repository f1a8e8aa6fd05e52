// The objects that some properties hold in place of bytes: retouching histories, faces, blobs, a preset of the user.
#pragma once

#include "core/object.h"

namespace zel {

// A new, empty object of the kind that the id holds; null for an id that holds none.
ZelRef<CZelObject> CreateObjectForProperty(ZelPropertyID id);

}  // namespace zel
