// When an allocation fails, a call answers so or does its work; it never hands out another picture, now or later.
#include <cerrno>
#include <utility>

#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/support/host_photo.h"
#include "tests/support/sanitized.h"

#if !ZEL_SANITIZED  // the sanitizers have an allocator of their own

namespace {

// How many allocations of this thread succeed before one fails; negative: all.
thread_local int64_t allocationsLeft = -1;

// Counts down the allocations of the calling thread and makes exactly one fail. With 2 in the
// counter, two calls succeed and take it to 0; the third fails and leaves -1, after which all
// succeed again. The tests set the counter just before a call into the library and swap -1 back in
// just after it: a negative old value means that the failure took place, while 0 or more means
// that the call needed fewer allocations, which ends a test's loop.
bool Fails() {
  if (allocationsLeft < 0 || allocationsLeft-- != 0) return false;
  errno = ENOMEM;  // the start of a thread insists on it
  return true;
}

}  // namespace

// These stand in the place of the C library's for the whole program, modules and their libraries included.
extern "C" {
// The C library's own allocator stays reachable under these names; calling malloc from its
// replacement would recurse without end. Only allocation is replaced, so blocks still come from
// the allocator that free belongs to.
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* __libc_memalign(size_t, size_t);
[[gnu::visibility("default")]] void* malloc(size_t size) noexcept { return Fails() ? nullptr : __libc_malloc(size); }
[[gnu::visibility("default")]] void* calloc(size_t count, size_t size) noexcept {
  return Fails() ? nullptr : __libc_calloc(count, size);
}
// On a refusal the old block stays valid and with its owner, as the C standard asks of realloc.
[[gnu::visibility("default")]] void* realloc(void* block, size_t size) noexcept {
  return Fails() ? nullptr : __libc_realloc(block, size);
}
[[gnu::visibility("default")]] void* aligned_alloc(size_t alignment, size_t size) noexcept {
  return Fails() ? nullptr : __libc_memalign(alignment, size);
}
}

namespace zel::test::laws {
namespace {

struct ShortMemory : Started {};

// Every 23rd allocation is tried, all of a plain JPEG or HEIF photo, fewer of a long develop; ZEL_EVERY_ALLOCATION=1
// tries them all.
const int64_t stride = std::getenv("ZEL_EVERY_ALLOCATION") ? 1 : 23;

// Gives each setting that applies to the photo its first listed value, so that a develop or a save
// has as much to do as the settings allow.
void SwitchEverythingOn(Host& host) {
  for (const Setting& setting : Settings()) {
    if (!host.photo.Has(setting.photos) || setting.id == kZelPropertyRawSizeCode) continue;
    ASSERT_EQ(host.Write(setting, setting.values.front()), kZelError_None) << setting.name;
  }
}

TEST_F(ShortMemory, NeverGivesAnotherPicture) {
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  // The counter is per thread, so allocations made on other threads would neither count nor fail.
  ASSERT_EQ(ZelSetDevelopThreadCount(info, 1), kZelError_None);
  const Photo heif = std::ranges::find(ScenePhotos(), std::string_view("Heif"), &ScenePhoto::name)->Take();
  for (const auto& [name, edited] :
       {std::pair{"Jpeg", false}, {"Heif", false}, {"Or2", false}, {"RetouchedJpeg", true}, {"Or2WithLens", true}}) {
    const Photo& photo = name == std::string_view("Heif") ? heif : PhotoNamed(name);
    // Answers whether an allocation failed.
    const auto develop = [&](Host& host, int64_t failing, Picture& picture) {
      EXPECT_EQ(Set(host.server(), kZelPropertyColorSpace, uint32_t{kZelColorSpace_WideGamutRGB}), kZelError_None);
      Handle image;
      allocationsLeft = failing;
      const ZelError error = ZelProcessImageEx(host.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                               kZelProcessLV_All, {96, 64, 32, 32}, {32, 32}, info, &image);
      // Disarmed before the picture is read, or the copying done by the test itself could meet the
      // failure.
      const bool failed = std::exchange(allocationsLeft, -1) < 0;
      picture = error == kZelError_None ? Picture::Of(image) : Picture{error, 0, 0, 0, {}};
      return failed;
    };
    std::vector<std::pair<int64_t, Picture>> pictures;
    // With a stride of 23, a plain JPEG or HEIF steps by 1, an unedited raw photo by 23 and an
    // edited photo by 5 * 23 = 115. With a stride of 1 all step by 1.
    const int64_t step = !photo.Has(kRaw) && !edited ? 1 : edited && stride > 1 ? 5 * stride : stride;
    for (int64_t failing = 0;; failing += step) {
      Host host(photo);
      if (edited) SwitchEverythingOn(host);
      Picture picture;
      const bool failed = develop(host, failing, picture);
      // Running out of memory is a fair answer and is not compared; any other error is kept and
      // has to match like a picture.
      if (picture.error != kZelError_OutOfMemory) pictures.emplace_back(failing, picture);
      // Nothing failed in this round, so its picture is the last in the list and serves as the
      // measure for the others.
      if (!failed) break;
      // The same host develops again with memory to spare, which shows whether the failure left
      // something wrong behind for later calls. A negative number marks these pictures.
      develop(host, -1, picture);
      pictures.emplace_back(-failing, picture);
    }
    for (const auto& [failing, picture] : pictures)
      EXPECT_TRUE(AreSame(picture, pictures.back().second))
          << name << (failing < 0 ? ", after" : ", with") << " failed allocation " << std::abs(failing);
    // If no allocation had failed, the list would hold a single picture that is compared with
    // itself.
    EXPECT_GT(pictures.size(), 3u);
  }
}

// What a host leaves on the disk that opens a photo, edits, develops, exports and saves it.
struct Day {
  // Plays the day through with one allocation failing and gathers what is on the disk before the
  // folder goes. The photo and both paths are made before the counter is set, so only the work of
  // the host can fail.
  Day(const Photo& photo, ZelHandle info, int64_t failing) {
    const TemporaryFolder folder;
    folder.Write(photo.fileName, photo.bytes);
    const std::u16string path = folder.wide(photo.fileName), exportPath = folder.wide("export.jpg");
    allocationsLeft = failing;
    {
      // The handles end with this block, while the counter is still set and before the file is
      // read back.
      Handle stream, server, image;
      error = ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &stream);
      if (!error) error = ZelCreateImageServer(stream, &server);
      if (!error) error = Set(server, kZelPropertySaturation, 140.0);
      if (!error)
        error = ZelProcessImageEx(server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                  {96, 64, 32, 32}, {32, 32}, info, &image);
      if (!error) error = ZelEncodeImage(image, nullptr, kZelEncodeFormat_JPEG, 9, exportPath.c_str());
      // Noted before the commit, so a day whose export succeeded and whose save failed is told
      // from one without an export.
      exported = !error;
      if (!error) error = ZelCommitRecipe(server);
    }
    shortOfMemory = std::exchange(allocationsLeft, -1) < 0;
    file = folder.Read(photo.fileName);
    picture = folder.Read("export.jpg");
    files = std::distance(std::filesystem::directory_iterator(folder.path()), {});
  }

  ZelError error = kZelError_None;
  bool exported = false, shortOfMemory = false;
  std::string file, picture;
  ptrdiff_t files = 0;
};

TEST_F(ShortMemory, NeverHarmsAFile) {
  Handle info;
  ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
  ASSERT_EQ(ZelSetDevelopThreadCount(info, 1), kZelError_None);
  for (const char* name : {"Jpeg", "OddTiff", "Or2", "Or3", "RetouchedJpeg", "RetouchedOr3"}) {
    Host earlier(PhotoNamed(name));
    if (earlier.photo.Has(kRetouched)) {
      SwitchEverythingOn(earlier);
      ASSERT_EQ(ZelCommitRecipe(earlier.server()), kZelError_None);
    }
    const Photo photo = earlier.Saved();
    const Day good(photo, info, -1);
    ASSERT_EQ(good.error, kZelError_None);
    // Were the saved file equal to the original, the loop could not tell a save from an untouched
    // file.
    ASSERT_TRUE(good.file != photo.bytes);
    int refusals = 0;
    for (int64_t failing = 0;; failing += stride) {
      const Day day(photo, info, failing);
      SCOPED_TRACE(testing::Message() << name << " with failed allocation " << failing << " answers " << day.error);
      // The file is wholly the new one or, if an error was answered, wholly the old one; nothing
      // in between passes.
      EXPECT_TRUE(day.file == good.file || (day.error && day.file == photo.bytes));
      EXPECT_TRUE(day.picture == (day.exported ? good.picture : ""));
      // The photo and perhaps the export: a temporary file left behind would raise the count.
      EXPECT_EQ(day.files, day.exported ? 2 : 1);
      refusals += day.error != kZelError_None;
      if (!day.shortOfMemory) break;
    }
    EXPECT_GT(refusals, 3);
  }
}

// A host that is told of a failure calls again.
TEST_F(ShortMemory, LetsTheLibraryEndAndStart) {
  bool failed = true;
  // Each round ends and starts the library with the same count, and the last is the one in which
  // neither call met a failure. If ending took 2 allocations and starting 5, that would be round
  // 5.
  for (int64_t failing = 0; failed; ++failing) {
    failed = false;
    for (ZelError (*const call)() : {ZelTerminateSDK, ZelInitializeSDK}) {
      allocationsLeft = failing;
      const ZelError error = call();
      failed |= std::exchange(allocationsLeft, -1) < 0;
      if (error != kZelError_None) {
        // The repeat runs with the counter off and must succeed, so the next call finds the
        // library in the state it expects.
        ASSERT_EQ(call(), kZelError_None) << failing;
      }
    }
  }
}

TEST_F(ShortMemory, GivesTheWholeRecordOfAMovieOrNone) {
  const HostPhoto movie(Or3Photo({.shot = ShotOf(64, 48), .movie = true, .mosaic = std::vector<uint16_t>(64 * 48)}),
                        "movie.mov");
  const auto create = [&](int64_t failing, std::vector<int32_t>& tones) {
    void* made = nullptr;
    uint32_t size = 0;
    allocationsLeft = failing;
    const ZelError error = ZelCreateRawMovieParam(movie, {}, 0, nullptr, nullptr, nullptr, &made, &size);
    const bool failed = std::exchange(allocationsLeft, -1) < 0;
    // The error and the pointer must agree: a record comes with success, and no record with a lack
    // of memory.
    EXPECT_EQ(error, made ? kZelError_None : kZelError_OutOfMemory) << failing;
    if (const auto* record = static_cast<ZelRawMovieParam*>(made)) {
      tones.assign(record->firstTone, record->firstTone + record->firstToneBytes / 4);
      EXPECT_TRUE(record->secondTone && record->chroma && record->saturation && record->cameraLimits[3]) << failing;
      EXPECT_EQ(ZelReleaseRawMovieParam(made, size), kZelError_None);
    }
    return failed;
  };
  std::vector<int32_t> good, tones;
  create(-1, good);
  // A failed call leaves the tones of an earlier round in place, so they are either empty or equal
  // to the good ones. The round without a failure ends the loop before its body runs, and the line
  // below checks that one.
  for (int64_t failing = 0; create(failing, tones); failing += stride) EXPECT_TRUE(tones.empty() || tones == good);
  EXPECT_EQ(tones, good);
}

}  // namespace
}  // namespace zel::test::laws

#endif
