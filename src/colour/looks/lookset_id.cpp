#include "colour/looks/lookset_id.h"

namespace {

constexpr uint32_t kAsShot = 240, kCustomFile = 255;
constexpr ZelPropertyID kSystemForm = kZelPropertyIDSystemFlag | kZelPropertyLooksetID;

constexpr bool IsUserSlot(uint32_t id) { return id >= 33 && id <= 35; }
constexpr bool IsNestedUserSlot(uint32_t id) { return id >= 65 && id <= 67; }

template <class T>
ZelError Read(CZelObject& source, ZelPropertyID id, T* value) {
  return source.GetPropertyData(id, 0, sizeof *value, value);
}

}  // namespace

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
  if (id == kAsShot && !(follow(kSystemForm) && follow(kZelPropertyAsShotLooksetID))) return result;
  if (IsUserSlot(id)) {
    if (!follow(kZelPropertyUserLooksetBaseID)) return result;
    if (IsNestedUserSlot(id) && !follow(kZelPropertyNestedLooksetBaseID)) return result;
  }
  if (id == kCustomFile && !follow(kZelPropertyCustomLooksetBaseID)) return result;
  *out = id;
  return result;
}

int32_t ZelResolveBaseLooksetId(CZelObject* source) {
  if (!source) return -1;
  const auto read = [&](ZelPropertyID property) {
    uint32_t value = 0;
    return Read(*source, property, &value) == kZelError_None ? value : 0xFFFFFFFF;
  };
  uint32_t id = read(kZelPropertyLooksetID);
  if (id == kAsShot) id = read(kSystemForm);
  if (IsUserSlot(id)) {
    id = read(kZelPropertyUserLooksetBaseID);
    if (IsNestedUserSlot(id)) id = read(kZelPropertyNestedLooksetBaseID);
  } else if (id == kCustomFile) {
    id = read(kZelPropertyCustomLooksetBaseID);
  }
  return static_cast<int32_t>(id);
}

bool ZelIsAsShotLooksetVariant(CZelObject* source) {
  uint32_t id = 0, variant = 0, systemForm = 0;
  return source && Read(*source, kZelPropertyLooksetID, &id) == kZelError_None && id == kAsShot &&
         Read(*source, kZelPropertyAsShotLooksetVariant, &variant) == kZelError_None &&
         (variant == 20 || variant == 66 || variant == 68 || variant == 79) &&
         Read(*source, kSystemForm, &systemForm) == kZelError_None && systemForm == 135;
}
