// Replacing, merging and setting back the settings of a photo.
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"

using namespace zel;

namespace {

// What selects the frame of a file is no edit: it survives when edits go.
class FrameSelections {
 public:
  FrameSelections(ICZelPropertyContainer& settings, bool movie) {
    Keep(settings, kZelPropertyFrameSelection);
    if (!movie) return;
    Keep(settings, kZelPropertyMovieFrameSelection);
    Keep(settings, kZelPropertyEmbeddedRecipe);
  }
  void RestoreTo(CZelRecipe& recipe) const {
    for (const auto& [id, bytes] : kept_)
      IfHeld(recipe.SetPropertyData(id, 0, static_cast<uint32_t>(bytes.size()), bytes.data()));
  }
  bool Has(ZelPropertyID id) const {
    for (const auto& value : kept_)
      if (value.first == id) return true;
    return false;
  }

 private:
  void Keep(ICZelPropertyContainer& settings, ZelPropertyID id) {
    if (auto bytes = ReadBytes(settings, id); !bytes.empty()) kept_.emplace_back(id, std::move(bytes));
  }
  std::vector<std::pair<ZelPropertyID, std::vector<uint8_t>>> kept_;
};

// These carry other settings along, so they are written like those of a host. The Lookset comes first.
constexpr ZelPropertyID kWrittenOneByOne[] = {
    kZelPropertyLooksetID,         kZelPropertyLevelRecord,
    kZelPropertyLinearTone,        kZelPropertyCameraToneTables,
    kZelPropertyLooksetContrast,   kZelPropertyLooksetColor1,
    kZelPropertyLooksetColor2,     kZelPropertyMonochromeToning,
    kZelPropertyMonochromeFilter,  kZelPropertyShadow,
    kZelPropertyHighlight,         kZelPropertySharpnessMode,
    kZelPropertyOutputSharpness,   kZelPropertySharpnessStrength,
    kZelPropertySharpnessFineness, kZelPropertySharpnessThreshold,
};

// Nothing is taken from the file for retouching, so both recipes get empty histories.
void ForgetRetouching(PhotoLayers& photo) {
  for (CZelRecipe* recipe : {photo.memory.get(), photo.file.get()}) {
    if (!recipe) continue;
    ZelStoreEmptyRetouchHistories(photo.parse.get(), *recipe, {.copyStamp = true, .dustDelete = true});
    if (recipe == photo.memory.get() ? recipe->Exists(prop::PartAdjustmentState)
                                     : recipe->HasValue(prop::PartAdjustmentState))
      recipe->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  }
  for (const ZelPropertyID id : kZelPartAdjustmentHistories) {
    photo.memory->ResetIfHeld(id);
    const auto* stored = photo.file ? photo.file->GetObject<CZelCopyStampHistoryData>(id) : nullptr;
    if (!stored) continue;
    const auto empty = MakeZel<CZelPartAdjustmentHistoryData>(stored->imageSize());
    photo.memory->SetObjectIfHeld(id, empty.get());
    photo.file->ResetIfHeld(id);
  }
}

}  // namespace

ZelError zel::SetRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe* given) {
  const LockScope scope(*photo.lock);
  if (!given) {
    ResetMemoryRecipe(photo);
    FollowStoredHDRMode(photo);
  } else {
    if (given->HasValue(prop::HDRMode)) ReadBeforeHDRModeChanges(photo);
    if (RawClassesDiffer(photo.facts.fileKind, given->fileKind())) return kZelError_NotCompatible;
    ZelRef<CZelRecipe> limited;  // the host's own recipe stays as it is
    if (IsLimitedModeSet(photo.modes)) {
      limited = MakeZel<CZelRecipe>();
      Check(limited->MergeFrom(given));
      ResetEditsForDevelopMode(*limited, given->GetOr(prop::UseGamutTable, 0) != 0, GetModelIndex(photo.facts.modelID));
      given = limited.get();
    }
    const auto mode = static_cast<int32_t>(given->GetOr(prop::HDRMode, static_cast<uint32_t>(photo.modes.hdr)));
    if (mode != photo.modes.hdr) ApplyHDRMode(photo, static_cast<uint32_t>(mode));
    if (const ZelError error = photo.memory->MergeFrom(given); error != kZelError_None) return error;
    if (given->HasValue(prop::Orientation)) ResetPendingRotation(*photo.memory);
    photo.pending.convertToneCurve |= given->HasValue(kZelPropertyChannelToneCurves);
    photo.pending.convertGeometry |= given->HasValue(prop::GeometryRecord) || given->HasValue(prop::FineRotation);
    for (const ZelPropertyID id : kWrittenOneByOne) {
      uint32_t type = 0, size = 0;
      const void* value = given->GetUnrevertedValuePointer(id);
      if (value && given->GetPropertySize(id, 0, &type, &size) == kZelError_None)
        IfPossible(WriteProperty(photo, id, 0, size, value));
    }
    CZelCombinedRecipe view(photo.recipes());
    if (given->HasValue(prop::ShotSetting))
      SetShotSetting(photo, static_cast<uint32_t>(view.GetOr(prop::ShotSetting, 0)));
    if (given->HasValue(prop::RawSizeCode))
      TryRawSizeChange(photo, photo.memory.get(), photo.file.get(), view, given->GetOr(prop::RawSizeCode, 1));
    ZelClearEmptyPastedHistories(photo.parse.get(), *given, *photo.memory);
    retouching.FollowSetRecipe(*given);
    if (photo.memory->HasValue(prop::ColorSpace) && photo.memory->GetOr(prop::ColorSpace, 0) == 0)
      photo.memory->SetIfHeld(prop::ColorSpace, DefaultColourSpace(photo));
    photo.memory->SetModified(true);
  }
  if (photo.process) photo.process->ClearCustomLooksetCaches();
  return kZelError_None;
}

ZelError zel::ReplaceRecipe(PhotoState& photo, CZelRecipe* given) {
  const LockScope scope(*photo.lock);
  if (given && given->HasValue(prop::HDRMode)) ReadBeforeHDRModeChanges(photo);
  if (given && RawClassesDiffer(photo.facts.fileKind, given->fileKind())) return kZelError_NotCompatible;
  const auto kept = ZelRef<CZelRecipe>::Retain(given);
  ResetMemoryRecipe(photo);
  const auto current = static_cast<uint32_t>(photo.modes.hdr);
  CZelCombinedRecipe view(given, photo.file.get(), photo.atCapture.get(), photo.parse.get(), nullptr);
  const uint32_t mode = view.GetOr(prop::HDRMode, current);
  if (!given) {
    FollowStoredHDRMode(photo);
  } else {
    if (mode != current) ApplyHDRMode(photo, mode);
    Check(photo.memory->MergeFrom(given));
    photo.pending.convertGeometry |= given->HasValue(prop::GeometryRecord);
  }
  if (photo.process) photo.process->ClearCustomLooksetCaches();
  return kZelError_None;
}

ZelError zel::RevertRecipeItemToCaptured(PhotoState& photo, Retouching& retouching, ZelPropertyID id) {
  const LockScope scope(*photo.lock);
  return retouching.GroupThatHolds(id) ? retouching.RevertGroupSetting(id) : RevertSetting(photo, id);
}

ZelError zel::RevertRecipeItemOfSizeToCaptured(PhotoState& photo) {
  const LockScope scope(*photo.lock);
  const double none = 0;
  const int32_t upright = 0;
  ZelError error = RevertSetting(photo, prop::TrimRect);
  if (error == kZelError_None && !IsUnsupported(photo.facts, prop::DistortionCorrection) &&
      photo.memory->Exists(prop::DistortionCorrection))
    error = WriteValue(photo, prop::DistortionCorrection, none);
  if (error == kZelError_None) error = WriteValue(photo, prop::Orientation, upright);
  if (error == kZelError_None) error = WriteValue(photo, prop::FineRotation, none);
  return error;
}

ZelError zel::RevertRecipeToCaptured(PhotoState& photo) {
  const LockScope scope(*photo.lock);
  CZelCombinedRecipe before(photo.layers());
  const FrameSelections frames(before, photo.facts.fileKind == kZelFileKind_RAWMovie);

  auto keptOfPackage = MakeZel<CZelRecipe>();
  if (photo.facts.package)
    for (const ZelPropertyID id : kZelPackageSettings) before.CopyIfHeld(*keptOfPackage, id);

  ResetMemoryRecipe(photo);
  frames.RestoreTo(*photo.memory);
  std::vector<ZelPropertyID> ids;
  for (const CZelProperty& property : photo.memory->properties())
    if (!frames.Has(property.id)) ids.push_back(property.id);
  for (const ZelPropertyID id : ids) {
    IfHeld(photo.memory->SetState3(id, CZelProperty::kRevertedToCapture));
    IfHeld(photo.memory->SetState2(id, CZelProperty::kRevertedToCapture));
  }
  photo.memory->SetModified(true);
  photo.memory->SetOption(1);
  if (photo.modes.shotSetting != 0) {
    photo.memory->SetIfHeld(prop::ShotSetting, 0);
    SetShotSetting(photo, 0);
  }
  if (const uint32_t code = DefaultRawSizeCode(photo.facts); code != photo.facts.rawSizeCode) {
    photo.memory->SetIfHeld(prop::RawSizeCode, code);
    CZelCombinedRecipe view(nullptr, nullptr, photo.atCapture.get(), nullptr, nullptr);
    TryRawSizeChange(photo, nullptr, photo.file.get(), view, code);
  }

  if (photo.status.parsed) ForgetRetouching(photo);  // else the marks above bring the empty histories of the shot
  if (photo.facts.package) {
    for (const ZelPropertyID id : kZelPackageSettings)
      if (keptOfPackage->HasValue(id)) keptOfPackage->CopyIfHeld(*photo.memory, id);
    IfPossible(RevertSetting(photo, prop::PackagePlanes));
  }
  return kZelError_None;
}

ZelError zel::RevertRecipeToLastSaved(PhotoState& photo) {
  const LockScope scope(*photo.lock);
  const FrameSelections frames(*photo.memory, true);
  ResetMemoryRecipe(photo);
  frames.RestoreTo(*photo.memory);
  FollowStoredHDRMode(photo);
  photo.memory->SetModified(true);
  photo.status.rereadFileRecipe = true;
  const uint32_t code = photo.file ? photo.file->GetOr(prop::RawSizeCode, DefaultRawSizeCode(photo.facts))
                                   : DefaultRawSizeCode(photo.facts);
  if (code != photo.facts.rawSizeCode) {
    CZelCombinedRecipe view(photo.recipes());
    TryRawSizeChange(photo, nullptr, nullptr, view, code);
  }
  return kZelError_None;
}

ZelError zel::SetImageType(PhotoState& photo, uint32_t kind) {
  const LockScope scope(*photo.lock);
  const bool changed = kind != photo.facts.fileKind;
  for (auto* layer : {&photo.atCapture, &photo.file, &photo.memory}) {
    if (!*layer) continue;
    if (changed) {
      auto recipe =
          MakeZel<CZelRecipe>(ZelIsRawFileKind(kind) || kind == kZelFileKind_Unknown ? CZelRecipe::IDs::All
                                                                                     : CZelRecipe::IDs::WithoutRawOnly);
      Check(recipe->MergeFrom(layer->get()));
      *layer = std::move(recipe);
    }
    (*layer)->SetFileKind(kind);
  }
  photo.facts.fileKind = kind;
  return kZelError_None;
}
