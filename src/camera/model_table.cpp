/*
 * Translates between the id in a file and the small model index by binary search over one constant
 * table held in two orders: as written, by index, and as a copy sorted by id when the code is
 * compiled. A static_assert proves that both orders rise strictly, so a search can match one row
 * at most. A miss gives 0 in either direction, which is unambiguous because no row has 0 as its
 * index or id.
 */
#include "camera/model_table.h"

#include <algorithm>
#include <array>

namespace zel {
namespace {

struct Row {
  uint8_t index;
  uint32_t id;
};

// The cameras by age. Files carry the ids; everything else in the engine asks by index. There is no index 6.
// clang-format off
constexpr Row kModels[] = {
    {1, 0x80000001}, {2, 0x80000167}, {3, 0x01140000}, {4, 0x01668000}, {5, 0x80000168}, {7, 0x80000174},
    {8, 0x80000520}, {9, 0x80000560}, {10, 0x80000170}, {11, 0x80000175}, {12, 0x80000188}, {13, 0x80000189},
    {14, 0x80000213}, {15, 0x80000232}, {16, 0x80000234}, {17, 0x80000236}, {18, 0x80000169}, {19, 0x80000190},
    {20, 0x80000286}, {21, 0x80000287}, {22, 0x80000288}, {23, 0x80000176}, {24, 0x80000215}, {25, 0x02230000},
    {26, 0x80000329}, {27, 0x02460000}, {28, 0x80000218}, {29, 0x80000250}, {30, 0x80000252}, {31, 0x02490000},
    {32, 0x02700000}, {33, 0x80000254}, {34, 0x80000261}, {35, 0x02720000}, {36, 0x02920000}, {37, 0x02950000},
    {38, 0x80000270}, {39, 0x80000281}, {40, 0x80000292}, {41, 0x80000269}, {42, 0x80000285}, {43, 0x03080000},
    {44, 0x03110000}, {45, 0x80000289}, {46, 0x80000301}, {47, 0x03330000}, {48, 0x03340000}, {49, 0x03360000},
    {50, 0x80000302}, {51, 0x80000324}, {52, 0x80000325}, {53, 0x80000326}, {54, 0x80000327}, {55, 0x03540000},
    {56, 0x03550000}, {57, 0x80000328}, {58, 0x80000331}, {59, 0x03640000}, {60, 0x80000404}, {61, 0x03750000},
    {62, 0x03780000}, {63, 0x80000346}, {64, 0x03740000}, {65, 0x03850000}, {66, 0x80000347}, {67, 0x80000350},
    {68, 0x80000355}, {69, 0x80000382}, {70, 0x03930000}, {71, 0x03950000}, {72, 0x03840000}, {73, 0x80000384},
    {74, 0x80000422}, {75, 0x80000393}, {76, 0x03970000}, {77, 0x80000349}, {78, 0x03940000}, {79, 0x04100000},
    {80, 0x03980000}, {81, 0x80000401}, {82, 0x80000405}, {83, 0x80000406}, {84, 0x80000408}, {85, 0x80000417},
    {86, 0x04070000}, {87, 0x04180000}, {88, 0x80000432}, {89, 0x80000427}, {90, 0x00000412}, {91, 0x80000424},
    {92, 0x00000805}, {93, 0x80000433}, {94, 0x00000804}, {95, 0x80000435}, {96, 0x00000808}, {97, 0x80000436},
    {98, 0x00000811}, {99, 0x00000812}, {100, 0x80000428}, {101, 0x80000437}, {102, 0x80000421}, {103, 0x80000453},
    {104, 0x80000468},
};
// clang-format on

constexpr auto kById = [] {
  // Ids sort as unsigned numbers, so those with bit 31 clear come first: the first row here is
  // 0x00000412 with index 90. Positions in this copy therefore say nothing about age.
  auto rows = std::to_array(kModels);
  std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.id < b.id; });
  return rows;
}();

// Comparing neighbours is enough: indices that rise strictly cannot repeat, and equal ids would
// stand side by side after sorting. A new camera has to go where its index belongs, or the build
// stops.
constexpr bool EveryIdAndIndexOnce() {
  for (size_t i = 1; i < std::size(kModels); ++i) {
    if (kModels[i - 1].index >= kModels[i].index || kById[i - 1].id == kById[i].id) return false;
  }
  // Indices 1 to 104 without 6 make 103 rows; the number has to grow with the table.
  return std::size(kModels) == 103;
}
static_assert(EveryIdAndIndexOnce());

}  // namespace

// The search stops at the first id that is not smaller, so an unknown id lands on a neighbour:
// 0x80000002 stops at 0x80000167. The comparison for equality turns that into 0 instead of index
// 2.
uint32_t GetModelIndex(uint32_t modelId) {
  const auto row =
      std::lower_bound(kById.begin(), kById.end(), modelId, [](const Row& a, uint32_t id) { return a.id < id; });
  return row != kById.end() && row->id == modelId ? row->index : 0;
}

// Searches the table as written, which works only while its indices rise. Index 6 stops at the row
// of 7 and gives 0; 105 and above reach the end, which must be tested before the row is read.
uint32_t GetModelIdFromIndex(uint32_t index) {
  const auto* row = std::lower_bound(std::begin(kModels), std::end(kModels), index,
                                     [](const Row& a, uint32_t wanted) { return a.index < wanted; });
  return row != std::end(kModels) && row->index == index ? row->id : 0;
}

}  // namespace zel
