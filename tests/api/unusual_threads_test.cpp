// A photo looks the same on whatever thread a host develops it.
#include <dlfcn.h>
#include <fenv.h>
#include <pthread.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

#include "base/parallel.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/support/sanitized.h"

#if !ZEL_SANITIZED  // the sanitizers have a function of their own here

namespace {

std::atomic<int> threadsLeft = INT_MAX;  // that can still start

}  // namespace

// This stands in the place of the C library's for the whole program, modules and their libraries included.
extern "C" [[gnu::visibility("default")]] int pthread_create(pthread_t* thread, const pthread_attr_t* attributes,
                                                             void* (*run)(void*), void* argument) noexcept {
  static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
  return threadsLeft-- > 0 ? create(thread, attributes, run, argument) : EAGAIN;
}

#endif

namespace zel::test::laws {
namespace {

struct UnusualThreads : Started {};

Photo PhotoOf(std::string_view name) { return std::ranges::find(ScenePhotos(), name, &ScenePhoto::name)->Take(); }

// While one lives, no thread can start: none finds memory for its stack.
class NoNewThreads {
 public:
  NoNewThreads() {
    pthread_getattr_default_np(&before_);
    pthread_attr_t endless = before_;
    EXPECT_EQ(pthread_attr_setstacksize(&endless, size_t{1} << 46), 0);
    EXPECT_EQ(pthread_setattr_default_np(&endless), 0);
  }
  ~NoNewThreads() { pthread_setattr_default_np(&before_); }

 private:
  pthread_attr_t before_;
};

TEST_F(UnusualThreads, DevelopTheSamePictures) {
  for (const char* name : {"Jpeg", "Heif", "Or2"}) {
    SCOPED_TRACE(name);
    const Photo photo = PhotoOf(name);
    const Picture usual = Host(photo).Develop();
    ASSERT_TRUE(usual);
    {
      Host host(photo);
      const NoNewThreads scope;
      EXPECT_TRUE(AreSame(host.Develop(), usual));
    }
    Host host(photo);
    fenv_t before;
    fegetenv(&before);
    fesetround(FE_UPWARD);
    feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
    Handle image;
    const ZelError error =
        ZelProcessImage(host.server(), kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, usual.width, usual.height},
                        {photo.size.width, photo.size.height}, &image);
    EXPECT_EQ(fegetround(), FE_UPWARD);
    EXPECT_EQ(fegetexcept(), FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW);
    fesetenv(&before);
    ASSERT_EQ(error, kZelError_None);
    EXPECT_TRUE(AreSame(Picture::Of(image), usual));
  }
}

TEST_F(UnusualThreads, WriteNoHeifFileWithoutOthers) {
  const Photo photo = PhotoOf("Heif");
  const Host host(photo);
  Handle image;
  ASSERT_EQ(ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                              {}, {}, nullptr, &image),
            kZelError_None);
  const TemporaryFolder folder;
  const NoNewThreads scope;
  EXPECT_NE(ZelEncodeImageEx(host.server(), image, nullptr, kZelEncodeFormat_HEIF, 9, 0, 0, nullptr,
                             folder.wide("picture.hif").c_str()),
            kZelError_None);
}

#if !ZEL_SANITIZED
// As in a container whose last places others take at the same moment.
TEST_F(UnusualThreads, NeverWaitForThoseThatCouldNotStart) {
  const Photo photo = PhotoOf("Heif");
  const Picture usual = Host(photo).Develop();
  for (const int threads : {0, 1, 4}) {
    const pid_t child = fork();
    if (child == 0) {
      alarm(30);
      SetWorkerCountOverride(1);  // all are left to the neighbour libraries
      const Host host(photo);
      const TemporaryFolder folder;
      Handle image;
      threadsLeft = threads;
      const bool developed = ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                               kZelProcessLV_All, {}, {}, nullptr, &image) == kZelError_None;
      threadsLeft = threads;
      const ZelError exported = ZelEncodeImageEx(host.server(), image, nullptr, kZelEncodeFormat_HEIF, 9, 0, 0, nullptr,
                                                 folder.wide("picture.hif").c_str());
      _exit(developed && AreSame(Picture::Of(image), usual) && exported != kZelError_None ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0) << threads;
  }
}
#endif

}  // namespace
}  // namespace zel::test::laws
