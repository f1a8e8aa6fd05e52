/*
 * Prepares the luminance of a picture, tile by tile, for the search for detail. The constructor
 * turns tone curve and exposure into lookup tables and refuses filters that cannot be divided by
 * their weights. Filter then copies a tile with mirrored margins, maps it to levels in place, and
 * derives from these the low-pass, high-pass, RAPC and activity planes that the block asks for.
 * Filters write as much margin as the next step reads. The planes lie in one TileMemory, so a Tile
 * is valid only until the next one is taken from the same memory.
 */
#include "proc/detail/sharpening/detail_filters.h"

#include <bit>
#include <cmath>

#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "proc/detail/work_planes.h"
#include "property/process_wide.h"

namespace zel::sharpening {
namespace {

constexpr int32_t kHighestLevel = 16383;
constexpr ptrdiff_t kAlongRow = 1, kAlongColumn = kTileStride;

// The planes of a tile in its memory; three more hold what is needed on the way only.
enum Place : size_t { kLevel, kGain, kHorizontalLow, kVerticalLow, kHorizontalHigh, kRapc, kActivity, kSpare };

// How many columns and rows around the tile a filter writes, for the one that follows it.
struct Around {
  int32_t columns = 0, rows = 0;
};

// Calls row(first sample of `in`, first sample of `out`, count) for the rows of a tile.
template <class Row>
void ForRows(TilePlane in, TilePlane out, Around around, Row&& row) {
  // A width of 1024 with 3 columns around gives 1030 samples per row, the first at x = -3.
  for (int32_t y = -around.rows; y < out.height() + around.rows; ++y)
    row(in[y] - around.columns, out[y] - around.columns, out.width() + 2 * around.columns);
}

// Weighing seven ones gives the sum of the weights, with the same wrapping as the filters have.
int32_t SumOf(const ZelSharpTaps& taps) {
  constexpr int16_t kOnes[] = {1, 1, 1, 1, 1, 1, 1};
  return Weigh(kOnes + 3, 1, taps);
}

ZEL_VECTORISED void LowPassRow(const uint16_t* __restrict in, uint16_t* __restrict out, int32_t count, ptrdiff_t step,
                               ZelSharpTaps taps, int32_t divisor) {
  // A shift gives the same result as the division below: positive sums lose their fraction both
  // ways, and negative ones end at 0.
  if (divisor > 0 && std::has_single_bit(static_cast<uint32_t>(divisor))) {
    const int shift = std::countr_zero(static_cast<uint32_t>(divisor));
    for (int32_t x = 0; x < count; ++x)
      out[x] = static_cast<uint16_t>(std::clamp(Weigh(in + x, step, taps) >> shift, 0, kHighestLevel));
    return;
  }
  for (int32_t x = 0; x < count; ++x) {
    const double mean = static_cast<double>(Weigh(in + x, step, taps)) / divisor;
    out[x] = static_cast<uint16_t>(static_cast<int32_t>(std::clamp<double>(mean, 0, kHighestLevel)));
  }
}

void LowPass(TilePlane in, TilePlane out, Around around, ptrdiff_t step, const ZelSharpTaps& taps, int32_t divisor) {
  ForRows(in, out, around,
          [&](const uint16_t* from, uint16_t* to, int32_t count) { LowPassRow(from, to, count, step, taps, divisor); });
}
void LowPass(TilePlane in, TilePlane out, Around around, ptrdiff_t step, const ZelSharpTaps& taps) {
  LowPass(in, out, around, step, taps, SumOf(taps));
}

// Keeps the low 16 bits of the sums.
ZEL_VECTORISED void HighPassRow(const uint16_t* __restrict in, uint16_t* __restrict out, int32_t count,
                                ZelSharpTaps taps) {
  // A sum of -5 is stored as 65531 and becomes -5 again when the plane is read as int16_t.
  for (int32_t x = 0; x < count; ++x) out[x] = static_cast<uint16_t>(Weigh(in + x, kAlongRow, taps));
}

// The blend counts in eighths from the first wide row to the second. With 1000 in narrow, 900 in
// first, 800 in second and a blend of 2, the result is 1000 - (5400 + 1600) / 8 = 125. FindRapc
// passes the same row as narrow and out, so these pointers carry no __restrict.
ZEL_VECTORISED void RapcRow(const uint16_t* narrow, const uint16_t* first, const uint16_t* second, uint16_t* out,
                            int32_t count, int32_t blend) {
  for (int32_t x = 0; x < count; ++x)
    out[x] = static_cast<uint16_t>(
        std::clamp(narrow[x] - (first[x] * (8 - blend) + second[x] * blend) / 8, INT16_MIN, INT16_MAX));
}

const int16_t* Signed(const uint16_t* samples) { return reinterpret_cast<const int16_t*>(samples); }

ZEL_VECTORISED void BandPassRow(const uint16_t* __restrict in, uint16_t* __restrict out, int32_t count) {
  // The weights add up to 0, so an even area gives 0.
  constexpr ZelSharpTaps kTaps{-1, -2, 1, 4, 1, -2, -1};
  for (int32_t x = 0; x < count; ++x)
    out[x] = static_cast<uint16_t>(std::clamp(Weigh(Signed(in) + x, kAlongColumn, kTaps) / 8, -16384, 16383));
}

// Half the second difference along the row: 10, 20, 10 gives (40 - 20) / 2 = 10, while an even
// slope gives 0.
ZEL_VECTORISED void BendRow(const uint16_t* __restrict in, uint16_t* __restrict out, int32_t count) {
  const int16_t* row = Signed(in);
  for (int32_t x = 0; x < count; ++x)
    out[x] = static_cast<uint16_t>(std::abs(std::clamp((2 * row[x] - row[x - 1] - row[x + 1]) / 2, -16384, 16383)));
}

ZEL_VECTORISED void AverageRow(const uint16_t* above, const uint16_t* middle, const uint16_t* below, uint16_t* out,
                               int32_t count) {
  // Weights 1 2 1, 2 4 2, 1 2 1 add up to 16, so an even area of 100 stays 100.
  for (int32_t x = 0; x < count; ++x) {
    const auto three = [x](const uint16_t* row) { return row[x - 1] + 2 * row[x] + row[x + 1]; };
    out[x] = static_cast<uint16_t>((three(above) + 2 * three(middle) + three(below)) / 16);
  }
}

void CopyMirrored(Plane<const uint16_t> picture, int32_t left, int32_t top, TilePlane tile) {
  const int32_t end = tile.width() + kReachX;
  // In a picture 1500 wide, the tile at 1024 has 476 columns: -8 to 475 are copied, 476 to 483
  // mirrored.
  const int32_t insideFrom = std::max(-kReachX, -left), insideTo = std::min(end, picture.width() - left);
  for (int32_t y = -kReachY; y < tile.height() + kReachY; ++y) {
    const uint16_t* from = picture.MirroredRow(top + y);
    uint16_t* to = tile[y];
    std::copy(from + left + insideFrom, from + left + insideTo, to + insideFrom);
    for (int32_t x = -kReachX; x < insideFrom; ++x) to[x] = from[MirrorIndex(left + x, picture.width())];
    for (int32_t x = insideTo; x < end; ++x) to[x] = from[MirrorIndex(left + x, picture.width())];
  }
}

}  // namespace

TilePlane TileMemory::Take(size_t which, int32_t width, int32_t height) {
  // Blocks of this size are kept for the next strip; smaller ones come from the system page by page every time.
  constexpr size_t kSamples = 1 << 20, kPlane = kTileStride * (kTileHeight + 2 * kReachY);
  // Ten planes of 1040 * 72 samples take 748800 of the 1048576.
  static_assert((kSpare + 3) * kPlane <= kSamples);
  // Asks for the same size whatever the plane, as all planes of a tile are parts of one block.
  uint16_t* start = planes_.Get(kSamples) + which * kPlane;
  return {start + kReachY * kTileStride + kReachX, kTileStride * sizeof(uint16_t), width, height};
}

DetailFilters::DetailFilters(CZelPropertyServer& run, const ZelSharpeningBlock& block)
    : block_(block),
      linearTone_(run.GetOr(prop::LinearTone, 0) == 1),
      needsHighPass_(ToInt(block.xWeight) != 0 || ZelIsImageLogEnabled()),
      averagesRowAbove_(SharpensByRowAbove(run.GetOr(prop::ModelID, 0))) {
  BuildLevelTables(run);
  // Blocks are tuned to the weights of the RAPC filter counting here too.
  const int64_t others = block.bandPassSwitch == 0 ? SumOf(block.rapcHorizontal) : 0;
  horizontalDivisor_ = static_cast<int32_t>(SumOf(block.horizontalLowPass) + others);
  bool divides = horizontalDivisor_ != 0 && SumOf(block.verticalLowPass) != 0;
  // FindRapc runs on the same condition, so the other weights of a RAPC filter that is switched
  // off cannot make the constructor throw.
  if (block.rapcSwitch == 1) {
    for (const ZelSharpTaps& taps : {block.rapcHorizontal, block.rapcVertical[0], block.rapcVertical[1],
                                     block.rapcVertical[2], block.rapcWide[0], block.rapcWide[1]})
      divides = divides && SumOf(taps) != 0;
  }
  if (!divides) throw CZelException(kZelError_PartMissing);
}

// Joins exposure and tone curve in one lookup per sample. With an exposure compensation of 1,
// exposure_ is 1024: sample 1000 becomes 2000, which reads tone entry 4000 and takes half of its
// value. Values stop at 65536, the extra last entry of levelOfExposed_. The tone table must be
// there even for linear tone, which does not read it.
void DetailFilters::BuildLevelTables(CZelPropertyServer& run) {
  constexpr size_t kToneEntries = 131072, kSamples = 65536;
  const ByteView tone = run.processData() ? run.processData()->slot(ZelCacheSlot::GainTable).table() : ByteView();
  if (tone.size() < kToneEntries * sizeof(int32_t)) throw CZelException(kZelError_DataMissing);
  exposure_ = ToInt(std::exp2(run.GetOr(prop::ExposureCompensation, 0)) * 512);

  // The tone table counts in half steps, on both of its sides.
  levelOfExposed_.resize(kSamples + 1);
  for (size_t value = 0; value <= kSamples; ++value) {
    const size_t entry = std::min(2 * value, kToneEntries - 1);
    levelOfExposed_[value] =
        Clamp16(linearTone_ ? static_cast<int32_t>(value) : LoadAs<int32_t>(tone.data() + entry * sizeof(int32_t)) / 2);
  }
  levelOfSample_.resize(kSamples);
  for (size_t sample = 0; sample < kSamples; ++sample)
    levelOfSample_[sample] = levelOfExposed_[std::min(sample * static_cast<size_t>(exposure_) / 512, kSamples)];
}

void DetailFilters::ToLevels(const Tile& tile) const {
  constexpr Around kAll{kReachX, kReachY};
  // The gain has to act between exposure and tone curve, so levelOfSample_, which joins the two,
  // cannot serve here. With linear tone the gain is left out at this step.
  if (tile.gain && block_.gainMapMode == kZelSharpGainMap_Levels && !linearTone_) {
    ForRows(tile.gain, tile.level, kAll, [&](const uint16_t* gain, uint16_t* row, int32_t count) {
      for (int32_t x = 0; x < count; ++x) {
        const auto gained = static_cast<size_t>(row[x] * exposure_ / 512 * gain[x] / kNeutralGain);
        row[x] = levelOfExposed_[std::min(gained, levelOfExposed_.size() - 1)];
      }
    });
    return;
  }
  ForRows(tile.level, tile.level, kAll, [table = levelOfSample_.data()](const uint16_t*, uint16_t* row, int32_t count) {
#pragma GCC unroll 4
    for (int32_t x = 0; x < count; ++x) row[x] = table[row[x]];
  });
}

// A narrow low-pass less a blend of two wide ones.
void DetailFilters::FindRapc(const Tile& tile, TileMemory& memory) const {
  const auto spare = [&](size_t i) { return memory.Take(kSpare + i, tile.level.width(), tile.level.height()); };
  const TilePlane alongRows = spare(0), wide[2] = {spare(1), spare(2)};
  LowPass(tile.level, alongRows, {3, 3}, kAlongRow, block_.rapcHorizontal);
  for (size_t i = 0; i < 2; ++i) {
    // tile.rapc is only a place for the column pass here; the narrow filter comes last because its
    // result has to stay there.
    LowPass(alongRows, tile.rapc, {3, 0}, kAlongColumn, block_.rapcVertical[1 + i]);
    LowPass(tile.rapc, wide[i], {}, kAlongRow, block_.rapcWide[i]);
  }
  LowPass(alongRows, tile.rapc, {}, kAlongColumn, block_.rapcVertical[0]);
  // The cap keeps the products in RapcRow within 32 bits.
  const auto blend = static_cast<int32_t>(std::min(block_.rapcBlend, 32767u));
  for (int32_t y = 0; y < tile.rapc.height(); ++y)
    RapcRow(tile.rapc[y], wide[0][y], wide[1][y], tile.rapc[y], tile.rapc.width(), blend);
}

// How much the picture changes in both directions at once.
void DetailFilters::FindActivity(const Tile& tile, TileMemory& memory) const {
  const int32_t width = tile.level.width(), height = tile.level.height();
  // FindRapc has finished with these planes by now, so they are used again.
  const TilePlane band = memory.Take(kSpare, width, height), bend = memory.Take(kSpare + 1, width, height);
  // Margins shrink on the way: the average reads one row and column around, the bend one column
  // more.
  ForRows(tile.level, band, {2, 1}, BandPassRow);
  ForRows(band, bend, {1, 1}, BendRow);
  for (int32_t y = 0; y < height; ++y) {
    const uint16_t* above = bend[y - 1];
    // With averagesRowAbove_ all three rows are the one above, so the mean runs along that row
    // only, with weights 4, 8, 4.
    AverageRow(above, averagesRowAbove_ ? above : bend[y], averagesRowAbove_ ? above : bend[y + 1], tile.activity[y],
               width);
  }
}

Tile DetailFilters::Filter(Plane<const uint16_t> luminance, Plane<const uint16_t> gain, int32_t x, int32_t y,
                           TileMemory& memory) const {
  const int32_t width = std::min(kTileWidth, luminance.width() - x);
  const int32_t height = std::min(kTileHeight, luminance.height() - y);
  const auto take = [&](Place place) { return memory.Take(place, width, height); };
  Tile tile;
  tile.x = x, tile.y = y;
  CopyMirrored(luminance, x, y, tile.level = take(kLevel));
  if (gain && block_.gainMapMode != 0) CopyMirrored(gain, x, y, tile.gain = take(kGain));
  ToLevels(tile);

  // The synthesis filters this plane along columns and reads three rows above and below;
  // verticalLow is read along rows instead.
  LowPass(tile.level, tile.horizontalLow = take(kHorizontalLow), {0, 3}, kAlongRow, block_.horizontalLowPass,
          horizontalDivisor_);
  LowPass(tile.level, tile.verticalLow = take(kVerticalLow), {3, 0}, kAlongColumn, block_.verticalLowPass);
  if (needsHighPass_) {
    ForRows(tile.level, tile.horizontalHigh = take(kHorizontalHigh), {0, 3},
            [&](const uint16_t* in, uint16_t* out, int32_t count) {
              HighPassRow(in, out, count, block_.horizontalHighPass);
            });
  }
  if (block_.rapcSwitch == 1) {
    tile.rapc = take(kRapc);
    FindRapc(tile, memory);
  }
  if (block_.bandPassSwitch != 0) {
    tile.activity = take(kActivity);
    FindActivity(tile, memory);
  }
  return tile;
}

}  // namespace zel::sharpening
