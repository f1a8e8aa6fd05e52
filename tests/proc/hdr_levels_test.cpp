/*
 * Checks which HDR levels are worked out from the settings of a run, and when a record of them is
 * written. Developed pictures take the peak from a setting; raw files take it from their level
 * record, and the older model also needs tone tables in the cache. Full scale moves the codes but
 * not the light they stand for.
 */
#include "proc/colour/hdr_levels.h"

#include <gtest/gtest.h>

#include <array>

#include "base/levels.h"
#include "tests/support/fake_run.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr uint32_t kRecentModel = 0x80000428, kOlderModel = 0x80000347;

// Entry i holds i x factor / 2, so the entry at twice a value gives the value times the factor:
// with 4, entry 2400 holds 4800.
ZelRef<CZelData> ToneTable(uint32_t factor) {
  auto table = CZelData::Create(131072 * 4);
  for (uint32_t i = 0; i < 131072; ++i) reinterpret_cast<uint32_t*>(table->data())[i] = i * factor / 2;
  return table;
}
// The fourth number, 1200, leads to the middle level and the sixth to the peak; those not listed
// are 0.
std::array<double, 39> Levels(double high) { return {14, 0, 16383, 1200, 0, high}; }

}  // namespace

TEST(HdrLevels, OfPicturesThatAreDeveloped) {
  EXPECT_FALSE(ZelCalcHdrPqLevels(*FakeRun().server()));
  const FakeRun run{{kZelPropertyHDRPeakCode, 40000u}};
  const auto levels = ZelCalcHdrPqLevels(*run.server());
  ASSERT_TRUE(levels);
  EXPECT_EQ(levels->maxCode, 40000);
  EXPECT_EQ(levels->maxNits, PqToLinear(40000));
}

TEST(HdrLevels, OfRawFiles) {
  for (const uint32_t fullScale : {0u, 1u}) {
    const FakeRun recent{{kZelPropertyFileKind, 7u},
                         {kZelPropertyModelID, kRecentModel},
                         {kZelPropertyRunHDRFullScale, fullScale},
                         {kZelPropertyRunLevelRecord, Levels(10000)}};
    const auto levels = ZelCalcHdrPqLevels(*recent.server());
    ASSERT_TRUE(levels);
    // The record's 10000 becomes code 40000. Full scale stretches the peak code to 65535, while
    // the nits stay those of 40000.
    EXPECT_EQ(levels->maxCode, fullScale ? 65535 : 40000);
    EXPECT_EQ(levels->maxNits, PqToLinear(40000));

    FakeRun older{{kZelPropertyFileKind, 7u},
                  {kZelPropertyModelID, kOlderModel},
                  {kZelPropertyRunHDRFullScale, fullScale},
                  {kZelPropertyLevelRecord, Levels(16383)},
                  {kZelPropertyRunLevelRecord, Levels(16383)}};
    // Without tone tables there is no result. The same run is asked again once they are in their
    // slots, so this check has to come first.
    EXPECT_FALSE(ZelCalcHdrPqLevels(*older.server()));
    older->processData()->slot(ZelCacheSlot::ToneTable).SetObject(ToneTable(4));
    older->processData()->slot(ZelCacheSlot::SecondToneTable).SetObject(ToneTable(2));
    const auto from = ZelCalcHdrPqLevels(*older.server());
    ASSERT_TRUE(from);
    // 1200 from the level record times the factor 4 of the first table.
    EXPECT_EQ(from->midNits, PqToLinear(4800));
    if (fullScale)
      EXPECT_NEAR(from->midCode, from->midNits / from->maxNits * 65536, 0.01);
    else
      EXPECT_EQ(from->midCode, 4800);
  }
}

TEST(HdrLevels, RecordOnlyForHdrOutput) {
  FakeRun run{{kZelPropertyHDRPeakCode, 40000u}, {kZelPropertyRunHDRInformation, std::vector<uint8_t>(160, 7)}};
  ZelHdrImageRecord record;
  EXPECT_FALSE(ZelBuildHdrImageRecord(*run.server(), record));
  // A refused call must leave the record untouched.
  EXPECT_EQ(record.information[0], 0);
  run.values().hdrSubMode = 2;
  EXPECT_TRUE(ZelBuildHdrImageRecord(*run.server(), record));
  EXPECT_EQ(record.transfer, 2u);
  EXPECT_EQ(record.maxCode, 40000);
  EXPECT_EQ(record.information[127], 7);
}
