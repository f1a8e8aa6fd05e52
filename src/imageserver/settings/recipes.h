// The settings of a photo as a whole, as a host hands them out, sets and stores them. Functions that get a PhotoState
// take its lock.
#pragma once

#include <optional>
#include <span>

#include "core/arrays.h"
#include "imageserver/retouching/retouching.h"
#include "property/looksets.h"

namespace zel {

// ---- handing out; each fills an existing recipe (recipe_output.cpp) ----
// All but GetMemoryRecipe, which tells the edits as they are, make the recipe ready for other photos.
ZelError GetFullRecipe(PhotoState& photo, CZelRecipe& recipe);
ZelError GetFullRecipeWithoutMemoryRecipe(PhotoState& photo, CZelRecipe& recipe);
ZelError GetMemoryRecipe(PhotoState& photo, CZelRecipe& recipe);
ZelError GetMemoryRecipeWithSetup(PhotoState& photo, CZelRecipe& recipe);
ZelError GetDefaultRecipe(PhotoState& photo, CZelRecipe& recipe);
ZelError GetFileRecipe(PhotoState& photo, CZelRecipe& recipe);
ZelError GetPartialRecipe(PhotoState& photo, const CZelNumberArray& ids, CZelRecipe& recipe);
ZelError GetGroupRecipe(PhotoState& photo, CZelNumberArray& groups, CZelRecipe& recipe);

// ---- taking over a recipe (recipe_changes.cpp) ----
// The first keeps the edits that `given` does not name, the second none. Null drops all edits.
ZelError SetRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe* given);
ZelError ReplaceRecipe(PhotoState& photo, CZelRecipe* given);

// ---- setting back (recipe_reverts.cpp) ----
ZelError RevertRecipeToCaptured(PhotoState& photo);
ZelError RevertRecipeItemToCaptured(PhotoState& photo, Retouching& retouching, ZelPropertyID id);
ZelError RevertRecipeItemOfSizeToCaptured(PhotoState& photo);
ZelError RevertRecipeToLastSaved(PhotoState& photo);

// The recipes become those of this kind of file (image_type.cpp).
ZelError SetImageType(PhotoState& photo, uint32_t kind);

// ---- recipes that no photo has (recipe_writes.cpp) ----
// What a recipe held before a host wrote into it.
struct HeldBefore {
  HeldBefore() = default;
  explicit HeldBefore(CZelRecipe& recipe);
  uint32_t lookset = kLooksetAsShot;
  std::optional<double> brightness, contrast;  // of the tone curve
};
// The host has written a setting: the tone curve, its sliders and the preset blocks of the recipe follow.
void CarryAlongInRecipe(CZelRecipe& recipe, ZelPropertyID id, const HeldBefore& before);
// The same after a merge, for all that `given` has brought.
void CarryAlongInRecipe(CZelRecipe& recipe, CZelRecipe& given, const HeldBefore& before);
// A setting of the Lookset counts as its block has it. The single value may be that of another Lookset, and whoever
// gets the recipe would write it into the block.
void TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings);
// Until somebody draws a rectangle, the edits of a photo hold the shape (aspect) of its trimming for the orientation of
// the shot. A recipe that leaves the photo, or is saved, gets the shape as the turned photo shows it.
void TellShapeAsShown(ICZelPropertyContainer& settingsOfPhoto, CZelRecipe& recipe);
// The block of a Lookset with the value that a recipe has for this setting; none where nothing would change.
std::optional<ZelPresetBlock> ChangedBlock(const ZelPresetBlock& block, CZelRecipe& recipe, ZelPropertyID id);
// What recipes hold beside a setting, and hosts know by that setting only: the strokes of retouching, the click of a
// white balance, the look from a file.
std::span<const ZelPropertyID> HeldBeside(ZelPropertyID id);
// Takes a setting out with all that is held beside it, also out of the preset blocks.
ZelError TakeOutOfRecipe(CZelRecipe& recipe, ZelPropertyID id);
// For merging. The block of a Lookset has all its settings, also those that nobody has changed, so it comes along only
// where each Lookset keeps its own.
ZelRef<CZelRecipe> OnlyWhatItNames(CZelRecipe& given);
// The levels of a Lookset are for one HDR mode. A recipe that changes to the other gets new ones.
void DropLevelsOfLooks(CZelRecipe& recipe);

// ---- taking over from another photo (recipe_paste.cpp) ----
ZelError CanPasteRecipe(PhotoState& photo, CZelRecipe& recipe, uint32_t id, uint32_t* flag);
ZelError PasteRecipe(PhotoState& photo, Retouching& retouching, CZelRecipe& given);
// Its Lookset (pasted_lookset.cpp), before the recipe is merged into the edits and afterwards. PasteRecipe holds the
// lock of the photo. `hadCustomLookset`: the edits held one before.
void FitLookset(const PhotoState& photo, CZelRecipe& recipe);
void CompleteLookset(PhotoState& photo, CZelRecipe& recipe, bool hadCustomLookset);

// ---- storing (recipe_commit.cpp) ----
// There is something to save.
ZelError IsRecipeModified(PhotoState& photo, uint32_t* flag);
ZelError CommitRecipe(PhotoState& photo);
ZelError CommitRecipeToStream(PhotoState& photo, CZelStream& target);

}  // namespace zel
