// Which tone and colour preset (Lookset) an image really has, behind "as shot", the user's slots and custom files.
#pragma once

#include <cstdint>

#include "core/object.h"

// 96 for a missing argument, else the code of a property that could not be read.
ZelError ZelResolveLooksetId(CZelObject* source, uint32_t* id);
// The same for tables, where only the system's own form of "as shot" counts; -1 where nothing can be read.
int32_t ZelResolveBaseLooksetId(CZelObject* source);
// Shots whose "as shot" stands for one of the variants with tables of their own.
bool ZelIsAsShotLooksetVariant(CZelObject* source);
