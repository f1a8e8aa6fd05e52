#include "run/tables/colour_tables.h"

#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "tests/support/fake_run.h"

using zel::test::FakeRun;

TEST(ColourTables, SomeShotsNeedAProfileOfTheirOwn) {
  const struct {
    uint32_t modelIndex, iso, lookset;
    bool smallRaw, needed;
  } cases[] = {{70, 409600, 129, false, false}, {95, 6400, 129, false, true},    {95, 5000, 129, false, false},
               {51, 51200, 129, true, true},    {51, 51200, 129, false, false},  {45, 100, 134, false, true},
               {44, 100, 134, false, false},    {103, 409600, 129, false, false}};
  for (const auto& [modelIndex, iso, lookset, smallRaw, needed] : cases) {
    const FakeRun run{{kZelPropertyModelID, GetModelIdFromIndex(modelIndex)},
                      {kZelPropertyISOSpeed, iso},
                      {kZelPropertyLooksetID, lookset},
                      {kZelPropertyIsSmallRaw, uint32_t{smallRaw}}};
    EXPECT_EQ(ZelIsLooksetVariantRequired(*run.server()), needed) << modelIndex << " " << iso << " " << lookset;
  }
}

TEST(ColourTables, AProfileOfTheHostIsKeptForItsPreset) {
  const FakeRun run{{kZelPropertyModelID, GetModelIdFromIndex(95)}, {kZelPropertyLooksetID, uint32_t{129}}};
  const auto process = zel::MakeZel<CZelProcessData>();
  EXPECT_EQ(PrepareCustomLookset(*process, *run.server(), nullptr), kZelError_NullPointer);
  const auto profile = zel::MakeZel<CZelProfile>(zel::ZelRef<CZelData>(CZelData::Create(128)));
  ASSERT_EQ(PrepareCustomLookset(*process, *run.server(), profile), kZelError_None);
  const CZelProcessCacheData& slot = process->slot(ZelCacheSlot::CustomLooksetProfile);
  EXPECT_EQ(slot.object(), profile.get());
  ASSERT_TRUE(slot.key());
  EXPECT_EQ(slot.key()->size(), 24u);

  constexpr ZelPropertyID kItsBytes = 0x2E0712;
  uint8_t bytes[128];
  uint32_t type = 0, size = 0;
  EXPECT_EQ(process->GetPropertySize(kItsBytes, 0, &type, &size), kZelError_None);
  EXPECT_EQ(size, sizeof bytes);
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, sizeof bytes, bytes), kZelError_None);
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, 127, bytes), kZelError_SizeMismatch);
  process->ClearCustomLooksetCaches();
  EXPECT_EQ(process->GetPropertyData(kItsBytes, 0, sizeof bytes, bytes), kZelError_DataMissing);
}
