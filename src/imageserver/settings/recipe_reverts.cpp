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
  ShowFileAtRawSize(photo, code);
  return kZelError_None;
}
