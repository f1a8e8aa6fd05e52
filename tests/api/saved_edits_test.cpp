// What was saved with a photo, or set before its file was read, where it meets RAW sizes, modes and other photos.
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <numeric>
#include <random>
#include <thread>

#include "core/memory_stream.h"
#include "os/file.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/scene_photos.h"
#include "tests/support/photo_files.h"

namespace zel::test::laws {
namespace {

// Drives the public Zel calls on real files in temporary folders: a test sets properties on an
// image server, commits them, and reads them back through a fresh server on the same file. In
// between, the file is moved, overwritten, cut short, locked or swapped for another, and the error
// codes, the values and the developed pictures are compared. Much depends on whether a server has
// already read its file when that happens, so a read placed before or left out of a sequence is
// part of the case. The commit mode, the limited mode of the system and the settings per lookset
// belong to the whole process, so tests that change them must set them back before they end.
struct SavedEdits : Started {};

// The ways on which pictures are read from the file.
constexpr std::pair<kZelImageSrc, kZelProcessSequenceType> kReadings[] = {
    {kZelImageSrc_FullView, kZelProcessSequenceType_Normal},
    {kZelImageSrc_FullView, kZelProcessSequenceType_Decode},
    {kZelImageSrc_Thumbnail, kZelProcessSequenceType_Normal}};

// Gives the number itself and not a bool, so that callers compare with 0u and 1u and a failure
// prints the value that came back.
uint32_t HasStamps(const Host& host) { return Get<uint32_t>(host.server(), kZelPropertyCopyStampActive); }

// ASSERT_EQ needs a function that returns void, and it leaves this function alone: after a failed
// commit the host is not reopened, but the calling test goes on.
void SaveAndReopen(Host& host) {
  ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
  host.Reopen();
}

// A second photo of the same file, which has not read it.
void OpenAgain(const Host& host, ZelHandle* other) {
  // The call takes the size in bytes, so 1024 UTF-16 units are passed as 2048.
  char16_t path[1024];
  ASSERT_EQ(ZelGetPropertyData(host.server(), kZelPropertyImageFilePath, 0, sizeof path, path), kZelError_None);
  Handle stream;
  ASSERT_EQ(ZelCreateFileStream(path, kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream), kZelError_None);
  ASSERT_EQ(ZelCreateImageServer(stream, other), kZelError_None);
}

// Another program keeps the file for itself for a moment, as while it writes it.
std::jthread HoldFor(int milliseconds, const std::filesystem::path& path) {
  // The file is opened here and not in the thread, so it is already held when the caller gets the
  // thread back. Opening it inside would leave a moment in which the caller could still slip
  // through.
  os::File file;
  EXPECT_EQ(file.Open(path.u16string(), os::FileAccess::ReadWrite, os::FileCreation::OpenExisting),
            os::kSystemError_None);
  // The open file moves into the thread, and the lambda is mutable because Close changes it. A
  // jthread joins when it is destroyed, so leaving the scope of the returned value waits until the
  // file is free again.
  return std::jthread([file = std::move(file), milliseconds]() mutable {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    file.Close();
  });
}

// Three ways, two sizes, with and without a read, with and without a further edit make 24 rounds,
// each on a new host. The stamps must be gone at once and also after another save.
TEST_F(SavedEdits, StampsThatAreTakenBackStayAway) {
  const std::pair<const char*, std::function<ZelError(ZelHandle)>> ways[] = {
      {"all settings", ZelRevertRecipeToCaptured},
      {"the stamps alone",
       [](ZelHandle photo) { return ZelRevertRecipeItemToCaptured(photo, kZelPropertyCopyStampActive); }},
      {"while editing", [](ZelHandle photo) {
         // A stamp can be taken back between this start and the matching end. The first two
         // results are checked here, and the last one is left to the caller, which checks it for
         // each of the ways.
         EXPECT_EQ(ZelStartCopyStampProcess(photo), kZelError_None);
         EXPECT_EQ(ZelRevertCopyStamp(photo, nullptr), kZelError_None);
         return ZelEndCopyStampProcess(photo);
       }}};
  for (const auto& [name, takeBack] : ways)
    for (const uint32_t size : {1u, 3u})
      for (const bool readFirst : {true, false})
        for (const bool editsMore : {true, false}) {
          SCOPED_TRACE(testing::Message() << name << ", size " << size << ", " << readFirst << editsMore);
          Host host(PhotoNamed("RetouchedOr3"));
          ASSERT_EQ(Set(host.server(), kZelPropertyRawSizeCode, size), kZelError_None);
          SaveAndReopen(host);
          // Without this read, taking back is the first thing the test asks of the reopened photo,
          // so the stamps that lie in the file are not yet known from an earlier question.
          if (readFirst) {
            ASSERT_EQ(HasStamps(host), 1u);
          }
          ASSERT_EQ(takeBack(host.server()), kZelError_None);
          EXPECT_EQ(HasStamps(host), 0u);
          // With a further edit, the next commit has a new value to write beside the removal;
          // without it the removal alone must be enough to change the file.
          if (editsMore) {
            ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
          }
          SaveAndReopen(host);
          EXPECT_EQ(HasStamps(host), 0u);
        }
}

TEST_F(SavedEdits, SettingsThatFollowTheHdrModeCountBeforeTheFileIsRead) {
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // The mode goes first because the saturation depends on it: leaving HDR mode takes the colours
  // set in it along. The same steps serve for a recipe and for a photo, since both are handles
  // that take properties.
  const auto write = [](ZelHandle to) {
    ASSERT_EQ(Set(to, kZelPropertyHDRMode, 1u), kZelError_None);
    ASSERT_EQ(Set(to, kZelPropertySaturation, 70.0), kZelError_None);
  };
  write(recipe);
  // The second host starts from the same photo as the first. Nothing is asked of either before the
  // settings arrive, so these are applied to files that were not read for them.
  Host written(PhotoNamed("Or3OfNewestCamera")), replaced(written.photo);
  write(written.server());
  ASSERT_EQ(ZelReplaceRecipe(recipe, replaced.server()), kZelError_None);
  // Both roads, property by property and by a whole recipe, must end with the same two values.
  for (const Host* host : {&written, &replaced}) {
    EXPECT_EQ(Get<uint32_t>(host->server(), kZelPropertyHDRMode), 1u);
    EXPECT_EQ(Get<double>(host->server(), kZelPropertySaturation), 70);
  }
}

// Asking for the size code is refused while setting it is accepted without effect: after code 3
// the width is still that of the untouched photo.
TEST_F(SavedEdits, AShotSettingKeepsTheFullRawSizeAlsoOnceItIsSaved) {
  Host host(PhotoNamed("Or3OfNewestCamera"));
  const uint32_t full = host.Size().width;
  // Set once, before the loop. In the second round the shot setting can come from nothing but the
  // saved file, and the size code 3 of the first round was saved along with it.
  ASSERT_EQ(Set(host.server(), kZelPropertyShotSetting, 1u), kZelError_None);
  for (const bool saved : {false, true}) {
    SCOPED_TRACE(saved);
    if (saved) SaveAndReopen(host);
    uint32_t size = 3;
    EXPECT_EQ(ZelGetPropertyData(host.server(), kZelPropertyRawSizeCode, 0, sizeof size, &size),
              kZelError_NotSupported);
    ASSERT_EQ(Set(host.server(), kZelPropertyRawSizeCode, 3u), kZelError_None);
    EXPECT_EQ(host.Size().width, full);
  }
  // Only a photo that the host has changed counts as changed.
  SaveAndReopen(host);
  // The result is not needed; the call makes the photo do its work first, so that the question
  // below shows whether mere use counts as a change.
  host.Size();
  // Starts at 9, which is neither answer, so a call that succeeds without writing the result would
  // show up.
  uint32_t modified = 9;
  ASSERT_EQ(ZelIsRecipeModified(host.server(), &modified), kZelError_None);
  EXPECT_EQ(modified, 0u);
}

// Its settings make the file longer, and shorter when they are taken back.
TEST_F(SavedEdits, AreInTheCopyOfAJpeg) {
  for (const char* name : {"Jpeg", "RetouchedJpeg"}) {
    SCOPED_TRACE(name);
    Host host(PhotoNamed(name));
    // The picture is used before anything changes, so the copy further down cannot rest on what
    // was learnt of the file at this point: its length is different after the commit.
    host.Size();
    // For the retouched photo this drops settings that the file already holds, while the plain one
    // has none to lose. The single saturation that follows then has to replace whatever was there.
    ASSERT_EQ(ZelRevertRecipeToCaptured(host.server()), kZelError_None);
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    Handle copy;
    ASSERT_EQ(ZelCreateMemoryStream(0, &copy), kZelError_None);
    ASSERT_EQ(ZelGetEmbeddedImage(host.server(), 0, copy), kZelError_None);
    // ObjectOf and As lead from the handle to the stream object behind it, so its bytes can be
    // compared in place.
    const auto bytes = As<CZelMemoryStream>(ObjectOf(copy))->view().span();
    // The saved file is a string of char, which may be signed: a byte 0xFF would then be -1 and
    // differ from 255. The projection turns it into uint8_t before the two are compared.
    EXPECT_TRUE(std::ranges::equal(bytes, host.Saved().bytes, {}, {}, [](char c) { return static_cast<uint8_t>(c); }));
  }
}

TEST_F(SavedEdits, GoIntoTheFileThatWasOpenedWhereverTheHostIsByThen) {
  const std::string& bytes = PhotoNamed("Jpeg").bytes;
  // Two folders with the same bytes under the same name. Were the relative name looked up again at
  // the commit, it would find a fitting photo in the second folder and the settings would land
  // there unnoticed.
  OpenedPhoto here(bytes), there(bytes);
  const auto before = std::filesystem::current_path();
  std::filesystem::current_path(here.folder.path());
  Handle stream, photo;
  // From here to the point where the working directory is set back, the checks are EXPECT and not
  // ASSERT. An assertion would leave the test at once, with the whole process still standing in a
  // temporary folder.
  EXPECT_EQ(ZelCreateFileStreamA("photo.jpg", kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
            kZelError_None);
  EXPECT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
  std::filesystem::current_path(there.folder.path());
  EXPECT_EQ(Set(photo, kZelPropertySaturation, 70.0), kZelError_None);
  EXPECT_EQ(ZelCommitRecipe(photo), kZelError_None);
  std::filesystem::current_path(before);
  // The copy in the other folder must be the same to the byte, and the one that was opened must
  // hold the value.
  EXPECT_EQ(there.folder.Read("photo.jpg"), bytes);
  here.Open();
  EXPECT_EQ(Get<double>(here.server, kZelPropertySaturation), 70);
}

// A host that was handed a file opens it by its descriptor and closes that; the next file gets the number.
TEST_F(SavedEdits, GoIntoTheFileThatWasNamedByADescriptor) {
  const TemporaryFolder folder, store;
  ASSERT_EQ(ZelSetSystemTemporaryPath(store.wide("").c_str()), kZelError_None);
  // Mode 0 writes settings into the photo, mode 1 into the folder set above. Each round writes
  // both files anew, so nothing that the first round put into them is left for the second.
  for (const uint32_t mode : {0u, 1u}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(ZelSetSystemRecipeCommitMode(mode), kZelError_None);
    Handle photos[2];
    for (const int i : {0, 1}) {
      const std::string name = "photo" + std::to_string(i), path = (folder.path() / name).string();
      folder.Write(name, PhotoNamed(i == 0 ? "Jpeg" : "Or2").bytes);
      // POSIX gives out the lowest free number, so once the first descriptor is closed the second
      // file gets the same one. The name under /proc/self/fd then leads to the second photo for
      // both servers, and a commit that looked it up again would mix them up.
      const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
      Handle stream;
      EXPECT_EQ(ZelCreateFileStreamA(("/proc/self/fd/" + std::to_string(descriptor)).c_str(),
                                     kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
                kZelError_None);
      EXPECT_EQ(ZelCreateImageServer(stream, &photos[i]), kZelError_None);
      ::close(descriptor);
    }
    for (const int i : {0, 1}) {
      // The values are 70 for the first photo and 71 for the second, so settings that went to the
      // wrong one are told apart and not mistaken for a success.
      EXPECT_EQ(Set(photos[i], kZelPropertySaturation, 70.0 + i), kZelError_None);
      EXPECT_EQ(ZelCommitRecipe(photos[i]), kZelError_None);
    }
    for (const int i : {0, 1}) {
      Handle stream, photo;
      EXPECT_EQ(ZelCreateFileStreamA((folder.path() / ("photo" + std::to_string(i))).c_str(),
                                     kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream),
                kZelError_None);
      EXPECT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
      EXPECT_EQ(Get<double>(photo, kZelPropertySaturation), 70.0 + i);
      // A commit that wrote one photo's bytes under the name of the other would keep the values
      // right and the kind wrong, hence the check of the kind as well.
      EXPECT_EQ(Get<uint32_t>(photo, kZelPropertyFileKind), i == 0 ? kZelFileKind_JPEG : kZelFileKind_OR2);
    }
  }
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // it outlasts the library
}

// Systems clean up temporary folders as a whole.
TEST_F(SavedEdits, OfAFolderThatIsGoneKeepNoPhotoFromOpening) {
  const TemporaryFolder folder;
  const auto store = folder.path() / "store", away = folder.path() / "away";
  // The store is a folder of its own inside the temporary one, so it can be renamed away and back
  // while the rest stays in place.
  std::filesystem::create_directory(store);
  ASSERT_EQ(ZelSetSystemTemporaryPath(folder.wide("store").c_str()), kZelError_None);
  ASSERT_EQ(ZelSetSystemRecipeCommitMode(1), kZelError_None);
  {
    // The host lives in an inner block, so it is gone before the commit mode is set back for the
    // tests that follow.
    Host host(PhotoNamed("Jpeg"));
    // Taken before any edit, as the measure for how the photo must look once its settings are out
    // of reach.
    const Picture shot = host.Develop();
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    std::filesystem::rename(store, away);
    host.Reopen();
    // With the store renamed away, the saved 70 cannot be found, and the photo opens with its own
    // value of 100 and not with an error.
    EXPECT_EQ(Get<double>(host.server(), kZelPropertySaturation), 100);
    EXPECT_TRUE(AreSame(host.Develop(), shot));
    ASSERT_EQ(Set(host.server(), kZelPropertyHueRotation, 5.0), kZelError_None);
    // Saving is refused while the folder is missing. The new hue stays with the open photo, which
    // the commit after the return of the folder shows.
    EXPECT_EQ(ZelCommitRecipe(host.server()), kZelError_SharingViolation);

    std::filesystem::rename(away, store);
    EXPECT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    host.Reopen();
    // The 70 was stored before the folder vanished and was not known to this reopened photo; the 5
    // was set while it was away. Both must be there, so the late commit joins the stored settings
    // and does not write over them.
    EXPECT_EQ(Get<double>(host.server(), kZelPropertySaturation), 70);
    EXPECT_EQ(Get<double>(host.server(), kZelPropertyHueRotation), 5);
  }
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // it outlasts the library
}

TEST_F(SavedEdits, HoldTheShapeThatWasChosenForAStraightenedPhoto) {
  Host host(PhotoNamed("Or3"));
  // The angle is saved and the photo reopened before the shape is chosen. The shape is thus set on
  // a photo whose rotation came from the file, and it must outlast a second save.
  ASSERT_EQ(Set(host.server(), kZelPropertyFineRotation, 7.0), kZelError_None);
  SaveAndReopen(host);
  ASSERT_EQ(Set(host.server(), kZelPropertyAspectSetting, 5u), kZelError_None);
  SaveAndReopen(host);
  EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertyAspectSetting), 5u);
}

// A file manager turns a photo by its Exif tag. What was turned here stays so.
TEST_F(SavedEdits, LeaveItToTheFileHowThePhotoIsHeld) {
  for (const bool turnedHere : {false, true}) {
    Host host(PhotoNamed("Jpeg"));
    if (turnedHere) {
      ASSERT_EQ(Set(host.server(), kZelPropertyOrientation, 180u), kZelError_None);
    }
    // 100 wide and 60 high, with unequal sides so that a quarter turn can be seen in the width
    // alone.
    ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{40, 20, 100, 60}), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    Photo turned = host.Saved();
    // An Exif entry in little-endian order: tag 0x0112, type 3, count 1, then the value 1. The
    // zeros inside the pattern make the explicit length of 9 necessary, as a plain C string would
    // end at the first of them.
    const size_t tag = turned.bytes.find(std::string("\x12\x01\x03\x00\x01\x00\x00\x00\x01", 9));
    ASSERT_NE(tag, std::string::npos);
    // The ninth byte of the match is the low byte of the value. Orientation 6 means that the
    // picture is shown a quarter turn clockwise, which gives the 90 expected below.
    turned.bytes[tag + 8] = 6;
    Host other(turned);
    EXPECT_EQ(Get<uint32_t>(other.server(), kZelPropertyOrientation), turnedHere ? 180u : 90u);
    // When the tag decides, the trim turns with the photo and 100 x 60 becomes 60 x 100, so the
    // width is 60. An orientation that was set here outweighs the tag, and the width stays 100.
    EXPECT_EQ(Get<tagZelRect>(other.server(), kZelPropertyTrimRect).width, turnedHere ? 100 : 60);
  }
}

// Some programs keep what stands behind the picture, and a folder of the host keeps its settings whatever they do.
TEST_F(SavedEdits, FollowAPictureThatAnotherProgramMadeSmaller) {
  Host host(PhotoNamed("RetouchedJpeg"));
  ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{100, 60, 100, 90}), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
  Photo smaller = PhotoNamed("Jpeg", Travellers());  // 96 x 64 in the place of 320 x 240
  Host plain(smaller);
  // Whatever the commit left behind the original length is put behind the smaller picture, as a
  // program does that copies the tail of a file without knowing it.
  smaller.bytes += host.Saved().bytes.substr(host.photo.bytes.size());
  Host other(smaller);
  const auto rect = Get<tagZelRect>(other.server(), kZelPropertyTrimRect);
  // The width shrinks by 96 / 320 = 0.3 and the height by 64 / 240, about 0.267. So x goes from
  // 100 to 30, y from 60 to 16, the width from 100 to 30 and the height from 90 to 24.
  EXPECT_EQ((std::array{rect.x, rect.y, rect.width, rect.height}), (std::array{30, 16, 30, 24}));
  // The trim is scaled with the picture, but the stamps are dropped, and the result must look like
  // the same small file without any settings.
  EXPECT_EQ(HasStamps(other), 0u);
  EXPECT_TRUE(AreSame(other.Develop(), plain.Develop()));
}

// With the tag for the orientation set back, as some do with whole folders: without loss, or while they make the
// pictures smaller.
TEST_F(SavedEdits, StayInPlaceWhenAnotherProgramTurnsThePixels) {
  const auto photo = [](uint32_t width, uint32_t height, uint32_t orientation) {
    JpegOptions options;
    options.shot.width = width, options.shot.height = height, options.shot.orientation = orientation;
    const auto bytes = JpegPhoto(options).bytes;
    return std::string(bytes.begin(), bytes.end());
  };
  // Stored as 96 x 64 with orientation 6, so it is seen as 64 x 96. The trim below is given in
  // that upright view, where 8 + 40 still fits into the width.
  const std::string upright = photo(96, 64, 6);
  OpenedPhoto opened(upright);
  ASSERT_EQ(Set(opened.server, kZelPropertyTrimRect, tagZelRect{8, 16, 40, 24}), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  // The commit leaves the picture in front as it was, so everything from the old length on is the
  // settings, ready to be put behind other pixels.
  const std::string settings = opened.folder.Read("photo.jpg").substr(upright.size());
  for (const int reduced : {1, 2}) {
    // The pixels are now stored upright with orientation 1, first at 64 x 96 and then at 32 x 48.
    // The upright view keeps its shape, so the trim must not be turned a second time.
    opened.folder.Write("photo.jpg", photo(64 / reduced, 96 / reduced, 1) + settings);
    opened.Open();
    const auto rect = Get<tagZelRect>(opened.server, kZelPropertyTrimRect);
    // Multiplying back lets one expectation serve both sizes: at half size the trim must read 4,
    // 8, 20, 12, which doubled gives 8, 16, 40, 24.
    EXPECT_EQ((std::array{rect.x * reduced, rect.y * reduced, rect.width * reduced, rect.height * reduced}),
              (std::array{8, 16, 40, 24}));
  }
}

// By a new directory with a tag for the author, as they do with TIFF files, where a large profile may go with it.
TEST_F(SavedEdits, StayWhenAnotherProgramAddsToTheFile) {
  // The added bytes differ much in number because the settings must be found however far they lie
  // from the end of the file, whether 300 bytes or a million follow them.
  for (const auto& [name, added] : {std::pair{"Jpeg", 300u}, {"OddTiff", 1'000'000u}, {"Or2", 300u}}) {
    SCOPED_TRACE(name);
    Host host(PhotoNamed(name));
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    Photo longer = host.Saved();
    longer.bytes += std::string(added, '\1');
    Host other(longer);
    EXPECT_EQ(Get<double>(other.server(), kZelPropertySaturation), 70);
    ASSERT_EQ(Set(other.server(), kZelPropertyHueRotation, 10.0), kZelError_None);
    SaveAndReopen(other);
    EXPECT_EQ(Get<double>(other.server(), kZelPropertySaturation), 70);
    EXPECT_EQ(Get<double>(other.server(), kZelPropertyHueRotation), 10);
    // Saving again may add to the file but must not touch what was there, neither the bytes of the
    // other program nor the older settings that lie in front of them.
    EXPECT_EQ(other.Saved().bytes.substr(0, longer.bytes.size()), longer.bytes);
  }
}

// An editor's layers keep the files that were placed there.
TEST_F(SavedEdits, StayWithAPhotoThatLiesInATagOfAnother) {
  Host host(PhotoNamed("Jpeg"));
  ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
  std::string placed = host.Saved().bytes;
  // A zero in front makes the length even. Without it the padding to an even place would separate
  // the end of the inner photo from the end of the file in the case with four strips.
  if (placed.size() % 2 != 0) placed.insert(0, 1, '\0');  // else a byte would follow it
  for (const uint32_t strips : {1, 4}) {                  // with four of them the file ends with the tag
    const TiffPictureOptions options{.strips = strips, .profile = {placed.begin(), placed.end()}};
    // The file carries the default name photo.jpg although it holds a TIFF picture, so what it is
    // has to be told from its content.
    const OpenedPhoto outer(TiffPicture(options).bytes);
    // The settings of the inner photo belong to that photo. The outer one must show its own 100
    // and not the 70 that lies within its tag.
    EXPECT_EQ(Get<double>(outer.server, kZelPropertySaturation), 100) << strips;
    ASSERT_EQ(Set(outer.server, kZelPropertyHueRotation, 10.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(outer.server), kZelError_None);
    // The commit for the outer photo must leave the inner file whole, with its settings, even
    // where they stand at the very end and look like the outer photo's own.
    EXPECT_NE(outer.folder.Read("photo.jpg").find(placed), std::string::npos) << strips;
  }
}

TEST_F(SavedEdits, AreNoPartOfATagThatTellsAWrongSize) {
  const auto bytes = TiffPicture({.strips = 4, .profile = Bytes(300)}).bytes;
  OpenedPhoto photo(std::string(bytes.begin(), bytes.end()), "photo.tif");
  ASSERT_EQ(Set(photo.server, kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
  std::string saved = photo.folder.Read("photo.tif");
  // The entry in little-endian order: tag 0x8773 for the ICC profile, type 7, and the count
  // 0x012C, which is 300. Two bytes for the tag and two for the type come first, so the count
  // begins 4 bytes in.
  const size_t count = saved.find(std::string("\x73\x87\x07\0\x2C\x01\0\0", 8)) + 4;
  ASSERT_LT(count, bytes.size());
  // The low two bytes of the count become 0x0140 = 320, which is 20 more than the profile has, and
  // then 0xFFFF = 65535. The second replacement overwrites the first at the same place, so the
  // length of the file stays as it was.
  for (const char* wrong : {"\x40\x01", "\xFF\xFF"}) {  // into the settings, and behind the end of the file
    photo.folder.Write("photo.tif", saved.replace(count, 2, wrong));
    photo.Open("photo.tif");
    EXPECT_EQ(Get<double>(photo.server, kZelPropertySaturation), 70);
  }
}

TEST_F(SavedEdits, AreNotDevelopedOntoAPictureThatBecameAnother) {
  std::string page = PhotoNamed("OddTiff").bytes;  // scanned, and of yellow paper in the middle
  // The three values repeat as one even colour over 50000 bytes, so this stretch is the same in
  // both pages and says nothing about which one it is.
  for (size_t i = 190000; i < 240000; ++i) page[i] = "\xF8\xF0\xE0"[i % 3];
  std::string nextPage = page;
  // The lowest bit changes from byte 245000 on, leaving out the last 1000 bytes. Head, coloured
  // middle and end are equal in both pages, so comparing just these would take the second for the
  // first.
  for (size_t i = 245000; i < nextPage.size() - 1000; ++i) nextPage[i] ^= 1;
  const std::array<std::string, 3> changes[] = {
      {"photo.jpg", PhotoNamed("Jpeg").bytes, PhotoNamed("Jpeg", Travellers()).bytes}, {"photo.tif", page, nextPage}};
  for (const auto& [name, before, after] : changes) {
    OpenedPhoto opened(before, name.c_str());
    // This read ties the server to the first picture before the file is overwritten; after that,
    // the other one must be refused and not shown as this photo.
    ASSERT_EQ(Get<double>(opened.server, kZelPropertySaturation), 100);
    opened.folder.Write(name, after);
    Handle picture;
    EXPECT_EQ(ZelProcessImageEx(opened.server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                {}, {}, nullptr, &picture),
              kZelError_NotAnImage)
        << name;
  }
}

// What is known of a photo must come from one file.
TEST_F(SavedEdits, GoWithOneOfTwoPhotosThatTakeTurnsWhileItIsOpened) {
  const TemporaryFolder folder;
  // The copy is made under another name and then renamed over the photo. Renaming replaces it in
  // one step, so whoever opens photo.or2 gets one whole file or the other, but no half-written
  // one.
  const auto place = [&](int shot) {
    std::filesystem::copy_file(folder.path() / std::to_string(shot), folder.path() / "next");
    std::filesystem::rename(folder.path() / "next", folder.path() / "photo.or2");
  };
  for (const int i : {0, 1}) {
    ShotOptions shot;
    // The text has 10 or 310 characters, so the places of what follows differ between the two
    // files. Positions taken from one and used on the other would lead to the wrong bytes.
    shot.software = std::string(10 + 300 * i, 'x');
    std::vector<uint16_t> mosaic(size_t{shot.width} * shot.height);
    // The samples count up from 1000 and wrap around in 16 bits. The second photo has them in
    // reverse, so both have the same size but not the same picture.
    std::iota(mosaic.begin(), mosaic.end(), static_cast<uint16_t>(1000));
    if (i == 1) std::ranges::reverse(mosaic);
    const auto bytes = Or2Photo(shot, mosaic).bytes;
    folder.Write(std::to_string(i), {bytes.begin(), bytes.end()});
  }
  // Whether the swap falls into the opening is a matter of timing, so it is tried 20 times.
  for (int round = 0; round < 20; ++round) {
    std::atomic<int> turns = 0;
    std::atomic<bool> isOpened = false;
    std::thread other([&] {
      while (!isOpened) place(turns++ % 2);
    });
    while (turns < 2) std::this_thread::yield();
    Handle stream, photo;
    // A std::thread that is still joinable ends the program when it is destroyed, so nothing may
    // leave the round before the join below. That is why these checks are EXPECT.
    EXPECT_EQ(ZelCreateFileStreamA((folder.path() / "photo.or2").c_str(), kZelFileCreation_OpenExisting,
                                   kZelFileAccess_Read, &stream),
              kZelError_None);
    EXPECT_EQ(ZelCreateImageServer(stream, &photo), kZelError_None);
    EXPECT_EQ(Get<double>(photo, kZelPropertySaturation), 100);
    isOpened = true;
    other.join();
    int pictures = 0;
    for (const int shot : {0, 1}) {
      place(shot);
      Handle picture;
      // Each shot is put in place once and the photo is asked for its picture; a success adds 1. A
      // server that mixed both files would fit neither and leave the count at 0.
      pictures += ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {},
                                    {}, nullptr, &picture) == kZelError_None;
    }
    EXPECT_GT(pictures, 0) << "it is neither";
  }
}

// A longer text in front of the pictures moves them all.
TEST_F(SavedEdits, AreDevelopedThoughAnotherProgramHasMovedThePictures) {
  const auto text = [](const PhotoFile& file) { return std::string(file.bytes.begin(), file.bytes.end()); };
  const std::pair<const char*, std::function<std::string(const ShotOptions&)>> kinds[] = {
      {"photo.or2", [&](const ShotOptions& shot) { return text(Or2Photo(shot)); }},
      {"photo.or3", [&](const ShotOptions& shot) {
         Or3Options options;
         options.shot = shot;
         // Two frames, so that the second one can be chosen below and its place is put to the test
         // as well.
         options.frames = 2;
         return text(Or3Photo(options));
       }}};
  ShotOptions longer;
  longer.software = std::string(300, 'x');
  for (const auto& [name, write] : kinds) {
    SCOPED_TRACE(name);
    OpenedPhoto opened(write(longer), name), titled(write({}), name);
    // Both photos get the same edit but neither is committed, so the files differ only in the
    // length of the text and the pictures can be compared directly.
    ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(Set(titled.server, kZelPropertySaturation, 70.0), kZelError_None);
    // The file under the open photo is now the one with the shorter text. What was learnt from the
    // longer one no longer gives the right places, though the pictures are the same.
    opened.folder.Write(name, titled.folder.Read(name));
    const auto preview = [](const OpenedPhoto& photo) {
      Handle copy;
      EXPECT_EQ(ZelCreateMemoryStream(0, &copy), kZelError_None);
      EXPECT_EQ(ZelGetEmbeddedImage(photo.server, 0, copy), kZelError_None);
      const auto bytes = As<CZelMemoryStream>(ObjectOf(copy))->view().span();
      return Bytes(bytes.begin(), bytes.end());
    };
    EXPECT_EQ(preview(opened), preview(titled));
    // The second round chooses the other frame for photo.or3 alone. For photo.or2 no selection is
    // made, and the same picture is simply asked for again.
    for (const uint32_t frame : {0u, 1u}) {
      for (const OpenedPhoto* photo : {&opened, &titled})
        if (frame != 0 && name == std::string_view("photo.or3")) {
          ASSERT_EQ(Set(photo->server, kZelPropertyFrameSelection, std::array<uint32_t, 4>{2, 0, 1, frame}),
                    kZelError_None);
        }
      for (const auto& [source, work] : kReadings) {
        const auto develop = [source = source, work = work](const OpenedPhoto& photo) {
          Handle picture;
          EXPECT_EQ(ZelProcessImageEx(photo.server, source, work, kZelProcessLV_All, {}, {}, nullptr, &picture),
                    kZelError_None);
          // A decoded picture is a halfway stage. It is finished by a second call on the same
          // photo before it is compared, so the handing over between the two stages is covered
          // too.
          if (work != kZelProcessSequenceType_Decode) return Picture::Of(picture);
          Handle finished;
          EXPECT_EQ(ZelProcessImageWithImageEx(photo.server, picture, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                               {}, {}, nullptr, &finished),
                    kZelError_None);
          return Picture::Of(finished);
        };
        EXPECT_TRUE(AreSame(develop(opened), develop(titled))) << source << ", " << work << " of frame " << frame;
      }
    }
  }
}

// It can do so while one of them is read.
TEST_F(SavedEdits, AreDevelopedThoughAnotherProgramMovesThePictureMeanwhile) {
  const auto write = [](size_t profile) {  // in front of the picture
    const auto bytes = TiffPicture({.width = 400, .height = 300, .profile = Bytes(profile)}).bytes;
    return std::string(bytes.begin(), bytes.end());
  };
  struct Change {
    const OpenedPhoto& photo;
    std::string bytes;
    // The progress callback runs while a picture is being made, which is the one moment at which
    // the file must change for this test.
    static uint32_t Make(uint32_t, void* context, uint32_t*) {
      auto& [photo, bytes] = *static_cast<Change*>(context);
      // The exchange leaves the text empty, so the first call rewrites the file and later ones do
      // nothing.
      if (!bytes.empty()) photo.folder.Write("photo.tif", std::exchange(bytes, {}));
      return 0;
    }
  };
  for (const kZelImageSrc source : {kZelImageSrc_FullView, kZelImageSrc_Thumbnail}) {
    const OpenedPhoto still(write(9000), "photo.tif"), moved(write(9000), "photo.tif");
    // The profile in front of the picture shrinks from 9000 bytes to 10, so the pixels move
    // forward by close to 9000 bytes while they are being read.
    Change change{moved, write(10)};
    ASSERT_EQ(ZelSetProgressCallback(moved.server, Change::Make, 1, &change), kZelError_None);
    Handle pictures[2];
    for (const int i : {0, 1})
      ASSERT_EQ(ZelProcessImageEx((i == 0 ? still : moved).server, source, kZelProcessSequenceType_Normal,
                                  kZelProcessLV_All, {}, {}, nullptr, &pictures[i]),
                kZelError_None)
          << source;
    // An empty text proves that the callback was called and the file did change. Otherwise equal
    // pictures would say nothing.
    EXPECT_TRUE(change.bytes.empty());
    EXPECT_TRUE(AreSame(Picture::Of(pictures[0]), Picture::Of(pictures[1]))) << source;
  }
}

// Programs that write a TIFF file anew let its strips begin at even places, or at any.
TEST_F(SavedEdits, GoWithAPictureWhoseStripsAnotherProgramHasMoved) {
  const PhotoFile file = TiffPicture({.strips = 4, .profile = {}});
  const std::string own(file.bytes.begin(), file.bytes.end());
  const auto [start, size] = file.at("main");
  // Gives the 8 bytes in which the tag holds the places of two neighbouring strips. A strip is a
  // quarter of the picture, so the third and fourth begin at half and half + strip.
  const auto places = [strip = static_cast<uint32_t>(size / 4)](uint64_t first) {
    ByteWriter writer;
    writer.Put(static_cast<uint32_t>(first)).Put(static_cast<uint32_t>(first + strip));
    return std::string(writer.bytes().begin(), writer.bytes().end());
  };
  const uint64_t half = start + size / 2;
  // The second half of the picture is repeated at the end of the file, which is where the last two
  // strips are to be moved.
  std::string moved = own + own.substr(half, size / 2);
  // The two places are pointed to the copy and the old strips are filled with other bytes, so
  // reading from the remembered places gives a wrong picture. Both replacements keep the length,
  // so no other offset shifts.
  moved.replace(moved.find(places(half)), 8, places(own.size())).replace(half, size / 2, size / 2, '\1');

  OpenedPhoto opened(own, "photo.tif");
  ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
  opened.folder.Write("photo.tif", moved);
  EXPECT_TRUE(opened.Develop());
  EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  opened.Open("photo.tif");
  EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);

  std::string again = opened.folder.Read("photo.tif");  // behind the settings
  // The same two strips move once more, now behind the settings. The new place is worked out from
  // the length before the strips are appended, and the pixels come from the first version, as
  // their old place there is still intact.
  again.replace(again.find(places(own.size())), 8, places(again.size())).append(own, half, size / 2);
  opened.folder.Write("photo.tif", again);
  opened.Open("photo.tif");
  EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
}

// As the header tells it to hosts that share their photos.
TEST_F(SavedEdits, CanBeAddedToWhatAnotherProgramHasSaved) {
  Host host(PhotoNamed("Jpeg"));
  // The host reads the file before the other program saves, so what it knows is out of date from
  // then on.
  ASSERT_EQ(Get<double>(host.server(), kZelPropertyHueRotation), 0);
  Handle other, recipe;
  OpenAgain(host, &other);
  ASSERT_EQ(Set(other, kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(other), kZelError_None);

  ASSERT_EQ(Set(host.server(), kZelPropertyHueRotation, 10.0), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // The order matters: the unsaved hue is put aside in a recipe, the photo goes back to what is
  // saved by now, and the recipe is laid on top. Going back first would lose the hue.
  ASSERT_EQ(ZelGetMemoryRecipe(host.server(), recipe), kZelError_None);
  ASSERT_EQ(ZelRevertRecipeToLastSaved(host.server()), kZelError_None);
  // ZelSetRecipe adds the hue of 10 to the saturation of 70 that the other program saved, and the
  // next commit holds both.
  ASSERT_EQ(ZelSetRecipe(recipe, host.server()), kZelError_None);
  SaveAndReopen(host);
  EXPECT_EQ(Get<double>(host.server(), kZelPropertySaturation), 70);
  EXPECT_EQ(Get<double>(host.server(), kZelPropertyHueRotation), 10);
}

TEST_F(SavedEdits, AreReadOnceAnotherProgramHasSavedThem) {
  OpenedPhoto opened(PhotoNamed("Jpeg").bytes);
  ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  opened.Open();
  // The photo was opened anew and not yet asked for anything, so the read below is the first to
  // need the settings, and it has to wait out the 300 ms for them.
  const auto holder = HoldFor(300, opened.folder.path() / "photo.jpg");
  EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
}

// A program that shows a folder asks for many settings of each photo.
TEST_F(SavedEdits, AreWaitedForOnlyOnceWhileAnotherProgramKeepsTheFile) {
  OpenedPhoto opened(PhotoNamed("Jpeg").bytes);
  os::File holder;
  // Held by the test itself and not by a thread with a time limit, so waiting cannot help and each
  // read has to give up by itself.
  ASSERT_EQ(holder.Open(opened.folder.wide("photo.jpg"), os::FileAccess::Write, os::FileCreation::OpenExisting),
            os::kSystemError_None);
  double saturation = 0;
  const auto read = [&] {
    return ZelGetPropertyData(opened.server, kZelPropertySaturation, 0, sizeof saturation, &saturation);
  };
  EXPECT_EQ(read(), kZelError_FileNotRead);
  // The clock starts after the first failure. That read may take its full time, but the next one
  // must give up within 700 ms, or a list of many settings would pay the wait for each of them.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(read(), kZelError_FileNotRead);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(700));
  holder.Close();
  // Giving up quickly must not last: as soon as the file is free, the same server reads it.
  EXPECT_EQ(read(), kZelError_None);
}

// The other program may hold the photo a little longer.
TEST_F(SavedEdits, LeaveTheRatingThatAnotherProgramHasJustSaved) {
  const auto scene = std::ranges::find(ScenePhotos(), std::string_view("Heif"), &ScenePhoto::name);
  // Plays the other program: it puts the bytes into a folder of its own, saves a rating there and
  // hands back the resulting file.
  const auto rated = [&](const std::string& bytes, int32_t rating) {
    const OpenedPhoto photo(bytes, scene->fileName);
    EXPECT_EQ(Set(photo.server, kZelPropertyRating, rating), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(photo.server), kZelError_None);
    EXPECT_EQ(Get<int32_t>(photo.server, kZelPropertyRating), rating);
    return photo.folder.Read(scene->fileName);
  };
  const std::string before = rated(scene->write(), 3), after = rated(before, 5);
  for (const int held : {80, 150}) {
    SCOPED_TRACE(held);
    OpenedPhoto opened(before, scene->fileName);
    ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    // The photo was opened when the rating was 3, and the file now says 5. The commit brings a
    // saturation and must not carry the older rating back.
    opened.folder.Write(scene->fileName, after);
    {
      const auto holder = HoldFor(held, opened.folder.path() / scene->fileName);
      const ZelError error = ZelCommitRecipe(opened.server);
      // Whether the commit waits long enough for the file depends on timing, so both outcomes are
      // right. Any other error, or a lost rating later on, is not.
      EXPECT_TRUE(error == kZelError_None || error == kZelError_SharingViolation) << error;
    }
    // The holder has been joined at the end of the block above, so the file is free and this
    // commit must succeed even if the one before it already did.
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
    opened.Open(scene->fileName);
    EXPECT_EQ(Get<int32_t>(opened.server, kZelPropertyRating), 5);
    EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
  }
}

// The next shot gets the name of one that was moved away, or is written over it.
TEST_F(SavedEdits, StayOutOfAPhotoThatTookTheNameOfAnOpenOne) {
  for (const char* name : {"Jpeg", "Heif", "Or2", "Or3"}) {
    SCOPED_TRACE(name);
    const auto scene = std::ranges::find(ScenePhotos(), std::string_view(name), &ScenePhoto::name);
    const std::string own = scene->write();
    std::string next = own;  // the second half of these files is nothing but the picture
    // One bit changes in each tenth byte of the second half, without the last 100 bytes. Length,
    // header and end stay equal, so the two shots can be told apart by their picture data alone.
    for (size_t i = next.size() / 2; i < next.size() - 100; i += 10) next[i] ^= 1;
    OpenedPhoto opened(own, scene->fileName);
    // Some systems count the time of files in steps of some milliseconds.
    std::filesystem::last_write_time(opened.folder.path() / scene->fileName,
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    // Reading now fixes which picture this photo is. The time of the file was set back by an hour,
    // so the overwriting that follows is sure to give it a different one.
    ASSERT_EQ(Get<double>(opened.server, kZelPropertySaturation), 100);
    opened.folder.Write(scene->fileName, next);
    for (const auto& [source, work] : kReadings) {
      Handle picture;
      EXPECT_EQ(ZelProcessImageEx(opened.server, source, work, kZelProcessLV_All, {}, {}, nullptr, &picture),
                kZelError_NotAnImage);
    }
    ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    // The edit is kept by the open photo but not written, as the file under this name now belongs
    // to another shot.
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_ImageFileNotOpened);
    for (const int held : {80, 200}) {
      const auto holder = HoldFor(held, opened.folder.path() / scene->fileName);
      // The code may differ with how long the file is held, so any error will do. What counts is
      // that no commit reports success and that the file below is unchanged.
      EXPECT_NE(ZelCommitRecipe(opened.server), kZelError_None) << "held for " << held << " ms";
    }
    EXPECT_EQ(opened.folder.Read(scene->fileName), next);

    // Its own picture comes back, with what another program has written in front of it.
    std::string commented = own;
    // A JPEG begins with a two-byte marker, so the comment goes in at place 2. It takes 6 bytes:
    // the marker FF FE, the length 4, which counts its own two bytes, and the text Hi.
    if (scene->fileName == std::string_view("photo.jpg")) commented.insert(2, std::string("\xFF\xFE\0\x04Hi", 6));
    opened.folder.Write(scene->fileName, commented);
    EXPECT_TRUE(opened.Develop());
    // The saturation set before the refusals is still waiting and is written now, without being
    // set again.
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
    opened.Open(scene->fileName);
    EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
  }
}

TEST_F(SavedEdits, StayOutOfThePhotoThatTookTheNameWhereverTheyAreStored) {
  const TemporaryFolder store;
  ASSERT_EQ(ZelSetSystemTemporaryPath(store.wide("").c_str()), kZelError_None);
  for (const uint32_t mode : {0u, 1u}) {
    SCOPED_TRACE(mode);
    EXPECT_EQ(ZelSetSystemRecipeCommitMode(mode), kZelError_None);
    OpenedPhoto opened(PhotoNamed("Jpeg").bytes);
    EXPECT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    // Even the kind of file changes under the name. The commit must be refused in mode 1 too,
    // where it would not touch the photo but would store settings that the newcomer then finds.
    opened.folder.Write("photo.jpg", PhotoNamed("Or2").bytes);
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_ImageFileNotOpened);
    opened.Open();
    EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 100);
  }
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // it outlasts the library
}

// Settings that are stored in the folder need no card.
TEST_F(SavedEdits, ReachTheFolderThoughTheCardWasTakenOut) {
  const TemporaryFolder store;
  ASSERT_EQ(ZelSetSystemTemporaryPath(store.wide("").c_str()), kZelError_None);
  ASSERT_EQ(ZelSetSystemRecipeCommitMode(1), kZelError_None);
  {
    const std::string& bytes = PhotoNamed("Jpeg").bytes;
    OpenedPhoto opened(bytes);
    EXPECT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    // The photo is removed before anything is saved. A commit that had to open it again would fail
    // here, although its settings go elsewhere.
    std::filesystem::remove(opened.folder.path() / "photo.jpg");
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
    // The same bytes under the same name must find the stored settings again.
    opened.folder.Write("photo.jpg", bytes);
    opened.Open();
    EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
  }
  EXPECT_EQ(ZelSetSystemRecipeCommitMode(0), kZelError_None);  // it outlasts the library
}

// A network folder comes back, and so does a name that the next shot has taken for a moment.
TEST_F(SavedEdits, AreKnownWhileTheFileIsAway) {
  for (const char* name : {"Jpeg", "Heif", "Or3"}) {
    const auto scene = std::ranges::find(ScenePhotos(), std::string_view(name), &ScenePhoto::name);
    const std::string own = scene->write();
    std::string next = own;
    // The same small change as for a shot that takes over a name: the length, the first half and
    // the last 100 bytes are those of the photo's own file.
    for (size_t i = next.size() / 2; i < next.size() - 100; i += 10) next[i] ^= 1;
    for (const bool replaced : {false, true})
      for (const bool rates : {true, false}) {
        SCOPED_TRACE(testing::Message() << name << (replaced ? ", replaced" : "")
                                        << (rates ? ", rated" : ", reverted"));
        OpenedPhoto opened(own, scene->fileName);
        const auto path = opened.folder.path() / scene->fileName, away = opened.folder.path() / "away";
        ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
        ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
        opened.Open(scene->fileName);
        ASSERT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);

        std::filesystem::rename(path, away);
        // The photo's own file waits under the name away in both cases; here its name is taken by
        // the other shot as well, which changes the error that the commit below has to give.
        if (replaced) opened.folder.Write(scene->fileName, next);
        if (rates) {
          ASSERT_EQ(Set(opened.server, kZelPropertyRating, 3), kZelError_None);
          EXPECT_EQ(ZelCommitRecipe(opened.server), replaced ? kZelError_ImageFileNotOpened : kZelError_FileNotFound);
        } else {
          EXPECT_EQ(ZelRevertRecipeToLastSaved(opened.server), kZelError_None);
        }
        // Neither a failed commit nor going back to the last saved state may forget the 70, though
        // the file it came from cannot be read at this moment.
        EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);

        // The renaming also replaces the other shot where there is one, so the photo's own file is
        // back in either case.
        std::filesystem::rename(away, path);
        // A new value gives the commit something to write. If the photo had lost the 70 meanwhile,
        // this save would drop it from the file too, which the reading after the reopening shows.
        ASSERT_EQ(Set(opened.server, kZelPropertyHueRotation, 5.0), kZelError_None);
        EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
        opened.Open(scene->fileName);
        EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
      }
  }
}

TEST_F(SavedEdits, CountAgainWhenTheHostDropsWhatItDidWhileTheFileWasAway) {
  OpenedPhoto opened(PhotoNamed("Or3").bytes, "photo.or3");
  const auto path = opened.folder.path() / "photo.or3", away = opened.folder.path() / "away";
  ASSERT_EQ(Set(opened.server, kZelPropertySharpnessStrength, 7.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  opened.Open("photo.or3");
  std::filesystem::rename(path, away);
  ASSERT_EQ(ZelRevertRecipeItemToCaptured(opened.server, kZelPropertySharpnessStrength), kZelError_None);
  // Replacing by no recipe drops what was changed but not saved, and that includes the taking back
  // one line above. With the file in place again, the stored 7 must count.
  ASSERT_EQ(ZelReplaceRecipe(nullptr, opened.server), kZelError_None);
  std::filesystem::rename(away, path);
  EXPECT_EQ(Get<double>(opened.server, kZelPropertySharpnessStrength), 7);
}

TEST_F(SavedEdits, OfALookGoBackTogetherAlsoWhileTheFileIsAway) {
  // In each pair both values are changed but the second alone is taken back, and the first has to
  // follow it, since they belong to the same look.
  for (const auto& [changed, setBack] : {std::pair{kZelPropertyLooksetColor1, kZelPropertyLooksetContrast},
                                         {kZelPropertySharpnessFineness, kZelPropertySharpnessStrength}})
    for (const uint32_t keptApart : {0u, 1u})
      for (const bool isAway : {false, true}) {
        SCOPED_TRACE(testing::Message() << std::hex << changed << ", " << keptApart << isAway);
        // Set before the photos are opened, and varied because values that are kept apart for each
        // lookset may not take another road when they go back.
        ASSERT_EQ(ZelSetSettingsPerLookset(keptApart), kZelError_None);
        const OpenedPhoto opened(PhotoNamed("Or3").bytes, "photo.or3"), untouched(PhotoNamed("Or3").bytes, "photo.or3");
        const auto path = opened.folder.path() / "photo.or3", away = opened.folder.path() / "away";
        if (isAway) std::filesystem::rename(path, away);
        for (const ZelPropertyID id : {changed, setBack}) ASSERT_EQ(Set(opened.server, id, 4.0), kZelError_None);
        ASSERT_EQ(ZelRevertRecipeItemToCaptured(opened.server, setBack), kZelError_None);
        if (isAway) std::filesystem::rename(away, path);
        // The measure is a second photo with the same bytes that was not edited, so no starting
        // value has to be written down here.
        for (const ZelPropertyID id : {changed, setBack})
          EXPECT_EQ(Get<double>(opened.server, id), Get<double>(untouched.server, id));
      }
  EXPECT_EQ(ZelSetSettingsPerLookset(0), kZelError_None);  // it outlasts the library
}

TEST_F(SavedEdits, OfALookEndAsLastWrittenAlsoWhileTheFileIsAway) {
  const OpenedPhoto opened(PhotoNamed("Or3").bytes, "photo.or3");
  const auto path = opened.folder.path() / "photo.or3", away = opened.folder.path() / "away";
  std::filesystem::rename(path, away);
  // All three settings are made before the file can be read. Choosing the look between them could
  // undo the contrast, so they have to be kept in their order: 1, then the look, then 2, which
  // wins.
  ASSERT_EQ(Set(opened.server, kZelPropertyLooksetContrast, 1.0), kZelError_None);
  ASSERT_EQ(Set(opened.server, kZelPropertyLooksetID, kZelLookset_AsShot), kZelError_None);
  ASSERT_EQ(Set(opened.server, kZelPropertyLooksetContrast, 2.0), kZelError_None);
  std::filesystem::rename(away, path);
  EXPECT_EQ(Get<double>(opened.server, kZelPropertyLooksetContrast), 2);
}

TEST_F(SavedEdits, CountBehindTheLimitedModeThoughTheFileWasAwayAtItsEnd) {
  const auto ofSystem = [](ZelHandle, uint32_t on) {
    return ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof on, &on);
  };
  const auto ofPhoto = [](ZelHandle photo, uint32_t on) { return Set(photo, kZelPropertyImageLimitedMode, on); };
  // The plus turns a lambda without captures into a plain function pointer. This gives both the
  // same type for the list, and lets the line below tell by comparison which one it has. For that
  // the first takes a handle that it does not use.
  for (ZelError (*limit)(ZelHandle, uint32_t) : {+ofSystem, +ofPhoto}) {
    SCOPED_TRACE(limit == +ofSystem ? "of the system" : "of the photo");
    OpenedPhoto opened(PhotoNamed("Or3").bytes, "photo.or3");
    const auto path = opened.folder.path() / "photo.or3", away = opened.folder.path() / "away";
    ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
    opened.Open("photo.or3");
    // The photo is read once with the limit on, so the return to full settings has to happen
    // later, at a time when the file cannot be read.
    ASSERT_EQ(limit(opened.server, 1), kZelError_None);
    (void)Get<double>(opened.server, kZelPropertySaturation);

    std::filesystem::rename(path, away);
    ASSERT_EQ(limit(opened.server, 0), kZelError_None);
    (void)Get<double>(opened.server, kZelPropertySaturation);
    std::filesystem::rename(away, path);
    // The new hue forces a real save. It must be written beside the 70 and not in place of it,
    // even though the limited mode ended while the file was away.
    ASSERT_EQ(Set(opened.server, kZelPropertyHueRotation, 5.0), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
    opened.Open("photo.or3");
    EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
  }
}

TEST_F(SavedEdits, StayWhereTheLimitedModeIsSwitchedOffAgainWhileTheFileIsAway) {
  OpenedPhoto opened(PhotoNamed("Or2").bytes, "photo.or2");
  const auto path = opened.folder.path() / "photo.or2", away = opened.folder.path() / "away";
  ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 50.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  opened.Open("photo.or2");
  ASSERT_EQ(Get<double>(opened.server, kZelPropertySaturation), 50);
  std::filesystem::rename(path, away);
  // The mode was not on, so switching it off changes nothing. It must not make the photo let go of
  // settings that it could not read again now.
  EXPECT_EQ(Set(opened.server, kZelPropertyImageLimitedMode, 0u), kZelError_None);
  EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 50);
}

// Whoever writes the photo would write over them. Some programs give a copy its full length first.
TEST_F(SavedEdits, WaitUntilAPhotoIsWritten) {
  std::minstd_rand grain;
  Bytes pixels(3 * 64 * 48);
  // Noise compresses badly, so the picture data is long and a cut at half or nine tenths of the
  // file falls into it. The low bits of the generator are shifted out before a byte is taken.
  for (uint8_t& sample : pixels) sample = static_cast<uint8_t>(grain() >> 8);
  const Bytes jpeg = CompressJpeg(pixels, 64, 48, {.quality = 98});
  const std::pair<const char*, std::string> photos[] = {{"photo.jpg", {jpeg.begin(), jpeg.end()}},
                                                        {"photo.or2", PhotoNamed("Or2").bytes}};
  for (const auto& [name, whole] : photos)
    for (const double share : {0.5, 0.9})
      for (const bool fullLength : {false, true}) {
        SCOPED_TRACE(testing::Message() << name << ' ' << share << fullLength);
        std::string half = whole.substr(0, static_cast<size_t>(share * static_cast<double>(whole.size())));
        // Fills up with zeros to the final length, so the size of the file no longer tells that
        // something is missing.
        if (fullLength) half.resize(whole.size());
        OpenedPhoto opened(half, name);
        ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
        ZelError error = kZelError_None;
        EXPECT_FALSE(opened.Develop({}, nullptr, &error));
        EXPECT_NE(error, kZelError_None);
        // Nothing may be added to an unfinished file, and the bytes are compared afterwards. The
        // edit waits in the open photo and is saved below, once the whole file is there.
        EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_ImageFileNotOpened);
        EXPECT_EQ(opened.folder.Read(name), half);
        opened.folder.Write(name, whole);
        EXPECT_TRUE(opened.Develop());
        EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
        opened.Open(name);
        EXPECT_EQ(Get<double>(opened.server, kZelPropertySaturation), 70);
      }

  // The picture itself is there, but not yet all of the preview that the camera puts behind it.
  const std::string half = photos[0].second + photos[0].second.substr(0, jpeg.size() / 2);
  const OpenedPhoto opened(half);
  ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
  EXPECT_TRUE(opened.Develop());
  EXPECT_EQ(ZelCommitRecipe(opened.server), kZelError_ImageFileNotOpened);
}

TEST_F(SavedEdits, CountBehindTheLimitedModeOfTheSystem) {
  const auto limit = [](uint32_t on) {
    return ZelSetSystemPropertyData(kZelPropertySystemLimitedMode, 0, sizeof on, &on);
  };
  for (const char* name : {"Or2", "Or3", "Jpeg"}) {
    SCOPED_TRACE(name);
    Host host(PhotoNamed(name));
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    Handle readMeanwhile;
    // This second server is not asked for anything until the limit is on, so its first reading of
    // the file happens in limited mode.
    OpenAgain(host, &readMeanwhile);
    ASSERT_EQ(limit(1), kZelError_None);
    EXPECT_EQ(Get<double>(readMeanwhile, kZelPropertySaturation), 100);
    ASSERT_EQ(limit(0), kZelError_None);
    // The 100 shown under the limit must not have replaced the saved 70, which has to come back by
    // itself without reopening the photo.
    EXPECT_EQ(Get<double>(readMeanwhile, kZelPropertySaturation), 70);
  }

  // HDR mode is among them, and takes its colours along when it ends.
  Host host(PhotoNamed("Or3OfNewestCamera"));
  // The saturation of 0 is set within HDR mode and saved with it. After the limit it must still be
  // tied to the mode, so that ending the mode brings back 100.
  ASSERT_EQ(Set(host.server(), kZelPropertyHDRMode, 1u), kZelError_None);
  ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 0.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
  Handle photo;
  OpenAgain(host, &photo);
  ASSERT_EQ(limit(1), kZelError_None);
  (void)Get<double>(photo, kZelPropertySaturation);
  ASSERT_EQ(limit(0), kZelError_None);
  EXPECT_EQ(Get<double>(photo, kZelPropertySaturation), 0);
  ASSERT_EQ(Set(photo, kZelPropertyHDRMode, 0u), kZelError_None);
  EXPECT_EQ(Get<double>(photo, kZelPropertySaturation), 100);

  // So is the shot setting, which keeps the full RAW size.
  Host shot(PhotoNamed("Or3OfNewestCamera"));
  ASSERT_EQ(Set(shot.server(), kZelPropertyShotSetting, 1u), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(shot.server()), kZelError_None);
  OpenAgain(shot, &photo);
  ASSERT_EQ(limit(1), kZelError_None);
  (void)Get<double>(photo, kZelPropertySaturation);
  ASSERT_EQ(limit(0), kZelError_None);
  EXPECT_EQ(Get<uint32_t>(photo, kZelPropertyShotSetting), 1u);
  uint32_t size = 0;
  // The refusal shows that the shot setting is in force again with what it brings along, and not
  // just that its value can be read.
  EXPECT_EQ(ZelGetPropertyData(photo, kZelPropertyRawSizeCode, 0, sizeof size, &size), kZelError_NotSupported);
}

TEST_F(SavedEdits, ReachAPhotoThatGetsTheCachesOfAnother) {
  // Each of these is done to the first photo and left unsaved. The first does nothing and shows
  // that handing over the caches works at all.
  const std::pair<const char*, std::function<ZelError(ZelHandle)>> unsaved[] = {
      {"nothing", [](ZelHandle) { return kZelError_None; }},
      {"taken back", ZelRevertRecipeToCaptured},
      {"another size", [](ZelHandle photo) { return Set(photo, kZelPropertyRawSizeCode, 3u); }},
      {"limited mode", [](ZelHandle photo) { return Set(photo, kZelPropertyImageLimitedMode, 1u); }}};
  for (const auto& [name, change] : unsaved) {
    SCOPED_TRACE(name);
    Host host(PhotoNamed("RetouchedOr3"));
    ASSERT_EQ(Set(host.server(), kZelPropertySaturation, 70.0), kZelError_None);
    SaveAndReopen(host);
    const Picture saved = host.Develop();
    ASSERT_EQ(change(host.server()), kZelError_None);
    // Developing after the change fills the caches with a picture that does not match the saved
    // settings, which is just what the other photo must not take over.
    ASSERT_TRUE(host.Develop());

    Handle other, image;
    OpenAgain(host, &other);
    ASSERT_EQ(ZelCopyCacheData(host.server(), other), kZelError_None);
    ASSERT_EQ(ZelProcessImageEx(other, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                                nullptr, &image),
              kZelError_None);
    // The second photo knows nothing of the unsaved change, so its picture must be the one
    // developed from the saved file.
    EXPECT_TRUE(AreSame(Picture::Of(image), saved));
  }
}

TEST_F(SavedEdits, StayKnownToAPhotoThatGetsTheCachesOfOneThatCannotReadThem) {
  OpenedPhoto opened(PhotoNamed("Or3").bytes, "photo.or3");
  ASSERT_EQ(Set(opened.server, kZelPropertySaturation, 70.0), kZelError_None);
  ASSERT_EQ(ZelCommitRecipe(opened.server), kZelError_None);
  Handle stream, other;
  ASSERT_EQ(ZelCreateFileStream(opened.folder.wide("photo.or3").c_str(), kZelFileCreation_OpenExisting,
                                kZelFileAccess_Read, &stream),
            kZelError_None);
  ASSERT_EQ(ZelCreateImageServer(stream, &other), kZelError_None);
  // The second photo reads its settings while the file is still free, so it knows more than the
  // first one will be able to pass on.
  ASSERT_EQ(Get<double>(other, kZelPropertySaturation), 70);

  os::File writer;
  ASSERT_EQ(writer.Open(opened.folder.wide("photo.or3"), os::FileAccess::Write, os::FileCreation::OpenExisting),
            os::kSystemError_None);
  // The first photo lets go of what it knows and cannot read the file again, as the writer keeps
  // it open. Copying its caches must then not take the 70 away from the second.
  ASSERT_EQ(ZelRevertRecipeToLastSaved(opened.server), kZelError_None);
  ASSERT_EQ(ZelCopyCacheData(opened.server, other), kZelError_None);
  EXPECT_EQ(Get<double>(other, kZelPropertySaturation), 70);
}

}  // namespace
}  // namespace zel::test::laws
