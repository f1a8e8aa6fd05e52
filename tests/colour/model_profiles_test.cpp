// The archives of the cameras' Looksets, and the cache on the disk.
#include "colour/looks/model_profiles.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "camera/model_table.h"
#include "colour/looks/preset_archive.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "property/process_wide.h"
#include "tests/support/preset_archives.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using namespace zel::test;

namespace {

// A variant of 0 stands for "same as the style", so Query(68, 1, 132) asks for variant 132, while
// Query(68, 1, 33, 131) keeps 33 and 131 apart. An actual variant of 0 cannot be asked for.
ZelLooksetQuery Query(uint32_t index, uint32_t space, uint32_t style, uint32_t variant = 0) {
  return {GetModelIdFromIndex(index), space, style, variant ? variant : style};
}

// Each test has a folder for the archive and another that serves as the process-wide temporary
// path, so the cache on the disk starts out empty. The tests put an archive in place, load a
// profile through it and judge the result by its bytes or by the chroma it leaves.
class ModelProfiles : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(LoadColourMatchingModule(), 0);
    ASSERT_NE(manager = CZelColorProfileManager::GetInstance(), nullptr);
    GetProcessWide().temporaryPath.Set(MakeZel<CZelPath>(std::u16string_view(temporary.wide())));
  }
  void TearDown() override {
    // The setting belongs to the process and would outlive the folder, which is a member of the
    // fixture and goes right after this.
    GetProcessWide().temporaryPath.Set(nullptr);
    CZelColorProfileManager::DestroyInstance();
  }

  // Writes the whole archive anew, so records of an earlier call are gone. The name is the one
  // looked up for the camera of index 68, which the loading tests query.
  void Install(const std::vector<uint8_t>& archive) { bin.Write("6371_ALL.bin", {archive.begin(), archive.end()}); }
  void Install(const char* name, const std::vector<uint8_t>& record) {
    // A record whose name merely begins with the wanted one is put first. A lookup that compared
    // only the beginning would stop there and get the wrong tables.
    const std::string longer = name + std::string("X");
    Install(WriteArchive({{longer.c_str(), GreyingRecord("none")}, {name, record}}));
  }
  // The base is the manager's own profile for style 132 in space 1, and the archive record that
  // belongs to this query is 6371_NS.BIN.
  ZelRef<CZelProfile> Neutral() {
    return LoadModelProfile(Query(68, 1, 132), bin.wide(), manager->GetPresetProfile(132, 1));
  }

  // What is left of the chroma of a green and of a blue, in percent.
  std::pair<int, int> ChromaLeft(const ZelRef<CZelProfile>& profile, int32_t space = 1) {
    const auto image = CZelImage::Create({2, 1}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    const auto at = [&](uint32_t c, int x) -> uint16_t& { return image->Samples<uint16_t>(c)[0][x]; };
    // The first pixel is green and the second blue, each with one channel at 40000 and the others
    // at 20000, which makes a chroma of 20000.
    for (uint32_t c = 0; c < 3; ++c) at(c, 0) = c == 1 ? 40000 : 20000, at(c, 1) = c == 2 ? 40000 : 20000;
    EXPECT_EQ(MatchImageColours(image.get(), profile.get(), manager->GetWorkingSpaceProfile(space), 0, 0, 0), 1u);
    // One percent of 20000 is 200, and adding 100 rounds: a difference of 17000 gives 85.
    return {(at(1, 0) - at(0, 0) + 100) / 200, (at(2, 1) - at(0, 1) + 100) / 200};
  }

  CZelColorProfileManager* manager = nullptr;
  const TemporaryFolder bin, temporary;
};

}  // namespace

TEST(PresetFileNames, FollowCameraStyleAndColourSpace) {
  // The last letter often tells the colour space, as in 6091_FDS.BIN for space 1 and 6461_FDA.BIN
  // for space 2. A null pointer means that there is no name at all, which differs from an empty
  // name. Names without a camera number, such as LS.ICC, occur where the query leads to a general
  // profile.
  const std::pair<ZelLooksetQuery, const char*> cases[] = {{Query(68, 1, 135), "6371_SS.BIN"},
                                                           {Query(103, 2, 136), "6461_FDA.BIN"},
                                                           {Query(7, 1, 129), "6051_S.BIN"},
                                                           {Query(11, 1, 129), nullptr},
                                                           {Query(12, 2, 132), nullptr},
                                                           {Query(7, 1, 134), nullptr},
                                                           {Query(14, 1, 129), nullptr},
                                                           {Query(14, 2, 129), "SA.ICC"},
                                                           {Query(14, 1, 136), "6091_FDS.BIN"},
                                                           {Query(21, 1, 130), "6171_PS.BIN"},
                                                           {Query(22, 2, 132), "6181_NA.BIN"},
                                                           {Query(22, 1, 131), "LS.ICC"},
                                                           {Query(85, 1, 133), "FS.ICC"},
                                                           {Query(64, 1, 136), "6361_FDS.BIN"},
                                                           {Query(68, 2, 134), "AdobeRGB.icc"},
                                                           {Query(68, 1, 7), ""},
                                                           {Query(21, 1, 33, 130), "6171_ptrs.BIN"},
                                                           {Query(7, 1, 34, 135), ""},
                                                           {Query(7, 2, 255, 134), "6051_std.BIN"},
                                                           {Query(22, 1, 35, 132), "6000.ICC"},
                                                           {Query(22, 2, 35, 131), "6181_stda.BIN"},
                                                           {Query(68, 1, 255, 134), "6000.ICC"},
                                                           {Query(72, 2, 255, 136), "6312_dtla.BIN"},
                                                           {Query(43, 1, 33, 129), "AdobeRGB.icc"},
                                                           {Query(0, 1, 129), nullptr}};
  for (const auto& [query, name] : cases) {
    const auto built = BuildPresetTableFileName(query);
    // The comparison minds upper and lower case, and null equals only null, so an empty name
    // cannot pass for a missing one.
    EXPECT_STREQ(built ? built->c_str() : nullptr, name) << GetModelIndex(query.model);
  }
}

TEST_F(ModelProfiles, TablesActInFrontOfTheStyleOrAlone) {
  // No archive has been installed yet, and that is no error: the result is simply null.
  EXPECT_FALSE(Neutral());
  Install("6371_NS.BIN", GreyingRecord("SEED"));
  // These tables take the chroma from green only. The 85 percent left of the blue come from the
  // style's profile behind them, since the same kind of tables leaves 100 when it acts alone
  // below.
  EXPECT_EQ(ChromaLeft(Neutral()), std::pair(0, 85));

  const ZelLooksetQuery user = Query(68, 1, 33, 131);
  Install("6371_lnds.BIN", GreyingRecord("SEED"));
  EXPECT_EQ(ChromaLeft(LoadModelProfile(user, bin.wide(), nullptr), 2), std::pair(0, 100));
  // The profile can be loaded from this record, yet it gives no change function; the next record
  // gives both.
  EXPECT_FALSE(ReadPresetArchive(user, bin.wide()));
  Install("6371_lnds.BIN", GreyingRecord("SDEX"));
  // The new record counts at once. A profile merged with a style would still come from the disk,
  // as MergedProfilesAreKeptOnTheDisk shows.
  EXPECT_EQ(ChromaLeft(LoadModelProfile(user, bin.wide(), nullptr), 2), std::pair(0, 0));
  const RgbColour blue = ReadPresetArchive(user, bin.wide()).value()({0.2, 0.2, 0.6});
  EXPECT_NEAR(blue.blue, blue.red, 1e-9);
}

TEST_F(ModelProfiles, PackedProfilesComeBackByteForByte) {
  const std::vector<uint8_t> profile = SamplePackableProfile();
  Install("6371_NS.BIN", PackedProfileRecord(profile, kSampleGridAt, 3));
  const auto loaded = Neutral();
  ASSERT_TRUE(loaded);
  // Equality of all bytes also shows that a packed profile is handed out whole: the style profile
  // that Neutral passes along leaves no trace in it.
  EXPECT_TRUE(std::ranges::equal(IccBytes(*loaded).span(), profile));
}

TEST_F(ModelProfiles, AnArchiveThatCannotBeReadIsNotMissing) {
  const auto archive = bin.path() / "6371_ALL.bin";
  // A directory of that name exists but cannot be read, so both ways of loading must throw. Null
  // is kept for an archive that is not there, which the last line checks once the directory is
  // gone.
  std::filesystem::create_directory(archive);  // which cannot be read as a file
  EXPECT_THROW(Neutral(), CZelException);
  EXPECT_THROW(ReadPresetArchive(Query(68, 1, 33, 131), bin.wide()), CZelException);
  std::filesystem::remove(archive);
  EXPECT_FALSE(Neutral());
}

TEST_F(ModelProfiles, DamagedRecordsGiveNothing) {
  for (const auto& record :
       {GreyingRecord("SEED"), GreyingRecord("SDEX"), PackedProfileRecord(SamplePackableProfile(), kSampleGridAt, 3)}) {
    const auto archive = WriteArchive({{"A", record}});
    for (size_t length = 0; length < record.size(); ++length) {
      // The copy has exactly the cut length, so a reader that goes too far leaves the buffer
      // instead of finding the rest of the record.
      const std::vector<uint8_t> cut(record.begin(), record.begin() + static_cast<ptrdiff_t>(length));
      ASSERT_FALSE(ArchiveTables::Read(cut)) << length;
      ASSERT_TRUE(UnpackArchiveProfile(cut).empty()) << length;
      // The archive as a whole is cut as well, and a record that is no longer complete must not be
      // found, not even in part.
      ASSERT_TRUE(FindArchiveRecord(ByteView(archive).Part(0, length), "A").empty());
    }
    for (size_t at = 0; at < archive.size(); ++at) {
      auto damaged = archive;
      // A single byte is spoiled at each place in turn: in names, lengths and contents alike. The
      // record may then be found or not, and both are fine as long as what is read stays within
      // bounds.
      damaged[at] = 0xFF;
      const ByteView found = FindArchiveRecord(damaged, "A");
      if (const auto tables = ArchiveTables::Read(found)) {
        ASSERT_TRUE(std::isfinite(tables->formula({0.2, 0.6, 0.2}).red));
      }
      // The limit keeps a damaged length from turning into a huge profile; an empty result passes
      // too.
      ASSERT_LE(UnpackArchiveProfile(found).size(), 300000u);
    }
  }
}

TEST_F(ModelProfiles, MergedProfilesAreKeptOnTheDisk) {
  constexpr const char* kKept = "icc/6371_NS.BIN";
  Install("6371_NS.BIN", GreyingRecord("SEED"));
  ASSERT_TRUE(Neutral());
  const std::string kept = temporary.Read(kKept);
  EXPECT_EQ(kept.size(), 217756u);

  Install("6371_NS.BIN", GreyingRecord("SDEX"));
  // The archive now greys blue as well, but the kept profile is used, so the outcome is still that
  // of the old record.
  EXPECT_EQ(ChromaLeft(Neutral()), std::pair(0, 85));
  // One copy lacks its first byte, the other has 4096 zeros in the middle and its full length. The
  // second would pass a check of the size alone.
  for (const std::string& damaged : {kept.substr(1), std::string(kept).replace(5000, 4096, 4096, '\0')}) {
    temporary.Write(kKept, damaged);
    // The damaged file is dropped and the profile is merged again, this time from the record now
    // installed, so nothing is left of the blue either.
    EXPECT_EQ(ChromaLeft(Neutral()), std::pair(0, 0));
    EXPECT_NE(temporary.Read(kKept), damaged);
  }

  // A link that somebody put there is replaced, not followed.
  bin.Write("precious", "mine");
  // The kept file has to go first, as a link cannot be made under a name that is taken.
  std::filesystem::remove(temporary.path() / kKept);
  std::filesystem::create_symlink(bin.path() / "precious", temporary.path() / kKept);
  ASSERT_TRUE(Neutral());
  EXPECT_EQ(bin.Read("precious"), "mine");
}

// A fork gives two processes that use one cache folder at the same time. Both remove and rebuild
// the kept file, and each compares what it loads with the profile made before the fork.
TEST_F(ModelProfiles, TwoProgramsShareTheCache) {
  Install("6371_NS.BIN", GreyingRecord("SEED"));
  const auto first = Neutral();
  const auto work = [&] {
    // The outcome is gathered in a flag instead of expectations, because a failure noted in the
    // child would not reach the parent's test report; only the exit status does.
    bool sound = true;
    for (int round = 0; round < 20; ++round) {
      std::error_code gone;
      // Every second round forces a rebuild. The other process may have removed the file already,
      // and the error code keeps that from throwing.
      if (round % 2 == 0) std::filesystem::remove(temporary.path() / "icc/6371_NS.BIN", gone);
      const auto again = Neutral();
      const size_t seen = temporary.Read("icc/6371_NS.BIN").size();
      // At any moment the file is either absent, which reads as size 0, or complete with 217756
      // bytes. A half-written one must not be seen under the final name.
      sound = sound && again && std::ranges::equal(IccBytes(*again).span(), IccBytes(*first).span()) &&
              (seen == 0 || seen == 217756);
    }
    return sound;
  };
  const pid_t other = fork();
  // The child leaves by _exit, so neither the fixture's end nor its destructors run there; they
  // would delete the folders that the parent still works in.
  if (other == 0) _exit(work() ? 0 : 1);
  EXPECT_TRUE(work());
  // Starts as a failure, so that the test does not pass if waitpid leaves it unset.
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  // The child has ended by now, so the folder is at rest: just the kept file, and no leftovers
  // from writing it.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(temporary.path() / "icc"), {}), 1);
}
