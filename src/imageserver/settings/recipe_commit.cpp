// Whether there is something to save, and storing the settings with the photo.
#include <algorithm>
#include <optional>
#include <utility>

#include "camera/raw_levels.h"
#include "imageserver/edits/trim_shape.h"
#include "imageserver/open/refresh.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/presets/preset_blocks.h"
#include "imageserver/rules/retouch_settings.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "lens/restoration/lens_blur.h"
#include "property/geometry_record.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

bool OnlyRates(CZelRecipe& edits) {
  return edits.HasValue(prop::Rating) && std::ranges::none_of(edits.properties(), [&](const CZelProperty& property) {
           return property.id != kZelPropertyRating && property.id != kZelPropertyRatingCompanion &&
                  edits.HasValue(property.id);
         });
}

// Another program may have rated the photo since it was opened.
ZelError TakeStoredRating(PhotoState& photo, CZelRecipe& recipe) {
  if (photo.memory->HasValue(prop::Rating) || !StillHasItsFile(photo)) return kZelError_None;
  auto stored = MakeZel<CZelRecipe>();
  const ZelError read = ReadStoredRecipe(photo, *stored, /*beforeParsing=*/false);
  if (IsOutOfReach(read)) return kZelError_SharingViolation;
  if (read == kZelError_None) {
    recipe.ResetIfHeld(prop::Rating);
    stored->CopyIfHeld(recipe, prop::Rating);
  }
  return kZelError_None;
}

// Brings the photo up to date, and tells whether its file can take settings.
ZelError PrepareSaving(PhotoState& photo) {
  // Saved settings that could not be read are looked for again. And whoever only rates a photo must not take back what
  // another program has saved since this one read it.
  if (photo.status.developable && (photo.status.fileRecipeDenied || OnlyRates(*photo.memory)) && StillHasItsFile(photo))
    photo.status.rereadFileRecipe = true;
  const ZelError refreshed = Refresh(photo);
  if (photo.status.rereadFileRecipe) return kZelError_SharingViolation;  // still not read: a save would lose them
  Check(refreshed);
  if (!photo.status.developable) {
    // Its metadata could be read, but it is of no kind that the engine knows, as HEIF pictures of other cameras.
    const bool isForeign = photo.status.parsed && photo.facts.fileKind == kZelFileKind_Unknown;
    return isForeign ? kZelError_DataMissing : kZelError_NotSupported;
  }
  // Where the host has told another kind since the file was read, the recipes may lack settings that the file has.
  const bool isOfKind = photo.facts.fileKind == photo.parse->GetOr(prop::FileKind, photo.facts.fileKind);
  return isOfKind ? kZelError_None : kZelError_ImageFileNotOpened;
}

// Leaves out of all settings what a file does not keep, and adds what their next reader needs.
void FitForFile(PhotoState& photo, CZelRecipe& recipe) {
  recipe.ResetIfHeld(kZelPropertyFaceInfo);  // hosts know that faces are not saved
  // A trimming rectangle tells in which orientation its shape counts. A shape without one is saved as shown.
  ZelGeometryParam trimming;
  const bool hasRectangle = recipe.ReadRecord(prop::GeometryRecord, &trimming) && trimming.valid != 0;
  if (!hasRectangle) TellShapeAsShown(recipe, recipe);
  // An orientation as shot is not stored, so that the photo follows its file when another program turns it.
  if (recipe.GetOr(prop::Orientation, 0) == photo.atCapture->GetOr(prop::Orientation, 0))
    recipe.ResetIfHeld(prop::Orientation);
  ChangeLevels(recipe, [](ZelPresetLevels& levels) {  // without the marks of a paste
    for (const uint32_t mark : {kZelLevelsToReplace, kZelLevelsOfOtherPhoto})
      levels.bitDepth = ZelClearBitDepthFlag(levels.bitDepth, mark);
  });
  if (!photo.facts.package) recipe.ResetIfHeld(prop::PackagePlanes);  // came with the settings of a package
  // Lens restoration keeps its data with the settings. Where they cannot be read the settings are saved all the same,
  // and the next develop tells of it.
  if (recipe.IsOn(prop::RestorationAmount)) IfPossible(Guarded([&] { return AttachLensObject(recipe, *photo.parse); }));
}

bool HasUnsavedEdits(PhotoState& photo) {
  CZelRecipe& memory = *photo.memory;
  const ZelRetouchSummary retouching = ZelSummariseRetouchHistories(memory, photo.parse.get());
  const ZelRetouchSummary saved =
      photo.file ? ZelSummariseRetouchHistories(*photo.file, photo.parse.get()) : ZelRetouchSummary{};
  const auto isEdit = [&](ZelPropertyID id) {
    switch (id) {
      case kZelPropertyCopyStampHistory:  // an empty history is an edit where it takes saved retouching away
        return retouching.hasStamps || saved.hasStamps;
      case kZelPropertyDustDeleteHistory:
        return retouching.triedDustDeletion || saved.triedDustDeletion;
      case kZelPropertyRestorationAnalysis:
      case kZelPropertyRestorationFilter:  // worked out from other settings
      case kZelPropertyFaceInfo:           // never saved
        return false;
      case kZelPropertyAspectSetting:
      case kZelPropertyAspectRatio: {  // a shape counts once something was trimmed to it
        double angle = 0;
        IfPossible(ReadValue(photo, prop::FineRotation, &angle));
        ZelGeometryParam geometry;
        ZelInitGeometryParam(&geometry);
        CZelCombinedRecipe(photo.layersWithoutProcess()).ReadRecord(prop::GeometryRecord, &geometry);
        return angle != 0 || geometry.valid != 0;
      }
      default:
        return true;
    }
  };
  return std::ranges::any_of(memory.GetEditedIDs(), isEdit);
}

}  // namespace

ZelError zel::IsRecipeModified(PhotoState& photo, uint32_t* flag) {
  const LockScope scope(*photo.lock);  // edits count also while the file cannot be read
  *flag = HasUnsavedEdits(photo);
  return kZelError_None;
}

ZelError zel::CommitRecipeToStream(PhotoState& photo, CZelStream& target) {
  const LockScope scope(*photo.lock);
  if (!HasUnsavedEdits(photo)) return kZelError_None;
  if (const ZelError error = PrepareSaving(photo); error != kZelError_None) return error;

  auto recipe = CreateMemoryRecipe(photo.facts);
  for (const CZelRecipe* layer : {photo.atCapture.get(), photo.file.get(), photo.memory.get()})
    if (layer) Check(recipe->MergeFrom(layer));
  recipe->SetFileKind(photo.facts.fileKind);
  recipe->SetModelID(photo.facts.modelID);
  // A rating is stored where other programs find it, and leaves the recipe. From then on the parse data tell it.
  std::optional<int32_t> rating;
  if (photo.facts.fileKind == kZelFileKind_HEIF) {
    if (const ZelError error = TakeStoredRating(photo, *recipe); error != kZelError_None) return error;
    rating = recipe->TryGet(prop::Rating);
  } else {
    recipe->ResetIfHeld(prop::Rating);  // no other file keeps one
  }
  FitForFile(photo, *recipe);

  auto noEdits = CreateMemoryRecipe(photo.facts);  // made now, as nothing may fail once the file is written
  for (const ZelPropertyID id : photo.facts.unsupportedIds) noEdits->RemoveProperty(id);
  if (const ZelError error = WriteStoredRecipe(photo, *recipe, target); error != kZelError_None) return error;
  if (rating) photo.parse->SetIfHeld(prop::Rating, *rating);
  if (!recipe->HasValue(prop::Orientation))  // not stored; ReadFileRecipe adds it in the same way
    recipe->SetDefaultIfHeld(prop::Orientation, photo.atCapture->GetOr(prop::Orientation, 0));
  photo.file = std::move(recipe);
  photo.memory = std::move(noEdits);
  // The file no longer holds the trimming that a change of the RAW size started from. Going back to that size has to
  // write it into the edits.
  if (auto& trimming = photo.kept.rescaledEdits.trimming) trimming->edited = true;
  return kZelError_None;
}

ZelError zel::CommitRecipe(PhotoState& photo) { return CommitRecipeToStream(photo, *photo.stream); }
