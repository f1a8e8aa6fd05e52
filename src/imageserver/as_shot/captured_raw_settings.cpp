#include "imageserver/as_shot/captured_raw_settings.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "container/or3_parse_record.h"
#include "imageserver/as_shot/captured_values.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/limited_mode.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

class RawSettings {
 public:
  explicit RawSettings(PhotoState& photo)
      : photo_(photo),
        to_(*photo.atCapture),
        parse_(*photo.parse),
        view_(photo.layersWithoutProcess()),
        legacy_(photo.usesLegacyEngine()),
        index_(GetModelIndex(photo.facts.modelID)) {}

  void Run(bool hdr) {
    if (photo_.facts.package) {
      SetCapturedState(to_, prop::PackagePlanes, 0);  // 1 marks a finished package
      to_.SetIfHeld(prop::PackagePlanes, 0.0);
    }
    if (legacy_)  // that engine has no such settings
      for (const ZelPropertyID id : {kZelPropertyTintShift, kZelPropertyTemperatureShift}) to_.ResetIfHeld(id);
    SetMovieSettings();
    SetRecordedSettings();
    SetPresetBlocks();
    if (hdr) ApplyHdrModeToAtCaptureRecipe(photo_, 1);
    CopyWhenPresent(prop::WhiteBalanceMode, prop::WhiteBalanceMode);
    SetDualPhotodiodeSettings();
    SetFrameSelection();
  }

 private:
  void SetMovieSettings();
  void SetRecordedSettings();
  void SetDetails();
  void SetPresetBlocks();
  ZelPresetBlock TemplateBlock();
  ZelPresetBlock RecordedBlock(ZelPresetBlock block);
  ZelPresetBlock BlockOf(uint32_t lookset, const ZelPresetBlock& empty, uint32_t model, uint32_t colorEdit);
  void SetAsShotBlock(ZelPresetBlock block, const ZelPresetBlock& standard, uint32_t model, uint32_t colorEdit);
  void SetDualPhotodiodeSettings();
  void SetFrameSelection();

  template <class T>
  bool CopyWhenPresent(Property<T> from, Property<T> to) {
    T value{};
    if (parse_.Get(from, &value) != kZelError_None) return false;
    to_.SetDefaultIfHeld(to, value);
    return true;
  }
  template <class T>
  bool AskModel(ZelPropertyID id, T* value, uint32_t index = 0) {
    return photo_.model &&
           photo_.model->GetDevelopPropertyData(view_, id, index, sizeof *value, value) == kZelError_None;
  }
  // Older cameras know the details of each preset themselves.
  void TakeLegacyDetails(uint32_t lookset, ZelPresetBlock& block) {
    if (!legacy_) return;
    AskModel(prop::OutputSharpness, &block.outputSharpness, lookset);
    AskModel(prop::SharpnessStrength, &block.sharpnessStrength, lookset);
    AskModel(prop::SharpnessFineness, &block.sharpnessFineness, lookset);
    AskModel(prop::SharpnessThreshold, &block.sharpnessThreshold, lookset);
  }

  PhotoState& photo_;
  CZelRecipe& to_;
  CZelParseData& parse_;
  CZelCombinedRecipe view_;
  const bool legacy_;
  const uint32_t index_;
};

void RawSettings::SetMovieSettings() {
  if (photo_.facts.fileKind != kZelFileKind_RAWMovie || !IsLimitedModeSet(photo_.modes)) return;
  if (const uint32_t gamut = parse_.GetOr(prop::AsShotUseGamutTable, 0); gamut != 0) {
    to_.SetDefaultIfHeld(prop::UseGamutTable, gamut);
    to_.SetDefaultIfHeld(prop::GamutColorSpace, parse_.GetOr(prop::AsShotGamutColorSpace, 1));
    constexpr int kBT709 = 80;
    to_.SetDefaultIfHeld(prop::GamutMatrixCode,
                         static_cast<uint32_t>(parse_.GetOr(prop::AsShotGamutMatrixCode, kBT709)));
    to_.SetDefaultIfHeld(prop::GamutValue1, parse_.GetOr(prop::AsShotGamutValue1, 0));
    to_.SetDefaultIfHeld(prop::GamutValue2, parse_.GetOr(prop::AsShotGamutValue2, 0));
    to_.SetDefaultIfHeld(prop::GamutValue3, parse_.GetOr(prop::AsShotGamutValue3, 0));
  } else {
    ResetGamutTableSettings(to_);
  }
  to_.SetDefaultIfHeld(prop::LimitedModeSwitch, 1);
  to_.SetDefaultIfHeld(prop::LimitedModeValue1, 0);
  to_.SetDefaultIfHeld(prop::LimitedModeValue2, 0);
  to_.SetDefaultIfHeld(prop::VignettingLocked, 1);
  to_.SetDefaultIfHeld(prop::ChromaticAberrationLocked, 1);
  ResetHeldEdits(to_, false, index_);
}

void RawSettings::SetRecordedSettings() {
  PrepareLensData(photo_, ZelLensDataParts::All);
  if (double noise[2] = {}; AskModel(kZelPropertyModelNoiseReductionDefaults, &noise)) {
    to_.SetDefaultIfHeld(prop::LuminanceNoiseReduction, noise[0]);
    to_.SetDefaultIfHeld(prop::ChrominanceNoiseReduction, noise[1]);
  }
  CopyWhenPresent(prop::AsShotToneCurveRow, prop::ToneCurveRow);
  CopyWhenPresent(prop::LooksetID, prop::LooksetID);
  if (parse_.GetOr(prop::AsShotCameraToneTables, 0) != 0) {
    to_.SetIfHeld(prop::CameraToneTables, 1);
    photo_.facts.asShotPreset = true;
  }
  for (const Property<double> property : {prop::LooksetContrast, prop::LooksetColor1, prop::LooksetColor2})
    CopyWhenPresent(property, property);
  CopyWhenPresent(prop::AsShotMonochromeToning, prop::MonochromeToning);
  CopyWhenPresent(prop::AsShotMonochromeFilter, prop::MonochromeFilter);
  SetDetails();

  uint32_t type = 0, size = 0;
  const void* name = parse_.GetValuePointer(kZelPropertyUserLooksetName);
  if (name && parse_.GetPropertySize(kZelPropertyUserLooksetName, 0, &type, &size) == kZelError_None)
    IfHeld(to_.SetDefaultPropertyData(kZelPropertyUserLooksetName, 0, size, name));
}

void RawSettings::SetDetails() {
  to_.SetDefaultIfHeld(prop::SharpnessMode, kSharpenRawData);
  if (CopyWhenPresent(prop::SharpnessStrength, prop::SharpnessStrength))
    CopyWhenPresent(prop::SharpnessStrength, prop::OutputSharpness);
  if (double usual[2] = {}; AskModel(kZelPropertyModelSharpnessDefaults, &usual)) {
    to_.SetDefaultIfHeld(prop::SharpnessFineness, usual[0]);
    to_.SetDefaultIfHeld(prop::SharpnessThreshold, usual[1]);
  }
  CopyWhenPresent(prop::SharpnessFineness, prop::SharpnessFineness);
  CopyWhenPresent(prop::SharpnessThreshold, prop::SharpnessThreshold);
}

ZelPresetBlock RawSettings::TemplateBlock() {
  ZelPresetBlock block{};
  block.lookset = kNoLookset;
  ZelLevelRecord levels{};
  levels.levels = kZelDefaultPresetLevels;
  to_.ReadRecord(prop::LevelRecord, &levels);
  block.levels = levels.levels;
  return block;
}

ZelPresetBlock RawSettings::BlockOf(uint32_t lookset, const ZelPresetBlock& empty, uint32_t model, uint32_t colorEdit) {
  ZelPresetBlock block = empty;
  ZelGetLooksetDefaultDetailParams(model, lookset, colorEdit, &block.sharpnessStrength, &block.sharpnessFineness,
                                   &block.sharpnessThreshold);
  block.outputSharpness = block.sharpnessStrength;
  if (lookset != kLooksetFine) TakeLegacyDetails(lookset, block);  // hosts expect the usual details in that one
  return block;
}

// With what the camera was set to.
ZelPresetBlock RawSettings::RecordedBlock(ZelPresetBlock block) {
  block.toning = to_.GetOr(prop::MonochromeToning, 0);
  block.filter = to_.GetOr(prop::MonochromeFilter, 0);
  block.contrast = to_.GetOr(prop::LooksetContrast, 0);
  block.color1 = to_.GetOr(prop::LooksetColor1, 0);
  block.color2 = to_.GetOr(prop::LooksetColor2, 0);
  block.sharpnessStrength = block.outputSharpness = to_.GetOr(prop::SharpnessStrength, 0);
  block.sharpnessFineness = to_.GetOr(prop::SharpnessFineness, 0);
  block.sharpnessThreshold = to_.GetOr(prop::SharpnessThreshold, 0);
  return block;
}

void RawSettings::SetPresetBlocks() {
  const ZelPresetBlock empty = TemplateBlock();
  const uint32_t model = parse_.GetOr(prop::RecordedModelID, photo_.facts.modelID);
  const uint32_t colorEdit = parse_.GetOr(prop::HasColorEdit, 0);
  ZelPresetBlock standard{};
  for (const uint32_t lookset : {kLookset135, kLooksetStandard, kLooksetPortrait, kLooksetLandscape, kLooksetNeutral,
                                 kLooksetExact, kLooksetMonochrome, kLooksetFine}) {
    const ZelPresetBlock block = BlockOf(lookset, empty, model, colorEdit);
    if (lookset == kLooksetStandard) standard = block;
    SetCapturedRecord(to_, ZelLooksetPropertyId(lookset), block);
  }
  uint32_t recorded = parse_.GetOr(prop::LooksetID, kNoLookset);
  if (recorded == kLooksetAsShot) recorded = parse_.GetOr(prop::AsShotLooksetID, recorded);
  const ZelPresetBlock shot = RecordedBlock(empty);
  SetCapturedRecord(to_, kZelPropertyPresetBlockUser, IsUserLookset(recorded) ? shot : empty);
  to_.SetDefaultIfHeld(prop::PresetBlockCustom, empty);
  SetAsShotBlock(shot, standard, model, colorEdit);
}

void RawSettings::SetAsShotBlock(ZelPresetBlock block, const ZelPresetBlock& standard, uint32_t model,
                                 uint32_t colorEdit) {
  to_.SetDefaultIfHeld(prop::OutputSharpness, block.outputSharpness);  // also where the camera recorded no strength
  const auto setDetails = [this](const ZelPresetBlock& from) {
    to_.SetDefaultIfHeld(prop::OutputSharpness, from.outputSharpness);
    to_.SetDefaultIfHeld(prop::SharpnessStrength, from.sharpnessStrength);
    to_.SetDefaultIfHeld(prop::SharpnessFineness, from.sharpnessFineness);
    to_.SetDefaultIfHeld(prop::SharpnessThreshold, from.sharpnessThreshold);
  };
  bool usualSettings = false;
  if (IsEarlyCompactModel(photo_.facts.modelID)) {  // these recorded no details of their own
    ZelGetLooksetDefaultDetailParams(model, kLooksetStandard, 0, &block.sharpnessStrength, &block.sharpnessFineness,
                                     &block.sharpnessThreshold);
    block.outputSharpness = block.sharpnessStrength;
    usualSettings = colorEdit != 1;  // the single settings become those of Standard, but not in place of edited colours
  }
  if (legacy_) {
    if (uint32_t mode = 0; AskModel(prop::SharpnessMode, &mode)) to_.SetDefaultIfHeld(prop::SharpnessMode, mode);
    TakeLegacyDetails(kLooksetAsShot, block);
    setDetails(block);
  }
  to_.SetDefaultIfHeld(prop::PresetBlockAsShot, block);
  if (!usualSettings) return;
  to_.SetDefaultIfHeld(prop::LooksetContrast, standard.contrast);
  to_.SetDefaultIfHeld(prop::LooksetColor1, standard.color1);
  to_.SetDefaultIfHeld(prop::LooksetColor2, standard.color2);
  to_.SetDefaultIfHeld(prop::MonochromeToning, standard.toning);
  to_.SetDefaultIfHeld(prop::MonochromeFilter, standard.filter);
  if (!legacy_) setDetails(standard);
}

void RawSettings::SetDualPhotodiodeSettings() {
  if (parse_.GetOr(prop::HasDualPhotodiodeImage, 0) == 0) return;
  constexpr tagZelRect kNoArea{-1, -1, 0, 0};
  to_.SetDefaultIfHeld(prop::DualPhotodiodeSharpening, 0.0);
  to_.SetDefaultIfHeld(prop::DualPhotodiodeSharpeningLevel, 5.0);
  to_.SetDefaultIfHeld(prop::DualPhotodiodeLevel, 0.0);
  to_.SetDefaultIfHeld(prop::DualPhotodiodeLevelRegion, kNoArea);
  to_.SetDefaultIfHeld(prop::DualPhotodiodeRegion, kNoArea);
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>) SetCapturedState(to_, id, 0);
}

void RawSettings::SetFrameSelection() {
  if (const auto selection = CapturedFrameSelection(parse_))
    SetCapturedRecord(to_, kZelPropertyFrameSelection, *selection);
  uint32_t frames = 0;
  if (photo_.facts.fileKind == kZelFileKind_RAWMovie && ReadFrameCount(parse_, &frames)) {
    const std::array<uint32_t, 256> selection{frames, 0, frames, 0};
    SetCapturedRecord(to_, kZelPropertyMovieFrameSelection, selection);
  }
}

}  // namespace

bool ReadFrameCount(CZelParseData& parse, uint32_t* frames) {
  const auto* record = static_cast<const ZelOR3ParseRecord*>(parse.GetValuePointer(kZelPropertyOR3ParseRecord));
  if (!record) return false;
  const bool movie = record->vctpValue == 0;
  const ZelOR3Track& fullSizeRaw = record->tracks[2];
  *frames = (movie ? record->MainMovieTrack() : fullSizeRaw).sampleCount;
  return true;
}

std::optional<std::array<uint32_t, 4>> CapturedFrameSelection(CZelParseData& parse) {
  uint32_t frames = 0;
  if (parse.GetOr(prop::IsMultiFrameRaw, 0) == 0 || !ReadFrameCount(parse, &frames) || frames == 0) return std::nullopt;
  const uint32_t selected = parse.GetOr(prop::DefaultFrameIndex, 0);
  return std::array<uint32_t, 4>{frames, 0, frames - 1, std::min(selected, frames - 1)};
}

void SetCapturedRawSettings(PhotoState& photo, bool hdr) { RawSettings(photo).Run(hdr); }

}  // namespace zel
