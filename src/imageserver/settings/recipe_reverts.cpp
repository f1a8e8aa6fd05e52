// Setting the edits of a photo back, to the shot or to what was saved last.
#include <span>

#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/hdr_mode.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/edits/set_back.h"
#include "imageserver/open/refresh.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "imageserver/state/layer_values.h"
#include "property/setting_rules.h"

using namespace zel;

ZelError zel::RevertRecipeItemToCaptured(PhotoState& photo, Retouching& retouching, ZelPropertyID id) {
  const ChangeScope scope(photo);
  if (retouching.EditorThatHolds(id)) return retouching.RevertGroupSetting(id);
  // A slider goes back by being written, which moves the curve. The curve takes both sliders along.
  constexpr Property<double> kCurveSliders[] = {prop::ToneCurveBrightness, prop::ToneCurveContrast};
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

// The next refresh copies the value as shot of each marked setting into memory, where it covers the saved one.
void MarkAllAsSetBack(PhotoState& photo) {
  for (const CZelProperty& setting : photo.memory->properties()) {
    IfHeld(photo.memory->SetStateMark(setting.id, CZelProperty::kRevertedToCapture));
    IfHeld(photo.memory->SetValueMark(setting.id, CZelProperty::kRevertedToCapture));
  }
  // Corrections of a lens without data have no place in memory. By this mark the refresh drops the saved ones.
  photo.pending.setBackToShot = true;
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

// Hosts expect these among the edits. The marks would bring empty histories too, but as shot, which is no edit.
void WriteEmptyHistories(PhotoLayers& photo) {
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyCopyStampHistory);
  ZelStoreEmptyHistory(photo.parse.get(), *photo.memory, kZelPropertyDustDeleteHistory);
  photo.memory->SetIfHeld(prop::PartAdjustmentState, kZelNoPartAdjustments);
  for (const ZelPropertyID id : kZelPartAdjustmentHistories) {
    photo.memory->ResetIfHeld(id);
    if (photo.file && photo.file->HasValue(id))  // else there is nothing to take back
      photo.memory->SetObjectIfHeld(id,
                                    MakeZel<CZelPartAdjustmentHistoryData>(ZelHistorySizeOf(photo.parse.get())).get());
  }
}

}  // namespace

ZelError zel::RevertRecipeToCaptured(PhotoState& photo) {
  const ChangeScope scope(photo);
  CZelCombinedRecipe before(photo.layers());
  const auto frame = photo.facts.fileKind == kZelFileKind_RAWMovie ? CopyOfOnly(kFrameOfMovie, before)
                                                                   : CopyOfOnly(kFrameOfSeries, before);
  auto keptOfPackage = MakeZel<CZelRecipe>();
  if (photo.facts.package)
    for (const ZelPropertyID id : kSettingsWith<FixedByPackage>) before.CopyIfHeld(*keptOfPackage, id);

  ResetMemoryRecipe(photo);
  MarkAllAsSetBack(photo);
  // What stays, or goes back as an edit, takes the place of its marks.
  Check(photo.memory->MergeFrom(frame.get()));
  TakeShotSettingAndRawSizeAsShot(photo);
  if (photo.status.parsed) WriteEmptyHistories(photo);  // else the size for them is unknown, and the marks stay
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
  ShowFileAtRawSize(photo, code);
  return kZelError_None;
}
