// Settings of the whole library: system properties, the system recipe, folders and log switches.
#include "base/parallel.h"
#include "core/text.h"
#include "engine/core.h"
#include "engine/parameter_table.h"
#include "engine/start_up.h"
#include "platform/heif/heif_library.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"
#include "property/temporary_store.h"
#include "retouch/dust/dust_log.h"

using namespace zel;

namespace {

// Sizes other than that of a number change nothing, and that is no failure: hosts rely on it.
template <class Store>
ZelError StoreNumber(uint32_t size, const void* data, Store&& store) {
  if (size == sizeof(uint32_t) && data) store(LoadAs<uint32_t>(data));
  return kZelError_None;
}

void PublishPath(Published<CZelPath>& path, const ZelWChar* text) { path.Set(MakeZel<CZelPath>(text)); }

// One setter for every folder: under the system lock, a null text is an empty one.
template <class Change>
ZelError WithSystemLock(Change&& change) {
  const LockScope scope(SystemLock());
  return change();
}

ZelError SetSystemRecipeProperty(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return ChangeSystemRecipe([&](CZelRecipe& recipe) { return recipe.SetPropertyData(id, index, size, data); });
}

ZelError SetCodecPath(bool (*set)(std::u16string_view), const void* text) {
  return set(ViewOf(static_cast<const ZelWChar*>(text))) ? kZelError_None : kZelError_NotInitialized;
}

}  // namespace

ZelError CZelCore::GetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer) {
  const ProcessWide& values = GetProcessWide();
  const auto number = [&](uint32_t value) {
    if (size == sizeof value) StoreAs(buffer, value);
    return kZelError_None;
  };
  switch (id) {
    case kZelPropertySystemLimitedMode: {
      const auto recipe = ZelGetSystemRecipeObject();
      return recipe ? recipe->GetPropertyData(id, index, size, buffer) : kZelError_NotInitialized;
    }
    case kZelPropertyHostValue1:
      return number(values.hostValue1);
    case kZelPropertyHostValue2:
      return number(values.hostValue2);
    default:
      return kZelError_NotSupported;
  }
}

ZelError CZelCore::SetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return WithSystemLock([&]() -> ZelError {
    ProcessWide& values = GetProcessWide();
    switch (id) {
      case kZelPropertyUseGPU:
        IfPossible(StoreNumber(size, data, [&](uint32_t value) { values.gpuSwitch = value; }));
        return SetSystemRecipeProperty(id, index, size, data);
      case kZelPropertyLensDiagnostics:
        return StoreNumber(size, data, [&](uint32_t value) { values.lensDiagnostics = value; });
      case kZelPropertyWorkerCount:
        return StoreNumber(size, data, [](uint32_t value) { SetWorkerCountOverride(static_cast<int32_t>(value)); });
      case kZelPropertyHostValue1:
        return StoreNumber(size, data, [&](uint32_t value) { values.hostValue1 = value; });
      case kZelPropertyHostValue2:
        return StoreNumber(size, data, [&](uint32_t value) { values.hostValue2 = value; });
      case kZelPropertyHEIFDecoderPath:
        return SetCodecPath(SetHeifDecoderPath, data);
      case kZelPropertyHEIFEncoderPath:
        return SetCodecPath(SetHeifEncoderPath, data);
      case kZelPropertySpecialProcessingPath:
        PublishPath(values.specialProcessingPath, static_cast<const ZelWChar*>(data));
        return kZelError_None;
      default:
        return SetSystemRecipeProperty(id, index, size, data);
    }
  });
}

ZelError CZelCore::GetSystemRecipe(ZelHandle handle) {
  auto* recipe = As<CZelRecipe>(ObjectOf(handle));
  if (!recipe) return kZelError_NotSupported;
  return WithSystemLock([&] {
    const auto system = ZelGetSystemRecipeObject();
    return system ? recipe->MergeFrom(system.get()) : kZelError_NotInitialized;
  });
}

ZelError CZelCore::SetSystemRecipe(ZelHandle handle) {
  const auto* recipe = As<CZelRecipe>(ObjectOf(handle));
  if (!recipe) return kZelError_NotSupported;
  return WithSystemLock([&] {
    const ZelError error = ChangeSystemRecipe([&](CZelRecipe& system) { return system.MergeFrom(recipe); });
    uint32_t gpuSwitch = 0;
    const auto system = ZelGetSystemRecipeObject();
    if (system && system->Get(prop::UseGPU, &gpuSwitch) == kZelError_None) {
      GetProcessWide().gpuSwitch = gpuSwitch;
    }
    return error;
  });
}

ZelError CZelCore::SetSystemTemporaryPath(const ZelWChar* path) {
  return WithSystemLock([&] {
    PublishPath(GetProcessWide().temporaryPath, path);
    if (auto* store = CTempFileRecipeManager::GetInstance()) BestEffort(store->SetTemporaryPath(CZelPath(path)));
    return kZelError_None;
  });
}

ZelError CZelCore::SetSystemRecipeCommitMode(uint32_t mode) {
  GetProcessWide().recipeCommitMode = mode;
  return kZelError_None;
}

ZelError CZelCore::SetSettingsPerLookset(uint32_t flag) {
  GetProcessWide().settingsPerLookset = flag;
  return kZelError_None;
}

ZelError CZelCore::SetClarivexDataPath(const ZelWChar* path) {
  return WithSystemLock([&] {
    PublishPath(GetProcessWide().clarivexDataPath, path);
    return kZelError_None;
  });
}

ZelError CZelCore::RefreshResourceData() {
  return WithSystemLock([] {
    ZelLoadParameterTable();
    if (ZelIsLensResourceOpen()) BestEffort(ZelRefreshLensResource());
    return kZelError_None;
  });
}

ZelError CZelCore::SetImageLogInfo(uint32_t mode, const ZelWChar* path) {
  if (mode == 0) return kZelError_None;
  return WithSystemLock([&] {
    ProcessWide& values = GetProcessWide();
    if (mode == 513) PublishPath(values.imageLogFolder513, path);
    PublishPath(mode == 514 ? values.imageLogFolder514 : values.imageLogFolder, path);
    return kZelError_None;
  });
}

ZelError CZelCore::SetImageParameterLogFolder(uint32_t, const ZelWChar* path) {
  return WithSystemLock([&] {
    GetProcessWide().parameterLog = 1;
    PublishPath(GetProcessWide().parameterLogFolder, path);
    return kZelError_None;
  });
}

ZelError CZelCore::SetDDDLogFileOutputFolderpath(const ZelWChar* path) {
  return path ? WithSystemLock([&] { return SetDddLogFolder(path); }) : kZelError_NullPointer;
}
