// Settings as they count for developing: the layered values, and those that are computed from them on demand (sizes,
// trimming, regions turned with the picture). Used with and without a property server.
#pragma once

#include "property/combined_recipe.h"

ZelError ZelGetComputedPropertyData(const ZelLayers& layers, ZelPropertyID id, int32_t index, uint32_t size,
                                    void* data);
// Values that depend on the geometry are stored in the form of the unturned picture.
ZelError ZelLayersSetPropertyData(const ZelLayers& layers, ZelPropertyID id, int32_t index, uint32_t size,
                                  const void* data);

// Turns a region of a picture of this size clockwise. A region with a negative corner means the whole picture.
enum class ZelRegionTurn { StoredForm, DisplayForm };
tagZelRect ZelRotateRectByOrientation(tagZelSize size, const tagZelRect& region, int32_t degrees, ZelRegionTurn mode);
