#include "imageserver/presets/hdr_presets.h"

#include <cmath>

#include "colour/model_blocks.h"
#include "core/clone.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "property/looksets.h"
#include "property/setting_rules.h"

namespace zel {
namespace {

// All but the bit depth, which can carry marks.
void TakeLevels(ZelPresetLevels& to, const ZelPresetLevels& from) {
  const double bitDepth = to.bitDepth;
  to = from;
  to.bitDepth = bitDepth;
}

}  // namespace

ZelLevelRecord BuildPresetLevelRecord(PhotoState& photo, ICZelPropertyContainer& settings, uint32_t hdr) {
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  record.levels.middle = settings.GetOr(prop::ExposureBase, 1200);
  // How much more of the highlights the camera has kept. HDR mode shows them only where it recorded an extended range.
  const double stops = photo.parse ? photo.parse->GetOr(prop::WhiteLevelBias, 0.0) : 0.0;
  const bool hasExtendedRange = settings.GetOr(prop::HighlightRangeMode, 0) == 2;
  if (hdr == 0 || hasExtendedRange) record.levels.white *= std::exp2(stops);
  ZelModelParameters model{};
  if (hdr == 0 || !photo.model ||
      photo.model->GetDevelopPropertyData(settings, prop::ModelParameters, 0, sizeof model, &model) != kZelError_None)
    return record;
  record.levels.middle *= std::exp2(model.hdrMiddleStops);
  record.levels.outputLow = model.hdrOutputLow;
  record.levels.outputHigh = model.hdrOutputHigh;
  return record;
}

ZelPresetLevels OrdinaryLevels(PhotoState& photo, ICZelPropertyContainer& settings) {
  ZelLevelRecord record = BuildPresetLevelRecord(photo, settings, 0);
  const bool wasShotInOrdinaryMode = photo.atCapture && photo.atCapture->GetOr(prop::HDRMode, 0) == 0;
  if (wasShotInOrdinaryMode) photo.atCapture->ReadRecord(prop::LevelRecord, &record);
  return record.levels;
}

ZelRef<CZelRecipe> WithLevelsOfThisShot(PhotoState& photo, CZelRecipe& recipe) {
  ZelLevelRecord there{};  // the levels that the other shot has without edits: they travel with the recipe
  if (!photo.facts.isRaw() || !photo.parse || !recipe.ReadRecord(prop::ModelLevelRecord, &there))
    return ZelRef<CZelRecipe>::Retain(&recipe);

  // The levels that this shot has without edits, in the mode in which the recipe will be used.
  const auto modeNow = static_cast<uint32_t>(photo.modes.hdr);
  const uint32_t mode = OffersHDRMode(photo) ? recipe.GetOr(prop::HDRMode, modeNow) : modeNow;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const ZelLevelRecord here = BuildPresetLevelRecord(photo, view, mode);

  auto fitted = CloneOf(recipe);
  if (there.levels.outputHigh != here.levels.outputHigh) {  // from the other mode, which not every recipe names
    ChangeLevels(*fitted, [&](ZelPresetLevels& levels) { TakeLevels(levels, here.levels); });
  } else if (there.levels.white > 0 && there.levels.white != here.levels.white) {
    ChangeLevels(*fitted, [&](ZelPresetLevels& levels) { levels.white *= here.levels.white / there.levels.white; });
  }
  fitted->ResetIfHeld(prop::ModelLevelRecord);  // from here on its levels count from those of this shot
  return fitted;
}

namespace {

// The Looksets that HDR mode has too.
constexpr uint32_t kPresetsOfBothModes[] = {kLooksetAsShot,  kLooksetStandard, kLooksetPortrait, kLooksetLandscape,
                                            kLooksetNeutral, kLooksetExact,    kLooksetFine,     kLooksetMonochrome};

// In HDR mode the module of the camera tells the levels. It can look into the settings for the mode and the Lookset, so
// it gets a copy in which these are chosen.
ZelPresetLevels HdrLevels(PhotoState& photo, ZelLayers layers, uint32_t lookset) {
  const auto chosen = MakeZel<CZelRecipe>();
  if (layers.memory) layers.memory->CopyAllTo(*chosen);
  chosen->SetIfHeld(prop::HDRMode, 1);
  chosen->SetIfHeld(prop::LooksetID, lookset);
  layers.memory = chosen.get();
  CZelCombinedRecipe view(layers);
  return BuildPresetLevelRecord(photo, view, 1).levels;
}

// Writes the block that `view` has for the Lookset into `recipe`, with the levels of the mode `hdr`.
void RenewLevels(PhotoState& photo, CZelRecipe& recipe, CZelCombinedRecipe& view, uint32_t lookset, uint32_t hdr) {
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(lookset), &block)) return;
  TakeLevels(block.levels, hdr == 0 ? OrdinaryLevels(photo, view) : HdrLevels(photo, view.layers(), lookset));
  block.linearTone = 0;  // HDR mode has none, and going back does not bring it back
  recipe.SetIfHeld(ZelLooksetPropertyId(lookset), block);
}

// Chooses the Lookset and the mode, and the levels in the Lookset's block become those in use.
void UseLookset(CZelRecipe& recipe, CZelCombinedRecipe& view, uint32_t lookset, uint32_t hdr) {
  recipe.SetIfHeld(prop::HDRMode, hdr);
  recipe.SetIfHeld(prop::LooksetID, lookset);
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(lookset), &block)) return;
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  TakeLevels(record.levels, block.levels);
  recipe.SetIfHeld(prop::LevelRecord, record);
}

}  // namespace

void UseHdrLevelsAsShot(PhotoState& photo) {
  CZelRecipe& captured = *photo.atCapture;
  CZelCombinedRecipe view(nullptr, nullptr, &captured, photo.parse.get(), nullptr);
  // Limited mode can have switched HDR mode off: the levels are those of the shot even then.
  for (const uint32_t lookset : kPresetsOfBothModes) RenewLevels(photo, captured, view, lookset, 1);
  // Lookset and mode stay as they are: this brings the new levels of that Lookset into use.
  UseLookset(captured, view, captured.GetOr(prop::LooksetID, kLooksetAsShot), captured.GetOr(prop::HDRMode, 0));
}

void RenewPresetLevels(PhotoState& photo, uint32_t hdr) {
  if (!photo.atCapture) return;  // while the file cannot be read
  CZelRecipe& memory = *photo.memory;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  for (const uint32_t lookset : kPresetsOfBothModes) RenewLevels(photo, memory, view, lookset, hdr);
  if (hdr == 0) {
    RenewLevels(photo, memory, view, kLookset135, hdr);
    const uint32_t recorded = photo.parse->GetOr(prop::AsShotLooksetID, 0);
    if (IsUserLookset(recorded)) RenewLevels(photo, memory, view, recorded, hdr);
    if (view.HasValue(kZelPropertyCustomLookset)) RenewLevels(photo, memory, view, kLooksetCustom, hdr);
  }
  const uint32_t chosen = view.GetOr(prop::LooksetID, kLooksetAsShot);
  const bool isOffered = hdr == 0 || !IsLooksetWithoutHDRMode(chosen);
  UseLookset(memory, view, isOffered ? chosen : uint32_t{kLooksetAsShot}, hdr);
}

void RevertPresetsToCaptured(PhotoState& photo, uint32_t hdr, std::span<const uint32_t> presets) {
  CZelRecipe& memory = *photo.memory;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  if (hdr != 0) memory.SetIfHeld(prop::RawSizeCode, kFullRawSize);  // which HDR mode needs
  for (const uint32_t lookset : presets) {
    if (hdr != 0 && IsLooksetWithoutHDRMode(lookset)) continue;
    photo.atCapture->CopyIfHeld(memory, ZelLooksetPropertyId(lookset));
    RenewLevels(photo, memory, view, lookset, hdr);
  }
  UseLookset(memory, view, kLooksetAsShot, hdr);
  ZelPresetBlock asShot;  // UseLookset takes only the levels out of it
  if (ReadPresetBlock(view, prop::PresetBlockAsShot, &asShot)) ZelApplyPresetBlockToRecipe(memory, asShot);
}

void ConvertOlderHdrRecipe(PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.model || !recipe.needsConversion()) return;  // which only HDR recipes in the older form do
  CZelCombinedRecipe view(nullptr, &recipe, photo.atCapture.get(), photo.parse.get(), nullptr);
  for (const uint32_t lookset : kPresetsOfBothModes) {
    const ZelPropertyID id = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block{};
    if (!view.ReadRecord(id, &block)) continue;
    TakeLevels(block.levels, HdrLevels(photo, view.layers(), lookset));
    IfHeld(recipe.WriteRecord(id, block));
  }
  recipe.SetNeedsConversion(false);
}

}  // namespace zel
