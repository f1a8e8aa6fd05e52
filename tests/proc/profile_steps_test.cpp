/*
 * Checks the steps that move a picture from one colour space to another, and the monochrome
 * rendering. The expected pictures come from a direct conversion between two of the profile
 * manager's spaces, so what is tested is which pair a step picks from its settings, not the
 * conversion itself. Where nothing has to be converted, the tests compare addresses: the step must
 * hand on the very picture it was given. The manager is one shared instance that is set up and
 * destroyed around each test of the fixture.
 */
#include "proc/colour/profile_steps.h"

#include <gtest/gtest.h>

#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "proc/colour/monochrome.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

class ProfileSteps : public testing::Test {
 protected:
  // The module has to be loaded before the manager is asked for. A failed assertion here keeps the
  // test's body from running with a null manager.
  void SetUp() override {
    ASSERT_EQ(LoadColourMatchingModule(), 0);
    manager = CZelColorProfileManager::GetInstance();
    ASSERT_NE(manager, nullptr);
  }
  // One test destroys the manager itself, so this has to cope with a second call.
  void TearDown() override { CZelColorProfileManager::DestroyInstance(); }

  // Returns a copy of the bytes, which stays valid when the manager and its profiles are gone.
  std::vector<uint8_t> IccOf(int32_t space) {
    const ByteView bytes = IccBytes(*manager->GetWorkingSpaceProfile(space));
    return {bytes.data(), bytes.data() + bytes.size()};
  }
  // The conversion works in place, hence the duplicate, and reports success with 1. The spaces are
  // given in the order from, to.
  CZelImage::Ref Converted(const CZelImage& image, int32_t from, int32_t to) {
    auto copy = image.Duplicate();
    EXPECT_EQ(MatchImageColours(copy.get(), manager->GetWorkingSpaceProfile(from), manager->GetWorkingSpaceProfile(to),
                                0, 0, 0),
              1u);
    return copy;
  }

  CZelColorProfileManager* manager = nullptr;
};

// Runs one step and keeps its output alive beyond the step. The reference may be to the input
// itself, which is what the address comparisons look for.
template <class Step>
CZelImage::Ref Develop(const FakeRun& run, CZelImage& image, ZelError expected = kZelError_None) {
  const auto step = MakeZel<Step>(run);
  EXPECT_EQ(step->Execute(&image), expected);
  return CZelImage::Ref::Retain(step->outputImage());
}

}  // namespace

TEST_F(ProfileSteps, PicturesInTheRightSpaceAreHandedOn) {
  const auto image = SampleImage({64, 48});
  // In turn: nothing set, space 1 without a named source, equal source and target, an embedded
  // profile equal to the target, profiles switched off, and HDR mode alone. Without the switch,
  // space 2 would need a conversion, as the test without a manager shows.
  const std::initializer_list<Setting> runs[] = {
      {},
      {{kZelPropertyColorSpace, 1u}},
      {{kZelPropertyColorSpace, 2u}, {kZelPropertySourceColorSpace, 2u}},
      {{kZelPropertyColorSpace, 1u}, {kZelPropertyICCProfileData, IccOf(1)}},
      {{kZelPropertyColorSpace, 2u}, {kZelPropertySkipColorProfiles, 1u}},
      {{kZelPropertyColorSpace, 2u}, {kZelPropertyHDRMode, 1u}},
  };
  for (const FakeRun run : runs) EXPECT_EQ(Develop<CZelProfileProc>(run, *image).get(), image.get());
}

TEST_F(ProfileSteps, SourceColoursBecomeThoseOfTheWorkingSpace) {
  const auto image = SampleImage({64, 48}), before = image->Duplicate();
  const FakeRun named{{kZelPropertyColorSpace, 2u}, {kZelPropertySourceColorSpace, 1u}};
  ExpectSameImage(*Develop<CZelProfileProc>(named, *image), *Converted(*image, 1, 2));
  // The embedded profile takes the place of a named source: from space 3 to space 1.
  const FakeRun embedded{{kZelPropertyColorSpace, 1u}, {kZelPropertyICCProfileData, IccOf(3)}};
  ExpectSameImage(*Develop<CZelProfileProc>(embedded, *image), *Converted(*image, 3, 1));
  ExpectSameImage(*image, *before);

  // A damaged profile is as good as none.
  std::vector<uint8_t> cut = IccOf(3);
  // An ICC header has 128 bytes, so 100 do not even hold that. The picture then counts as one
  // without a profile, and with space 1 as the target it is handed on.
  cut.resize(100);
  const FakeRun damaged{{kZelPropertyColorSpace, 1u}, {kZelPropertyICCProfileData, cut}};
  EXPECT_EQ(Develop<CZelProfileProc>(damaged, *image).get(), image.get());
}

TEST_F(ProfileSteps, AxesAndWantedSpace) {
  const auto image = SampleImage({64, 48});
  FakeRun run{{kZelPropertyColorSpace, 2u}, {kZelPropertyRunColorSpace, 3u}};
  // No hue axis profile is in the cache yet, so this step has nothing to convert from. The check
  // must come before the slot is filled below.
  EXPECT_EQ(Develop<CZel8AxisProfileProc>(run, *image).get(), image.get());
  ExpectSameImage(*Develop<CZelActualColorSpaceProfileProc>(run, *image), *Converted(*image, 2, 3));

  run->processData()
      ->slot(ZelCacheSlot::HueAxisProfile)
      .SetObject(ZelRef<CZelProfile>::Retain(manager->GetWorkingSpaceProfile(4)));
  // Now the cached profile is the source and the working space the target, so the picture goes
  // from 4 to 2. The other step above goes from the working space to the run's own space.
  ExpectSameImage(*Develop<CZel8AxisProfileProc>(run, *image), *Converted(*image, 4, 2));

  const FakeRun same{{kZelPropertyColorSpace, 1u}, {kZelPropertyRunColorSpace, 1u}};
  EXPECT_EQ(Develop<CZelActualColorSpaceProfileProc>(same, *image).get(), image.get());
}

TEST_F(ProfileSteps, WithoutProfilesOnlyWhatNeedsThemFails) {
  // Space 1 needs no conversion and so succeeds without a manager, while space 2 has to report
  // that the module is missing.
  CZelColorProfileManager::DestroyInstance();
  const auto image = SampleImage({64, 48});
  Develop<CZelProfileProc>({{kZelPropertyColorSpace, 1u}}, *image);
  Develop<CZelProfileProc>({{kZelPropertyColorSpace, 2u}}, *image, kZelError_ModuleMissing);
}

TEST_F(ProfileSteps, HdrGoesThroughTheGridOfTheCamera) {
  const std::initializer_list<Setting> settings = {
      {kZelPropertyFileKind, 7u}, {kZelPropertyModelID, 0x80000428u}, {kZelPropertyHDRMode, 1u}};
  const auto image = SampleImage({64, 48});
  // The settings ask for the camera's grid but bring no tables, which must be an error and not an
  // unchanged picture.
  Develop<CZelProfileProc>(settings, *image, kZelError_NotInitialized);

  // A grid that makes everything white, on a range that ends at half.
  std::vector<uint8_t> tables(1453928, 0xFF), parameters(1984);
  // The grid has 17 nodes along each of three axes and three 32-bit values per node, 14739 in all.
  // With every node at 65535 the result no longer depends on the picture, so one pixel is enough
  // to check.
  std::fill_n(reinterpret_cast<uint32_t*>(tables.data() + 1394968), 3 * 17 * 17 * 17, 65535u);
  *reinterpret_cast<int32_t*>(parameters.data() + 1696) = 16383;
  const std::array<double, 39> levels{14, 0, 16383, 1200, 0, 8191};
  const FakeRun run{{kZelPropertyFileKind, 7u},
                    {kZelPropertyModelID, 0x80000428u},
                    {kZelPropertyHDRMode, 1u},
                    {kZelPropertyModelHDRTables, tables},
                    {kZelPropertyModelParameters, parameters},
                    {kZelPropertyRunLevelRecord, levels}};
  // White, scaled by the end of the range, is 65535 * 8191 / 16383, or about 32766.
  EXPECT_NEAR(SampleAt(*Develop<CZelProfileProc>(run, *image), 9, 9), 32766, 8);
}

TEST(Monochrome, FilterAndToning) {
  const auto image = SampleImage({64, 48});
  const FakeRun plain{{kZelPropertyColorSpace, 2u}};
  const auto grey = image->Duplicate();
  ASSERT_EQ(ZelRenderMonochrome(*plain.server(), *grey), kZelError_None);
  // The weights add up to 16384, so the sum of three 16-bit samples still fits into 32 bits. The
  // division drops the fraction, and the step must do the same to match exactly.
  const uint32_t luma =
      (4896 * SampleAt(*image, 9, 9, 0) + 9616 * SampleAt(*image, 9, 9, 1) + 1872 * SampleAt(*image, 9, 9, 2)) / 16384;
  for (uint32_t c = 0; c < 3; ++c) EXPECT_EQ(SampleAt(*grey, 9, 9, c), luma);

  const FakeRun toned{{kZelPropertyColorSpace, 1u}, {kZelPropertyMonochromeToning, 1u}};
  const auto sepia = image->Duplicate();
  ASSERT_EQ(ZelRenderMonochrome(*toned.server(), *sepia), kZelError_None);
  // Sepia is warm: red must end up above blue where the plain rendering has them equal.
  EXPECT_GT(SampleAt(*sepia, 9, 9, 0), SampleAt(*sepia, 9, 9, 2));

  const auto same = image->Duplicate();
  // The rendering works in place, so a refusal has to come before the first pixel is changed. The
  // comparison below proves that it does.
  EXPECT_EQ(ZelRenderMonochrome(*FakeRun{{kZelPropertyMonochromeFilter, 5u}}.server(), *same),
            kZelError_NotInitialized);
  ExpectSameImage(*same, *image);
}
