// Handing settings out, ready for use on other photos: values that belong to this file or camera are left out, and the
// state of retouching is summed up.
#include <array>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/looks/lookset_id.h"
#include "core/arrays.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/retouching/retouch_settings.h"
#include "imageserver/settings/recipe_changes.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "run/lens_state.h"

using namespace zel;

namespace {

class OutputRecipe {
 public:
  OutputRecipe(CZelImageServer& server, CZelRecipe& recipe)
      : s(server),
        recipe(recipe),
        view(&recipe, server.file.get(), server.atCapture.get(), server.parse.get(), nullptr) {}

  void Prepare() {
    if (IsLimitedModeSet(s.modes)) KeepLimitedSettings();
    Reset(kZelPropertyEmbeddedRecipe);
    AttachUserLookset();
    AddWhatFilesKnow();
    if (s.IsAsShotPresetSelected(view)) Reset(prop::LinearTone);
    KeepLensSettings();
    KeepTone();
    SumUpRetouching();
    if (!SupportsReducedRawSizes(s.facts)) Reset(prop::RawSizeCode);
    if (recipe.GetOr(prop::HDRMode, 0) == 1)
      recipe.SetIfHeld(prop::HDRMode, 1);  // as a setting, also when it was shot so
    ResetPendingRotation(recipe);
    recipe.SetModelID(s.facts.modelID);
    for (const ZelPropertyID id : s.facts.unsupportedIds) recipe.RemoveProperty(id);
  }

 private:
  template <class... IDs>
  void Reset(IDs... ids) {
    (recipe.ResetIfHeld(ids), ...);
  }
  void KeepLimitedSettings();
  void AttachUserLookset();
  void AddWhatFilesKnow();
  void KeepLensSettings();
  void KeepTone();
  void SumUpRetouching();

  CZelImageServer& s;
  CZelRecipe& recipe;
  CZelCombinedRecipe view;
};

void OutputRecipe::KeepLimitedSettings() {
  const bool gamutShot = s.parse->GetOr(prop::AsShotUseGamutTable, 0) != 0;
  const bool gamut = gamutShot && recipe.GetOr(prop::UseGamutTable, 0) != 0;
  ResetEditsForDevelopMode(recipe, gamut, GetModelIndex(s.facts.modelID));
  if (!gamutShot) ResetFeatureC4Settings(recipe);
  if (gamut) ResetPresetSettings(recipe);
  Reset(prop::ModelLevelRecord, prop::LuminanceNoiseReduction, prop::ChrominanceNoiseReduction, prop::DistortionMode,
        prop::FocalLengthOverrideFraction, prop::FocalLengthOverride);
  const uint32_t locked = recipe.GetOr(prop::ChromaticAberrationLocked, 1);
  if (locked != 0)
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue);
  if (recipe.GetOr(prop::VignettingLocked, locked) != 0) Reset(prop::VignettingCorrection);
}

// One of the camera's user Looksets travels with its tables, since other cameras do not have it.
void OutputRecipe::AttachUserLookset() {
  const uint32_t lookset = recipe.GetOr(prop::LooksetID, 0);
  if (!IsUserLookset(lookset)) return;
  const auto blob = [this](ZelPropertyID id) -> CZelCustomLKData::Bytes {
    uint32_t type = 0, size = 0;
    if (s.parse->GetPropertySize(id, 0, &type, &size) != kZelError_None || size == 0) return nullptr;
    auto bytes = std::make_shared<std::vector<uint8_t>>(size);
    return s.parse->GetPropertyData(id, 0, size, bytes->data()) == kZelError_None ? bytes : nullptr;
  };
  const auto name = blob(kZelPropertyUserLooksetName);
  const auto first = blob(kZelPropertyUserLooksetGridSRGB), second = blob(kZelPropertyUserLooksetGridOther);
  uint32_t base = 0;
  if (!name || !first || !second || ZelResolveLooksetId(&view, &base) != kZelError_None) return;
  const auto custom = MakeZel<CZelCustomLKData>();
  custom->version = 1;
  custom->name = name;
  auto baseBytes = std::make_shared<std::vector<uint8_t>>(sizeof base);
  StoreAs(baseBytes->data(), base);
  custom->toneBlock = baseBytes;
  custom->tables[0] = first;
  custom->tables[1] = second;
  recipe.SetObjectIfHeld(kZelPropertyCustomLookset, custom.get());
  ZelPresetBlock block{};
  if (ReadRecord(view, kZelPropertyPresetBlockUser, &block)) recipe.SetIfHeld(prop::PresetBlockCustom, block);
}

void OutputRecipe::AddWhatFilesKnow() {
  double fraction = 0;
  if (s.Get(prop::FocalLengthOverrideFraction, &fraction) == kZelError_None)
    recipe.SetIfHeld(prop::FocalLengthOverrideFraction, fraction);
  for (const ZelPropertyID id :
       {kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID, kZelPropertyNestedLooksetBaseID}) {
    uint32_t value = 0;
    if (s.parse->GetPropertyData(id, 0, sizeof value, &value) == kZelError_None) recipe.SetIfHeld(id, value);
  }
  recipe.SetIfHeld(prop::PastedExposureBase, s.parse->GetOr(prop::ExposureBase, 1200));
  uint32_t step = 0;
  if (s.parse->Get(prop::UsesKTOStep, &step) == kZelError_None) recipe.SetIfHeld(prop::PastedUsesKTOStep, step);
  const uint32_t offersRow = 1;
  if (ZelIsGen100GroupModel(s.facts.modelID)) recipe.SetIfHeld(prop::PastedOffersToneCurveRow, offersRow);
}

void OutputRecipe::KeepLensSettings() {
  if (!s.facts.lensFlag) {
    Reset(prop::DistortionMode, prop::FocalLengthOverrideFraction);
  } else if (view.StateOf(prop::DistortionCorrection) == 0) {
    recipe.SetIfHeld(prop::DistortionMode, 0);
    Reset(prop::FocalLengthOverrideFraction);
  } else if (view.GetOr(prop::DistortionMode, 0xFFFFFFFF) != 1) {
    Reset(prop::FocalLengthOverrideFraction);
  }
  if (view.StateOf(prop::RestorationAmount) == 1 && ZelIsCVXEnabled(view, *s.parse))
    Reset(prop::ChromaticAberrationCorrection, prop::ChromaticAberrationRed, prop::ChromaticAberrationBlue,
          prop::DiffractionCorrection);
  if (!OffersDiffractionCorrection(s)) Reset(prop::DiffractionCorrection);
}

void OutputRecipe::KeepTone() {
  if (view.StateOf(prop::AutoBrightness) == 0 || !HasLiraReference(*s.parse)) Reset(prop::UseLiraReference);
  const bool cameraTone = s.IsAsShotPresetSelected(view) && view.GetOr(prop::CameraToneTables, 0) == 1;
  if (view.GetOr(prop::LinearTone, 0) != 1 && !cameraTone) return;
  recipe.SetStateIfHeld(prop::AutoBrightness, 0);
  for (const ZelPropertyID id : {kZelPropertyLooksetContrast, kZelPropertyShadow, kZelPropertyHighlight}) {
    const double none = 0;
    recipe.SetIfHeld(id, none);
  }
}

void OutputRecipe::SumUpRetouching() {
  const ZelRetouchSummary summary = ZelSummariseRetouchHistories(view, s.parse.get());
  recipe.SetIfHeld(prop::CopyStampActive, summary.copyStampActive);
  if (summary.dustDeleteAvailable) {
    recipe.SetIfHeld(prop::DustDeleteActive, summary.dustDeleteActive);
  } else {
    Reset(prop::DustDeleteActive);
  }
}

// Fills a recipe from layers, later ones over earlier ones.
ZelError Fill(CZelImageServer& s, CZelRecipe& recipe, std::initializer_list<const CZelRecipe*> layers) {
  return Guarded([&] {
    for (const CZelRecipe* layer : layers)
      if (layer)
        if (const ZelError error = recipe.MergeFrom(layer); error != kZelError_None) return error;
    OutputRecipe(s, recipe).Prepare();
    recipe.SetFileKind(s.facts.fileKind);
    return kZelError_None;
  });
}

}  // namespace

void zel::PrepareOutputRecipe(CZelImageServer& server, CZelRecipe& recipe) {
  OutputRecipe(server, recipe).Prepare();
  recipe.SetFileKind(server.facts.fileKind);
}

ZelError CZelImageServer::GetFullRecipe(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Fill(*this, recipe, {atCapture.get(), file.get(), memory.get()});
}

ZelError CZelImageServer::GetFullRecipeWithoutMemoryRecipe(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Fill(*this, recipe, {atCapture.get(), file.get()});
}

ZelError CZelImageServer::GetMemoryRecipeWithSetup(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Fill(*this, recipe, {memory.get()});
}

ZelError CZelImageServer::GetDefaultRecipe(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Fill(*this, recipe, {defaults.get()});
}

ZelError CZelImageServer::GetFileRecipe(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Fill(*this, recipe, {file.get()});
}

// As it is, also before the file was read.
ZelError CZelImageServer::GetMemoryRecipe(CZelRecipe& recipe) {
  const LockScope scope(*lock);
  const ZelError error = recipe.MergeFrom(memory.get());
  recipe.SetFileKind(facts.fileKind);
  return error;
}

ZelError CZelImageServer::GetGroupRecipe(CZelNumberArray& groups, CZelObject& object) {
  auto* recipe = As<CZelRecipe>(&object);
  if (!recipe) return kZelError_NotSupported;
  const LockScope scope(*lock);
  if (const ZelError error = Refresh(); error != kZelError_None) return error;
  return Guarded([&] {
    CZelCombinedRecipe view(memory.get(), file.get(), atCapture.get(), nullptr, nullptr);
    const ZelError error = CopyListedPropertiesTo(view, groups.items(), *recipe);
    if (error == kZelError_None) OutputRecipe(*this, *recipe).Prepare();
    recipe->SetFileKind(facts.fileKind);
    return error;
  });
}
