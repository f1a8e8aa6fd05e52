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

// Recipes tell their HDR mode and where they come from, whatever they were made for.
bool ZelHoldsOnlyRetouching(const CZelRecipe& recipe);

struct ZelRetouchSummary {
  bool copyStampActive = false;
  bool dustDeleteAvailable = false;  // the file has dust-delete data
  bool dustDeleteActive = false;
};
ZelRetouchSummary ZelSummariseRetouchHistories(ICZelPropertyContainer& settings, CZelPropertyContainer* parse);

// Stores histories without edits, made for the size of the photo.
struct ZelEmptyHistories {
  bool copyStamp = false, dustDelete = false;
};
void ZelStoreEmptyRetouchHistories(CZelPropertyContainer* parse, CZelRecipe& recipe, ZelEmptyHistories which);
// The same for the six groups of part adjustments.
void ZelStoreEmptyPartHistories(CZelPropertyContainer* parse, CZelRecipe& recipe);
// Histories without edits in a pasted recipe empty those of the target.
void ZelClearEmptyPastedHistories(CZelPropertyContainer* parse, CZelRecipe& pasted, CZelRecipe& target);
// The size that the histories of a photo carry: that of the captured picture.
tagZelSize ZelHistorySizeOf(CZelPropertyContainer* parse);
// Whether a history was made on a picture of the photo's size.
bool ZelHistoryFits(CZelPropertyContainer* parse, const CZelCopyStampHistoryData& history);
