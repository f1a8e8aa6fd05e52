// Package files: settings go into them first, then lens restoration data behind everything else.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <chrono>

#include "tests/api/lens_photo.h"
#include "tests/api/started_library.h"
#include "tests/support/photo_files.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using namespace zel::test;

namespace {

struct PackageFiles : Started {};

std::string Text(const PhotoFile& file) { return {file.bytes.begin(), file.bytes.end()}; }

}  // namespace

TEST_F(PackageFiles, RestorationDataLieBehindTheCommittedFile) {
  const TemporaryFolder folder;
  folder.Write("photo.qip", Text(Or3Photo()));
  const std::u16string path = folder.wide("photo.qip");
  std::string lensData(4000, '\0');
  lensData[5] = 48;
  std::ranges::copy(std::string_view("the host's lenses"), lensData.begin() + 50);
  EXPECT_EQ(ZelSetQMLensData(lensData.data(), 0), kZelError_OutOfMemory);
  EXPECT_EQ(ZelSetQMLensData(nullptr, 5), kZelError_NullPointer);
  ASSERT_EQ(ZelSetQMLensData(lensData.data(), static_cast<uint32_t>(lensData.size())), kZelError_None);
  ASSERT_EQ(ZelSetupQIPFile(path.c_str()), kZelError_None);
  const std::string prepared = folder.Read("photo.qip");
  EXPECT_NE(prepared.find(lensData), std::string::npos);

  std::string data(1000, 'r');
  Handle restoration, package;
  ASSERT_EQ(ZelCreateMemoryStreamFromPointer(data.data(), 1000, &restoration), kZelError_None);
  ASSERT_EQ(ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &package),
            kZelError_None);
  ASSERT_EQ(ZelOutputQIPFromCVXData(0, restoration, package), kZelError_None);
  const std::string done = folder.Read("photo.qip");
  ASSERT_GT(done.size(), 1004u);
  EXPECT_EQ(done.find(lensData), std::string::npos);
  EXPECT_EQ(done.substr(done.size() - 1004), data + std::string("\xE8\x03\0\0", 4));
  // What the photo was before is untouched up to its settings, and it still opens.
  EXPECT_EQ(done.substr(0, 64), prepared.substr(0, 64));
  Handle photo;
  ASSERT_EQ(ZelCreateImageServer(package, &photo), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(photo, kZelPropertyFileKind), kZelFileKind_OR3);
}

TEST_F(PackageFiles, OtherFilesStayAsTheyAre) {
  const TemporaryFolder folder;
  folder.Write("letter.qip", "This is a letter.");
  Handle restoration, letter;
  ASSERT_EQ(ZelCreateMemoryStream(8, &restoration), kZelError_None);
  ASSERT_EQ(ZelCreateFileStream(folder.wide("letter.qip").c_str(), kZelFileCreation_OpenExisting,
                                kZelFileAccess_ReadWrite, &letter),
            kZelError_None);
  EXPECT_EQ(ZelOutputQIPFromCVXData(0, restoration, letter), kZelError_NoPackageServer);
  EXPECT_NE(ZelSetupQIPFile(folder.wide("letter.qip").c_str()), kZelError_None);
  EXPECT_EQ(folder.Read("letter.qip"), "This is a letter.");
}

TEST_F(PackageFiles, AFileInUseIsAskedForTwoSeconds) {
  const TemporaryFolder folder;
  folder.Write("photo.qip", Text(Or3Photo()));
  const int other = ::open((folder.path() / "photo.qip").c_str(), O_RDONLY);
  ASSERT_EQ(::flock(other, LOCK_SH), 0);  // whoever reads a file lets others read, but not write
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(ZelSetupQIPFile(folder.wide("photo.qip").c_str()), kZelError_SharingViolation);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
  ::close(other);
}

// The planes at its end are not read, so white balance and vignetting must not be left to them.
TEST_F(PackageFiles, DevelopAsThePhotoThatTheyHold) {
  const LensShot shot{.scene = [](double x, double) { return 0.2 + x / 2000; }, .or3 = true};
  LensPhoto photo(shot.File(), "photo.qip");
  photo.Switch(kZelPropertyVignettingCorrection, true);
  const Light before = photo.See();
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Close();
  const std::u16string path = photo.folder.wide("photo.qip");
  ASSERT_EQ(ZelSetupQIPFile(path.c_str()), kZelError_None);
  {
    Handle restoration, package;
    ASSERT_EQ(ZelCreateMemoryStream(64, &restoration), kZelError_None);
    ASSERT_EQ(ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &package),
              kZelError_None);
    ASSERT_EQ(ZelOutputQIPFromCVXData(0, restoration, package), kZelError_None);
  }
  photo.Open("photo.qip");
  uint32_t state = 0;
  ASSERT_EQ(ZelGetPropertyState(photo.server, kZelPropertyPackagePlanes, &state), kZelError_None);
  EXPECT_EQ(state, 1u);
  const Light after = photo.See();
  for (const tagZelPoint at : {tagZelPoint{256, 192}, {20, 20}, {490, 360}})
    for (int32_t colour = 0; colour < 3; ++colour)
      EXPECT_NEAR(after.At(at.x, at.y, colour), before.At(at.x, at.y, colour), 0.002) << at.x << ", colour " << colour;
}
