// The retouching edits among the settings of a photo: histories, and the words that sum them up.
#pragma once

#include <array>

#include "imageserver/image_server.h"
#include "property/retouching/stamp_history.h"

// Groups 1 to 6 have edits (words 0 to 5) and are switched on (words 6 to 11): kZelPropertyPartAdjustmentState.
using ZelPartAdjustmentState = std::array<uint32_t, 12>;
inline constexpr ZelPartAdjustmentState kZelNoPartAdjustments = {0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1};
inline constexpr ZelPropertyID kZelPartAdjustmentHistories[] = {
    kZelPropertyPartAdjustmentHistory1, kZelPropertyPartAdjustmentHistory2, kZelPropertyPartAdjustmentHistory3,
    kZelPropertyPartAdjustmentHistory4, kZelPropertyPartAdjustmentHistory5, kZelPropertyPartAdjustmentHistory6};

// The stored words, brought up to date with the histories. Throws the code of a state that cannot be read.
ZelPartAdjustmentState ZelCollectPartAdjustmentState(ICZelPropertyContainer& settings);

bool ZelIsRetouchId(ZelPropertyID id);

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
// Histories without edits in a pasted recipe empty those of the target.
void ZelClearEmptyPastedHistories(CZelPropertyContainer* parse, CZelRecipe& pasted, CZelRecipe& target);
// Whether a history was made on a picture of the photo's size.
bool ZelHistoryFits(CZelPropertyContainer* parse, const CZelCopyStampHistoryData& history);
