// Disks that fail at a bad moment: a network folder that tells only when a file is closed that it is full, a card with
// one read that fails.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <functional>
#include <optional>
#include <string>
#include <utility>

#include "tests/api/laws/scene_photos.h"
#include "tests/api/opened_photo.h"
#include "tests/support/photo_files.h"
#include "tests/support/sanitized.h"

#if !ZEL_SANITIZED  // the sanitizers have functions of their own here

namespace {

// The replaced C functions below read these switches. Each thread has its own set, so a fault
// strikes the calls made on the test's own thread, while other threads get the real behaviour. A
// test raises a switch just before the library call on trial and lowers it before its own file
// work.
thread_local bool isFull = false, refusesNames = false, cannotFlush = false;
thread_local int written = -1;    // what a full disk loses when it is closed
// With 2 here, the first two calls of fstat succeed and leave 1 and 0, the third fails and leaves
// -1, and later ones succeed again. One setting thus causes at most one failure, and a negative
// value afterwards tells the test that it happened.
thread_local int readsLeft = -1;  // how many questions for a file's length succeed before one fails; negative: all
thread_local const char* onCard = nullptr;  // a file that is out of reach from then on

}  // namespace

// These stand in the place of the C library's for the whole program.
extern "C" {
// The system call is made directly because a call of pwrite would come back to this function.
[[gnu::visibility("default")]] ssize_t pwrite(int descriptor, const void* bytes, size_t count, off_t at) {
  written = descriptor;
  return ::syscall(SYS_pwrite64, descriptor, bytes, count, at);
}
[[gnu::visibility("default")]] int close(int descriptor) {
  const bool loses = isFull && descriptor == written;
  // The number is forgotten because the system gives a closed number to the next file, which has
  // lost nothing.
  if (descriptor == written) written = -1;
  // The descriptor is really closed before the loss is reported, so a caller that gets -1 has
  // nothing left to close. A genuine error passes through with its own errno.
  const auto result = static_cast<int>(::syscall(SYS_close, descriptor));
  if (!loses || result != 0) return result;
  errno = ENOSPC;
  return -1;
}
// A refusal comes before either name is touched, so both files stay as they were.
[[gnu::visibility("default")]] int rename(const char* from, const char* to) noexcept {
  if (!refusesNames) return ::renameat(AT_FDCWD, from, AT_FDCWD, to);
  errno = EIO;
  return -1;
}
[[gnu::visibility("default")]] int fsync(int descriptor) {
  if (!cannotFlush) return static_cast<int>(::syscall(SYS_fsync, descriptor));
  errno = EINVAL;
  return -1;
}
[[gnu::visibility("default")]] int fstat(int descriptor, struct stat* status) noexcept {
  // With an empty path and AT_EMPTY_PATH, fstatat asks about the descriptor itself. The test for a
  // negative count comes first so that such a count is not decremented.
  if (readsLeft < 0 || readsLeft-- != 0) return ::fstatat(descriptor, "", status, AT_EMPTY_PATH);
  // Descriptors that are already open stay usable; from here on the file can no longer be opened
  // by its name.
  if (onCard) ::rename(onCard, (std::string(onCard) + "-out").c_str());
  errno = EIO;
  return -1;
}
}

namespace zel::test {
namespace {

struct FailingDisks : Started {};

std::string Jpeg() {
  const auto photo = JpegPhoto({});
  return {photo.bytes.begin(), photo.bytes.end()};
}

// It ends with the data of a lens and their size.
std::string Package() {
  const TemporaryFolder folder;
  const auto photo = Or3Photo();
  folder.Write("photo.qip", {photo.bytes.begin(), photo.bytes.end()});
  EXPECT_EQ(ZelSetupQIPFile(folder.wide("photo.qip").c_str()), kZelError_None);
  // The trailer is the four bytes of the word and then 4 as a little-endian 32-bit number. The
  // length 8 must be given because the literal holds zero bytes, and a plain conversion would stop
  // at the first.
  return folder.Read("photo.qip") + std::string("lens\4\0\0\0", 8);
}

uint64_t CodeSum(const CZelImage& image) {
  uint64_t sum = 0;
  // The factor for the channel lets exchanged channels show: samples 10, 20, 30 add 10 + 40 + 90 =
  // 140, but 30, 20, 10 add 100.
  for (uint32_t channel = 0; channel < 3; ++channel)
    for (uint32_t y = 0; y < image.height; ++y)
      for (uint32_t x = 0; x < image.width; ++x) sum += image.Samples<uint16_t>(channel)[y][x] * (channel + 1);
  return sum;
}

TEST_F(FailingDisks, WhatAFullNetworkFolderLosesIsNoSuccess) {
  const OpenedPhoto photo(Jpeg());
  const auto image = photo.Develop();
  ASSERT_TRUE(image);
  const std::u16string path = photo.folder.wide("old");
  Handle stream, recipe;
  ASSERT_EQ(ZelCreateFileStream(photo.folder.wide("new").c_str(), kZelFileCreation_CreateAlways, kZelFileAccess_Write,
                                &stream),
            kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  const OpenedPhoto package(Package(), "photo.qip");
  double saturation = 100;
  using Writes = std::vector<std::pair<const char*, std::function<ZelError()>>>;
  const Writes files = {
      {"JPEG", [&] { return ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_JPEG, 5, path.c_str()); }},
      {"TIFF", [&] { return ZelEncodeImage(HandleOf(image.get()), nullptr, kZelEncodeFormat_TIFF, 5, path.c_str()); }},
      {"package", [&] {
         // Each call lowers the saturation by one, to 99, 98 and so on, so that every commit has a
         // changed setting to save.
         EXPECT_EQ(Set(package.server, kZelPropertySaturation, --saturation), kZelError_None);
         return ZelCommitRecipe(package.server);
       }}};
  // In the last entry a failure to open or to write is returned as None. On a full disk the entry
  // therefore passes only if ZelClose itself reports the loss.
  const Writes streams = {
      {"pixels", [&] { return ZelOutputImageToStream(HandleOf(image.get()), kZelImageType_RGB8, 8192, stream); }},
      {"recipe", [&] { return ZelSerialize(recipe, stream); }},
      {"bytes", [&] { return ZelWrite(stream, 3, "new", nullptr); }},
      {"open stream",
       [&] { return ZelOpen(stream) || ZelWrite(stream, 3, "new", nullptr) ? kZelError_None : ZelClose(stream); }}};
  // Every write runs twice: with the fault it must give an error, and straight afterwards without
  // it the same write must succeed, so a failure may leave nothing behind that blocks a retry. The
  // check of the old file concerns JPEG and TIFF, since the other writes have different targets.
  const auto expectToLose = [&](const Writes& writes, bool& fails) {
    for (const auto& [name, write] : writes) {
      photo.folder.Write("old", "old");
      fails = true;
      const ZelError error = write();
      fails = false;
      EXPECT_NE(error, kZelError_None) << name;
      EXPECT_EQ(photo.folder.Read("old"), "old") << name;
      EXPECT_EQ(write(), kZelError_None) << name;
    }
  };
  expectToLose(files, isFull);
  expectToLose(streams, isFull);
  // This expects each of the three to put its file in place by a rename, for otherwise the refusal
  // would not be noticed.
  expectToLose(files, refusesNames);

  cannotFlush = true;  // as some network folders, which lose nothing by it
  for (const auto& [name, write] : files) EXPECT_EQ(write(), kZelError_None) << name;
  cannotFlush = false;
}

TEST_F(FailingDisks, AProfileThatCannotBeReadNowIsNoMissingOne) {
  const OpenedPhoto photo(Jpeg());
  ZelWChar known[4096];
  ASSERT_EQ(ZelCopyColorSpaceProfilePath(kZelColorSpace_WideGamutRGB, 4096, known), kZelError_None);
  const std::u16string path = photo.folder.wide("printer.icc");
  std::filesystem::copy_file(os::BytesFromWide(known), os::BytesFromWide(path));
  const auto apply = [&](const std::u16string& profile, int reads) {
    const auto image = photo.Develop();
    // The count starts after the development, so that it covers just the questions asked while the
    // profile is applied.
    readsLeft = reads;
    const ZelError error = ZelApplyDeviceProfile(HandleOf(image.get()), 1, profile.c_str());
    readsLeft = -1;
    return error == kZelError_None ? std::optional(CodeSum(*image)) : std::nullopt;
  };
  const auto missing = apply(photo.folder.wide("missing.icc"), -1);
  int refused = 0;
  for (int reads = 0; reads < 6; ++reads) {
    // The new time makes the profile look changed, so a round cannot pass on something remembered
    // for the earlier time.
    std::filesystem::last_write_time(os::BytesFromWide(path), std::filesystem::file_time_type::clock::now());
    // The good attempt follows the failed one at once, which shows that the failure was not
    // remembered as a property of the profile.
    const auto failed = apply(path, reads), good = apply(path, -1);
    refused += !failed;
    EXPECT_NE(good, missing);
    // A failed read may be reported or overcome, but it may not quietly give a different picture.
    EXPECT_TRUE(!failed || failed == good) << reads;
  }
  EXPECT_GT(refused, 0);
}

void ExpectToKeepSettings(bool pulledOut) {
  OpenedPhoto photo(Jpeg());
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  const std::string saved = photo.folder.Read("photo.jpg"), path = photo.folder.path() / "photo.jpg";
  bool failed = true;
  // Each round lets one more read succeed, until the call ends before the count is used up. If it
  // asks three times, rounds 0, 1 and 2 meet a failure and round 3 is the last, without one.
  for (int reads = 0; failed; ++reads) {
    photo.folder.Write("photo.jpg", saved);
    photo.Open();
    readsLeft = reads;
    onCard = pulledOut ? path.c_str() : nullptr;
    double saturation = 0;
    const ZelError error = ZelGetPropertyData(photo.server, kZelPropertySaturation, 0, sizeof saturation, &saturation);
    failed = std::exchange(readsLeft, -1) < 0;
    // The file goes back before the commit, and only if the failure had moved it; otherwise there
    // is nothing under the other name.
    if (std::exchange(onCard, nullptr) && failed) std::filesystem::rename(path + "-out", path);
    EXPECT_TRUE(error != kZelError_None || saturation == 120) << reads;
    EXPECT_EQ(Set(photo.server, kZelPropertyOrientation, 90), kZelError_None);
    const ZelError commit = ZelCommitRecipe(photo.server);
    photo.Open();
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120) << reads;
    // A refused commit is allowed, but then the orientation must still be 0. The saturation has to
    // survive in both cases.
    EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyOrientation), commit == kZelError_None ? 90 : 0) << reads;
  }
}

// The next shot took the name of an open one, whose first read had met a failure.
TEST_F(FailingDisks, APhotoIsKnownAgainThoughOneReadOfItFailed) {
  const auto scene = std::ranges::find(laws::ScenePhotos(), std::string_view("Or3"), &laws::ScenePhoto::name);
  const std::string own = scene->write();
  std::string next = own;
  // The copy keeps its length, its first half and its last 100 bytes. With 1000 bytes, the lowest
  // bit changes at 500, 510 and so on up to 890.
  for (size_t i = next.size() / 2; i < next.size() - 100; i += 10) next[i] ^= 1;
  bool failed = true;
  for (int reads = 0; failed; ++reads) {
    const OpenedPhoto photo(own, scene->fileName);
    double saturation = 0;
    readsLeft = reads;
    const ZelError error = ZelGetPropertyData(photo.server, kZelPropertySaturation, 0, sizeof saturation, &saturation);
    failed = std::exchange(readsLeft, -1) < 0;
    if (error != kZelError_None) continue;
    photo.folder.Write(scene->fileName, next);
    ZelError developed = kZelError_None;
    photo.Develop({}, nullptr, &developed);
    // Developing must notice the exchange and refuse, even if the failed read left the library
    // knowing less about the first file.
    EXPECT_EQ(developed, kZelError_NotAnImage) << reads;
  }
}

// By a photo that is only rated, and by one that is edited as the header tells it to hosts that share their photos.
TEST_F(FailingDisks, OneFailedReadTakesBackNothingThatAnotherProgramHasSaved) {
  const auto saturated = [](const std::string& bytes, double saturation) {
    const OpenedPhoto photo(bytes);
    EXPECT_EQ(Set(photo.server, kZelPropertySaturation, saturation), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    return photo.folder.Read("photo.jpg");
  };
  const std::string before = saturated(Jpeg(), 140), after = saturated(before, 20);
  for (const bool rates : {true, false}) {
    bool failed = true;
    for (int reads = 0; failed; ++reads) {
      OpenedPhoto photo(before);
      ASSERT_EQ(Get<double>(photo.server, kZelPropertySaturation), 140);
      photo.folder.Write("photo.jpg", after);
      readsLeft = reads;
      // Only one read fails, so a second attempt to revert has to succeed.
      if (!rates && ZelRevertRecipeToLastSaved(photo.server) != kZelError_None) {
        EXPECT_EQ(ZelRevertRecipeToLastSaved(photo.server), kZelError_None);
      }
      IfPossible(rates ? Set(photo.server, kZelPropertyRating, 3) : Set(photo.server, kZelPropertyOrientation, 90));
      IfPossible(ZelCommitRecipe(photo.server));
      failed = std::exchange(readsLeft, -1) < 0;
      photo.Open();
      // A result of 140 would mean that the commit wrote back the settings read before the other
      // program saved.
      EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 20) << (rates ? "rated " : "reverted ") << reads;
    }
  }
}

TEST_F(FailingDisks, OneFailedReadCostsNoSettings) { ExpectToKeepSettings(false); }
TEST_F(FailingDisks, ACardThatIsPulledOutForAMomentCostsNoSettings) { ExpectToKeepSettings(true); }

// Of its two files one is refused while the photo is opened, as by a virus scanner.
TEST_F(FailingDisks, AFolderOfTheHostThatDeniesAccessForAMomentCostsNoSettings) {
  OpenedPhoto photo(Jpeg());
  const TemporaryFolder store;
  EXPECT_EQ(ZelSetSystemTemporaryPath(store.wide().c_str()), kZelError_None);
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(1), kZelError_None);
  EXPECT_EQ(Set(photo.server, kZelPropertySaturation, 120.0), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  // The paths are collected first because the loop below moves the files that the iterator would
  // be walking over.
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(store.path()))
    if (entry.is_regular_file()) files.push_back(entry.path());
  EXPECT_EQ(files.size(), 2u);
  for (const auto& file : files) {
    photo.Open();
    std::filesystem::rename(file, store.path() / "away");
    std::filesystem::create_directory(file);  // opening that is refused
    // While one of the files is out of reach, the photo shows the default 100 instead of the saved
    // 120. The commit below must not save that default over the stored value.
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 100);
    std::filesystem::remove(file);
    std::filesystem::rename(store.path() / "away", file);
    EXPECT_EQ(Set(photo.server, kZelPropertyHueRotation, 10.0), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open();
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 120) << file;
    EXPECT_EQ(Get<double>(photo.server, kZelPropertyHueRotation), 10) << file;
  }
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // it outlasts the library
}

TEST_F(FailingDisks, AFullTableOfOpenFilesCostsNoSettings) {
  for (const std::string_view name : {"Jpeg", "Heif"}) {
    const laws::Photo kind = std::ranges::find(laws::ScenePhotos(), name, &laws::ScenePhoto::name)->Take();
    OpenedPhoto photo(kind.bytes, kind.fileName);
    const auto countSettings = [&](ZelError& error) {
      Handle recipe;
      uint32_t count = 0;
      EXPECT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
      error = ZelGetFullRecipe(photo.server, recipe);
      EXPECT_EQ(ZelGetRecipePropertyCount(recipe, &count), kZelError_None);
      return count;
    };
    ZelError error = kZelError_None;
    const uint32_t all = countSettings(error);
    int refused = 0;
    for (rlim_t places = 0; places < 5; ++places) {
      SCOPED_TRACE(testing::Message() << name << " with " << places);
      photo.Open(kind.fileName);
      // dup returns the lowest free number, so after the close this is the number the next opened
      // file would get.
      const int next = ::dup(0);
      ::close(next);
      rlimit usual{};
      ::getrlimit(RLIMIT_NOFILE, &usual);
      // Numbers from the limit upwards are refused. If 5 is the next one and places is 2, then 5
      // and 6 can be opened but 7 cannot. The hard limit is kept so that the usual one can be
      // restored.
      const rlimit few{static_cast<rlim_t>(next) + places, usual.rlim_max};
      ::setrlimit(RLIMIT_NOFILE, &few);
      const uint32_t count = countSettings(error);
      ::setrlimit(RLIMIT_NOFILE, &usual);
      refused += error != kZelError_None;
      // A smaller count without an error would pass off part of the settings as all of them.
      EXPECT_TRUE(error != kZelError_None || count == all) << count;
      // The same server is asked again without being reopened, so it must not have kept the
      // failure.
      EXPECT_EQ(countSettings(error), all);
      EXPECT_EQ(error, kZelError_None);
    }
    EXPECT_GT(refused, 0);
  }
}

}  // namespace
}  // namespace zel::test

#endif
