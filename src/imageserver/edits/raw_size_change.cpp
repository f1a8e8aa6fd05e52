#include "imageserver/edits/raw_size_change.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "base/levels.h"
#include "camera/raw_levels.h"
#include "container/maker_note/tilt_shift.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/retouch_settings.h"
#include "property/image_area_record.h"
#include "property/retouching/stamp_scaling.h"
#include "retouch/parts/part_groups.h"
#include "run/geometry/trimming.h"

namespace zel {
namespace {

// ---- parse data ----

// The picture at this size. Smaller ones begin at the first green cell beside a red one, as the decoder moves data
// there.
ZelImageAreaRecord AreaAt(uint32_t code, ZelImageAreaRecord area, uint32_t pattern) {
  const bool isFull = ZelGetRawSizeScale256(code) == ZelGetRawSizeScale256(kFullRawSize);  // also for unknown codes
  if (isFull) return area;
  const CfaPhase phase = GetCfaPhase(pattern);
  const tagZelRect full{std::max(area.x - static_cast<int32_t>(phase.column), 0),
                        std::max(area.y - static_cast<int32_t>(phase.row), 0), static_cast<int32_t>(area.validWidth),
                        static_cast<int32_t>(area.validHeight)};
  tagZelRect scaled;
  ZelScaleRectByRawSize(scaled, full, code);
  area.x = scaled.x;
  area.y = scaled.y;
  area.validWidth = static_cast<uint32_t>(scaled.width);
  area.validHeight = static_cast<uint32_t>(scaled.height);
  return area;
}

ZelError ChangeParseData(CZelParseData& parse, const FileFacts& facts, uint32_t code) {
  ZelImageAreaRecord full{};
  if (parse.Get(prop::FullImageArea, &full) != kZelError_None) return kZelError_DataMissing;
  const ZelImageAreaRecord area = AreaAt(code, full, parse.GetOr(prop::ColorFilterPattern, 0));
  if (const ZelError error = parse.Set(prop::ImageArea, area); error != kZelError_None) return error;

  uint64_t pitch = parse.GetOr(prop::RecordedPixelPitch, 0);  // grows, as fewer pixels share the sensor
  if (full.validWidth != 0 && area.validWidth != 0) pitch = full.validWidth * pitch / area.validWidth;
  parse.SetIfHeld(prop::PixelPitch, static_cast<uint32_t>(std::min<uint64_t>(pitch, UINT32_MAX)));

  ZelCalcTiltShiftGeometry(parse);
  parse.SetIfHeld(prop::RawSizeIndex, code == 2 || code == 3 ? code - 1 : 0);
  // Always from the offsets as recorded: rescaled ones would shrink with every change.
  if (facts.recordedLensOffsets) {
    if (void* offsets = parse.EditValue(kZelPropertyLensCorrectionOffsets))
      std::memcpy(offsets, facts.recordedLensOffsets->data(), sizeof *facts.recordedLensOffsets);
    ZelRescaleLensOffsets(parse, ZelGetRawSizeScale(code));
  }
  return kZelError_None;
}

ZelError DescribeFileAtRawSize(PhotoState& photo, uint32_t code) {
  const ZelError error = ChangeParseData(*photo.parse, photo.facts, code);
  if (error != kZelError_None) return error;
  photo.kept.shrinkImage = nullptr;
  photo.facts.rawSizeCode = code;
  return kZelError_None;
}

// ---- edits ----

bool IsSame(const tagZelSize& a, const tagZelSize& b) { return a.width == b.width && a.height == b.height; }
bool IsSame(const ZelGeometryParam& a, const ZelGeometryParam& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// Histories are the same only if a redo brings the same back.
bool IsSame(CZelCopyStampHistoryData& a, CZelCopyStampHistoryData& b) {
  uint32_t equal = 0;
  return a.type() == b.type() && a.IsEqual(b, &equal) == kZelError_None && equal != 0 &&
         std::ranges::equal(a.records(), b.records(), IsSameCopyStampInfo);
}

void ClampAxis(int32_t& start, int32_t& length, uint32_t limit) {
  const int64_t wanted = std::min(static_cast<uint32_t>(length), limit);  // lengths are stored without a sign
  const int64_t last = limit - std::max<int64_t>(wanted, 1);              // an empty one begins inside the picture too
  start = static_cast<int32_t>(std::clamp<int64_t>(start, 0, std::max<int64_t>(last, 0)));
  length = static_cast<int32_t>(wanted);
}

// Edits at a new RAW size. They are always scaled from the form that the host gave them, so that going back loses
// nothing to rounding.
struct Edits {
  const ZelRescaledEdits& lastChange;  // has the host's form of edits that were scaled then
  const uint32_t code;
  const tagZelSize size;
  ZelRescaledEdits thisChange = {};  // becomes the next one's `lastChange`

  void ChangeTrimming(CZelRecipe& memory, ICZelPropertyContainer& settings);
  void ChangeHistories(CZelRecipe& recipe);
  void ChangeHistory(CZelRecipe& recipe, ZelPropertyID id);
};

// Hosts see a saved trimming at another size as an edit.
void Edits::ChangeTrimming(CZelRecipe& memory, ICZelPropertyContainer& settings) {
  ZelGeometryParam current;
  ZelInitGeometryParam(&current);
  if (!settings.ReadRecord(prop::GeometryRecord, &current) || current.valid != 1 || IsSame(current.baseSize, size))
    return;
  ZelRescaledEdits::Trimming change{current, current, memory.HasValue(prop::GeometryRecord)};
  if (lastChange.trimming && IsSame(lastChange.trimming->after, current)) change = *lastChange.trimming;
  const bool isBackAtFirstSize = IsSame(change.before.baseSize, size);
  if (isBackAtFirstSize) {
    if (change.edited) return IfHeld(memory.WriteRecord(prop::GeometryRecord, change.before));
    return memory.ResetIfHeld(prop::GeometryRecord);  // it came from the file, which still has it
  }
  change.after = change.before;
  if (ZelRescaleGeometryParam(size, &change.after) != kZelError_None) return;
  const tagZelSize& rotated = change.after.rotatedSize;  // the rectangle lies in the picture as it is turned
  if (rotated.width != 0 && rotated.height != 0) ClampTrimRect(change.after.rect, rotated);
  thisChange.trimming = change;
  IfHeld(memory.WriteRecord(prop::GeometryRecord, change.after));
}

void Edits::ChangeHistory(CZelRecipe& recipe, ZelPropertyID id) {
  auto* current = recipe.GetObject<CZelCopyStampHistoryData>(id);
  // All sizes of a photo differ in their widths.
  if (!current || current->imageSize().width == 0 || current->imageSize().width == size.width) return;
  ZelRescaledEdits::History change{ZelRef<CZelCopyStampHistoryData>::Retain(current), nullptr};
  for (const auto& earlier : lastChange.histories)
    if (IsSame(*earlier.after, *current)) change.before = earlier.before;
  const bool isBackAtFirstSize = change.before->imageSize().width == size.width;
  if (isBackAtFirstSize) return IfHeld(recipe.SetPropertyValue(id, {}, 0, change.before.get()));
  change.after = ScaleStampHistory(*change.before, size);
  change.after->SetCoordinateScale(ZelGetRawSizeScale256(code));
  if (recipe.SetPropertyValue(id, {}, 0, change.after.get()) == kZelError_None)
    thisChange.histories.push_back(std::move(change));
}

void Edits::ChangeHistories(CZelRecipe& recipe) {
  if (size.width == 0 || size.height == 0) return;
  ChangeHistory(recipe, kZelPropertyCopyStampHistory);
  ChangeHistory(recipe, kZelPropertyDustDeleteHistory);
  for (const ZelPropertyID group : kZelPartAdjustmentHistories) ChangeHistory(recipe, group);
}

}  // namespace

void ClampTrimRect(tagZelRect& rect, tagZelSize size) {
  ClampAxis(rect.x, rect.width, size.width);
  ClampAxis(rect.y, rect.height, size.height);
}

ZelError ApplyRawSizeChange(PhotoState& photo, uint32_t code) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return kZelError_None;
  const bool isChosenAgain = code == photo.facts.rawSizeCode;
  if (const ZelError error = DescribeFileAtRawSize(photo, code); error != kZelError_None) return error;
  CZelCombinedRecipe settings(photo.recipes());
  Edits edits{photo.kept.rescaledEdits, code, ZelHistorySizeOf(photo.parse.get())};
  if (isChosenAgain) edits.thisChange = edits.lastChange;  // nothing is scaled now, so this still leads back
  edits.ChangeTrimming(*photo.memory, settings);
  for (CZelRecipe* recipe : {photo.memory.get(), photo.file.get()})
    if (recipe) edits.ChangeHistories(*recipe);
  photo.kept.rescaledEdits = std::move(edits.thisChange);
  SetupAtCaptureRecipe(photo);
  return kZelError_None;
}

void TryRawSizeChange(PhotoState& photo, uint32_t code) {
  IfPossible(Guarded([&] { return ApplyRawSizeChange(photo, code); }));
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
  ZelRescaledEdits& kept = photo.kept.rescaledEdits;
  Edits saved{kept, photo.facts.rawSizeCode, ZelHistorySizeOf(photo.parse.get())};
  saved.ChangeHistories(*photo.file);
  // The host's own edits have not changed, so what is kept of them stays.
  for (const auto& change : saved.thisChange.histories) {
    std::erase_if(kept.histories, [&](const auto& earlier) { return IsSame(*earlier.after, *change.after); });
    kept.histories.push_back(change);
  }
}

void FitOwnRetouching(const PhotoState& photo, CZelRecipe& recipe) {
  if (!photo.parse || !SupportsReducedRawSizes(photo.facts)) return;
  const ZelRescaledEdits none;  // it came with settings from elsewhere, so no change of the size has seen it
  Edits edits{none, photo.facts.rawSizeCode, ZelHistorySizeOf(photo.parse.get())};
  const auto fit = [&](ZelPropertyID id) {
    const auto* history = recipe.GetObject<CZelCopyStampHistoryData>(id);
    if (history && IsSizeOfPhoto(photo, history->imageSize())) edits.ChangeHistory(recipe, id);
  };
  fit(kZelPropertyCopyStampHistory);
  fit(kZelPropertyDustDeleteHistory);
  std::ranges::for_each(kZelPartAdjustmentHistories, fit);
}

bool IsSizeOfPhoto(const PhotoState& photo, const tagZelSize& size) {
  return std::ranges::any_of(std::array{kFullRawSize, 2u, 3u},
                             [&](uint32_t code) { return IsSame(SizeAtRawSize(photo, code), size); });
}

tagZelSize SizeAtRawSize(const PhotoState& photo, uint32_t code) {
  if (!SupportsReducedRawSizes(photo.facts)) return ZelHistorySizeOf(photo.parse.get());
  const ZelImageAreaRecord area =
      AreaAt(code, photo.parse->Require(prop::FullImageArea), photo.parse->GetOr(prop::ColorFilterPattern, 0));
  return {area.validWidth, area.validHeight};
}

void ChooseFullRawSize(PhotoState& photo) {
  if (!SupportsReducedRawSizes(photo.facts) || photo.modes.hdr == 1) return;  // HDR mode has no other
  photo.memory->SetIfHeld(prop::RawSizeCode, kFullRawSize);
  TryRawSizeChange(photo, kFullRawSize);
}

}  // namespace zel
