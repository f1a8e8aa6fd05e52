// Profiles, their manager, and pictures that change from one to another.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <thread>
#include <vector>

#include "base/parallel.h"
#include "colour/profiles/colour_grid.h"
#include "colour/profiles/colour_matching.h"
#include "colour/profiles/profile_files.h"
#include "colour/profiles/profile_manager.h"
#include "platform/colourmatching/colour_matching_module.h"
#include "tests/support/sample_picture.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

using namespace zel;

// The manager lives for one test only, so the plain pointers that Space returns must not be kept
// beyond it. The matching module stays loaded for the suite.
class Profiles : public testing::Test {
 protected:
  static void SetUpTestSuite() { ASSERT_EQ(LoadColourMatchingModule(), 0); }
  void SetUp() override { ASSERT_NE(manager = CZelColorProfileManager::GetInstance(), nullptr); }
  void TearDown() override { CZelColorProfileManager::DestroyInstance(); }

  CZelProfile* Space(int32_t id) { return manager->GetWorkingSpaceProfile(id); }

  CZelColorProfileManager* manager = nullptr;
};

// Returns a copy that a test may damage without touching the manager's profile. The profile must
// not be null and must be loadable.
std::vector<uint8_t> BytesOf(CZelProfile* profile) {
  const auto data = profile->GetLoadedData();
  return {data->data(), data->data() + data->size()};
}

// Makes a profile without a file. The kind says how the bytes are to be read, and nothing is
// checked here: bad bytes come to light when the profile is used.
ZelRef<CZelProfile> InMemory(const std::vector<uint8_t>& bytes, CZelProfile::Kind kind = CZelProfile::Kind::Icc) {
  return MakeZel<CZelProfile>(CZelData::CreateFrom(bytes.data(), bytes.size()), kind);
}

// Both are prime, so neither the rows nor the pixels divide evenly among several workers.
constexpr int32_t kWidth = 37, kHeight = 23;

// The same colours in any layout; 16-bit samples are those of 8 bits widened, so that all layouts can be compared.
struct Layout {
  // In model 3 the channels lie in reverse order. An order of 1 means a plane for each channel, 2
  // means samples side by side.
  uint32_t model, order, bits;
  bool aligned;
  uint32_t margin;  // the picture is a window into a larger one
  int32_t workers;
};

struct Pixels {
  CZelImage::Ref whole;
  // c always counts red, green, blue, whatever the layout. In model 3 with 8-bit samples side by
  // side, the red of pixel 4 is byte 4 * 3 + 2 = 14 of its row. That branch counts three samples
  // to a pixel, so model 4 can be used only with planes.
  uint8_t* SampleAt(int32_t x, int32_t y, int c) const {
    const uint32_t bytes = whole->bitsPerSample / 8, place = whole->colorModel == 3 ? 2 - c : c;
    if (whole->IsPlanar()) return whole->planes[place] + size_t{whole->rowBytes} * y + x * bytes;
    return whole->planes[0] + size_t{whole->rowBytes} * y + (x * 3 + place) * bytes;
  }
  uint32_t Get(int32_t x, int32_t y, int c) const {
    return whole->bitsPerSample == 8 ? *SampleAt(x, y, c) : LoadAs<uint16_t>(SampleAt(x, y, c));
  }
};

// The colours go into the inner window and the margin around it keeps what Create left there. With
// a margin of 3 the picture is 43 by 29, and sample 0,0 is stored at 3,3.
Pixels MakePicture(const Layout& layout) {
  const tagZelSize size{kWidth + 2 * layout.margin, kHeight + 2 * layout.margin};
  Pixels pixels{CZelImage::Create(size, layout.model, layout.order, layout.aligned, layout.bits)};
  const test::SamplePicture sample(kWidth, kHeight);
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      for (int c = 0; c < 3; ++c) {
        // Only the upper 8 bits are used even for 16-bit pictures; otherwise the layouts would
        // start from different colours. 0xAB is widened to 0xABAB.
        const uint32_t value = sample.At(x, y, c) >> 8;
        uint8_t* to = pixels.SampleAt(x + layout.margin, y + layout.margin, c);
        layout.bits == 8 ? * to = static_cast<uint8_t>(value) : (StoreAs(to, static_cast<uint16_t>(value * 257)), 0);
      }
    }
  }
  return pixels;
}

TEST_F(Profiles, EveryLayoutGivesTheSameColours) {
  // One planar 16-bit picture, converted with no override of the worker count, is the measure for
  // all the others.
  const Pixels reference = MakePicture({2, 1, 16, false, 0, 0});
  ASSERT_EQ(MatchImageColours(reference.whole.get(), Space(1), Space(2), 0, 2, 0), 1u);
  for (const Layout& layout : {Layout{2, 1, 16, true, 0, 1},
                               {2, 1, 8, false, 0, 3},
                               {3, 1, 16, false, 0, 8},
                               {2, 2, 8, false, 0, 1},
                               {2, 2, 8, true, 0, 8},
                               {3, 2, 8, false, 0, 2},
                               {2, 2, 16, false, 0, 5},
                               {3, 2, 16, true, 0, 8},
                               {2, 1, 16, false, 3, 4},
                               {2, 2, 8, false, 3, 4}}) {
    Pixels pixels = MakePicture(layout);
    const uint32_t m = layout.margin;
    // Narrowed as a step does it: the planes start inside, the rows keep their distance.
    const auto planes = pixels.whole->planes;
    if (m) {
      // Skips m rows and m pixels. With three 8-bit samples side by side and a margin of 3 that is
      // 3 rows and 9 bytes. From here on SampleAt counts from the corner of the window.
      const uint32_t offset = m * pixels.whole->rowBytes + m * pixels.whole->GetBytesPerPixel();
      for (uint32_t p = 0; p < pixels.whole->planeCount; ++p) pixels.whole->planes[p] += offset;
      pixels.whole->width = kWidth;
      pixels.whole->height = kHeight;
    }
    SetWorkerCountOverride(layout.workers);
    ASSERT_EQ(MatchImageColours(pixels.whole.get(), Space(1), Space(2), 0, 2, 0), 1u);
    // The override holds beyond this picture, so it is taken back before the next one and before
    // other tests.
    SetWorkerCountOverride(0);
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        for (int c = 0; c < 3; ++c) {
          const uint32_t wanted = reference.Get(x, y, c);
          // 16-bit samples must agree exactly, whatever the order, margin or number of workers.
          // 8-bit ones must equal the reference rounded to the nearest level, so 51400 is expected
          // as 200.
          ASSERT_EQ(pixels.Get(x, y, c), layout.bits == 8 ? (wanted + 128) / 257 : wanted)
              << layout.model << " " << layout.order << " " << layout.bits << " " << x << "," << y << "," << c;
        }
      }
    }
    pixels.whole->planes = planes;
  }
}

TEST_F(Profiles, NothingBehindTheLastPixelIsTouched) {
  const auto image = CZelImage::Create({5, 4}, 2, 2, true, 8);
  std::fill_n(image->planes[0], size_t{image->rowBytes} * 4, uint8_t{100});
  // The rows were made for five pixels, and now three count. The bytes from 9 on are no longer
  // part of the picture, although the rows keep their length.
  image->width = 3;
  // The first pixel of the last row gets a strong green, so that its conversion is certain to
  // show.
  image->planes[0][3 * image->rowBytes + 1] = 200;
  ASSERT_EQ(MatchImageColours(image.get(), Space(1), Space(2), 0, 2, 0), 1u);
  const uint8_t* lastRow = image->planes[0] + 3 * image->rowBytes;
  // Without this the loop below would also pass if the last row had not been converted at all.
  EXPECT_NE(lastRow[1], 200);
  for (uint32_t i = 9; i < image->rowBytes; ++i) EXPECT_EQ(lastRow[i], 100);
}

TEST_F(Profiles, ProofsAndChainsGoThroughTheProfileBetween) {
  const Layout layout{2, 1, 16, false, 0, 0};
  const Pixels plain = MakePicture(layout), proof = MakePicture(layout), chain = MakePicture(layout);
  // A proof in a wider space changes nothing but rounding.
  ASSERT_EQ(MatchImageColoursWithSimulation(proof.whole.get(), Space(1), Space(1), Space(2), 0, 2, 0), 1u);
  // Adobe RGB numbers taken as sRGB are paler.
  ASSERT_EQ(MatchImageColoursByMapping(chain.whole.get(), Space(1), Space(2), Space(1), Space(1), 0, 0), 1u);
  // The chain converts from space 1 to 2, then takes the numbers as space 1 and asks for space 1,
  // which changes nothing more. What remains is the plain conversion, made here for comparison.
  const Pixels converted = MakePicture(layout);
  ASSERT_EQ(MatchImageColours(converted.whole.get(), Space(1), Space(2), 0, 2, 0), 1u);
  for (int32_t x = 0; x < kWidth; ++x) {
    for (int c = 0; c < 3; ++c) {
      // 24 of 65535 is less than a tenth of an 8-bit level, enough for the rounding of the way
      // there and back.
      EXPECT_NEAR(proof.Get(x, 7, c), plain.Get(x, 7, c), 24);
      EXPECT_EQ(chain.Get(x, 7, c), converted.Get(x, 7, c));
    }
  }
  const Layout sideBySide{2, 2, 8, false, 0, 0};
  const Pixels interleaved = MakePicture(sideBySide), expected = MakePicture(sideBySide);
  // With null as the third profile the numbers are not taken for another space. As the second and
  // the last are the same, the outcome is again the plain conversion from 1 to 2.
  ASSERT_EQ(MatchImageColoursByMapping(interleaved.whole.get(), Space(1), Space(2), nullptr, Space(2), 0, 0), 1u);
  ASSERT_EQ(MatchImageColours(expected.whole.get(), Space(1), Space(2), 0, 2, 0), 1u);
  for (int32_t x = 0; x < kWidth; ++x) EXPECT_EQ(interleaved.Get(x, 3, 0), expected.Get(x, 3, 0));
}

TEST_F(Profiles, DamagedProfilesLeaveThePictureAlone) {
  const std::vector<uint8_t> good = BytesOf(Space(1));
  std::vector<ZelRef<CZelProfile>> bad;
  auto damaged = good;
  // An ICC profile begins with its own size in big-endian order. This one claims far more than
  // there is; the next claims 100 bytes, less than the header of 128.
  StoreAs<uint32_t>(damaged.data(), 0x7FFFFFFF, ByteOrder::Big);
  bad.push_back(InMemory(damaged));
  StoreAs<uint32_t>(damaged.data(), 100, ByteOrder::Big);
  bad.push_back(InMemory(damaged));
  // Three bytes behind the header, too few for the count of tags that takes four.
  bad.push_back(InMemory({good.begin(), good.begin() + 131}));
  bad.push_back(InMemory(std::vector<uint8_t>(58956), CZelProfile::Kind::Grid33));
  bad.push_back(InMemory(std::vector<uint8_t>(100), CZelProfile::Kind::Grid17));
  // Creating a profile for a missing file succeeds; the failure comes when its data is needed.
  bad.push_back(MakeZel<CZelProfile>(u"/there/is/no/profile.icc"));
  for (const Layout& layout : {Layout{2, 1, 16, false, 0, 0}, {2, 2, 8, false, 0, 0}, {4, 1, 16, false, 0, 0}}) {
    const Pixels pixels = MakePicture(layout), same = MakePicture(layout);
    const auto refused = [&](CZelProfile* from, CZelProfile* to) {
      return MatchImageColours(pixels.whole.get(), from, to, 0, 2, 0) == 0;
    };
    for (const auto& profile : bad) {
      // A bad profile is tried in each role: source, destination, the one simulated and the one in
      // the middle of a chain. One bad link must refuse the whole call before a sample is written.
      EXPECT_TRUE(refused(profile.get(), Space(2)));
      EXPECT_TRUE(refused(Space(2), profile.get()));
      EXPECT_EQ(MatchImageColoursWithSimulation(pixels.whole.get(), Space(1), Space(1), profile.get(), 0, 2, 0), 0u);
      EXPECT_EQ(MatchImageColoursByMapping(pixels.whole.get(), Space(1), profile.get(), Space(2), Space(2), 0, 0), 0u);
    }
    // Here the profiles are good, and only model 4 is refused, so the refusals above were not due
    // to the other two layouts.
    EXPECT_EQ(refused(Space(1), Space(1)), layout.model == 4);
    // Also covers the matching that just succeeded: from a space to itself, these samples keep
    // their values.
    for (int32_t x = 0; x < kWidth; ++x) ASSERT_EQ(pixels.Get(x, 5, 0), same.Get(x, 5, 0));
  }
}

TEST_F(Profiles, EmbeddedProfilesAreRecognised) {
  for (int32_t space = 1; space <= 5; ++space) {
    const auto bytes = BytesOf(Space(space));
    EXPECT_EQ(manager->IdentifyWorkingSpace(bytes.data(), static_cast<uint32_t>(bytes.size())), space);
  }
  auto bytes = BytesOf(Space(1));
  // The first 400 bytes are enough to tell the space.
  EXPECT_EQ(manager->IdentifyWorkingSpace(bytes.data(), 400), 1);
  // Other programs have profiles of their own, with texts and roundings that differ.
  bytes = BytesOf(Space(2));
  const uint8_t red[] = {'X', 'Y', 'Z', ' ', 0, 0, 0, 0, 0, 0, 0x9C};  // its X is 0.6097
  const auto primary = std::search(bytes.begin(), bytes.end(), std::begin(red), std::end(red));
  // The changes below write through this iterator, so the test has to stop if the bytes are not
  // there.
  ASSERT_NE(primary, bytes.end());
  // Byte 30 belongs to the date in the header. A comparison of whole files would fail from here
  // on, so the space has to be told by its colours.
  ++bytes[30];
  // The lowest byte of a number in 65536ths: one step is 0.000015, which passes as rounding.
  ++primary[11];
  const auto identify = [&] {
    return manager->IdentifyWorkingSpace(bytes.data(), static_cast<uint32_t>(bytes.size()));
  };
  EXPECT_EQ(identify(), 2);
  ++primary[10];  // by 0.004
  // One step of the higher byte is 256 / 65536. That makes it another primary, and -1 says that no
  // space fits.
  EXPECT_EQ(identify(), -1);
  EXPECT_EQ(manager->IdentifyWorkingSpace("none", 4), -1);
  EXPECT_EQ(manager->IdentifyWorkingSpace(nullptr, 4), -1);
}

TEST_F(Profiles, ProfilesAreFoundByIdAndStyle) {
  EXPECT_EQ(Space(6), nullptr);
  // Two ways to one object: the pointers are equal, not just the contents.
  EXPECT_EQ(manager->GetFixedWorkingSpaceProfile(2), Space(32));
  // 134 is left out because it has no profile, as checked below.
  for (int32_t style : {129, 130, 131, 132, 133, 135, 136}) {
    for (uint32_t space : {1u, 2u}) ASSERT_TRUE(manager->GetPresetProfile(style, space)->LoadData()) << style;
  }
  // Asking twice gives the same object, so the profile is kept and not made anew.
  EXPECT_EQ(manager->GetPresetProfile(129, 1), manager->GetPresetProfile(129, 1));
  EXPECT_EQ(manager->GetPresetProfile(134, 1), nullptr);
  EXPECT_EQ(manager->GetPresetProfile(129, 3), nullptr);
  EXPECT_EQ(ZelGetWorkingSpaceProfileFile(7), nullptr);
  EXPECT_TRUE(ZelGetWorkingSpaceProfileFile(3)->FileExists());
}

TEST_F(Profiles, TheHostsProfilesAreKeptByPath) {
  const TemporaryFolder one, other;
  // Both folders get a file of the same name, so only the full path tells the two apart.
  const auto write = [&](const TemporaryFolder& folder, int32_t space) {
    const auto bytes = BytesOf(Space(space));
    folder.Write("screen.icc", {bytes.begin(), bytes.end()});
    return folder.wide("screen.icc");
  };
  const auto a = write(one, 1), b = write(other, 2);
  const auto first = manager->GetDeviceProfile(a);
  ASSERT_TRUE(first);
  EXPECT_EQ(manager->GetDeviceProfile(a), first);
  const auto second = manager->GetDeviceProfile(b);
  EXPECT_NE(second, first);
  // As first is still held, its address cannot have been used again, so a different pointer means
  // a new object.
  EXPECT_NE(manager->GetDeviceProfile(a), first);  // one is kept; the first still serves who holds it
  EXPECT_TRUE(first->LoadData());
  // A missing file and an empty path give null right away, not a profile that fails later.
  EXPECT_FALSE(manager->GetSimulationProfile(u"/there/is/no/profile.icc"));
  EXPECT_FALSE(manager->GetSimulationProfile(u""));
}

TEST_F(Profiles, ANewCalibrationUnderTheOldPathCounts) {
  const TemporaryFolder folder;
  std::vector<uint8_t> last;
  // Both getters must give the bytes written last. ASSERT_TRUE leaves only this lambda, so the
  // test itself goes on after a failure.
  const auto expectTheLast = [&] {
    for (const auto& profile : {manager->GetDeviceProfile(folder.wide("screen.icc")),
                                manager->GetSimulationProfile(folder.wide("screen.icc"))}) {
      ASSERT_TRUE(profile);
      EXPECT_EQ(BytesOf(profile.get()), last);
    }
  };
  // The second round writes other bytes to the same path. Something kept by its path alone would
  // still give the first ones.
  for (const int32_t space : {1, 2}) {
    last = BytesOf(Space(space));
    folder.Write("screen.icc", {last.begin(), last.end()});
    expectTheLast();
  }
  std::filesystem::remove(folder.path() / "screen.icc");  // as a host does with a temporary file once it was used
  // With the file gone nothing can be read again, so what was loaded last has to serve.
  expectTheLast();
}

TEST_F(Profiles, ManyThreadsAskForOneProfile) {
  const auto path = ZelGetWorkingSpaceProfileFile(4);
  // Not loaded yet, so the threads compete for the first reading. That must happen once and give
  // all of them the same data.
  const auto unread = MakeZel<CZelProfile>(path->view());
  std::vector<CZelData*> data(8);
  std::vector<CZelProfile*> styles(8);
  std::vector<std::thread> threads;
  for (size_t i = 0; i < 8; ++i) {
    // i is captured by value because the loop goes on while the thread runs. Each thread writes
    // only its own slot, so the vectors need no lock.
    threads.emplace_back([&, i] {
      data[i] = unread->GetLoadedData().get();
      styles[i] = manager->GetPresetProfile(131, 2);
      EXPECT_TRUE(manager->GetDeviceProfile(path->view()));
    });
  }
  // All threads have to be done before the slots are read.
  for (std::thread& thread : threads) thread.join();
  for (size_t i = 0; i < 8; ++i) {
    EXPECT_EQ(data[i], data[0]);
    EXPECT_EQ(styles[i], styles[0]);
  }
}

}  // namespace
