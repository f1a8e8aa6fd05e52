/* Has the first function of every kind of module, and no other. */
#include "test_module.h"

ZEL_API void Initialize(void) { Note("initialize"); }

ZEL_API uint32_t ZelSPInitialize(void) { return Note("special initialize"), 0; }
ZEL_API uint32_t Z3EInitialize(void) { return Note("initialize"), 0; }
ZEL_API uint32_t ZelCGInitialize(void) { return Note("initialize"), 0; }
ZEL_API uint32_t RMX_GetEngineVersion(uint32_t* version) { return *version = 0x10000, 0; }
