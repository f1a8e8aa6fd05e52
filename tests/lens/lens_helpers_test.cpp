/*
 * Checks two helpers that adjust a level by camera model, and one that builds the path of a lens
 * data file. The level cases run the same numbers through model indices 92 and 95, so differing
 * results come from the model alone. A missing or empty folder must give no path.
 */
#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "lens/lens_data_path.h"
#include "lens/level_for_model.h"

using namespace zel;

namespace {

TEST(LensHelpers, RecentCompactsCountFromTheirBase) {
  const uint32_t compact = GetModelIdFromIndex(92), other = GetModelIdFromIndex(95);
  struct Case {
    uint32_t model;
    double value, focal, expected;
  };
  for (const Case& c :
       {Case{compact, 50, 10, 60}, {compact, 50, 5, 50}, {compact, 120, 10, 120}, {other, 50, 10, 50}}) {
    double out = 0;
    RemapLevelForModel(c.model, c.value, 20, &out, c.focal);
    EXPECT_DOUBLE_EQ(out, c.expected);
  }
  // For index 92 the fourth word, 20, replaces the value of 70 and marks it as set; for index 95
  // the mark stays 0.
  const uint32_t record[4] = {0, 0, 0, 20};
  uint32_t isSet = 0;
  double value = 70;
  UpdateLevelForModel(compact, record, &isSet, &value, 10);
  EXPECT_EQ(isSet, 1u);
  EXPECT_DOUBLE_EQ(value, 20);
  isSet = 0;
  UpdateLevelForModel(other, record, &isSet, &value, 10);
  EXPECT_EQ(isSet, 0u);
}

TEST(LensHelpers, DataFilesAreNamedByNumber) {
  const auto folder = MakeZel<CZelPath>(u"/lenses");
  EXPECT_EQ(ZelGetLensDataFilePath(folder.get(), 123)->view(), u"/lenses/123.bin");
  EXPECT_FALSE(ZelGetLensDataFilePath(nullptr, 123));
  EXPECT_FALSE(ZelGetLensDataFilePath(MakeZel<CZelPath>().get(), 123));
}

}  // namespace
