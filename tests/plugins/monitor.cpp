// The monitoring module: counts the objects that are alive.
#include <atomic>

#include "ZelCore.h"

namespace {
std::atomic<int> alive{0};
}

extern "C" {
ZEL_API void AddZelObject(void*, uint32_t) { ++alive; }
ZEL_API void RemoveZelObject(void*) { --alive; }
ZEL_API int ObjectsAlive() { return alive; }
}
