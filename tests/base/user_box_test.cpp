/*
 * Runs ReplaceUserBox on a real file and checks that the boxes of others stay in place, that old
 * space is reused and that an interrupted append does no harm. The fixture holds the open file and
 * its first 124 bytes, start_. Tests put the file into a wanted state with Restore and Write,
 * save, and read back through Stored and All.
 */
#include "base/user_box.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "base/file_source.h"

using namespace zel;

namespace {

class BoxFileTest : public testing::Test {
 protected:
  BoxFileTest() {
    const std::string path = testing::TempDir() + "zel_boxes_" + std::to_string(getpid());
    EXPECT_EQ(
        file_.Open({path.begin(), path.end()}, platform::FileAccess::ReadWrite, platform::FileCreation::CreateAlways),
        platform::kSystemError_None);
    // On POSIX systems an open file lives on without its name, so nothing is left behind even if
    // the test crashes.
    unlink(path.c_str());
    ByteWriter out(ByteOrder::Big);
    out.Put<uint32_t>(16).PutText("ftyp").PutZeros(8);
    out.Put<uint32_t>(108).PutText("mdat").PutBytes(std::vector<uint8_t>(100, 0x77));
    start_ = out.Take();
    Write(0, start_);
  }
  // The ASSERT macros return from the function around them, which a constructor does not allow;
  // this is why the writing has its own void method. A failure ends only this method, not the test
  // that called it.
  void Write(uint64_t at, const std::vector<uint8_t>& bytes) {
    size_t done = 0;
    ASSERT_TRUE(file_.WriteAt(at, bytes.data(), bytes.size(), done));
  }
  std::vector<uint8_t> All() {
    FileSource source(file_);
    return source.ReadBlock(0, source.length());
  }
  void Restore(const std::vector<uint8_t>& bytes) {
    // Without emptying the file first, the tail of a longer earlier state would stay behind the
    // new bytes.
    ASSERT_EQ(file_.SetSize(0), platform::kSystemError_None);
    Write(0, bytes);
  }
  std::vector<uint8_t> Stored() {
    FileSource source(file_);
    const auto box = FindUserBox(source, kRecipeBoxID);
    return box ? source.ReadBlock(box->payload, box->payloadSize()) : std::vector<uint8_t>();
  }
  platform::File file_;
  std::vector<uint8_t> start_;
};

}  // namespace

TEST_F(BoxFileTest, ReplacingTouchesNothingElse) {
  for (const size_t size : {10u, 300u, 50u, 50u, 50u, 0u, 700u}) {
    const std::vector<uint8_t> content(size, static_cast<uint8_t>(size));
    ASSERT_TRUE(ReplaceUserBox(file_, kRecipeBoxID, content));
    EXPECT_EQ(Stored(), content);
    const auto all = All();
    EXPECT_TRUE(std::equal(start_.begin(), start_.end(), all.begin()));
    // The largest box takes 8 + 16 + 700 = 724 bytes, so there may be room for two of them and one
    // more head, however many saves there were.
    EXPECT_LE(all.size(), start_.size() + 2 * 724 + 24);
  }
}

// A save that stops after any byte leaves the old content or the new one, and the next save works.
TEST_F(BoxFileTest, UnfinishedAppendIsNoHarm) {
  const std::vector<uint8_t> old(40, 1), fresh(60, 2), last(20, 3);
  for (const bool hasOld : {false, true}) {
    Restore(start_);
    if (hasOld) ASSERT_TRUE(ReplaceUserBox(file_, kRecipeBoxID, old));
    const auto before = All();
    ByteWriter box(ByteOrder::Big);
    // 84 is the 8 byte head, the 16 byte ID and 60 bytes of content: the box as a save would
    // append it, cut at each length below.
    box.Put<uint32_t>(84).PutText("uuid").PutBytes(kRecipeBoxID).PutBytes(fresh);
    for (size_t cut = 0; cut <= box.size(); ++cut) {
      Restore(before);
      Write(before.size(), {box.bytes().begin(), box.bytes().begin() + static_cast<ptrdiff_t>(cut)});
      // This holds even for the whole box at cut 84: of two complete boxes the earlier one counts.
      if (hasOld) EXPECT_EQ(Stored(), old) << cut;
      ASSERT_TRUE(ReplaceUserBox(file_, kRecipeBoxID, last)) << cut;
      EXPECT_EQ(Stored(), last) << cut;
    }
  }
}

TEST_F(BoxFileTest, FileThatGoesOnWithOtherBytesIsLeftAlone) {
  auto other = start_;
  // Read as a box, these 11 bytes claim 0x0909 = 2313 bytes and the type "othe", so they are
  // somebody's data that a save must not overwrite or build upon.
  other.insert(other.end(), {0, 0, 9, 9, 'o', 't', 'h', 'e', 'r', 1, 2});
  Restore(other);
  EXPECT_FALSE(ReplaceUserBox(file_, kRecipeBoxID, std::vector<uint8_t>(5, 1)));
  EXPECT_EQ(All(), other);
}
