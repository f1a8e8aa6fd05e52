/*
 * Checks what ZelCalcLensCorrectionGeometry works out from the stored properties of a run: the
 * amount of the correction, its scale, the pixel pitch, the centre and the origin. A single
 * FakeRun serves the whole test. Its settings are overwritten as bytes between the calls, so a
 * step starts from what the earlier ones left there, and their order matters.
 */
#include "run/geometry/lens_correction_geometry.h"

#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "lens/lens_records.h"
#include "property/image_area_record.h"
#include "tests/support/fake_run.h"

using zel::test::FakeRun;

TEST(LensCorrectionGeometry, CountsFromTheOpticalCentre) {
  constexpr uint32_t kSystemCamera = 0x80000424;
  ZelImageAreaRecord area{};
  area.x = 10;
  area.y = 20;
  area.validWidth = 6000;
  area.validHeight = 4001;
  FakeRun run{{kZelPropertyModelID, kSystemCamera},
              {kZelPropertyImageArea, area},
              {kZelPropertyPixelPitch, 4300u},
              {kZelPropertyVignettingCorrection, 0.0}};
  ZelLensCorrectionGeometry geometry;
  ASSERT_EQ(ZelCalcLensCorrectionGeometry(*run.server(), {}, true, {}, &geometry), kZelError_None);
  EXPECT_EQ(geometry.amount, 0);

  run->settings[kZelPropertyVignettingCorrection] = zel::test::Setting(kZelPropertyVignettingCorrection, 80.0).bytes;
  // An error code does not mean an empty geometry here: the members are filled in all the same and
  // are checked below.
  EXPECT_EQ(ZelCalcLensCorrectionGeometry(*run.server(), {1, 2}, true, {}, &geometry), kZelError_NotInitialized);
  EXPECT_EQ(geometry.amount, 80);
  EXPECT_EQ(geometry.scale, 1);
  EXPECT_DOUBLE_EQ(geometry.pitch, 0.0043);
  // The centre is the negated middle of the valid area: -(10 + 6000 / 2) = -3010 and -(20 + 4001 /
  // 2) = -2020.5, so an odd height keeps its half. The origin is the corner of the area less the
  // point passed in: 10 - 1 = 9 and 20 - 2 = 18.
  EXPECT_EQ(geometry.centre.x, -3010);
  EXPECT_EQ(geometry.centre.y, -2020.5);
  EXPECT_EQ(geometry.origin.x, 9);
  EXPECT_EQ(geometry.origin.y, 18);

  // An amount that is weighed with nothing stays what it is.
  run->settings[kZelPropertyLensEntry] = std::vector<uint8_t>(712);
  run->settings[kZelPropertyVignettingWeight] = std::vector<uint8_t>(8);
  (void)ZelCalcLensCorrectionGeometry(*run.server(), {}, true, {}, &geometry);
  EXPECT_EQ(geometry.amount, 80);
  // Others reach all of the correction sooner, and none too much of it but by the host's wish.
  run->settings[kZelPropertyVignettingWeight] = zel::test::Setting(kZelPropertyVignettingWeight, 0.5).bytes;
  // The set amount is divided by the weight and held at 100, unless it was above that already: 30
  // / 0.5 = 60, 80 / 0.5 = 160 becomes 100, and 120 stays 120. The last round leaves 80 in the
  // settings for the checks further down.
  for (const auto& [set, amount] : {std::pair{120.0, 120}, {30.0, 60}, {80.0, 100}}) {
    run->settings[kZelPropertyVignettingCorrection] = zel::test::Setting(kZelPropertyVignettingCorrection, set).bytes;
    (void)ZelCalcLensCorrectionGeometry(*run.server(), {}, false, 0.25, &geometry);
    EXPECT_EQ(geometry.amount, amount) << set;
  }
  EXPECT_EQ(geometry.scale, 0.25);

  // With points from the camera the weight does not count, and one lens had less recorded than was meant.
  ZelLensEntry entry{};
  entry.version = 0x3060;
  entry.isUseLensEntry2 = 1;
  // The weight is still 0.5, so a result of 80 shows that it was left out. Lens and camera must
  // both match for the higher amount: 4153 with 46 turns 80 into 100, while changing either one
  // gives 80 again.
  for (const auto& [lens, camera, amount] : {std::tuple{4153u, 46u, 100.0}, {4153u, 58u, 80.0}, {4154u, 46u, 80.0}}) {
    entry.lensID = lens;
    run->settings[kZelPropertyLensEntry] = zel::test::Setting(kZelPropertyLensEntry, entry).bytes;
    run->settings[kZelPropertyModelID] =
        zel::test::Setting(kZelPropertyModelID, zel::GetModelIdFromIndex(camera)).bytes;
    (void)ZelCalcLensCorrectionGeometry(*run.server(), {}, true, {}, &geometry);
    EXPECT_NEAR(geometry.amount, amount, 1e-9) << lens << ", camera " << camera;
  }
}
