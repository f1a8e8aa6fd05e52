/*
 * Saves over files in a temporary folder and checks what is left there afterwards. Begin names the
 * file to replace, path() is where the new bytes go, and Commit puts them in its place. Several
 * tests write nothing between the two calls, so a photo that reads as empty instead of "old"
 * proves that the replacement took place. Child processes stand for other users and for programs
 * that end halfway. Where the file system lacks a feature, the test skips or leaves out that
 * check.
 */
#include "os/replacement.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <thread>

#include "os/text.h"
#include "tests/support/temporary_folder.h"

using namespace zel::os;

// A second user saves the photo of the first. Group, mode and tags must survive although the
// replacement is made by somebody else.
TEST(Replacement, KeepsWhatElseBelongsToAFile) {
  const TemporaryFolder folder;
  folder.Write("photo", "old");
  const std::string path = (folder.path() / "photo").string();
  ASSERT_EQ(::chmod(path.c_str(), 0660), 0);
  const bool hasTags = ::setxattr(path.c_str(), "user.xdg.tags", "summer", 6, 0) == 0;
  const bool isRoot = ::geteuid() == 0;
  // Only root can give files away and become another user. Without root the child saves as the
  // same user, and the check of the group is left out.
  if (isRoot) {
    ASSERT_EQ(::chown(path.c_str(), 1234, 1235), 0);
    // User 1236 has to create the replacement in this folder.
    ASSERT_EQ(::chmod(folder.path().c_str(), 0777), 0);
  }
  const pid_t colleague = fork();
  if (colleague == 0) {
    const gid_t groups[] = {1235};
    // The user comes last, since without root's rights the groups could no longer be set. Group
    // 1235 is only an additional one here: a new file would normally belong to 1236, so the save
    // has to hand it to 1235 itself.
    if (isRoot && (::setgroups(1, groups) != 0 || ::setgid(1236) != 0 || ::setuid(1236) != 0)) _exit(1);
    ReplacementFile file;
    // 1 means that the child could not change its user, 2 that the save failed. _exit leaves the
    // destructors of the copied process out, so the child does not clean up the parent's folder.
    _exit(file.Begin(folder.wide("photo")) == kSystemError_None && file.Commit() == kSystemError_None ? 0 : 2);
  }
  int status = -1;
  ASSERT_EQ(waitpid(colleague, &status, 0), colleague);
  ASSERT_EQ(status, 0);
  EXPECT_EQ(folder.Read("photo"), "");
  struct stat now;
  ASSERT_EQ(::stat(path.c_str(), &now), 0);
  EXPECT_EQ(now.st_mode & 07777, 0660u);
  // The owner is not compared: user 1236 has no right to give a file to 1234.
  EXPECT_TRUE(!isRoot || now.st_gid == 1235);
  char tags[16];
  EXPECT_TRUE(!hasTags || ::getxattr(path.c_str(), "user.xdg.tags", tags, sizeof tags) == 6);
}

// As the system stores it: who may do what, somebody by name too.
struct AccessList {
  struct Entry {
    uint16_t whom, rights;
    uint32_t id;
    friend bool operator==(const Entry&, const Entry&) = default;
  };
  uint32_t version = 2;
  // Ordered by `whom`, as the system demands. Rights are 4 for reading and 2 for writing, and ~0U
  // stands where an entry has no id. With the version this makes 4 + 5 * 8 = 44 bytes without
  // gaps, so the struct can be passed as it is.
  Entry owner{1, 6, ~0U}, user{2, 6, 1234}, group{4, 4, ~0U}, most{16, 6, ~0U}, others{32, 0, ~0U};
  friend bool operator==(const AccessList&, const AccessList&) = default;
};

TEST(Replacement, KeepsTheAccessListOfAFile) {
  const TemporaryFolder folder;
  folder.Write("photo", "old");
  const std::string path = (folder.path() / "photo").string();
  const AccessList list;
  const bool isSet = ::setxattr(path.c_str(), "system.posix_acl_access", &list, sizeof list, 0) == 0;
  if (!isSet && errno == EOPNOTSUPP) GTEST_SKIP() << "this file system has no access lists";
  ASSERT_TRUE(isSet);
  ReplacementFile file;
  ASSERT_EQ(file.Begin(folder.wide("photo")), kSystemError_None);
  ASSERT_EQ(file.Commit(), kSystemError_None);
  EXPECT_EQ(folder.Read("photo"), "");
  // The defaults are the expected list, so a read that fails would compare equal if the version
  // did not start out wrong.
  AccessList now{.version = 0};
  EXPECT_EQ(::getxattr(path.c_str(), "system.posix_acl_access", &now, sizeof now), ssize_t{sizeof now});
  EXPECT_TRUE(now == list);
}

// Somebody saves thousands of photos before the program ends.
TEST(Replacement, LeavesNoDescriptorOpen) {
  const TemporaryFolder folder;
  // Listing the folder takes a descriptor too, but it is in both counts and cancels out.
  const auto open = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };
  const auto before = open();
  for (int saves = 0; saves < 2; ++saves) {  // of a new file, and in the place of an old one
    ReplacementFile file;
    ASSERT_EQ(file.Begin(folder.wide("photo")), kSystemError_None);
    ASSERT_EQ(file.Commit(), kSystemError_None);
  }
  EXPECT_EQ(open(), before);
}

// Shared folders of teams have an access list for new files.
TEST(Replacement, LeavesTheAccessListOfTheFolderOut) {
  const TemporaryFolder folder;
  folder.Write("photo", "old");
  const std::string path = (folder.path() / "photo").string();
  ASSERT_EQ(::chmod(path.c_str(), 0660), 0);
  const AccessList list;
  // Files created in the folder inherit this list. The replacement is such a file, while the photo
  // was there before and has none.
  const bool isSet = ::setxattr(folder.path().c_str(), "system.posix_acl_default", &list, sizeof list, 0) == 0;
  if (!isSet && errno == EOPNOTSUPP) GTEST_SKIP() << "this file system has no access lists";
  ASSERT_TRUE(isSet);
  ReplacementFile file;
  ASSERT_EQ(file.Begin(folder.wide("photo")), kSystemError_None);
  ASSERT_EQ(file.Commit(), kSystemError_None);
  // With a size of 0 the call only asks for the length, so -1 means that there is no list, not
  // that the buffer is too small.
  EXPECT_EQ(::getxattr(path.c_str(), "system.posix_acl_access", nullptr, 0), -1);
  struct stat now;
  ASSERT_EQ(::stat(path.c_str(), &now), 0);
  EXPECT_EQ(now.st_mode & 07777, 0660u);
}

TEST(Replacement, LeavesNothingInTheFolderWhenTheProcessIsKilled) {
  const TemporaryFolder folder;
  folder.Write("photo", "old");
  const int nameless = ::open(folder.path().c_str(), O_TMPFILE | O_WRONLY, 0600);
  if (nameless < 0) GTEST_SKIP() << "this file system has no files without a name";
  ::close(nameless);
  // One name that exists and one that does not: neither may show a trace of the unfinished save.
  for (const char* name : {"photo", "new"}) {
    const pid_t killed = fork();
    if (killed == 0) {
      ReplacementFile file;
      File written;
      size_t done = 0;
      const bool began = file.Begin(folder.wide(name)) == kSystemError_None &&
                         written.Open(file.path(), FileAccess::Write, FileCreation::CreateAlways) == kSystemError_None;
      // Ends without Commit and without destructors, as a killed process does, so nothing gets a
      // chance to tidy up.
      _exit(began && written.WriteAt(0, "half", 4, done) ? 0 : 1);
    }
    int status = -1;
    ASSERT_EQ(waitpid(killed, &status, 0), killed);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(folder.Read("photo"), "old");
  size_t files = 0;
  for ([[maybe_unused]] const auto& file : std::filesystem::directory_iterator(folder.path())) ++files;
  EXPECT_EQ(files, 1u);
}

// A program that shows the folder reads every file now and then.
TEST(Replacement, WaitsForReadersAndLetsThemIn) {
  const TemporaryFolder folder;
  folder.Write("photo", "old");
  const auto open = [&](File& file, FileAccess access) {
    return file.Open(folder.wide("photo"), access, FileCreation::OpenExisting);
  };
  File reader, writer;
  ASSERT_EQ(open(reader, FileAccess::Read), kSystemError_None);
  // Begin has to wait until this thread closes the reader.
  std::thread leaves([&] {
    ::usleep(20000);
    reader.Close();
  });
  ReplacementFile file;
  EXPECT_EQ(file.Begin(folder.wide("photo")), kSystemError_None);
  // Joined before `reader` is opened again, or two threads would use the same object.
  leaves.join();
  EXPECT_EQ(open(reader, FileAccess::Read), kSystemError_None);
  // Between Begin and Commit others may read the old photo but not write it. The reader stays
  // open, and Commit must succeed all the same.
  EXPECT_EQ(open(writer, FileAccess::Write), kSystemError_SharingViolation);
  EXPECT_EQ(file.Commit(), kSystemError_None);
  EXPECT_EQ(folder.Read("photo"), "");
}

TEST(Replacement, WritesAnOpenFileThatIsNamedByItsDescriptor) {
  const TemporaryFolder folder;
  folder.Write("old", "older and longer");
  const std::string old = (folder.path() / "old").string();
  // A memory file has no place in a folder where another could be put, so the open file itself
  // must be written. The other one starts with 16 bytes, which shows whether the rest is cut off.
  for (const int descriptor : {::memfd_create("picture", 0), ::open(old.c_str(), O_RDWR)}) {
    ASSERT_GE(descriptor, 0);
    ReplacementFile file;
    ASSERT_EQ(file.Begin(WideFromBytes("/dev/fd/" + std::to_string(descriptor))), kSystemError_None);
    {
      // In a block of its own, so that the file is closed before Commit.
      File written;
      size_t done = 0;
      ASSERT_EQ(written.Open(file.path(), FileAccess::Write, FileCreation::OpenExisting), kSystemError_None);
      EXPECT_TRUE(written.WriteAt(0, "new", 3, done));
    }
    EXPECT_EQ(file.Commit(), kSystemError_None);
    char bytes[8];
    // Read through the first descriptor, which would still show the old bytes if a new file had
    // taken the name.
    EXPECT_EQ(::pread(descriptor, bytes, sizeof bytes, 0), 3);
    ::close(descriptor);
  }
  EXPECT_EQ(folder.Read("old"), "new");
}
