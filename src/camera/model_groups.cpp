#include "camera/model_groups.h"

#include <iterator>

#include "ZelCore.h"
#include "camera/model_set.h"
#include "camera/model_table.h"

using namespace zel;

namespace {

// What each cumulative list adds to the one before it.
constexpr ModelSet kCumulative[] = {
    {24, 29, 30, 41, 42, 50, 51, 52, 53, 54, 63},
    {64, 66, 67},
    {65},
    {34, 46, 57, 59, 60, 62},
    {70},
    {38, 39, 45, 61, 71},
    {72},
    {73, 74},
    {75},
    {18, 20, 21, 22, 23, 26, 33, 43, 55, 56, 76},
    {77},
    {78},
    {7, 11, 12, 13, 14, 15, 16, 17, 19, 44, 47, 49, 79},
    {80, 81, 82},
};

constexpr ModelSet kOtherIdSystemCameras = {64, 72, 78, 80, 86, 90, 98, 99};
constexpr ModelSet kGen100Group = {100, 102, 103};
constexpr ModelSet kListA = {77, 91, 93, 94, 96, 97, 98, 102, 103};
constexpr ModelSet kListB = {77, 91, 100, 102, 103};
constexpr ModelSet kListC = {41, 42, 50, 51};
constexpr ModelSet kListD = {41, 42, 50, 51, 63};
constexpr ModelSet kListE = {45, 46, 52, 53, 57, 64, 72};
constexpr ModelSet kWeakVignetting = {46, 57, 64};
constexpr ModelSet kLaterWithOlderElectronics = {60, 74, 88, 89};
constexpr ModelSet kORW = {3, 4, 5, 10};
constexpr ModelSet kToneGroup3 = {25, 27, 31, 32, 35, 36, 37};
constexpr ModelSet kToneGroup255 = {43, 44, 47, 48, 49, 55, 56, 59, 61, 62, 65, 70, 71, 72};
constexpr ModelSet kEdgeMargin2 = {14, 39, 41, 42, 50, 83};
constexpr ModelSet kEdgeMargin1 = {45, 46, 51, 52, 53, 54, 57, 58, 63, 66, 67, 68, 69, 75, 77, 89};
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

bool zel::ZelIsOldCompactModel(uint32_t modelId) {
  return !ZelIsHighBitSystemCameraModel(modelId) && GetModelIndex(modelId) < 76;
}

bool zel::IsMiddleCompactModel(uint32_t modelId) {
  return !ZelIsHighBitSystemCameraModel(modelId) && !IsRecentModel(modelId) && GetModelIndex(modelId) >= 76;
}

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

bool zel::ZelIsGen90PlusModel(uint32_t modelId) { return IsRecentModel(modelId) && !ZelIsGen100GroupModel(modelId); }

bool zel::ZelIsGen90Or77To87Model(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  const bool older = (index >= 77 && index <= 80) || index == 83 || (index >= 85 && index <= 87);
  return ZelIsHighBitSystemCameraModel(modelId) && (older || index >= 90);
}

bool zel::ZelIsEarlyGenerationModel(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index >= 1 && index <= 13;
}

bool zel::ZelIsModelIndexAtLeast102(uint32_t modelId) { return GetModelIndex(modelId) >= 102; }

bool zel::ZelIsModelIndexAtLeast29Except30(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index >= 29 && index != 30;
}

bool zel::ZelIsModelGeneration78Or80Or86(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return index == 78 || index == 80 || index == 86;
}

bool zel::ZelIsModelNotOlder(uint32_t modelId, uint32_t referenceId) {
  return GetModelIndex(modelId) >= GetModelIndex(referenceId);
}

bool zel::HasLooksForEachSpace(uint32_t modelId) {
  return ZelIsGen90Or77To87Model(modelId) || GetModelIndex(modelId) >= (ZelIsSystemCameraModel(modelId) ? 97u : 87u);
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
bool zel::ZelIsModelInListA(uint32_t modelId) { return kListA.Has(GetModelIndex(modelId)); }
bool zel::ZelIsModelInListB(uint32_t modelId) { return kListB.Has(GetModelIndex(modelId)); }
bool zel::ZelIsGen100GroupModelInListB(uint32_t modelId) {
  return GetModelIndex(modelId) >= 100 && ZelIsModelInListB(modelId);
}
bool zel::ZelIsModelInListC(uint32_t modelId) { return kListC.Has(GetModelIndex(modelId)); }
bool zel::ZelIsModelInListD(uint32_t modelId) { return kListD.Has(GetModelIndex(modelId)); }
bool zel::ZelIsGenerationInListE(uint32_t modelIndex) { return kListE.Has(modelIndex); }
bool zel::ZelIsModelGenerationInListE(uint32_t modelId) { return ZelIsGenerationInListE(GetModelIndex(modelId)); }

bool zel::ZelIsModelInCumulativeList(uint32_t list, uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  for (uint32_t i = 0; i < list && i < std::size(kCumulative); ++i) {
    if (kCumulative[i].Has(index)) return true;
  }
  return false;
}

bool zel::ZelIsGen100GroupKind7Shot(uint32_t modelId, uint32_t iso, uint32_t fileKind, uint32_t secondExtension) {
  return ZelIsGen100GroupModel(modelId) && iso < 819200 && fileKind == kZelFileKind_OR3 && secondExtension != 1;
}

uint32_t zel::CheckModelIndexFeature(int32_t kind, uint16_t modelIndex) {
  if (modelIndex >= 90) return 1;
  return kind != 1 && modelIndex >= 53 && !kOtherIdSystemCameras.Has(modelIndex);
}

uint32_t zel::GetModelIndexGroup(uint32_t modelIndex) {
  return kToneGroup3.Has(modelIndex) ? 3 : kToneGroup255.Has(modelIndex) ? 255 : 0;
}

uint32_t zel::GetModelRawEdgeMargin(uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  return kEdgeMargin2.Has(index) ? 2 : kEdgeMargin1.Has(index) ? 1 : kEdgeMargin0.Has(index) ? 0 : 4;
}

bool zel::ZelIsModelWithValue11(double* value, uint32_t modelId) {
  const uint32_t index = GetModelIndex(modelId);
  if (!ZelIsSystemCameraModel(modelId) || (index >= 1 && index <= 16)) return false;
  if (value) *value = 11.0;
  return true;
}
