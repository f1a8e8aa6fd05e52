// What the property operations of several classes share: optional values, and paths as values.
#pragma once

#include "core/path.h"

// The value when the property is there and has one.
bool ZelTryGetPropertyData(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, void* data);

// A path is wide text (value type 3) in a buffer of 512 bytes. Each output may be null.
ZelError ZelGetPathPropertySize(uint32_t* valueType, uint32_t* size);
// The text with its terminator; without a path nothing is written. A buffer that is too small gives 100.
ZelError ZelGetPathPropertyData(const CZelPath* path, uint32_t size, void* data);
ZelError ZelSetPathPropertyData(CZelPath* path, const ZelWChar* text);
