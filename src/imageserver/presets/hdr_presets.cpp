#include "imageserver/presets/hdr_presets.h"

#include <algorithm>
#include <cmath>

#include "camera/raw_levels.h"
#include "colour/model_blocks.h"
#include "core/clone.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "property/looksets.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// Those that exist in both modes.
constexpr uint32_t kPresetsOfBothModes[] = {kLooksetAsShot,  kLooksetStandard, kLooksetPortrait, kLooksetLandscape,
                                            kLooksetNeutral, kLooksetExact,    kLooksetFine,     kLooksetMonochrome};

// Everything but the bit depth.
void TakeRange(ZelPresetLevels& to, const ZelPresetLevels& from) {
  const double bitDepth = to.bitDepth;
  to = from;
  to.bitDepth = bitDepth;
}

bool ReadBlock(ICZelPropertyContainer& view, uint32_t lookset, ZelPresetBlock* block) {
  return ReadPresetBlock(view, ZelLooksetPropertyId(lookset), block);
}

ZelLevelRecord LevelsOf(ICZelPropertyContainer& recipe) {
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  recipe.ReadRecord(prop::LevelRecord, &record);
  return record;
}

// The level record of the recipe becomes that of a preset.
void UseLevelsOf(CZelRecipe& recipe, ICZelPropertyContainer& view, uint32_t lookset) {
  ZelPresetBlock block;
  if (!ReadBlock(view, lookset, &block)) return;
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  TakeRange(record.levels, block.levels);
  recipe.SetIfHeld(prop::LevelRecord, record);
}

void StoreRange(CZelRecipe& recipe, ICZelPropertyContainer& view, uint32_t lookset, const ZelPresetLevels& levels) {
  ZelPresetBlock block;
  if (!ReadBlock(view, lookset, &block)) return;
  block.linearTone = 0;
  TakeRange(block.levels, levels);
  recipe.SetIfHeld(ZelLooksetPropertyId(lookset), block);
}

// The recipe names the preset and the mode meanwhile: the module of the camera model answers for those.
void ApplyHdrModeToPreset(PhotoState& photo, uint32_t lookset, uint32_t hdr) {
  CZelRecipe& captured = *photo.atCapture;
  CZelCombinedRecipe view(nullptr, nullptr, photo.atCapture.get(), photo.parse.get(), nullptr);
  captured.SetIfHeld(prop::HDRMode, hdr);
  captured.SetIfHeld(prop::LooksetID, lookset);
  if (photo.model) StoreRange(captured, view, lookset, BuildPresetLevelRecord(photo, view, hdr).levels);
}

void ApplyHdrModeToMemoryPreset(PhotoState& photo, uint32_t lookset, uint32_t hdr) {
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  photo.memory->SetIfHeld(prop::HDRMode, hdr);
  photo.memory->SetIfHeld(prop::LooksetID, lookset);
  if (!photo.model) return;
  const bool asShot = hdr == 0 && photo.atCapture->GetOr(prop::HDRMode, 1) == 0;
  StoreRange(*photo.memory, view, lookset,
             (asShot ? LevelsOf(*photo.atCapture) : BuildPresetLevelRecord(photo, view, hdr)).levels);
}

void RevertPresetToCaptured(PhotoState& photo, uint32_t lookset, uint32_t hdr) {
  CZelRecipe& memory = *photo.memory;
  ZelPresetBlock values{};
  if (photo.atCapture && lookset == kLooksetAsShot) {
    ZelStorePresetParametersInBlock(*photo.atCapture, values);
    values.linearTone = 0;
  } else {
    ZelGetLooksetDefaultDetailParams(photo.facts.modelID, lookset, 0, &values.sharpnessStrength,
                                     &values.sharpnessFineness, &values.sharpnessThreshold);
  }
  values.outputSharpness = values.sharpnessStrength;
  memory.SetIfHeld(prop::HDRMode, hdr);
  memory.SetIfHeld(prop::LooksetID, lookset);
  if (!photo.model) return;

  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const ZelLevelRecord record = BuildPresetLevelRecord(photo, view, hdr);
  ZelApplyPresetBlockToRecipe(memory, values);
  memory.SetIfHeld(prop::LevelRecord, record);

  ZelPresetBlock block;
  if (!ReadBlock(view, lookset, &block)) return;
  values.lookset = block.lookset;
  values.levels = block.levels;
  TakeRange(values.levels, record.levels);
  memory.SetIfHeld(ZelLooksetPropertyId(lookset), values);
}

}  // namespace

ZelLevelRecord BuildPresetLevelRecord(PhotoState& photo, ICZelPropertyContainer& settings, uint32_t hdr) {
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  const double base = settings.GetOr(prop::ExposureBase, 1200);
  const double bias = photo.parse ? photo.parse->GetOr(prop::WhiteLevelBias, 0.0) : 0.0;
  record.levels.middle = base;
  const bool hasExtendedHighlights = settings.GetOr(prop::HighlightRangeMode, 0) == 2;
  if (hdr == 0 || hasExtendedHighlights) record.levels.white *= std::exp2(bias);
  ZelModelParameters model{};
  if (hdr == 0 || !photo.model ||
      photo.model->GetDevelopPropertyData(settings, prop::ModelParameters, 0, sizeof model, &model) != kZelError_None)
    return record;
  record.levels.middle = base * std::exp2(model.hdrMiddleStops);
  record.levels.level4 = model.hdrOutputLow;
  record.levels.level5 = model.hdrOutputHigh;
  return record;
}

ZelRef<CZelRecipe> WithLevelsOfThisShot(PhotoState& photo, CZelRecipe& recipe) {
  ZelLevelRecord shot{};  // recipes that do not tell those of their shot are taken as they are
  if (!photo.facts.isRaw() || !photo.parse || !recipe.ReadRecord(prop::ModelLevelRecord, &shot))
    return ZelRef<CZelRecipe>::Retain(&recipe);
  auto fitted = CloneOf(recipe);
  fitted->ResetIfHeld(prop::ModelLevelRecord);
  const auto mode = static_cast<uint32_t>(photo.modes.hdr);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const ZelPresetLevels own =
      BuildPresetLevelRecord(photo, view, OffersHDRMode(photo) ? recipe.GetOr(prop::HDRMode, mode) : mode).levels;
  const double change = own.white / shot.levels.white;
  const bool ofOtherMode = shot.levels.level5 != own.level5;  // HDR mode ends at a level of its own
  if (!ofOtherMode && (change == 1 || !(shot.levels.white > 0))) return fitted;
  ChangeLevels(*fitted, [&](ZelPresetLevels& levels) {
    if (ofOtherMode) return TakeRange(levels, own);
    levels.white *= change;
  });
  return fitted;
}

void ApplyHdrModeToAtCaptureRecipe(PhotoState& photo, uint32_t hdr) {
  if (!photo.atCapture) return;
  CZelRecipe& captured = *photo.atCapture;
  const uint32_t lookset = captured.GetOr(prop::LooksetID, kLooksetAsShot),
                 mode = captured.GetOr(prop::HDRMode, kNoValue);
  for (const uint32_t preset : kPresetsOfBothModes) ApplyHdrModeToPreset(photo, preset, hdr);
  if (hdr == 0)  // HDR mode does not have these
    for (const uint32_t preset : {kLookset135, kLooksetUser1, kLooksetUser2, kLooksetUser3, kLooksetCustom})
      ApplyHdrModeToPreset(photo, preset, hdr);
  CZelCombinedRecipe view(nullptr, nullptr, photo.atCapture.get(), photo.parse.get(), nullptr);
  UseLevelsOf(captured, view, lookset);
  captured.SetIfHeld(prop::LooksetID, lookset);
  captured.SetIfHeld(prop::HDRMode, mode);
}

void ApplyHdrModeToMemoryRecipe(PhotoState& photo, uint32_t hdr) {
  if (!photo.memory || !photo.atCapture) return;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  uint32_t lookset = view.GetOr(prop::LooksetID, kLooksetAsShot);
  const uint32_t mode = view.GetOr(prop::HDRMode, kNoValue);
  for (const uint32_t preset : kPresetsOfBothModes) ApplyHdrModeToMemoryPreset(photo, preset, hdr);
  if (hdr == 0) {
    ApplyHdrModeToMemoryPreset(photo, kLookset135, hdr);
    const uint32_t recorded = photo.parse ? photo.parse->GetOr(prop::AsShotLooksetID, 0) : 0;
    if (IsUserLookset(recorded)) ApplyHdrModeToMemoryPreset(photo, recorded, hdr);
    if (view.HasValue(kZelPropertyCustomLookset)) ApplyHdrModeToMemoryPreset(photo, kLooksetCustom, hdr);
  } else if (IsLooksetWithoutHDRMode(lookset)) {
    lookset = kLooksetAsShot;  // those are not offered in HDR mode
  }
  UseLevelsOf(*photo.memory, view, lookset);
  photo.memory->SetIfHeld(prop::LooksetID, lookset);
  photo.memory->SetIfHeld(prop::HDRMode, mode);
}

void RevertPresetsToCaptured(PhotoState& photo, uint32_t hdr, std::span<const uint32_t> presets) {
  if (!photo.memory) return;
  if (hdr != 0) photo.memory->SetIfHeld(prop::RawSizeCode, 1);  // the full one, which HDR mode needs
  // In ordinary developing hosts expect only the preset as shot here.
  for (const uint32_t preset : kPresetsOfBothModes)
    if ((hdr != 0 || preset == kLooksetAsShot) && std::ranges::count(presets, preset) != 0)
      RevertPresetToCaptured(photo, preset, hdr);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  UseLevelsOf(*photo.memory, view, kLooksetAsShot);
  photo.memory->SetIfHeld(prop::LooksetID, kLooksetAsShot);
}

void RefreshPresetRecords(PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.model || !recipe.needsConversion()) return;
  for (const uint32_t lookset : kPresetsOfBothModes) {
    auto selected = MakeZel<CZelRecipe>();
    selected->SetIfHeld(prop::LooksetID, lookset);
    CZelCombinedRecipe view(selected.get(), &recipe, photo.atCapture.get(), photo.parse.get(), nullptr);
    const ZelPropertyID id = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block{};
    if (!view.ReadRecord(id, &block)) continue;
    TakeRange(block.levels, BuildPresetLevelRecord(photo, view, 1).levels);
    IfHeld(recipe.WriteRecord(id, block));
  }
  recipe.SetNeedsConversion(false);
}

}  // namespace zel
