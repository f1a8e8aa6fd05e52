// What is not built yet in this room, with the answers of a missing service. A table that is missing changes nothing
// while the settings behind it are neutral; where they are not, developing without it would give a wrong picture.
#include <algorithm>

#include "camera/raw_levels.h"
#include "colour/curve_records.h"
#include "run/colour_tables.h"
#include "run/lens_tables.h"
#include "run/tone_tables.h"
#include "run/white_balance_levels.h"

namespace {

// The result of the read is dropped on purpose: if it fails without writing, the kind is 0.
uint32_t FileKindOf(ICZelPropertyContainer& source) {
  uint32_t kind = 0;
  (void)source.GetPropertyData(kZelPropertyFileKind, 0, sizeof kind, &kind);
  return kind;
}

}  // namespace

// A property that is not there counts as 1, so only a stored 0 lets the run go on without lens
// tables.
ZelError BuildLensTables(CZelProcessData&, ICZelPropertyContainer& source, uint32_t) {
  return source.GetOr(zel::Property<uint32_t>{kZelPropertyHasLensData}, 1) == 0 ? kZelError_None
                                                                                : kZelError_NotSupported;
}
ZelError PrepareLensCorrectionData(CZelProcessData&, ICZelPropertyContainer&) { return kZelError_DataMissing; }

// Raw kinds are refused before the curves are looked at. For others, a curve set that cannot be
// read counts as nothing to apply, just like a default one.
ZelError BuildToneTables(CZelProcessData&, ICZelPropertyContainer& source) {
  if (ZelIsRawFileKind(FileKindOf(source))) return kZelError_NotSupported;
  ZelToneCurveSet set{};
  if (source.GetPropertyData(kZelPropertyToneCurveSet, 0, sizeof set, &set) != kZelError_None) return kZelError_None;
  return ZelIsToneCurveSetDefault(set) ? kZelError_None : kZelError_NotSupported;
}

ZelError BuildColourProfiles(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind) {
  if (ZelIsRawFileKind(fileKind)) return kZelError_NotSupported;
  // The key has to be in its slot before this call, or an edit goes unnoticed. One byte other than
  // 0 is enough to count as edited.
  const auto& axes = process.slot(ZelCacheSlot::HueAxisProfile).key();
  const bool edited = axes && std::any_of(axes->begin(), axes->end(), [](uint8_t byte) { return byte != 0; });
  uint32_t state = 0;
  // Automatic brightness needs both values present and a state that can be read and is 1; a failed
  // read of the state counts as off.
  const bool automatic = source.HasValue(kZelPropertyAutoBrightnessCurveNormal) &&
                         source.HasValue(kZelPropertyAutoBrightness) &&
                         source.GetPropertyState(kZelPropertyAutoBrightness, &state) == kZelError_None && state == 1;
  return edited || automatic ? kZelError_NotSupported : kZelError_None;
}
// No neutral case is looked for here: each call is refused, whatever the settings.
ZelError BuildColourGrids(CZelProcessData&, ICZelPropertyContainer&, uint32_t, bool) { return kZelError_NotSupported; }

ZelError BuildWhiteBalance(CZelProcessData&, ICZelPropertyContainer&) { return kZelError_NotSupported; }
ZelError ZelResolveWhiteBalanceValues(int32_t*, const ZelWbRecord&, const ZelClickSample&, uint32_t, uint32_t) {
  return kZelError_NotSupported;
}
ZelError PrepareCustomLookset(CZelProcessData&, ICZelPropertyContainer&, zel::ZelRef<CZelProfile>) {
  return kZelError_NotSupported;
}
bool ZelIsLooksetVariantRequired(ICZelPropertyContainer&) { return false; }
