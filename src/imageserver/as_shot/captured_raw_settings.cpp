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
#include "imageserver/state/layer_values.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// All that is written here is as shot. What hosts rely on seeing as an edit is written with SetIfHeld, and the rest
// with SetDefault... and SetCaptured...
class RawSettings {
 public:
  explicit RawSettings(PhotoState& photo)
      : photo_(photo),
        to_(*photo.atCapture),
        parse_(*photo.parse),
        view_(photo.layersWithoutProcess()),
        legacy_(photo.usesLegacyEngine()) {}

  void Run(bool hdr) {
    if (photo_.facts.package) {
      constexpr double kNone = 0;  // hosts rely on seeing an edit here, which switches the planes off
      IfHeld(to_.SetPropertyValue(prop::PackagePlanes,
                                  {.state = 0, .valueMark = 0, .stateMark = CZelProperty::kCaptured}, sizeof kNone,
                                  &kNone));
    }
    if (legacy_) ResetAll(to_, {kZelPropertyTintShift, kZelPropertyTemperatureShift});  // that engine has neither
    SetLimitedMovieSettings();
    SetRecordedSettings();
    SetPresetBlocks();
    if (hdr) UseHdrLevelsAsShot(photo_);
    // The module of the camera can have put another mode into the parse data.
    CopyWhenPresent(prop::WhiteBalanceMode, prop::WhiteBalanceMode);
    SetDualPhotodiodeSettings();
    SetFrameSelection();
  }

 private:
  template <class T>
  void CopyWhenPresent(Property<T> from, Property<T> to) {
    if (T value{}; parse_.Get(from, &value) == kZelError_None) to_.SetDefaultIfHeld(to, value);
  }
  // Leaves `value` as it is where the camera has no module, or that has no answer.
  template <class T>
  bool AskModel(ZelPropertyID id, T* value, uint32_t index = 0) {
    return photo_.model &&
           photo_.model->GetDevelopPropertyData(view_, id, index, sizeof *value, value) == kZelError_None;
  }
  // The usual sharpness of a preset in this camera.
  void SetUsualSharpness(ZelPresetBlock& block, uint32_t lookset) {
    ZelGetLooksetDefaultDetailParams(parse_.GetOr(prop::RecordedModelID, photo_.facts.modelID), lookset,
                                     parse_.GetOr(prop::HasColorEdit, 0), &block.sharpnessStrength,
                                     &block.sharpnessFineness, &block.sharpnessThreshold);
    block.outputSharpness = block.sharpnessStrength;
  }
  // The legacy engine has a sharpness of its own for each preset.
  void TakeLegacySharpness(ZelPresetBlock& block, uint32_t lookset) {
    if (!legacy_) return;
    AskModel(prop::OutputSharpness, &block.outputSharpness, lookset);
    AskModel(prop::SharpnessStrength, &block.sharpnessStrength, lookset);
    AskModel(prop::SharpnessFineness, &block.sharpnessFineness, lookset);
    AskModel(prop::SharpnessThreshold, &block.sharpnessThreshold, lookset);
  }

  void SetLimitedMovieSettings() {
    if (photo_.facts.fileKind != kZelFileKind_RAWMovie || !IsLimitedModeSet(photo_.modes)) return;
    const uint32_t gamut = parse_.GetOr(prop::AsShotUseGamutTable, 0);
    if (gamut != 0) {
      to_.SetDefaultIfHeld(prop::UseGamutTable, gamut);
      to_.SetDefaultIfHeld(prop::GamutColorSpace, parse_.GetOr(prop::AsShotGamutColorSpace, 1));
      constexpr int kBT709 = 80;
      to_.SetDefaultIfHeld(prop::GamutMatrixCode,
                           static_cast<uint32_t>(parse_.GetOr(prop::AsShotGamutMatrixCode, kBT709)));
      to_.SetDefaultIfHeld(prop::GamutValue1, parse_.GetOr(prop::AsShotGamutValue1, 0));
      to_.SetDefaultIfHeld(prop::GamutValue2, parse_.GetOr(prop::AsShotGamutValue2, 0));
      to_.SetDefaultIfHeld(prop::GamutValue3, parse_.GetOr(prop::AsShotGamutValue3, 0));
    }
    to_.SetDefaultIfHeld(prop::LimitedModeSwitch, 1);
    to_.SetDefaultIfHeld(prop::LimitedModeValue1, 0);
    to_.SetDefaultIfHeld(prop::LimitedModeValue2, 0);
    to_.SetDefaultIfHeld(prop::VignettingLocked, 1);
    to_.SetDefaultIfHeld(prop::ChromaticAberrationLocked, 1);
    // As if no table were in use: it would also hide curves, colours and looks, which stay as shot.
    HideEditsInRecipe(to_, {gamut != 0, /*usesGamutTable=*/false, GetModelIndex(photo_.facts.modelID)});
  }

  void SetRecordedSettings() {
    SetCapturedLensSettings(photo_);
    if (double noise[2] = {}; AskModel(kZelPropertyModelNoiseReductionDefaults, &noise)) {
      to_.SetDefaultIfHeld(prop::LuminanceNoiseReduction, noise[0]);
      to_.SetDefaultIfHeld(prop::ChrominanceNoiseReduction, noise[1]);
    }
    CopyWhenPresent(prop::AsShotToneCurveRow, prop::ToneCurveRow);
    CopyWhenPresent(prop::LooksetID, prop::LooksetID);
    if (parse_.GetOr(prop::AsShotCameraToneTables, 0) != 0) {
      to_.SetIfHeld(prop::CameraToneTables, 1);  // hosts rely on seeing an edit here
      photo_.facts.hasToneTables = true;
    }
    for (const Property<double> property : {prop::LooksetContrast, prop::LooksetColor1, prop::LooksetColor2})
      CopyWhenPresent(property, property);
    CopyWhenPresent(prop::AsShotMonochromeToning, prop::MonochromeToning);
    CopyWhenPresent(prop::AsShotMonochromeFilter, prop::MonochromeFilter);
    SetSharpness();

    if (const std::vector<uint8_t> name = ReadBytes(parse_, kZelPropertyUserLooksetName); !name.empty())
      IfHeld(
          to_.SetDefaultPropertyData(kZelPropertyUserLooksetName, 0, static_cast<uint32_t>(name.size()), name.data()));
  }

  void SetSharpness() {
    if (uint32_t mode = 0; legacy_ && AskModel(prop::SharpnessMode, &mode))
      to_.SetDefaultIfHeld(prop::SharpnessMode, mode);
    CopyWhenPresent(prop::SharpnessStrength, prop::SharpnessStrength);
    if (double usual[2] = {}; AskModel(kZelPropertyModelSharpnessDefaults, &usual)) {
      to_.SetDefaultIfHeld(prop::SharpnessFineness, usual[0]);
      to_.SetDefaultIfHeld(prop::SharpnessThreshold, usual[1]);
    }
    CopyWhenPresent(prop::SharpnessFineness, prop::SharpnessFineness);  // what was recorded goes before what is usual
    CopyWhenPresent(prop::SharpnessThreshold, prop::SharpnessThreshold);
  }

  ZelPresetBlock EmptyBlock() {
    ZelPresetBlock block{};
    block.lookset = kNoLookset;
    block.levels = to_.GetOr(prop::LevelRecord, {}).levels;
    return block;
  }

  // With what the camera was set to, which the single settings hold by now.
  ZelPresetBlock RecordedBlock() {
    ZelPresetBlock block = EmptyBlock();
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

  // A photo is developed with the block of its Lookset. Once all blocks are there, at_capture_recipe.cpp copies that
  // one to the single settings.
  void SetPresetBlocks() {
    for (const uint32_t lookset : {kLookset135, kLooksetStandard, kLooksetPortrait, kLooksetLandscape, kLooksetNeutral,
                                   kLooksetExact, kLooksetMonochrome, kLooksetFine}) {
      ZelPresetBlock block = EmptyBlock();
      SetUsualSharpness(block, lookset);
      if (lookset != kLooksetFine) TakeLegacySharpness(block, lookset);  // for Fine hosts expect the usual sharpness
      SetCapturedRecord(to_, ZelLooksetPropertyId(lookset), block);
    }
    uint32_t recorded = parse_.GetOr(prop::LooksetID, kNoLookset);
    if (recorded == kLooksetAsShot) recorded = parse_.GetOr(prop::AsShotLooksetID, recorded);
    SetCapturedRecord(to_, kZelPropertyPresetBlockUser, IsUserLookset(recorded) ? RecordedBlock() : EmptyBlock());
    to_.SetDefaultIfHeld(prop::PresetBlockCustom, EmptyBlock());

    ZelPresetBlock asShot = RecordedBlock();
    if (IsEarlyCompactModel(photo_.facts.modelID)) SetUsualSharpness(asShot, kLooksetStandard);  // these recorded none
    TakeLegacySharpness(asShot, kLooksetAsShot);
    to_.SetDefaultIfHeld(prop::PresetBlockAsShot, asShot);
  }

  void SetDualPhotodiodeSettings() {
    if (parse_.GetOr(prop::HasDualPhotodiodeImage, 0) == 0) return;
    constexpr tagZelRect kNoArea{-1, -1, 0, 0};
    to_.SetDefaultIfHeld(prop::DualPhotodiodeSharpening, 0.0);
    to_.SetDefaultIfHeld(prop::DualPhotodiodeSharpeningLevel, 5.0);
    to_.SetDefaultIfHeld(prop::DualPhotodiodeLevel, 0.0);
    to_.SetDefaultIfHeld(prop::DualPhotodiodeLevelRegion, kNoArea);
    to_.SetDefaultIfHeld(prop::DualPhotodiodeRegion, kNoArea);
    for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_DualPhotodiode>) SetCapturedState(to_, id, 0);
  }

  void SetFrameSelection() {
    if (const auto selection = CapturedFrameSelection(parse_))
      SetCapturedRecord(to_, kZelPropertyFrameSelection, *selection);
    uint32_t frames = 0;
    if (photo_.facts.fileKind == kZelFileKind_RAWMovie && ReadFrameCount(parse_, &frames)) {
      std::array<FrameSelection, 1024 / sizeof(FrameSelection)> record{};        // only the first counts
      record[0] = {.count = frames, .first = 0, .last = frames, .selected = 0};  // hosts know the count as last frame
      SetCapturedRecord(to_, kZelPropertyMovieFrameSelection, record);
    }
  }

  PhotoState& photo_;
  CZelRecipe& to_;
  CZelParseData& parse_;
  CZelCombinedRecipe view_;
  const bool legacy_;
};

}  // namespace

bool ReadFrameCount(CZelParseData& parse, uint32_t* frames) {
  const auto* record = static_cast<const ZelOR3ParseRecord*>(parse.GetValuePointer(kZelPropertyOR3ParseRecord));
  if (!record) return false;
  const bool movie = record->vctpValue == 0;
  const ZelOR3Track& fullSizeRaw = record->tracks[2];
  *frames = (movie ? record->MainMovieTrack() : fullSizeRaw).sampleCount;
  return true;
}

std::optional<FrameSelection> CapturedFrameSelection(CZelParseData& parse) {
  uint32_t frames = 0;
  if (parse.GetOr(prop::IsMultiFrameRaw, 0) == 0 || !ReadFrameCount(parse, &frames) || frames == 0) return std::nullopt;
  const uint32_t selected = parse.GetOr(prop::DefaultFrameIndex, 0);
  return FrameSelection{.count = frames, .first = 0, .last = frames - 1, .selected = std::min(selected, frames - 1)};
}

void SetCapturedRawSettings(PhotoState& photo, bool hdr) { RawSettings(photo).Run(hdr); }

}  // namespace zel
