/*
 * Checks that settings given to a CZelCore reach the free functions and process-wide values that
 * the rest of the library reads, and come back through the core's own getters. The fixture creates
 * the system objects before a test and releases them after it, and its Set helper carries nearly
 * all the single values. Error codes are compared as bare numbers, with 0 for success. Further
 * tests cover which lens data win, files found beside the library, and threads that read while
 * settings change.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/parallel.h"
#include "core/text.h"
#include "engine/core.h"
#include "engine/parameter_table.h"
#include "property/combined_recipe.h"
#include "property/parameter_dump.h"
#include "property/process_wide.h"
#include "property/temporary_store.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

class SystemSettings : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(CreateSystemObjects(), 0); }
  void TearDown() override {
    // Goes through the core, so it has to come before the release: once the system objects are
    // gone, the core answers 2 to a request for the system recipe.
    for (ZelPropertyID id : {kZelPropertyLensDiagnostics, kZelPropertyWorkerCount, kZelPropertyUseGPU}) {
      EXPECT_EQ(Set(id, 0), 0);
    }
    ReleaseSystemObjects();
  }
  // Two words back the call, so a size of up to 8 still reads inside the array. Any size but the
  // default 4 is meant to test a mismatch.
  ZelError Set(ZelPropertyID id, uint32_t value, uint32_t size = 4) {
    const uint32_t data[2] = {value, 0};
    return core_.SetSystemPropertyData(id, 0, size, data);
  }
  CZelCore core_;
};

TEST_F(SystemSettings, NumbersAreTakenOnlyInTheirOwnSize) {
  // A size of 2 is answered with 0 as if it were taken, but the setting stays off. A caller can't
  // tell from the code that its value was dropped.
  EXPECT_EQ(Set(kZelPropertyLensDiagnostics, 1, 2), 0);
  EXPECT_FALSE(ZelIsLensDebuggingOn());
  EXPECT_EQ(Set(kZelPropertyLensDiagnostics, 1), 0);
  EXPECT_TRUE(ZelIsLensDebuggingOn());
  EXPECT_EQ(Set(kZelPropertyUseGPU, 1), 0);
  EXPECT_EQ(ZelGetSystemSettingC0001(), 1u);
  EXPECT_EQ(Set(kZelPropertyHostValue1, 77), 0);
  // The fives are markers: asking for 8 bytes also answers 0, and only the untouched 5 shows that
  // nothing was written. Asking for 4 bytes then brings the 77.
  uint32_t value[2] = {5, 5};
  EXPECT_EQ(core_.GetSystemPropertyData(kZelPropertyHostValue1, 0, 8, value), 0);
  EXPECT_EQ(value[0], 5u);
  EXPECT_EQ(core_.GetSystemPropertyData(kZelPropertyHostValue1, 0, 4, value), 0);
  EXPECT_EQ(value[0], 77u);
  EXPECT_EQ(core_.GetSystemPropertyData(kZelPropertyOrientation, 0, 4, value), 7);
}

TEST_F(SystemSettings, OtherPropertiesGoIntoTheSystemRecipe) {
  // Taken before the write, so that the check can tell a recipe that was replaced from one that
  // was changed in place.
  const auto before = ZelGetSystemRecipeObject();
  EXPECT_EQ(Set(kZelPropertySystemLimitedMode, 1), 0);
  EXPECT_FALSE(before->HasValue(kZelPropertySystemLimitedMode));  // who read the old one keeps it
  uint32_t mode = 0;
  EXPECT_EQ(core_.GetSystemPropertyData(kZelPropertySystemLimitedMode, 0, 4, &mode), 0);
  EXPECT_EQ(mode, 1u);
  EXPECT_EQ(Set(kZelPropertyModelID, 1), 7);

  auto recipe = MakeZel<CZelRecipe>();
  EXPECT_EQ(core_.GetSystemRecipe(HandleOf(recipe.get())), 0);
  EXPECT_TRUE(recipe->HasValue(kZelPropertySystemLimitedMode));
  // The recipe was filled from the system one, so handing it back keeps the limited mode and adds
  // UseGPU. The 3 must then show in the same reader that follows a single UseGPU property.
  ASSERT_EQ(recipe->Set(prop::UseGPU, 3), 0);
  EXPECT_EQ(core_.SetSystemRecipe(HandleOf(recipe.get())), 0);
  EXPECT_EQ(ZelGetSystemSettingC0001(), 3u);
  // A path has a valid handle but is no recipe, hence 7. The temporary lives until the end of the
  // full expression, so the handle holds throughout the call.
  EXPECT_EQ(core_.SetSystemRecipe(HandleOf(MakeZel<CZelPath>().get())), 7);
  // Released early only to see the code 2. The objects must be created again, because TearDown
  // still sets properties and expects 0.
  ReleaseSystemObjects();
  EXPECT_EQ(core_.GetSystemRecipe(HandleOf(recipe.get())), 2);
  ASSERT_EQ(CreateSystemObjects(), 0);
}

TEST_F(SystemSettings, LogFoldersFollowTheMode) {
  // Mode 514 fills one folder and mode 513 the other, and 514 alone does not switch the log on.
  // The later call with mode 0 leaves both as they were, so /c turns up nowhere.
  EXPECT_EQ(core_.SetImageLogInfo(514, u"/b"), 0);
  EXPECT_FALSE(ZelIsImageLogEnabled());  // planes would go to the current folder
  EXPECT_EQ(core_.SetImageLogInfo(513, u"/a"), 0);
  EXPECT_EQ(core_.SetImageLogInfo(0, u"/c"), 0);
  EXPECT_EQ(ZelGetImageLogFolder()->view(), u"/a");
  EXPECT_EQ(ZelGetImageLogFolder513()->view(), u"/a");
  EXPECT_EQ(ZelGetImageLogFolder514()->view(), u"/b");
  EXPECT_TRUE(ZelIsImageLogEnabled());
  // Mode 1 switches the log off and needs no folder.
  EXPECT_EQ(core_.SetImageLogInfo(1, nullptr), 0);
  EXPECT_FALSE(ZelIsImageLogEnabled());

  TemporaryFolder folder;
  const double values[] = {1.5, -2};
  // The array goes one value to a line with six decimals, into a subfolder that the test does not
  // make itself. The table takes two columns, here values and values + 1 with one row, so 1.5 and
  // -2 share a line. A count of 0 must leave no file at all.
  EXPECT_EQ(core_.SetImageParameterLogFolder(0, folder.wide().c_str()), 0);
  ZelDumpParameterArray(u"sub", u"a.txt", 13, values, 2);
  ZelDumpParameterTable({}, u"b.txt", u"title", 13, values, values + 1, 1);
  ZelDumpParameterArray({}, u"c.txt", 13, values, 0);
  EXPECT_EQ(folder.Read("sub/a.txt"), "1.500000\n-2.000000\n");
  EXPECT_EQ(folder.Read("b.txt"), "title\n1.500000\t\t-2.000000\n");
  EXPECT_FALSE(std::filesystem::exists(folder.path() / "c.txt"));
}

TEST_F(SystemSettings, TheBestLensDataWin) {
  // Each block has a different size, so the size alone tells which one was chosen. With
  // diagnostics off, the later blocks win: 1, then 2, then 3. Switching diagnostics on passes over
  // the blocks of 2 and 3 bytes and falls back to the first, until qmLensData with its 4 bytes
  // takes over.
  ProcessWide& values = GetProcessWide();
  values.cameraParameterData.Set(CZelData::Create(1));
  EXPECT_EQ(ZelGetCameraParameterData()->size(), 1u);
  values.versionedParameterData.Set(CZelData::Create(2));
  EXPECT_EQ(ZelGetCameraParameterData()->size(), 2u);
  values.parameterTableFile.Set(CZelData::Create(3));
  EXPECT_EQ(ZelGetCameraParameterData()->size(), 3u);
  EXPECT_EQ(Set(kZelPropertyLensDiagnostics, 1), 0);
  EXPECT_EQ(ZelGetCameraParameterData()->size(), 1u);
  values.qmLensData.Set(CZelData::Create(4));
  EXPECT_EQ(ZelGetCameraParameterData()->size(), 4u);
  values.lensParameterTable.Set(CZelData::Create(5));  // no whole table
  EXPECT_EQ(ZelGetLensParameterTable(), nullptr);
}

TEST_F(SystemSettings, TheHostsWorkerCountArrives) {
  EXPECT_EQ(Set(kZelPropertyWorkerCount, 3), 0);
  EXPECT_EQ(WorkerCount(), 3);
}

// Both files lie beside the folder of the library, not in it. Other tests share the built folder, so this one runs in a
// copy of its program.
TEST_F(SystemSettings, FilesBesideTheLibraryAreFound) {
  if (!std::getenv("ZEL_IN_COPY")) {
    const TemporaryFolder copy;
    std::filesystem::create_directory(copy.path() / "lib");
    std::filesystem::copy(std::filesystem::canonical("/proc/self/exe"), copy.path() / "lib" / "tests");
    // The variable makes the copy skip this branch; without it, each copy would start another. The
    // filter keeps the copy to this one test, and its exit code carries the result back.
    const std::string command =
        "ZEL_IN_COPY=1 '" + copy.path().string() + "/lib/tests' --gtest_brief=1 --gtest_filter=*.FilesBeside*";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return;
  }
  const std::filesystem::path parent = os::BytesFromWide(ZelGetCoreParentFolder());
  // For a program at X/lib/tests the parent is X. This is an ASSERT because the files below are
  // written under that folder, and a wrong one must stop the test first.
  ASSERT_EQ(parent, std::filesystem::canonical("/proc/self/exe").parent_path().parent_path());
  const auto table = parent / "bin" / "ZELData3.tbl", switches = parent / "prs" / "prs.ini";
  for (const auto& file : {table, switches}) std::filesystem::create_directories(file.parent_path());
  std::ofstream(table) << "1234567";
  std::ofstream(switches) << "first=2\nmodeRecovery=1\n";
  // Must follow the writing of both files. The seven characters in the table are what the size
  // check at the end counts.
  ZelLoadParameterTable();
  const auto view = MakeZel<CZelCombinedRecipe>(ZelLayers{});
  // Starts at 9, so that the 1 seen later was surely written. It agrees with modeRecovery in
  // prs.ini and not with the 2 of the line before it.
  uint32_t state = 9;
  EXPECT_EQ(view->GetPropertyState(kZelPropertyRestorationAmount, &state), 7);  // diagnostics are off
  EXPECT_EQ(Set(kZelPropertyLensDiagnostics, 1), 0);
  EXPECT_EQ(view->GetPropertyState(kZelPropertyRestorationAmount, &state), 0);
  EXPECT_EQ(state, 1u);
  const auto loaded = GetProcessWide().parameterTableFile.Get();
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->size(), 7u);
}

// Readers on many threads while hosts change settings; the thread sanitizer watches.
TEST_F(SystemSettings, ReadersAndSettersNeverMeet) {
  TemporaryFolder folder;
  // The instance and the temporary path must be there before the first thread starts, since every
  // round uses both.
  CTempFileRecipeManager::CreateInstance();
  EXPECT_EQ(core_.SetSystemTemporaryPath(folder.wide().c_str()), 0);
  std::atomic<int> failures{0};
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&, t] {
      // Four threads share two names: 0 and 2 use picture0, 1 and 3 use picture1. So saving and
      // loading meet on the same recipe as well as on different ones.
      const CZelPath picture(u"picture" + WideNumber(t % 2));
      for (int i = 0; i < 10; ++i) {
        auto recipe = MakeZel<CZelRecipe>();
        failures += core_.GetSystemRecipe(HandleOf(recipe.get())) != 0;
        failures += CTempFileRecipeManager::GetInstance()->SaveRecipe(&picture, recipe.get()) != 0;
        failures += CTempFileRecipeManager::GetInstance()->LoadRecipe(&picture, recipe.get()) != 0;
        failures += ZelGetSystemTemporaryPath()->view().empty();
      }
    });
  }
  for (uint32_t i = 0; i < 200; ++i) EXPECT_EQ(Set(kZelPropertySystemLimitedMode, i), 0);
  // All threads must have ended before the count is read and the manager destroyed, because they
  // call it until their last round.
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(failures, 0);
  CTempFileRecipeManager::DestroyInstance();
}

}  // namespace
