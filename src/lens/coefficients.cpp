/*
 * Turns the lens data of a picture into the table of one correction. BuildLensCorrectionParams
 * gathers points in a ZelLensEntry, from records in the picture or else from the lens description,
 * fits them to the picture corner when lens and sensor were moved, and has FillTable make the
 * entries. Each step changes the same entry, so their order matters. SubtractClampU16 stands apart
 * and works on plain 16-bit values.
 */
#include "lens/coefficients.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "lens/coefficient_tables.h"
#include "lens/compact_lens_records.h"
#include "lens/data/lens_entry.h"
#include "lens/data/lens_grids.h"
#include "lens/data/table_files.h"
#include "lens/optical_centre.h"

namespace zel {
namespace {

// One correction's part of a lens entry.
struct PointRows {
  int16_t* count;
  int16_t limit;
  int16_t* base;
  int16_t* values[2];
};

// The result points into `entry`, which must outlive it, and writes go straight there. Red and
// blue share one count and one row of radii; corrections with a single curve leave the second
// pointer null.
PointRows RowsOf(ZelLensEntry& entry, ZelLensTable kind) {
  switch (kind) {
    case ZelLensTable::Vignetting:
      return {&entry.VignettingNum, ZelLensEntry::kMaxVignetting, entry.VignettingBase, {entry.Vignetting, nullptr}};
    case ZelLensTable::Distortion:
      return {&entry.DistortionNum, ZelLensEntry::kMaxOthers, entry.DistortionBase, {entry.Distortion, nullptr}};
    default:
      return {&entry.ChromaticAberrationNum,
              ZelLensEntry::kMaxOthers,
              entry.ChromaticAberrationBase,
              {entry.ChromaticAberrationR, entry.ChromaticAberrationB}};
  }
}

// Compact cameras send vignetting points in a record of their own.
bool TakeCompactVignetting(ICZelPropertyContainer& source, ZelLensEntry* entry) {
  ZelCompactLensEntry compact{};
  if (source.Get(prop::CompactLensEntry, &compact) != kZelError_None) return false;
  // Clamped before it serves as a loop bound, as the record brings its own count: 25 becomes 20,
  // -1 becomes 0.
  const auto count = static_cast<int16_t>(std::clamp(compact.light.count, 0, kZelCompactPoints));
  entry->VignettingNum = count;
  entry->isUseLensEntry2 = 1;
  for (int16_t k = 0; k < count; ++k) {
    entry->VignettingBase[k] = static_cast<int16_t>(compact.light.points.radii[k]);
    entry->Vignetting[k] = static_cast<int16_t>(compact.light.points.values[k]);
  }
  return count > 0;
}

bool FillTable(ZelLensTable kind, const ZelLensEntry& entry, uint32_t model, std::span<int32_t> table) {
  switch (kind) {
    case ZelLensTable::Vignetting:
      return BuildVignettingCoefficients(entry, table);
    case ZelLensTable::Distortion:
      return BuildDistortionCoefficients(entry, model, table);
    case ZelLensTable::ChromaticAberration:
      return BuildChromaticAberrationCoefficients(entry, ZelAberrationColour::Red, table) &&
             BuildChromaticAberrationCoefficients(entry, ZelAberrationColour::Blue, table);
  }
  return false;
}

}  // namespace

int32_t GetCorrectionAreaCornerRadius(ICZelPropertyContainer& source, ZelLensTable kind) {
  const auto offsets = LensCorrectionOffsetsOf(source);
  if (!offsets) return -1;
  const tagZelPoint moved = kind == ZelLensTable::Vignetting            ? offsets->vignetting
                            : kind == ZelLensTable::ChromaticAberration ? offsets->aberration
                                                                        : offsets->distortion;
  if (moved.x == 0 && moved.y == 0) return -1;
  const double pitch = PixelPitchOf(source);
  const double unit = kLensRadius / std::sqrt(13.0);  // half of 36 x 24 mm is 3 x 2 units
  const double x = moved.x, y = moved.y;
  // Adding the shift without its sign gives the corner farthest from the lens centre. A unit is
  // about 6 mm, so half the frame is 18 x 12 mm; a shift of 1 mm to either side makes hypot(19,
  // 12), about 22.47 mm or 4253 steps.
  return ToInt(LensSteps(std::hypot(std::abs(x) * pitch + 3 * unit, std::abs(y) * pitch + 2 * unit)));
}

void ExtendCorrectionPointsToImageCorner(ICZelPropertyContainer& source, ZelLensTable kind, uint32_t modelId,
                                         ZelLensEntry* entry) {
  if (IsLens13Or490(source.GetOr(prop::LensID, 0)) || source.GetOr(prop::IsTiltShiftLens, 0) != 0 ||
      !IsLatestModel(modelId))
    return;
  const int32_t corner = GetCorrectionAreaCornerRadius(source, kind);
  const PointRows rows = RowsOf(*entry, kind);
  const int16_t count = std::min(*rows.count, rows.limit);
  // The added point repeats the last value, so the curve runs level to the corner: after (3600, v)
  // comes (4200, v) for a corner at 4200. It needs a free place in the row. The -1 of an unmoved
  // lens fails the first test.
  if (corner > 2000 && count >= 1 && count < rows.limit && rows.base[count - 1] < corner) {
    rows.base[count] = static_cast<int16_t>(std::min(corner, 32767));
    for (int16_t* values : rows.values)
      if (values) values[count] = values[count - 1];
    ++*rows.count;
  }
  // Of the points beyond the corner only the first one counts.
  const int32_t limit = corner < 0 ? 4095 : corner;
  bool passed = false;
  // `count` is still the number before the extension, so an added point is not looked at. With a
  // limit of 4095 and radii 3000, 4200 and 4500, the point at 4200 stays, while the one at 4500 is
  // zeroed and taken off the count.
  for (int16_t k = 0; k < count; ++k) {
    if (passed) {
      rows.base[k] = 0;
      for (int16_t* values : rows.values)
        if (values) values[k] = 0;
      --*rows.count;
    }
    passed = passed || rows.base[k] > limit;
  }
}

bool BuildLensCorrectionParams(ICZelPropertyContainer& source, ZelLensTable kind, const ZelLensDescription& description,
                               std::span<int32_t> table) {
  if (table.size() < ZelLensTableEntries(kind)) return false;
  ZelLensEntry entry{};
  entry.lensID = description.lensId;
  const bool compact = kind == ZelLensTable::Vignetting && TakeCompactVignetting(source, &entry);
  // The stored entry is asked for even after a compact record was taken; the lens data are
  // evaluated only when both are absent.
  if (!GetStoredLensEntry(source, &entry) && !compact &&
      !EvaluateLensCorrectionData(entry, BuildLensDataQuery(description),
                                  {description.lensData, description.lensDataSize}))
    return false;
  if (!IsShiftLensEntryUsable(source, description.lensId)) return false;

  // Entries of older cameras do not count their points.
  const auto repair = [](int16_t first, int16_t* count) {
    if (first > 0 && *count == 0) *count = 6;
  };
  // Must come before the extension, which does nothing for a count of 0.
  repair(entry.Vignetting[0], &entry.VignettingNum);
  repair(entry.Distortion[0], &entry.DistortionNum);
  repair(entry.ChromaticAberrationR[0], &entry.ChromaticAberrationNum);

  const uint32_t model = source.GetOr(prop::ModelID, 0);
  ExtendCorrectionPointsToImageCorner(source, kind, model, &entry);
  table = table.first(ZelLensTableEntries(kind));
  if (!FillTable(kind, entry, model, table)) return false;
  // For these two lenses without isUseLensEntry2 the table stays as FillTable left it.
  const bool extrapolated =
      kind == ZelLensTable::Distortion && entry.isUseLensEntry2 != 1 && IsLens13Or490(entry.lensID);
  if (!extrapolated) OverrideAndDumpCoefficients(kind, table);
  return true;
}

uint32_t SubtractClampU16(uint16_t* values, uint32_t count, uint16_t amount) {
  for (uint32_t i = 0; i < count; ++i) {
    // A value below the amount ends at the upper limit, not at 0: 100 - 300 wraps to 65336 and
    // becomes 16384, while 500 - 300 gives 200.
    values[i] = std::min<uint16_t>(static_cast<uint16_t>(values[i] - amount), 16384);
  }
  return count != 0;
}

}  // namespace zel
