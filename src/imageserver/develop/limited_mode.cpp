// What limited mode and a look from the camera's own tables take out of the settings of one layer.
#include "imageserver/develop/develop_parameters.h"

namespace zel {
namespace {

void Reset(CZelPropertyContainer& layer, std::initializer_list<ZelPropertyID> ids) {
  for (const ZelPropertyID id : ids) layer.ResetIfHeld(id);
}

// Goes by number with both ends included, so a property whose id is numbered between them is reset
// too. Nothing happens when `first` is above `last`.
void ResetRange(CZelPropertyContainer& layer, ZelPropertyID first, ZelPropertyID last) {
  for (uint32_t id = first; id <= last; ++id) layer.ResetIfHeld(static_cast<ZelPropertyID>(id));
}

}  // namespace

// Changes the layer in place. The edits before the `withCurves` test go in either case; hue,
// saturation, the curve set and the colour adjustments go only with it.
void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool withCurves, uint32_t modelIndex) {
  constexpr uint32_t kFirstWithAllCorrections = 103;
  layer.SetStateIfHeld(prop::ColorMoireReduction, 0);
  layer.SetIfHeld(prop::ToneCurveRow, 0);
  layer.SetIfHeld(prop::LinearTone, 0);
  layer.SetStateIfHeld(prop::DiffractionCorrection, 0);
  layer.SetStateIfHeld(prop::RestorationAmount, 0);
  layer.SetIfHeld(prop::PurpleFringeCorrection, 0);
  // Index 102 loses HDR mode and distortion correction here, while 103 keeps both, though
  // `withCurves` still sets HDR mode to 0 further down.
  if (modelIndex < kFirstWithAllCorrections) {
    layer.SetIfHeld(prop::HDRMode, 0);
    layer.SetStateIfHeld(prop::DistortionCorrection, 0);
  }
  Reset(layer, {kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory, kZelPropertyDustDeleteActive,
                kZelPropertyDustDeleteHistory, kZelPropertyPartAdjustmentState, kZelPropertyUseLiraReference,
                kZelPropertyShotSetting});
  ResetRange(layer, kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory6);
  if (!withCurves) return;
  layer.SetIfHeld(prop::HDRMode, 0);
  Reset(layer, {kZelPropertyHueRotation, kZelPropertySaturation, kZelPropertyToneCurveSet});
  ResetRange(layer, kZelPropertyColorAdjustRed, kZelPropertyColorAdjustMagenta);
}

void ResetFeatureC4Settings(CZelPropertyContainer& layer) {
  Reset(layer, {kZelPropertyUseGamutTable, kZelPropertyGamutColorSpace, kZelPropertyGamutValue1,
                kZelPropertyGamutValue2, kZelPropertyGamutValue3, kZelPropertyGamutMatrixCode});
}

// Linear tone is reset here, whereas ResetEditsForDevelopMode writes 0 to it.
void ResetPresetSettings(CZelPropertyContainer& layer) {
  ResetRange(layer, prop::PresetBlockAsShot, prop::PresetBlockCustom);
  Reset(layer, {kZelPropertyLooksetID, kZelPropertyPresetBlockFine, kZelPropertyLinearTone, kZelPropertyOutputSharpness,
                kZelPropertyShadow, kZelPropertyHighlight, kZelPropertyLevelRecord});
  // A new property numbered between these two ids would be reset along with the preset's settings.
  ResetRange(layer, prop::LooksetContrast, prop::SharpnessThreshold);
}

}  // namespace zel
