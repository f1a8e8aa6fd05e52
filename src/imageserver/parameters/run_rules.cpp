#include "imageserver/parameters/run_rules.h"

#include <cmath>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/request_names.h"
#include "colour/curves/curve_records.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/lens_state.h"

namespace zel {
namespace {

bool ZelAllowsWideColourSpaceModel(uint32_t model) {
  return ZelIsHighBitSystemCameraModel(model) || (IsRecentModel(model) && ZelIsSystemCameraModel(model));
}

class RunRules {
 public:
  RunRules(PhotoState& photo, const ZelDevelopRequest& request, CZelPropertyServer& run)
      : photo_(photo), request_(request), run_(run) {}
  void Apply();

 private:
  void ApplyPackage();
  void ApplyCloudMode();
  void ApplyLimitedMode();
  void ApplyClick();
  void ApplyLookset();
  void ApplyHeif();
  void ApplyModelRules();
  void ApplyExposure();
  void ApplyLensRestoration(bool enabled);
  void ApplyLiraReference();
  void ApplyLinearTone(bool asShotSelected);
  void ApplyRawSize();
  void ApplyColourSpace();

  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value) {
    run_.SetIfHeld(property, value);
  }
  // A setting that is off, whatever the layers say.
  template <class T>
  void SetOff(Property<T> property, const std::type_identity_t<T>& value) {
    run_.SetIfHeld(property, value);
    run_.SetStateIfHeld(property.id, 0);
  }
  // Switches a setting off and keeps its value. That is written too, as a layer covers those below it only with a
  // value.
  template <class T>
  void SwitchOff(Property<T> property) {
    T value{};
    if (run_.Get(property, &value) == kZelError_None) SetOff(property, value);
  }
  void SwitchOffAutoBrightness() { SetOff(prop::AutoBrightness, kNoValue); }
  // "As shot" as the file recorded it.
  uint32_t RecordedLookset(uint32_t lookset) const {
    if (lookset == kLooksetAsShot) run_.ReadIfPresent(prop::LooksetID.System(), &lookset);
    return lookset;
  }

  PhotoState& photo_;
  const ZelDevelopRequest& request_;
  CZelPropertyServer& run_;
  const kZelProcessSequenceType sequence_ = run_.values.sequenceType;
  const uint32_t model_ = run_.GetOr(prop::ModelID, 0), index_ = GetModelIndex(model_);
  const bool embedded_ = ZelIsEmbeddedImageSource(run_.values.imageSource);  // a picture that lies ready in the file
  const bool raw_ = photo_.facts.isRaw() && !embedded_;                      // RAW data are developed
  uint32_t lookset_ = kNoLookset;
  bool gamutShot_ = false;   // shot for the camera's own colour tables
  bool gamutTable_ = false;  // and developed with them, as only limited mode does
};

// The planes at the end of a package count only where a balanced mosaic reaches the full demosaicing at its own size:
// that is where their balance is taken off again.
void RunRules::ApplyPackage() {
  if (run_.StateOf(prop::PackagePlanes) == 0) return;
  const bool usable = !request_.isForCloud() && run_.GetOr(prop::PackageBlockLength, 0) != 0 &&
                      run_.values.ratio == kZelProcessRatio_Full && run_.values.imageSource == kZelImageSrc_FullView &&
                      sequence_ != kZelProcessSequenceType_Decode && sequence_ != kZelProcessSequenceType_CVX &&
                      run_.values.developQuality != kFastQuality && run_.GetOr(prop::RawSizeCode, 1) == 1 &&
                      !IsInfraredShot(run_);
  if (!usable) SetOff(prop::PackagePlanes, 0.0);
}

void RunRules::ApplyCloudMode() {
  if (!request_.isForCloud()) return;
  Set(prop::WhiteBalanceMode, kZelWhiteBalance_SecondAuto);
  Set(prop::TintShift, 0.0);
  Set(prop::TemperatureShift, 0.0);
  SetOff(prop::VignettingCorrection, 0.0);
}

void RunRules::ApplyLimitedMode() {
  const bool limited = IsLimitedModeSet(photo_.modes);
  gamutShot_ = run_.GetOr(prop::AsShotUseGamutTable, 0) != 0;
  gamutTable_ = limited && gamutShot_ && run_.GetOr(prop::UseGamutTable, 0) != 0;
  if (!limited) return;
  const ZelLayers layers = run_.layers();
  for (CZelPropertyContainer* layer : {layers.memory, layers.file, layers.atCapture})
    if (layer) ResetEditsForDevelopMode(*layer, gamutTable_, index_);
  for (CZelPropertyContainer* layer : {layers.memory, layers.file}) {
    if (!layer) continue;
    if (!gamutShot_) ResetGamutTableSettings(*layer);
    if (gamutTable_) ResetPresetSettings(*layer);
  }
  const bool hdr = run_.GetOr(prop::HDRMode, 0) != 0;
  const Property<int32_t> white = hdr ? prop::HDRWhiteLevel : prop::StandardWhiteLevel;
  const Property<int32_t> clip = hdr ? prop::HDRClipLevel : prop::StandardClipLevel;
  constexpr int32_t kWhiteOf12Bits = 4095;
  layers.parse->SetIfHeld(prop::WhiteLevel, run_.GetOr(white, kWhiteOf12Bits));
  layers.parse->SetIfHeld(prop::ClipLevel, run_.GetOr(clip, kWhiteOf12Bits));
}

// Colours are clicked on a picture without the curves and colours of the host. Its first level is an ordinary preview.
void RunRules::ApplyClick() {
  CZelPropertyContainer* captured = run_.layers().atCapture;
  if (request_.sequence != kZelProcessSequenceType_RGBClick || request_.level == kZelProcessLV_1st || !captured) return;
  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  captured->ReadIfPresent(prop::ToneCurveSet, &curves);
  run_.SetIfHeld(prop::ToneCurveSet, curves);
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_ColorAdjustment>)
    if (captured->HasValue(id)) captured->CopyIfHeld(*run_.layers().memory, id);
}

// The preset in use hands its settings over to those that the steps read.
void RunRules::ApplyLookset() {
  lookset_ = run_.GetOr(prop::LooksetID, kNoLookset);
  if (!photo_.facts.offersLookset135 && lookset_ == kLookset135) {
    lookset_ = kLooksetStandard;
    Set(prop::LooksetID, lookset_);
  }
  if (photo_.facts.isRaw() && ZelLooksetPropertyId(lookset_) == 0) {  // a number that is no Lookset
    lookset_ = kLooksetAsShot;
    Set(prop::LooksetID, lookset_);
  }
  ZelPresetBlock block{};
  block.levels = kZelDefaultPresetLevels;
  const ZelPropertyID place = ZelLooksetPropertyId(lookset_);
  if (place != 0 && run_.ReadRecord(place, &block)) {
    ZelLevelRecord levels{};
    run_.ReadRecord(prop::LevelRecord, &levels);
    ZelApplyPresetBlockToRecipe(*run_.layers().memory, block);
    levels.levels = block.levels;
    levels.levels.bitDepth = PlainBitDepth(block.levels.bitDepth);
    run_.SetIfHeld(prop::RunLevelRecord, levels);
    if (run_.GetOr(prop::HDRMode, 0) != 0) {
      levels.levels.level4 = kZelDefaultPresetLevels.level4;
      levels.levels.level5 = kZelDefaultPresetLevels.level5;
      Set(prop::ColorSpace, kZelColorSpace_sRGB);
    }
    run_.SetIfHeld(prop::LevelRecord, levels);
  }
  // Switched off, it would stand for the sharpening of the finished picture.
  if (raw_ && run_.GetOr(prop::SharpnessMode, 0) == kSharpenRawData && run_.StateOf(prop::SharpnessMode) == 0) {
    Set(prop::SharpnessMode, kSharpenRawData);
    run_.SetStateIfHeld(prop::SharpnessMode, 1);
    Set(prop::SharpnessStrength, 0.0);
  }
}

void RunRules::ApplyHeif() {
  if (photo_.facts.fileKind != kZelFileKind_HEIF) return;
  Set(prop::HDRMode, 1);
  Set(prop::ColorSpace, kZelColorSpace_sRGB);
}

void RunRules::ApplyModelRules() {
  if (raw_) {
    if (run_.GetOr(prop::HDRMode, 0) != 0) {
      const bool keepsCorrections = index_ < 100 && RecordedLookset(lookset_) == kLooksetStandard &&
                                    photo_.parse->GetOr(prop::CachedKeepCorrectionsInHDR, 0) == 1;
      if (!keepsCorrections) {
        SwitchOffAutoBrightness();
        SwitchOff(prop::ColorMoireReduction);
        if (index_ >= 100) Set(prop::ToneCurveRow, 0);
      }
    }
    const bool scalesRamps = !HasPlainHighlights(model_) && (ZelIsHighBitSystemCameraModel(model_) ||
                                                             sequence_ != kZelProcessSequenceType_ExpComposite);
    if (ZelIsFastPreviewSequence(sequence_) && request_.level == kZelProcessLV_1st) {
      // It does not have the levels of the Lookset yet, but a white that cuts no highlights off.
      ZelLevelRecord levels{};
      levels.levels = kZelDefaultPresetLevels;
      const bool older = index_ < 92;
      // Above the white of other shots lies what an extended highlight range holds.
      levels.levels.white = older ? run_.GetOr(prop::ModelLevelRecord, levels).levels.white : 65532.0;
      if (older || scalesRamps) run_.SetIfHeld(prop::LevelRecord, levels);
    }
    Set(prop::RunScalesHighlightRamps, scalesRamps);
  }
  // Exposure counts in one of the two levels of a composite: in the first of a double exposure, in the second of an HDR
  // picture.
  const bool first = request_.level == kZelProcessLV_1st;
  if (sequence_ == kZelProcessSequenceType_ExpComposite) {
    if (!first) Set(prop::ExposureCompensation, 0.0);
    if (!first || (raw_ && IsRecentModel(model_) && !ZelIsGen100GroupModel(model_))) SwitchOff(prop::AutoBrightness);
  } else if (sequence_ == kZelProcessSequenceType_HDRComposite) {
    if (first) Set(prop::ExposureCompensation, 0.0);
    if (!first || (raw_ && IsRecentModel(model_))) SwitchOffAutoBrightness();
  }
}

// Exposure becomes a matter of levels: steps know no exposure.
void RunRules::ApplyExposure() {
  double exposure = run_.GetOr(prop::ExposureCompensation, 0.0);
  if (!std::isfinite(exposure)) exposure = 0;
  const bool whiteBalanceOnly = run_.GetOr(prop::WhiteBalanceOnly, 0) != 0;
  Set(prop::RunExposure, exposure);
  if (gamutTable_) return;
  const bool composite = sequence_ == kZelProcessSequenceType_ExpComposite;
  // Without the tables that it was shot for, hosts expect a photo a stop brighter.
  if (gamutShot_ && (!composite || request_.level == kZelProcessLV_1st))
    Set(prop::ExposureCompensation, exposure += 1.0);
  if (composite || whiteBalanceOnly) return;
  Set(prop::ExposureCompensation, 0.0);
  ZelLevelRecord record{};
  if (exposure == 0 || !run_.ReadRecord(prop::LevelRecord, &record)) return;
  const double gain = std::exp2(-exposure);
  record.levels.level1 *= gain;
  record.levels.white *= gain;
  record.levels.middle *= gain;
  run_.SetIfHeld(prop::LevelRecord, record);
}

void RunRules::ApplyLensRestoration(bool enabled) {
  if (run_.StateOf(prop::RestorationAmount) == 1) {
    if (enabled) {
      SwitchOff(prop::ChromaticAberrationCorrection);
      SetOff(prop::DiffractionCorrection, 0);
    } else {
      SwitchOff(prop::RestorationAmount);
      if (ZelIsLensDebuggingOn()) run_.SetStateIfHeld(prop::RestorationAmount, 1);
    }
  }
}

void RunRules::ApplyLiraReference() {
  if (run_.StateOf(prop::AutoBrightness) == 0 || !HasLiraReference(run_)) SetOff(prop::UseLiraReference, 0);
}

void RunRules::ApplyLinearTone(bool asShotSelected) {
  uint32_t linear = run_.GetOr(prop::LinearTone, 0);
  if (photo_.facts.asShotPreset && asShotSelected) Set(prop::LinearTone, linear = 0);
  photo_.process->SetRawStageSetting(linear);
  if (linear == 1) {
    for (const Property<double> property : {prop::LooksetContrast, prop::Shadow, prop::Highlight}) Set(property, 0.0);
    SwitchOffAutoBrightness();
  }
  if (photo_.facts.isRaw() && photo_.facts.highlightRange && HighlightRangeReplacesAutoBrightness(model_))
    SwitchOffAutoBrightness();
}

void RunRules::ApplyRawSize() {
  if (IsAtReducedRawSize(photo_.facts)) SetOff(prop::RestorationAmount, 0.0);
  // The size that the parse data stand at, whatever a recipe for this request alone says.
  const uint32_t size = SupportsReducedRawSizes(photo_.facts) ? std::max(photo_.facts.rawSizeCode, 1u) : 1;
  Set(prop::RawSizeCode, size);
  if (raw_ && photo_.facts.fileKind == kZelFileKind_OR3 && size != 1)
    Check(run_.processData()->Set(prop::RunRawSizeScale, ZelGetRawSizeScale256(size)));
}

void RunRules::ApplyColourSpace() {
  if (run_.GetOr(prop::ColorSpace, kNoValue) == 0) Set(prop::ColorSpace, run_.parseData()->GetOr(prop::ColorSpace, 0));
  uint32_t space = run_.GetOr(prop::ColorSpace, kNoValue);
  Set(prop::RunColorSpace, static_cast<int32_t>(space));
  bool offersWide = true, offersSRGB = true;
  if (raw_) {
    if (ZelIsEarlyGenerationModel(model_)) {
      offersSRGB = lookset_ == kLooksetFine;
    } else if (IsEarlyCompactModel(model_)) {
      offersWide = RecordedLookset(lookset_) == kLooksetStandard;
    } else {
      offersWide = ZelAllowsWideColourSpaceModel(model_);
    }
  }
  if (!embedded_) {
    if (!offersWide) {
      Set(prop::ColorSpace, space = kZelColorSpace_sRGB);
    } else if (!offersSRGB || space != kZelColorSpace_sRGB) {
      Set(prop::ColorSpace, space = kZelColorSpace_AdobeRGB);
    }
  }
  photo_.process->SetColorSpace(space);
  run_.processData()->SetColorSpace(space);
}

void RunRules::Apply() {
  const ZelLayers layers = LayersOf(photo_, request_);
  CZelCombinedRecipe asSet(layers.memory, layers.file, layers.atCapture, nullptr, nullptr);
  ApplyPackage();
  ApplyCloudMode();
  ApplyLimitedMode();
  ApplyClick();
  ApplyLookset();
  ApplyHeif();
  ApplyModelRules();
  ApplyExposure();
  ApplyLensRestoration(ZelIsCVXEnabled(asSet, *photo_.parse));
  ApplyLiraReference();
  ApplyLinearTone(asSet.GetOr(prop::LooksetID, kNoLookset) == kLooksetAsShot);
  ApplyRawSize();
  ApplyColourSpace();
}

}  // namespace

void ApplyRunRules(PhotoState& photo, const ZelDevelopRequest& request, CZelPropertyServer& run) {
  RunRules(photo, request, run).Apply();
}

}  // namespace zel
