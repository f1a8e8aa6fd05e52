// What a host has changed: whether settings differ from those as shot, and whether there is something to save.
// All functions want the lock of the photo to be held and the photo to be refreshed.
#pragma once

#include "imageserver/image_server.h"

struct ZelComparison {
  bool values = false;  // lens corrections by value and state instead of whether they are switched on
  bool strict = false;  // for settings that are stored: value and state count
};

namespace zel {

bool IsPropertyAsCaptured(CZelImageServer& server, ZelPropertyID id, ZelComparison how);
// The same for everything that a recipe of this photo holds and that shows in the picture.
bool IsRecipeAsCaptured(CZelImageServer& server, CZelRecipe* recipe, bool strict);

// The recipe holds changes. Those that follow from others do not count.
bool HasEdits(CZelImageServer& server, CZelRecipe* recipe);

// The recipe that a movie frame was saved with, inside the settings; null without one.
ZelRef<CZelRecipe> CreateEmbeddedRecipe(CZelImageServer& server, ICZelPropertyContainer& settings);

}  // namespace zel
