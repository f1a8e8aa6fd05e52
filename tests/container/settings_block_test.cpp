/*
 * Writes settings blocks behind made-up photo bytes and checks that a block can be found, replaced
 * and told from damage. Save repeats the steps of a real save: find the old block, read the
 * foreign records in it, build a new block and put it in place; RecipeIn reads the result.
 * StoppedFile ends, refuses or limits the writes on the way, so the tests can look at the states
 * in between. Throughout, the photo in front must stay as it was and the recipe must be a complete
 * old or new one.
 */
#include "container/settings_block.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "container/picture_end.h"
#include "core/file_stream.h"
#include "tests/support/stopped_file.h"
#include "tests/support/temporary_folder.h"

namespace {

using namespace zel;
using test::StoppedFile;
using Bytes = std::vector<uint8_t>;

Bytes Photo(size_t size) {
  Bytes photo(size);
  // The step of 31 is odd, so the pattern goes through 256 different bytes before it repeats, and
  // shifted or overwritten photo bytes show up in a comparison.
  for (size_t i = 0; i < size; ++i) photo[i] = static_cast<uint8_t>(i * 31 + 7);
  return photo;
}

std::optional<Bytes> RecipeIn(const Bytes& file) {
  MemorySource source({file.data(), file.size()});
  // The search takes the file length as the place where a block has to end. No block gives an
  // empty result, whereas a block with damaged records makes the reading throw.
  const auto block = FindSettingsBlock(source, file.size(), false);
  return block ? ReadRecipeRecord(source, *block) : std::nullopt;
}

void Save(StoppedFile& file, const Bytes& recipe) {
  EditableFileSource source(file);
  const auto old = FindSettingsBlock(source, file.length(), false);
  // The foreign records have to be read before the block is replaced, because they exist nowhere
  // else.
  const Bytes others = old ? ReadOtherRecords(source, *old) : Bytes{};
  ReplaceSettingsBlock(file, old, MakeSettingsBlock(recipe, others, kJpegEnd));
}

bool StartsWith(const Bytes& file, const Bytes& photo) {
  // The length is compared first, since std::equal would otherwise read past the end of a shorter
  // file.
  return file.size() >= photo.size() && std::equal(photo.begin(), photo.end(), file.begin());
}

TEST(SettingsBlock, TakesThePlaceOfTheOldOneAndKeepsForeignRecords) {
  const Bytes photo = Photo(5000);
  StoppedFile file(photo);
  Save(file, Bytes(64, 1));
  EXPECT_EQ(file.length(), photo.size() + 172);
  // Two records, each with a mark, a number and a big-endian length in front of its data: one
  // holds the three bytes abc, the other is empty. Together they take 11 + 8 = 19 bytes.
  const Bytes foreign = {0xFF, 0xFF, 0, 0x10, 0, 0, 0, 3, 'a', 'b', 'c', 0xFF, 0xFF, 0, 0x11, 0, 0, 0, 0};
  {
    EditableFileSource source(file);
    ReplaceSettingsBlock(file, FindSettingsBlock(source, file.length(), false),
                         MakeSettingsBlock(Bytes(9, 9), foreign, kJpegEnd));
  }
  for (const size_t size : {64, 9000, 64}) {
    Save(file, Bytes(size, 2));
    // A block takes 108 bytes besides recipe and foreign records. With 64 and 19 bytes the file
    // has 5191 in all, and it must return to that after the long recipe of 9000.
    EXPECT_EQ(file.length(), photo.size() + 108 + size + foreign.size());
    EXPECT_EQ(RecipeIn(file.bytes()), Bytes(size, 2));
    EXPECT_TRUE(StartsWith(file.bytes(), photo));
    EditableFileSource source(file);
    EXPECT_EQ(ReadOtherRecords(source, *FindSettingsBlock(source, file.length(), false)), foreign);
  }
}

// Also after a second stop, and for old blocks that are longer or shorter than the new one.
TEST(SettingsBlock, AStopAtAnyByteLeavesOldOrNewSettings) {
  const Bytes photo = Photo(3900);
  for (const int oldSize : {-1, 10, 400}) {
    StoppedFile prepared(photo);
    if (oldSize >= 0) Save(prepared, Bytes(static_cast<size_t>(oldSize), 1));
    const auto old = RecipeIn(prepared.bytes());
    const Bytes fresh(150, 2), second(100, 3), last(50, 4);
    for (uint64_t stop = 0;; ++stop) {
      StoppedFile refusing(prepared.bytes(), stop);
      refusing.RefuseInstead();
      // Save returns nothing, so the comma expression supplies the success code that Guarded hands
      // back when nothing was thrown.
      const bool saved = Guarded([&] { return Save(refusing, fresh), kZelError_None; }) == kZelError_None;
      // A refused write, unlike a kill, leaves the program running. The save must then undo its
      // work, so the old recipe is the sole right answer after a failure.
      ASSERT_EQ(RecipeIn(refusing.bytes()), saved ? fresh : old) << oldSize << ' ' << stop;

      StoppedFile file(prepared.bytes(), stop);
      try {
        Save(file, fresh);
      } catch (const test::Stopped&) {
      }
      for (uint32_t seed = 0; seed < 6; ++seed) {  // 0: killed, others: the power failed
        const Bytes left = seed == 0 ? file.bytes() : file.AfterPowerFailure(seed);
        const auto recipe = RecipeIn(left);
        ASSERT_TRUE(StartsWith(left, photo)) << oldSize << ' ' << stop << ' ' << seed;
        ASSERT_TRUE(recipe == old || recipe == fresh) << oldSize << ' ' << stop << ' ' << seed;

        // The second save stops at a point spread over 0 to 899; stop 100 with seed 2 gives 962 %
        // 900 = 62.
        StoppedFile again(left, (stop * 7 + seed * 131) % 900);
        try {
          Save(again, second);
        } catch (const test::Stopped&) {
        }
        // The comparison is with what the first stop left, not with the recipe from before it: a
        // second stop may not bring back or lose anything.
        const auto after = RecipeIn(again.bytes());
        ASSERT_TRUE(after == recipe || after == second) << oldSize << ' ' << stop << ' ' << seed;
        StoppedFile once(again.bytes());
        Save(once, last);
        ASSERT_EQ(RecipeIn(once.bytes()), last);
        ASSERT_TRUE(StartsWith(once.bytes(), photo));
        if (seed == 0 && oldSize >= 0) {
          // 158 is 108 plus the 50 bytes of the last recipe, so nothing of the two stopped saves
          // remains in the file.
          ASSERT_EQ(once.length(), photo.size() + 158) << stop;
        }
      }
      if (!file.stopped()) break;
    }
  }
}

// Such as the tags of a TIFF file, which its head then refers to.
TEST(SettingsBlock, WhatOthersAddBehindAStoppedSaveStays) {
  for (uint64_t stop = 0, stopped = 1; stopped; ++stop) {
    StoppedFile file(Photo(3900), stop);
    try {
      Save(file, Bytes(400, 1));
    } catch (const test::Stopped&) {
    }
    stopped = file.stopped();
    Bytes added = file.bytes();
    // With these bytes behind it, even a completed block no longer ends the file. The next save
    // must go behind them and may not cut them off as remains of its own.
    added.insert(added.end(), 190, 5);
    StoppedFile again(added);
    Save(again, Bytes(100, 2));
    ASSERT_EQ(RecipeIn(again.bytes()), Bytes(100, 2)) << stop;
    ASSERT_TRUE(StartsWith(again.bytes(), added)) << stop;
  }
}

TEST(SettingsBlock, IsNoPartOfThePicturesWhileItIsSaved) {
  const Bytes photo = Photo(5000);
  StoppedFile saved(photo);
  Save(saved, Bytes(64, 1));
  const TemporaryFolder folder;
  folder.Write("photo", {saved.bytes().begin(), saved.bytes().end()});
  SystemFile file;  // as a save opens it while the photo develops
  ASSERT_EQ(file.Open(folder.wide("photo"), os::FileAccess::ReadWrite, os::FileSharing::WritesBesideReaders),
            os::kSystemError_None);
  // The last 64 bytes of the block are its footer. While they are zero the block cannot be
  // recognized from the end, yet the reader has to answer with the end of the photo, not of the
  // file.
  const uint64_t footer = saved.length() - 64;
  file.Write(footer, Bytes(64, 0));
  std::thread save([&] {
    ::usleep(20000);
    file.Write(footer, ByteView{saved.bytes().data(), saved.length()}.Part(footer));
    file.Close();
  });
  EXPECT_EQ(EndOfPictures(*ZelNewFileForReading(folder.wide("photo"))), photo.size());
  save.join();
}

TEST(SettingsBlock, AFullDiskLeavesTheFileAsItWas) {
  StoppedFile file(Photo(1000));
  for (const bool first : {true, false}) {
    const Bytes before = file.bytes();
    // The new block needs 708 bytes. With an old block of 208 the limit for room 500 is 1708, as
    // long as the finished file would be, and the save must still fail and restore everything.
    for (const uint64_t room : {0, 30, 100, 500}) {
      file.SetLimit(before.size() + room);
      EXPECT_THROW(Save(file, Bytes(600, 2)), CZelException);
      EXPECT_EQ(file.bytes(), before);
    }
    file.SetLimit(UINT64_MAX);
    if (first) Save(file, Bytes(100, 1));
  }
}

TEST(SettingsBlock, DamagedBlocksAreNone) {
  StoppedFile file(Photo(300));
  Save(file, Bytes(64, 5));
  const Bytes good = file.bytes();
  // The block of 172 bytes is a header of 28, records of 80 and a footer of 64. That is why 81
  // contradicts the header's total. The huge values test sums: 0xFFFFFFF0 plus 64 wraps to 48 in
  // 32 bits and would look harmless.
  const size_t header = 300, record = 328, footer = good.size() - 64;
  const struct {
    const char* what;
    size_t at;
    uint32_t word;
    uint32_t error;  // 0: no block at all
  } cases[] = {
      {"footer signature", footer + 16, 0x44415400, 0},
      {"end bytes", footer + 60, 0x0000FFD8, 0},
      {"header signature", header, 0, 0},
      {"other total in the header", header + 24, 81, 0},
      {"total beyond the file", footer + 20, 0xFFFFFFF0, 0},
      {"record mark", record, 0xFFFF01F7, 13},
      {"record of 4 GiB", record + 4, 0xFFFFFFFF, 13},
      {"recipe longer than its record", record + 8, 0xFFFFFFF0, 13},
      {"record too short for a recipe", record + 4, 4, 13},
  };
  for (const auto& c : cases) {
    Bytes bad = good;
    StoreAs(bad.data() + c.at, c.word, ByteOrder::Big);
    try {
      EXPECT_EQ(RecipeIn(bad), std::nullopt) << c.what;
      // Reached when nothing was thrown, so a row that expects 13 fails here if its damage goes
      // unnoticed.
      EXPECT_EQ(c.error, 0u) << c.what;
    } catch (const CZelException& e) {
      EXPECT_EQ(e.code(), c.error) << c.what;
    }
  }
}

}  // namespace
