// Package files: settings go into them first, then lens restoration data behind everything else.
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>

#include "base/owned_box.h"
#include "tests/api/lens_photo.h"
#include "tests/api/raw_scene.h"
#include "tests/api/started_library.h"
#include "tests/support/photo_files.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using namespace zel::test;

namespace {

// Turns photos into packages with two library calls and checks the bytes on disk as well as what a
// newly opened server reads from them. ZelSetupQIPFile comes first and puts settings into the
// photo; ZelOutputQIPFromCVXData then places a block behind everything, followed by the block's
// length in four little-endian bytes. Finish takes both steps, Append the second alone. Tests then
// save settings again and look whether block and length are still the last bytes. Lens data,
// temporary path and commit mode belong to the library and not to one photo, so they hold for
// whatever a test opens next.
struct PackageFiles : Started {};

std::string Text(const PhotoFile& file) { return {file.bytes.begin(), file.bytes.end()}; }

// The result of the write goes to the caller, since some want it to fail. ASSERT macros need a
// function that returns nothing, so the streams are checked with EXPECT.
ZelError Append(const std::u16string& path, Bytes& block) {
  Handle restoration, package;
  EXPECT_EQ(ZelCreateMemoryStreamFromPointer(block.data(), block.size(), &restoration), kZelError_None);
  EXPECT_EQ(ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &package),
            kZelError_None);
  return ZelOutputQIPFromCVXData(0, restoration, package);
}

// A failed ASSERT leaves this function but not the test that called it, which goes on with an
// unfinished file.
void Finish(const std::u16string& path, Bytes& block) {
  ASSERT_EQ(ZelSetupQIPFile(path.c_str()), kZelError_None);
  ASSERT_EQ(Append(path, block), kZelError_None);
}

// Through both levels.
ZelRef<CZelImage> Preview(const OpenedPhoto& photo) {
  const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  return photo.SecondLevel(*first, kZelProcessSequenceType_FastPreview);
}

// In codes of 255.
double LargestDifference(const CZelImage& a, const CZelImage& b) {
  // One wrong sample is enough to fail a test, where a mean would hide it. The bounds are those of
  // `a`, so `b` has to be at least as large.
  double largest = 0;
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < a.ValidHeight(); ++y)
      for (uint32_t x = 0; x < a.ValidWidth(); ++x)
        largest = std::max(largest, std::abs(CodeAt(a, x, y, c) - CodeAt(b, x, y, c)));
  return largest;
}

}  // namespace

TEST_F(PackageFiles, RestorationDataLieBehindTheCommittedFile) {
  const TemporaryFolder folder;
  folder.Write("photo.qip", Text(Or3Photo()));
  const std::u16string path = folder.wide("photo.qip");
  // Almost all zeros, so the text at 50 is what keeps the search below from matching some other
  // run of zeros in the file.
  std::string lensData(4000, '\0');
  lensData[5] = 48;
  std::ranges::copy(std::string_view("the host's lenses"), lensData.begin() + 50);
  // An empty length and a null pointer are refused with different errors, and both are tried
  // before the valid call so that they can't disturb what it sets.
  EXPECT_EQ(ZelSetQMLensData(lensData.data(), 0), kZelError_OutOfMemory);
  EXPECT_EQ(ZelSetQMLensData(nullptr, 5), kZelError_NullPointer);
  ASSERT_EQ(ZelSetQMLensData(lensData.data(), static_cast<uint32_t>(lensData.size())), kZelError_None);
  ASSERT_EQ(ZelSetupQIPFile(path.c_str()), kZelError_None);
  // Read between the two steps: the lens data are in the file word for word after the setup, and
  // the append below has to take them out again.
  const std::string prepared = folder.Read("photo.qip");
  EXPECT_NE(prepared.find(lensData), std::string::npos);

  std::string data(1000, 'r');
  Handle restoration, package;
  ASSERT_EQ(ZelCreateMemoryStreamFromPointer(data.data(), 1000, &restoration), kZelError_None);
  ASSERT_EQ(ZelCreateFileStream(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_ReadWrite, &package),
            kZelError_None);
  ASSERT_EQ(ZelOutputQIPFromCVXData(0, restoration, package), kZelError_None);
  const std::string done = folder.Read("photo.qip");
  // 1000 bytes of data and 4 of length. In a shorter file the subtraction below would wrap around
  // and substr would throw.
  ASSERT_GT(done.size(), 1004u);
  EXPECT_EQ(done.find(lensData), std::string::npos);
  // E8 03 is 0xE8 + 3 * 256 = 232 + 768 = 1000. The literal contains zeros, so its length of 4 is
  // given; without it the string would end after two bytes.
  EXPECT_EQ(done.substr(done.size() - 1004), data + std::string("\xE8\x03\0\0", 4));
  // What the photo was before is untouched up to its settings, and it still opens.
  EXPECT_EQ(done.substr(0, 64), prepared.substr(0, 64));
  Handle photo;
  // The server is made on the stream that was just written through, without opening the file
  // again. The kind is still that of the photo inside, whatever the file's extension.
  ASSERT_EQ(ZelCreateImageServer(package, &photo), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(photo, kZelPropertyFileKind), kZelFileKind_OR3);
}

// A package has to be known by its content: it is finished as photo.tmp and renamed afterwards,
// once to a name with no extension at all.
TEST_F(PackageFiles, KeepTheirSettingsUnderEveryName) {
  Bytes block(500, 7);
  for (const char* name : {"photo.qip", "photo.or3", "photo"}) {
    SCOPED_TRACE(name);
    OpenedPhoto package(Text(Or3Photo()), "photo.tmp");
    package.Close();
    // The second round meets a file that is already finished, so both steps have to work on a
    // package too.
    for (int i = 0; i < 2; ++i) Finish(package.folder.wide("photo.tmp"), block);
    std::filesystem::rename(package.folder.path() / "photo.tmp", package.folder.path() / name);
    // The later saves replace settings that a commit wrote, not those of the setup. Opening again
    // before each check makes the value come from the file and not from the server's memory.
    for (const double saturation : {66.0, 77.0, 88.0}) {
      package.Open(name);
      ASSERT_EQ(Set(package.server, kZelPropertySaturation, saturation), kZelError_None);
      ASSERT_EQ(ZelCommitRecipe(package.server), kZelError_None);
      package.Open(name);
      EXPECT_EQ(Get<double>(package.server, kZelPropertySaturation), saturation);
      // F4 01 is 244 + 256 = 500, the size of the block. A save that wrote its settings behind the
      // block would fail here.
      EXPECT_TRUE(package.folder.Read(name).ends_with(std::string(500, 7) + std::string("\xF4\x01\0\0", 4)));
    }
  }
}

// They are known by the number that they end with, which a picture or an interrupted save can end with too.
TEST_F(PackageFiles, AreNotSeenInPhotosThatEndWithASmallNumber) {
  // The same four bytes that would close a package with a block of 1000.
  const std::string photo = Text(Or3Photo()), number("\xE8\x03\0\0", 4);
  // The number replaces the last four bytes, so the file keeps its size and the boxes their
  // places.
  const std::string cut = photo.substr(0, photo.size() - number.size()) + number;
  std::string open = cut;  // its last box reaches to the end of the file, wherever that is
  // The four bytes before a box's type are its size, and 0 there means that the box runs to the
  // end of the file. Anything appended would then become part of the picture data.
  std::ranges::fill_n(open.begin() + static_cast<ptrdiff_t>(open.rfind("mdat") - 4), 4, '\0');
  // Size and type, four bytes each, are still zero in front of the user type, as in a box whose
  // header is to be filled in last.
  const std::string begun = std::string(8, '\0') + std::string(kSettingsUserType.begin(), kSettingsUserType.end());
  // 0x14 is 20, so a block of that length would fit within the 40 sevens before it and look
  // believable.
  const std::string stopped = photo + begun + std::string(40, 7) + std::string("\x14\0\0\0", 4);
  for (const std::string& file : {cut, open, stopped}) {
    SCOPED_TRACE(file == cut ? "cut" : file == open ? "open" : "stopped");
    OpenedPhoto package(file, "photo.qip");
    const auto before = package.Develop();
    ASSERT_TRUE(before);
    package.Close();
    EXPECT_EQ(ZelSetupQIPFile(package.folder.wide("photo.qip").c_str()), kZelError_None);
    package.Open("photo.qip");
    ASSERT_EQ(Set(package.server, kZelPropertySaturation, 66.0), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(package.server), kZelError_None);
    // FF D9 ends a JPEG. Read as a little-endian length, these four bytes give 0xD9FF0000, more
    // than three billion and far beyond the file, so the end can no longer pass for a small block.
    EXPECT_TRUE(package.folder.Read("photo.qip").ends_with(std::string("\0\0\xFF\xD9", 4)));
    package.Open("photo.qip");
    EXPECT_EQ(Get<double>(package.server, kZelPropertySaturation), 66);
    // A saturation of 66 would change the colours by itself, so it goes to 100 before the picture
    // is compared with the one from before the setup.
    ASSERT_EQ(Set(package.server, kZelPropertySaturation, 100.0), kZelError_None);
    const auto after = package.Develop();
    ASSERT_TRUE(after);
    EXPECT_LT(LargestDifference(*before, *after), 1);
  }
}

// The lens data begin with zeros, as an interrupted save does.
TEST_F(PackageFiles, LensDataStayBehindAPhotoThatIsNoPackage) {
  ByteWriter planes;  // two of 4 x 2 samples
  planes.PutZeros(8).Put<uint32_t>(4).Put<uint32_t>(2).Put<uint32_t>(0);
  // Each plane is its length, 4 * 2 samples * 2 bytes = 16, and then its bytes. The 9 at the end
  // shows whether the last byte survives, which a zero among zeros would not.
  for (int i = 0; i < 2; ++i) planes.Put<uint32_t>(16).PutZeros(15).Put<uint8_t>(9);
  Bytes block = planes.bytes();
  const std::string data(block.begin(), block.end());
  OpenedPhoto photo(Text(Or3Photo()), "photo.or3");
  const auto before = photo.Develop();
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 66.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  photo.Close();
  // Appended without ZelSetupQIPFile, so the settings in the file are those of an ordinary commit.
  ASSERT_EQ(Append(photo.folder.wide("photo.or3"), block), kZelError_None);
  // 100 comes last because the picture developed after the loop is compared with the one from
  // before all changes.
  for (const double saturation : {77.0, 100.0}) {
    photo.Open("photo.or3");
    ASSERT_EQ(Set(photo.server, kZelPropertySaturation, saturation), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open("photo.or3");
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), saturation);
    // 8 + 3 * 4 bytes of header and two planes of 4 + 16 make 60, which is 0x3C.
    EXPECT_TRUE(photo.folder.Read("photo.or3").ends_with(data + std::string("\x3C\0\0\0", 4)));
  }
  EXPECT_LT(LargestDifference(*before, *photo.Develop()), 1);
}

// A host that was handed a file names it by its descriptor. Without a name in a folder there is no safe way to save.
TEST_F(PackageFiles, StayWholeWhenADescriptorNamesThem) {
  Bytes block(500, 7);
  const TemporaryFolder folder;
  folder.Write("photo.qip", Text(Or3Photo()));
  Finish(folder.wide("photo.qip"), block);
  const std::string before = folder.Read("photo.qip");
  // Both descriptors lead to the same bytes, but a memfd has no entry in any folder that a new
  // file could take over.
  const int named = ::open((folder.path() / "photo.qip").c_str(), O_RDWR), nameless = ::memfd_create("photo", 0);
  ASSERT_EQ(::write(nameless, before.data(), before.size()), static_cast<ssize_t>(before.size()));
  for (const int descriptor : {named, nameless}) {
    SCOPED_TRACE(descriptor == named ? "named" : "nameless");
    const std::string path = "/proc/self/fd/" + std::to_string(descriptor);
    Handle stream, photo;
    ASSERT_EQ(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
              kZelError_None);
    ASSERT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
    // By the second save the name in the folder leads to a new file while the descriptor still
    // holds the old one, so saving has to work from there as well.
    for (const double saturation : {66.0, 77.0}) {
      ASSERT_EQ(Set(photo, kZelPropertySaturation, saturation), kZelError_None);
      EXPECT_EQ(ZelCommitRecipe(photo), descriptor == named ? kZelError_None : kZelError_NotSupported);
    }
  }
  for (const int descriptor : {named, nameless}) {  // the descriptor stays with the old file, which nobody wrote to
    // One byte more than the file had: pread returning the old size shows that nothing was added,
    // and starts_with then compares the content.
    std::string left(before.size() + 1, '\0');
    EXPECT_EQ(::pread(descriptor, left.data(), left.size(), 0), static_cast<ssize_t>(before.size()));
    EXPECT_TRUE(left.starts_with(before));
    ::close(descriptor);
  }
  EXPECT_TRUE(folder.Read("photo.qip").ends_with(std::string(500, 7) + std::string("\xF4\x01\0\0", 4)));
  Handle stream, photo;
  ASSERT_EQ(ZelCreateFileStream(folder.wide("photo.qip").c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read,
                                &stream),
            kZelError_None);
  ASSERT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
  // The last value saved under the name; the commits through the nameless descriptor left no trace
  // here.
  EXPECT_EQ(Get<double>(photo, kZelPropertySaturation), 77);
}

TEST_F(PackageFiles, AreFinishedWhollyOrNotAtAll) {
  Bytes block(60000, 7), earlier(500, 8);
  OpenedPhoto package(Text(Or3Photo()), "photo.qip");
  package.Close();
  const std::u16string path = package.folder.wide("photo.qip");
  // The first round appends to a photo that was not set up, the second to a package that already
  // has a shorter block.
  for (const bool finishedBefore : {false, true}) {
    if (finishedBefore) Finish(path, earlier);
    const pid_t child = ::fork();
    if (child == 0) {  // a disk that is full in the middle of the block
      // The block has 60000 bytes and the limit leaves room for 30000 more than the file has, so
      // writing stops halfway. The limit is set in the child and doesn't touch the parent's later
      // writes.
      const rlim_t most = package.folder.Read("photo.qip").size() + 30000;
      const rlimit limit{most, most};
      ::setrlimit(RLIMIT_FSIZE, &limit);
      ::_exit(static_cast<int>(Append(path, block)));
    }
    int status = 0;
    ASSERT_EQ(::waitpid(child, &status, 0), child);
    // By default the kernel ends a process with SIGXFSZ at this limit; the status expected here
    // needs the write to fail with an error instead. An exit status carries eight bits, so this
    // works for error codes below 256.
    EXPECT_EQ(WEXITSTATUS(status), kZelError_WriteFailed);
    package.Open("photo.qip");
    EXPECT_EQ(Set(package.server, kZelPropertySaturation, 66.0), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(package.server), kZelError_None);
    // After the failure the file must still open, take settings and accept the same block, now
    // without a limit.
    EXPECT_EQ(Append(path, block), kZelError_None);
  }
}

// What was saved may lie beside the photo, hold another RAW size, and know the blur of the lens that no data tell here.
TEST_F(PackageFiles, ShowThePhotoAsItWasSavedToWhoeverGetsThem) {
  const TemporaryFolder store;
  ASSERT_EQ(ZelSetSystemTemporaryPath(store.wide("").c_str()), kZelError_None);
  const std::string lensData = "ZELBLUR 1\n50 5.6 60 60 60 60 60 60 60 60 60 60\n";
  const auto scene = [](double x, double y) { return 0.2 + 0.1 * std::sin(x / 2) * std::sin(y / 3); };
  for (const uint32_t mode : {0u, 1u}) {
    for (const uint32_t size : {1u, 3u}) {
      SCOPED_TRACE(testing::Message() << "mode " << mode << ", RAW size " << size);
      ASSERT_EQ(ZelSetSystemRecipeCommitMode(mode), kZelError_None);
      // Set again in each round, since the round itself takes them away before the package is
      // finished.
      ASSERT_EQ(ZelSetCVXLensData(lensData.data(), static_cast<uint32_t>(lensData.size())), kZelError_None);
      LensShot shot{.scene = scene, .or3 = true};
      shot.record.recordingFormat = 7;
      LensPhoto photo(shot);
      photo.Switch(kZelPropertyRestorationAmount, true);
      ASSERT_EQ(Set(photo.server, kZelPropertyTrimRect, tagZelRect{64, 32, 256, 128}), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 0.0), kZelError_None);
      // Seen before the RAW size changes. The package is saved with size 1 or 3 and still has to
      // look like this when it is opened again.
      const Light whole = photo.See();
      // Read back from the server, which may have adjusted the rectangle that was set.
      const auto trimming = Get<tagZelRect>(photo.server, kZelPropertyTrimRect);
      ASSERT_EQ(Set(photo.server, kZelPropertyRawSizeCode, size), kZelError_None);
      ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
      photo.Close();
      ASSERT_EQ(ZelSetCVXLensData(nullptr, 0), kZelError_OutOfMemory);
      Bytes block(500, 7);
      Finish(photo.folder.wide("photo.or3"), block);
      std::filesystem::rename(photo.folder.path() / "photo.or3", photo.folder.path() / "sent.or3");
      // A new name and mode 0 for reading: settings kept under the old name or found by way of
      // mode 1 would not help, so the file has to bring them along.
      ASSERT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);
      photo.Open("sent.or3");
      EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 0);
      EXPECT_EQ(Get<tagZelRect>(photo.server, kZelPropertyTrimRect).width, trimming.width);
      EXPECT_EQ(photo.See(), whole);
      uint32_t finished = 0;
      EXPECT_EQ(ZelGetPropertyState(photo.server, kZelPropertyPackagePlanes, &finished), kZelError_None);
      EXPECT_EQ(finished, 1u);
    }
  }
}

// Their white balance counts on planes that other photos do not have.
TEST_F(PackageFiles, LeaveTheirMarkOutOfPhotosThatGetTheirSettings) {
  const std::string file =
      LensShot{.scene = [](double x, double) { return 0.2 * std::exp2(x / 100); }, .camera = 91, .or3 = true}.File();
  // Two photos of the same bytes, of which one becomes a package, so a difference in the picture
  // can come only from the settings passed on.
  LensPhoto package(file, "photo.qip"), photo(file, "photo.or3");
  const Light before = photo.See({.divisor = 2});
  package.Close();
  Bytes block(500, 7);
  Finish(package.folder.wide("photo.qip"), block);
  package.Open("photo.qip");
  Handle settings;
  ASSERT_EQ(ZelCreateRecipe(&settings), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(package.server, settings), kZelError_None);
  // Both calls have to leave the mark out, at once and also after a commit and a new opening.
  for (const auto give : {ZelSetRecipe, ZelReplaceRecipe}) {
    ASSERT_EQ(give(settings, photo.server), kZelError_None);
    EXPECT_EQ(photo.See({.divisor = 2}), before);
    ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    photo.Open("photo.or3");
    EXPECT_EQ(photo.See({.divisor = 2}), before);
    // Not committed, so the server still has this 50 when the second call gives it the recipe, and
    // the picture must equal `before` all the same.
    EXPECT_EQ(Set(photo.server, kZelPropertyChromaticAberrationCorrection, 50.0), kZelError_None);
    EXPECT_EQ(Get<double>(photo.server, kZelPropertyChromaticAberrationCorrection), 50);
  }
}

TEST_F(PackageFiles, OtherFilesStayAsTheyAre) {
  const TemporaryFolder folder;
  folder.Write("letter.qip", "This is a letter.");
  Handle restoration, letter;
  ASSERT_EQ(ZelCreateMemoryStream(8, &restoration), kZelError_None);
  ASSERT_EQ(ZelCreateFileStream(folder.wide("letter.qip").c_str(), kZelFileCreation_OpenExisting,
                                kZelFileAccess_ReadWrite, &letter),
            kZelError_None);
  // The refusal concerns the file and not the block. The second call gets the same answer although
  // the stream above still has the letter open for writing.
  EXPECT_EQ(ZelOutputQIPFromCVXData(0, restoration, letter), kZelError_NoPackageServer);
  EXPECT_EQ(ZelSetupQIPFile(folder.wide("letter.qip").c_str()), kZelError_NoPackageServer);
  EXPECT_EQ(folder.Read("letter.qip"), "This is a letter.");
}

TEST_F(PackageFiles, AFileInUseIsAskedForTwoSeconds) {
  const TemporaryFolder folder;
  folder.Write("photo.qip", Text(Or3Photo()));
  const int other = ::open((folder.path() / "photo.qip").c_str(), O_RDONLY);
  // flock locks belong to the open file and not to the process, so this one stands in the
  // library's way even though both run in the same process.
  ASSERT_EQ(::flock(other, LOCK_SH), 0);  // whoever reads a file lets others read, but not write
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(ZelSetupQIPFile(folder.wide("photo.qip").c_str()), kZelError_SharingViolation);
  // Just a lower bound: the library has to keep trying this long before it gives up, and a slow
  // machine may take longer.
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
  ::close(other);
}

// Its mosaic takes a way of its own through white balance, which everything that looks at that mosaic has to know.
TEST_F(PackageFiles, DevelopAsThePhotoThatTheyHold) {
  // Light doubles every 70 columns, 0.15 at x = 0 and 0.3 at x = 70 in the first row, so the
  // comparison covers dark and bright parts alike.
  const auto scene = [](double x, double y) { return 0.15 * std::exp2(x / 70 + y / 200); };
  ByteWriter planes;  // two of 4 x 2 samples
  planes.PutZeros(8).Put<uint32_t>(4).Put<uint32_t>(2).Put<uint32_t>(0);
  for (int i = 0; i < 2; ++i) planes.Put<uint32_t>(16).PutZeros(16);
  for (const uint32_t camera : {0u, 100u}) {
    // The first block holds planes of zeros; the second is 64 zeros and has 0 where the first
    // gives 4 and 2. Neither may change the picture.
    for (Bytes block : {planes.bytes(), Bytes(64)}) {
      SCOPED_TRACE(testing::Message() << "camera " << camera << ", block of " << block.size());
      const std::string file = LensShot{.scene = scene, .camera = camera, .or3 = true}.File();
      LensPhoto plain(file, "photo.or3"), package(file, "photo.qip");
      package.Close();
      Finish(package.folder.wide("photo.qip"), block);
      package.Open("photo.qip");
      ASSERT_NE(package.Size().width, 0u);
      uint32_t state = 0;
      ASSERT_EQ(ZelGetPropertyState(package.server, kZelPropertyPackagePlanes, &state), kZelError_None);
      // Without this check, a package taken for an ordinary photo would match the plain one and
      // the comparison would prove nothing.
      ASSERT_EQ(state, 1u);
      for (const LensPhoto* photo : {&plain, &package}) {
        photo->Switch(kZelPropertyVignettingCorrection, true);
        ASSERT_EQ(Set(photo->server, kZelPropertyShadow, 4.0), kZelError_None);
        if (camera != 0) continue;  // it has no colour data
        ASSERT_EQ(Set(photo->server, kZelPropertyWhiteBalanceMode, 9u), kZelError_None);
        ASSERT_EQ(Set(photo->server, kZelPropertyColorTemperature, 3000.0), kZelError_None);
      }
      EXPECT_LT(LargestDifference(*Preview(plain), *Preview(package)), 2);
      // Added after the previews were compared, so the full develop is tested with shadows and
      // highlights changed together, and to a tighter tolerance.
      for (const LensPhoto* photo : {&plain, &package})
        ASSERT_EQ(Set(photo->server, kZelPropertyHighlight, -4.0), kZelError_None);
      EXPECT_LT(LargestDifference(*plain.Develop(), *package.Develop()), 1);
    }
  }
}
