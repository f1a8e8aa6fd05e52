/*
 * Decides where the correction points of a picture come from and what the lens data say of its
 * distance setting. A stored entry goes before one worked out from the block.
 * EvaluateLensDataDefaults leaves a focus position in the description and BuildLensDataQuery reads
 * it from there, so the defaults have to come first if the entry is to match them. Debug settings
 * that replace tables change the query for the entry, not the one for the defaults.
 */
#include "lens/data/lens_entry.h"

#include <algorithm>

#include "base/numbers.h"
#include "camera/model_table.h"
#include "lens/data/lens_grids.h"
#include "lens/debug_config.h"

namespace zel {
namespace {

ByteView BlockOf(const ZelLensDescription& description) { return {description.lensData, description.lensDataSize}; }

// The lens by itself, without converter and distortion mode.
ZelLensDataQuery PlainQuery(const ZelLensDescription& d) {
  return {.lensId = d.lensId,
          .focalLength = d.focalLength,
          .fNumber10 = d.fNumber10,
          .focusPosition = static_cast<uint32_t>(d.focusPosition),
          .coarseDistance = static_cast<int16_t>(d.coarseDistance),
          .shortestFocalLength = d.shortestFocalLength,
          .longestFocalLength = d.longestFocalLength,
          .openAperture = static_cast<int16_t>(d.openAperture),
          .setAperture = static_cast<int16_t>(d.setAperture),
          .modelIndex = GetModelIndex(d.modelId)};
}

// Tables from files replace built ones. For something to be built, a known lens takes the place of the picture's.
void ApplyLensDebugQueryOverride(ZelLensDataQuery& query) {
  const auto settings = ActiveLensDebugSettings();
  if (!settings || !settings->ReplacesTables()) return;
  // Only modelIndex survives; focusPosition and distortionMode go back to 0. An openAperture of
  // 128 is f/4, since 2^(128 / 64) = 4.
  query = {.lensId = 504,
           .focalLength = 55,
           .fNumber10 = 71,
           .coarseDistance = 125,
           .shortestFocalLength = 24,
           .longestFocalLength = 70,
           .openAperture = 128,
           .setAperture = 176,
           .modelIndex = query.modelIndex};
}

// The list holds the exceptions, so an id that is not in it counts as sensitive.
bool IsDistanceSensitiveLensId(uint32_t lensId) {
  constexpr uint32_t kOthers[] = {1, 2, 3, 10, 11, 13, 29, 32, 39, 41, 42, 137, 161, 196, 198, 200, 209, 210, 215, 238};
  return std::ranges::find(kOthers, lensId) == std::end(kOthers);
}

// Models 1 to 17 and 25 give false for every record, models 18 to 22 only for those in the coarse
// unit.
bool RecordsDistance(uint32_t modelIndex, const ZelLensDataRecordContext& record) {
  if ((modelIndex >= 1 && modelIndex <= 17) || modelIndex == 25) return false;
  return !(modelIndex >= 18 && modelIndex <= 22 && record.coarseUnit);
}

// Works in tenths, like the limits. The position is linear in the distance for the coarse unit and
// in its reciprocal otherwise, the reverse of ConvertFocusPositionToDistance. With near 10, far
// 1000 and a recorded distance of 2, it is 10 * 980 / (20 * 990) * 1023, about 506.
int32_t ComputeDefaultFocusPosition(const ZelLensDataRecordContext& record, const ZelLensDataQuery& query,
                                    uint32_t recordedDistance) {
  const double near = record.nearLimit, far = record.farLimit;
  const double distance = record.coarseUnit       ? 10.0 * query.coarseDistance
                          : recordedDistance != 0 ? 10.0 * recordedDistance
                                                  : far;
  // Equal limits would make the divisor 0.
  if (distance == far || far == near) return 0;
  const double position = record.coarseUnit ? (far - distance) * 1023 / (far - near)
                                            : near * (far - distance) / (distance * (far - near)) * 1023;
  const int32_t code = ToInt(position + 0.5);
  // Codes below 2, negative ones included, count as the far limit.
  return code < 2 ? 0 : std::min(code, 1023);
}

ZelLensDataFlags SpecialLensFlags(const ZelLensDataRecordContext& record) {
  if (record.lensId == 10 && record.focalLength == 70) return {.isSpecialLens = 1, .specialWords = {100, 25}};
  if (record.lensId == 124) return {.isSpecialLens = 1, .specialWords = {500, 100}};
  return {};
}

}  // namespace

ZelLensDataQuery BuildLensDataQuery(const ZelLensDescription& description) {
  constexpr uint32_t kTakesConverter = 3, kNoFactor = 65535;
  ZelLensDataQuery query = PlainQuery(description);
  query.distortionMode = description.distortionMode;
  ApplyLensDebugQueryOverride(query);
  const uint32_t type = description.lensTypeCode != 0 ? description.lensTypeCode : description.assumedLensType;
  // Set after the override, so the converter is still that of the picture.
  query.hasConverter = type == kTakesConverter && description.teleconverterFactor != kNoFactor;
  return query;
}

bool GetLensEntry(ICZelPropertyContainer& source, const ZelLensDescription& description, ZelLensEntry* entry) {
  if (GetStoredLensEntry(source, entry)) return true;
  *entry = {};
  // The shift lens check is reached only for an entry that was worked out from the lens data.
  return EvaluateLensCorrectionData(*entry, BuildLensDataQuery(description), BlockOf(description)) &&
         IsShiftLensEntryUsable(source, description.lensId);
}

ZelLensDataDefaults EvaluateLensDataDefaults(ZelLensDescription& description, bool hasStoredEntry,
                                             uint32_t recordedDistance) {
  ZelLensDataDefaults defaults;
  if (hasStoredEntry) {
    description.focusPosition = static_cast<int32_t>(recordedDistance);
    defaults.flags.distanceMatters = 1;
    return defaults;
  }
  // Position 0, the far limit, and a distance of 10.0 remain on the early returns below.
  description.focusPosition = 0;
  const ZelLensDataQuery query = PlainQuery(description);
  const auto record = FindLensDataRecord(BlockOf(description), query);
  if (!record) return defaults;
  // Set before the check on the model, so a special lens is reported even where the distance does
  // not count.
  defaults.flags = SpecialLensFlags(*record);
  if (!RecordsDistance(query.modelIndex, *record)) return defaults;
  defaults.flags.distanceMatters = IsDistanceSensitiveLensId(record->lensId);
  description.focusPosition = ComputeDefaultFocusPosition(*record, query, recordedDistance);
  // Position 0 gives 10.0, 512 gives 5.0 and 1023 just under 0.01.
  defaults.distance = (1024 - description.focusPosition) * 10.0 / 1024;
  return defaults;
}

}  // namespace zel
