/*
 * Keeps what a run derives from a picture: single values in the property container, and costly
 * tables and profiles in cache slots. Some slots can be read as properties too, so GetPropertyData
 * looks there before it turns to the container. Colour space and RAW stage setting hold for the
 * whole set of slots: changing either clears the slots that depend on them, and tables pass from
 * one run to another only when both agree. Slots also carry keys, which must be set before
 * TakeFittingTablesFrom can fill them.
 */
#include "run/process_data.h"

#include <algorithm>

#include "colour/profiles/profile.h"
#include "lens/lens_records.h"

using namespace zel;

namespace {

using Slot = ZelCacheSlot;

// The ids that the container stores itself. Those in kTableProperties are absent, because their
// bytes come from slots.
constexpr ZelPropertyID kIds[] = {
    // camera model
    kZelPropertyModelParameters, kZelPropertyModelRestorationValue, kZelPropertyModelSharpening,
    kZelPropertyModelMovieParameters, kZelPropertyModelToneParameters, kZelPropertyModelShadowHighlight,
    kZelPropertyModelAutoBrightness, kZelPropertyModelBlock0F0C, kZelPropertyModelBayerNoiseReduction,
    kZelPropertyModelBlock0F0E, kZelPropertyRunHueAxisTable, kZelPropertyRunSensorLevel, kZelPropertyModelHDRTables,
    // lens
    kZelPropertyLensEntry, kZelPropertyCompactLensEntry,
    // white balance
    kZelPropertyRunWhiteBalanceGains, kZelPropertyRunExtraGains, kZelPropertyRunExtraCompanionGains,
    kZelPropertyRunPreviewGains, kZelPropertyRunPackageGains, kZelPropertyChannelGains,
    kZelPropertyRunPackageClipLevels,
    // colour
    kZelPropertyRunCurveSegments1, kZelPropertyRunCurveSegments2, kZelPropertyRunExposure, kZelPropertyRunColorSpace,
    kZelPropertyUnused2E0713,
    // geometry
    kZelPropertyRunCenter, kZelPropertyRunPaddedOrigin, kZelPropertyRunClippedAmount, kZelPropertyRunAlignedOrigin,
    kZelPropertyRunOrigin, kZelPropertyRunRegionRect,
    // retouching
    kZelPropertyRunCopyStampHistory, kZelPropertyRunDustDeleteHistory, kZelPropertyRunPartAdjustmentHistory1,
    kZelPropertyRunPartAdjustmentHistory2, kZelPropertyRunPartAdjustmentHistory3, kZelPropertyRunPartAdjustmentHistory4,
    kZelPropertyRunPartAdjustmentHistory5, kZelPropertyRunPartAdjustmentHistory6,
    // run values
    kZelPropertyUnused2E0600, kZelPropertyRunScalesHighlightRamps, kZelPropertyRunSIMDPriority,
    kZelPropertyUnused2F0071, kZelPropertyRunDecodeFailed, kZelPropertyRunProcessingRecord,
    // others
    kZelPropertyUnused2EFF01, kZelPropertyUnused2EFF02, kZelPropertyUnused2EFF03, kZelPropertyUnused2EFF04,
    kZelPropertyRunDumpFolder, kZelPropertyRunDumpMode, kZelPropertyRunDemosaicOnly, kZelPropertyUnused2EFF11,
    kZelPropertyRunChromaLimitTable0, kZelPropertyRunChromaLimitTable1, kZelPropertyRunChromaLimitTable2,
    kZelPropertyRunChromaLimitTable3, kZelPropertyRunHDRFullScale, kZelPropertyRunLevelRecord,
    kZelPropertyRunCloudImageMode, kZelPropertyRunClipLevelRed, kZelPropertyRunClipLevelGreen,
    kZelPropertyRunClipLevelBlue, kZelPropertyRunRawSizeScale, kZelPropertyRunHDRInformation, kZelPropertyUnused2E0FF9,
    kZelPropertyRunSpecialProcessingRecord};
// Adding or removing an id means changing this number as well.
static_assert(std::size(kIds) == 69);

// All of these are in kIds too; ReleaseCachedData resets them by this list.
constexpr ZelPropertyID kRetouchHistories[] = {
    kZelPropertyRunCopyStampHistory,       kZelPropertyRunDustDeleteHistory,      kZelPropertyRunPartAdjustmentHistory1,
    kZelPropertyRunPartAdjustmentHistory2, kZelPropertyRunPartAdjustmentHistory3, kZelPropertyRunPartAdjustmentHistory4,
    kZelPropertyRunPartAdjustmentHistory5, kZelPropertyRunPartAdjustmentHistory6};

struct TableProperty {
  ZelPropertyID id;
  Slot slot;
};
// Property and slot names do not always match: the 12-to-14 tone table lies in DepthTable, and the
// HDR tone table in SecondToneTable.
constexpr TableProperty kTableProperties[] = {
    {kZelPropertyRunDistortionTable, Slot::DistortionTable},
    {kZelPropertyRunVignettingTable, Slot::VignettingTable},
    {kZelPropertyRunToneTable, Slot::ToneTable},
    {kZelPropertyRunToneGainTable, Slot::GainTable},
    {kZelPropertyRunToneTable12To14, Slot::DepthTable},
    {kZelPropertyRunChromaTable, Slot::ChromaTable},
    {kZelPropertyRunHDRToneTable, Slot::SecondToneTable},
};

// A larger buffer is accepted and its rest left as it was: 20 bytes copied into 32 leave the last
// 12 untouched. A buffer that is too small gets nothing.
ZelError CopyOut(ByteView bytes, uint32_t size, void* data) {
  if (!data) return kZelError_NullPointer;
  if (size < bytes.size()) return kZelError_SizeMismatch;
  std::memcpy(data, bytes.data(), bytes.size());
  return kZelError_None;
}

// User curves take four slots in a row, UserCurve + 0 to UserCurve + 3.
constexpr auto kLastUserCurve = ZelCacheSlot(static_cast<int>(ZelCacheSlot::UserCurve) + 3);

// Both ends belong to the range. It follows the order of the ZelCacheSlot enum, so a slot inserted
// between the two ends is cleared along with its neighbours.
bool IsAmong(size_t index, ZelCacheSlot first, ZelCacheSlot last) {
  return index >= static_cast<size_t>(first) && index <= static_cast<size_t>(last);
}

}  // namespace

CZelProcessData::CZelProcessData(ZelRef<CZelData> lensData)
    : CZelPropertyContainer(kZelObjectType_ProcessData), lensData_(std::move(lensData)) {
  AddProperties(kIds);
  BuildIndex();
}

// The copy shares the cached objects, which is possible because they never change once kept. The
// fields are assigned directly: SetColorSpace and SetRawStageSetting would set `prepared` and
// could clear slots.
ZelRef<CZelObject> CZelProcessData::Clone() const {
  auto copy = MakeZel<CZelProcessData>(lensData_);
  CopyAllTo(*copy);
  copy->prepared = prepared;
  copy->looksetVariant = looksetVariant;
  copy->colorSpace_ = colorSpace_;
  copy->rawStageSetting_ = rawStageSetting_;
  copy->slots_ = slots_;
  copy->modelCurves = modelCurves;
  return copy;
}

// Null means that the id has no slot. A known id whose slot is empty still gives a pointer, which
// lets GetPropertyData report missing data without asking the container.
const CZelProcessCacheData* CZelProcessData::SlotOfProperty(ZelPropertyID id) const {
  for (const auto& [known, where] : kTableProperties)
    if (known == id) return &slot(where);
  return nullptr;
}

// Null both when the slot holds no profile and when the profile has no loaded data.
ZelRef<CZelData> CZelProcessData::PresetProfile() const {
  auto* profile = slot(Slot::CustomLooksetProfile).object<CZelProfile>();
  return profile ? profile->GetLoadedData() : nullptr;
}

// Only the preset profile is sized here, as its length is known from the slot alone. Either output
// pointer may be null.
ZelError CZelProcessData::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  if (id != kZelPropertyRunLooksetProfile) return CZelPropertyContainer::GetPropertySize(id, index, valueType, size);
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
  if (id == kZelPropertyRunRestorationProfile || id == kZelPropertyRunRestorationProfileRadius) {
    const ByteView kept = slot(Slot::RestorationFilter).table();
    // The slot is read as a profile only when its size is exactly that of the record; anything
    // else counts as missing.
    if (kept.size() != sizeof(ZelRestorationProfile)) return kZelError_DataMissing;
    constexpr size_t kRadius = offsetof(ZelRestorationProfile, radius);
    // One record serves two properties, split at the offset of `radius`: the bytes before it are
    // the profile, those from there to the end are the radius part.
    return CopyOut(id == kZelPropertyRunRestorationProfile ? kept.Part(0, kRadius) : kept.Part(kRadius), size, data);
  }
  if (id == kZelPropertyRunLooksetProfile) {
    const auto profile = PresetProfile();
    return profile ? CopyOut(profile->view(), size, data) : kZelError_DataMissing;
  }
  return CZelPropertyContainer::GetPropertyData(id, index, size, data);
}

bool CZelProcessData::HasValue(ZelPropertyID id) {
  // A search through the layers must end here for these ids, even when the answer is "missing".
  constexpr ZelPropertyID kAlwaysHere[] = {
      kZelPropertyRunLooksetProfile,   kZelPropertyRunToneTable,         kZelPropertyRunToneTable12To14,
      kZelPropertyRunToneGainTable,    kZelPropertyRunHDRToneTable,      kZelPropertyRunVignettingTable,
      kZelPropertyRunDistortionTable,  kZelPropertyModelMovieParameters, kZelPropertyModelShadowHighlight,
      kZelPropertyModelAutoBrightness, kZelPropertyModelBlock0F0E};
  return std::ranges::find(kAlwaysHere, id) != std::end(kAlwaysHere) || CZelPropertyContainer::HasValue(id);
}

void CZelProcessData::SetColorSpace(uint32_t colorSpace) {
  // Set even when the value stays the same, in which case the tables survive.
  prepared = true;
  if (colorSpace != colorSpace_) ClearDerivedCaches();
  colorSpace_ = colorSpace;
}

void CZelProcessData::SetRawStageSetting(uint32_t setting) {
  prepared = true;
  if (setting != rawStageSetting_) ClearDerivedCaches();
  rawStageSetting_ = setting;
}

// Empties three ranges of slots, which hold what depends on the colour space or the RAW stage
// setting. Slots outside them stay valid when either changes.
void CZelProcessData::ClearDerivedCaches() {
  for (size_t i = 0; i < kZelCacheSlotCount; ++i)
    if (IsAmong(i, Slot::PreviewToneTable, Slot::SecondPreviewToneTable) ||
        IsAmong(i, Slot::ToneTable, Slot::SecondToneTable) ||
        IsAmong(i, Slot::InputAltProfile, Slot::SecondLooksetProfile))
      slots_[i].Clear();
}

// The keys go with the profiles, so TakeIfSameKey cannot refill these slots until a key is set
// again.
void CZelProcessData::ClearCustomLooksetCaches() {
  slot(Slot::CustomLooksetProfile).Clear();
  slot(Slot::SecondLooksetProfile).Clear();
}

// Level 0 frees nearly everything, level 1 only the tone tables from ToneTable to ChromaTable and
// the user curves. Above 1 nothing happens, and the retouching histories stay as well.
void CZelProcessData::ReleaseCachedData(uint32_t level) {
  if (level > 1) return;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i) {
    const bool toneTable =
        IsAmong(i, Slot::ToneTable, Slot::ChromaTable) || IsAmong(i, Slot::UserCurve, kLastUserCurve);
    // Looked at for level 0 only.
    const bool alwaysKept = Slot(i) == Slot::PreviewGainTable || Slot(i) == Slot::SecondToneTable;
    if (level == 1 ? toneTable : !alwaysKept) slots_[i].Clear();
  }
  // Reached at both levels, 0 and 1.
  for (const ZelPropertyID id : kRetouchHistories) ResetIfHeld(id);
}

// Keys do not have to cover these two values, so both functions that take over tables must ask
// here first.
bool CZelProcessData::SameTables(const CZelProcessData& other) const {
  return colorSpace_ == other.colorSpace_ && rawStageSetting_ == other.rawStageSetting_;
}

void CZelProcessData::TakeFittingTablesFrom(const CZelProcessData& source) {
  if (!SameTables(source)) return;
  // Fills only slots that are empty here and whose key equals the source's. A slot without a key
  // is passed over.
  for (size_t i = 0; i < kZelCacheSlotCount; ++i) slots_[i].TakeIfSameKey(source.slots_[i]);
}

// Unlike TakeFittingTablesFrom, this compares no keys: each filled slot of the run replaces the
// one here, object and key together, even if that was filled. Empty slots of the run change
// nothing.
void CZelProcessData::TakeAllTablesFrom(const CZelProcessData& run) {
  if (!SameTables(run)) return;
  for (size_t i = 0; i < kZelCacheSlotCount; ++i)
    if (!run.slots_[i].empty()) slots_[i] = run.slots_[i];
}

bool CZelProcessData::IsLensCacheValid(ICZelPropertyContainer& recipe) const {
  const CZelProcessCacheData& filter = slot(Slot::RestorationFilter);
  // The key must begin with two doubles of 8 bytes, hence at least 16.
  if (filter.empty() || !filter.key() || filter.key()->size() < 16) return false;
  // The order, distance and then amount, must be the one in which the key was written.
  double amounts[2] = {};
  if (recipe.Get(prop::SubjectDistance, &amounts[0]) != kZelError_None ||
      recipe.Get(prop::RestorationAmount, &amounts[1]) != kZelError_None)
    return false;
  // Compares bits, not numbers, and ignores key bytes after the first 16. A filter made for amount
  // 50 is no longer valid at 60, nor after any change of the distance.
  return std::memcmp(amounts, filter.key()->data(), sizeof amounts) == 0;
}
