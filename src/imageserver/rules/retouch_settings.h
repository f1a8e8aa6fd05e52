// The retouching edits among the settings of a photo: histories, and the words that sum them up.
#pragma once

#include "property/recipe.h"
#include "property/retouching/stamp_history.h"
#include "retouch/parts/part_groups.h"

// The stored words, brought up to date with the histories. Throws the code of a state that cannot be read.
ZelPartAdjustmentState ZelCollectPartAdjustmentState(ICZelPropertyContainer& settings);

// The stamps and dust repairs, and the dust deletion; null when there are none or they are switched off.
const CZelCopyStampHistoryData* ZelActiveStamps(ICZelPropertyContainer& settings);
const CZelCopyStampHistoryData* ZelActiveDustDeletion(ICZelPropertyContainer& settings);

// Whether a recipe was made to copy nothing but retouching. What all recipes hold, as their HDR mode, does not count.
bool ZelHoldsOnlyRetouching(const CZelRecipe& recipe);

struct ZelRetouchSummary {
  bool hasStamps = false;          // on or off
  bool hasDustList = false;        // the file has the list of dust that its camera made
  bool triedDustDeletion = false;  // that dust was deleted, or the attempt has failed
};
ZelRetouchSummary ZelSummariseRetouchHistories(ICZelPropertyContainer& settings, CZelPropertyContainer* parse);

// Stores a history without edits, made for the size of the photo: that of the stamps, or that of the dust deletion
// where the file has a list of dust. Without parse data the size is unknown, and the recipe loses its history instead.
void ZelStoreEmptyHistory(CZelPropertyContainer* parse, CZelRecipe& recipe, ZelPropertyID id);
// Stores empty histories for the six groups of part adjustments.
void ZelStoreEmptyPartHistories(CZelPropertyContainer* parse, CZelRecipe& recipe);
// Whether a pasted recipe tells that no dust is deleted.
bool ZelTakesDustDeletionAway(CZelPropertyContainer* parse, CZelRecipe& pasted);
// A pasted recipe whose histories hold no edits takes those of the target away.
void ZelClearEmptyPastedHistories(CZelPropertyContainer* parse, CZelRecipe& pasted, CZelRecipe& target);
// The size that the histories of a photo carry: that of the captured picture.
tagZelSize ZelHistorySizeOf(CZelPropertyContainer* parse);
// Whether a history was made on a picture of the photo's size.
bool ZelHistoryFits(CZelPropertyContainer* parse, const CZelCopyStampHistoryData& history);
