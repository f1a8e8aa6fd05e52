// A camera-model plug-in that writes down how it is called. PRIORITY and MODEL come from the build.
#include <cstdlib>
#include <string>

#include "ZelCore.h"
#include "plugin_api/model_plugin.h"

namespace {
std::string calls;
bool destroyed = false;
const struct Lifetime {
  ~Lifetime() { destroyed = true; }
} lifetime;

uint32_t Note(const char* call, uint32_t answer = 0) {
  if (destroyed) std::abort();
  calls += call;
  calls += ' ';
  return answer;
}
}  // namespace

extern "C" {
ZEL_API const char* RecordedCalls() { return calls.c_str(); }
ZEL_API uint32_t ZelMLGetSupportModelCount(uint32_t* count) {
  *count = 3;
  return 0;
}
ZEL_API uint32_t ZelMLGetSupportModel(uint32_t index, uint32_t* kind, uint32_t* model) {
  *kind = 1;
  *model = MODEL + index;
  return index == 1 ? 7 : 0;  // one that it does not vouch for
}
ZEL_API uint32_t ZelMLGetPriority(int32_t* priority) {
  *priority = PRIORITY;
  return Note("priority");
}
ZEL_API uint32_t ZelMLInitialize(ZelMLGetProperty get, ZelMLSetProperty set) {
  uint32_t value = 0;
  return Note(get(nullptr, 0x10000, 0, 4, &value) == 97 && set(nullptr, 0x10000, 0, 4, &value) == 97 ? "initialize"
                                                                                                     : "no-callbacks");
}
ZEL_API uint32_t ZelMLTerminate() { return Note("terminate"); }
ZEL_API uint32_t ZelMLGetGlobalPropertySize(uint32_t, uint32_t, uint32_t*, uint32_t*) { return Note("size", 7); }
// Index 0 is answered by the one of priority 5 only, any other index by all.
ZEL_API uint32_t ZelMLGetGlobalPropertyData(uint32_t, uint32_t index, uint32_t, void* data) {
  *static_cast<int32_t*>(data) = PRIORITY;
  return Note("data", index || PRIORITY == 5 ? 0 : 7);
}
ZEL_API uint32_t ZelMLCheckDevelopProperty() { return 7; }
ZEL_API uint32_t ZelMLGetDevelopPropertySize(ZelMLContainer*, uint32_t, uint32_t, uint32_t*, uint32_t*) { return 7; }
ZEL_API uint32_t ZelMLGetDevelopPropertyData(ZelMLContainer*, uint32_t, uint32_t, uint32_t, void*) { return 8; }
ZEL_API uint32_t ZelMLSetDevelopPropertyData(ZelMLContainer*, uint32_t, uint32_t, uint32_t, void*) { return 7; }
ZEL_API uint32_t ZelMLSetupParseData(ZelMLContainer*) { return 0; }
}
