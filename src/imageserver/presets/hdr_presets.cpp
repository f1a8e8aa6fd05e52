// Presets develop into a range of levels. HDR developing takes that range from the camera model, so changing between
// HDR and ordinary developing renews the levels of all presets.
#include <cmath>

#include "base/bytes.h"
#include "camera/raw_levels.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/presets/preset_blocks.h"
#include "property/looksets.h"

namespace zel {
namespace {

// Those that exist in both modes.
constexpr uint32_t kPresetsOfBothModes[] = {kLooksetAsShot,  kLooksetStandard, kLooksetPortrait, kLooksetLandscape,
                                            kLooksetNeutral, kLooksetExact,    kLooksetFine,     kLooksetMonochrome};

ZelPropertyID PlaceOf(uint32_t lookset) { return ZelLooksetPropertyId(static_cast<int32_t>(lookset)); }

// Everything but the bit depth.
void TakeRange(ZelPresetLevels& to, const ZelPresetLevels& from) {
  const double bitDepth = to.bitDepth;
  to = from;
  to.bitDepth = bitDepth;
}

bool ReadBlock(ICZelPropertyContainer& view, uint32_t lookset, ZelPresetBlock* block) {
  return ReadPresetBlock(view, PlaceOf(lookset), block);
}

ZelLevelRecord LevelsOf(ICZelPropertyContainer& recipe) {
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  ReadRecord(recipe, prop::LevelRecord, &record);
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
  recipe.SetIfHeld(PlaceOf(lookset), block);
}

void ApplyHdrModeToPreset(CZelImageServer& s, uint32_t lookset, uint32_t hdr) {
  CZelRecipe& captured = *s.atCapture;
  CZelCombinedRecipe view(nullptr, nullptr, s.atCapture.get(), s.parse.get(), nullptr);
  captured.SetIfHeld(prop::HDRMode, hdr);
  captured.SetIfHeld(prop::LooksetID, lookset);
  if (s.model) StoreRange(captured, view, lookset, BuildPresetLevelRecord(s, view, hdr).levels);
}

void ApplyHdrModeToMemoryPreset(CZelImageServer& s, uint32_t lookset, uint32_t hdr) {
  CZelCombinedRecipe view(s.layersWithoutProcess());
  s.memory->SetIfHeld(prop::HDRMode, hdr);
  s.memory->SetIfHeld(prop::LooksetID, lookset);
  if (!s.model) return;
  const uint32_t captured = s.atCapture->GetOr(prop::HDRMode, 1);
  const bool renewed = captured == 1 || (captured == 0 && hdr != 0);
  StoreRange(*s.memory, view, lookset,
             (renewed ? BuildPresetLevelRecord(s, view, hdr) : LevelsOf(*s.atCapture)).levels);
}

void RevertPresetToCaptured(CZelImageServer& s, uint32_t lookset, uint32_t hdr) {
  CZelRecipe& memory = *s.memory;
  ZelPresetBlock values{};
  if (s.atCapture && lookset == kLooksetAsShot) {
    CZelRecipe& captured = *s.atCapture;
    values.sharpnessStrength = captured.GetOr(prop::SharpnessStrength, 0);
    values.sharpnessFineness = captured.GetOr(prop::SharpnessFineness, 0);
    values.sharpnessThreshold = captured.GetOr(prop::SharpnessThreshold, 0);
    values.contrast = captured.GetOr(prop::LooksetContrast, 0);
    values.color1 = captured.GetOr(prop::LooksetColor1, 0);
    values.color2 = captured.GetOr(prop::LooksetColor2, 0);
    values.shadow = captured.GetOr(prop::Shadow, 0);
    values.highlight = captured.GetOr(prop::Highlight, 0);
    values.toning = captured.GetOr(prop::MonochromeToning, 0);
    values.filter = captured.GetOr(prop::MonochromeFilter, 0);
  } else {
    ZelGetLooksetDefaultDetailParams(s.facts.modelID, lookset, 0, &values.sharpnessStrength, &values.sharpnessFineness,
                                     &values.sharpnessThreshold);
  }
  memory.SetIfHeld(prop::HDRMode, hdr);
  memory.SetIfHeld(prop::LooksetID, lookset);
  if (!s.model) return;

  CZelCombinedRecipe view(s.layersWithoutProcess());
  const ZelLevelRecord record = BuildPresetLevelRecord(s, view, hdr);
  memory.SetIfHeld(prop::LevelRecord, record);
  memory.SetIfHeld(prop::LinearTone, 0);
  memory.SetIfHeld(prop::SharpnessStrength, values.sharpnessStrength);
  memory.SetIfHeld(prop::SharpnessFineness, values.sharpnessFineness);
  memory.SetIfHeld(prop::SharpnessThreshold, values.sharpnessThreshold);
  memory.SetIfHeld(prop::LooksetContrast, values.contrast);
  memory.SetIfHeld(prop::LooksetColor1, values.color1);
  memory.SetIfHeld(prop::LooksetColor2, values.color2);
  memory.SetIfHeld(prop::Shadow, values.shadow);
  memory.SetIfHeld(prop::Highlight, values.highlight);
  memory.SetIfHeld(prop::MonochromeToning, values.toning);
  memory.SetIfHeld(prop::MonochromeFilter, values.filter);

  ZelPresetBlock block;
  if (!ReadBlock(view, lookset, &block)) return;
  values.lookset = block.lookset;
  values.outputSharpness = values.sharpnessStrength;
  values.levels = block.levels;
  TakeRange(values.levels, record.levels);
  memory.SetIfHeld(PlaceOf(lookset), values);
}

}  // namespace

ZelLevelRecord BuildPresetLevelRecord(CZelImageServer& server, ICZelPropertyContainer& settings, uint32_t hdr) {
  ZelLevelRecord record{};
  record.levels = kZelDefaultPresetLevels;
  const double base = settings.GetOr(prop::ExposureBase, 1200);
  const double bias = server.parse ? server.parse->GetOr(prop::WhiteLevelBias, 0.0) : 0.0;
  record.levels.middle = base;
  if (hdr == 0 || settings.GetOr(prop::HighlightRangeMode, 0) == 2) record.levels.white *= std::exp2(bias);
  std::array<uint8_t, 1984> model{};
  if (hdr == 0 || !server.model ||
      server.model->GetDevelopPropertyData(settings, kZelPropertyModelParameters, 0, sizeof model, model.data()) !=
          kZelError_None)
    return record;
  record.levels.middle = base * std::exp2(LoadAs<double>(model.data() + 1552));
  record.levels.level4 = LoadAs<int32_t>(model.data() + 1544);
  record.levels.level5 = LoadAs<int32_t>(model.data() + 1548);
  return record;
}

void ApplyHdrModeToAtCaptureRecipe(CZelImageServer& server, uint32_t hdr) {
  if (!server.atCapture) return;
  CZelRecipe& captured = *server.atCapture;
  const uint32_t lookset = captured.GetOr(prop::LooksetID, kLooksetAsShot),
                 mode = captured.GetOr(prop::HDRMode, 0xFFFFFFFF);
  for (const uint32_t preset : kPresetsOfBothModes) ApplyHdrModeToPreset(server, preset, hdr);
  if (hdr == 0)
    for (const uint32_t preset : {135u, 33u, 34u, 35u, 255u}) ApplyHdrModeToPreset(server, preset, hdr);
  CZelCombinedRecipe view(nullptr, nullptr, server.atCapture.get(), server.parse.get(), nullptr);
  UseLevelsOf(captured, view, lookset);
  captured.SetIfHeld(prop::LooksetID, lookset);
  captured.SetIfHeld(prop::HDRMode, mode);
}

void ApplyHdrModeToMemoryRecipe(CZelImageServer& server, uint32_t hdr) {
  if (!server.memory || !server.atCapture) return;
  CZelCombinedRecipe view(server.layersWithoutProcess());
  uint32_t lookset = view.GetOr(prop::LooksetID, kLooksetAsShot);
  const uint32_t mode = view.GetOr(prop::HDRMode, 0xFFFFFFFF);
  for (const uint32_t preset : kPresetsOfBothModes) ApplyHdrModeToMemoryPreset(server, preset, hdr);
  if (hdr == 0) {
    ApplyHdrModeToMemoryPreset(server, kLookset135, hdr);
    const uint32_t recorded = server.parse ? server.parse->GetOr(prop::AsShotLooksetID, 0) : 0;
    if (IsUserLookset(recorded)) ApplyHdrModeToMemoryPreset(server, recorded, hdr);
    if (view.HasValue(kZelPropertyCustomLookset)) ApplyHdrModeToMemoryPreset(server, kLooksetCustom, hdr);
  } else if (IsLooksetWithoutHDRMode(lookset)) {
    lookset = kLooksetAsShot;  // those are not offered in HDR mode
  }
  UseLevelsOf(*server.memory, view, lookset);
  server.memory->SetIfHeld(prop::LooksetID, lookset);
  server.memory->SetIfHeld(prop::HDRMode, mode);
}

void RevertPresetsToCaptured(CZelImageServer& server, uint32_t hdr) {
  if (!server.memory) return;
  if (hdr != 0) {
    server.memory->SetIfHeld(prop::RawSizeCode, 1);
    for (const uint32_t preset : kPresetsOfBothModes) RevertPresetToCaptured(server, preset, hdr);
  } else {
    RevertPresetToCaptured(server, kLooksetAsShot, hdr);
  }
  CZelCombinedRecipe view(server.layersWithoutProcess());
  UseLevelsOf(*server.memory, view, kLooksetAsShot);
  server.memory->SetIfHeld(prop::LooksetID, kLooksetAsShot);
}

}  // namespace zel
