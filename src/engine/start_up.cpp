#include "engine/start_up.h"

#include <memory>

#include "base/debug_print.h"
#include "base/error.h"
#include "base/plane_memory.h"
#include "camera/model_table.h"
#include "colour/profiles/profile_manager.h"
#include "engine/core.h"
#include "engine/module_callbacks.h"
#include "engine/parameter_table.h"
#include "modules/analyzer.h"
#include "modules/gpu_module.h"
#include "modules/mask_engine.h"
#include "modules/model_plugins.h"
#include "modules/orx_decoder.h"
#include "modules/special_plugin.h"
#include "os/module.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "platform/heif/heif_library.h"
#include "property/process_wide.h"
#include "property/temporary_store.h"
#include "run/model_object.h"

namespace zel {
namespace {

struct StartStep {
  const char* name;
  ZelError (*start)();
};

ZelError When(bool started, ZelError otherwise) { return started ? kZelError_None : otherwise; }

// Loads what the library can do without.
template <void (*load)()>
ZelError Optional() {
  load();
  return kZelError_None;
}

void LoadModels() {
  ZelLoadModelModules();
  GiveCallbacksToLegacyEngine();
}

void CreateRecipeStore() { CTempFileRecipeManager::CreateInstance(); }

// Without it OR3 files show their embedded previews.
void LoadOrxDecoder() { BestEffort(ZelLoadOrxDecoder(os::OwnFolder())); }

void LoadGpuModule() { ZelLoadGpuPlugin(&GetPlainPropertyData); }

// One model object stands for all cameras. Without it no plug-in was found, and no RAW file could be opened.
ZelError LoadParameters() {
  const auto model = ZelCreateModelObject(CZelModelObject::kRaw, GetModelIdFromIndex(kStartUpModelIndex), nullptr);
  if (!model) return kZelError_DataMissing;
  const ZelError error = LoadCameraParameterData(*model);
  if (error == kZelError_None) ZelLoadParameterTable();
  return error;
}

// In the order of starting. The first failure ends the start, and everything is stopped again.
constexpr StartStep kStartSteps[] = {
    {"system objects", CreateSystemObjects},
    {"colour matching", [] { return When(LoadColourMatchingModule() == 0, kZelError_ModuleMissing); }},
    {"camera models", Optional<LoadModels>},
    {"analyzer", Optional<ZelLoadAnalyzerPlugin>},
    {"colour profiles", [] { return When(CZelColorProfileManager::GetInstance() != nullptr, kZelError_OutOfMemory); }},
    {"recipes beside their pictures", Optional<CreateRecipeStore>},
    {"special plug-in", Optional<ZelLoadSpecialPlugin>},
    {"GPU module", Optional<LoadGpuModule>},
    {"HEIF library", [] { return When(StartHeifLibrary(), kZelError_NotInitialized); }},
    {"decoder of OR3 files", Optional<LoadOrxDecoder>},
    {"camera and lens parameters", LoadParameters},
};

CZelLock systemLock;
std::unique_ptr<CZelCore> core;  // hosts start and stop while no other call is under way

// In an order of its own. Also after a start that failed, so each call is harmless for what was never reached.
void StopEverything() {
  ZelUnloadGpuPlugin();
  ZelUnloadPlugins();
  ZelUnloadMaskEngine();  // loaded at the first mask
  ZelUnloadModelModules();
  ZelUnloadAnalyzerPlugin();
  CTempFileRecipeManager::DestroyInstance();
  CZelColorProfileManager::DestroyInstance();
  ZelUnloadOrxDecoder();
  UnloadColourMatchingModule();
  ReleaseSystemObjects();
}

}  // namespace

CZelLock& SystemLock() { return systemLock; }

ZelError StartLibrary() {
  if (core) return kZelError_NotInitialized;
  const LockScope scope(systemLock);
  core = std::make_unique<CZelCore>();  // what the steps start may call back
  for (const StartStep& step : kStartSteps) {
    const ZelError failed = Guarded(step.start);
    if (failed == kZelError_None) continue;
    ZelDebugPrint("[Core] The start failed at \"%s\" with %u\n", step.name, static_cast<unsigned>(failed));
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
  ReturnKeptPlanes();
  return kZelError_None;
}

}  // namespace zel

CZelCore* ZelGetCoreObject() { return zel::core.get(); }
