/*
 * Makes a run's own copy of the stored sharpening block and turns its curves into lookup tables.
 * Loading may move the copy's two limits towards a common target, so callers should take the
 * limits from the returned block and not from the stored property. The two predicates at the end
 * tell whether sharpening is asked for and whether the block leaves anything to do.
 */
#include "proc/detail/sharpening/sharp_parameters.h"

#include <cmath>
#include <cstring>

#include "camera/model_groups.h"
#include "property/preset_records.h"

using namespace zel;

namespace {

// The further white lies above its usual level, the closer both limits come to their target.
void MoveLimitsForHighlightRange(CZelPropertyServer& run, ZelSharpeningBlock& block) {
  constexpr double kUsualWhite = 16383;
  if (run.GetOr(prop::HighlightRangeMode, 0) != 2 || !IsRecentModel(run.GetOr(prop::ModelID, 0))) return;
  uint32_t base = 0;
  ZelLevelRecord record{};
  if (run.Get(prop::ExposureBase, &base) != kZelError_None || !ReadRecord(run, prop::LevelRecord, &record))
    throw CZelException(kZelError_DataMissing);
  if (base == 0 || !(record.levels.white > kUsualWhite)) return;
  const double stops = std::log2(record.levels.white / kUsualWhite);
  // A white of 32766 is one stop above; with highlightStops 2 that is half the way, so a limit of
  // 1000 with target 2000 becomes 1500. As stops is above 0 here, a highlightStops of 0 goes the
  // whole way and is never a divisor.
  const double way = stops < block.highlightStops ? stops / block.highlightStops : 1.0;
  for (int32_t* limit : {&block.upperLimit, &block.lowerLimit})
    *limit = ToInt(*limit * (1 - way) + block.limitTarget * way);
}

// `along` counts from x0.
int32_t InterpolateRounded(double x0, double y0, double x1, double y1, int32_t along) {
  return ToInt((y1 - y0) / (x1 - x0) * along + y0 + 0.5);
}

}  // namespace

std::unique_ptr<const ZelSharpeningBlock> zel::LoadSharpParameters(CZelPropertyServer& run) {
  uint32_t type = 0, size = 0;
  const void* stored = run.GetValuePointer(kZelPropertyModelSharpening);
  if (!stored || run.GetPropertySize(kZelPropertyModelSharpening, 0, &type, &size) != kZelError_None ||
      size < sizeof(ZelSharpeningBlock))
    throw CZelException(kZelError_DataMissing);
  auto block = std::make_unique<ZelSharpeningBlock>();
  // The limits are moved in this copy, so the stored property keeps its values. A longer property
  // is accepted and its rest ignored.
  std::memcpy(block.get(), stored, sizeof *block);
  MoveLimitsForHighlightRange(run, *block);
  return block;
}

void zel::BuildSharpGainCurve(std::span<int32_t> table, const ZelSharpGainCurve& curve) {
  struct Piece {
    int64_t from, to, start, slope, unit;
    bool fine;
  };
  constexpr int64_t kStep = 128;
  const int64_t count = std::ssize(table), first = kStep * curve.break1, second = kStep * curve.break2;
  const Piece pieces[] = {{0, first, 0, curve.slope1, 8, curve.fine1 == 1},
                          {first, second, kStep * curve.start2, curve.slope2, 8, curve.fine2 == 1},
                          {second, count, kStep * curve.start3, curve.slope3, 4096, curve.fine3 == 1}};
  // Runs on through the pieces, so each entry is written once and a break beyond the table just
  // ends it early.
  int64_t i = 0;
  for (const Piece& piece : pieces) {
    for (; i < std::min(piece.to, count); ++i) {
      // `fine` adds half a unit to the slope: with slope1 8, entry 100 rises by 100, or by 106 if
      // fine1 is 1, and the shift below makes that 25 or 26.
      const int64_t rise = (i - piece.from) * (2 * piece.slope + piece.fine) / (2 * piece.unit);
      // The lower bound is -INT32_MAX because LookupCoredValue negates entries, which would
      // overflow for INT32_MIN.
      table[static_cast<size_t>(i)] =
          static_cast<int32_t>(std::clamp<int64_t>((rise + piece.start) >> 2, -INT32_MAX, INT32_MAX));
    }
  }
}

void zel::BuildSharpThresholdCurve(const ZelSharpThresholdCurve& curve, std::span<int32_t, 1024> table) {
  constexpr int32_t kPlaces[] = {0, 64, 256, 512, 1024};
  const double scale = curve.scale / 64.0;
  for (size_t piece = 0; piece < 4; ++piece) {
    const int32_t from = kPlaces[piece], to = kPlaces[piece + 1];
    const double first = curve.points[piece].value * scale;
    // The last piece has the fourth point at both ends, so the table stays level from 512 on.
    const double last = curve.points[std::min<size_t>(piece + 1, 3)].value * scale;
    for (int32_t i = from; i < to; ++i)
      table[static_cast<size_t>(i)] = InterpolateRounded(from, first, to, last, i - from);
  }
}

bool zel::SharpensRawData(CZelPropertyServer& run) {
  return run.IsOn(prop::SharpnessMode) && run.GetOr(prop::SharpnessMode, 0) == 1;
}

bool zel::HasSharpeningWork(const ZelSharpeningBlock& block) {
  const bool corrects = block.bandPassSwitch == 0 && block.amount[0] != 0;  // even where there is no detail
  return corrects || ToInt(block.hWeight) != 0 || ToInt(block.vWeight) != 0 || ToInt(block.xWeight) != 0 ||
         ToInt(block.rapcWeight) != 0;
}
