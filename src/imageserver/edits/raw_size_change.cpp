#include "imageserver/edits/raw_size_change.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/fpoint.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/retouching/stamp_scaling.h"
#include "property/setting_rules.h"
#include "run/geometry/trimming.h"

namespace zel {

// Edits are always scaled from the form in which they were made, so that going back to a size loses nothing to
// rounding. The photo keeps this first form beside the scaled one, in `kept.rescaledEdits`. A scaled edit that was
// changed since is not found there, and counts as a first form itself.

// ---- the trimming ----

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

// To the size that the photo has now, like all below. `rescaled` takes down what was done, for the next change.
void ScaleTrimming(const PhotoState& photo, ZelRescaledEdits& rescaled) {
  CZelRecipe& memory = *photo.memory;
  const tagZelSize size = ZelHistorySizeOf(photo.parse.get());
  ZelGeometryParam current;
  ZelInitGeometryParam(&current);
  const bool isSet = CZelCombinedRecipe(photo.recipes()).ReadRecord(prop::GeometryRecord, &current);
  if (!isSet || current.valid != 1 || IsSameIntPair(current.baseSize, size)) return;

  const auto& earlier = photo.kept.rescaledEdits.trimming;
  const bool wasScaled = earlier && IsSame(earlier->scaled, current);
  const ZelGeometryParam& first = wasScaled ? earlier->first : current;
  const bool edited = wasScaled ? earlier->edited : memory.HasValue(prop::GeometryRecord);
  const bool isBackAtFirstSize = IsSameIntPair(first.baseSize, size);
  if (isBackAtFirstSize) {
    if (edited) return IfHeld(memory.WriteRecord(prop::GeometryRecord, first));
    return memory.ResetIfHeld(prop::GeometryRecord);  // it came from the file, which still has it
  }

  ZelGeometryParam scaled = first;
  if (ZelRescaleGeometryParam(size, &scaled) != kZelError_None) return;
  const tagZelSize& rotated = scaled.rotatedSize;  // the rectangle lies in the picture as it is turned
  if (rotated.width != 0 && rotated.height != 0) ClampTrimRect(scaled.rect, rotated);
  rescaled.trimming = ZelRescaledEdits::Trimming{first, scaled, edited};
  IfHeld(memory.WriteRecord(prop::GeometryRecord, scaled));  // hosts see a saved one as an edit from now on
}

// ---- retouching ----

using History = CZelCopyStampHistoryData;

constexpr bool IsOfRetouching(const SettingRule& rule) {
  return rule.group == kZelPropertyGroup_Retouching || rule.group == kZelPropertyGroup_PartAdjustment;
}
constexpr auto& kRetouching = kSettingsWhere<&IsOfRetouching>;  // the histories, and their switches

bool Fits(const History& history, const tagZelSize& size) {
  const uint32_t width = history.imageSize().width;  // in which all sizes of a photo differ
  return width == size.width || width == 0;          // older files do not tell it
}

// Histories are the same only if a redo brings the same back.
bool IsSame(History& a, History& b) {
  uint32_t equal = 0;
  return a.type() == b.type() && a.IsEqual(b, &equal) == kZelError_None && equal != 0 &&
         std::ranges::equal(a.records(), b.records(), IsSameCopyStampInfo);
}

ZelRef<History> FirstFormOf(const ZelRescaledEdits& earlier, History& current) {
  for (const auto& history : earlier.histories)
    if (IsSame(*history.scaled, current)) return history.first;
  return ZelRef<History>::Retain(&current);
}

void ScaleRetouching(const PhotoState& photo, CZelRecipe& recipe, ZelRescaledEdits& rescaled) {
  const tagZelSize size = ZelHistorySizeOf(photo.parse.get());
  if (size.width == 0 || size.height == 0) return;
  for (const ZelPropertyID id : kRetouching) {
    auto* current = recipe.GetObject<History>(id);
    if (!current || Fits(*current, size)) continue;
    const ZelRef<History> first = FirstFormOf(photo.kept.rescaledEdits, *current);
    const bool isBackAtFirstSize = Fits(*first, size);
    const ZelRef<History> now = isBackAtFirstSize ? first : ScaleStampHistory(*first, size);
    IfHeld(recipe.SetPropertyValue(id, {}, 0, now.get()));
    if (isBackAtFirstSize) continue;
    // Once only: a file that is read again brings the same.
    std::erase_if(rescaled.histories, [&](const auto& history) { return IsSame(*history.scaled, *now); });
    rescaled.histories.push_back({first, now});
  }
}

}  // namespace

void FitSavedRetouching(PhotoState& photo) {
  if (!photo.file || !SupportsReducedRawSizes(photo.facts)) return;
  ZelRescaledEdits rescaled = photo.kept.rescaledEdits;  // with the edits of the host, which stay as they are
  ScaleRetouching(photo, *photo.file, rescaled);
  photo.kept.rescaledEdits = std::move(rescaled);
}

void FitPastedRetouching(const PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return;
  const tagZelSize size = ZelHistorySizeOf(photo.parse.get());
  for (const ZelPropertyID id : kRetouching) {
    const auto* history = recipe.GetObject<History>(id);
    if (!history || !IsSizeOfPhoto(photo, history->imageSize()) || Fits(*history, size)) continue;
    // From the form that it has: the photo knows no first one of what was made elsewhere.
    IfHeld(recipe.SetPropertyValue(id, {}, 0, ScaleStampHistory(*history, size).get()));
  }
}

// ---- the size of the photo ----

ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return kZelError_None;
  const bool isOtherSize = code != photo.facts.rawSizeCode;
  if (const ZelError error = DescribeFileAtRawSize(photo, code); error != kZelError_None) return error;
  // At another size all edits are scaled, and listed anew. At the same one most fit already, and stay listed.
  ZelRescaledEdits rescaled = isOtherSize ? ZelRescaledEdits{} : photo.kept.rescaledEdits;
  ScaleTrimming(photo, rescaled);
  for (CZelRecipe* recipe : {photo.memory.get(), photo.file.get()})
    if (recipe) ScaleRetouching(photo, *recipe, rescaled);
  photo.kept.rescaledEdits = std::move(rescaled);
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
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts) || code == photo.facts.rawSizeCode) return;
  IfPossible(Guarded([&] {
    Check(DescribeFileAtRawSize(photo, code));
    SetupAtCaptureRecipe(photo);
    FitSavedRetouching(photo);
    return kZelError_None;
  }));
}

}  // namespace zel
