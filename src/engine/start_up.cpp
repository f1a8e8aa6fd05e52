#include "engine/start_up.h"

#include <iterator>
#include <memory>

#include "base/error.h"
#include "camera/model_table.h"
#include "colour/profile_manager.h"
#include "core/lock.h"
#include "engine/core.h"
#include "modules/model_plugins.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "platform/heif/heif_library.h"
#include "run/model_object.h"

namespace zel {
namespace {

struct StartStep {
  const char* name;
  ZelError (*start)();
  void (*stop)();  // also called for steps that were never reached, so it must be harmless then
  int stopPlace;   // shutdown has an order of its own
};

ZelError When(bool started, ZelError otherwise) { return started ? kZelError_None : otherwise; }

// The model object that stands for all cameras. Without it no plug-in was found, and no RAW file could be opened.
ZelRef<CZelModelObject> StartUpModel() {
  return ZelCreateModelObject(CZelModelObject::kRaw, GetModelIdFromIndex(kStartUpModelIndex), nullptr);
}

// In the order of starting. The first failure ends the start, and everything is stopped again.
constexpr StartStep kStartSteps[] = {
    {"colour matching", [] { return When(LoadColourMatchingModule() == 0, kZelError_ModuleMissing); },
     UnloadColourMatchingModule, 12},
    {"camera models",
     [] {
       ZelLoadModelModules();
       return kZelError_None;
     },
     ZelUnloadModelModules, 4},
    {"colour profiles", [] { return When(CZelColorProfileManager::GetInstance() != nullptr, kZelError_OutOfMemory); },
     CZelColorProfileManager::DestroyInstance, 8},
    {"HEIF library", [] { return When(StartHeifLibrary(), kZelError_NotInitialized); }, nullptr, 0},
    {"model for all", [] { return When(StartUpModel() != nullptr, kZelError_DataMissing); }, nullptr, 0},
};

CZelLock systemLock;             // held for the whole start and stop
std::unique_ptr<CZelCore> core;  // hosts start and stop while no other call is under way

void StopEverything() {
  for (int place = 1; place <= 12; ++place)
    for (const StartStep& step : kStartSteps)
      if (step.stopPlace == place) step.stop();
}

}  // namespace

ZelError StartLibrary() {
  if (core) return kZelError_NotInitialized;
  const LockScope scope(systemLock);
  core = std::make_unique<CZelCore>();  // what the steps start may call back
  for (const StartStep& step : kStartSteps) {
    const ZelError failed = Guarded(step.start);
    if (failed == kZelError_None) continue;
    StopEverything();
    core.reset();
    return failed;
  }
  return kZelError_None;
}

ZelError StopLibrary() {
  const LockScope scope(systemLock);
  StopEverything();
  core.reset();
  return kZelError_None;
}

}  // namespace zel

CZelCore* ZelGetCoreObject() { return zel::core.get(); }
