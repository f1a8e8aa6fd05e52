// Two threads of a host work on one photo at the same moment: each call finds and leaves it whole.
#include <atomic>
#include <chrono>
#include <fstream>
#include <functional>
#include <thread>

#include "tests/api/laws/host.h"
#include "tests/support/sanitized.h"

namespace zel::test::laws {
namespace {

// Sets calls that change a photo, the memory or the system mode on two background threads against
// a reader on the test's own thread, and counts the rounds in which the reader sees halves of two
// states. Tests choose values that must agree in every whole state, so a reader need not know
// whose change came last. `MixturesDuring` drives them all, and the last test judges its handles
// only once the changing has ended.
struct TwoThreads : Started {};

// How often `isWhole` finds a mixture while other threads make the calls of `change` over and over. They are two, so
// that the lock of the photo is always wanted.
int MixturesDuring(const std::function<void()>& change, const std::function<bool()>& isWhole) {
  std::atomic<bool> stop{false};
  const auto keepChanging = [&] {
    while (!stop) change();
  };
  // Both threads hold references to `stop` and `change`, so they must be joined before this
  // function returns.
  std::thread others[] = {std::thread(keepChanging), std::thread(keepChanging)};
  int mixtures = 0;
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
  while (std::chrono::steady_clock::now() < end) mixtures += !isWhole();
  // Comes before the joins, which would otherwise wait forever. A call of `change` already begun
  // still runs to its end.
  stop = true;
  for (std::thread& other : others) other.join();
  return mixtures;
}

TEST_F(TwoThreads, ChangeTheWhiteBalanceAtTheSameTime) {
  using Shift = std::array<double, 2>;
  const Host host(PhotoNamed("Or2"));
  // Both parts get the same number, so (4, 4) and (-4, -4) are whole, while (4, -4) is a mixture.
  const auto set = [&](double by) {
    EXPECT_EQ(Set(host.server(), kZelPropertyWhiteBalanceShift, Shift{by, by}), kZelError_None);
  };
  EXPECT_EQ(MixturesDuring([&] { set(4); },
                           [&] {
                             set(-4);
                             const auto shift = Get<Shift>(host.server(), kZelPropertyWhiteBalanceShift);
                             return shift[0] == shift[1];
                           }),
            0);
}

TEST_F(TwoThreads, TakeTheSettingsOfAStackAndAdjustThemAtTheSameTime) {
  const Host host(PhotoNamed("Or2"));
  Handle edits;
  ASSERT_EQ(ZelCreateRecipe(&edits), kZelError_None);
  // Rotation and shadow get the same value, so a stack taken between the two would show them
  // unequal.
  for (const ZelPropertyID id : {kZelPropertyFineRotation, kZelPropertyShadow})
    ASSERT_EQ(Set(edits, id, 4.0), kZelError_None);
  EXPECT_EQ(MixturesDuring(
                [&] {
                  EXPECT_EQ(ZelSetRecipe(edits, host.server()), kZelError_None);
                  EXPECT_EQ(ZelFSAdjustRecipe(host.server()), kZelError_None);
                },
                [&] {
                  Handle taken;
                  EXPECT_EQ(ZelCreateRecipe(&taken), kZelError_None);
                  EXPECT_EQ(ZelGetFullRecipe(host.server(), taken), kZelError_None);
                  return Get<double>(taken, kZelPropertyFineRotation) == Get<double>(taken, kZelPropertyShadow);
                }),
            0);
}

TEST_F(TwoThreads, CopyAPhotoAndSwitchItsDevelopingOffAtTheSameTime) {
  const Host host(PhotoNamed("Jpeg"));
  const auto switchTo = [&](uint32_t on) {
    EXPECT_EQ(Set(host.server(), kZelPropertyDevelopSupported, on), kZelError_None);
  };
  EXPECT_EQ(MixturesDuring([&] { switchTo(0); },
                           [&] {
                             Handle copy;
                             // The others only switch off, so without this the copy would hardly
                             // ever meet the property switched on.
                             switchTo(1);
                             EXPECT_EQ(ZelCopyObject(host.server(), &copy), kZelError_None);
                             const bool takesEdits = Set(copy, kZelPropertySaturation, 130.0) == kZelError_None;
                             // Nobody else holds the copy, so its flag cannot change between the
                             // two calls: it takes edits with the flag on, or refuses them with it
                             // off.
                             return takesEdits == (Get<uint32_t>(copy, kZelPropertyDevelopSupported) != 0);
                           }),
            0);
}

// Planes of this size come from memory that the process keeps, also for the other photo.
TEST_F(TwoThreads, DevelopOnePhotoAndGiveMemoryBackByAnotherAtTheSameTime) {
  const tagZelSize size = {1200, 800};
  const OpenedPhoto photo(CompressJpeg(PhotoPixels(size.width, size.height), size.width, size.height)),
      other(PhotoNamed("Jpeg").bytes);
  const auto develop = [&] {
    ZelError error = kZelError_None;  // thrown past the other threads, it would end the program
    const auto picture = photo.Develop({}, nullptr, &error);
    return picture ? Picture::Of(HandleOf(picture.get())) : Picture{error, 0, 0, 0, {}};
  };
  const Picture expected = develop();
  ASSERT_TRUE(expected);
  EXPECT_EQ(MixturesDuring([&] { EXPECT_EQ(ZelReleaseCache(other.server, 0), kZelError_None); },
                           [&] { return static_cast<bool>(AreSame(develop(), expected)); }),
            0);

  const auto residentPages = [] {
    uint64_t all = 0, resident = 0;
    // The second number in this file is the resident pages; the first is read only to get past it.
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident;
  };
  (void)develop();
  // Counted after one more developing, since the releases above may have left nothing to give
  // back.
  const uint64_t before = residentPages();
  EXPECT_EQ(ZelReleaseCache(other.server, 0), kZelError_None);
  // More than 1000 pages must go: from 30000, fewer than 29000 may stay. Adding on the left keeps
  // the unsigned numbers from wrapping below zero.
  EXPECT_TRUE(ZEL_SANITIZED || residentPages() + 1000 < before) << before;
}

TEST_F(TwoThreads, OpenPhotosAndSwitchTheLimitedModeAtTheSameTime) {
  OpenedPhoto photo(PhotoNamed("Jpeg").bytes);
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  std::vector<ZelHandle> opened;
  MixturesDuring(
      [&] {
        // Ends with 0, so the limited mode is off once the threads are joined.
        for (const uint32_t on : {1u, 0u})
          EXPECT_EQ(ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof on, &on), kZelError_None);
      },
      [&] {
        // Bounds the handles kept open; later rounds only pass the time.
        if (opened.size() == 1000) return true;
        photo.Open();
        (void)Get<double>(photo.server, kZelPropertySaturation);
        // The list now owns the handle, and `photo` keeps none; the loop below releases it.
        opened.push_back(std::exchange(photo.server, nullptr));
        return true;
      });
  for (const ZelHandle server : opened) {
    EXPECT_EQ(Get<double>(server, kZelPropertySaturation), 70);
    ZelRelease(server);
  }
}

}  // namespace
}  // namespace zel::test::laws
