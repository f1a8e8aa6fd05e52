#include "os/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "tests/support/temporary_folder.h"

using namespace zel::os;

// A file server takes a lease on what its clients use, and gives it back when another program asks for the file.
TEST(File, OpensWhatAFileServerKeepsForItsClients) {
  const TemporaryFolder folder;
  folder.Write("photo", "bytes");
  int ready[2];
  ASSERT_EQ(::pipe(ready), 0);
  const pid_t server = fork();
  if (server == 0) {
    sigset_t asked;
    sigemptyset(&asked);
    sigaddset(&asked, SIGIO);
    sigprocmask(SIG_BLOCK, &asked, nullptr);
    const int file = ::open((folder.path() / "photo").c_str(), O_RDWR);
    const char hasLease = ::fcntl(file, F_SETLEASE, F_WRLCK) == 0;
    if (::write(ready[1], &hasLease, 1) != 1 || !hasLease) _exit(1);
    int signal = 0;
    sigwait(&asked, &signal);
    _exit(0);  // which gives the lease back
  }
  char hasLease = 0;
  ASSERT_EQ(::read(ready[0], &hasLease, 1), 1);
  const SystemError error =
      hasLease ? File().Open(folder.wide("photo"), FileAccess::Read, FileCreation::OpenExisting) : kSystemError_None;
  ASSERT_EQ(waitpid(server, nullptr, 0), server);
  ::close(ready[0]);
  ::close(ready[1]);
  EXPECT_EQ(error, kSystemError_None);
  if (!hasLease) GTEST_SKIP() << "this file system has no leases";
}

// Two programs that each develop a photo and save its settings would else write both at once, and one that opens the
// photo could find no settings or half of them.
TEST(File, WritersBesideReadersWaitForEachOtherAndForWhoReadsWhatTheyWrite) {
  const TemporaryFolder folder;
  folder.Write("photo", "bytes");
  const auto open = [&](File& file, FileAccess access, FileSharing sharing = FileSharing::Usual) {
    return file.Open(folder.wide("photo"), access, FileCreation::OpenExisting, sharing);
  };
  File reader;
  ASSERT_EQ(open(reader, FileAccess::Read), kSystemError_None);
  using Way = std::pair<FileAccess, FileSharing>;
  const Way writes{FileAccess::ReadWrite, FileSharing::WritesBesideReaders};
  const Way reads{FileAccess::Read, FileSharing::ReadsWhatTheyWrite};
  for (const auto& [one, other] : {std::pair{writes, writes}, {writes, reads}, {reads, writes}}) {
    File first, second;
    ASSERT_EQ(open(first, one.first, one.second), kSystemError_None);
    std::atomic<bool> done = false;
    std::thread works([&] {
      ::usleep(20000);
      done = true;
      first.Close();
    });
    EXPECT_EQ(open(second, other.first, other.second), kSystemError_None);
    EXPECT_TRUE(done);
    works.join();
  }
}
