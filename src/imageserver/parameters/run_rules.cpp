#include "imageserver/parameters/run_rules.h"

#include <cmath>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/request_names.h"
#include "colour/looks/lookset_id.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/lens_state.h"

namespace zel {
namespace {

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
  void ApplyLevels(const ZelPresetLevels& ofLookset);
  void ApplySharpness();
  void ApplyHeif();
  void ApplyHDRMode();
  void ApplyHighlightRange();
  void ApplyComposite();
  void ApplyExposure();
  void ApplyLensRestoration(bool isPossible);
  void ApplyLiraReference();
  void ApplyLinearTone(bool hasLookAsShot);
  void ApplyRawSize();
  void ApplyColourSpace();
  uint32_t OfferedColourSpace(uint32_t wanted) const;

  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value) {
    run_.SetIfHeld(property, value);
  }
  // The value is written too, as a layer covers those below it only with a value.
  template <class T>
  void SetWithState(Property<T> property, const std::type_identity_t<T>& value, uint32_t state) {
    run_.SetIfHeld(property, value);
    run_.SetStateIfHeld(property.id, state);
  }
  template <class T>
  void SwitchOff(Property<T> property) {
    if (T value{}; run_.Get(property, &value) == kZelError_None) SetWithState(property, value, 0);
  }

  PhotoState& photo_;
  const ZelDevelopRequest& request_;
  CZelPropertyServer& run_;
  const kZelProcessSequenceType sequence_ = run_.values.sequenceType;  // as run: a click runs as another kind of work
  const bool isDoubleExposure_ = sequence_ == kZelProcessSequenceType_ExpComposite;
  const uint32_t model_ = run_.GetOr(prop::ModelID, 0), index_ = GetModelIndex(model_);
  const bool embedded_ = ZelIsEmbeddedImageSource(run_.values.imageSource);  // a picture that lies ready in the file
  const bool raw_ = photo_.facts.isRaw() && !embedded_;                      // RAW data are developed
  const bool limited_ = IsLimitedModeSet(photo_.modes);    // for pictures it counts with every kind of file
  const bool wasHDR_ = run_.GetOr(prop::HDRMode, 0) != 0;  // before these rules
  // Shot for the camera's own colour tables; and developed with them, as only limited mode does.
  const bool gamutShot_ = run_.GetOr(prop::AsShotUseGamutTable, 0) != 0;
  const bool usesGamutTable_ = limited_ && gamutShot_ && run_.GetOr(prop::UseGamutTable, 0) != 0;
};

void RunRules::Apply() {
  // Each rule goes on from what those before it made of the run: limited mode can take HDR mode out, the Lookset brings
  // the levels, and the exposure scales them once they are final. Two rules ask the photo's own settings instead.
  const ZelLayers layers = LayersOf(photo_, request_);
  CZelCombinedRecipe asSet(layers.memory, layers.file, layers.atCapture, nullptr, nullptr);
  ApplyPackage();
  ApplyCloudMode();
  ApplyLimitedMode();
  ApplyClick();
  ApplyLookset();
  ApplySharpness();
  ApplyHeif();
  ApplyHDRMode();
  ApplyHighlightRange();
  ApplyComposite();
  ApplyExposure();
  ApplyLensRestoration(ZelIsCVXEnabled(asSet, *photo_.parse));
  ApplyLiraReference();
  ApplyLinearTone(IsAsShotPresetSelected(photo_.facts, asSet));
  ApplyRawSize();
  ApplyColourSpace();
}

// The planes of samples in a package are for the full demosaicing, which joins them with the mosaic. For that the
// mosaic needs its full size and the white balance that the planes were made with. All other work goes without them.
void RunRules::ApplyPackage() {
  const bool hasPlanes = run_.GetOr(prop::PackageBlockLength, 0) != 0;
  const bool endsWithMosaic =
      sequence_ == kZelProcessSequenceType_Decode || sequence_ == kZelProcessSequenceType_CVX || request_.isForCloud();
  const bool isFullyDemosaiced = !endsWithMosaic && run_.values.developQuality != kFastQuality;
  const bool isFullSize = run_.values.imageSource == kZelImageSrc_FullView &&
                          run_.values.ratio == kZelProcessRatio_Full && run_.GetOr(prop::RawSizeCode, 1) == 1;
  const bool getsWhiteBalance = !IsInfraredShot(run_);
  if (!hasPlanes || !isFullyDemosaiced || !isFullSize || !getsWhiteBalance) SwitchOff(prop::PackagePlanes);
}

// Pictures for the cloud have a white balance of their own, and the lens keeps its vignetting.
void RunRules::ApplyCloudMode() {
  if (!request_.isForCloud()) return;
  Set(prop::WhiteBalanceMode, kZelWhiteBalance_SecondAuto);
  Set(prop::TintShift, 0.0);
  Set(prop::TemperatureShift, 0.0);
  SetWithState(prop::VignettingCorrection, 0.0, 0);
}

void RunRules::ApplyLimitedMode() {
  if (!limited_) return;
  const ZelLayers layers = run_.layers();
  HideEditsInRun(layers, {gamutShot_, usesGamutTable_, index_});
  // HDR mode has levels of its own, and may just have been taken out.
  const bool hdr = run_.GetOr(prop::HDRMode, 0) != 0;
  constexpr int32_t kWhiteOf12Bits = 4095;
  layers.parse->SetIfHeld(prop::WhiteLevel,
                          run_.GetOr(hdr ? prop::HDRWhiteLevel : prop::StandardWhiteLevel, kWhiteOf12Bits));
  layers.parse->SetIfHeld(prop::ClipLevel,
                          run_.GetOr(hdr ? prop::HDRClipLevel : prop::StandardClipLevel, kWhiteOf12Bits));
}

// Colours are clicked on a picture without the curves and colours of the host.
void RunRules::ApplyClick() {
  CZelPropertyContainer* captured = run_.layers().atCapture;
  if (request_.sequence != kZelProcessSequenceType_RGBClick || !captured) return;
  for (const ZelPropertyID id : kCurvesAndColours)
    if (captured->HasValue(id)) captured->CopyIfHeld(*run_.layers().memory, id);
}

// The Lookset in use hands its settings over to those that the steps read.
void RunRules::ApplyLookset() {
  const uint32_t chosen = run_.GetOr(prop::LooksetID, kNoLookset);
  const bool lacks135 = chosen == kLookset135 && !photo_.facts.offersLookset135;
  const bool isUnknown = photo_.facts.isRaw() && ZelLooksetPropertyId(chosen) == 0;
  const uint32_t lookset = lacks135 ? uint32_t{kLooksetStandard} : isUnknown ? uint32_t{kLooksetAsShot} : chosen;
  if (lookset != chosen) Set(prop::LooksetID, lookset);

  ZelPresetBlock block;
  if (!ReadPresetBlock(run_, ZelLooksetPropertyId(lookset), &block)) return;
  ZelApplyPresetBlockToRecipe(*run_.layers().memory, block);
  // Limited mode may have taken HDR mode out. Its levels, which end lower, go too; ordinary ones of the host stay.
  if (wasHDR_ && run_.GetOr(prop::HDRMode, 0) == 0) {
    const ZelPresetLevels ordinary = OrdinaryLevels(photo_, run_);
    const bool areOfHDRMode = block.levels.outputHigh != ordinary.outputHigh;
    if (areOfHDRMode) block.levels = ordinary;
  }
  ApplyLevels(block.levels);
}

void RunRules::ApplyLevels(const ZelPresetLevels& ofLookset) {
  ZelLevelRecord record{};
  run_.ReadRecord(prop::LevelRecord, &record);
  record.levels = ofLookset;
  record.levels.bitDepth = PlainBitDepth(ofLookset.bitDepth);
  run_.SetIfHeld(prop::RunLevelRecord, record);
  if (run_.GetOr(prop::HDRMode, 0) != 0) {
    // Steps for the range of HDR output read RunLevelRecord; all others work on the full range.
    record.levels.outputLow = kZelDefaultPresetLevels.outputLow;
    record.levels.outputHigh = kZelDefaultPresetLevels.outputHigh;
  }
  run_.SetIfHeld(prop::LevelRecord, record);
}

// Sharpening of RAW data that is switched off gets the strength 0 instead: a mode that is off would have the finished
// picture sharpened.
void RunRules::ApplySharpness() {
  const bool isOff = run_.StateOf(prop::SharpnessMode) == 0;
  if (!raw_ || !isOff || run_.GetOr(prop::SharpnessMode, 0) != kSharpenRawData) return;
  SetWithState(prop::SharpnessMode, kSharpenRawData, 1);
  Set(prop::SharpnessStrength, 0.0);
}

void RunRules::ApplyHeif() {
  if (photo_.facts.fileKind != kZelFileKind_HEIF) return;
  Set(prop::HDRMode, 1);
  Set(prop::ColorSpace, kZelColorSpace_sRGB);
}

// HDR mode always starts from sRGB, of which it makes the colours of BT.2020. It has no row of curves, automatic
// brightness or moire reduction. For the standard look of older cameras the library can be set to keep the last two.
void RunRules::ApplyHDRMode() {
  if (!raw_ || run_.GetOr(prop::HDRMode, 0) == 0) return;
  Set(prop::ColorSpace, kZelColorSpace_sRGB);
  Set(prop::ToneCurveRow, 0);
  const bool keepsCorrections = index_ < 100 && LooksetInUse(run_) == kLooksetStandard &&
                                photo_.parse->GetOr(prop::CachedKeepCorrectionsInHDR, 0) == 1;
  if (keepsCorrections) return;
  SwitchOff(prop::AutoBrightness);
  SwitchOff(prop::ColorMoireReduction);
}

void RunRules::ApplyHighlightRange() {
  if (!raw_) return;
  if (ZelIsFastPreviewFirstLevel(sequence_, request_.level)) {
    // The tone of the Lookset comes later, with the second level of the preview, and needs all highlights. So white is
    // the highest value there is, or for older cameras that of the shot, which an extended highlight range has raised.
    ZelLevelRecord record{};
    record.levels = kZelDefaultPresetLevels;
    constexpr double kHighestWhite = 65532;
    record.levels.white = index_ < 92 ? run_.GetOr(prop::ModelLevelRecord, record).levels.white : kHighestWhite;
    run_.SetIfHeld(prop::LevelRecord, record);
  }
  // How strongly highlights are brought back depends on the white level, but not in double exposures of cameras with
  // ids of the compact family.
  const bool hasCompactId = !ZelIsHighBitSystemCameraModel(model_);
  Set(prop::RunScalesHighlightRamps, !(isDoubleExposure_ && hasCompactId));
}

// The first level of a composite develops its shots, the later one what was merged from them.
void RunRules::ApplyComposite() {
  if (!request_.isComposite()) return;
  const bool merged = request_.isOfMergedPicture();
  // Exposure counts once: for the shots of a double exposure, and for the merged picture in HDR.
  const bool takesExposure = isDoubleExposure_ ? !merged : merged;
  if (!takesExposure) Set(prop::ExposureCompensation, 0.0);
  // Automatic brightness is for the shots. Of recent cameras only the newest have it, and only in double exposures.
  const bool brightensShots = !raw_ || !IsRecentModel(model_) || (isDoubleExposure_ && ZelIsGen100GroupModel(model_));
  if (merged || !brightensShots) SwitchOff(prop::AutoBrightness);
}

// The exposure moves into the levels, by which the tone tables are made, and ExposureCompensation becomes 0. It stays
// for the steps to read where these tables are not used: with the camera's own colour tables, in double exposures, and
// where the white balance is all that counts.
void RunRules::ApplyExposure() {
  const double given = run_.GetOr(prop::ExposureCompensation, 0.0), wanted = std::isfinite(given) ? given : 0;
  Set(prop::RunExposure, wanted);
  if (usesGamutTable_) return;
  // Without the tables that it was shot for, hosts expect a photo a stop brighter. A double exposure got that stop
  // before it was merged.
  const bool getsStop = gamutShot_ && !(isDoubleExposure_ && request_.isOfMergedPicture());
  const double exposure = getsStop ? wanted + 1 : wanted;
  if (getsStop) Set(prop::ExposureCompensation, exposure);
  if (isDoubleExposure_ || run_.GetOr(prop::WhiteBalanceOnly, 0) != 0) return;

  Set(prop::ExposureCompensation, 0.0);
  ZelLevelRecord record{};
  if (exposure == 0 || !run_.ReadRecord(prop::LevelRecord, &record)) return;
  const double gain = std::exp2(-exposure);
  record.levels.black *= gain;
  record.levels.white *= gain;
  record.levels.middle *= gain;
  run_.SetIfHeld(prop::LevelRecord, record);
}

// Restoration takes the place of two other corrections of the lens.
void RunRules::ApplyLensRestoration(bool isPossible) {
  if (!run_.IsOn(prop::RestorationAmount)) return;
  if (isPossible) {
    SwitchOff(prop::ChromaticAberrationCorrection);
    SwitchOff(prop::DiffractionCorrection);
  } else if (!ZelIsLensDebuggingOn()) {  // debugging tries it on every file
    SwitchOff(prop::RestorationAmount);
  }
}

void RunRules::ApplyLiraReference() {
  if (run_.StateOf(prop::AutoBrightness) == 0 || !HasLiraReference(run_)) Set(prop::UseLiraReference, 0);
}

void RunRules::ApplyLinearTone(bool hasLookAsShot) {
  if (hasLookAsShot) Set(prop::LinearTone, 0);  // that look has tone tables of the camera
  const uint32_t linear = run_.GetOr(prop::LinearTone, 0);
  photo_.process->SetRawStageSetting(linear);
  if (linear == 1)
    for (const Property<double> property : {prop::LooksetContrast, prop::Shadow, prop::Highlight}) Set(property, 0.0);
  const bool rangeReplacesBrightness =
      photo_.facts.isRaw() && photo_.facts.highlightRange && HighlightRangeReplacesAutoBrightness(model_);
  if (linear == 1 || rangeReplacesBrightness) SwitchOff(prop::AutoBrightness);
}

void RunRules::ApplyRawSize() {
  if (IsAtReducedRawSize(photo_.facts)) SwitchOff(prop::RestorationAmount);
  // The size that the parse data stand at, whatever a recipe for this request alone says.
  const uint32_t size = SupportsReducedRawSizes(photo_.facts) ? std::max(photo_.facts.rawSizeCode, 1u) : 1;
  Set(prop::RawSizeCode, size);
  if (raw_ && size != 1) Check(run_.processData()->Set(prop::RunRawSizeScale, ZelGetRawSizeScale256(size)));
}

void RunRules::ApplyColourSpace() {
  constexpr uint32_t kOfFile = 0;
  const uint32_t chosen = run_.GetOr(prop::ColorSpace, kNoValue);
  const uint32_t finished = chosen == kOfFile ? run_.parseData()->GetOr(prop::ColorSpace, kOfFile) : chosen;
  const uint32_t developed = embedded_ ? finished : OfferedColourSpace(finished);
  Set(prop::RunColorSpace, static_cast<int32_t>(finished));
  if (chosen == kOfFile || !embedded_) Set(prop::ColorSpace, developed);
  photo_.process->SetColorSpace(developed);
  run_.processData()->SetColorSpace(developed);
}

// Photos are developed in sRGB or, for all other spaces, in Adobe RGB. Not every camera has tables for both.
uint32_t RunRules::OfferedColourSpace(uint32_t wanted) const {
  bool offersAdobeRGB = true, offersSRGB = true;
  if (raw_) {
    if (ZelIsEarlyGenerationModel(model_)) {
      offersSRGB = run_.GetOr(prop::LooksetID, kNoLookset) == kLooksetFine;
    } else if (IsEarlyCompactModel(model_)) {
      offersAdobeRGB = LooksetInUse(run_) == kLooksetStandard;
    } else {
      offersAdobeRGB =
          ZelIsHighBitSystemCameraModel(model_) || (IsRecentModel(model_) && ZelIsSystemCameraModel(model_));
    }
  }
  const bool takesSRGB = !offersAdobeRGB || (offersSRGB && wanted == kZelColorSpace_sRGB);
  return takesSRGB ? kZelColorSpace_sRGB : kZelColorSpace_AdobeRGB;
}

}  // namespace

void ApplyRunRules(PhotoState& photo, const ZelDevelopRequest& request, CZelPropertyServer& run) {
  RunRules(photo, request, run).Apply();
}

}  // namespace zel
