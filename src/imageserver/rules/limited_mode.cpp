#include "imageserver/rules/limited_mode.h"

#include <algorithm>
#include <initializer_list>

#include "camera/model_table.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_records.h"
#include "property/process_wide.h"

namespace zel {
namespace {

bool IsOneOf(ZelPropertyID id, std::initializer_list<uint32_t> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

}  // namespace

bool IsInLimitedMode(const PhotoState& photo) { return photo.facts.isRaw() && IsLimitedModeSet(photo.modes); }

bool IsLimitedModeSet(const PhotoModes& modes) {
  if (modes.limited != 0) return true;
  const auto system = ZelGetSystemRecipeObject();
  return system && system->GetOr(prop::SystemLimitedMode, 0) != 0;
}

bool ZelIsPropertyAllowedInLimitedMode(ZelPropertyID id, const ZelLimitedModeState& state) {
  if (IsOneOf(id, {kZelPropertyColorMoireReduction, kZelPropertyToneCurveRow, kZelPropertyLinearTone,
                   kZelPropertyDiffractionCorrection, kZelPropertyRestorationAmount, kZelPropertyPurpleFringeCorrection,
                   kZelPropertyPartAdjustmentState, kZelPropertyCopyStampActive, kZelPropertyDustDeleteActive,
                   kZelPropertySubjectDistance, kZelPropertyUseLiraReference, kZelPropertyShotSetting}))
    return false;
  if (state.modelIndex < 103 && IsOneOf(id, {kZelPropertyDistortionCorrection, kZelPropertyHDRMode})) return false;
  const bool isGamutValue = IsOneOf(id, {kZelPropertyGamutColorSpace, kZelPropertyGamutValue1, kZelPropertyGamutValue2,
                                         kZelPropertyGamutValue3, kZelPropertyGamutMatrixCode});
  if (!state.shotForGamutTable || state.hdr) return !isGamutValue && id != kZelPropertyUseGamutTable;
  if (!state.useGamutTable) return !isGamutValue;
  const bool isCurveOrColour = IsOneOf(id, {kZelPropertyLooksetID, kZelPropertySharpnessMode, kZelPropertySaturation,
                                            kZelPropertyHueRotation, kZelPropertyToneCurveSet, kZelPropertyHDRMode}) ||
                               (id >= kZelPropertyColorAdjustRed && id <= kZelPropertyColorAdjustMagenta);
  return !isCurveOrColour && !ZelIsPresetParameterId(id);
}

bool ZelIsLensPropertyAvailable(ICZelPropertyContainer& settings, ZelPropertyID id) {
  ZelLensEntry lens{};
  ReadRecord(settings, prop::LensEntry, &lens);
  const uint32_t code = lens.lensID;
  const bool known = lens.Vignetting[0] != 0 && code != 0;
  switch (id) {
    case kZelPropertyDistortionCorrection:
      return known && (code & 0xFFFF) == 0xEEFE;
    case kZelPropertyVignettingCorrection:
    case kZelPropertyChromaticAberrationCorrection:
    case kZelPropertyChromaticAberrationRed:
    case kZelPropertyChromaticAberrationBlue:
    case kZelPropertyVignettingLocked:
    case kZelPropertyChromaticAberrationLocked: {
      constexpr uint32_t kWithoutData[] = {10, 13, 80, 81, 82, 94, 95, 124, 490};
      return known && std::find(std::begin(kWithoutData), std::end(kWithoutData), code) == std::end(kWithoutData) &&
             settings.GetOr(prop::IsTiltShiftLens, 0) == 0;
    }
    default:
      return true;
  }
}

ZelLimitedModeState LimitedModeStateOf(const PhotoState& photo) {
  CZelCombinedRecipe view(photo.layers());
  return {view.GetOr(prop::UseGamutTable, 0) != 0, view.GetOr(prop::AsShotUseGamutTable, 0) != 0,
          view.GetOr(prop::HDRMode, 0) != 0, GetModelIndex(photo.facts.modelID)};
}

void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool withCurves, uint32_t modelIndex) {
  constexpr uint32_t kFirstWithAllCorrections = 103;
  layer.SetStateIfHeld(prop::ColorMoireReduction, 0);
  layer.SetIfHeld(prop::ToneCurveRow, 0);
  layer.SetIfHeld(prop::LinearTone, 0);
  layer.SetStateIfHeld(prop::DiffractionCorrection, 0);
  layer.SetStateIfHeld(prop::RestorationAmount, 0);
  layer.SetIfHeld(prop::PurpleFringeCorrection, 0);
  if (modelIndex < kFirstWithAllCorrections) {
    layer.SetIfHeld(prop::HDRMode, 0);
    layer.SetStateIfHeld(prop::DistortionCorrection, 0);
  }
  ResetAll(layer, {kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory, kZelPropertyDustDeleteActive,
                   kZelPropertyDustDeleteHistory, kZelPropertyPartAdjustmentState, kZelPropertyUseLiraReference,
                   kZelPropertyShotSetting});
  ResetRange(layer, kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory6);
  if (!withCurves) return;
  layer.SetIfHeld(prop::HDRMode, 0);
  ResetAll(layer, {kZelPropertyHueRotation, kZelPropertySaturation, kZelPropertyToneCurveSet});
  ResetRange(layer, kZelPropertyColorAdjustRed, kZelPropertyColorAdjustMagenta);
}

void ResetFeatureC4Settings(CZelPropertyContainer& layer) {
  ResetAll(layer, {kZelPropertyUseGamutTable, kZelPropertyGamutColorSpace, kZelPropertyGamutValue1,
                   kZelPropertyGamutValue2, kZelPropertyGamutValue3, kZelPropertyGamutMatrixCode});
}

void ResetPresetSettings(CZelPropertyContainer& layer) {
  ResetRange(layer, prop::PresetBlockAsShot, prop::PresetBlockCustom);
  ResetAll(layer, {kZelPropertyLooksetID, kZelPropertyPresetBlockFine, kZelPropertyLinearTone,
                   kZelPropertyOutputSharpness, kZelPropertyShadow, kZelPropertyHighlight, kZelPropertyLevelRecord});
  ResetRange(layer, prop::LooksetContrast, prop::SharpnessThreshold);
}

}  // namespace zel
