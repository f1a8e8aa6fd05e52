/*
 * Answers questions about camera models: what family or generation one belongs to and which
 * processing variant it needs. Most functions turn the model id into an index with GetModelIndex
 * and test it against a range or a constant set. A few take the index itself, so an id must not be
 * passed to them. Family tests build on each other, and a changed limit or set therefore reaches
 * every function that calls them.
 */
#include "camera/model_groups.h"

#include <algorithm>

#include "ZelCore.h"
#include "camera/model_set.h"
#include "camera/model_table.h"

using namespace zel;

namespace {

// Groups that grew over the years: each holds all rows up to its own.
constexpr ModelSet kGrowing[] = {
    {24, 29, 30, 41, 42, 50, 51, 52, 53, 54, 63, 64, 66, 67},
    {34, 38, 39, 45, 46, 57, 59, 60, 61, 62, 65, 70, 71, 72},
    {73, 74},
    {7, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 26, 33, 43, 44, 47, 49, 55, 56, 75, 76, 77, 78, 79},
};
// Searches the first `count` rows, at most four. Index 24 stands in the first row and passes for
// every count from 1; index 73 stands in the third and passes for 3 and 4. A model added to a row
// thus joins all wider groups too.
bool IsInRows(size_t count, uint32_t modelId) {
  return std::any_of(kGrowing, kGrowing + count, [=](const ModelSet& row) { return row.Has(GetModelIndex(modelId)); });
}

// Also read by HasEvenChromaTables, so a new entry changes the chroma tables as well as the
// family.
constexpr ModelSet kOtherIdSystemCameras = {64, 72, 78, 80, 86, 90, 98, 99};
constexpr ModelSet kGen100Group = {100, 102, 103};
constexpr ModelSet kStackableRaw = {77, 91, 93, 94, 96, 97, 98, 102, 103};
constexpr ModelSet kHDRMode = {77, 91, 100, 102, 103};
constexpr ModelSet kPlainSmallRaw = {41, 42, 50, 51};
constexpr ModelSet kPlainHighlights = {41, 42, 50, 51, 63};
constexpr ModelSet kOwnMonochromeTables = {45, 46, 52, 53, 57, 64, 72};
constexpr ModelSet kWeakVignetting = {46, 57, 64};
// Lists just the indices above 40, as HasOlderElectronics accepts all lower ones by range.
constexpr ModelSet kLaterWithOlderElectronics = {60, 74, 88, 89};
constexpr ModelSet kORW = {3, 4, 5, 10};
constexpr ModelSet kToneGroup3 = {25, 27, 31, 32, 35, 36, 37};
constexpr ModelSet kToneGroup255 = {43, 44, 47, 48, 49, 55, 56, 59, 61, 62, 65, 70, 71, 72};
constexpr ModelSet kEdgeMargin2 = {14, 39, 41, 42, 50, 83};
constexpr ModelSet kEdgeMargin1 = {45, 46, 51, 52, 53, 54, 57, 58, 63, 66, 67, 68, 69, 75, 77, 89};
// Must be listed although the margin is 0, because a model in none of the three sets gets 4.
constexpr ModelSet kEdgeMargin0 = {81, 82, 84, 91, 100, 102, 103};

}  // namespace

bool zel::ZelIsHighBitSystemCameraModel(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return (modelId & 0x80000000) != 0 || index == 3 || index == 4;  // two early models have ids of the other family
}

bool zel::ZelIsOtherIdSystemCameraModel(uint32_t modelId) { return kOtherIdSystemCameras.Has(GetModelIndex(modelId)); }

bool zel::ZelIsSystemCameraModel(uint32_t modelId) {
  return ZelIsHighBitSystemCameraModel(modelId) || ZelIsOtherIdSystemCameraModel(modelId);
}

// Looks at the high bit and the early exceptions, but not at kOtherIdSystemCameras: indices 64 and
// 72 can pass here, while IsEarlyCompactModel leaves them out.
bool zel::ZelIsOldCompactModel(uint32_t modelId) {
  return !ZelIsHighBitSystemCameraModel(modelId) && GetModelIndex(modelId) < 76;
}

// Covers the indices 76 to 89, between the old and the recent models; 78, 80 and 86 can pass
// although they are in kOtherIdSystemCameras.
bool zel::IsMiddleCompactModel(uint32_t modelId) {
  return !ZelIsHighBitSystemCameraModel(modelId) && !IsRecentModel(modelId) && GetModelIndex(modelId) >= 76;
}

// Starts at index 90, but 90, 98 and 99 drop out as system cameras.
bool zel::ZelIsRecentCompactModel(uint32_t modelId) {
  return IsRecentModel(modelId) && !ZelIsSystemCameraModel(modelId);
}

bool zel::IsEarlyCompactModel(uint32_t modelId) {
  return ZelIsOldCompactModel(modelId) && !ZelIsSystemCameraModel(modelId);
}

bool zel::IsOldestModel(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index == 1 || index == 2;
}

bool zel::IsRecentModel(uint32_t modelId) { return GetModelIndex(modelId) >= 90; }

bool zel::ZelIsGen100GroupModel(uint32_t modelId) { return kGen100Group.Has(GetModelIndex(modelId)); }

bool zel::ZelIsGen100GroupGeneration(uint32_t modelIndex) { return kGen100Group.Has(modelIndex); }

// Index 0 is left out here, whereas HasOlderElectronics includes it.
bool zel::ZelIsEarlyGenerationModel(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index >= 1 && index <= 13;
}

bool zel::IsLatestModel(uint32_t modelId) { return GetModelIndex(modelId) >= 102; }

bool zel::HasLooksForEachSpace(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  // Everything from 91 on, and four earlier models singled out by index.
  return index >= 91 || ModelSet{77, 83, 85, 87}.Has(index);
}

bool zel::HasOlderElectronics(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index <= 40 || kLaterWithOlderElectronics.Has(index);
}

bool zel::HasToneCurvesOn12Bits(uint32_t modelId) {
  return !IsRecentModel(modelId) && !ZelIsHighBitSystemCameraModel(modelId);
}

bool zel::WeakensVignetting(uint32_t modelId) { return kWeakVignetting.Has(GetModelIndex(modelId)); }
bool zel::WritesORW(uint32_t modelId) { return kORW.Has(GetModelIndex(modelId)); }
bool zel::WritesDustData(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  // System cameras with indices 1 to 16 are excluded, among them the early 3 and 4; index 0 passes
  // if the id has the high bit.
  return ZelIsSystemCameraModel(modelId) && (index == 0 || index > 16);
}
bool zel::HasStackableRaw(uint32_t modelId) { return kStackableRaw.Has(GetModelIndex(modelId)); }
bool zel::HasHDRMode(uint32_t modelId) { return kHDRMode.Has(GetModelIndex(modelId)); }
bool zel::HasPlainSmallRaw(uint32_t modelId) { return kPlainSmallRaw.Has(GetModelIndex(modelId)); }
bool zel::HasPlainHighlights(uint32_t modelId) { return kPlainHighlights.Has(GetModelIndex(modelId)); }
bool zel::HasOwnMonochromeTables(uint32_t modelId) { return kOwnMonochromeTables.Has(GetModelIndex(modelId)); }
bool zel::HighlightRangeReplacesAutoBrightness(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index >= 29 && index != 30;
}
// The number is how many rows of kGrowing count, so a model that passes here also passes the next
// three.
bool zel::HasOneAutoWhiteBalance(uint32_t modelId) { return IsInRows(1, modelId); }
bool zel::ClipsChannelsAlike(uint32_t modelId) { return IsInRows(2, modelId); }
bool zel::DemosaicsInSmallParts(uint32_t modelId) { return IsInRows(3, modelId); }
bool zel::SharpensByRowAbove(uint32_t modelId) { return IsInRows(4, modelId); }

bool zel::HasShotSetting(uint32_t modelId, uint32_t iso, uint32_t fileKind, bool isPackage) {
  // All four conditions must hold; the sensitivity limit is exclusive, so 819200 itself fails.
  return ZelIsGen100GroupModel(modelId) && iso < 819200 && fileKind == kZelFileKind_OR3 && !isPackage;
}

// The caller says whether the model is compact, since an index does not carry the id's high bit.
// From 90 on that no longer matters; from 53 to 89 index 60 passes when not compact, but 64 does
// not.
bool zel::HasEvenChromaTables(uint32_t modelIndex, bool isCompact) {
  return modelIndex >= 90 || (!isCompact && modelIndex >= 53 && !kOtherIdSystemCameras.Has(modelIndex));
}

// The two sets share no index, so the order of the tests does not matter; a model in neither gets
// 0.
uint32_t zel::ToneTableVariant(uint32_t modelIndex) {
  return kToneGroup3.Has(modelIndex) ? 3 : kToneGroup255.Has(modelIndex) ? 255 : 0;
}

uint32_t zel::GetModelRawEdgeMargin(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  // The sets do not overlap: index 14 gives 2, 45 gives 1, 81 gives 0 and the unlisted 60 gives 4.
  return kEdgeMargin2.Has(index) ? 2 : kEdgeMargin1.Has(index) ? 1 : kEdgeMargin0.Has(index) ? 0 : 4;
}
