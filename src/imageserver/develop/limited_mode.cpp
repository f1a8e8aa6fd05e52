// What limited mode and a look from the camera's own tables take out of the settings of one layer.
#include "imageserver/develop/develop_parameters.h"

namespace zel {
namespace {

void Reset(CZelPropertyContainer& layer, std::initializer_list<ZelPropertyID> ids) {
  for (const ZelPropertyID id : ids) (void)layer.ResetProperty(id);
}

void ResetRange(CZelPropertyContainer& layer, ZelPropertyID first, ZelPropertyID last) {
  for (uint32_t id = first; id <= last; ++id) (void)layer.ResetProperty(static_cast<ZelPropertyID>(id));
}

}  // namespace

void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool withCurves, uint32_t modelIndex) {
  constexpr uint32_t kFirstWithAllCorrections = 103;
  (void)layer.SetPropertyState(kZelPropertyColorMoireReduction, 0);
  (void)layer.Set(prop::ToneCurveRow, 0);
  (void)layer.Set(prop::LinearTone, 0);
  (void)layer.SetPropertyState(kZelPropertyDiffractionCorrection, 0);
  (void)layer.SetPropertyState(kZelPropertyRestorationAmount, 0);
  (void)layer.Set(prop::PurpleFringeCorrection, 0);
  if (modelIndex < kFirstWithAllCorrections) {
    (void)layer.Set(prop::HDRMode, 0);
    (void)layer.SetPropertyState(kZelPropertyDistortionCorrection, 0);
  }
  Reset(layer, {kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory, kZelPropertyDustDeleteActive,
                kZelPropertyDustDeleteHistory, kZelPropertyPartAdjustmentState, kZelPropertyUseLiraReference,
                kZelPropertyShotSetting});
  ResetRange(layer, kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory6);
  if (!withCurves) return;
  (void)layer.Set(prop::HDRMode, 0);
  Reset(layer, {kZelPropertyHueRotation, kZelPropertySaturation, kZelPropertyToneCurveSet});
  ResetRange(layer, kZelPropertyColorAdjustRed, kZelPropertyColorAdjustMagenta);
}

void ResetFeatureC4Settings(CZelPropertyContainer& layer) {
  Reset(layer, {kZelPropertyUseGamutTable, kZelPropertyGamutColorSpace, kZelPropertyGamutValue1,
                kZelPropertyGamutValue2, kZelPropertyGamutValue3, kZelPropertyGamutMatrixCode});
}

void ResetPresetSettings(CZelPropertyContainer& layer) {
  ResetRange(layer, kZelPropertyPresetBlockAsShot, kZelPropertyPresetBlockCustom);
  Reset(layer, {kZelPropertyLooksetID, kZelPropertyPresetBlockFine, kZelPropertyLinearTone, kZelPropertyOutputSharpness,
                kZelPropertyShadow, kZelPropertyHighlight, kZelPropertyLevelRecord});
  ResetRange(layer, kZelPropertyLooksetContrast, kZelPropertySharpnessThreshold);
}

}  // namespace zel
