#include "run/process_data.h"

#include <algorithm>

#include "colour/profiles/profile.h"
#include "lens/lens_records.h"

namespace {

using Slot = ZelCacheSlot;

constexpr ZelPropertyID kIds[] = {
    0x2E0F00, 0x2E0F06, 0x2E0F07, 0x2E0F08, 0x2E0F09, 0x2E0F0A, 0x2E0F0B, 0x2E0F0C, 0x2E0F0D, 0x2E0F0E,  // camera model
    0x2E0276, 0x2E0275, 0x2EFF12,                                                                        //
    0x2E0300, 0x2E0301,                                                                                  // lens
    0x2E0200, 0x2E0201, 0x2E0202, 0x2E0212, 0x2E0213, 0x1E0023, 0x2E0216,            // white balance
    0x2E0700, 0x2E0701, 0x2E0710, 0x2E0711, 0x2E0713,                                // colour
    0x2E0101, 0x2E0103, 0x2E0109, 0x2E0111, 0x2E0112, 0x2E0110,                      // geometry
    0x2E0510, 0x2E0511, 0x2E0551, 0x2E0552, 0x2E0553, 0x2E0554, 0x2E0555, 0x2E0556,  // retouching
    0x2E0600, 0x2F0060, 0x2F0070, 0x2F0071, 0x2F0099, 0x3E0010,                      // run values
    0x2EFF01, 0x2EFF02, 0x2EFF03, 0x2EFF04, 0x2EFF05, 0x2EFF06, 0x2EFF07, 0x2EFF11, 0x2EFF20, 0x2EFF21,  //
    0x2EFF22, 0x2EFF23, 0x2EFF30, 0x2EFF31, 0x2EFF40,                                                    //
    0x1FF560, 0x1FF561, 0x1FF562, 0x2E0F40, 0x2E0FF0, 0x2E0FF9, 0x2E0FFA,
};
static_assert(std::size(kIds) == 69);

constexpr ZelPropertyID kRetouchHistories[] = {0x2E0510, 0x2E0511, 0x2E0551, 0x2E0552,
                                               0x2E0553, 0x2E0554, 0x2E0555, 0x2E0556};

struct TableProperty {
  ZelPropertyID id;
  Slot slot;
};
constexpr TableProperty kTableProperties[] = {
    {kZelPropertyRunDistortionTable, Slot::DistortionTable},
    {kZelPropertyRunVignettingTable, Slot::VignettingTable},
    {kZelPropertyRunToneTable, Slot::ToneTable},
    {0x2E0504, Slot::GainTable},
    {0x2E0501, Slot::DepthTable},
    {0x2E0502, Slot::ChromaTable},
    {0x2E0506, Slot::SecondToneTable},
};

constexpr ZelPropertyID kRestorationProfile = 0x2E0302, kRestorationWord = 0x2E0303, kPresetProfile = 0x2E0712;

ZelError CopyOut(zel::ByteView bytes, uint32_t size, void* data) {
  if (!data) return kZelError_NullPointer;
  if (size < bytes.size()) return kZelError_SizeMismatch;
  std::memcpy(data, bytes.data(), bytes.size());
  return kZelError_None;
}

constexpr auto kLastUserCurve = ZelCacheSlot(static_cast<int>(ZelCacheSlot::UserCurve) + 3);

bool IsAmong(size_t index, ZelCacheSlot first, ZelCacheSlot last) {
  return index >= static_cast<size_t>(first) && index <= static_cast<size_t>(last);
}

}  // namespace

CZelProcessData::CZelProcessData(zel::ZelRef<CZelData> lensData)
    : CZelPropertyContainer(kZelObjectType_ProcessData), lensData_(std::move(lensData)) {
  AddProperties(kIds);
  BuildIndex();
}

zel::ZelRef<CZelObject> CZelProcessData::Clone() const {
  auto copy = zel::MakeZel<CZelProcessData>(lensData_);
  CopyAllTo(*copy);
  copy->prepared = prepared;
  copy->looksetVariant = looksetVariant;
  copy->colorSpace_ = colorSpace_;
  copy->rawStageSetting_ = rawStageSetting_;
  copy->slots_ = slots_;
  copy->rawDevelopBlock = rawDevelopBlock;
  return copy;
}

const CZelProcessCacheData* CZelProcessData::SlotOfProperty(ZelPropertyID id) const {
  for (const auto& [known, where] : kTableProperties)
    if (known == id) return &slot(where);
  return nullptr;
}

zel::ZelRef<CZelData> CZelProcessData::PresetProfile() const {
  auto* profile = slot(Slot::CustomLooksetProfile).object<CZelProfile>();
  return profile ? profile->GetLoadedData() : nullptr;
}

ZelError CZelProcessData::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  if (id != kPresetProfile) return CZelPropertyContainer::GetPropertySize(id, index, valueType, size);
  const auto profile = PresetProfile();
  if (!profile) return kZelError_DataMissing;
  constexpr uint32_t kIccType = 31;
  if (valueType) *valueType = kIccType;
  if (size) *size = profile->size();
  return kZelError_None;
}

ZelError CZelProcessData::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  if (const auto* cached = SlotOfProperty(id))
    return cached->table().empty() ? kZelError_DataMissing : CopyOut(cached->table(), size, data);
  if (id == kRestorationProfile || id == kRestorationWord) {
    const zel::ByteView kept = slot(Slot::RestorationFilter).table();
    if (kept.size() != sizeof(ZelRestorationProfile)) return kZelError_DataMissing;
    constexpr size_t kRadius = offsetof(ZelRestorationProfile, radius);
    return CopyOut(id == kRestorationProfile ? kept.Part(0, kRadius) : kept.Part(kRadius), size, data);
  }
  if (id == kPresetProfile) {
    const auto profile = PresetProfile();
    return profile ? CopyOut(profile->view(), size, data) : kZelError_DataMissing;
  }
  return CZelPropertyContainer::GetPropertyData(id, index, size, data);
}

bool CZelProcessData::HasValue(ZelPropertyID id) {
  // Whoever looks for these in the layers must end here and not in another layer, even when the answer is "missing".
  constexpr ZelPropertyID kAlwaysHere[] = {0x2E0712, 0x2E0500, 0x2E0501, 0x2E0504, 0x2E0506, 0x2E0404,
                                           0x2E0405, 0x2E0F08, 0x2E0F0A, 0x2E0F0B, 0x2E0F0E};
  return std::ranges::find(kAlwaysHere, id) != std::end(kAlwaysHere) || CZelPropertyContainer::HasValue(id);
}

void CZelProcessData::SetColorSpace(uint32_t colorSpace) {
  prepared = true;
  if (colorSpace != colorSpace_) ClearDerivedCaches();
  colorSpace_ = colorSpace;
}

void CZelProcessData::SetRawStageSetting(uint32_t setting) {
  prepared = true;
  if (setting != rawStageSetting_) ClearDerivedCaches();
  rawStageSetting_ = setting;
}

void CZelProcessData::ClearDerivedCaches() {
  for (size_t i = 0; i < kZelCacheSlotCount; ++i)
    if (IsAmong(i, Slot::PreviewToneTable, Slot::SecondPreviewToneTable) ||
        IsAmong(i, Slot::ToneTable, Slot::SecondToneTable) ||
        IsAmong(i, Slot::InputAltProfile, Slot::SecondLooksetProfile))
      slots_[i].Clear();
}

void CZelProcessData::ClearCustomLooksetCaches() {
  slot(Slot::CustomLooksetProfile).Clear();
  slot(Slot::SecondLooksetProfile).Clear();
}

void CZelProcessData::ReleaseCachedData(uint32_t level) {
  if (level > 1) return;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i) {
    const bool toneTable =
        IsAmong(i, Slot::ToneTable, Slot::ChromaTable) || IsAmong(i, Slot::UserCurve, kLastUserCurve);
    const bool alwaysKept = Slot(i) == Slot::PreviewGainTable || Slot(i) == Slot::SecondToneTable;
    if (level == 1 ? toneTable : !alwaysKept) slots_[i].Clear();
  }
  for (const ZelPropertyID id : kRetouchHistories) ResetIfHeld(id);
}

bool CZelProcessData::SameTables(const CZelProcessData& other) const {
  return colorSpace_ == other.colorSpace_ && rawStageSetting_ == other.rawStageSetting_;
}

void CZelProcessData::TakeCachesFrom(const CZelProcessData& source) {
  if (!SameTables(source)) return;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i) slots_[i].TakeIfSameKey(source.slots_[i]);
}

void CZelProcessData::KeepCachesOf(const CZelProcessData& run) {
  if (!SameTables(run)) return;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i)
    if (!run.slots_[i].empty()) slots_[i] = run.slots_[i];
}

bool CZelProcessData::IsLensCacheValid(ICZelPropertyContainer& recipe) const {
  const CZelProcessCacheData& filter = slot(Slot::RestorationFilter);
  if (filter.empty() || !filter.key() || filter.key()->size() < 16) return false;
  double amounts[2] = {};
  if (recipe.GetPropertyData(0x20701, 0, 8, &amounts[0]) != kZelError_None ||
      recipe.GetPropertyData(0x20706, 0, 8, &amounts[1]) != kZelError_None)
    return false;
  return std::memcmp(amounts, filter.key()->data(), sizeof amounts) == 0;
}
