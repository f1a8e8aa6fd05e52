// Properties as hosts see them: most come from the object itself, a few are worked out here from others, and a few are
// stored in another form than hosts use.
#pragma once

#include "core/object.h"

ZelError ZelGetPropertySizeImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                uint32_t* size);
ZelError ZelGetPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, void* data);
ZelError ZelSetPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
ZelError ZelGetPropertyStateImpl(CZelObject& object, ZelPropertyID id, uint32_t* state);
ZelError ZelSetPropertyStateImpl(CZelObject& object, ZelPropertyID id, uint32_t state);
ZelError ZelHasPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t* flag);
ZelError ZelIsPropertyDefaultValueImpl(CZelObject& object, ZelPropertyID id, uint32_t* flag);
ZelError ZelCopyPropertyReferenceImpl(CZelObject& object, ZelPropertyID id, uint32_t index, CZelObject& destination);
