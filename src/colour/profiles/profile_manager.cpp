/*
 * Caches profiles in dictionaries under one lock. Working spaces and preset styles have numeric
 * keys, are loaded by the constructor and are handed out as plain pointers that the dictionary
 * keeps alive. Profiles from host paths have keys made of path and file stamp and are handed out
 * as counted references. File access in the lookups happens outside their locked sections, so each
 * lookup locks once to search and once more to store.
 */
#include "colour/profiles/profile_manager.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>

#include "colour/profiles/profile_files.h"
#include "os/file.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "platform/profiledata/profile_data.h"
#include "property/looksets.h"

using namespace zel;

namespace {

std::unique_ptr<CZelColorProfileManager> instance;

struct StyleFiles {
  int32_t style;
  std::u16string_view files[2];  // for input that counts as sRGB and as Adobe RGB
};
constexpr StyleFiles kStyles[] = {
    {kLooksetStandard, {u"SS.ICC", u"SA.ICC"}},  {kLooksetPortrait, {u"PS.ICC", u"PA.ICC"}},
    {kLooksetLandscape, {u"LS.ICC", u"LA.ICC"}}, {kLooksetNeutral, {u"NS.ICC", u"NA.ICC"}},
    {kLooksetExact, {u"FS.ICC", u"FA.ICC"}},     {kLookset135, {u"SS.ICC", u"SA.ICC"}},
    {kLooksetFine, {u"FDS.ICC", u"FDA.ICC"}},
};

// The whole path, as two monitors may have files of the same name, and a stamp, as a calibration of the screen often
// overwrites the last one. A file that is gone has its path only, with which the keys of all its versions begin: hosts
// delete temporary profiles.
std::u16string KeyOfFile(std::u16string_view path) {
  std::u16string key(path);
  // The null ends the path within the key. Without it, the key of a vanished file "a.ic" would
  // also be the start of the key for "a.icc".
  key += u'\0';
  os::File file;
  if (file.Open(path, os::FileAccess::Read, os::FileCreation::OpenExisting) == os::kSystemError_None) {
    using Stamp = std::array<char16_t, sizeof(os::FileStamp) / sizeof(char16_t)>;
    const auto stamp = std::bit_cast<Stamp>(file.GetStamp());
    key.append(stamp.begin(), stamp.end());
  }
  return key;
}

// Programs write profiles of their own for a common space. These convert the pixels; the space only tells their range.
bool HaveSamePrimaries(ByteView profile, ByteView other) {
  // The primaries are compared in units of 1/65536, so 0.002 * 65536 gives 131.
  constexpr int32_t kRounding = 131;  // 0.002
  const auto a = ReadPrimaries(IccBytes(profile)), b = ReadPrimaries(IccBytes(other));
  return a && b && std::ranges::equal(*a, *b, [](int64_t x, int64_t y) { return std::abs(x - y) <= kRounding; });
}

}  // namespace

CZelColorProfileManager* CZelColorProfileManager::GetInstance() {
  if (!instance) {
    // A failure leaves the instance null instead of reaching the caller, and the next call tries
    // again.
    BestEffort(Guarded([] {
      instance = std::make_unique<CZelColorProfileManager>();
      return kZelError_None;
    }));
  }
  return instance.get();
}

CZelColorProfileManager* CZelColorProfileManager::GetExisting() { return instance.get(); }

void CZelColorProfileManager::DestroyInstance() { instance.reset(); }

CZelColorProfileManager::CZelColorProfileManager()
    : lock_(MakeZel<CZelLockObject>()),
      profiles_(MakeZel<CZelDictionary>()),
      modelProfiles_(MakeZel<CZelDictionary>()),
      simulationProfiles_(MakeZel<CZelDictionary>(5)),
      deviceProfiles_(MakeZel<CZelDictionary>(1)) {
  const LockScope scope(*lock_);
  // The modules are started before the first profile is loaded; a failure at selector 0 leaves
  // selector 1 unstarted.
  for (uint32_t selector : {0u, 1u}) {
    VcmInitRecord record{};
    if (VCMInitialize(&record, selector) != 0) break;
  }
  const auto preload = [](CZelProfile* profile) {
    if (profile) profile->LoadData();  // whoever uses a profile that cannot be read sees it then
  };
  for (const ZelWorkingSpaceFile& file : kZelWorkingSpaceFiles) preload(GetWorkingSpaceProfile(file.colourSpace));
  for (const StyleFiles& style : kStyles) {
    for (uint32_t space : {1u, 2u}) preload(GetPresetProfile(style.style, space));
  }
}

CZelColorProfileManager::~CZelColorProfileManager() {
  const LockScope scope(*lock_);
  for (uint32_t selector : {0u, 1u}) VCMTerminate(selector);
}

// Searches, builds the profile without the lock, stores it and searches again. The second search
// makes threads that raced for the same key end up with the same pointer, so the profile built
// here may be dropped.
CZelProfile* CZelColorProfileManager::FindOrMake(uint64_t key, std::u16string_view file) {
  const auto find = [&] { return static_cast<CZelProfile*>(profiles_->FindByKey(key).get()); };
  {
    const LockScope scope(*lock_);
    if (CZelProfile* found = find()) return found;
  }
  // Finding the folder asks the file system, so the lock is not held meanwhile.
  const ZelRef<CZelPath> path = ZelFindIccFile(file);
  if (!path) return nullptr;
  const auto profile = MakeZel<CZelProfile>(path->view());
  const LockScope scope(*lock_);
  profiles_->SetForKey(key, profile);  // another thread may have been faster; then its profile stays
  return find();
}

CZelProfile* CZelColorProfileManager::GetWorkingSpaceProfile(int32_t colourSpace) {
  const auto* file = std::ranges::find(kZelWorkingSpaceFiles, colourSpace, &ZelWorkingSpaceFile::colourSpace);
  if (file == std::end(kZelWorkingSpaceFiles)) return nullptr;
  return FindOrMake(ZelMakeWorkingSpaceKey(static_cast<uint32_t>(colourSpace)), file->name);
}

// An unknown space returns null without an exception. For a space in the table, a missing folder,
// an unreadable file and bytes that fail the ICC checks all throw.
CZelProfile* CZelColorProfileManager::RequireWorkingSpace(int32_t colourSpace) {
  CZelProfile* profile = GetWorkingSpaceProfile(colourSpace);
  const bool known = std::ranges::count(kZelWorkingSpaceFiles, colourSpace, &ZelWorkingSpaceFile::colourSpace) != 0;
  if (known && (!profile || IccBytes(*profile).empty())) throw CZelException(kZelError_ModuleMissing);
  return profile;
}

CZelProfile* CZelColorProfileManager::GetPresetProfile(int32_t style, uint32_t colourSpace) {
  const auto found =
      std::find_if(std::begin(kStyles), std::end(kStyles), [&](const auto& s) { return s.style == style; });
  if (found == std::end(kStyles) || colourSpace < 1 || colourSpace > 2) return nullptr;
  // The style fills the low half of the key and the space the high half. Working spaces share this
  // dictionary but have a low half of zero: style 129 in space 1 gives 0x100000081, working space
  // 1 gives 0x100000000.
  return FindOrMake(ZelMakeProfileKey(static_cast<uint32_t>(style), colourSpace), found->files[colourSpace - 1]);
}

ZelRef<CZelProfile> CZelColorProfileManager::FindOrLoad(CZelDictionary& cache, std::u16string_view path) {
  if (path.empty()) return nullptr;
  const std::u16string key = KeyOfFile(path);
  {
    const LockScope scope(*lock_);
    // The reference is taken while the lock is held, so the profile stays alive even if the cache
    // lets go of it later.
    if (const auto found = cache.FindByStart(key)) return ZelRef<CZelProfile>::Retain(As<CZelProfile>(found.get()));
  }
  auto profile = MakeZel<CZelProfile>(path);
  // An unreadable file is not cached, so a later call for the same path tries it again.
  if (!profile->LoadData()) return nullptr;
  const LockScope scope(*lock_);
  cache.SetForStringKey(key, profile);
  return profile;
}

ZelRef<CZelProfile> CZelColorProfileManager::GetDeviceProfile(std::u16string_view path) {
  return FindOrLoad(*deviceProfiles_, path);
}

ZelRef<CZelProfile> CZelColorProfileManager::GetSimulationProfile(std::u16string_view path) {
  return FindOrLoad(*simulationProfiles_, path);
}

int32_t CZelColorProfileManager::IdentifyWorkingSpace(const void* bytes, uint32_t size) {
  if (!bytes || size == 0) return -1;
  for (int32_t space = 1; space <= 5; ++space) {
    CZelProfile* profile = GetWorkingSpaceProfile(space);
    const ZelRef<CZelData> data = profile ? profile->GetLoadedData() : nullptr;
    // The comparison stops at the shorter of the two, so a cut-off copy still matches. Primaries
    // are compared only when the bytes differ, and the lowest matching space wins.
    if (data && (std::memcmp(data->data(), bytes, std::min(data->size(), size)) == 0 ||
                 HaveSamePrimaries(data->view(), {bytes, size})))
      return space;
  }
  return -1;
}
