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

// The Looksets that HDR mode has too.
constexpr uint32_t kPresetsOfBothModes[] = {kLooksetAsShot,  kLooksetStandard, kLooksetPortrait, kLooksetLandscape,
                                            kLooksetNeutral, kLooksetExact,    kLooksetFine,     kLooksetMonochrome};

// Everything but the bit depth.
void TakeLevels(ZelPresetLevels& to, const ZelPresetLevels& from) {
  const double bitDepth = to.bitDepth;
  to = from;
  to.bitDepth = bitDepth;
}

// A camera module can look into the settings for the preset and the mode whose levels it is asked for.
void Choose(CZelRecipe& recipe, uint32_t lookset, uint32_t hdr) {
  recipe.SetIfHeld(prop::HDRMode, hdr);
  recipe.SetIfHeld(prop::LooksetID, lookset);
}

// The block of a Lookset gets the levels of the mode `hdr`. `recipe` is one of the layers behind `view`, so the choice
// shows there. It stays: whoever goes through several Looksets ends with UseLookset.
void RenewLevels(PhotoState& photo, CZelRecipe& recipe, ICZelPropertyContainer& view, uint32_t lookset, uint32_t hdr) {
  Choose(recipe, lookset, hdr);
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(lookset), &block)) return;
  TakeLevels(block.levels, hdr == 0 ? OrdinaryLevels(photo, view) : BuildPresetLevelRecord(photo, view, hdr).levels);
  block.linearTone = 0;  // HDR mode has none, and going back does not bring it back
  recipe.SetIfHeld(ZelLooksetPropertyId(lookset), block);
}

// Chooses the Lookset, and the levels in its block become those in use.
void UseLookset(CZelRecipe& recipe, ICZelPropertyContainer& view, uint32_t lookset, uint32_t hdr) {
  Choose(recipe, lookset, hdr);
  ZelPresetBlock block;
  if (!ReadPresetBlock(view, ZelLooksetPropertyId(lookset), &block)) return;
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  TakeLevels(record.levels, block.levels);
  recipe.SetIfHeld(prop::LevelRecord, record);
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
  record.levels.level4 = model.hdrOutputLow;
  record.levels.level5 = model.hdrOutputHigh;
  return record;
}

ZelPresetLevels OrdinaryLevels(PhotoState& photo, ICZelPropertyContainer& settings) {
  ZelLevelRecord record = BuildPresetLevelRecord(photo, settings, 0);
  const bool wasShotInThisMode = photo.atCapture && photo.atCapture->GetOr(prop::HDRMode, 0) == 0;
  if (wasShotInThisMode) photo.atCapture->ReadRecord(prop::LevelRecord, &record);
  return record.levels;
}

ZelRef<CZelRecipe> WithLevelsOfThisShot(PhotoState& photo, CZelRecipe& recipe) {
  // The levels from which those of the recipe count: of the photo that it came from, in the mode in which that was
  // developed. A recipe that does not tell them is taken as it is.
  ZelLevelRecord reference{};
  if (!photo.facts.isRaw() || !photo.parse || !recipe.ReadRecord(prop::ModelLevelRecord, &reference))
    return ZelRef<CZelRecipe>::Retain(&recipe);
  auto fitted = CloneOf(recipe);
  fitted->ResetIfHeld(prop::ModelLevelRecord);

  // The same levels of this photo, in the mode that it will have with the recipe. `view` still names the present mode;
  // the camera module that we ship tells the same levels there.
  auto mode = static_cast<uint32_t>(photo.modes.hdr);
  if (OffersHDRMode(photo)) mode = recipe.GetOr(prop::HDRMode, mode);
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const ZelPresetLevels own = BuildPresetLevelRecord(photo, view, mode).levels;

  const double otherWhite = reference.levels.white;
  // level5 is the end of the output, and HDR mode has its own.
  const bool isOfOtherMode = reference.levels.level5 != own.level5;
  if (isOfOtherMode) {
    ChangeLevels(*fitted, [&](ZelPresetLevels& levels) { TakeLevels(levels, own); });
  } else if (otherWhite > 0 && otherWhite != own.white) {
    ChangeLevels(*fitted, [&](ZelPresetLevels& levels) { levels.white *= own.white / otherWhite; });
  }
  return fitted;
}

void UseHdrLevelsAsShot(PhotoState& photo) {
  CZelRecipe& captured = *photo.atCapture;
  CZelCombinedRecipe view(nullptr, nullptr, &captured, photo.parse.get(), nullptr);
  const uint32_t lookset = captured.GetOr(prop::LooksetID, kLooksetAsShot);
  const uint32_t mode = captured.GetOr(prop::HDRMode, 0);  // off where limited mode develops the shot without it
  for (const uint32_t preset : kPresetsOfBothModes) RenewLevels(photo, captured, view, preset, 1);
  UseLookset(captured, view, lookset, mode);
}

void RenewPresetLevels(PhotoState& photo, uint32_t hdr) {
  if (!photo.atCapture) return;  // while the file cannot be read
  CZelRecipe& memory = *photo.memory;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  uint32_t lookset = view.GetOr(prop::LooksetID, kLooksetAsShot);
  for (const uint32_t preset : kPresetsOfBothModes) RenewLevels(photo, memory, view, preset, hdr);
  if (hdr == 0) {
    RenewLevels(photo, memory, view, kLookset135, hdr);
    const uint32_t recorded = photo.parse->GetOr(prop::AsShotLooksetID, 0);
    if (IsUserLookset(recorded)) RenewLevels(photo, memory, view, recorded, hdr);
    if (view.HasValue(kZelPropertyCustomLookset)) RenewLevels(photo, memory, view, kLooksetCustom, hdr);
  } else if (IsLooksetWithoutHDRMode(lookset)) {
    lookset = kLooksetAsShot;
  }
  UseLookset(memory, view, lookset, hdr);
}

void RevertPresetsToCaptured(PhotoState& photo, uint32_t hdr, std::span<const uint32_t> presets) {
  CZelRecipe& memory = *photo.memory;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  if (hdr != 0) memory.SetIfHeld(prop::RawSizeCode, kFullRawSize);  // which HDR mode needs
  for (const uint32_t preset : presets) {
    if (hdr != 0 && IsLooksetWithoutHDRMode(preset)) continue;
    photo.atCapture->CopyIfHeld(memory, ZelLooksetPropertyId(preset));
    RenewLevels(photo, memory, view, preset, hdr);
  }
  ZelPresetBlock asShot;
  if (ReadPresetBlock(view, prop::PresetBlockAsShot, &asShot)) ZelApplyPresetBlockToRecipe(memory, asShot);
  UseLookset(memory, view, kLooksetAsShot, hdr);
}

void ConvertOlderHdrRecipe(PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.model || !recipe.needsConversion()) return;  // which only HDR recipes in the older form do
  for (const uint32_t lookset : kPresetsOfBothModes) {
    auto chosen = MakeZel<CZelRecipe>();
    chosen->SetIfHeld(prop::LooksetID, lookset);
    CZelCombinedRecipe view(chosen.get(), &recipe, photo.atCapture.get(), photo.parse.get(), nullptr);
    const ZelPropertyID id = ZelLooksetPropertyId(lookset);
    ZelPresetBlock block{};
    if (!view.ReadRecord(id, &block)) continue;
    TakeLevels(block.levels, BuildPresetLevelRecord(photo, view, 1).levels);
    IfHeld(recipe.WriteRecord(id, block));
  }
  recipe.SetNeedsConversion(false);
}

}  // namespace zel
