/*
 * Follows the references between Lookset properties until an id is reached that stands for itself.
 * "As shot" leads to a recorded id, and user, nested and custom ids lead to their bases.
 * LooksetInUse and BaseLooksetInUse turn a missing property into kNoLookset, while
 * ZelResolveLooksetId stops and reports the error.
 */
#include "colour/looks/lookset_id.h"

using namespace zel;

namespace {

constexpr auto kSystemForm = prop::LooksetID.System();

// The order matters: the base of a user slot may be nested, and either result may be custom. The
// nested step applies to any id here, but in ZelResolveLooksetId only behind a user slot.
uint32_t BaseOf(CZelObject& source, uint32_t id) {
  if (IsUserLookset(id)) id = source.GetOr(prop::UserLooksetBaseID, kNoLookset);
  if (IsNestedLookset(id)) id = source.GetOr(prop::NestedLooksetBaseID, kNoLookset);
  return id == kLooksetCustom ? source.GetOr(prop::CustomLooksetBaseID, kNoLookset) : id;
}

}  // namespace

uint32_t zel::LooksetInUse(CZelObject& source) {
  const uint32_t id = source.GetOr(prop::LooksetID, kNoLookset);
  return id == kLooksetAsShot ? source.GetOr(kSystemForm, kNoLookset) : id;
}

uint32_t zel::BaseLooksetInUse(CZelObject& source) {
  int16_t instead = 0;
  const bool replaced =
      ZelIsAsShotLooksetVariant(&source) && source.Get(prop::AsShotLooksetOverride, &instead) == kZelError_None;
  // The override is signed, so -1 becomes 0xFFFFFFFF. It passes through BaseOf like a chosen id.
  return BaseOf(source, replaced ? static_cast<uint32_t>(instead) : LooksetInUse(source));
}

ZelError ZelResolveLooksetId(CZelObject* source, uint32_t* out) {
  if (!source || !out) return kZelError_NullPointer;
  uint32_t id = 0;
  int16_t variant = 0;
  if (const ZelError failed = source->Get(prop::LooksetID, &id); failed != kZelError_None) return failed;
  // Only the success of this read counts here; an object without the property ends with its error
  // and leaves *out untouched.
  if (const ZelError failed = source->Get(prop::AsShotLooksetVariant, &variant); failed != kZelError_None) {
    return failed;
  }
  ZelError result = kZelError_None;
  if (ZelIsAsShotLooksetVariant(source)) {
    int16_t override = 0;
    result = source->Get(prop::AsShotLooksetOverride, &override);
    if (result == kZelError_None) id = static_cast<uint32_t>(static_cast<int32_t>(override));
  }

  // The last read decides the result, even where the override could not be read.
  const auto follow = [&](Property<uint32_t> property) {
    return (result = source->Get(property, &id)) == kZelError_None;
  };
  // Both reads must succeed, and the second one's value is the one that stays in id.
  if (id == kLooksetAsShot && !(follow(kSystemForm) && follow(prop::AsShotLooksetID))) return result;
  if (IsUserLookset(id)) {
    if (!follow(prop::UserLooksetBaseID)) return result;
    if (IsNestedLookset(id) && !follow(prop::NestedLooksetBaseID)) return result;
  }
  if (id == kLooksetCustom && !follow(prop::CustomLooksetBaseID)) return result;
  *out = id;
  return result;
}

int32_t ZelResolveBaseLooksetId(CZelObject* source) {
  return static_cast<int32_t>(source ? BaseOf(*source, LooksetInUse(*source)) : kNoLookset);
}

bool ZelIsAsShotLooksetVariant(CZelObject* source) {
  uint32_t id = 0, systemForm = 0;
  int16_t variant = 0;
  // The reads run from left to right, and the first that fails or does not match answers false; no
  // error is passed on.
  return source && source->Get(prop::LooksetID, &id) == kZelError_None && id == kLooksetAsShot &&
         source->Get(prop::AsShotLooksetVariant, &variant) == kZelError_None &&
         (variant == 20 || variant == 66 || variant == 68 || variant == 79) &&
         source->Get(kSystemForm, &systemForm) == kZelError_None && systemForm == kLookset135;
}
