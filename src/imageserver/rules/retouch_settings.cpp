/*
 * Reads, sums up and replaces the histories of retouching among the settings of a photo. Pasting
 * takes the longest path: ZelClearEmptyPastedHistories sums up the pasted recipe, asks
 * ZelTakesDustDeletionAway about the dust, and has ZelStoreEmptyHistory write to the target. New
 * histories get their size from ZelHistorySizeOf, with which ZelHistoryFits compares too. Whether
 * a history is switched on counts for ZelActiveStamps and ZelActiveDustDeletion, but not for the
 * summary.
 */
#include "imageserver/rules/retouch_settings.h"

#include <algorithm>

#include "property/image_area_record.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// A history that is missing, empty or switched off gives null alike, so callers cannot tell these
// cases apart.
const CZelCopyStampHistoryData* ActiveHistory(ICZelPropertyContainer& settings, ZelPropertyID active,
                                              ZelPropertyID id) {
  const auto* history = settings.GetObject<CZelCopyStampHistoryData>(id);
  return history && !history->IsEmpty() && settings.IsOn(active) ? history : nullptr;
}

}  // namespace

tagZelSize ZelHistorySizeOf(CZelPropertyContainer* parse) {
  // Zeroed first, so that without parse data the size is 0 by 0.
  ZelImageAreaRecord area{};
  if (parse) parse->ReadIfPresent(prop::ImageArea, &area);
  return {area.validWidth, area.validHeight};
}

const CZelCopyStampHistoryData* ZelActiveStamps(ICZelPropertyContainer& settings) {
  return ActiveHistory(settings, prop::CopyStampActive, kZelPropertyCopyStampHistory);
}

const CZelCopyStampHistoryData* ZelActiveDustDeletion(ICZelPropertyContainer& settings) {
  return ActiveHistory(settings, prop::DustDeleteActive, kZelPropertyDustDeleteHistory);
}

ZelPartAdjustmentState ZelCollectPartAdjustmentState(ICZelPropertyContainer& settings) {
  ZelPartAdjustmentState state = settings.Require(prop::PartAdjustmentState);
  // A group without a history keeps its stored word, while a history sets it to 0 or 1: a stored 1
  // becomes 0 when the history is empty. This changes the returned copy, not the settings.
  for (size_t group = 0; group < std::size(kZelPartAdjustmentHistories); ++group)
    if (const auto* history = settings.GetObject<CZelCopyStampHistoryData>(kZelPartAdjustmentHistories[group]))
      state[group] = !history->IsEmpty();  // the switches of the groups, behind these words, stay as stored
  return state;
}

bool ZelHoldsOnlyRetouching(const CZelRecipe& recipe) {
  // These stay in a full recipe when a host takes out all settings that it knows.
  static constexpr ZelPropertyID kInEveryRecipe[] = {
      kZelPropertyHDRMode,     kZelPropertyPendingRotation, kZelPropertyAssumedLensType,
      kZelPropertyUnused10201, kZelPropertyShotSetting,     kZelPropertyModelLevelRecord,
      kZelPropertyUnused20501, kZelPropertyUnused20502,     kZelPropertyRecipeEndEntry};
  // One other setting is enough for false, while a recipe without edits passes, since all_of is
  // true for an empty list.
  return std::ranges::all_of(recipe.GetEditedIDs(), [](ZelPropertyID id) {
    const SettingRule rule = RuleOf(id);
    return rule.group == kZelPropertyGroup_Retouching || rule.group == kZelPropertyGroup_PartAdjustment ||
           rule.Is(OfOnePhoto) || std::ranges::count(kInEveryRecipe, id) != 0;
  });
}

ZelRetouchSummary ZelSummariseRetouchHistories(ICZelPropertyContainer& settings, CZelPropertyContainer* parse) {
  const auto* stamps = settings.GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
  const auto* dust = settings.GetObject<CZelCopyStampHistoryData>(kZelPropertyDustDeleteHistory);
  return {stamps && stamps->HasStampOrDustRepair(), parse && parse->HasValue(kZelPropertyDustDeleteData),
          dust && (dust->status() != 0 || dust->HasDustDeleteRecord())};
}

void ZelStoreEmptyHistory(CZelPropertyContainer* parse, CZelRecipe& recipe, ZelPropertyID id) {
  if (!parse) return recipe.ResetIfHeld(id);
  // Without a list of dust, an empty dust deletion is not stored: the recipe keeps what it has and
  // is not reset either.
  const bool needsMissingList = id == kZelPropertyDustDeleteHistory && !parse->HasValue(kZelPropertyDustDeleteData);
  if (!needsMissingList) recipe.SetObjectIfHeld(id, MakeZel<CZelCopyStampHistoryData>(ZelHistorySizeOf(parse)).get());
}

// Without parse data these histories are made 0 by 0, where ZelStoreEmptyHistory resets instead.
void ZelStoreEmptyPartHistories(CZelPropertyContainer* parse, CZelRecipe& recipe) {
  for (const ZelPropertyID group : kZelPartAdjustmentHistories)
    recipe.SetObjectIfHeld(group, MakeZel<CZelPartAdjustmentHistoryData>(ZelHistorySizeOf(parse)).get());
}

bool ZelTakesDustDeletionAway(CZelPropertyContainer* parse, CZelRecipe& pasted) {
  // A recipe without the switch comes from a photo that has no list of dust: its empty history tells nothing.
  return pasted.HasValue(kZelPropertyDustDeleteHistory) && pasted.HasValue(prop::DustDeleteActive) &&
         !ZelSummariseRetouchHistories(pasted, parse).triedDustDeletion;
}

// A history that the pasted recipe lacks leaves the target's alone. The parse data must be those
// of the target's photo, as they give the size of the empty histories stored there.
void ZelClearEmptyPastedHistories(CZelPropertyContainer* parse, CZelRecipe& pasted, CZelRecipe& target) {
  const bool takesStampsAway =
      pasted.HasValue(kZelPropertyCopyStampHistory) && !ZelSummariseRetouchHistories(pasted, parse).hasStamps;
  if (takesStampsAway) ZelStoreEmptyHistory(parse, target, kZelPropertyCopyStampHistory);
  if (ZelTakesDustDeletionAway(parse, pasted)) ZelStoreEmptyHistory(parse, target, kZelPropertyDustDeleteHistory);
}

// Width and height must both match exactly: for a photo of 6000 by 4000, a history of 4000 by 6000
// does not fit.
bool ZelHistoryFits(CZelPropertyContainer* parse, const CZelCopyStampHistoryData& history) {
  const tagZelSize size = ZelHistorySizeOf(parse);
  return history.imageSize().width == size.width && history.imageSize().height == size.height;
}
