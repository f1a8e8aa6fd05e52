/*
 * Checks reading, writing, seeking and copying on memory streams and file streams, with real files
 * in a temporary folder. The rule behind many of the file tests is that a closed file stream opens
 * its file for a single operation and closes it again, so its position lasts only while Open or an
 * OpenScope holds it. The helpers at the top turn calls with output pointers into values and
 * record any error as a test failure. Other tests cover sharing between streams, bytes that were
 * read ahead, and large reads.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <numeric>

#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "tests/support/temporary_folder.h"

using Origin = CZelStream::Origin;
using Access = CZelFileStream::Access;
using Creation = CZelFileStream::Creation;

namespace {

// A linear congruential generator with a fixed start, so each run gets the same bytes. The state
// wraps at 32 bits, and the top byte is used because the low bits of such a generator repeat after
// short periods. The first byte is 1015568748 >> 24 = 60.
std::string RandomBytes(size_t count) {
  std::string bytes(count, '\0');
  uint32_t state = 1;
  for (char& byte : bytes) byte = static_cast<char>((state = state * 1664525 + 1013904223) >> 24);
  return bytes;
}

// Returns what was really read, which may be less than asked for. Reaching the end has to answer
// without an error here, or the expectation fails.
std::string ReadText(CZelStream& stream, uint64_t count) {
  std::string text(count, '\0');
  uint64_t read = 0;
  EXPECT_EQ(stream.ReadData(count, text.data(), &read), kZelError_None);
  return text.substr(0, read);
}

uint64_t LengthOf(CZelStream& stream) {
  uint64_t length = 0;
  EXPECT_EQ(stream.GetLength(&length), kZelError_None);
  return length;
}

uint64_t PositionOf(CZelStream& stream) {
  uint64_t position = 0;
  EXPECT_EQ(stream.GetPosition(&position), kZelError_None);
  return position;
}

}  // namespace

TEST(MemoryStream, GrowsWhenItOwnsItsBytesAndNeverBeyondACallersBuffer) {
  CZelMemoryStream own(8);
  EXPECT_EQ(ReadText(own, 8), std::string(8, '\0'));
  // The read before moved the position to 8. Writing 10 bytes from 5 on ends at 15, which becomes
  // the new length.
  EXPECT_EQ(own.Seek(5, Origin::Begin), kZelError_None);
  EXPECT_EQ(own.WriteData(10, "0123456789", nullptr), kZelError_None);
  EXPECT_EQ(LengthOf(own), 15u);

  // The ninth byte is the terminator for the string comparison; the stream is told of eight.
  char buffer[9] = "abcdefgh";
  CZelMemoryStream callers(8, buffer);
  EXPECT_EQ(callers.Seek(5, Origin::Begin), kZelError_None);
  // The write would end at 15 in a buffer of 8. It is refused as a whole: no byte changes and the
  // position stays at 5, as the later read of "fgh" shows.
  EXPECT_EQ(callers.WriteData(10, "0123456789", nullptr), kZelError_WriteBeyondEnd);
  // 5 + (UINT64_MAX - 2) wraps around to 2, which would seem to fit. The bounds check must not
  // rely on that sum.
  EXPECT_EQ(callers.WriteData(UINT64_MAX - 2, "0123456789", nullptr), kZelError_WriteBeyondEnd);
  EXPECT_STREQ(buffer, "abcdefgh");
  EXPECT_EQ(ReadText(callers, 10), "fgh");
  EXPECT_EQ(ReadText(callers, 10), "");

  auto clone = callers.Clone();
  // A clone over a caller's buffer shares that buffer, so the buffer has to outlive the clone as
  // well.
  EXPECT_EQ(zel::As<CZelMemoryStream>(clone.get())->GetBuffer(), buffer);
  clone = own.Clone();
  // The clone begins at position 0, although the original stands at its end, and holds all 15
  // bytes.
  EXPECT_EQ(ReadText(*zel::As<CZelMemoryStream>(clone.get()), 20), std::string(5, '\0') + "0123456789");
}

TEST(MemoryStream, SeeksUpToTheEndOnly) {
  CZelMemoryStream stream(10);
  EXPECT_EQ(stream.Seek(0, Origin::End), kZelError_None);
  EXPECT_EQ(PositionOf(stream), 10u);
  // From position 10 these lead to 11, to -1 and to -1. Each is refused and the position stays
  // where it was.
  for (const auto& [offset, origin] : {std::pair{1, Origin::End}, {-11, Origin::Current}, {-1, Origin::Begin}}) {
    EXPECT_EQ(stream.Seek(offset, origin), kZelError_SeekFailed);
  }
  EXPECT_EQ(PositionOf(stream), 10u);
  // An unknown origin is no error for a memory stream and leads to the start. A file stream
  // answers the same mistake with kZelError_SeekFailed.
  EXPECT_EQ(stream.Seek(5, static_cast<Origin>(7)), kZelError_None);
  EXPECT_EQ(PositionOf(stream), 0u);
}

TEST(CopyFrom, CopiesClosedFilesWholeAndReportsEveryChunk) {
  const TemporaryFolder folder;
  const std::string bytes = RandomBytes(3000000);
  folder.Write("from", bytes);
  const auto source = ZelNewFileForReading(folder.wide("from"));
  const auto target = ZelNewFileStream(folder.wide("to"), Creation::CreateAlways, Access::Write);
  std::vector<uint32_t> reports;
  target->copyProgress = {[](uint32_t percent, void* context, uint32_t*) {
                            static_cast<std::vector<uint32_t>*>(context)->push_back(percent);
                            return 0u;
                          },
                          0, &reports};
  target->copyProgressMode = CZelStream::ProgressMode::EveryChunk;
  // UINT64_MAX asks for everything that the source has.
  EXPECT_EQ(target->CopyFrom(UINT64_MAX, *source), kZelError_None);
  // The numbers fit chunks of 1 MiB, rounded down: 1048576 of 3000000 is 34 percent, 2097152 is
  // 69, and the rest completes 100.
  EXPECT_EQ(reports, (std::vector<uint32_t>{34, 69, 100}));
  // Compared inside EXPECT_TRUE, so that a failure does not print megabytes of bytes.
  EXPECT_TRUE(folder.Read("to") == bytes);
  // The copy opened both files itself and has to close both again.
  EXPECT_FALSE(source->IsOpen() || target->IsOpen());

  target->copyProgressMode = CZelStream::ProgressMode::AtEnd;
  reports.clear();
  CZelMemoryStream memory;
  memory.copyProgress = target->copyProgress;
  memory.copyProgressMode = CZelStream::ProgressMode::AtEnd;
  EXPECT_EQ(memory.CopyFrom(UINT64_MAX, *source), kZelError_None);
  EXPECT_EQ(reports, std::vector<uint32_t>{100});
  // A count of 0 copies nothing and is no error, so the length stays the same.
  EXPECT_EQ(memory.CopyFrom(0, *source), kZelError_None);
  EXPECT_EQ(LengthOf(memory), bytes.size());
}

TEST(CopyFrom, StopsWhenAskedToAndWhenTheSourceBreaksItsPromise) {
  CZelMemoryStream source(3000000), target;
  // The comma expression sets the stop flag and returns 0, so the flag alone ends the copy.
  target.copyProgress.function = [](uint32_t, void*, uint32_t* stop) { return *stop = 1, 0u; };
  target.copyProgressMode = CZelStream::ProgressMode::EveryChunk;
  // Stopping is not reported as an error. A caller has to ask IsCancelled to tell a stopped copy
  // from a complete one; both streams answer it.
  EXPECT_EQ(target.CopyFrom(UINT64_MAX, source), kZelError_None);
  EXPECT_TRUE(target.IsCancelled() && source.IsCancelled());
  EXPECT_LT(LengthOf(target), 3000000u);

  // Promises 1000 bytes but holds 10. The copy must notice that the bytes run out and not take the
  // shorter result for a success.
  struct Liar : CZelMemoryStream {
    using CZelMemoryStream::CZelMemoryStream;
    ZelError GetLength(uint64_t* length) override { return *length = 1000, kZelError_None; }
  } liar(10);
  CZelMemoryStream rest;
  EXPECT_EQ(rest.CopyFrom(UINT64_MAX, liar), kZelError_ShortRead);
}

TEST(FileStream, OpensForEachOperationAndTellsWhyItCannot) {
  const TemporaryFolder folder;
  folder.Write("file", "0123456789");
  const auto stream = ZelNewFileForReading(folder.wide("file"));
  EXPECT_EQ(ReadText(*stream, 4), "0123");
  // The same four bytes again: the stream is closed between the calls, so the position is lost.
  EXPECT_EQ(ReadText(*stream, 4), "0123");
  {
    // While the scope holds the file open the position carries on, and the second read gets the
    // six bytes that are left of the 40 asked for.
    zel::OpenScope open(*stream);
    EXPECT_EQ(ReadText(*stream, 4), "0123");
    EXPECT_EQ(ReadText(*stream, 40), "456789");
    EXPECT_EQ(stream->Seek(0, Origin::End), kZelError_None);
    EXPECT_EQ(PositionOf(*stream), 10u);
    EXPECT_EQ(stream->Seek(0, static_cast<Origin>(3)), kZelError_SeekFailed);
  }
  const struct {
    std::string name;
    Creation creation;
    Access access;
    ZelError answer;
  } cases[] = {
      {"missing", Creation::OpenExisting, Access::Read, kZelError_FileNotFound},
      {"no/file", Creation::OpenExisting, Access::Read, kZelError_OpenFailed},
      {"file", Creation::CreateNew, Access::Write, kZelError_AlreadyExists},
      {"file", Creation::OpenExisting, static_cast<Access>(3), kZelError_BadOpenCode},
      {"file", static_cast<Creation>(5), Access::Read, kZelError_BadOpenCode},
      {"", Creation::OpenExisting, Access::Read, kZelError_AccessDenied},
  };
  for (const auto& one : cases) {
    char byte;
    // Creating the stream object reports nothing. The reason for a failure arrives with the first
    // operation that has to open the file. A missing file and a missing folder give different
    // codes.
    EXPECT_EQ(ZelNewFileStream(folder.wide(one.name), one.creation, one.access)->ReadData(1, &byte, nullptr),
              one.answer)
        << one.name;
  }
}

TEST(FileStream, AFileThatItCreatedKeepsItsBytes) {
  const TemporaryFolder folder;
  // Both modes would do harm if they were applied at each implicit opening: CreateAlways would
  // empty the file again, and CreateNew would fail because the file now exists. They may count for
  // the first opening only.
  for (const Creation creation : {Creation::CreateAlways, Creation::CreateNew}) {
    const std::string name = std::to_string(static_cast<int>(creation));
    const auto stream = ZelNewFileStream(folder.wide(name), creation, Access::ReadWrite);
    // Made before the file exists. It still has to read the bytes later, so it must learn that the
    // original has created the file.
    const auto clone = stream->Clone();
    EXPECT_EQ(stream->WriteData(10, "0123456789", nullptr), kZelError_None);
    EXPECT_EQ(LengthOf(*stream), 10u);
    EXPECT_EQ(ReadText(*stream, 20), "0123456789");
    EXPECT_EQ(ReadText(*zel::As<CZelStream>(clone.get()), 20), "0123456789");
    EXPECT_EQ(folder.Read(name), "0123456789");
  }
  const auto stream = ZelNewFileStream(folder.wide("1"), Creation::CreateAlways, Access::Write);
  EXPECT_EQ(stream->Open(), kZelError_None);  // asked for by name, this empties the file
  EXPECT_EQ(LengthOf(*stream), 0u);
}

TEST(FileStream, AHeldFileIsNeitherWrittenNorEmptied) {
  const TemporaryFolder folder;
  folder.Write("file", "0123456789");
  const auto reader = ZelNewFileForReading(folder.wide("file"));
  ASSERT_EQ(reader->Open(), kZelError_None);
  // Several readers may hold a file together; the writers below are turned away.
  EXPECT_EQ(ZelNewFileForReading(folder.wide("file"))->Open(), kZelError_None);
  // Two of these modes empty an existing file. The sharing check has to come before that, or a
  // refused Open would already have destroyed the bytes.
  for (const Creation creation : {Creation::OpenExisting, Creation::CreateAlways, Creation::TruncateExisting}) {
    EXPECT_EQ(ZelNewFileStream(folder.wide("file"), creation, Access::ReadWrite)->Open(), kZelError_SharingViolation);
  }
  EXPECT_EQ(folder.Read("file"), "0123456789");
}

TEST(FileStream, AClosedFileIsNotHeldByAProgramThatTheHostStarts) {
  const TemporaryFolder folder;
  folder.Write("file", "0123456789");
  const auto stream = ZelNewFileStream(folder.wide("file"), Creation::OpenExisting, Access::ReadWrite);
  ASSERT_EQ(stream->Open(), kZelError_None);
  // The child inherits the descriptor, which refers to the same open file. A lock bound to that
  // open file, as with flock, would last as long as the child keeps its copy.
  const pid_t program = fork();  // has the open file until it runs
  // Keeps the child alive and out of the rest of the test.
  if (program == 0) pause();
  EXPECT_EQ(stream->Close(), kZelError_None);
  // Opening for writing again succeeds only if Close gave up the hold by itself, without waiting
  // for the child's copy to go.
  EXPECT_EQ(stream->Open(), kZelError_None);
  kill(program, SIGKILL);
  waitpid(program, nullptr, 0);
}

TEST(FileStream, WritesAtItsPlaceAlsoWithBytesReadAhead) {
  const TemporaryFolder folder;
  std::string bytes = RandomBytes(300000);
  folder.Write("file", bytes);
  const auto stream = ZelNewFileStream(folder.wide("file"), Creation::OpenExisting, Access::ReadWrite);
  zel::OpenScope open(*stream);
  ASSERT_EQ(stream->Prefetch(0x20000), kZelError_None);
  // The bytes read ahead end at 0x20000. Four bytes from 0x1FFFE on take two from there and two
  // from the file.
  EXPECT_EQ(stream->Seek(0x1FFFE, Origin::Begin), kZelError_None);
  EXPECT_TRUE(ReadText(*stream, 4) == bytes.substr(0x1FFFE, 4));
  EXPECT_EQ(stream->Seek(1000, Origin::Begin), kZelError_None);
  // Lies inside the range that was read ahead, so the read that follows must show the new bytes
  // and not the older copy.
  EXPECT_EQ(stream->WriteData(4, "new!", nullptr), kZelError_None);
  // Going back by four finds the new text only if the write moved the position on from 1000 to
  // 1004.
  EXPECT_EQ(stream->Seek(-4, Origin::Current), kZelError_None);
  EXPECT_EQ(ReadText(*stream, 4), "new!");
  bytes.replace(1000, 4, "new!");
  EXPECT_TRUE(folder.Read("file") == bytes);

  ASSERT_EQ(stream->Prefetch(0x20000), kZelError_None);
  EXPECT_EQ(stream->Seek(500, Origin::Begin), kZelError_None);
  // Cuts the file at the current position, 500, which also lies inside the bytes read ahead. The
  // length must come from the file after the cut.
  EXPECT_EQ(stream->SetEndOfStream(), kZelError_None);
  EXPECT_EQ(LengthOf(*stream), 500u);
}

TEST(FileStream, BytesReadAheadAreDroppedWhenTheFileChangedMeanwhile) {
  const TemporaryFolder folder;
  folder.Write("file", "0123456789");
  const auto stream = ZelNewFileForReading(folder.wide("file"));
  ASSERT_EQ(stream->Prefetch(0x20000), kZelError_None);
  // The new text also differs in length, 12 bytes instead of 10.
  folder.Write("file", "another text");
  EXPECT_EQ(ReadText(*stream, 7), "another");
}

// Blocks that several workers fetch, up to the end and beyond it.
TEST(Streams, LargeReadsAreWholeAndTellWhereTheBytesEnd) {
  const TemporaryFolder folder;
  std::string bytes = RandomBytes((20 << 20) + 12345);
  folder.Write("file", bytes);
  const auto file = ZelNewFileForReading(folder.wide("file"));
  // Reads straight from the string, which therefore must not change or go away while the stream is
  // in use.
  const auto memory = ZelNewMemoryStream(bytes.size(), bytes.data());
  for (CZelStream* stream : {static_cast<CZelStream*>(file.get()), static_cast<CZelStream*>(memory.get())}) {
    zel::OpenScope open(*stream);
    // The counts stop inside the data, exactly at its end and behind it. With 777 bytes skipped, a
    // count of bytes.size() already asks for 777 too many.
    for (const uint64_t count : {uint64_t{8} << 20, (uint64_t{15} << 20) + 1, uint64_t{bytes.size()} - 777,
                                 uint64_t{bytes.size()}, uint64_t{40} << 20}) {
      EXPECT_EQ(stream->Seek(777, Origin::Begin), kZelError_None);
      // substr cuts at the end of the string just as the read should, so the same line covers the
      // counts that go too far.
      EXPECT_TRUE(ReadText(*stream, count) == bytes.substr(777, count)) << count;
      EXPECT_EQ(PositionOf(*stream), std::min<uint64_t>(777 + count, bytes.size()));
    }
  }
}

TEST(FileStream, FindsNamesWithBackslashesAndOddBytes) {
  const TemporaryFolder folder;
  std::filesystem::create_directory(folder.path() / "Bilder \xC3\xA4");
  // The folder name holds a valid UTF-8 character, the file name a byte that is never valid in
  // UTF-8.
  const std::string inFolder = "Bilder \xC3\xA4/a \xFF.jpg";
  folder.Write(inFolder, "in folder");
  folder.Write("odd\\name", "odd name");
  const std::u16string path = folder.wide(inFolder);
  EXPECT_EQ(ReadText(*ZelNewFileForReading(path), 20), "in folder");
  std::u16string turned = path;
  std::replace(turned.begin(), turned.end(), u'/', u'\\');
  EXPECT_EQ(ReadText(*ZelNewFileForReading(turned), 20), "in folder");
  // Here the backslash belongs to the name. Turning each one into a slash without trying the name
  // as given would miss this file.
  EXPECT_EQ(ReadText(*ZelNewFileForReading(folder.wide("odd\\name")), 20), "odd name");
}
