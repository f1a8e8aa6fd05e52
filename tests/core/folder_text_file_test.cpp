/*
 * Tests the helpers for folders, UTF-16 text files and resource files against a temporary folder.
 * The cases concentrate on what a caller is told: which error a path gives, how a text file
 * reports its end as opposed to a failure, and which of several candidates a search picks.
 */
#include <gtest/gtest.h>

#include "core/folder.h"
#include "core/resource_files.h"
#include "core/text_file.h"
#include "os/module.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

TEST(Folder, AnswersWhatHappened) {
  const TemporaryFolder folder;
  folder.Write("file", "x");
  const CZelPath sub(folder.wide("sub")), file(folder.wide("file")), missing(folder.wide("no/sub"));
  EXPECT_EQ(CreateFolder(sub), kZelError_None);
  // Creating a folder that exists counts as success; a file of that name is an error, and missing
  // parents are not created.
  EXPECT_EQ(CreateFolder(sub), kZelError_None);
  EXPECT_EQ(CreateFolder(file), kZelError_AlreadyExists);
  EXPECT_EQ(CreateFolder(missing), kZelError_PathNotFound);
  // Starts as neither 0 nor 1, so the check shows that the call really wrote its answer.
  uint32_t exists = 7;
  EXPECT_EQ(ProbePathExists(sub, &exists), kZelError_None);
  EXPECT_EQ(exists, 1u);
  // A missing path is an answer and not an error, so callers have to look at both the code and the
  // flag.
  EXPECT_EQ(ProbePathExists(missing, &exists), kZelError_None);
  EXPECT_EQ(exists, 0u);
  EXPECT_EQ(RemoveFolder(sub), kZelError_None);
  EXPECT_EQ(DeleteFileAtPath(file), kZelError_None);
  EXPECT_EQ(DeleteFileAtPath(file), kZelError_FileNotFound);
  uint64_t free = 0;
  // Neither this path nor its parent exists, but the question is still answered, as a save to a
  // new folder would need.
  EXPECT_EQ(GetFreeDiskSpaceForPath(missing, &free), kZelError_None);
  EXPECT_GT(free, 0u);
  EXPECT_EQ(GetFreeDiskSpaceForPath(CZelPath(u"/proc"), &free), kZelError_None);  // has no limit
  EXPECT_GT(free, 0u);
  EXPECT_EQ(GetFreeDiskSpaceChecked(nullptr, &free), kZelError_NullPointer);
}

TEST(TextFile, LinesComeBackAndTheEndIsTold) {
  const TemporaryFolder folder;
  const CZelPath path(folder.wide("list"));
  CSimpleTextDataFile file;
  ASSERT_TRUE(file.OpenUtf16TextFileForWrite(path));
  EXPECT_TRUE(file.WriteUtf16TextLine(u"a,b"));
  // A line break inside a line is refused, and the reading below shows that no part of it reached
  // the file.
  EXPECT_FALSE(file.WriteUtf16TextLine(u"two\nlines"));
  EXPECT_TRUE(file.WriteUtf16TextLine(u"1234567"));
  EXPECT_TRUE(file.Close());
  // The mark FF FE and five characters of two bytes make 12. The literal is split because the
  // letter a is a hex digit and would be read as part of the escape before it.
  EXPECT_EQ(folder.Read("list").substr(0, 12), std::string("\xFF\xFE"
                                                           "a\0,\0b\0\r\0\n\0",
                                                           12));

  // Seven characters and the closing zero fill the buffer exactly.
  ZelWChar line[8];
  uint32_t end = 0;
  ASSERT_TRUE(file.OpenUtf16TextFileForRead(path));
  EXPECT_TRUE(file.ReadUtf16TextLine(line, 8, &end));
  EXPECT_EQ(ViewOf(line), u"a,b");
  EXPECT_TRUE(file.ReadUtf16TextLine(line, 8, &end));
  EXPECT_EQ(ViewOf(line), u"1234567");
  EXPECT_EQ(end, 0u);
  // The end is not reported with the last line but by one more read, which succeeds and sets the
  // flag.
  EXPECT_TRUE(file.ReadUtf16TextLine(line, 8, &end));
  EXPECT_EQ(end, 1u);
}

TEST(TextFile, LinesThatAreTooLongOrBrokenAreFailures) {
  const TemporaryFolder folder;
  const CZelPath path(folder.wide("list"));
  // Seven characters of two bytes. The zeros are written with three octal digits so that a
  // following digit is not drawn into them.
  folder.Write("list", std::string("1\0002\0003\0004\000\r\000\n\000x\000", 14));  // no mark, no last line end
  CSimpleTextDataFile file;
  ZelWChar line[8];
  uint32_t end = 0;
  // "1234" needs five places with its closing zero, so 5 is just enough and 4 is one too few.
  for (const int64_t capacity : {5, 4}) {
    ASSERT_TRUE(file.OpenUtf16TextFileForRead(path));
    EXPECT_EQ(file.ReadUtf16TextLine(line, capacity, &end), capacity == 5);
    EXPECT_FALSE(file.ReadUtf16TextLine(line, capacity, &end));  // "x", or the line feed that was left
    EXPECT_EQ(end, 0u);
  }
  EXPECT_FALSE(file.ReadUtf16TextLine(line, 0, &end));
}

TEST(ResourceFiles, LieBesideTheLibrarysFolderInAnyCase) {
  const std::u16string_view own = os::OwnFolder();
  // The folder's path ends in a separator, which is dropped first so that ParentOf goes up a whole
  // level.
  const auto root = ParentOf(own.substr(0, own.size() - 1));
  EXPECT_EQ(ResourceFile(u"bin", u"no such.tbl"), JoinPath(*root, u"bin/no such.tbl"));
  const TemporaryFolder folder;
  folder.Write("Table.TBL", "x");
  folder.Write("b", "x");
  folder.Write("B", "x");
  EXPECT_EQ(FindInFolder(folder.wide(), u"table.tbl"), folder.wide("Table.TBL"));
  // An exact match wins over one that differs in case.
  EXPECT_EQ(FindInFolder(folder.wide(), u"b"), folder.wide("b"));
}

TEST(ResourceFiles, SwitchesAreReadFromTheFirstLineThatNamesThem) {
  const TemporaryFolder folder;
  // The first mode counts, and its carriage return does no harm. Text that is no number gives 0,
  // while a name that is absent or differs in case gives no value.
  folder.Write("prs.ini", "other=7\nmode=1\r\nmode=2\nmodeRecovery=x\nlast=-3");
  const struct {
    const char* key;
    std::optional<int32_t> number;
  } cases[] = {{"mode", 1}, {"modeRecovery", 0}, {"last", -3}, {"Mode", {}}, {"missing", {}}};
  for (const auto& one : cases) EXPECT_EQ(ReadSwitchOf(folder.wide("prs.ini"), one.key), one.number) << one.key;
  EXPECT_FALSE(ReadSwitchOf(folder.wide("no.ini"), "mode"));
}
