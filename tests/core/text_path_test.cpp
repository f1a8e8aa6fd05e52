/*
 * Checks the text helpers, the path functions and the folder listing. Text is held in 16-bit units
 * while names on disk are bytes, so several tests go from one form to the other and back. Paths
 * are accepted with either separator and have a fixed limit; what exceeds it gives an empty
 * reference or an empty listing, not a cut path.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/folder_walk.h"
#include "core/path.h"
#include "core/text.h"
#include "tests/support/temporary_folder.h"

using namespace std::literals;

TEST(Text, NullIsEmptyAndCaseCountsOnlyWhereAskedFor) {
  // The casts choose between the two constructors; a bare nullptr would fit both.
  EXPECT_EQ(CZelString(static_cast<const ZelWChar*>(nullptr)).view(), u"");
  EXPECT_EQ(CZelString(static_cast<const char*>(nullptr)).view(), u"");
  const CZelString upper(u".JPG");
  EXPECT_TRUE(upper.IsEqualTo(u".jpg"));
  EXPECT_FALSE(upper.IsIdenticalTo(u".jpg"));
  // Compare folds case, so "a" comes before "B". CompareOrdinal uses the plain values, 97 against
  // 66, and answers 1.
  EXPECT_LT(CZelString(u"a").Compare(u"B"), 0);
  EXPECT_EQ(CZelString(u"a").CompareOrdinal(u"B"), 1);
  EXPECT_GT(CZelString(u"ab").Compare(u"a"), 0);
  EXPECT_FALSE(CZelString(u"Ä").IsEqualTo(u"ä"));  // only A-Z are folded
}

TEST(Text, CutTextIsTerminatedAndReported) {
  ZelWChar buffer[8] = {};
  // Room for 4 units means three characters and the terminator. The full text needs 6 + 1 = 7.
  // With no room at all even an empty text fails, as its terminator does not fit.
  EXPECT_FALSE(zel::CopyText(u"abcdef", buffer, 4));
  EXPECT_EQ(zel::ViewOf(buffer), u"abc");
  EXPECT_TRUE(zel::CopyText(u"abcdef", buffer, 7));
  EXPECT_EQ(zel::ViewOf(buffer), u"abcdef");
  EXPECT_FALSE(zel::CopyText(u"", buffer, 0));
}

TEST(Text, BytesThatAreNotUtf8ComeBackUnchanged) {
  // Besides valid text: a stray byte with a cut sequence, an encoded surrogate and an overlong
  // zero. Decoders commonly replace these, and then a file name could not be found again.
  for (const std::string& bytes :
       {"plain"s, "\xC3\xA4\xE2\x82\xAC\xF0\x9F\x93\xB7"s, "a\xFF\xC3"s, "\xED\xA0\x80"s, "\xC0\x80"s}) {
    EXPECT_EQ(zel::Narrow(zel::Widen(bytes)), bytes);
  }
  EXPECT_EQ(zel::Widen("\xF0\x9F\x93\xB7"), u"📷");
}

// Every case holds with "/" in place of "\" as well.
TEST(Path, TakesPathsApart) {
  struct Case {
    std::u16string path, extension, fileName, parent;
    bool hasParent = true;
  };
  // A separator at the end gives an empty file name. A root has no parent, so the reference is
  // empty, while a bare name has a parent whose text is empty. Callers must keep these two apart.
  const Case cases[] = {
      {u"C:\\a\\b\\photo.jpg", u".jpg", u"photo.jpg", u"C:\\a\\b"},
      {u"C:\\a\\b", u"", u"b", u"C:\\a"},
      {u"C:\\a\\b\\", u"", u"", u"C:\\a\\b"},
      {u"C:\\a", u"", u"a", u"C:\\"},
      {u"C:\\", u"", u"", u"", false},
      {u"\\", u"", u"", u"", false},
      {u"\\x", u"", u"x", u"\\"},
      {u"C:\\a.b\\file", u"", u"file", u"C:\\a.b"},
      {u"\\d\\x.tar.gz", u".gz", u"x.tar.gz", u"\\d"},
      {u"photo.jpg", u".jpg", u"photo.jpg", u""},
  };
  // Taken by value, because the separators are replaced in place; the first pass changes nothing.
  for (Case one : cases) {
    for (const char16_t separator : {u'\\', u'/'}) {
      for (auto* text : {&one.path, &one.fileName, &one.parent})
        std::replace(text->begin(), text->end(), u'\\', separator);
      const CZelPath path(one.path);
      EXPECT_EQ(path.CreateExtension()->view(), one.extension);
      EXPECT_EQ(path.CreateFileName()->view(), one.fileName);
      const auto parent = path.CreateParentPath();
      ASSERT_EQ(bool(parent), one.hasParent) << zel::Narrow(one.path);
      EXPECT_EQ(parent ? parent->view() : u"", one.parent);
    }
  }
}

TEST(Path, JoinsWithOneSeparatorAndKeepsNamesThatHoldBackslashes) {
  // A folder that starts with a slash is joined with a slash even when a name in it holds a
  // backslash. An empty folder adds no separator.
  const struct {
    std::u16string folder, name, joined;
  } cases[] = {
      {u"C:\\dir", u"name", u"C:\\dir\\name"},
      {u"C:\\dir\\", u"name", u"C:\\dir\\name"},
      {u"C:\\dir\\", u"\\name", u"C:\\dir\\name"},
      {u"/dir", u"name", u"/dir/name"},
      {u"/photos/a\\b", u"x", u"/photos/a\\b/x"},
      {u"dir", u"name", u"dir/name"},
      {u"", u"name", u"name"},
  };
  for (const auto& one : cases) EXPECT_EQ(CZelPath(one.folder).CreateAppended(one.name)->view(), one.joined);
}

TEST(Path, EndsAt260UnitsWithTheTerminator) {
  // 1 + 252 + 6 = 259 units, and the terminator makes 260. Appending counts the separator too: 257
  // + 1 + 1 = 259 fits, 258 + 1 + 1 does not.
  const std::u16string longest = u"/" + std::u16string(252, u'a') + u"/bcdef";
  ASSERT_EQ(longest.size(), 259u);
  EXPECT_TRUE(CZelPath(longest).CreateParentPath());
  EXPECT_FALSE(CZelPath(longest + u"g").CreateParentPath());
  EXPECT_FALSE(CZelPath(longest).CreateAppended(u"x"));
  EXPECT_TRUE(CZelPath(std::u16string(257, u'a')).CreateAppended(u"x"));
  EXPECT_FALSE(CZelPath(std::u16string(258, u'a')).CreateAppended(u"x"));
}

TEST(FolderWalk, ListsByNameAndLeavesOutWhatIsGone) {
  const TemporaryFolder folder;
  for (const char* name : {"b.so", "A.so", "c.so", ".hidden", "\xFFodd"}) std::ofstream(folder.path() / name) << "x";
  std::filesystem::create_directory(folder.path() / "sub");
  CZelDirectoryEnumerator walk{CZelPath(folder.wide())};
  // Removed after the walk was created but before its first item, so the walk has to leave it out.
  std::filesystem::remove(folder.path() / "c.so");

  std::string names;
  zel::ZelRef<CZelDirectoryEnumeratedItem> item;
  while (walk.GetNextItem(item)) {
    EXPECT_TRUE(item->FileExists());
    EXPECT_EQ(item->IsDirectory(), item->CreateFileName()->view() == u"sub");
    EXPECT_EQ(item->IsHidden(), item->CreateFileName()->view() == u".hidden");
    names += zel::Narrow(item->CreateFileName()->view()) + " ";
  }
  EXPECT_FALSE(item);
  // Ordered by byte value: the dot, capitals, small letters, then 0xFF.
  EXPECT_EQ(names, ".hidden A.so b.so sub \xFFodd ");
  CZelDirectoryEnumerator nothing(CZelPath(folder.wide() + std::u16string(260, u'x')));
  EXPECT_FALSE(nothing.GetNextItem(item));
}
