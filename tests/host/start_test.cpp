// Starts and stops of the built library in copies of its folder that lack something. Each case runs in a process of its
// own, as a host would: start_test FOLDER loads the library that lies there.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <functional>

#include "ZelCore.h"
#include "tests/support/jpeg_data.h"
#include "tests/support/temporary_folder.h"

namespace fs = std::filesystem;

namespace {

// An absolute path, taken at the start, so it stays right when a test changes the current
// directory.
const fs::path kBuilt = fs::canonical("/proc/self/exe").parent_path();

// A copy of the library's folder, gone at the end of the test.
class Installation {
 public:
  Installation() : root_(fs::temp_directory_path() / ("start" + std::to_string(getpid()))) {
    // fs::copy does not make missing parent folders, so Model has to exist before its library is
    // put there.
    fs::create_directories(root_ / "lib" / "Model");
    for (const char* name : {"libZelCore.so", "Vcm32P.so", "Vcm32P316.so", "Model/CameraModel.so", "icc"}) Put(name);
  }
  ~Installation() { fs::remove_all(root_); }
  // fs::copy fails on a file that is already there, so a piece has to be taken away before it is
  // put back.
  void Put(const char* name) { fs::copy(kBuilt / name, root_ / "lib" / name, fs::copy_options::recursive); }
  void Take(const char* name) { fs::remove_all(root_ / "lib" / name); }
  fs::path library() const { return root_ / "lib" / "libZelCore.so"; }

 private:
  fs::path root_;
};

// The exported function of this name, with its type.
#define FROM(library, name) reinterpret_cast<decltype(&name)>(dlsym(library, #name))

// Runs `work` with the loaded library in a child process; true when it answered true there.
bool InChild(const fs::path& library, const std::function<bool(void*)>& work) {
  // Each call loads the library into a fresh process, so its state cannot reach another case and a
  // crash ends only the child. The parent sees nothing but the exit status, so `work` has to put
  // its checks into its answer; a failed expectation inside it would go unnoticed.
  const pid_t child = fork();
  if (child == 0) {
    void* loaded = dlopen(library.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded) std::fprintf(stderr, "%s\n", dlerror());
    // _exit leaves out exit handlers and static destructors, which are not what these tests ask
    // about.
    _exit(loaded && work(loaded) ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

}  // namespace

TEST(Start, FailsWithTheReasonAndWorksOnceThePieceIsBack) {
  Installation installation;
  const struct {
    const char* missing;
    uint32_t code;
  } cases[] = {{"Vcm32P.so", 10}, {"Vcm32P316.so", 10}, {"Model/CameraModel.so", 13}};
  for (const auto& [missing, code] : cases) {
    installation.Take(missing);
    EXPECT_TRUE(InChild(installation.library(), [&, missing = missing, code = code](void* library) {
      ZelHandle recipe = nullptr;
      // While the piece is missing, starting gives the code of the case, and the calls after it
      // must answer with errors instead of crashing.
      const bool failed = FROM(library, ZelInitializeSDK)() == code &&
                          FROM(library, ZelCreateRecipe)(&recipe) == kZelError_NotInitialized &&
                          FROM(library, ZelSetupQIPFile)(u"x") == kZelError_NotSupported;
      // The child puts the piece back on the disk that it shares with the parent. The same loaded
      // library must then start, and the next case finds the folder complete again.
      installation.Put(missing);
      // A second start without a stop in between is refused with NotInitialized; after a stop the
      // library can start again.
      return failed && FROM(library, ZelInitializeSDK)() == kZelError_None &&
             FROM(library, ZelInitializeSDK)() == kZelError_NotInitialized &&
             FROM(library, ZelTerminateSDK)() == kZelError_None &&
             FROM(library, ZelInitializeSDK)() == kZelError_None && FROM(library, ZelTerminateSDK)() == kZelError_None;
    })) << missing;
  }
}

// A host may ship only the profiles that it uses.
TEST(Start, WithoutAColourProfileOnlyWhatNeedsItFails) {
  Installation installation;
  installation.Take("icc/AdobeRGB.icc");
  const TemporaryFolder folder;
  const std::vector<uint8_t> photo = zel::test::GreyJpeg(64, 48);
  folder.Write("photo.jpg", {photo.begin(), photo.end()});
  EXPECT_TRUE(InChild(installation.library(), [&](void* library) {
    ZelHandle stream = nullptr, server = nullptr, image = nullptr;
    const uint32_t wide = kZelColorSpace_AdobeRGB;
    const auto develop = [&] {
      return FROM(library, ZelProcessImage)(server, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, 64, 48}, {64, 48},
                                            &image);
    };
    // The steps run in this order and end at the first that fails. The first development succeeds
    // without the profile, and only after the switch to Adobe RGB does the same call report a
    // missing module.
    return FROM(library, ZelInitializeSDK)() == kZelError_None &&
           FROM(library, ZelCreateFileStream)(folder.wide("photo.jpg").c_str(), kZelFileCreation_OpenExisting,
                                              kZelFileAccess_Read, &stream) == kZelError_None &&
           FROM(library, ZelCreateImageServer)(stream, &server) == kZelError_None && develop() == kZelError_None &&
           FROM(library, ZelSetPropertyData)(server, kZelPropertyColorSpace, 0, sizeof wide, &wide) == kZelError_None &&
           develop() == kZelError_ModuleMissing;
  }));
}

TEST(Start, EveryObjectThatIsReportedGoesAgain) {
  EXPECT_TRUE(InChild(kBuilt / "libZelCore.so", [](void* library) {
    // The monitor is loaded before the library starts, and with RTLD_GLOBAL, so its symbols are
    // visible to libraries loaded later.
    void* monitor = dlopen((kBuilt / "ZelMWare.so").c_str(), RTLD_NOW | RTLD_GLOBAL);
    const auto alive = reinterpret_cast<int (*)()>(dlsym(monitor, "ObjectsAlive"));
    ZelHandle array = nullptr;
    if (FROM(library, ZelInitializeSDK2)(1) != kZelError_None) return false;
    // Starting may create objects of its own, so the array is counted against this number. After
    // the stop nothing at all may be left.
    const int before = alive();
    if (FROM(library, ZelCreateNumberArray)(&array) != kZelError_None || alive() != before + 1) return false;
    return FROM(library, ZelRelease)(array) == 0 && FROM(library, ZelTerminateSDK)() == kZelError_None && alive() == 0;
  }));
}

TEST(Start, SetsTheVariableForTheThreadingRuntime) {
  const char* const name = "KMP_DUPLICATE_LIB_OK";
  // An unset variable and "false" both become "TRUE", while a value that begins with "true" in
  // mixed case stays as the host wrote it.
  const struct { const char *before, *after; } cases[] = {{nullptr, "TRUE"}, {"false", "TRUE"}, {"TrUe...", "TrUe..."}};
  for (const auto& [before, after] : cases) {
    // Set in the parent, because the child inherits its environment at the fork. Loading alone
    // must do the change; the library is not started.
    before ? setenv(name, before, 1) : unsetenv(name);
    EXPECT_TRUE(InChild(kBuilt / "libZelCore.so", [&, after = after](void*) {
      return std::string(getenv(name) ? getenv(name) : "") == after;
    })) << after;
  }
}

TEST(Start, FindsItsModulesAfterTheHostChangedItsDirectory) {
  const Installation installation;
  const fs::path before = fs::current_path();
  // The library is loaded by a relative path, which no longer leads to it once the child has moved
  // to the root. It must therefore know its folder from the time before.
  fs::current_path(installation.library().parent_path());
  EXPECT_TRUE(InChild("./libZelCore.so", [](void* library) {
    fs::current_path("/");
    // RTLD_NOLOAD gives a handle only for what is already loaded, so null shows that the modules
    // beside the program were not taken.
    return FROM(library, ZelInitializeSDK)() == kZelError_None &&
           !dlopen((kBuilt / "Vcm32P.so").c_str(), RTLD_NOW | RTLD_NOLOAD);  // not those beside the program
  }));
  // The folder is deleted at the end of the test, and later tests need a current directory that
  // exists.
  fs::current_path(before);
}

// The plug-ins were loaded later than the library, so their own objects are destroyed first.
TEST(Start, AHostThatJustExitsCallsNoPlugIn) {
  Installation installation;
  // Adds a model plug-in with objects of its own to the folder that the library loads models from.
  fs::copy(kBuilt / "TestModel" / "recorder5.so", installation.library().parent_path() / "Model");
  EXPECT_TRUE(InChild(installation.library(), [](void* library) {
    // std::exit runs exit handlers and static destructors, unlike the _exit in InChild. A crash
    // there changes the status and fails the test.
    if (FROM(library, ZelInitializeSDK)() == kZelError_None) std::exit(0);
    return false;
  }));
}
