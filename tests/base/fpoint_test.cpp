/*
 * Pins down how the point helpers compare, round and place, mostly at halves, at zero and beyond
 * 32 bits.
 */
#include "base/fpoint.h"

#include <gtest/gtest.h>

using namespace zel;

TEST(FPoint, ComparesRelativelyAndRoundsHalvesAway) {
  EXPECT_TRUE(IsNearlyEqual(0, 0));
  EXPECT_TRUE(IsNearlyEqual(1, 1 + 0x1p-52));
  EXPECT_FALSE(IsNearlyEqual(0, 1e-300));
  EXPECT_TRUE(IsSameIntPair(RoundFPoint({2.5, -2.5}), tagZelPoint{3, -3}));
  EXPECT_EQ(ScaleRoundInt(3, 0.5), 2);
  EXPECT_EQ(ScaleRoundInt(-3, 0.5), -2);
  EXPECT_EQ(ScaleRoundUInt(0xFFFFFFFF, 2), 0x1FFFFFFFE);
  EXPECT_EQ(DistanceToRectEdges({0, 0, 10, 4}, {3, 5}), -1);
  // Half of 7 is cut to 3, so the corner lies at 10 - 3 = 7.
  for (const auto& [side, corner] : {std::pair{7u, 7}, {8u, 6}})
    EXPECT_EQ(MakeCenteredSquareRect({10, 10}, side).x, corner);
}
