// Tests of the built library with test modules beside it. Modules stay in a process for good, so each test runs in a
// process of its own, on a folder of its own that holds the library and what it cannot start without (main.cpp).
#pragma once

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tests/support/host_photo.h"
#include "tests/support/lens_shots.h"

namespace zel::test {

inline std::filesystem::path BuiltFolder() { return std::filesystem::canonical("/proc/self/exe").parent_path(); }

class WithModules : public Started {
 protected:
  static std::filesystem::path Folder() { return getenv("ZEL_TEST_INSTALLATION"); }

  static void Restart() {
    ASSERT_EQ(ZelTerminateSDK(), kZelError_None);
    ASSERT_EQ(ZelInitializeSDK(), kZelError_None);
  }
  // Puts a module of tests/plugins there under this name, and starts the library again.
  static void Install(const std::string& module, const std::string& name) {
    std::filesystem::create_directories((Folder() / name).parent_path());
    std::filesystem::remove(Folder() / name);
    std::filesystem::create_symlink(BuiltFolder() / "TestModules" / ("test_" + module + ".so"), Folder() / name);
    Restart();
  }
  static void AllowGpu(uint32_t allowed) {
    ASSERT_EQ(ZelSetSystemPropertyData(kZelPropertyUseGPU, 0, sizeof allowed, &allowed), kZelError_None);
  }
  static void Wish(const char* behaviour) { setenv("ZEL_TEST_WISH", behaviour, 1); }

  using Calls = std::vector<std::string>;
  // What the modules wrote down since this was last asked.
  static Calls TakeCalls() {
    Calls calls;
    std::ifstream file(getenv("ZEL_TEST_CALLS"));
    for (std::string line; std::getline(file, line);) calls.push_back(line);
    std::filesystem::remove(getenv("ZEL_TEST_CALLS"));
    return calls;
  }
  static ptrdiff_t Count(const Calls& calls, const std::string& start) {
    return std::count_if(calls.begin(), calls.end(), [&](const std::string& call) { return call.starts_with(start); });
  }

  // `open` makes a photo, which is still held when the library stops and starts again.
  template <class Open>
  static void ExpectNoHandleLeft(Open&& open) {
    TakeCalls();
    auto photo = open();
    EXPECT_EQ(photo->Develop().error, kZelError_None);
    EXPECT_EQ(ZelTerminateSDK(), kZelError_None);
    const Calls calls = TakeCalls();
    EXPECT_GT(Count(calls, "create"), 1);
    EXPECT_EQ(Count(calls, "release"), Count(calls, "create"));
    EXPECT_EQ(calls.back(), "terminate");
    EXPECT_EQ(ZelInitializeSDK(), kZelError_None);
    photo.reset();
    EXPECT_EQ(Count(TakeCalls(), "release"), 0);
  }

  static constexpr uint32_t kWidth = 256, kHeight = 192;
  static const ColourChart& Chart() {
    static const ColourChart chart(kWidth, kHeight);
    return chart;
  }
  static PhotoFile ChartFile(uint32_t modelID = Sensor::kModelID, const Sensor& sensor = {}) {
    ShotOptions shot = ShotOf(kWidth, kHeight, sensor);
    shot.modelID = modelID;
    return Or2Photo(shot, MosaicOf(Chart().photo, kWidth, kHeight, sensor),
                    ThumbnailOf(Chart().photo, kWidth, kHeight, sensor));
  }
  // The chart on a sensor of 33 x 25 mm, with the data of a lens whose faults it does not show.
  static constexpr double kPixelMillimetres = 0.13;
  static PhotoFile ChartFileWithLens(const Optics& optics) {
    ShotOptions shot = ShotOf(kWidth, kHeight);
    LensRecord{.optics = optics, .pitch = static_cast<uint32_t>(kPixelMillimetres * 1e6)}.AddTo(shot);
    return Or2Photo(shot, MosaicOf(Chart().photo, kWidth, kHeight));
  }
  static void SwitchOn(const HostPhoto& photo, ZelPropertyID correction) {
    ASSERT_EQ(Set(photo, correction, 100.0), kZelError_None);
    ASSERT_EQ(ZelSetPropertyState(photo, correction, 1), kZelError_None);
  }

  // In the upper `swappedRows` of patches red stands for blue. `plain` tells the colours where the chart does not.
  static void ExpectChart(const HostPicture& picture, uint32_t swappedRows, const HostPicture* plain = nullptr) {
    ASSERT_EQ(picture.error, kZelError_None);
    for (uint32_t row = 0; row < ColourChart::kRows; ++row)
      for (uint32_t column = 0; column < ColourChart::kColumns; ++column)
        for (uint32_t c = 0; c < 3; ++c) {
          const uint32_t from = row < swappedRows ? 2 - c : c;
          ASSERT_NEAR(PatchOf(picture, column, row, c),
                      plain ? PatchOf(*plain, column, row, from) : Chart().Patch(column, row)[from] / 257.0, 3)
              << "patch " << column << ", " << row << ", channel " << c;
        }
  }
};

}  // namespace zel::test
