#include "imageserver/edits/raw_size_change.h"

#include <algorithm>
#include <cstring>

#include "base/fpoint.h"
#include "camera/raw_levels.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/retouching/stamp_scaling.h"
#include "retouch/parts/part_groups.h"
#include "run/geometry/trimming.h"

namespace zel {

void ClampTrimRect(tagZelRect& rect, tagZelSize size) {
  const auto clampAxis = [](int32_t& start, int32_t& length, uint32_t limit) {
    const int64_t wanted = std::min(static_cast<uint32_t>(length), limit);  // lengths are stored without a sign
    const int64_t last = limit - std::max<int64_t>(wanted, 1);  // an empty one begins inside the picture too
    start = static_cast<int32_t>(std::clamp<int64_t>(start, 0, std::max<int64_t>(last, 0)));
    length = static_cast<int32_t>(wanted);
  };
  clampAxis(rect.x, rect.width, size.width);
  clampAxis(rect.y, rect.height, size.height);
}

namespace {

bool IsSame(const ZelGeometryParam& a, const ZelGeometryParam& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// Histories are the same only if a redo brings the same back.
bool IsSame(CZelCopyStampHistoryData& a, CZelCopyStampHistoryData& b) {
  uint32_t equal = 0;
  return a.type() == b.type() && a.IsEqual(b, &equal) == kZelError_None && equal != 0 &&
         std::ranges::equal(a.records(), b.records(), IsSameCopyStampInfo);
}

// Edits are always scaled from their first form, so that going back to a size loses nothing to rounding.
ZelRef<CZelCopyStampHistoryData> FirstForm(const ZelRescaledEdits& kept, CZelCopyStampHistoryData& current) {
  const auto change = std::find_if(kept.histories.rbegin(), kept.histories.rend(),  // of equal results the last counts
                                   [&](const auto& earlier) { return IsSame(*earlier.after, current); });
  return change != kept.histories.rend() ? change->before : ZelRef<CZelCopyStampHistoryData>::Retain(&current);
}

void KeepFirstForms(ZelRescaledEdits& kept, const ZelRescaledEdits& scaled) {
  const auto isScaledAgain = [&](const auto& earlier) {
    return std::ranges::any_of(scaled.histories, [&](const auto& now) { return IsSame(*earlier.after, *now.after); });
  };
  std::erase_if(kept.histories, isScaledAgain);  // else each reading of the file would add to them
  kept.histories.insert(kept.histories.end(), scaled.histories.begin(), scaled.histories.end());
  if (scaled.trimming) kept.trimming = scaled.trimming;
}

// Brings edits to the size that the photo has now.
struct EditScaling {
  const PhotoState& photo;
  const ZelRescaledEdits& kept;  // what earlier ones did
  const tagZelSize size = ZelHistorySizeOf(photo.parse.get());
  ZelRescaledEdits scaled = {};  // what this one does

  void ScaleTrimming();
  void ScaleRetouching(CZelRecipe& recipe);
  void ScaleHistory(CZelRecipe& recipe, ZelPropertyID id);
};

void EditScaling::ScaleTrimming() {
  CZelRecipe& memory = *photo.memory;
  ZelGeometryParam current;
  ZelInitGeometryParam(&current);
  const bool isSet = CZelCombinedRecipe(photo.recipes()).ReadRecord(prop::GeometryRecord, &current);
  if (!isSet || current.valid != 1 || IsSameIntPair(current.baseSize, size)) return;

  const bool wasScaled = kept.trimming && IsSame(kept.trimming->after, current);
  const ZelGeometryParam& before = wasScaled ? kept.trimming->before : current;
  const bool edited = wasScaled ? kept.trimming->edited : memory.HasValue(prop::GeometryRecord);
  const bool isBackAtFirstSize = IsSameIntPair(before.baseSize, size);
  if (isBackAtFirstSize) {
    if (edited) return IfHeld(memory.WriteRecord(prop::GeometryRecord, before));
    return memory.ResetIfHeld(prop::GeometryRecord);  // it came from the file, which still has it
  }

  ZelGeometryParam after = before;
  if (ZelRescaleGeometryParam(size, &after) != kZelError_None) return;
  const tagZelSize& rotated = after.rotatedSize;  // the rectangle lies in the picture as it is turned
  if (rotated.width != 0 && rotated.height != 0) ClampTrimRect(after.rect, rotated);
  scaled.trimming = ZelRescaledEdits::Trimming{before, after, edited};
  IfHeld(memory.WriteRecord(prop::GeometryRecord, after));  // hosts see a saved one as an edit from now on
}

void EditScaling::ScaleRetouching(CZelRecipe& recipe) {
  if (size.width == 0 || size.height == 0) return;
  ScaleHistory(recipe, kZelPropertyCopyStampHistory);
  ScaleHistory(recipe, kZelPropertyDustDeleteHistory);
  for (const ZelPropertyID group : kZelPartAdjustmentHistories) ScaleHistory(recipe, group);
}

void EditScaling::ScaleHistory(CZelRecipe& recipe, ZelPropertyID id) {
  auto* current = recipe.GetObject<CZelCopyStampHistoryData>(id);
  // All sizes of a photo differ in their widths.
  if (!current || current->imageSize().width == 0 || current->imageSize().width == size.width) return;
  const ZelRef<CZelCopyStampHistoryData> before = FirstForm(kept, *current);
  const bool isBackAtFirstSize = before->imageSize().width == size.width;
  if (isBackAtFirstSize) return IfHeld(recipe.SetPropertyValue(id, {}, 0, before.get()));
  const ZelRef<CZelCopyStampHistoryData> after = ScaleStampHistory(*before, size);
  after->SetCoordinateScale(ZelGetRawSizeScale256(photo.facts.rawSizeCode));
  if (recipe.SetPropertyValue(id, {}, 0, after.get()) == kZelError_None) scaled.histories.push_back({before, after});
}

}  // namespace

ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return kZelError_None;
  const bool isOtherSize = code != photo.facts.rawSizeCode;
  if (const ZelError error = DescribeFileAtRawSize(photo, code); error != kZelError_None) return error;
  EditScaling scaling{photo, photo.kept.rescaledEdits};
  scaling.ScaleTrimming();
  for (CZelRecipe* recipe : {photo.memory.get(), photo.file.get()})
    if (recipe) scaling.ScaleRetouching(*recipe);
  if (isOtherSize) photo.kept.rescaledEdits = {};  // first forms that still count are in `scaled` too
  KeepFirstForms(photo.kept.rescaledEdits, scaling.scaled);
  SetupAtCaptureRecipe(photo);
  return kZelError_None;
}

void TryRawSizeChange(PhotoState& photo, uint32_t code) {
  IfPossible(Guarded([&] { return ApplyRawSizeChange(photo, code); }));
}

void ChooseFullRawSize(PhotoState& photo) {
  if (!SupportsReducedRawSizes(photo.facts) || photo.modes.hdr == 1) return;  // HDR mode has no other
  photo.memory->SetIfHeld(prop::RawSizeCode, kFullRawSize);
  TryRawSizeChange(photo, kFullRawSize);
}

void ShowFileAtRawSize(PhotoState& photo, uint32_t code) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return;
  IfPossible(Guarded([&] {
    Check(DescribeFileAtRawSize(photo, code));
    SetupAtCaptureRecipe(photo);
    FitSavedRetouching(photo);
    return kZelError_None;
  }));
}

void FollowRawSize(PhotoState& photo, const ZelLayers& settings) {
  if (!SupportsReducedRawSizes(photo.facts)) return;
  const uint32_t code = CZelCombinedRecipe(settings).GetOr(prop::RawSizeCode, kFullRawSize);
  if (code != photo.facts.rawSizeCode) ShowFileAtRawSize(photo, code);
}

void FitSavedRetouching(PhotoState& photo) {
  if (!photo.file || !SupportsReducedRawSizes(photo.facts)) return;
  EditScaling scaling{photo, photo.kept.rescaledEdits};
  scaling.ScaleRetouching(*photo.file);
  KeepFirstForms(photo.kept.rescaledEdits, scaling.scaled);
}

void FitOwnRetouching(const PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return;
  const ZelRescaledEdits none;  // it came with settings from elsewhere, so this photo has not scaled it before
  EditScaling scaling{photo, none};
  const auto fit = [&](ZelPropertyID id) {
    const auto* history = recipe.GetObject<CZelCopyStampHistoryData>(id);
    if (history && IsSizeOfPhoto(photo, history->imageSize())) scaling.ScaleHistory(recipe, id);
  };
  fit(kZelPropertyCopyStampHistory);
  fit(kZelPropertyDustDeleteHistory);
  std::ranges::for_each(kZelPartAdjustmentHistories, fit);
}

}  // namespace zel
