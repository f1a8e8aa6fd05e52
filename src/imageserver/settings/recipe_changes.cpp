// Replacing, merging and setting back the settings of a photo.
#include <algorithm>
#include <span>
#include <utility>

#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "colour/looks/lookset_id.h"
#include "core/clone.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/refresh.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/looksets.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// What selects the frame of a file is no edit: it survives when edits go. In a movie so does the recipe with which a
// frame was saved, as it selects that frame.
constexpr ZelPropertyID kFrameOfSeries[] = {kZelPropertyFrameSelection};
constexpr ZelPropertyID kFrameOfMovie[] = {kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection,
                                           kZelPropertyEmbeddedRecipe};

ZelRef<CZelRecipe> CopyOfOnly(std::span<const ZelPropertyID> ids, ICZelPropertyContainer& settings) {
  auto recipe = MakeZel<CZelRecipe>();
  for (const ZelPropertyID id : ids)
    if (const auto bytes = ReadBytes(settings, id); !bytes.empty())
      IfHeld(recipe->SetPropertyData(id, 0, static_cast<uint32_t>(bytes.size()), bytes.data()));
  return recipe;
}

// What a host chooses with a Lookset.
constexpr bool IsChosenWithLookset(const SettingRule& rule) {
  return rule.Is(OfLookset) || rule.id == kZelPropertyCameraToneTables;
}
constexpr auto& kLooksetSettings = kSettingsWhere<&IsChosenWithLookset>;

constexpr Property<double> kCurveSliders[] = {prop::ToneCurveBrightness, prop::ToneCurveContrast};

// A setting that carries others along is written like that of a host.
void WriteIfGiven(PhotoState& photo, CZelRecipe& given, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  const void* value = given.GetUnrevertedValuePointer(id);
  if (value && given.GetPropertySize(id, 0, &type, &size) == kZelError_None)
    IfPossible(WriteProperty(photo, id, 0, size, value));
}

// For a recipe that replaces the edits. The settings of a Lookset count through its block: where the recipe brings none
// along, those that differ from the photo's block have to be written.
void CompleteLooksetBlock(PhotoState& photo, CZelRecipe& given) {
  CZelCombinedRecipe view(photo.recipes());
  const ZelPropertyID place = ZelLooksetPropertyId(view.GetOr(prop::LooksetID, kLooksetAsShot));
  ZelPresetBlock block;
  if (given.HasValue(place) || !ReadPresetBlock(view, place, &block)) return;
  for (const ZelPropertyID id : kLooksetSettings)
    if (ChangedBlock(block, given, id)) WriteIfGiven(photo, given, id);
}

// For a recipe that is merged. As when a host writes a setting, a value goes into the blocks of all Looksets, unless
// each keeps its own. Tone and colour that the chosen Lookset has already are left out: they would only replace those
// of the Lookset as shot, which were set in the camera. Levels and sharpness hosts expect in all Looksets.
void WriteLooksetSettings(PhotoState& photo, CZelRecipe& given) {
  CZelCombinedRecipe view(photo.recipes());
  ZelPresetBlock block;
  const bool hasBlock =
      ReadPresetBlock(view, ZelLooksetPropertyId(view.GetOr(prop::LooksetID, kLooksetAsShot)), &block);
  for (const ZelPropertyID id : kLooksetSettings) {
    const bool isToneOrColour =
        ZelIsPresetParameterId(id) && id != kZelPropertyLevelRecord && RuleOf(id).group != kZelPropertyGroup_Sharpness;
    const bool isThereAlready = isToneOrColour && hasBlock && !ChangedBlock(block, given, id);
    if (!isThereAlready) WriteIfGiven(photo, given, id);
  }
}

// The sliders act only through the curve. Those that come without a curve move that of the photo; a curve that comes
// with one slider or none sets the missing ones.
void KeepCurveAndSlidersTogether(PhotoState& photo, CZelRecipe& given) {
  const auto held = [&](const Property<double>& slider) { return given.HasValue(slider); };
  if (!given.HasValue(prop::ToneCurveSet)) {
    for (const ZelPropertyID id : kCurveSliders) WriteIfGiven(photo, given, id);
  } else if (!std::ranges::all_of(kCurveSliders, held)) {
    WriteIfGiven(photo, given, kZelPropertyToneCurveSet);
    for (const Property<double>& id : kCurveSliders)
      if (held(id)) given.CopyIfHeld(*photo.memory, id);  // as given: what the curve tells can be 1 off
  }
}

// Retouching of a picture of another size would only take the photo's own away.
ZelRef<CZelRecipe> WithoutRetouchingOfOthers(const PhotoState& photo, CZelRecipe& given) {
  const auto isOfOther = [&](ZelPropertyID id) {
    const auto* history = given.GetObject<CZelCopyStampHistoryData>(id);
    return history && !history->IsEmpty() && !IsSizeOfPhoto(photo, history->imageSize());
  };
  const bool stamps = isOfOther(kZelPropertyCopyStampHistory);
  const bool partAdjustments = std::ranges::any_of(kZelPartAdjustmentHistories, isOfOther);
  if (!stamps && !partAdjustments) return ZelRef<CZelRecipe>::Retain(&given);
  auto rest = CloneOf(given);
  if (stamps) ResetAll(*rest, {kZelPropertyCopyStampActive, kZelPropertyCopyStampHistory});
  if (partAdjustments) {
    rest->ResetIfHeld(kZelPropertyPartAdjustmentState);
    ResetAll(*rest, kZelPartAdjustmentHistories);
  }
  return rest;
}

// What the camera recorded about its Looksets belongs to the photo. In another camera the slots of the owner hold other
// ones: there a slot counts as the Lookset that it builds on.
ZelRef<CZelRecipe> WithLooksetsOfThisPhoto(const PhotoState& photo, CZelRecipe& given) {
  if (!photo.facts.isRaw() || !photo.parse) return ZelRef<CZelRecipe>::Retain(&given);
  auto fitted = CloneOf(given);
  ResetAll(*fitted, {kZelPropertyAsShotLooksetID, kZelPropertyUserLooksetBaseID, kZelPropertyNestedLooksetBaseID});
  if (!IsUserLookset(given.GetOr(prop::LooksetID, kNoLookset))) return fitted;
  const auto baseThere = static_cast<uint32_t>(ZelResolveBaseLooksetId(&given));
  const bool isBaseKnown = IsBuiltInLookset(baseThere);
  // Without the bases of the other camera, reset above, this view finds those that this photo's file tells.
  CZelCombinedRecipe here(fitted.get(), nullptr, nullptr, photo.parse.get(), nullptr);
  const auto baseHere = static_cast<uint32_t>(ZelResolveBaseLooksetId(&here));
  if (!isBaseKnown || baseHere == baseThere) return fitted;  // the slot stays
  fitted->SetIfHeld(prop::LooksetID, baseThere);
  if (ZelPresetBlock block{}; given.ReadRecord(kZelPropertyPresetBlockUser, &block))
    IfHeld(fitted->WriteRecord(ZelLooksetPropertyId(baseThere), block));
  return fitted;
}

ZelError CheckKind(const PhotoState& photo, const CZelRecipe& given) {
  if (RawClassesDiffer(photo.facts.fileKind, given.fileKind())) return kZelError_NotCompatible;
  // A photo that is not developed has no settings, but for its orientation where the host keeps that.
  const bool hasSettings = !photo.status.parsed || photo.status.developable || photo.status.keepOrientation;
  return hasSettings ? kZelError_None : kZelError_NotSupported;
}

// Fits a recipe to this photo, merges it into the edits, and answers it as it was merged. The settings of the Lookset
// still have to reach its block.
ZelRef<CZelRecipe> Merge(PhotoState& photo, CZelRecipe& given) {
  auto fitted = WithLevelsOfThisShot(photo, *WithLooksetsOfThisPhoto(photo, given));
  const auto before = static_cast<uint32_t>(photo.modes.hdr);
  if (const uint32_t mode = fitted->GetOr(prop::HDRMode, before); mode != before) ApplyHDRMode(photo, mode);
  Check(photo.memory->MergeFrom(fitted.get()));
  if (photo.modes.hdr == 1 && fitted->HasValue(prop::RawSizeCode))
    photo.memory->SetIfHeld(prop::RawSizeCode, kFullRawSize);  // that mode has no other
  photo.pending.convertGeometry |= fitted->HasValue(prop::GeometryRecord);
  KeepCurveAndSlidersTogether(photo, *fitted);
  if (!fitted->HasValue(prop::GeometryRecord))  // a shape without its trimming is meant as the photo shows it
    for (const ZelPropertyID id : {kZelPropertyAspectSetting, kZelPropertyAspectRatio})
      WriteIfGiven(photo, *fitted, id);
  return fitted;
}

// For a photo that goes back to the shot. The values as shot hold empty histories too, but hosts know them as edits in
// its recipe: those of stamps and dust always, one of local adjustments only where it covers a stored one.
void WriteEmptyHistories(PhotoLayers& photo) {
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyCopyStampHistory);
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyDustDeleteHistory);
  photo.memory->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  for (const ZelPropertyID id : kZelPartAdjustmentHistories) {
    photo.memory->ResetIfHeld(id);
    if (photo.file && photo.file->HasValue(id))
      photo.memory->SetObjectIfHeld(id,
                                    MakeZel<CZelPartAdjustmentHistoryData>(ZelHistorySizeOf(photo.parse.get())).get());
  }
}

void TakeShotSettingAndRawSizeAsShot(PhotoState& photo) {
  if (photo.modes.shotSetting != 0) {
    photo.memory->SetIfHeld(prop::ShotSetting, 0);
    FollowShotSetting(photo, 0);
  }
  // A shot in HDR mode has the full size, whatever the others start with.
  const bool shotInHDRMode = photo.atCapture && photo.atCapture->GetOr(prop::HDRMode, 0) == 1;
  if (const uint32_t code = shotInHDRMode ? kFullRawSize : DefaultRawSizeCode(photo.facts);
      code != photo.facts.rawSizeCode) {
    photo.memory->SetIfHeld(prop::RawSizeCode, code);
    ShowFileAtRawSize(photo, code);
  }
}

}  // namespace

ZelError zel::SetRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe* given) {
  if (!given) return ReplaceRecipe(photo, nullptr);
  const ChangeScope scope(photo);
  if (const ZelError error = CheckKind(photo, *given); error != kZelError_None) return error;
  // The photo keeps what the recipe does not name, and what the recipe could only take away. ReplaceRecipe keeps
  // nothing, and so takes the whole recipe.
  auto fitted = ZelRef<CZelRecipe>::Retain(given);
  if (IsLimitedModeSet(photo.modes)) fitted = WithoutHiddenEdits(*fitted, GetModelIndex(photo.facts.modelID));
  if (photo.status.parsed) {  // else its size is unknown
    const auto all = fitted;
    fitted = WithoutRetouchingOfOthers(photo, *all);
    if (fitted.get() != all.get() && ZelHoldsOnlyRetouching(*all)) return kZelError_NotCompatible;
  }
  fitted = Merge(photo, *OnlyWhatItNames(*fitted));
  WriteLooksetSettings(photo, *fitted);

  // The photo keeps its other edits, and some of them follow these.
  if (fitted->HasValue(prop::Orientation)) ResetPendingRotation(*photo.memory);
  photo.pending.convertToneCurve |= fitted->HasValue(kZelPropertyChannelToneCurves);
  photo.pending.convertGeometry |= fitted->HasValue(prop::FineRotation);  // turns the photo's own trimming
  if (fitted->HasValue(prop::RawSizeCode))
    TryRawSizeChange(photo, photo.memory->GetOr(prop::RawSizeCode, kFullRawSize));
  ZelClearEmptyPastedHistories(photo.parse.get(), *fitted, *photo.memory);
  retouching.FollowSetRecipe(*fitted);
  if (auto* tables = ProcessDataToChange(photo)) tables->ClearCustomLooksetCaches();
  return kZelError_None;
}

ZelError zel::ReplaceRecipe(PhotoState& photo, CZelRecipe* given) {
  const ChangeScope scope(photo);
  if (given)
    if (const ZelError error = CheckKind(photo, *given); error != kZelError_None) return error;
  ResetMemoryRecipe(photo);
  FollowStoredHDRMode(photo);  // not ApplyHDRMode, which would set the stored edits back
  if (given) CompleteLooksetBlock(photo, *Merge(photo, *given));
  if (auto* tables = ProcessDataToChange(photo)) tables->ClearCustomLooksetCaches();
  return kZelError_None;
}

ZelError zel::RevertRecipeItemToCaptured(PhotoState& photo, Retouching& retouching, ZelPropertyID id) {
  const ChangeScope scope(photo);
  if (retouching.EditorThatHolds(id)) return retouching.RevertGroupSetting(id);
  // A slider goes back by being written, which moves the curve. The curve takes both sliders along.
  for (const Property<double> slider : kCurveSliders)
    if (id == slider.id && photo.atCapture) return WriteValue(photo, slider, photo.atCapture->GetOr(slider, 0.0));
  if (id == kZelPropertyToneCurveSet)
    for (const ZelPropertyID slider : kCurveSliders) IfPossible(RevertSetting(photo, slider));
  return RevertSetting(photo, id);
}

// The photo lies as the sensor saw it, not as the camera has turned it. Only the trimming is that of the shot.
ZelError zel::RevertRecipeItemOfSizeToCaptured(PhotoState& photo) {
  const ChangeScope scope(photo);
  const double none = 0;
  const int32_t upright = 0;
  ZelError error = RevertSetting(photo, prop::TrimRect);
  // `Exists`: a recipe for another kind of file (SetImageType) has no place for it. `IsUnsupported`: the file lacks it.
  const bool hasDistortion =
      photo.memory->Exists(prop::DistortionCorrection) && !IsUnsupported(photo.facts, prop::DistortionCorrection);
  if (error == kZelError_None && hasDistortion) error = WriteValue(photo, prop::DistortionCorrection, none);
  if (error == kZelError_None) error = WriteValue(photo, prop::Orientation, upright);
  if (error == kZelError_None) error = WriteValue(photo, prop::FineRotation, none);
  return error;
}

ZelError zel::RevertRecipeToCaptured(PhotoState& photo) {
  const ChangeScope scope(photo);
  CZelCombinedRecipe before(photo.layers());
  const auto frame = photo.facts.fileKind == kZelFileKind_RAWMovie ? CopyOfOnly(kFrameOfMovie, before)
                                                                   : CopyOfOnly(kFrameOfSeries, before);
  auto keptOfPackage = MakeZel<CZelRecipe>();
  if (photo.facts.package)
    for (const ZelPropertyID id : kSettingsWith<FixedByPackage>) before.CopyIfHeld(*keptOfPackage, id);

  ResetMemoryRecipe(photo);
  Check(photo.memory->MergeFrom(frame.get()));
  // For these marks the refresh copies the values as shot into memory, where they cover those of the file.
  for (const ZelPropertyID id : photo.memory->GetIDsWithoutValue()) {
    IfHeld(photo.memory->SetState3(id, CZelProperty::kRevertedToCapture));
    IfHeld(photo.memory->SetState2(id, CZelProperty::kRevertedToCapture));
  }
  photo.memory->SetModified(true);
  // For a lens without data the memory recipe has no place for corrections, and cannot cover the saved ones. By this
  // mark the refresh drops those.
  photo.pending.setBackToShot = true;
  TakeShotSettingAndRawSizeAsShot(photo);

  // What an unread file holds is unknown: there the marks above bring the empty histories as shot.
  if (photo.status.parsed) WriteEmptyHistories(photo);
  if (photo.facts.package) {
    Check(photo.memory->MergeFrom(keptOfPackage.get()));
    IfPossible(RevertSetting(photo, prop::PackagePlanes));
  }
  return kZelError_None;
}

ZelError zel::RevertRecipeToLastSaved(PhotoState& photo) {
  const ChangeScope scope(photo);
  const auto frame = CopyOfOnly(kFrameOfMovie, *photo.memory);  // the kind of a file that was not read yet is unknown
  ResetMemoryRecipe(photo);
  Check(photo.memory->MergeFrom(frame.get()));
  FollowStoredHDRMode(photo);
  photo.memory->SetModified(true);
  photo.status.rereadFileRecipe |= StillHasItsFile(photo);
  uint32_t code = DefaultRawSizeCode(photo.facts);
  if (photo.file) code = photo.file->GetOr(prop::RawSizeCode, code);
  if (code != photo.facts.rawSizeCode) ShowFileAtRawSize(photo, code);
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
  if (changed && photo.status.parsed && kind == photo.parse->GetOr(prop::FileKind, kind)) {
    // The kind is that of the file again: what recipes of the other kind had no room for is read from the file.
    photo.atCapture = nullptr;
    photo.modes.hdr = -1;
    photo.status.parsed = false;
  }
  photo.facts.fileKind = kind;
  return kZelError_None;
}
