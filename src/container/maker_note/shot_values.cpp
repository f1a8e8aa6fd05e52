/*
 * Converts numbers from the cameras' own scales with small tables and formulas: aperture codes,
 * focus positions, the gain of the white level, and the places of white-balance rows by model. The
 * functions keep no state and do not call one another. Input outside a table gets a defined
 * answer, such as 0/1 or kNoValue.
 */
#include "container/maker_note/shot_values.h"

#include <algorithm>
#include <iterator>

#include "colour/white_balance/white_balance_levels.h"
#include "core/property_types.h"

namespace zel {

void LookupFNumber(uint32_t* num, uint32_t* den, int32_t code) {
  struct Row {
    int16_t below;  // the row holds for codes below this
    uint16_t tenths;
  };
  static constexpr Row kRows[] = {{4, 10},    {13, 11},   {24, 12},   {37, 14},   {48, 16},   {59, 18},   {68, 20},
                                  {79, 22},   {90, 25},   {101, 28},  {111, 32},  {122, 35},  {133, 40},  {144, 45},
                                  {154, 50},  {164, 56},  {173, 63},  {178, 67},  {186, 71},  {197, 80},  {205, 90},
                                  {210, 95},  {217, 100}, {229, 110}, {240, 130}, {250, 140}, {261, 160}, {269, 180},
                                  {274, 190}, {281, 200}, {291, 220}, {300, 250}, {307, 270}, {315, 290}, {325, 320},
                                  {333, 360}, {338, 380}, {346, 400}, {357, 450}, {365, 510}, {370, 540}, {378, 570},
                                  {389, 640}, {397, 720}, {403, 760}, {411, 810}, {1000, 910}};
  // The bounds rise from row to row, so the first one above the code decides: 12 gives 11/10,
  // while 13 is no longer below 13 and gives 12/10. Negative codes fall into the first row.
  const auto* row = std::ranges::find_if(kRows, [code](const Row& r) { return code < r.below; });
  const bool found = row != std::end(kRows);
  *num = found ? row->tenths : 0;
  *den = found ? 10 : 1;
}

// The half keeps the divisor from being 0 for any whole position. Position 1 gives 10000 / 0.5 +
// 0.5 = 20000.5, and so 2000050.
uint32_t FocusDistance(int32_t recorded) {
  // Position 0 gives a negative number, of which the low half is kept.
  return static_cast<uint32_t>(static_cast<int64_t>((10000 / (recorded - 0.5) + 0.5) * 100));
}

int32_t GainToExposureStops(uint32_t highlightRange, int16_t contrast, uint32_t autoBrightness, uint16_t mode,
                            const int16_t levels[4], uint16_t limit) {
  const int32_t base = highlightRange ? 1536 : 1290;
  const int32_t weight = contrast == -4 || contrast == -3 ? 256 : contrast == -2 ? 512 : contrast == -1 ? 768 : 1024;
  // Gains are in 1/1024, so 1024 leaves the level as it is. With a highlight range and contrast -2
  // this is 1024 + (512 * 512 >> 10) = 1280.
  const int32_t gain = 1024 + (((base - 1024) * weight) >> 10);

  // The smaller level decides how much gain is reachable: none below 921, all from 1331 on, and a
  // blend between. At 1126 both weights are 205.
  const int32_t least = std::min(levels[0], levels[3]);
  int32_t reachable = gain;
  if (least < 921)
    reachable = 1024;
  else if (least < 1331)
    reachable = ZelBlendByWeights(1024, gain, 1331 - least, least - 921);

  // A negative level counts as large.
  const uint32_t most = std::max<uint32_t>(std::max(levels[0], levels[3]), 1024);
  auto raised = static_cast<int32_t>(std::min<uint32_t>(reachable, most));
  if (autoBrightness == 1 && mode != 3072)
    raised = std::min<int32_t>(raised, limit);
  else if (highlightRange != 2)
    raised = 1024;

  static constexpr int32_t kGains[] = {1024, 1152, 1280, 1408, 1536, 1664, 1792, 1920, 2048};
  static constexpr int32_t kStops[] = {0, 1699, 3219, 4594, 5850, 7004, 8074, 9069, 10000};  // 10000 log2(gain / 1024)
  // Finds the first knot above the gain; leaving out the last one keeps the index within the
  // table. For 1216 the neighbours are 1152 and 1280, the part is 0.5 and the result 2459.
  const auto i = std::find_if(kGains, kGains + 8, [raised](int32_t knot) { return raised < knot; }) - kGains;
  // A limit below 1024 can lead here; there is no knot before the first to interpolate from.
  if (i == 0) return 0;
  const double part = double(kGains[i] - raised) / (kGains[i] - kGains[i - 1]);
  return static_cast<int32_t>(kStops[i] * (1 - part) + kStops[i - 1] * part);
}

void ColourDataWordPositions(uint32_t modelId, int16_t firstWord, uint32_t* groupStart, uint32_t* second) {
  struct Row {
    uint32_t groupStart, second;
    int32_t onlyForFirstWord;  // the second place exists for this first word; -1: for any
    std::initializer_list<uint32_t> models;
  };
  static const Row kRows[] = {
      {63, 78, 6, {0x80000169, 0x80000176, 0x80000190, 0x80000218, 0x80000252, 0x80000254, 0x80000261, 0x80000292}},
      {63, 78, 7, {0x80000215, 0x80000250, 0x80000270, 0x80000281}},
      {63, kNoValue, -1, {0x80000175, 0x80000189, 0x80000213, 0x80000232, 0x80000234, 0x80000236}},
      {64, kNoValue, -1, {0x80000174, 0x80000188, 0x80000520, 0x80000560}},
      {63,
       123,
       -1,
       {0x80000269, 0x80000285, 0x80000286, 0x80000287, 0x80000288, 0x80000301, 0x80000302, 0x80000324, 0x80000329,
        0x80000331}}};
  *groupStart = *second = kNoValue;
  for (const Row& row : kRows) {
    if (std::ranges::find(row.models, modelId) == row.models.end()) continue;
    *groupStart = row.groupStart;
    // Model 0x80000218 gets 63 and 78 with first word 6, but 63 and kNoValue with first word 7.
    if (row.onlyForFirstWord < 0 || row.onlyForFirstWord == firstWord) *second = row.second;
  }
}

}  // namespace zel
