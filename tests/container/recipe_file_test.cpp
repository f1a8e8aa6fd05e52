/*
 * Saves recipes of picture settings into small test photos, reads them back and checks what became
 * of the file around them. The RecipeFile tests go through CZelRecipeFileIO on real files in a
 * temporary folder, while the StoredRecipe tests call StoreRecipe on a StoppedFile, which can
 * break off a save at a chosen point. Settings puts one number into the recipe, and Stored or
 * ValueAndRating reads it back, so that number tells which save a file holds. The fixture
 * remembers the photo it made last, and later file contents are compared with it.
 */
#include "container/recipe_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/owned_box.h"
#include "container/or3_boxes.h"
#include "tests/support/photo_files.h"
#include "tests/support/stopped_file.h"
#include "tests/support/temporary_folder.h"

namespace {

using zel::MakeZel;
using Bytes = std::vector<uint8_t>;

// The same number goes into two properties so that Stored can notice a recipe mixed from two
// saves. A nonzero more adds a block of that many bytes, which makes the stored recipe longer. Its
// fill is the low byte of value, so 300 gives 44; the step through int64_t is needed because
// converting a double above 255 straight to uint8_t is undefined.
zel::ZelRef<CZelRecipe> Settings(double value, size_t more = 0) {
  auto recipe = MakeZel<CZelRecipe>();
  EXPECT_EQ(recipe->Set(zel::prop::ExposureCompensation, value), 0);
  EXPECT_EQ(recipe->Set(zel::prop::HueRotation, value), 0);
  if (more) {
    const Bytes block(more, static_cast<uint8_t>(static_cast<int64_t>(value)));
    EXPECT_EQ(recipe->SetPropertyData(kZelPropertyEmbeddedRecipe, 0, static_cast<uint32_t>(more), block.data()), 0);
  }
  return recipe;
}

struct Kind {
  const char* name;
  uint32_t kind;
  zel::test::PhotoFile (*make)();
};
// Tests pick entries by index, 0 for JPEG and 4 for OR3, so the order matters and a new kind
// belongs at the end.
const Kind kKinds[] = {
    {"a.jpg", kZelFileKind_JPEG, [] { return zel::test::JpegPhoto(); }},
    {"a.tif", kZelFileKind_TIFF, [] { return zel::test::TiffPicture(); }},
    {"a.orw", kZelFileKind_ORW, [] { return zel::test::OrwPhoto(); }},
    {"a.or2", kZelFileKind_OR2, [] { return zel::test::Or2Photo(); }},
    {"a.or3", kZelFileKind_OR3, [] { return zel::test::Or3Photo(); }},
};

std::string TextOf(const zel::test::PhotoFile& photo) { return {photo.bytes.begin(), photo.bytes.end()}; }

// The value that was stored, or the code with which reading it was refused, negative.
double Stored(const std::u16string& path, uint32_t kind) {
  auto recipe = MakeZel<CZelRecipe>();
  const ZelError error = MakeZel<CZelRecipeFileIO>(path, kind)->ReadRecipeBlock(*recipe);
  // Error 13 becomes -13. The tests store positive numbers, so a refusal cannot be mistaken for a
  // value.
  if (error != 0) return -static_cast<double>(error);
  // The two defaults differ on purpose: a recipe that lacks both properties fails here too, not
  // just one whose numbers disagree.
  EXPECT_EQ(recipe->GetOr(zel::prop::ExposureCompensation, -1), recipe->GetOr(zel::prop::HueRotation, -2));
  return recipe->GetOr(zel::prop::ExposureCompensation, -1);
}

class RecipeFile : public testing::Test {
 protected:
  // Starts again from a fresh photo, so what an earlier save added to the file of this name is
  // gone. Since photo_ holds one photo at a time, PictureIsUntouched is meaningful just for the
  // kind that was made last.
  std::u16string Make(const Kind& kind) {
    photo_ = TextOf(kind.make());
    folder_.Write(kind.name, photo_);
    return folder_.wide(kind.name);
  }
  // The picture as it was: every byte in front of what was added.
  bool PictureIsUntouched(const Kind& kind) { return folder_.Read(kind.name).starts_with(photo_); }

  TemporaryFolder folder_;
  std::string photo_;
};

TEST_F(RecipeFile, KeepsSettingsInEveryKindOfFile) {
  for (const Kind& kind : kKinds) {
    const auto path = Make(kind);
    // A photo that was never saved to must be refused with 13 rather than yield an empty recipe.
    EXPECT_EQ(Stored(path, kind.kind), -13) << kind.name;
    for (const double value : {1.0, 2.0, 3.0}) {
      auto recipe = Settings(value);
      ASSERT_EQ(recipe->Set(zel::prop::Rating, 4), 0);
      ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*recipe), 0) << kind.name;
      // For these kinds the save takes the rating out of the caller's recipe object, so code that
      // still needs the rating afterwards must hold its own copy.
      EXPECT_FALSE(recipe->HasValue(kZelPropertyRating));
      EXPECT_EQ(Stored(path, kind.kind), value) << kind.name;
      EXPECT_TRUE(PictureIsUntouched(kind)) << kind.name;
    }
  }
  const auto path = Make(kKinds[0]);
  auto empty = MakeZel<CZelRecipe>();
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kZelFileKind_JPEG)->WriteRecipeBlock(*empty), 0);
    // The growth is 172 bytes after the second save as well, which shows that a save replaces the
    // earlier block instead of adding another.
    EXPECT_EQ(folder_.Read("a.jpg").size(), photo_.size() + 172);
  }
  EXPECT_EQ(MakeZel<CZelRecipeFileIO>(folder_.wide("none.jpg"), kZelFileKind_JPEG)->ReadRecipeBlock(*empty), 34);
}

TEST_F(RecipeFile, ADecoderOfAJpegThatWasCutShortNeverMeetsTheBlock) {
  const auto path = Make(kKinds[0]);
  // Cutting ten bytes removes the end marker FF D9 with which a complete JPEG closes.
  photo_.resize(photo_.size() - 10);
  folder_.Write("a.jpg", photo_);
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kZelFileKind_JPEG)->WriteRecipeBlock(*Settings(1)), 0);
    // The save has to supply the missing marker in front of the block, so that a decoder stops
    // there and does not take settings for image data. The second round meets a file that already
    // has marker and block, and both must still directly follow the cut photo.
    EXPECT_TRUE(folder_.Read("a.jpg").starts_with(photo_ + "\xFF\xD9" + "OSTRA OPTIONAL DATA"));
    EXPECT_EQ(Stored(path, kZelFileKind_JPEG), 1);
  }
}

TEST_F(RecipeFile, TheReaderOfOR3FilesFindsTheBlock) {
  const Kind& kind = kKinds[4];
  const auto path = Make(kind);
  for (const double value : {1.0, 2.0, 3.0}) {
    ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(value)), 0);
    const std::string file = folder_.Read(kind.name);
    zel::MemorySource source({file.data(), file.size()});
    auto record = std::make_unique<ZelOR3ParseRecord>();
    ASSERT_EQ(zel::ParseOr3Container(source, *record), 0);
    EXPECT_EQ(file.substr(record->recipeOffset, 19), "OSTRA OPTIONAL DATA");
    // The size in the parse record counts the block up to and including its closing FF D9, hence
    // the last two bytes are at offset + size - 2.
    EXPECT_EQ(file.substr(record->recipeOffset + record->recipeSize - 2, 2), "\xFF\xD9");
  }
}

// Other programs rate pictures in the XMP packet, so that is where the rating stays, whatever else is changed here.
TEST_F(RecipeFile, TheRatingOfAHEIFFileIsKeptWhereOthersFindIt) {
  const auto rated = [&](const std::u16string& path) {
    auto recipe = MakeZel<CZelRecipe>();
    EXPECT_EQ(MakeZel<CZelRecipeFileIO>(path, kZelFileKind_HEIF)->ReadRecipeBlock(*recipe), 0);
    return recipe->GetOr(zel::prop::Rating, -1);
  };
  const auto save = [&](const std::u16string& path, int32_t rating) {
    auto recipe = Settings(1);
    if (rating >= 0) {
      EXPECT_EQ(recipe->Set(zel::prop::Rating, rating), 0);
    }
    EXPECT_EQ(MakeZel<CZelRecipeFileIO>(path, kZelFileKind_HEIF)->WriteRecipeBlock(*recipe), 0);
  };
  const std::string element = "<xmp:Rating>4</xmp:Rating>";
  const struct {
    const char* name;
    std::string rating;
    bool hasElement;
    bool inPacket;  // afterwards
  } files[] = {{"rated.heic", "4", true, true}, {"none.heic", "", true, true}, {"other.heic", "4", false, false}};
  for (const auto& file : files) {
    zel::test::HeifOptions options;
    options.rating = file.rating;
    std::string bytes = TextOf(zel::test::HeifBoxes(options));
    // The element is overwritten with as many spaces, because removing it would shift the bytes
    // behind it and make the offsets in the file wrong.
    if (!file.hasElement) bytes.replace(bytes.find(element), element.size(), element.size(), ' ');
    folder_.Write(file.name, bytes);
    const auto path = folder_.wide(file.name);
    save(path, -1);
    // Saving a recipe without a rating must not invent or erase one: "rated.heic" still answers 4,
    // the other two still have none.
    EXPECT_EQ(rated(path), file.rating.empty() || !file.hasElement ? -1 : 4) << file.name;
    save(path, 3);
    EXPECT_EQ(rated(path), 3) << file.name;
    // In "other.heic" the packet has no element to change, so the 3 just read back must come from
    // somewhere other than that element.
    EXPECT_EQ(folder_.Read(file.name).find("<xmp:Rating>3</xmp:Rating>") != std::string::npos, file.inPacket);
    if (file.inPacket) {
      save(path, -1);
      EXPECT_EQ(rated(path), 3) << file.name;
      const size_t size = folder_.Read(file.name).size();
      // One digit replaces another, so repeated saves must not make the file grow. The repeated 4
      // covers a save that changes nothing.
      for (const int32_t rating : {4, 4, 1, 5}) save(path, rating);
      EXPECT_EQ(rated(path), 5) << file.name;
      EXPECT_EQ(folder_.Read(file.name).size(), size) << file.name;
    }
  }
  // This test writes no a.jpg; asked for as HEIF, the answer is 32, not the 34 that the JPEG kind
  // gives for a missing file.
  EXPECT_EQ(MakeZel<CZelRecipeFileIO>(folder_.wide("a.jpg"), kZelFileKind_HEIF)->ReadRecipeBlock(*Settings(1)), 32);
}

TEST_F(RecipeFile, ThePackageDataStayTheLastOfTheFile) {
  auto package = CZelData::CreateFrom("0123456789", 10);
  // The tail is the ten bytes of the package followed by their count as four bytes, low byte
  // first: 0A 00 00 00.
  const std::string tail = std::string("0123456789") + '\x0A' + std::string(3, '\0');
  for (const Kind& kind : {kKinds[0], kKinds[4]}) {
    const auto path = Make(kind);
    folder_.Write(kind.name, photo_ + tail);
    size_t length = 0;
    for (const double value : {1.0, 2.0, 3.0, 4.0, 5.0, 6.0}) {
      ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(value), package.get()), 0);
      const std::string file = folder_.Read(kind.name);
      EXPECT_TRUE(file.ends_with(tail));
      // The first match being at the very end means that the tail occurs once, so a save moves the
      // package data and leaves no stale copy in front.
      EXPECT_EQ(file.find(tail), file.size() - tail.size());
      EXPECT_TRUE(PictureIsUntouched(kind));
      if (kind.kind == kZelFileKind_OR3) {
        EXPECT_EQ(Stored(path, kind.kind), value);
      }
      // The length after the fourth save is the bound for the sixth. Early saves may still
      // rearrange the file, but from then on it must not grow with each save.
      if (value == 4.0) length = file.size();
    }
    EXPECT_LE(folder_.Read(kind.name).size(), length);
  }
}

TEST_F(RecipeFile, AFullDiskLeavesTheFileAsItWas) {
  for (const Kind& kind : kKinds) {
    const auto path = Make(kind);
    ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(1)), 0);
    const std::string before = folder_.Read(kind.name);
    // The size limit applies to a whole process, so a child takes it and the test itself can go on
    // writing. The child leaves by _exit, which keeps it from running on into the rest of the
    // test.
    const pid_t child = fork();
    if (child == 0) {
      // There is room for 700 bytes more, while the second recipe carries a block of 5000, so the
      // save has to run out of space.
      const rlimit limit{before.size() + 700, before.size() + 700};
      setrlimit(RLIMIT_FSIZE, &limit);
      _exit(static_cast<int>(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(2, 5000))));
    }
    int status = 0;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    // The child passes the error of the save on as its exit code, which works because 40 fits into
    // the eight bits that an exit status keeps.
    EXPECT_EQ(WEXITSTATUS(status), 40) << kind.name;
    EXPECT_EQ(folder_.Read(kind.name), before) << kind.name;
  }
}

TEST_F(RecipeFile, AKilledSaveLeavesOldOrNewSettings) {
  for (const Kind& kind : {kKinds[0], kKinds[4]}) {
    const auto path = Make(kind);
    ASSERT_EQ(MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(1)), 0);
    double last = 1;
    for (int round = 0; round < 40; ++round) {
      const pid_t child = fork();
      if (child == 0) {
        for (double value = last + 1;; ++value) {
          // The extra length goes through 0, 3000 and so on up to 18000, for instance 3000 for
          // value 8 and none for 14, so new blocks are both longer and shorter than the ones they
          // replace.
          const auto more = static_cast<size_t>(value) % 7 * 3000;
          if (MakeZel<CZelRecipeFileIO>(path, kind.kind)->WriteRecipeBlock(*Settings(value, more)) != 0) _exit(1);
        }
      }
      // The multiplication and remainder come before the sum, so the wait lies between 1 and 81
      // ms: 8919 microseconds in round 1, 8109 in round 11. The kills thus fall at scattered
      // points of a save.
      usleep(static_cast<useconds_t>(1000 + round * 7919 % 80000));  // a save takes some 20 ms on a disk
      kill(child, SIGKILL);
      int status = 0;
      ASSERT_EQ(waitpid(child, &status, 0), child);
      // A child whose save failed leaves with code 1 instead of waiting for the signal, and that
      // is caught here.
      ASSERT_TRUE(WIFSIGNALED(status)) << kind.name;
      const double value = Stored(path, kind.kind);
      // Going back to an older number would mean that a finished save was lost; an unreadable
      // recipe is negative and fails too. The next child continues from the value found.
      ASSERT_GE(value, last) << kind.name;
      ASSERT_TRUE(PictureIsUntouched(kind)) << kind.name;
      last = value;
    }
    EXPECT_GT(last, 1) << kind.name;  // otherwise no save was ever reached
  }
}

// Bytes that the user chose, in the settings box of a file: they must not pass for the boxes of a hidden picture.
zel::ZelRef<CZelRecipe> NamedSettings(double value, int32_t rating) {
  auto recipe = Settings(value);
  // The 15 letters and their closing zero make 16 bytes. Inside them are "mdat" and "moov", the
  // names of real boxes, which a plain search for those names would hit.
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyCustomLooksetName, 0, 16, "filmdata smoove"), 0);
  EXPECT_EQ(recipe->Set(zel::prop::Rating, rating), 0);
  return recipe;
}

std::pair<double, int32_t> ValueAndRating(const Bytes& file) {
  zel::MemorySource source({file.data(), file.size()});
  auto recipe = MakeZel<CZelRecipe>();
  // The pair -1 and 0 stands for a file without a readable recipe. A readable recipe that has no
  // rating also gives 0 for the rating.
  if (zel::ReadStoredRecipe(source, *recipe) != 0) return {-1, 0};
  return {recipe->GetOr(zel::prop::ExposureCompensation, -1), recipe->GetOr(zel::prop::Rating, 0)};
}

Bytes HeifWithRating(const std::string& rating) {
  zel::test::HeifOptions options;
  options.rating = rating;
  return zel::test::HeifBoxes(options).bytes;
}

// First saves and later ones. A rating of -1 is longer than the packet has room for, so that the packet moves.
TEST(StoredRecipe, AStopAtAnyByteLeavesAFileThatOpensAndSaves) {
  const auto padded = [](Bytes photo, size_t size) {  // an ORW file ends with the place of its directory
    // The filler goes in front of the last four bytes so that they stay last. The wanted size must
    // not be below the present one, as the unsigned difference would wrap.
    photo.insert(photo.end() - 4, size - photo.size(), 0x11);
    return photo;
  };
  const std::pair<uint32_t, Bytes> photos[] = {{kZelFileKind_JPEG, zel::test::JpegPhoto().bytes},
                                               {kZelFileKind_ORW, zel::test::OrwPhoto().bytes},
                                               {kZelFileKind_ORW, padded(zel::test::OrwPhoto().bytes, 3830)},
                                               {kZelFileKind_OR3, zel::test::Or3Photo().bytes},
                                               {kZelFileKind_HEIF, HeifWithRating("4")},
                                               {kZelFileKind_HEIF, HeifWithRating("")}};
  for (const auto& [kind, photo] : photos) {
    for (const bool first : {true, false}) {
      zel::test::StoppedFile prepared(photo);
      if (!first) zel::StoreRecipe(prepared, kind, *NamedSettings(1, 3));
      // The stop moves on by one until a save gets through without being stopped. That last round
      // is checked as well, and there the new value is required.
      for (uint64_t stop = 0, stopped = 1; stopped; ++stop) {
        zel::test::StoppedFile file(prepared.bytes(), stop);
        try {
          zel::StoreRecipe(file, kind, *NamedSettings(2, -1));
        } catch (const zel::test::Stopped&) {
        }
        stopped = file.stopped();
        // Each stop is judged twice: with the bytes as a killed process leaves them, and as a
        // power failure might, with the stop as seed.
        for (const Bytes& left : {file.bytes(), file.AfterPowerFailure(static_cast<uint32_t>(stop))}) {
          SCOPED_TRACE(testing::Message() << "kind " << kind << (first ? ", first save" : "") << ", stop " << stop);
          const auto [value, rating] = ValueAndRating(left);
          // An old state is accepted just for a stopped save: -1 for no recipe if it was the first
          // one, otherwise the 1 stored beforehand.
          ASSERT_TRUE(value == 2 || (stopped && value == (first ? -1 : 1))) << value;
          if (kind == kZelFileKind_HEIF && value > 0) {
            ASSERT_EQ(rating, value == 2 ? -1 : 3);  // both old or both new
          }
          zel::test::StoppedFile again(left);
          zel::StoreRecipe(again, kind, *NamedSettings(3, 5));
          // Whatever the stop left behind, the next save must work. Kinds other than HEIF drop the
          // rating, so theirs reads as 0.
          ASSERT_EQ(ValueAndRating(again.bytes()), std::pair(3.0, kind == kZelFileKind_HEIF ? 5 : 0));
          if (kind != kZelFileKind_HEIF) {
            ASSERT_TRUE(std::equal(photo.begin(), photo.end(), again.bytes().begin()));
          }
          if (kind != kZelFileKind_ORW) continue;
          for (const Bytes* bytes : {&left, &again.bytes()})
            ASSERT_TRUE(std::equal(photo.end() - 4, photo.end(), bytes->end() - 4));
          // Remains of the stopped save must be reused or cut off, or the file would grow beyond
          // this bound.
          ASSERT_LT(again.length(), photo.size() + 400);
        }
      }
    }
  }
}

TEST(StoredRecipe, PaddingInTheSettingsBoxSwallowsNothing) {
  for (const bool behindBlock : {false, true}) {
    zel::test::StoppedFile file(zel::test::Or3Photo().bytes);
    Bytes content;
    if (behindBlock) {
      zel::StoreRecipe(file, kZelFileKind_OR3, *Settings(1));
      zel::EditableFileSource source(file);
      const auto box = zel::FindOwnedBox(source, zel::kSettingsUserType);
      content = source.ReadBlock(box->payload, box->payloadSize());
    }
    // The resize appends 24 zero bytes. They stand alone in the box in the first round and behind
    // a complete block in the second, and the save must find its way in both.
    content.resize(content.size() + 24);
    zel::ReplaceOwnedBox(file, zel::kSettingsUserType, content);
    zel::StoreRecipe(file, kZelFileKind_OR3, *Settings(2));
    EXPECT_EQ(ValueAndRating(file.bytes()).first, 2) << behindBlock;
  }
}

TEST(StoredRecipe, ADamagedPlaceOfTheRatingCostsNoSettings) {
  const Bytes photo = HeifWithRating("4");
  // Gives the offset of the first match, or the length of the photo if there is none.
  const auto placeOf = [&](const auto& bytes) {
    return std::search(photo.begin(), photo.end(), bytes.begin(), bytes.end()) - photo.begin();
  };
  const auto packet = static_cast<uint32_t>(placeOf(std::string_view("<x:xmpmeta")));
  // Looks for the offset of the packet, written as a big-endian 32-bit number, to find where the
  // file itself refers to the packet.
  const auto place = static_cast<size_t>(placeOf(zel::ByteWriter(zel::ByteOrder::Big).Put(packet).Take()));
  Bytes behindTheEnd = photo, cutThere = photo;
  // The reference now points just behind the last byte of the file.
  zel::StoreAs(behindTheEnd.data() + place, static_cast<uint32_t>(photo.size()), zel::ByteOrder::Big);
  constexpr size_t kDescription = 24;
  // One byte of the four-byte reference remains. The box that starts at offset 24 gets a new size
  // that ends it at the cut: with the reference at 500 the file has 501 bytes and the box 477.
  cutThere.resize(place + 1);
  zel::StoreAs(cutThere.data() + kDescription, static_cast<uint32_t>(cutThere.size() - kDescription),
               zel::ByteOrder::Big);
  for (const Bytes& damaged : {behindTheEnd, cutThere}) {
    zel::test::StoppedFile file(damaged);
    // The second save meets what the first one made of the damage, and must keep both value and
    // rating too.
    for (const double value : {1.0, 2.0}) {
      const auto recipe = Settings(value);
      EXPECT_EQ(recipe->Set(zel::prop::Rating, 3), 0);
      zel::StoreRecipe(file, kZelFileKind_HEIF, *recipe);
      EXPECT_EQ(ValueAndRating(file.bytes()), std::pair(value, 3));
    }
  }
}

TEST(StoredRecipe, ALongerRatingComesBackFromAFileWhoseLastBoxHasNoSize) {
  Bytes photo = HeifWithRating("4");
  const std::string text(photo.begin(), photo.end());
  // The four bytes in front of a box's name are its size, and a size of 0 means that the box
  // reaches to the end of the file. Anything merely appended would therefore become part of this
  // box.
  std::fill_n(photo.begin() + static_cast<ptrdiff_t>(text.rfind("mdat") - 4), 4, 0);
  zel::test::StoppedFile file(photo);
  zel::StoreRecipe(file, kZelFileKind_HEIF, *NamedSettings(1, -1));
  EXPECT_EQ(ValueAndRating(file.bytes()), std::pair(1.0, -1));
}

}  // namespace
