/*
 * Checks that ReplaceOwnedBox swaps the content of one box so that a reader finds the old or the
 * new content, whenever the writing ends. Photo builds a small file, Replace saves into it through
 * a StoppedFile, which can end or refuse the writing at a chosen point, and ContentOf reads back
 * what a reader would find. The long tests move the stop point forward until a save runs to its
 * end, and save once more on what each stop left behind. The last tests cover files that must be
 * refused and stay the same byte for byte.
 */
#include <gtest/gtest.h>

#include "base/owned_box.h"
#include "tests/support/stopped_file.h"

namespace {

using namespace zel;
using test::StoppedFile;
using Bytes = std::vector<uint8_t>;

// The size field counts its own 8 byte head, and type needs exactly four characters for the size
// to be right.
Bytes MakeBox(const char* type, Bytes payload) {
  ByteWriter out(ByteOrder::Big);
  return out.Put(static_cast<uint32_t>(payload.size() + 8)).PutText(type).PutBytes(payload).Take();
}

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// The boxes take 24, 58 and pictureBytes + 8 bytes, so the picture's box starts at 82 and
// Photo(500) is 590 bytes long. The tests below rely on these places.
Bytes Photo(size_t pictureBytes) {
  Bytes picture(pictureBytes);
  for (size_t i = 0; i < picture.size(); ++i) picture[i] = static_cast<uint8_t>(i * 31 + 7);
  return MakeBox("ftyp", Bytes(16, 'x')) + MakeBox("moov", Bytes(50, 3)) + MakeBox("mdat", picture);
}

// A file without the box and a box without content both give an empty result, so the tests here
// save only content that is not empty.
Bytes ContentOf(const Bytes& file) {
  MemorySource source({file.data(), file.size()});
  const auto box = FindOwnedBox(source, kSettingsUserType);
  return box ? source.ReadBlock(box->payload, box->end - box->payload) : Bytes{};
}

bool StartsWith(const Bytes& file, const Bytes& photo) {
  return file.size() >= photo.size() && std::equal(photo.begin(), photo.end(), file.begin());
}

void Replace(StoppedFile& file, const Bytes& content) { ReplaceOwnedBox(file, kSettingsUserType, content); }

TEST(OwnedBox, TheFileStopsGrowingAndOtherBoxesStay) {
  const Bytes photo = Photo(3000);
  // The skip box belongs to somebody else: its space must not be reused, which is why the
  // comparison below covers it as well as the photo.
  StoppedFile file(photo + MakeBox("skip", Bytes(5, 9)));
  const Bytes before = file.bytes();
  uint64_t length = 0;
  for (int i = 0; i < 20; ++i) {
    const Bytes content(100 + i % 3 * 10, static_cast<uint8_t>(i + 1));
    Replace(file, content);
    EXPECT_EQ(ContentOf(file.bytes()), content) << i;
    EXPECT_TRUE(StartsWith(file.bytes(), before)) << i;
    // By now each of the three sizes was saved twice. From here on saves have to live on space
    // that earlier ones gave up.
    if (i == 5) length = file.length();
  }
  EXPECT_LE(file.length(), length + 200);
}

// The old content or the new one, whatever the moment at which the writer ended; and the next change works again.
TEST(OwnedBox, AStopAtAnyByteLeavesOldOrNewContent) {
  // The photos end at 590, 4050, 4065, 4073 and 4080, so apart from the first, what is appended
  // starts shortly before 4096.
  for (const size_t pictureBytes : {500, 3960, 3975, 3983, 3990}) {  // heads inside a page and across two
    const Bytes photo = Photo(pictureBytes);
    for (const int changesBefore : {0, 1, 2, 3}) {
      StoppedFile prepared(photo);
      // Each round has its own size and fill byte, so the saves leave different layouts behind and
      // a mixture of two contents equals neither.
      for (int i = 0; i < changesBefore; ++i) Replace(prepared, Bytes(140 + 4 * i, static_cast<uint8_t>(i + 1)));
      const Bytes old = ContentOf(prepared.bytes()), fresh(148, 99), last(144, 77);
      // No upper limit is needed: the loop ends with the first stop point that the save does not
      // reach, and that finished save is checked too.
      for (uint64_t stop = 0;; ++stop) {
        for (const bool once : {false, true}) {  // the answer tells what the disk holds
          StoppedFile refusing(prepared.bytes(), stop);
          once ? refusing.RefuseOnce() : refusing.RefuseInstead();
          // Guarded turns a thrown error into its code, and the comma makes the lambda return
          // kZelError_None after Replace, so replaced is true only if nothing was thrown.
          const bool replaced = Guarded([&] { return Replace(refusing, fresh), kZelError_None; }) == kZelError_None;
          ASSERT_EQ(ContentOf(refusing.disk()), replaced ? fresh : old) << changesBefore << ' ' << stop << ' ' << once;
          if (!once) continue;
          ASSERT_EQ(ContentOf(refusing.bytes()), replaced ? fresh : old) << changesBefore << ' ' << stop;
        }

        StoppedFile file(prepared.bytes(), stop);
        try {
          Replace(file, fresh);
        } catch (const test::Stopped&) {
        }
        for (uint32_t seed = 0; seed < 5; ++seed) {  // 0: killed, others: the power failed
          const Bytes left = seed == 0 ? file.bytes() : file.AfterPowerFailure(seed);
          const Bytes content = ContentOf(left);
          ASSERT_TRUE(StartsWith(left, photo)) << stop << ' ' << seed;
          ASSERT_TRUE(content == old || content == fresh)
              << pictureBytes << ' ' << changesBefore << ' ' << stop << ' ' << seed;
          StoppedFile again(left);
          // Whatever was left must be a file that the next save accepts, not just one that can be
          // read.
          Replace(again, last);
          ASSERT_EQ(ContentOf(again.bytes()), last)
              << pictureBytes << ' ' << changesBefore << ' ' << stop << ' ' << seed;
          if (seed == 0) {  // and soon nothing is left of what was interrupted
            for (int i = 0; i < 3; ++i) Replace(again, last);
            ASSERT_LE(again.length(), photo.size() + 400) << pictureBytes << ' ' << changesBefore << ' ' << stop;
          }
          ASSERT_TRUE(StartsWith(again.bytes(), photo));
        }
        if (!file.stopped()) break;
      }
    }
  }
}

// The description of the picture, which lies before, can refer to them.
TEST(OwnedBox, DataThatOthersAddBehindAStoppedSaveStay) {
  const Bytes data = MakeBox("mdat", Bytes(82, 5));
  // Starting stopped at 1 lets the first round run; the round in which the save finishes is the
  // last.
  for (uint64_t stop = 0, stopped = 1; stopped; ++stop) {
    StoppedFile file(Photo(3960), stop);  // the head crosses a page
    try {
      Replace(file, Bytes(400, 1));
    } catch (const test::Stopped&) {
    }
    stopped = file.stopped();
    // The data goes directly behind whatever the stopped save left, even half a head, and must
    // keep its place because others refer to it by position.
    const Bytes added = file.bytes() + data;
    StoppedFile again(added);
    const bool saved = Guarded([&] { return Replace(again, Bytes(100, 2)), kZelError_None; }) == kZelError_None;
    if (saved) {
      ASSERT_EQ(ContentOf(again.bytes()), Bytes(100, 2)) << stop;
      ASSERT_TRUE(std::equal(data.begin(), data.end(), again.bytes().begin() + std::ssize(file.bytes()))) << stop;
    } else {
      // Refusing is allowed here, but then not a byte may have changed.
      ASSERT_EQ(again.bytes(), added) << stop;
    }
  }
}

// Two writers in a row that were stopped: what the first one left must not come back through the second one.
TEST(OwnedBox, TwoStopsInARowLeaveOldOrNewContent) {
  StoppedFile prepared(Photo(500));
  Replace(prepared, Bytes(70, 1));
  const auto stopped = [](StoppedFile& file, const Bytes& content) {
    try {
      Replace(file, content);
    } catch (const test::Stopped&) {
    }
    return file.stopped();
  };
  for (uint64_t first = 0;; ++first) {
    StoppedFile left(prepared.bytes(), first);
    if (!stopped(left, Bytes(72, 2))) break;
    // The first stop may have come before or after its content took effect, so the content found
    // now is what counts as old.
    const Bytes old = ContentOf(left.bytes());
    for (uint64_t second = 0;; ++second) {
      StoppedFile file(left.bytes(), second);
      const bool goesOn = stopped(file, Bytes(74, 3));
      const Bytes content = ContentOf(file.bytes());
      // If old is still the 70 bytes of 1, the 72 bytes of 2 from the first writer must not turn
      // up here.
      ASSERT_TRUE(content == old || content == Bytes(74, 3)) << first << ' ' << second;
      if (!goesOn) break;
    }
  }
}

TEST(OwnedBox, AFullDiskLeavesTheFileAsItWas) {
  StoppedFile file(Photo(500));
  Replace(file, Bytes(40, 1));
  const Bytes before = file.bytes();
  // Even 100 bytes of room are too few for 200 bytes of content. The same file serves all rounds,
  // so each failed save has to undo its own growth.
  for (const uint64_t room : {0, 10, 60, 100}) {
    file.SetLimit(before.size() + room);
    EXPECT_THROW(Replace(file, Bytes(200, 2)), CZelException);
    EXPECT_EQ(file.bytes(), before);
  }
}

TEST(OwnedBox, RefusesWhereABoxWouldLieInsideAnother) {
  Bytes cut = Photo(500);
  // The last box still claims 508 bytes but has only 408, so anything appended would fall within
  // its claimed range.
  cut.resize(cut.size() - 100);
  StoppedFile file(cut);
  EXPECT_THROW(Replace(file, Bytes(40, 1)), CZelException);
  EXPECT_EQ(file.bytes(), cut);

  Bytes open = Photo(500);  // the last box reaches to the end of the file, wherever that is
  const size_t mdat = open.size() - 508;
  // A size of 0 lets the box grow with the file. The save has to put the real size, 508, in its
  // place before adding a box behind it, which is why the start must equal Photo(500) again.
  std::fill_n(open.begin() + static_cast<ptrdiff_t>(mdat), 4, 0);
  StoppedFile second(open);
  Replace(second, Bytes(40, 1));
  EXPECT_EQ(ContentOf(second.bytes()), Bytes(40, 1));
  EXPECT_TRUE(StartsWith(second.bytes(), Photo(500)));

  // A box of ours before the picture, as cameras put it, with a damaged head.
  const Bytes ours = MakeBox("uuid", Bytes(kSettingsUserType.begin(), kSettingsUserType.end()) + Bytes(30, 5));
  // Our box starts at 24 with size 54, or 0x36. The changes make the size 0x40000036, beyond the
  // file, or 0x136, which ends inside the picture, or 0, which claims all the rest; the last one
  // breaks the type.
  for (const auto& [place, value] : {std::pair{0, 0x40}, {2, 0x01}, {3, 0x00}, {7, 0x00}}) {
    Bytes damaged = MakeBox("ftyp", Bytes(16, 'x')) + ours + Photo(500);
    damaged[24 + static_cast<size_t>(place)] = static_cast<uint8_t>(value);
    StoppedFile file(damaged);
    EXPECT_THROW(Replace(file, Bytes(40, 1)), CZelException) << place;
    EXPECT_EQ(file.bytes(), damaged) << place;
  }

  // Read as a size, the letters "note" give 0x6E6F7465, far more than the file holds; the other
  // note starts with zeros for both size and type.
  for (const Bytes& note : {Bytes{'n', 'o', 't', 'e', 'a', 'b', 'c', 0, 'd'}, Bytes(8) + Bytes{4, 0, 0, 0, 2}}) {
    const Bytes noted = Photo(500) + note;  // no box, but somebody's
    StoppedFile third(noted);
    EXPECT_THROW(Replace(third, Bytes(40, 1)), CZelException);
    EXPECT_EQ(third.bytes(), noted);
  }

  // The first box keeps its size of 24 and loses only its type. The second one ends at 239, and 16
  // zeros fill the file up to 255.
  Bytes typeless = MakeBox("ftyp", Bytes(16, 'x')) + MakeBox("meta", Bytes(207, 5));  // looks like an unfinished head
  std::fill_n(typeless.begin() + 4, 4, 0);
  typeless.resize(255);
  StoppedFile fourth(typeless);
  EXPECT_THROW(Replace(fourth, Bytes(40, 1)), CZelException);
  EXPECT_EQ(fourth.bytes(), typeless);
}

}  // namespace
