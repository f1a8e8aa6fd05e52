// CZelColorProfileManager, the one owner of colour profiles: working spaces and preset styles are read at start-up, the
// profiles that a host names are kept while they are in use. It also starts and ends the colour-matching modules.
#pragma once

#include <cstdint>
#include <string_view>

#include "colour/profiles/profile.h"
#include "core/dictionary.h"
#include "core/lock.h"

constexpr uint64_t ZelMakeWorkingSpaceKey(uint32_t colourSpace) { return uint64_t{colourSpace} << 32; }
constexpr uint64_t ZelMakeProfileKey(uint32_t low, uint32_t high) { return uint64_t{high} << 32 | low; }

class CZelColorProfileManager {
 public:
  // Made by the first call, which start-up makes while no other thread works. Null when it cannot be made.
  static CZelColorProfileManager* GetInstance();
  // The instance if there is one; never makes it.
  static CZelColorProfileManager* GetExisting();
  static void DestroyInstance();

  CZelColorProfileManager();
  ~CZelColorProfileManager();
  CZelColorProfileManager(const CZelColorProfileManager&) = delete;
  CZelColorProfileManager& operator=(const CZelColorProfileManager&) = delete;

  // These belong to the manager and live as long as it does. Null for ids without a profile.
  CZelProfile* GetWorkingSpaceProfile(int32_t colourSpace);  // 1 to 5 and 32
  CZelProfile* GetFixedWorkingSpaceProfile(uint32_t) { return GetWorkingSpaceProfile(32); }
  CZelProfile* GetPresetProfile(int32_t style, uint32_t colourSpace);  // 129 to 136 for sRGB (1) and Adobe RGB (2)
  // A working space for steps that do nothing without data: throws 10 when its file cannot be read.
  CZelProfile* RequireWorkingSpace(int32_t colourSpace);

  // Loaded profiles from the host's files, null when they cannot be read.
  zel::ZelRef<CZelProfile> GetDeviceProfile(std::u16string_view path);
  zel::ZelRef<CZelProfile> GetSimulationProfile(std::u16string_view path);

  // The colour space (1 to 5) whose profile begins like these bytes or has the same primaries, else -1.
  int32_t IdentifyWorkingSpace(const void* bytes, uint32_t size);

  // For the builders of per-model preset profiles, which hold the lock while they use the dictionary.
  CZelLockObject& lock() { return *lock_; }
  CZelDictionary& modelProfiles() { return *modelProfiles_; }

 private:
  CZelProfile* FindOrMake(uint64_t key, std::u16string_view file);
  zel::ZelRef<CZelProfile> FindOrLoad(CZelDictionary& cache, std::u16string_view path);

  zel::ZelRef<CZelLockObject> lock_;
  zel::ZelRef<CZelDictionary> profiles_, modelProfiles_, simulationProfiles_, deviceProfiles_;
};
