// Storing the settings with the photo.
#include "camera/raw_levels.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/settings/as_captured.h"
#include "lens/restoration/lens_blur.h"

using namespace zel;

namespace {

// Marks that only mean something to the photo that a recipe is pasted to.
void ClearPresetMarks(CZelRecipe& recipe) {
  const auto clear = [&recipe](ZelPropertyID id, auto record) {
    if (!recipe.HasValue(id) || !ReadRecord(recipe, id, &record)) return;
    double& bitDepth = record.levels.bitDepth;
    const double cleared =
        ZelClearBitDepthFlag(ZelClearBitDepthFlag(bitDepth, kZelLevelsToReplace), kZelLevelsOfOtherPhoto);
    if (cleared == bitDepth) return;
    bitDepth = cleared;
    WriteRecordIfHeld(recipe, id, record);
  };
  clear(prop::LevelRecord, ZelLevelRecord{});
  for (uint32_t id = kZelPropertyPresetBlockAsShot; id <= kZelPropertyPresetBlockCustom; ++id)
    clear(id, ZelPresetBlock{});
  clear(kZelPropertyPresetBlockFine, ZelPresetBlock{});
}

ZelError Commit(CZelImageServer& s, CZelStream* target) {
  return Guarded([&] {
    const LockScope scope(*s.lock);
    if (!HasEdits(s, s.memory.get())) return kZelError_None;
    if (const ZelError error = s.Refresh(); error != kZelError_None) return error;
    if (s.status.parsed && !s.status.developable) return kZelError_None;
    if (s.status.rereadFileRecipe) return kZelError_SharingViolation;  // what the file holds is not known yet

    auto recipe = s.CreateMemoryRecipe();
    for (const CZelRecipe* layer : {s.atCapture.get(), s.file.get(), s.memory.get()})
      if (layer)
        if (const ZelError error = recipe->MergeFrom(layer); error != kZelError_None) return error;
    recipe->SetFileKind(s.facts.fileKind);
    recipe->SetModelID(s.facts.modelID);
    if (s.facts.fileKind == kZelFileKind_HEIF && !s.memory->HasValue(prop::Rating)) {
      auto stored = MakeZel<CZelRecipe>();  // another program may have rated the photo since it was opened
      if (ReadStoredRecipe(s, *stored, false) == kZelError_None) {
        recipe->ResetIfHeld(prop::Rating);
        stored->CopyIfHeld(*recipe, prop::Rating);
      }
    }
    int32_t rating = 0;
    const bool rated = recipe->Get(prop::Rating, &rating) == kZelError_None;
    if (s.facts.fileKind != kZelFileKind_HEIF) recipe->ResetIfHeld(prop::Rating);
    recipe->ResetIfHeld(kZelPropertyFaceInfo);
    ClearPresetMarks(*recipe);
    // Restoration data that cannot be read are no reason to lose the settings; the next develop tells of them.
    if (recipe->IsOn(prop::RestorationAmount) && AttachLensObject(*recipe, *s.parse) == kZelError_OutOfMemory)
      return kZelError_OutOfMemory;

    auto empty = s.CreateMemoryRecipe();  // before anything is written
    for (const ZelPropertyID id : s.facts.unsupportedIds) empty->RemoveProperty(id);
    const ZelError error = WriteStoredRecipe(s, *recipe, target ? *target : *s.stream);
    if (error != kZelError_None) return error;
    if (s.facts.fileKind == kZelFileKind_HEIF && rated) s.parse->SetIfHeld(prop::Rating, rating);
    s.file = std::move(recipe);
    s.memory = std::move(empty);
    return kZelError_None;
  });
}

}  // namespace

ZelError CZelImageServer::CommitRecipe() { return Commit(*this, nullptr); }
ZelError CZelImageServer::CommitRecipeToStream(CZelStream& target) { return Commit(*this, &target); }
