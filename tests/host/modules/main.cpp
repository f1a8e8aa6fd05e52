// Starts this program once more for each test, with the library of a fresh folder in the place of the built one.
#include <fnmatch.h>
#include <sys/wait.h>
#include <unistd.h>

#include "tests/host/modules/installation.h"

namespace fs = std::filesystem;

namespace {

// Each test gets a folder and a process of its own, so that modules loaded by one cannot be seen
// by the next. The process id in the folder's name keeps runs at the same time apart.
bool Passes(const std::string& test) {
  const fs::path built = zel::test::BuiltFolder(), program = fs::canonical("/proc/self/exe");
  const fs::path folder = built.parent_path() / ("installation" + std::to_string(getpid()));
  fs::remove_all(folder);
  fs::create_directories(folder);
  // The library would follow a symbolic link home.
  fs::create_hard_link(fs::canonical(built / "libZelCore.so"), folder / "libZelCore.so.1");
  for (const char* name : {"Vcm32P.so", "Vcm32P316.so", "orxdec.so", "Model", "icc"})
    fs::create_symlink(built / name, folder / name);
  const pid_t child = fork();
  if (child == 0) {
    // The dynamic loader reads this variable when a program starts, so it has to be set before
    // execl.
    setenv("LD_LIBRARY_PATH", folder.c_str(), 1);
    setenv("ZEL_TEST_INSTALLATION", folder.c_str(), 1);
    setenv("ZEL_TEST_CALLS", (folder / "calls.txt").c_str(), 1);
    execl(program.c_str(), program.c_str(), ("--gtest_filter=" + test).c_str(), "--gtest_brief=1", nullptr);
    // Reached only if execl fails. Without it the child would carry on with the parent's loop over
    // the tests.
    _exit(1);
  }
  // The -1 stays if waitpid fails and then counts as a failure, as does a child killed by a
  // signal.
  int status = -1;
  waitpid(child, &status, 0);
  fs::remove_all(folder);
  return status == 0;
}

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  // The variable marks a child, which runs the test that its filter names. The parent goes on to
  // start the children.
  if (getenv("ZEL_TEST_INSTALLATION")) return RUN_ALL_TESTS();
  const testing::UnitTest& all = *testing::UnitTest::GetInstance();
  int failures = 0;
  for (int s = 0; s < all.total_test_suite_count(); ++s) {
    const testing::TestSuite& suite = *all.GetTestSuite(s);
    for (int t = 0; t < suite.total_test_count(); ++t) {
      const std::string test = std::string(suite.name()) + "." + suite.GetTestInfo(t)->name();
      // fnmatch takes the whole filter as one shell pattern and answers 0 for a match.
      if (fnmatch(GTEST_FLAG_GET(filter).c_str(), test.c_str(), 0) != 0 || Passes(test)) continue;
      std::fprintf(stderr, "[  FAILED  ] %s\n", test.c_str());
      ++failures;
    }
  }
  return failures == 0 ? 0 : 1;
}
