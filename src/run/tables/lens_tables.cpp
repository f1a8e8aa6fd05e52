#include "run/tables/lens_tables.h"

#include "lens/coefficients.h"
#include "lens/data/lens_entry.h"
#include "lens/debug_config.h"
#include "lens/optical_centre.h"
#include "property/process_wide.h"
#include "run/lens_state.h"
#include "run/property_server.h"

using namespace zel;

namespace {

using Slot = ZelCacheSlot;

constexpr uint32_t kElementInt32 = 8;

ZelRef<CZelData> MakeTable(ZelLensTable kind) {
  auto table = CreateTypeData(ZelLensTableEntries(kind) * 4, kElementInt32);
  if (!table || !table->valid()) throw CZelException(kZelError_OutOfMemory);
  return table;
}

std::span<int32_t> Entries(CZelData& table) { return {reinterpret_cast<int32_t*>(table.data()), table.size() / 4}; }

// Without data the corrections are off, so that no step looks for a table.
template <class T>
void SwitchOff(ICZelPropertyContainer& source, Property<T> setting) {
  SetLensSetting(source, setting, T{}, false);
}
ZelError SwitchAllOff(ICZelPropertyContainer& source) {
  SwitchOff(source, prop::DistortionCorrection);
  SwitchOff(source, prop::PurpleFringeCorrection);
  SwitchOff(source, prop::DiffractionCorrection);
  SwitchOff(source, prop::VignettingCorrection);
  SwitchOff(source, prop::ChromaticAberrationCorrection);
  return kZelError_None;
}

bool HasNoLensData(ICZelPropertyContainer& source) { return source.GetOr(prop::HasLensData, 1) == 0; }

struct Lens {
  const ZelLensDescription description;
  bool hasPoints = false;

  Lens(CZelProcessData& process, ICZelPropertyContainer& source, double distance)
      : description(BuildLensDescription(source, *process.lensData(), distance)) {
    ZelLensEntry entry{};
    hasPoints = GetLensEntry(source, description, &entry);
    if (hasPoints) process.SetIfHeld(prop::LensEntry, entry);
  }
};

}  // namespace

ZelDistortionKey ZelDistortionKey::Of(ICZelPropertyContainer& settings) {
  return {settings.GetOr(prop::SubjectDistance, 0),
          settings.GetOr(prop::DistortionMode, 0) == 1 ? settings.GetOr(prop::FocalLengthOverride, 0) : 0,
          settings.IsOn(prop::DistortionCorrection) ? settings.GetOr(prop::DistortionMode, 0) : 0,
          settings.GetOr(prop::AssumedLensType, 0)};
}

ZelError zel::BuildLensTables(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t) {
  if (HasNoLensData(source)) return SwitchAllOff(source);
  if (!process.lensData()) return kZelError_DataMissing;
  double distance = 0;
  if (source.Get(prop::SubjectDistance, &distance) != kZelError_None) return SwitchAllOff(source);
  const Lens lens(process, source, distance);

  const auto build = [&](Slot slot, ZelLensTable kind) {
    if (!process.slot(slot).empty()) return true;
    const auto table = MakeTable(kind);
    if (!BuildLensCorrectionParams(source, kind, lens.description, Entries(*table))) return false;
    process.slot(slot).SetObject(table);
    return true;
  };
  if (source.GetValuePointer(kZelPropertyCompactLensEntry)) {
    // Such files bring their own curve for distortion; the empty table only says that there is one.
    if (process.slot(Slot::DistortionTable).empty())
      process.slot(Slot::DistortionTable).SetObject(MakeTable(ZelLensTable::Distortion));
    return build(Slot::VignettingTable, ZelLensTable::Vignetting) ? kZelError_None : kZelError_DataMissing;
  }
  if (!lens.hasPoints && !ActiveLensDebugSettings()) return SwitchAllOff(source);
  if (!(PixelPitchOf(source) > 0)) {  // nothing tells where a pixel lies behind the lens
    SwitchOff(source, prop::DistortionCorrection);
    SwitchOff(source, prop::VignettingCorrection);
    SwitchOff(source, prop::ChromaticAberrationCorrection);
    return kZelError_None;
  }
  if (!build(Slot::DistortionTable, ZelLensTable::Distortion)) SwitchOff(source, prop::DistortionCorrection);
  if (!build(Slot::VignettingTable, ZelLensTable::Vignetting)) SwitchOff(source, prop::VignettingCorrection);
  if (RunValuesOf(source).imageSource == kZelImageSrc_FullView &&
      !build(Slot::AberrationTable, ZelLensTable::ChromaticAberration))
    SwitchOff(source, prop::ChromaticAberrationCorrection);
  return kZelError_None;
}

ZelError zel::PrepareLensCorrectionData(CZelProcessData& process, ICZelPropertyContainer& settings) {
  return Guarded([&]() -> ZelError {
    if (HasNoLensData(settings)) return kZelError_None;
    if (!process.lensData() || !settings.HasValue(prop::SubjectDistance)) return kZelError_DataMissing;
    const auto key = ZelDistortionKey::Of(settings);
    auto& slot = process.slot(Slot::DistortionTable);
    slot.SetKey(key);
    if (!slot.empty()) return kZelError_None;

    const Lens lens(process, settings, key.distance);
    if (!lens.hasPoints || !(PixelPitchOf(settings) > 0)) return kZelError_DataMissing;
    const auto table = MakeTable(ZelLensTable::Distortion);
    if (BuildLensCorrectionParams(settings, ZelLensTable::Distortion, lens.description, Entries(*table))) {
      slot.SetObject(table);
    } else {
      SetLensState(settings, prop::DistortionCorrection, false);
    }
    return kZelError_None;
  });
}
