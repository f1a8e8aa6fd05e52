// Which tone and colour preset (Lookset) an image really has, behind "as shot", the user's slots and custom files.
#pragma once

#include <cstdint>

#include "core/object.h"
#include "property/looksets.h"

namespace zel {

// The Lookset that is chosen; for "as shot" the one that the camera recorded. kNoLookset where there is none.
uint32_t LooksetInUse(CZelObject& source);
// The built-in Lookset on which LooksetInUse builds, or the one that stands in for a variant; else kNoLookset.
uint32_t BaseLooksetInUse(CZelObject& source);

}  // namespace zel

// 96 for a missing argument, else the code of a property that could not be read.
ZelError ZelResolveLooksetId(CZelObject* source, uint32_t* id);
// BaseLooksetInUse without regard to variants; -1 where nothing can be read.
int32_t ZelResolveBaseLooksetId(CZelObject* source);
// Shots whose "as shot" stands for one of the variants with tables of their own.
bool ZelIsAsShotLooksetVariant(CZelObject* source);
