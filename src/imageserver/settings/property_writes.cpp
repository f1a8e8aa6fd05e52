// Writing the settings of a photo. Most go straight into its memory recipe; the rules here keep out what the file
// cannot have, and carry along what depends on the setting. A write that is ignored answers 0.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <utility>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/curves/curve_sliders.h"
#include "colour/whole_settings.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/retouching/editing_mode.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/memory_recipe.h"
#include "imageserver/settings/recipe_changes.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/computed_properties.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

// Settings whose value is looked at here, with its size. Shorter data change nothing.
struct Width {
  ZelPropertyID id;
  uint32_t bytes;
};
constexpr Width kWidths[] = {
    {kZelPropertyDevelopSupported, 4},
    {kZelPropertyDevelopOffKeepOrientation, 4},
    {kZelPropertyImageLimitedMode, 4},
    {kZelPropertyQuarterTurn, 4},
    {kZelPropertyOrientation, 4},
    {kZelPropertyColorSpace, 4},
    {kZelPropertyHDRMode, 4},
    {kZelPropertyRawSizeCode, 4},
    {kZelPropertyShotSetting, 4},
    {kZelPropertyWhiteBalanceMode, 4},
    {kZelPropertyLinearTone, 4},
    {kZelPropertyLooksetID, 4},
    {kZelPropertySharpnessMode, 4},
    {kZelPropertyFocalLengthOverrideFraction, 8},
    {kZelPropertyToneCurveBrightness, 8},
    {kZelPropertyToneCurveContrast, 8},
    {kZelPropertyToneCurveSet, sizeof(ZelToneCurveSet)},
};

// Settings that another engine knows in whole steps only.
constexpr ZelPropertyID kWholeSteps[] = {kZelPropertyLooksetContrast,
                                         kZelPropertyLooksetColor1,
                                         kZelPropertyLooksetColor2,
                                         kZelPropertySharpnessStrength,
                                         kZelPropertySharpnessFineness,
                                         kZelPropertySharpnessThreshold,
                                         kZelPropertyShadow,
                                         kZelPropertyHighlight,
                                         kZelPropertyOutputSharpness,
                                         kZelPropertyLuminanceNoiseReduction,
                                         kZelPropertyChrominanceNoiseReduction};

using Reply = std::optional<ZelError>;
constexpr std::nullopt_t kGoOn = std::nullopt;
constexpr ZelError kIgnored = kZelError_None;

class PropertyWrite {
 public:
  PropertyWrite(CZelImageServer& server, ZelPropertyID id, uint32_t index, uint32_t size, const void* data)
      : s(server), id(id), index(index), size(size), data(data) {}
  ZelError Run();

 private:
  bool isRaw() const { return ZelIsRawFileKind(s.facts.fileKind); }
  CZelCombinedRecipe recipes() const { return {s.memory.get(), s.file.get(), s.atCapture.get(), nullptr, nullptr}; }
  ZelError Write(ZelPropertyID to, uint32_t bytes, const void* value) const {
    return ZelLayersSetPropertyData(s.layers(), to, static_cast<int32_t>(index), bytes, value);
  }
  ZelError Write() const { return Write(id, size, data); }
  template <class T>
  T Value() const {
    T value;
    std::memcpy(&value, data, sizeof value);
    return value;
  }
  // The write goes on with another value; the caller's buffer stays as it is.
  template <class T>
  void Replace(T value) {
    std::memcpy(replaced_, &value, sizeof value);
    data = replaced_;
  }

  Reply SwitchDeveloping();
  Reply CheckLimitedMode();
  Reply CheckRaw();
  Reply CheckLookset();
  Reply PresetParameter();
  Reply ImageLimitedMode();
  Reply CarryAlong();
  Reply ToneCurveSliders();
  Reply QuarterTurn();
  ZelError Special();
  ZelError RawSize();

  CZelImageServer& s;
  ZelPropertyID id;
  const uint32_t index;
  const uint32_t size;
  const void* data;
  uint8_t replaced_[8] = {};
};

Reply PropertyWrite::SwitchDeveloping() {
  if (id != kZelPropertyDevelopSupported && id != kZelPropertyDevelopOffKeepOrientation) return kGoOn;
  bool off = Value<uint32_t>() == 0;
  if (id == kZelPropertyDevelopOffKeepOrientation) {
    s.status.keepOrientation = true;
    off = Value<uint32_t>() == 1;
  }
  if (off) {
    s.status.developSwitchedOff = true;
    s.status.developable = false;
    if (s.parse) s.parse->SetIfHeld(prop::DevelopSupported, 0);
    s.CleanUpParseData();
  } else if (s.status.developSwitchedOff) {
    // All settings went when it was switched off, so the file is read again. The parse data go too: they stand at the
    // RAW size and in the HDR mode of those settings.
    const ZelRef<CZelRecipe> before = std::exchange(s.memory, s.CreateMemoryRecipe());
    if (before->HasValue(prop::Orientation)) Check(before->CopyPropertyTo(*s.memory, prop::Orientation));
    s.status.developSwitchedOff = s.status.keepOrientation = s.status.parsed = false;
    s.modes.hdr = -1;
    s.facts.rawSizeCode = 1;
    s.modes.shotSetting = 0;
    s.kept.rescaledEdits = {};
    s.kept.shrinkImage = nullptr;
    s.facts.unsupportedIds.clear();
    s.atCapture = s.defaults = s.file = nullptr;
    // At once, since the photo still knows facts of the file.
    if (std::exchange(s.parse, nullptr)) return s.Refresh();
  }
  return kZelError_None;
}

Reply PropertyWrite::CheckLimitedMode() {
  if (!IsInLimitedMode(s)) return kGoOn;
  ZelLimitedModeState state;
  if (s.status.parsed) {
    CZelCombinedRecipe view(s.layers());
    if (!ZelIsLensPropertyAvailable(view, id)) return kZelError_NotSupported;
    state = {view.GetOr(prop::UseGamutTable, 0) != 0, view.GetOr(prop::AsShotUseGamutTable, 0) != 0,
             view.GetOr(prop::HDRMode, 0) != 0, GetModelIndex(s.facts.modelID)};
  }
  if (!ZelIsPropertyAllowedInLimitedMode(id, state)) return kZelError_NotSupported;
  return id == kZelPropertySharpnessMode && Value<uint32_t>() != 1 ? Reply(kIgnored) : kGoOn;
}

Reply PropertyWrite::CheckRaw() {
  if (!isRaw() || !s.status.parsed || !s.parse) return kGoOn;
  if (id == kZelPropertyFocalLengthOverrideFraction) {
    const double value = ZelFractionToRangeValue(s.parse->GetOr(prop::ShortestFocalLength, 0),
                                                 s.parse->GetOr(prop::LongestFocalLength, 0),
                                                 s.parse->GetOr(prop::FocalLength, 0), Value<double>());
    const ZelError error = s.memory->Set(prop::FocalLengthOverride, value);
    s.memory->ResetIfHeld(id);
    return error;
  }
  uint32_t model = s.parse->GetOr(prop::ModelID, 0);
  model = s.parse->GetOr(prop::ModelKey, model);
  if (ZelIsLegacyEngineModel(model)) {
    if (id == kZelPropertyTintShift || id == kZelPropertyTemperatureShift) return kIgnored;
    if (std::find(std::begin(kWholeSteps), std::end(kWholeSteps), id) != std::end(kWholeSteps)) {
      if (!data) return kZelError_NullPointer;
      if (size < sizeof(double)) return kZelError_SizeMismatch;
      Replace(std::trunc(Value<double>()));
    }
    TruncateAdjustmentRecords(*s.memory);
  }
  if (id == kZelPropertyWhiteBalanceMode && Value<uint32_t>() == 23 &&
      s.parse->GetOr(prop::OffersWhiteBalance23, 0) == 0)
    return kIgnored;
  if (id == kZelPropertyLinearTone && ZelIsModelInListB(s.facts.modelID) && !s.facts.smallRaw &&
      recipes().GetOr(prop::HDRMode, 0) == 1)
    Replace(uint32_t{0});
  return id == kZelPropertyLooksetID ? CheckLookset() : kGoOn;
}

// A Lookset that the file cannot have is ignored; another brings its settings along.
Reply PropertyWrite::CheckLookset() {
  const uint32_t lookset = Value<uint32_t>();
  CZelCombinedRecipe view = recipes();
  bool offered = true;
  if (lookset == kLooksetCustom) offered = view.HasValue(kZelPropertyCustomLookset);
  if (IsUserLookset(lookset)) offered = lookset == s.parse->GetOr(prop::AsShotLooksetID, 0xFFFFFFFF);
  if (lookset == kLooksetFine) offered = s.parse->GetOr(prop::OffersFineLookset, 0) != 0;
  if (lookset == kLookset135) offered = s.parse->GetOr(prop::OffersLookset135, 0) != 0;
  if (IsLooksetWithoutHDRMode(lookset) && ZelIsModelInListB(s.facts.modelID) && !s.facts.smallRaw &&
      view.GetOr(prop::HDRMode, 0) == 1)
    offered = false;
  if (!offered) return kIgnored;
  ZelPresetBlock block{};
  if (ReadRecord(view, ZelLooksetPropertyId(static_cast<int32_t>(lookset)), &block))
    ZelApplyPresetBlockToRecipe(*s.memory, block);
  return kGoOn;
}

// Settings of a Lookset go into its preset block, and into those of all others unless they are kept apart.
Reply PropertyWrite::PresetParameter() {
  // A stream without a name tells its kind only when it is read.
  const bool mayBeRaw = isRaw() || (!s.status.parsed && s.facts.fileKind == kZelFileKind_Unknown);
  if (!mayBeRaw || !ZelIsPresetParameterId(id)) return kGoOn;
  if (const ZelError error = Write(); error != kZelError_None) return error;
  if (!s.status.parsed) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (const uint32_t lookset : ZelPresetTargetList(s.memory->GetOr(prop::LooksetID, 0xFFFFFFFF))) {
      const auto known = std::find_if(
          s.pending.earlyPresets.begin(), s.pending.earlyPresets.end(),
          [&](const auto& value) { return value.lookset == static_cast<int32_t>(lookset) && value.id == id; });
      std::vector<uint8_t> value(bytes, bytes + size);
      if (known != s.pending.earlyPresets.end()) {
        known->bytes = std::move(value);
      } else {
        s.pending.earlyPresets.push_back({static_cast<int32_t>(lookset), id, std::move(value)});
      }
    }
    return kZelError_None;
  }
  uint32_t lookset = 0;
  if (const ZelError error = ZelGetComputedPropertyData(s.layers(), prop::LooksetID, 0, sizeof lookset, &lookset);
      error != kZelError_None)
    return error;
  for (const uint32_t target : ZelPresetTargetList(lookset)) {
    const ZelPropertyID place = ZelLooksetPropertyId(static_cast<int32_t>(target));
    ZelPresetBlock block{};
    CZelCombinedRecipe view(s.layers());
    if (!ReadRecord(view, place, &block)) return kZelError_DataMissing;
    ZelError error = ZelSetPresetBlockField(block, id, size, data);
    if (error == kZelError_None) error = s.memory->SetPropertyData(place, 0, sizeof block, &block);
    if (error != kZelError_None) return error;
  }
  return kZelError_None;
}

Reply PropertyWrite::ImageLimitedMode() {
  if (!isRaw() || id != kZelPropertyImageLimitedMode) return kGoOn;
  s.modes.limited = Value<uint32_t>();
  if (!s.status.parsed) return kZelError_None;
  s.parse->SetIfHeld(prop::CachedImageLimitedMode, s.modes.limited);
  const ZelError error = SetupAtCaptureRecipe(s);
  if (s.file) s.file = s.CreateMemoryRecipe();
  return error;
}

// Brightness and contrast are two views of the tone curve: writing either changes the other.
Reply PropertyWrite::ToneCurveSliders() {
  if (id == kZelPropertyToneCurveSet) {
    if (size != sizeof(ZelToneCurveSet)) return kGoOn;
    const auto curves = Value<ZelToneCurveSet>();
    const double brightness = ZelCalcBrightnessFromLevels(curves.master);
    const double contrast = ZelCalcContrastFromLevels(curves.master);
    if (Write(prop::ToneCurveBrightness, sizeof brightness, &brightness) == kZelError_None)
      IfPossible(Write(prop::ToneCurveContrast, sizeof contrast, &contrast));
    return kGoOn;
  }
  if (!s.status.parsed) {
    s.pending.convertToneCurve = true;
    return kGoOn;
  }
  CZelCombinedRecipe view(s.layers());
  ZelToneCurveSet curves{};
  if (!ReadRecord(view, prop::ToneCurveSet, &curves)) return kGoOn;
  const double value = Value<double>();
  const bool moved = id == kZelPropertyToneCurveBrightness ? ZelApplyBrightnessToToneCurve(value, curves.master)
                                                           : ZelApplyContrastToToneCurve(value, curves.master);
  const ZelError error = Write(prop::ToneCurveSet, sizeof curves, &curves);
  if (error != kZelError_None || !moved) return error != kZelError_None ? Reply(error) : kGoOn;
  const double brightness = ZelCalcBrightnessFromLevels(curves.master);
  const double contrast = ZelCalcContrastFromLevels(curves.master);
  IfPossible(Write(prop::ToneCurveBrightness, sizeof brightness, &brightness));
  return Write(prop::ToneCurveContrast, sizeof contrast, &contrast);
}

Reply PropertyWrite::QuarterTurn() {
  const uint32_t direction = Value<uint32_t>();
  int32_t angle = s.memory->GetOr(prop::PendingRotation, 0) % 360;
  if (direction == 0) angle -= 90;
  if (direction == 1) angle += 90;
  const ZelError error = s.memory->Set(prop::PendingRotation, angle % 360);
  ZelTurnEditingMode(s, direction);
  s.memory->SetModified(true);
  return error;
}

Reply PropertyWrite::CarryAlong() {
  switch (id) {
    case kZelPropertyToneCurveSet:
    case kZelPropertyToneCurveBrightness:
    case kZelPropertyToneCurveContrast:
      return ToneCurveSliders();
    case kZelPropertyOrientation:
      ResetPendingRotation(*s.memory);
      return kGoOn;
    case kZelPropertyTrimRect:
    case kZelPropertyFineRotation:
      s.pending.convertGeometry = true;
      s.memory->SetModified(true);
      return kGoOn;
    case kZelPropertyQuarterTurn:
      return QuarterTurn();
    case kZelPropertyDiffractionCorrection:
      return s.status.parsed && !OffersDiffractionCorrection(s) ? Reply(kZelError_NotSupported) : kGoOn;
    default:
      return kGoOn;
  }
}

ZelError PropertyWrite::RawSize() {
  if (s.parse && s.modes.hdr == 1) return kIgnored;
  if (s.parse && !SupportsReducedRawSizes(s.facts)) return kZelError_NotSupported;
  const ZelError error = Write();
  if (error != kZelError_None || !s.parse) return error;
  CZelCombinedRecipe view = recipes();
  return ApplyRawSizeChange(s, s.memory.get(), s.file.get(), view, Value<uint32_t>(), false);
}

ZelError PropertyWrite::Special() {
  switch (id) {
    case kZelPropertyHDRMode: {
      if (!s.parse) {
        s.memory->SetModified(true);
        return s.memory->Set(prop::HDRMode, Value<uint32_t>());
      }
      if (!OffersHDRMode(s)) return kIgnored;
      const uint32_t mode = Value<uint32_t>();
      const ZelError error = s.memory->Set(prop::HDRMode, mode);
      if (error == kZelError_None && static_cast<int32_t>(mode) != s.modes.hdr) s.ApplyHDRMode(mode);
      return error;
    }
    case kZelPropertyAutoBrightness:
    case kZelPropertyToneCurveRow:
    case kZelPropertyColorMoireReduction:
      return s.modes.hdr > 0 ? kIgnored : Write();
    case kZelPropertyColorSpace: {
      const uint32_t space = Value<uint32_t>();
      if (space == 0xFFFFFFFF || (s.parse && (s.modes.hdr == 1 || s.facts.fileKind == kZelFileKind_HEIF)))
        return kIgnored;
      if (space == 0) Replace(DefaultColourSpace(s, 0));
      return Write();
    }
    case kZelPropertyColorFilterPattern:
    case kZelPropertyWhiteBalanceRecord:
      return s.parse ? s.parse->SetPropertyData(id, 0, size, data) : kIgnored;
    case kZelPropertyRawSizeCode:
      return RawSize();
    case kZelPropertyShotSetting: {
      if (s.status.parsed &&
          !(isRaw() && ZelIsGen100GroupKind7Shot(s.facts.modelID, s.parse->GetOr(prop::ISOSpeed, 100), s.facts.fileKind,
                                                 s.facts.package)))
        return kZelError_NotSupported;
      const ZelError error = Write();
      if (error != kZelError_None || !s.status.parsed) return error;
      const uint32_t fullSize = 1, setting = Value<uint32_t>();
      if (setting != 0 && SupportsReducedRawSizes(s.facts)) IfPossible(s.Set(prop::RawSizeCode, fullSize));
      s.SetShotSetting(setting);
      return error;
    }
    case kZelPropertyUseLiraReference:
      return s.status.parsed && !OffersLiraReference(s) ? kZelError_NotSupported : Write();
    default:
      return Write();
  }
}

ZelError PropertyWrite::Run() {
  for (const Width& width : kWidths)
    if (width.id == (id & ~kZelPropertyIDAtCaptureFlag)) {
      if (!data) return kZelError_NullPointer;
      if (size < width.bytes) return kZelError_SizeMismatch;
    }
  if (IsFixedByPackage(s.facts, id) && id != kZelPropertySubjectDistance) return kIgnored;
  if (id == kZelPropertyKeptPath) return kZelError_None;  // nothing reads it

  using Rule = Reply (PropertyWrite::*)();
  for (const Rule rule :
       {&PropertyWrite::SwitchDeveloping, &PropertyWrite::CheckLimitedMode, &PropertyWrite::CheckRaw,
        &PropertyWrite::PresetParameter, &PropertyWrite::ImageLimitedMode, &PropertyWrite::CarryAlong})
    if (const Reply reply = (this->*rule)()) return *reply;

  if (id & kZelPropertyIDAtCaptureFlag) {
    id &= ~kZelPropertyIDAtCaptureFlag;
    if (id == kZelPropertyRating) {
      if (const ZelError error = s.Refresh(); error != kZelError_None) return error;
      return s.atCapture && s.status.parsed ? s.atCapture->SetDefaultPropertyData(id, 0, size, data)
                                            : kZelError_PartMissing;
    }
  }
  return Special();
}

}  // namespace

ZelError CZelImageServer::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return Guarded([&] {
    const LockScope scope(*lock);
    const auto write = [&](CZelObject& group) { return group.SetPropertyData(id, index, size, data); };
    if (const auto answer = ZelWriteGroupSetting(*this, id, write)) return *answer;
    return PropertyWrite(*this, id, index, size, data).Run();
  });
}

ZelError CZelImageServer::SetPropertyState(ZelPropertyID id, uint32_t state) {
  const LockScope scope(*lock);
  const auto write = [&](CZelObject& group) { return group.SetPropertyState(id, state); };
  if (const auto answer = ZelWriteGroupSetting(*this, id, write)) return *answer;
  if (id == kZelPropertyDiffractionCorrection && status.parsed && !OffersDiffractionCorrection(*this))
    return kZelError_NotSupported;
  return CZelCombinedRecipe(layers()).SetPropertyState(id, state);
}

ZelError CZelImageServer::SetImageType(uint32_t kind) {
  return Guarded([&] {
    const LockScope scope(*lock);
    const bool changed = kind != facts.fileKind;
    for (auto* layer : {&atCapture, &file, &memory}) {
      if (!*layer) continue;
      if (changed) {
        auto recipe = MakeZel<CZelRecipe>(ZelIsRawFileKind(kind) || kind == kZelFileKind_Unknown
                                              ? CZelRecipe::IDs::All
                                              : CZelRecipe::IDs::WithoutRawOnly);
        Check(recipe->MergeFrom(layer->get()));
        *layer = std::move(recipe);
      }
      (*layer)->SetFileKind(kind);
    }
    facts.fileKind = kind;
    return kZelError_None;
  });
}

// Everything that was worked out for the other mode goes back to how it was shot.
void CZelImageServer::ApplyHDRMode(uint32_t hdr) {
  if (!OffersHDRMode(*this)) return;
  modes.hdr = static_cast<int32_t>(hdr);
  if (hdr == 1) {
    memory->SetIfHeld(prop::RawSizeCode, 1);
  } else {
    IfPossible(RevertRecipeItemToCaptured(prop::RawSizeCode));
  }
  IfPossible(RevertRecipeItemToCaptured(prop::ColorSpace));
  memory->SetIfHeld(prop::LinearTone, 0);
  for (const ZelPropertyID id : {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast,
                                 kZelPropertyToneCurveSet, kZelPropertyHueRotation, kZelPropertySaturation})
    IfPossible(RevertRecipeItemToCaptured(id));
  for (uint32_t id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    IfPossible(RevertRecipeItemToCaptured(id));

  ZelStoreEmptyRetouchHistories(parse.get(), *memory, {.copyStamp = true, .dustDelete = true});
  if (memory->HasValue(prop::PartAdjustmentState)) memory->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  for (const ZelPropertyID group : kZelPartAdjustmentHistories)
    SetEmptyPartAdjustmentHistory(group, parse.get(), *memory);

  DescribeFileInHDRMode(*this, hdr);
  ApplyHdrModeToMemoryRecipe(*this, hdr);
  if (SupportsReducedRawSizes(facts)) {
    CZelCombinedRecipe view(memory.get(), file.get(), atCapture.get(), nullptr, nullptr);
    IfPossible(ApplyRawSizeChange(*this, memory.get(), file.get(), view, view.GetOr(prop::RawSizeCode, 1), false));
  }
}
