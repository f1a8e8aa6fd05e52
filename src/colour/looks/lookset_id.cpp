#include "colour/looks/lookset_id.h"

using namespace zel;

namespace {

constexpr ZelPropertyID kSystemForm = kZelPropertyIDSystemFlag | kZelPropertyLooksetID;

template <class T>
ZelError Read(CZelObject& source, ZelPropertyID id, T* value) {
  return source.GetPropertyData(id, 0, sizeof *value, value);
}

uint32_t ReadLookset(CZelObject& source, ZelPropertyID property) {
  uint32_t id = 0;
  return Read(source, property, &id) == kZelError_None ? id : kNoLookset;
}

uint32_t BaseOf(CZelObject& source, uint32_t id) {
  if (IsUserLookset(id)) id = ReadLookset(source, kZelPropertyUserLooksetBaseID);
  if (IsNestedLookset(id)) id = ReadLookset(source, kZelPropertyNestedLooksetBaseID);
  return id == kLooksetCustom ? ReadLookset(source, kZelPropertyCustomLooksetBaseID) : id;
}

}  // namespace

uint32_t zel::LooksetInUse(CZelObject& source) {
  const uint32_t id = ReadLookset(source, kZelPropertyLooksetID);
  return id == kLooksetAsShot ? ReadLookset(source, kSystemForm) : id;
}

uint32_t zel::BaseLooksetInUse(CZelObject& source) {
  int16_t instead = 0;
  const bool replaced =
      ZelIsAsShotLooksetVariant(&source) && Read(source, kZelPropertyAsShotLooksetOverride, &instead) == kZelError_None;
  return BaseOf(source, replaced ? static_cast<uint32_t>(instead) : LooksetInUse(source));
}

ZelError ZelResolveLooksetId(CZelObject* source, uint32_t* out) {
  if (!source || !out) return kZelError_NullPointer;
  uint32_t id = 0, variant = 0;
  if (const ZelError failed = Read(*source, kZelPropertyLooksetID, &id); failed != kZelError_None) return failed;
  if (const ZelError failed = Read(*source, kZelPropertyAsShotLooksetVariant, &variant); failed != kZelError_None) {
    return failed;
  }
  ZelError result = kZelError_None;
  if (ZelIsAsShotLooksetVariant(source)) {
    int16_t override = 0;
    result = Read(*source, kZelPropertyAsShotLooksetOverride, &override);
    if (result == kZelError_None) id = static_cast<uint32_t>(static_cast<int32_t>(override));
  }

  // Each of these reads decides the result, also over that of the override.
  const auto follow = [&](ZelPropertyID property) { return (result = Read(*source, property, &id)) == kZelError_None; };
  if (id == kLooksetAsShot && !(follow(kSystemForm) && follow(kZelPropertyAsShotLooksetID))) return result;
  if (IsUserLookset(id)) {
    if (!follow(kZelPropertyUserLooksetBaseID)) return result;
    if (IsNestedLookset(id) && !follow(kZelPropertyNestedLooksetBaseID)) return result;
  }
  if (id == kLooksetCustom && !follow(kZelPropertyCustomLooksetBaseID)) return result;
  *out = id;
  return result;
}

int32_t ZelResolveBaseLooksetId(CZelObject* source) {
  return static_cast<int32_t>(source ? BaseOf(*source, LooksetInUse(*source)) : kNoLookset);
}

bool ZelIsAsShotLooksetVariant(CZelObject* source) {
  uint32_t id = 0, variant = 0, systemForm = 0;
  return source && Read(*source, kZelPropertyLooksetID, &id) == kZelError_None && id == kLooksetAsShot &&
         Read(*source, kZelPropertyAsShotLooksetVariant, &variant) == kZelError_None &&
         (variant == 20 || variant == 66 || variant == 68 || variant == 79) &&
         Read(*source, kSystemForm, &systemForm) == kZelError_None && systemForm == kLookset135;
}
