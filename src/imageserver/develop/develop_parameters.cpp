/*
 * Turns a request to develop and the layered recipes of a photo into the property server that one
 * run reads. Under the photo's lock the builder picks the layers, makes the run on top of them,
 * and then lets one step after the other overwrite settings in the run. Later steps read what
 * earlier ones wrote, so their order is part of the result. Most steps leave the recipes alone,
 * but clearing level marks, the limited mode and the preparation of tables change shared data as
 * well. At the end, tables and caches are exchanged with the process data that the photo keeps
 * between requests.
 */
#include "imageserver/develop/develop_parameters.h"

#include <array>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "colour/curves/curve_records.h"
#include "imageserver/develop/pipeline_runner.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/open/vignetting_dump.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/memory_recipe.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"
#include "run/lens_state.h"
#include "run/request_settings.h"
#include "run/tables/preparation.h"

namespace zel {
namespace {

// Stands for a missing Lookset or colour space, and is also the value that auto brightness gets
// when it is switched off.
constexpr uint32_t kNone = 0xFFFFFFFF;

// Levels of pasted records can still carry marks. Whatever is no bit depth counts as the usual one.
double PlainBitDepth(double bitDepth) {
  // Written as a negation so that NaN, which fails both comparisons, ends up here together with
  // negative numbers and those from 2^31 on.
  if (!(bitDepth >= 0 && bitDepth < 2147483648.0)) return 14.0;
  // The marks sit inside the number itself, and a record can carry both, so they are taken off one
  // after the other.
  const double plain =
      ZelClearBitDepthFlag(ZelClearBitDepthFlag(bitDepth, kZelLevelsToReplace), kZelLevelsOfOtherPhoto);
  // Where nothing but marks was stored, 0 remains, and that is no bit depth either.
  return ToInt(plain) == 0 ? 14.0 : plain;
}

// Works on the layer itself, not on a copy. Two places are covered: the level record, and the
// preset block of the Lookset that this same recipe names. Blocks of other Looksets keep their
// marks; ApplyLookset therefore clears the bit depth again in the block it reads.
void ClearLevelMarks(CZelPropertyContainer* recipe) {
  if (!recipe) return;
  // Counts on the bit depth being the first double of the levels, and on the levels standing first
  // in the level record. It is copied with memcpy because a byte offset into a stored record
  // promises no alignment.
  const auto clear = [recipe](ZelPropertyID id, size_t offset) {
    // Id 0 is the answer of ZelLooksetPropertyId for a Lookset without a block.
    if (id == 0 || !recipe->HasValue(id)) return;
    double bitDepth = 0;
    // Stored records can be shorter than they should be; for editing they have their full length.
    auto* place = static_cast<uint8_t*>(recipe->EditValue(id));
    if (!place) return;
    std::memcpy(&bitDepth, place + offset, sizeof bitDepth);
    const double plain = PlainBitDepth(bitDepth);
    std::memcpy(place + offset, &plain, sizeof plain);
  };
  clear(prop::LevelRecord, 0);
  clear(ZelLooksetPropertyId(static_cast<int32_t>(recipe->GetOr(prop::LooksetID, kNone))),
        offsetof(ZelPresetBlock, levels));
}

// For a picture that lies ready in the file only what follows it everywhere counts.
ZelRef<CZelRecipe> RecipeForEmbeddedPicture(const ZelLayers& layers) {
  auto recipe = MakeZel<CZelRecipe>();
  for (const ZelPropertyID id :
       {kZelPropertyOrientation, kZelPropertyColorSpace, kZelPropertyRating, kZelPropertyRatingCompanion}) {
    // The first layer that has the property decides, in the order memory, file, as shot. The
    // search ends there even if reading fails; the property is then left out, and no lower layer
    // is asked.
    for (CZelPropertyContainer* layer : {layers.memory, layers.file, layers.atCapture}) {
      uint32_t value = 0;
      if (!layer || !layer->HasValue(id)) continue;
      if (layer->GetPropertyData(id, 0, sizeof value, &value) == kZelError_None) recipe->SetIfHeld(id, value);
      break;
    }
  }
  return recipe;
}

// Good for a single Build, which moves the run out at the end. It holds references, so the server
// and the request have to outlive it.
class Builder {
 public:
  Builder(CZelImageServer& server, const ZelDevelopRequest& request) : s(server), r(request) {}
  ZelRef<CZelPropertyServer> Build();

 private:
  void MakeRun(const ZelLayers& layers);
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
  void Prepare();

  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value) {
    run_->SetIfHeld(property, value);
  }
  // A setting that is off, whatever the layers say.
  template <class T>
  void SetOff(Property<T> property, const std::type_identity_t<T>& value) {
    // Value and state go together: the value replaces what a lower layer holds, and state 0 tells
    // the steps that the setting is off.
    run_->SetIfHeld(property, value);
    run_->SetStateIfHeld(property.id, 0);
  }
  // The same with the value that it has. Of a layer further down only value and state together can be covered.
  template <class T>
  void SwitchOff(Property<T> property) {
    // Where no layer has the property, there is nothing to cover and nothing is written.
    T value{};
    if (run_->Get(property, &value) == kZelError_None) SetOff(property, value);
  }
  void SwitchOffAutoBrightness() { SetOff(prop::AutoBrightness, kNone); }
  // "As shot" as the file recorded it.
  uint32_t RecordedLookset(uint32_t lookset) const {
    constexpr auto kRecorded = prop::LooksetID.System();
    // Where the file recorded no Lookset, the argument comes back unchanged, so the answer can
    // still be "as shot".
    if (lookset == kLooksetAsShot) run_->ReadIfPresent(kRecorded, &lookset);
    return lookset;
  }

  CZelImageServer& s;
  const ZelDevelopRequest& r;
  ZelRef<CZelPropertyServer> run_;
  // What is really run. It differs from the sequence of the request for a colour click, which
  // Build replaces by a preview or a normal run.
  kZelProcessSequenceType sequence_ = kZelProcessSequenceType_Normal;
  uint32_t model_ = 0, index_ = 0;
  // Holds the Lookset in use only from ApplyLookset on. ApplyModelRules and ApplyColourSpace
  // depend on it and have to come later.
  uint32_t lookset_ = kNone;
  bool raw_ = false;         // RAW data are developed
  bool embedded_ = false;    // a picture that lies ready in the file
  bool gamutShot_ = false;   // shot for the camera's own colour tables
  bool gamutTable_ = false;  // and developed with them
};

void Builder::MakeRun(const ZelLayers& layers) {
  CZelPropertyServer::Source source;
  source.stream = s.stream.get();
  source.memory = layers.memory;
  source.file = layers.file;
  source.atCapture = layers.atCapture;
  source.auxiliary = s.defaults.get();
  source.parse = s.parse.get();
  source.lensData = s.cameraParameterData;
  ZelRef<CZelRecipe> few;
  if (embedded_) {
    few = RecipeForEmbeddedPicture(layers);
    // All four recipe layers become the same small recipe, so no other setting of the photo or of
    // its defaults reaches the run. The parse data stay as they are.
    source.memory = source.file = source.atCapture = source.auxiliary = few.get();
  }
  run_ = MakeZel<CZelPropertyServer>(source);
  run_->progress = r.progress;

  RunValues& values = run_->values;
  values.imageSource = r.source;
  values.sequenceType = sequence_;
  // Both are passed on, so that a step can still tell a colour click from the preview that it runs
  // as.
  values.requestedSequenceType = r.sequence;
  values.level = r.level;
  values.ratio = r.ratio;
  values.sourceRect = r.rect;

  values.outputSize = r.outputSize;
  values.developQuality = r.developQuality;
  values.hdrSubMode = r.hdrSubMode;
  values.threadPriority = r.threadPriority;
  values.userProfileFlag = s.status.userProfile;
  values.packageFile = s.facts.package;
}

// The planes at the end of a package count only where a balanced mosaic reaches the full demosaicing at its own size:
// that is where their balance is taken off again.
void Builder::ApplyPackage() {
  if (!s.facts.package || run_->StateOf(prop::PackagePlanes) == 0) return;
  // All of these have to hold at once. A request at a reduced ratio, for instance, switches the
  // planes off even if everything else fits, and so does an infrared shot. A missing raw size code
  // counts as 1, a missing block length as 0, which rules the planes out.
  const bool usable = r.cloudImageMode != kZelCloudImage && run_->GetOr(prop::PackageBlockLength, 0) != 0 &&
                      r.ratio == kZelProcessRatio_Full && r.source == kZelImageSrc_FullView &&
                      sequence_ != kZelProcessSequenceType_Decode && sequence_ != kZelProcessSequenceType_CVX &&
                      r.developQuality != 1 && run_->GetOr(prop::RawSizeCode, 1) == 1 && !IsInfraredShot(*run_);
  if (!usable) SetOff(prop::PackagePlanes, 0.0);
}

void Builder::ApplyCloudMode() {
  if (r.cloudImageMode != kZelCloudImage) return;
  // The mode is fixed for this run, and both shifts go to zero so that nothing the host set moves
  // the white balance away from it.
  Set(prop::WhiteBalanceMode, 23);
  Set(prop::TintShift, 0.0);
  Set(prop::TemperatureShift, 0.0);
  SetOff(prop::VignettingCorrection, 0.0);
}

// Unlike most steps, this one writes into the layers and the parse data themselves, so its effect
// is not confined to the values of the run.
void Builder::ApplyLimitedMode() {
  const bool limited = IsLimitedModeSet(s.modes);
  // Found out before the early return, since ApplyExposure asks for it outside the limited mode
  // too. Using the tables takes three things: the limited mode, a shot made for them, and a recipe
  // that has them switched on.
  gamutShot_ = run_->GetOr(prop::AsShotUseGamutTable, 0) != 0;
  gamutTable_ = limited && gamutShot_ && run_->GetOr(prop::UseGamutTable, 0) != 0;
  if (!limited) return;
  const ZelLayers layers = run_->layers();
  for (CZelPropertyContainer* layer : {layers.memory, layers.file, layers.atCapture})
    if (layer) ResetEditsForDevelopMode(*layer, gamutTable_, index_);
  // The settings as shot are left out here, so the presets that the camera recorded survive.
  for (CZelPropertyContainer* layer : {layers.memory, layers.file}) {
    if (!layer) continue;
    if (!gamutShot_) ResetFeatureC4Settings(*layer);
    if (gamutTable_) ResetPresetSettings(*layer);
  }
  const bool hdr = run_->GetOr(prop::HDRMode, 0) != 0;
  // HDR shots have a white and a clip level of their own. Whichever pair applies is copied to the
  // general places in the parse data, with 4095 for a level that is missing.
  const Property<int32_t> white = hdr ? prop::HDRWhiteLevel : prop::StandardWhiteLevel;
  const Property<int32_t> clip = hdr ? prop::HDRClipLevel : prop::StandardClipLevel;
  layers.parse->SetIfHeld(prop::WhiteLevel, run_->GetOr(white, 4095));
  layers.parse->SetIfHeld(prop::ClipLevel, run_->GetOr(clip, 4095));
}

// Colours are clicked on a picture without the curves and colours of the host.
void Builder::ApplyClick() {
  CZelPropertyContainer* captured = run_->layers().atCapture;
  // Asks the request and not sequence_, because Build has replaced the click there by now. The
  // first level and photos without settings as shot are left as they are.
  if (r.sequence != kZelProcessSequenceType_RGBClick || r.level == kZelProcessLV_1st || !captured) return;
  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  // The curves start out neutral and stay so where the camera recorded none; the curves of the
  // host are covered in either case.
  captured->ReadIfPresent(prop::ToneCurveSet, &curves);
  run_->SetIfHeld(prop::ToneCurveSet, curves);
  for (const Property<double> property : {prop::HueRotation, prop::Saturation}) {
    double value = 0;
    if (captured->Get(property, &value) == kZelError_None) Set(property, value);
  }
  // All zeros mean no adjustment. The loop relies on the ids from red to magenta following one
  // another without a gap.
  constexpr std::array<uint8_t, 24> kNoAdjustment{};
  for (uint32_t id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    run_->SetIfHeld(static_cast<ZelPropertyID>(id), kNoAdjustment);
}

// The preset in use hands its settings over to those that the steps read.
void Builder::ApplyLookset() {
  lookset_ = run_->GetOr(prop::LooksetID, kNone);
  // Done before the block is looked up, so that such a photo also gets the block of Standard and
  // not just its name.
  if (!s.facts.offersLookset135 && lookset_ == kLookset135) {
    lookset_ = kLooksetStandard;
    Set(prop::LooksetID, lookset_);
  }
  ZelPresetBlock block{};
  block.levels = kZelDefaultPresetLevels;
  const ZelPropertyID place = ZelLooksetPropertyId(static_cast<int32_t>(lookset_));
  // Without a block, or with one that cannot be read, the single settings remain as the layers
  // give them.
  if (place != 0 && ReadRecord(*run_, place, &block)) {
    Set(prop::LinearTone, block.linearTone);
    Set(prop::MonochromeToning, block.toning);
    Set(prop::MonochromeFilter, block.filter);
    Set(prop::LooksetContrast, block.contrast);
    Set(prop::LooksetColor1, block.color1);
    Set(prop::LooksetColor2, block.color2);
    Set(prop::SharpnessStrength, block.sharpnessStrength);
    Set(prop::SharpnessFineness, block.sharpnessFineness);
    Set(prop::SharpnessThreshold, block.sharpnessThreshold);
    Set(prop::OutputSharpness, block.outputSharpness);
    Set(prop::Shadow, block.shadow);
    Set(prop::Highlight, block.highlight);
    ZelLevelRecord levels{};
    ReadRecord(*run_, prop::LevelRecord, &levels);
    // Only the levels come from the block; the rest of the level record is kept from the layers.
    levels.levels = block.levels;
    levels.levels.bitDepth = PlainBitDepth(block.levels.bitDepth);
    // Stored before the HDR range goes in below. So this record keeps the levels of the block,
    // while the other one runs from 0 to 16383 for HDR.
    run_->SetIfHeld(prop::RunLevelRecord, levels);
    if (run_->GetOr(prop::HDRMode, 0) != 0) {
      levels.levels.level4 = 0.0;
      levels.levels.level5 = 16383.0;
      Set(prop::ColorSpace, 1);
    }
    run_->SetIfHeld(prop::LevelRecord, levels);
  }
  // Mode 1 that is switched off becomes mode 1 switched on with strength 0. This has to follow the
  // block, which would otherwise write its own strength over the zero.
  if (raw_ && run_->GetOr(prop::SharpnessMode, 0) == 1 && run_->StateOf(prop::SharpnessMode) == 0) {
    Set(prop::SharpnessMode, 1);
    run_->SetStateIfHeld(prop::SharpnessMode, 1);
    Set(prop::SharpnessStrength, 0.0);
  }
}

void Builder::ApplyHeif() {
  if (s.facts.fileKind != kZelFileKind_HEIF) return;
  // ApplyLookset has already read the HDR mode by now, so this does not change the levels it
  // wrote. The colour space lasts, because ApplyColourSpace leaves 1 alone for files that are not
  // RAW.
  Set(prop::HDRMode, 1);
  Set(prop::ColorSpace, 1);
}

void Builder::ApplyModelRules() {
  if (raw_) {
    if (run_->GetOr(prop::HDRMode, 0) != 0) {
      // Keeping the corrections in HDR takes a model index below 100, Standard as the recorded
      // Lookset, and the note in the parse data. From index 100 on they always go, and the tone
      // curve row is reset as well.
      const bool keeps = index_ < 100 && RecordedLookset(lookset_) == kLooksetStandard &&
                         s.parse->GetOr(prop::CachedKeepCorrectionsInHDR, 0) == 1;
      if (!keeps) {
        SwitchOffAutoBrightness();
        SwitchOff(prop::ColorMoireReduction);
        if (index_ >= 100) Set(prop::ToneCurveRow, 0);
      }
    }
    const bool scalesRamps = !ZelIsModelInListD(model_) && (ZelIsHighBitSystemCameraModel(model_) ||
                                                            sequence_ != kZelProcessSequenceType_ExpComposite);
    // Replaces the levels that ApplyLookset wrote. Older models get the default levels as they
    // are. Others get a white of 65532, but only if ramps are scaled: with index 95, a model of
    // list D keeps the levels it has.
    if (ZelIsFastPreviewSequence(sequence_) && r.level == kZelProcessLV_1st) {
      ZelLevelRecord levels{};
      levels.levels = kZelDefaultPresetLevels;
      const bool older = index_ < 92 && !ZelIsModelInCumulativeList(1, model_);
      if (!older) levels.levels.white = 65532.0;
      if (older || scalesRamps) run_->SetIfHeld(prop::LevelRecord, levels);
    }
    Set(prop::RunScalesHighlightRamps, scalesRamps);
  }
  const bool first = r.level == kZelProcessLV_1st;
  // A composite runs through several levels, and exposure may count in just some of them: in the
  // first one of an exposure composite, in the later ones of an HDR composite. ApplyExposure reads
  // the result, so this has to come before it.
  if (sequence_ == kZelProcessSequenceType_ExpComposite) {
    if (!first) Set(prop::ExposureCompensation, 0.0);
    if (!first || (raw_ && index_ >= 90 && !ZelIsGen100GroupModel(model_))) SwitchOff(prop::AutoBrightness);
  } else if (sequence_ == kZelProcessSequenceType_HDRComposite) {
    if (first) Set(prop::ExposureCompensation, 0.0);
    if (!first || (raw_ && index_ >= 90)) SwitchOffAutoBrightness();
  }
}

// Exposure becomes a matter of levels: steps know no exposure.
void Builder::ApplyExposure() {
  double exposure = run_->GetOr(prop::ExposureCompensation, 0.0);
  if (!std::isfinite(exposure)) exposure = 0;
  const bool whiteBalanceOnly = run_->GetOr(prop::WhiteBalanceOnly, 0) != 0;
  // Keeps the exposure as it was set, before the extra stop is added and before the setting is
  // cleared below.
  Set(prop::RunExposure, exposure);
  if (gamutTable_) return;
  const bool composite = sequence_ == kZelProcessSequenceType_ExpComposite;
  // Shot for the tables but developed without them, a photo gets one stop more; in an exposure
  // composite only at the first level.
  if (gamutShot_ && (!composite || r.level == kZelProcessLV_1st)) Set(prop::ExposureCompensation, exposure += 1.0);
  if (composite || whiteBalanceOnly) return;
  // Cleared before the test for zero, because the levels carry the exposure from here on and it
  // must not count twice. For example, -1 on a shot for the tables becomes 0 above, and the levels
  // stay as they are.
  Set(prop::ExposureCompensation, 0.0);
  ZelLevelRecord record{};
  if (exposure == 0 || !ReadRecord(*run_, prop::LevelRecord, &record)) return;
  // One stop more halves the levels: exposure 1 gives a gain of 0.5, so a white of 16000 becomes
  // 8000 and the picture twice as bright. Exposure -1 doubles them.
  const double gain = std::exp2(-exposure);
  record.levels.level1 *= gain;
  record.levels.white *= gain;
  record.levels.middle *= gain;
  run_->SetIfHeld(prop::LevelRecord, record);
}

void Builder::ApplyLensRestoration(bool enabled) {
  if (run_->StateOf(prop::RestorationAmount) == 1) {
    // While restoration runs, the corrections of chromatic aberration and diffraction are off.
    // Where it is not enabled, it goes off itself, but keeps its value; a system setting other
    // than 0 then puts its state back to on.
    if (enabled) {
      SwitchOff(prop::ChromaticAberrationCorrection);
      SetOff(prop::DiffractionCorrection, 0);
    } else {
      SwitchOff(prop::RestorationAmount);
      if (ZelGetSystemSettingF0522() != 0) run_->SetStateIfHeld(prop::RestorationAmount, 1);
    }
  }
}

void Builder::ApplyLiraReference() {
  // Needs auto brightness to be on, so it has to follow ApplyModelRules, which can switch that
  // off.
  if (run_->StateOf(prop::AutoBrightness) == 0 || !HasLiraReference(*run_)) SetOff(prop::UseLiraReference, 0);
}

void Builder::ApplyLinearTone(bool asShotSelected) {
  uint32_t linear = run_->GetOr(prop::LinearTone, 0);
  // `asShotSelected` comes from the recipes, not from lookset_. Such a photo is developed without
  // linear tone even if its block asks for it.
  if (s.facts.asShotPreset && asShotSelected) Set(prop::LinearTone, linear = 0);
  s.process->SetRawStageSetting(linear);
  if (linear == 1) {
    for (const Property<double> property : {prop::LooksetContrast, prop::Shadow, prop::Highlight}) Set(property, 0.0);
    SwitchOffAutoBrightness();
  }
  // Does not depend on linear tone, and goes by the kind of the file, so it also holds for a
  // picture embedded in a RAW file.
  if (ZelIsRawFileKind(s.facts.fileKind) && s.facts.highlightRange && ZelIsModelIndexAtLeast29Except30(model_))
    SwitchOffAutoBrightness();
}

void Builder::ApplyRawSize() {
  if (s.facts.rawSizeCode == 2 || s.facts.rawSizeCode == 3) SetOff(prop::RestorationAmount, 0.0);
  // The size that the parse data stand at, whatever a recipe for this request alone says.
  const uint32_t size = SupportsReducedRawSizes(s.facts) ? std::max(s.facts.rawSizeCode, 1u) : 1;
  // Code 0 counts as 1. Code 3 stays 3 if the file offers reduced sizes, and becomes 1 if it does
  // not.
  Set(prop::RawSizeCode, size);
  if (raw_ && s.facts.fileKind == kZelFileKind_OR3 && size != 1)
    Check(run_->processData()->Set(prop::RunRawSizeScale, ZelGetRawSizeScale256(size)));
}

void Builder::ApplyColourSpace() {
  // 0 leaves the choice to the file, so the space in the parse data is taken instead.
  if (run_->GetOr(prop::ColorSpace, kNone) == 0) Set(prop::ColorSpace, run_->parseData()->GetOr(prop::ColorSpace, 0));
  uint32_t space = run_->GetOr(prop::ColorSpace, kNone);
  // Keeps the space that was asked for; what follows can replace it by one that the model allows.
  Set(prop::RunColorSpace, static_cast<int32_t>(space));
  bool wide = true, always = true;  // whether a wide space can be had; whether sRGB can be had beside it
  if (raw_) {
    // Early models have the wide space, and sRGB beside it only with Fine. Asked for 1 with
    // Standard, they end up with 2.
    if (ZelIsEarlyGenerationModel(model_)) {
      always = lookset_ == kLooksetFine;
    } else if (ZelIsHighBitSystemCameraModel(model_)) {
      // both
    } else if (ZelIsSystemCameraModel(model_) || index_ >= 76) {
      wide = ZelAllowsWideColourSpaceModel(model_);
    } else {
      // The remaining models have both spaces or neither of them: both if Standard was recorded,
      // otherwise just sRGB.
      wide = always = RecordedLookset(lookset_) == kLooksetStandard;
    }
  }
  if (!embedded_) {
    if (!wide) {
      Set(prop::ColorSpace, space = 1);
    } else if (!always || space != 1) {
      // A missing or unknown space also lands here, since anything but 1 counts as a wish for the
      // wide one.
      Set(prop::ColorSpace, space = 2);
    }
  }
  s.process->SetColorSpace(space);
  run_->processData()->SetColorSpace(space);
}

// The tables that steps look their values up in. Both sides keep what they share.
void Builder::Prepare() {
  CZelProcessData& process = *run_->processData();
  Check(PrepareModelParameterTables(process, *run_, s.model.get()));
  // Takes over what earlier requests left with the photo, so that it need not be worked out anew.
  // A request that wants no preparation ends after this.
  process.TakeCachesFrom(*s.process);
  if (!r.prepare) return;

  const ZelLayers layers = run_->layers();
  for (CZelPropertyContainer* layer : {layers.memory, layers.file, layers.atCapture}) {
    if (!layer || !layer->HasValue(kZelPropertyCopyStampHistory)) continue;
    const auto* history = layer->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
    // Steps that were undone would still be in the history. Dropping them changes the recipe
    // itself, so they cannot be redone afterwards. Only the first layer with a history is looked
    // at.
    if (history && history->CanRedo())
      if (auto* own = static_cast<CZelObject*>(layer->EditValue(kZelPropertyCopyStampHistory)))
        As<CZelCopyStampHistoryData>(own)->TruncateAfterCurrent();
    break;
  }
  Check(PrepareWhiteBalance(process, *run_));
  // The model tables are made a second time now that the white balance is there, except for
  // high-bit models with an index below 98.
  if (run_->HasValue(prop::ModelID) && !(ZelIsHighBitSystemCameraModel(model_) && index_ < 98))
    Check(PrepareModelParameterTables(process, *run_, s.model.get()));
  Check(PrepareForImageServer(process, *run_));
  // The first level of a composite has balanced the white already.
  if ((sequence_ == kZelProcessSequenceType_ExpComposite || sequence_ == kZelProcessSequenceType_HDRComposite) &&
      r.level != kZelProcessLV_1st) {
    // Written after the preparations, which would otherwise leave their own gains and have the
    // white balanced twice.
    constexpr std::array<int32_t, 4> kNeutral = {1024, 1024, 1024, 1024};
    for (const ZelPropertyID id :
         {kZelPropertyRunWhiteBalanceGains, kZelPropertyRunPreviewGains, kZelPropertyChannelGains})
      process.SetIfHeld(id, kNeutral);
  }
  if (ZelIsImageParameterLogEnabled()) DumpVignettingTable(*run_);
  // Hands caches and values back to the photo, where the next request finds them.
  s.process->KeepCachesOf(process);
  process.CopyAllTo(*s.process);
}

ZelRef<CZelPropertyServer> Builder::Build() {
  // Held to the end, because the steps change recipes, parse data and process data that other
  // requests share.
  const LockScope scope(*s.lock);
  if (!s.parse) throw CZelException(kZelError_PartMissing);
  Check(EnsureProcessData(s));
  const ZelLayers layers = LayersOf(s, r);
  // Sees the recipes only, without defaults, parse data or what the steps write into the run. The
  // questions about restoration and "as shot" below are answered from it.
  CZelCombinedRecipe settings(layers.memory, layers.file, layers.atCapture, nullptr, nullptr);
  embedded_ = ZelIsEmbeddedImageSource(r.source);
  raw_ = ZelIsRawFileKind(s.facts.fileKind) && !embedded_;
  sequence_ = r.sequence;
  if (sequence_ == kZelProcessSequenceType_RGBClick)
    sequence_ =
        r.source == kZelImageSrc_FullView ? kZelProcessSequenceType_FastPreview : kZelProcessSequenceType_Normal;

  // Has to precede MakeRun, so that the run never reads marked levels from these two layers.
  ClearLevelMarks(layers.file);
  ClearLevelMarks(layers.memory);
  MakeRun(layers);
  // Model and index are needed from ApplyLimitedMode on, and can only be read once there is a run.
  model_ = run_->GetOr(prop::ModelID, 0);
  index_ = GetModelIndex(model_);

  ApplyPackage();
  ApplyCloudMode();
  ApplyLimitedMode();
  ApplyClick();
  ApplyLookset();
  ApplyHeif();
  ApplyModelRules();
  ApplyExposure();
  ApplyLensRestoration(ZelIsCVXEnabled(settings, *s.parse));
  ApplyLiraReference();
  ApplyLinearTone(settings.GetOr(prop::LooksetID, kNone) == kLooksetAsShot);
  ApplyRawSize();
  ApplyColourSpace();
  if (r.hdrSubMode == 2 && !HasDevelopEdits(*run_)) run_->processData()->SetIfHeld(prop::RunHDRFullScale, 1);
  // A photo that cannot be developed still gets its settings, but no tables.
  if (s.status.developable) Prepare();
  return std::move(run_);
}

}  // namespace

ZelRef<CZelPropertyServer> BuildDevelopParameters(CZelImageServer& server, const ZelDevelopRequest& request) {
  return Builder(server, request).Build();
}

ZelRef<CZelPropertyServer> BuildDefaultDevelopParameters(CZelImageServer& server) {
  return BuildDevelopParameters(server, {});
}

// Compares the recipes of the layers and ignores what the steps wrote into the run. Curves are
// measured against neutral ones, so curves that the camera recorded count too; hue, saturation and
// colour adjustments are measured against the settings as shot. Without settings as shot or
// process data the answer is no.
bool HasDevelopEdits(CZelPropertyServer& parameters) {
  CZelPropertyContainer* captured = parameters.layers().atCapture;
  if (!captured || !parameters.processData()) return false;
  CZelCombinedRecipe settings(parameters.layers());
  ZelToneCurveSet neutral, curves;
  InitToneCurveSet(&neutral);
  curves = neutral;
  settings.ReadIfPresent(prop::ToneCurveSet, &curves);
  if (std::memcmp(&curves, &neutral, sizeof curves) != 0) return true;

  const auto isCaptured = [&](ZelPropertyID id) {
    // Both sides start as zeros, so a setting that is missing on one side equals one that is all
    // zeros on the other.
    std::array<uint8_t, 24> value{}, original{};
    settings.ReadIfPresent(id, &value);
    captured->ReadIfPresent(id, &original);
    return value == original;
  };
  if (!isCaptured(prop::HueRotation) || !isCaptured(prop::Saturation)) return true;
  for (uint32_t id = kZelPropertyColorAdjustRed; id <= kZelPropertyColorAdjustMagenta; ++id)
    if (!isCaptured(static_cast<ZelPropertyID>(id))) return true;

  // Adjustments of parts are only looked at with a sharpness mode other than 0 and with moire
  // reduction off.
  if (settings.GetOr(prop::SharpnessMode, 0) == 0) return false;
  if (settings.IsOn(prop::ColorMoireReduction)) return false;
  if (!settings.HasValue(prop::PartAdjustmentState)) return false;
  const ZelPartAdjustmentState groups = ZelCollectPartAdjustmentState(settings);
  // Each entry of the first half belongs to the one half the array further on, and both must be
  // set. With eight entries, 1 goes with 5.
  for (size_t group = 0; group < groups.size() / 2; ++group)
    if (groups[group] != 0 && groups[group + groups.size() / 2] != 0) return true;
  return false;
}

// The three user Looksets share one block. An unknown Lookset gives 0, which callers have to test
// before they use it as an id.
ZelPropertyID ZelLooksetPropertyId(int32_t lookset) {
  constexpr struct {
    int32_t lookset;
    ZelPropertyID block;
  } kBlocks[] = {{kLooksetUser1, kZelPropertyPresetBlockUser},
                 {kLooksetUser2, kZelPropertyPresetBlockUser},
                 {kLooksetUser3, kZelPropertyPresetBlockUser},
                 {kLooksetStandard, kZelPropertyPresetBlockStandard},
                 {kLooksetPortrait, kZelPropertyPresetBlockPortrait},
                 {kLooksetLandscape, kZelPropertyPresetBlockLandscape},
                 {kLooksetNeutral, kZelPropertyPresetBlockNeutral},
                 {kLooksetExact, kZelPropertyPresetBlockExact},
                 {kLooksetMonochrome, kZelPropertyPresetBlockMonochrome},
                 {kLookset135, kZelPropertyPresetBlock135},
                 {kLooksetFine, kZelPropertyPresetBlockFine},
                 {kLooksetAsShot, kZelPropertyPresetBlockAsShot},
                 {kLooksetCustom, kZelPropertyPresetBlockCustom}};
  for (const auto& known : kBlocks)
    if (known.lookset == lookset) return known.block;
  return static_cast<ZelPropertyID>(0);
}

bool SupportsReducedRawSizes(const FileFacts& facts) {
  return facts.fileKind == kZelFileKind_OR3 && facts.rawSizes && facts.dualPhotodiode == 0;
}

bool ZelAllowsWideColourSpaceModel(uint32_t model) {
  // Recent compact models are shut out of the second condition only: with index 95 such a model
  // has no wide space unless it is a high-bit one, with index 100 it does.
  return ZelIsHighBitSystemCameraModel(model) || (ZelIsGen90PlusModel(model) && !ZelIsRecentCompactModel(model)) ||
         GetModelIndex(model) >= 100;
}

}  // namespace zel
