// The settings of a photo as a whole, as a host hands them out, sets and stores them. Functions that get a PhotoState
// take its lock.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "core/arrays.h"
#include "imageserver/retouching/retouching.h"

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

// ---- recipes that a host changes without a photo (recipe_writes.cpp) ----
// The tone curve, its sliders and the preset blocks of the recipe follow what is written or merged.
ZelError WriteIntoRecipe(CZelRecipe& recipe, ZelPropertyID id, uint32_t size, const void* data);
ZelError MergeIntoRecipe(CZelRecipe& recipe, CZelRecipe& other);
// Takes a setting out with all that is held beside it, also out of the preset blocks.
ZelError TakeOutOfRecipe(CZelRecipe& recipe, ZelPropertyID id);
// What recipes hold beside a setting, and hosts know by that setting only.
std::vector<ZelPropertyID> HeldBeside(ZelPropertyID id);

// ---- the preset blocks of a recipe (recipe_looksets.cpp) ----
// The blocks follow the settings that were written. `looksetBefore` was chosen before that.
void KeepBlocksInStep(CZelRecipe& recipe, std::span<const ZelPropertyID> written, uint32_t looksetBefore);
// A block with the value that a recipe has for this setting; none where nothing would change.
std::optional<ZelPresetBlock> ChangedBlock(const ZelPresetBlock& block, CZelRecipe& recipe, ZelPropertyID id);
// Gives a single setting of the recipe the value in the block of the Lookset that `settings` have chosen.
void TakeFromLooksetBlock(CZelRecipe& recipe, ZelPropertyID id, ICZelPropertyContainer& settings);
// Does so for all single settings, and takes the blocks out: only that one where each Lookset keeps its own settings.
void TakeApartLooksetBlocks(CZelRecipe& recipe);
// For merging: without settings that only the blocks hold, unless each Lookset keeps its own.
ZelRef<CZelRecipe> OnlyWhatItNames(CZelRecipe& given);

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
