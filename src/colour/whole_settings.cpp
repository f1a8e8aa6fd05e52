/*
 * Cuts stored double settings to whole numbers in place, through the pointer that EditValue
 * returns, once the property has proved large enough.
 */
#include "colour/whole_settings.h"

#include "base/bytes.h"
#include "base/numbers.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

void TruncateAt(void* place) { StoreAs<double>(place, ToInt(LoadAs<double>(place))); }

// A failed lookup counts as size 0, so the size tests of both callers pass over it.
uint32_t SizeOf(CZelPropertyContainer& container, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  return container.GetPropertySize(id, 0, &type, &size) == kZelError_None ? size : 0;
}

}  // namespace

void TruncatePropertyDouble(ZelPropertyID id, CZelPropertyContainer& container) {
  if (SizeOf(container, id) < sizeof(double)) return;
  if (void* value = container.EditValue(id)) TruncateAt(value);
}

void TruncateAdjustmentRecords(CZelPropertyContainer& container) {
  // Doubles at 16, 24 and so on up to 80; the last ends at 88, which the size test covers.
  constexpr uint32_t kFirst = 16, kEnd = 88;
  for (const ZelPropertyID id : kSettingsWith<PresetBlock>) {
    if (SizeOf(container, id) < kEnd) continue;  // records of older files may be shorter
    if (auto* record = static_cast<uint8_t*>(container.EditValue(id)))
      for (uint32_t at = kFirst; at < kEnd; at += sizeof(double)) TruncateAt(record + at);
  }
}

}  // namespace zel
