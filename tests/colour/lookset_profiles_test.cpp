// Profiles made from settings, as pictures see them.
#include "colour/looks/lookset_profiles.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "colour/looks/user_profiles.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/grid_profile.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"

using namespace zel;

namespace {

using namespace zel;
using Colour = std::array<int, 3>;  // on 8 bits

// The matching module is loaded once for the whole suite, but the manager is fetched before each
// test and destroyed after it, so a test starts without profiles that an earlier one left in it.
class LooksetProfiles : public testing::Test {
 protected:
  static void SetUpTestSuite() { ASSERT_EQ(LoadColourMatchingModule(), 0); }
  void SetUp() override { ASSERT_NE(manager = CZelColorProfileManager::GetInstance(), nullptr); }
  void TearDown() override { CZelColorProfileManager::DestroyInstance(); }

  // What a develop makes of one colour with this profile in its way.
  Colour Through(CZelProfile* profile, int32_t space, const Colour& colour) {
    const auto image = CZelImage::Create({1, 1}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    // Times 257 spreads 8 bits over the whole of 16: 255 becomes 65535 and 200 becomes 51400.
    for (size_t c = 0; c < 3; ++c)
      *reinterpret_cast<uint16_t*>(image->planes[c]) = static_cast<uint16_t>(colour[c] * 257);
    EXPECT_EQ(MatchImageColours(image.get(), profile, manager->GetWorkingSpaceProfile(space), 0, 0, 0), 1u);
    Colour result;
    // Adding 128 rounds to the nearest 8-bit level, so a sample may be off by up to 128 and still
    // count as the same: 51272 and 51528 both give 200.
    for (size_t c = 0; c < 3; ++c) result[c] = (*reinterpret_cast<uint16_t*>(image->planes[c]) + 128) / 257;
    return result;
  }

  CZelColorProfileManager* manager = nullptr;
};

// The largest difference in a single channel, not a sum: {10, 20, 30} and {12, 20, 25} are 5
// apart.
int Distance(const Colour& a, const Colour& b) {
  int most = 0;
  for (size_t c = 0; c < 3; ++c) most = std::max(most, std::abs(a[c] - b[c]));
  return most;
}

constexpr Colour kColours[] = {{0, 0, 0},     {255, 255, 255}, {128, 128, 128}, {20, 20, 20},  {200, 30, 30},
                               {30, 60, 200}, {90, 140, 60},   {240, 200, 180}, {12, 30, 18},  {250, 250, 10},
                               {0, 255, 0},   {255, 0, 0},     {0, 0, 255},     {0, 255, 255}, {3, 1, 2}};

// One grey node is changed, so that the grid is not left out.
TEST_F(LooksetProfiles, AGridWithoutAChangeKeepsEveryColour) {
  // The comparison is exact, so it takes effect only if 0.75 is itself a node of the grid. The
  // listed colours keep clear of that node; {240, 200, 180}, at about 0.94, 0.78 and 0.71, is one
  // of the nearer ones.
  const auto change = [](RgbColour c) { return c.red == 0.75 && c.green == 0.75 && c.blue == 0.75 ? RgbColour{} : c; };
  for (const int32_t space : {1, 2, 3, 4, 5, 32}) {
    // The profile is made for the same space that Through converts to, so whatever difference
    // shows up comes from the grid.
    const auto profile = MakeGridProfile(static_cast<uint32_t>(space), change);
    ASSERT_TRUE(profile) << space;
    for (const Colour& colour : kColours)
      EXPECT_EQ(Through(profile.get(), space, colour), colour) << space << " " << colour[0] << " " << colour[1];
  }
}

TEST_F(LooksetProfiles, AnAxisChangesItsOwnColours) {
  ZelHueAxisChanges axes{};
  // When no axis is changed there is no profile at all, so a caller has to expect null here.
  EXPECT_FALSE(BuildColorAdjustProfile(1, axes));
  axes[0] = {0, -10, 0};  // no red any more
  const auto withoutRed = BuildColorAdjustProfile(1, axes);
  ASSERT_TRUE(withoutRed);
  const Colour red = Through(withoutRed.get(), 1, {200, 60, 60});
  // Almost equal channels mean that the red has turned grey; 3 levels are left for rounding and
  // interpolation.
  EXPECT_LE(std::max({red[0], red[1], red[2]}) - std::min({red[0], red[1], red[2]}), 3);
  for (const Colour& other : {Colour{40, 80, 200}, {60, 200, 60}, {128, 128, 128}, {255, 255, 255}})
    EXPECT_LE(Distance(Through(withoutRed.get(), 1, other), other), 2) << other[0];

  // The first axis is put back, so that only the sixth can account for the darker blue.
  axes[0] = {};
  axes[5] = {0, 0, -5};
  const Colour blue = Through(BuildColorAdjustProfile(1, axes).get(), 1, {40, 80, 200});
  EXPECT_LT(blue[2], 190);
  axes[5] = {std::nan(""), 1e300, -1e300};  // stored settings can hold anything
  // Through returns its colour by value, so the loop can go on after the temporary profile is
  // gone. Through also expects the matching to succeed, so such settings must still lead to a
  // profile that is accepted.
  for (const int value : Through(BuildColorAdjustProfile(1, axes).get(), 1, {40, 80, 200})) EXPECT_LE(value, 255);
}

TEST_F(LooksetProfiles, AutomaticBrightnessKeepsSaturation) {
  HalfStepCurve curve;
  // Entries and indices are half levels, with 510 for white. Index 128, which is level 64, holds
  // 193, so that grey comes out near 97.
  for (size_t i = 0; i < curve.size(); ++i)
    curve[i] = static_cast<int32_t>(std::min(576.0, 510 * std::pow(static_cast<double>(i) / 510, 0.7)));
  const auto profile = WrapProfileData(curve);
  ASSERT_TRUE(profile);
  const Colour grey = Through(profile.get(), 32, {64, 64, 64});
  EXPECT_NEAR(grey[0], 255 * std::pow(64 / 255.0, 0.7), 2);
  EXPECT_LE(Distance(grey, {grey[0], grey[0], grey[0]}), 1);
  const Colour green = Through(profile.get(), 32, {40, 80, 40});
  // Red and green start as 40 and 80. Their ratio of 2 has to survive the brightening, which it
  // does only if the channels are raised by a common factor.
  EXPECT_NEAR(static_cast<double>(green[1]) / green[0], 2, 0.2);  // 1.55 if only the luma rose
  EXPECT_LE(Distance(Through(profile.get(), 32, {255, 255, 255}), {255, 255, 255}), 1);
  // A curve that changes nothing gives no profile, as axes without changes do.
  EXPECT_FALSE(WrapProfileData(IdentityCurve<HalfStepCurve>()));
}

TEST_F(LooksetProfiles, MonochromePicturesAreGreyOrTinted) {
  const Colour colour{200, 90, 40};
  const Colour plain = Through(BuildLookProfile(MonochromeLook(0, 0, 0)).get(), 1, colour);
  // 117 is the luma of the colour: 0.299 * 200 + 0.587 * 90 + 0.114 * 40 = 117.2.
  EXPECT_LE(Distance(plain, {117, 117, 117}), 2);
  const Colour red = Through(BuildLookProfile(MonochromeLook(3, 0, 0)).get(), 1, colour);
  // With this first setting the grey follows the red channel, which is 200, instead of the luma of
  // 117.
  EXPECT_GT(red[0], 190);
  const Colour tinted = Through(BuildLookProfile(MonochromeLook(0, 1, 0)).get(), 1, {128, 128, 128});
  EXPECT_GT(tinted[0], tinted[2] + 8);  // sepia
}

}  // namespace
