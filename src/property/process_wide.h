// What holds for the whole library instead of one picture: the system recipe, switches, folders, and the blocks of
// camera and lens data that start-up loads. Hosts set them through the operations in engine/; every room may ask.
//
// A published object never changes again: whoever sets one publishes a new one, and who read the old one keeps it.
#pragma once

#include <atomic>
#include <mutex>
#include <span>

#include "core/blob.h"
#include "core/path.h"
#include "property/recipe.h"

namespace zel {

template <class T>
class Published {
 public:
  ZelRef<T> Get() const {
    const std::lock_guard lock(mutex_);
    return object_;
  }
  void Set(ZelRef<T> object) {
    const std::lock_guard lock(mutex_);
    std::swap(object_, object);  // the old one goes after the lock is given back
  }

 private:
  mutable std::mutex mutex_;
  ZelRef<T> object_;
};

class SystemNumber {
 public:
  operator uint32_t() const { return value_.load(std::memory_order_relaxed); }
  SystemNumber& operator=(uint32_t value) {
    value_.store(value, std::memory_order_relaxed);
    return *this;
  }

 private:
  std::atomic<uint32_t> value_{0};
};

struct ProcessWide {
  // Numbers keep their values while the process lives, also when the library is stopped.
  SystemNumber gpuSwitch;        // 0xC0001: a GPU module is used only while it is not 0
  SystemNumber lensDiagnostics;  // kZelPropertyLensDiagnostics
  SystemNumber hostValue1, hostValue2;
  SystemNumber recipeCommitMode;
  SystemNumber settingsPerLookset;
  SystemNumber parameterLog;  // never goes back to 0

  // Objects last until the library stops.
  Published<CZelRecipe> systemRecipe;
  Published<CZelPath> temporaryPath, specialProcessingPath, clarivexDataPath;
  Published<CZelPath> imageLogFolder, imageLogFolder513, imageLogFolder514, parameterLogFolder;
  Published<CZelData> cameraParameterData;      // comes with the camera models
  Published<CZelData> versionedParameterData;   // newer, from the lens resources
  Published<CZelData> parameterTableFile;       // newer still, from a file beside the library
  Published<CZelData> qmLensData, cvxLensData;  // set by hosts
  Published<CZelData> lensParameterTable;
};
ProcessWide& GetProcessWide();

// Makes the objects that exist from the start, and releases all of them.
ZelError CreateSystemObjects();
void ReleaseSystemObjects();

// Changes a copy of the system recipe and publishes it when `change` answers 0. 2 while the library is stopped. Callers
// hold the system lock.
template <class Change>
ZelError ChangeSystemRecipe(Change&& change) {
  return Guarded([&] {
    const auto current = GetProcessWide().systemRecipe.Get();
    if (!current) return kZelError_NotInitialized;
    const auto copy = current->Clone();
    auto* recipe = As<CZelRecipe>(copy.get());
    const ZelError error = change(*recipe);
    if (error == kZelError_None) GetProcessWide().systemRecipe.Set(ZelRef<CZelRecipe>::Retain(recipe));
    return error;
  });
}

}  // namespace zel

inline zel::ZelRef<CZelRecipe> ZelGetSystemRecipeObject() { return zel::GetProcessWide().systemRecipe.Get(); }
inline uint32_t ZelGetSystemSettingC0001() { return zel::GetProcessWide().gpuSwitch; }
inline bool ZelIsLensDebuggingOn() { return zel::GetProcessWide().lensDiagnostics != 0; }
inline uint32_t ZelGetSystemRecipeCommitMode() { return zel::GetProcessWide().recipeCommitMode; }
inline uint32_t ZelGetSettingsPerLookset() { return zel::GetProcessWide().settingsPerLookset; }
inline bool ZelIsImageParameterLogEnabled() { return zel::GetProcessWide().parameterLog != 0; }

// Paths and blocks: null while there is none.
inline zel::ZelRef<CZelPath> ZelGetSystemTemporaryPath() { return zel::GetProcessWide().temporaryPath.Get(); }
inline zel::ZelRef<CZelPath> ZelGetClarivexDataPath() { return zel::GetProcessWide().clarivexDataPath.Get(); }
inline zel::ZelRef<CZelPath> ZelGetImageLogFolder() { return zel::GetProcessWide().imageLogFolder.Get(); }
inline bool ZelIsImageLogEnabled() {
  const auto folder = ZelGetImageLogFolder();
  return folder && !folder->IsEmpty();
}
inline zel::ZelRef<CZelPath> ZelGetImageLogFolder513() { return zel::GetProcessWide().imageLogFolder513.Get(); }
inline zel::ZelRef<CZelPath> ZelGetImageLogFolder514() { return zel::GetProcessWide().imageLogFolder514.Get(); }
inline zel::ZelRef<CZelPath> ZelGetImageParameterLogFolder() { return zel::GetProcessWide().parameterLogFolder.Get(); }
inline zel::ZelRef<CZelData> ZelGetCVXLensData() { return zel::GetProcessWide().cvxLensData.Get(); }
// The best block of lens data that there is.
zel::ZelRef<CZelData> ZelGetCameraParameterData();
// Lens parameters by lens id; null until they were read.
inline constexpr uint32_t kZelLensParameterTableSize = 200720;
zel::ZelRef<CZelData> ZelGetLensParameterTable();

// The folder above the one in which the library lies; empty when the system does not tell.
std::u16string ZelGetCoreParentFolder();
