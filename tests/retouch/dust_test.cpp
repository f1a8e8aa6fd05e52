// Finding and repairing single specks, and the arithmetic of the camera's list.
#include <functional>
#include <random>

#include "retouch/dust/dust_list.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/rgb_view.h"
#include "tests/support/sample_image.h"

using namespace zel;

namespace {

constexpr int32_t kSide = 240;
using Ground = std::function<double(int32_t x, int32_t y)>;

// Multiplies the ground by 1 - depth in each pixel within radius of the speck, so a negative depth
// gives a bright spot, while radius 0 with depth 0 leaves the bare ground. The grain of -85 to 85
// comes from a generator with its default seed, so equal arguments give equal pictures.
CZelImage::Ref Dusty(const Ground& ground, tagZelPoint speck, double radius, double depth) {
  auto image = CZelImage::Create({kSide, kSide}, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  std::minstd_rand grain;
  for (int32_t y = 0; y < kSide; ++y) {
    for (int32_t x = 0; x < kSide; ++x) {
      const double light = ground(x, y) * (std::hypot(x - speck.x, y - speck.y) <= radius ? 1 - depth : 1);
      // The sum has to lie between 0 and 65535 before the cast. A ground of 30000 gives about
      // 18000 at depth 0.4 and about 42000 at depth -0.4.
      const auto sample = static_cast<uint16_t>(light + static_cast<double>(grain() % 171) - 85);
      for (uint32_t c = 0; c < 3; ++c) image->Samples<uint16_t>(c)[y][x] = sample;
    }
  }
  return image;
}

struct ListOptions {
  uint8_t version = 1;
  uint32_t pupil = 10000, referenceAperture = 8;
  uint16_t grid = 6000;
};
// The fixed part takes 24 bytes and the 16 words after it take 32, so a full list has 56 bytes,
// all numbers big-endian.
std::vector<uint8_t> ListOfOneEntry(const ListOptions& options) {
  ByteWriter list(ByteOrder::Big);
  list.Put(options.version).Put<uint8_t>(0).Put<uint32_t>(10000).Put(options.pupil);
  list.Put(options.referenceAperture).Put<uint32_t>(1).Put<uint16_t>(0).Put<uint16_t>(1).Put(options.grid);
  // The type of the loop variable matters: Put takes its width from its argument, and the bare
  // literals would go in as ints of four bytes.
  for (const uint16_t word : {4000, 6000, 4000, 0, 0, 6000, 1000, 0, 0, 0, 0, 0, 1, 3100, 2000, 4}) list.Put(word);
  return list.Take();
}

}  // namespace

TEST(DustRepair, BringsTheGroundBack) {
  // These are named objects because the cases hold references to them, and the tolerance further
  // down is chosen by comparing addresses.
  const Ground flat = [](int, int) { return 30000; }, slope = [](int x, int y) { return 20000 + 60 * x + 30 * y; },
               edge = [](int, int y) { return y < 120 ? 30000 : 33000; };
  const struct {
    const char* name;
    const Ground& ground;
    tagZelPoint speck;
    double radius = 8, depth = 0.4;
    uint32_t search = 30;
  } cases[] = {{"middle", flat, {120, 120}},
               {"left", flat, {3, 120}},
               {"top", flat, {120, 3}},
               {"right", flat, {236, 120}},
               {"corner", flat, {236, 236}},
               {"slope", slope, {120, 120}},
               {"on an edge", edge, {120, 120}},
               {"faint", flat, {120, 120}, 8, 0.033},
               {"wide", flat, {120, 120}, 32, 0.4, 60},
               {"tiny", flat, {120, 120}, 2, 0.4, 10}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The search also repairs the image in place, so the copy for the replay has to be taken
    // before it.
    const auto image = Dusty(c.ground, c.speck, c.radius, c.depth), replayed = image->Duplicate();
    WorkBudget budget({kSide, kSide});
    const auto position = CreateDustReductionPosition(*image, c.speck, c.search, 0, budget);
    ASSERT_TRUE(position);
    // The mean covers just the part of the disc that lies in the picture. The centre is inside in
    // each case, so pixels is never 0.
    double error = 0, pixels = 0;
    for (int32_t y = 0; y < kSide; ++y)
      for (int32_t x = 0; x < kSide; ++x)
        if (std::hypot(x - c.speck.x, y - c.speck.y) <= c.radius)
          error += std::abs(image->Samples<uint16_t>(1)[y][x] - c.ground(x, y)), ++pixels;
    // The grain alone has a mean of about 43. An untouched speck would give about 12000 at depth
    // 0.4 and 990 in the faint case, so a limit of 100 tells a repair from none.
    EXPECT_LT(error / pixels, &c.ground == &flat ? 100 : 400);

    EXPECT_TRUE(ReplayDustReductionPosition({*replayed, {}, {kSide, kSide}}, *position, CCopyStampInfo::kDustRepair0));
    test::ExpectSameImage(*replayed, *image);
  }
}

TEST(DustRepair, LeavesAloneWhatIsNoSpeck) {
  // The wire is a dark line over the columns 120 to 122 and the full height. The cloth swings
  // between 26000 and 34000 with a period of about 12.6 pixels.
  const Ground flat = [](int, int) { return 30000; }, wire = [](int x, int) { return x / 3 == 40 ? 9000 : 30000; },
               cloth = [](int x, int) { return 30000 + 4000 * std::sin(x / 2.0); };
  WorkBudget budget({kSide, kSide});
  EXPECT_FALSE(CreateDustReductionPosition(*Dusty(wire, {}, 0, 0), {120, 120}, 30, 0, budget));
  EXPECT_FALSE(CreateDustReductionPosition(*Dusty(flat, {120, 120}, 8, -0.4), {120, 120}, 30, 1, budget))
      << "too large for a bright one";
  // Where the list points, a spot has to be at the very place, and on calm ground.
  EXPECT_TRUE(CreateDustDeletePosition(*Dusty(flat, {120, 120}, 4, 0.4), {120, 120}, 30, nullptr));
  // The speck lies 18 pixels from the named place. That is within the search radius of 30, and it
  // is still refused.
  EXPECT_FALSE(CreateDustDeletePosition(*Dusty(flat, {138, 120}, 4, 0.4), {120, 120}, 30, nullptr));
  EXPECT_FALSE(CreateDustDeletePosition(*Dusty(cloth, {120, 120}, 6, 0.8), {120, 120}, 30, nullptr));
}

TEST(DustRepair, SurvivesAnyPlaceRadiusAndMask) {
  const auto image = test::SampleImage({9, 7});
  std::minstd_rand dice;
  for (const uint32_t radius : {0, 1, 2, 3, 12}) {
    for (int32_t at = -14; at < 24; ++at) {
      std::vector<uint8_t> cells((2 * radius + 1) * (2 * radius + 1));
      // The share of cells set to 127 goes with the place: all, three quarters, half and a quarter
      // in turn. at + 14 starts at 0, so the cast never wraps.
      for (uint8_t& cell : cells) cell = dice() % 8 >= static_cast<uint32_t>(at + 14) % 4 * 2 ? 127 : 0;
      auto spot = CCopyStampPositionInfo::Masked({at, at / 2}, radius, {}, {});
      // Played once while the spot has no brush mask yet. The result is ignored here, as the call
      // just has to come back.
      ReplayDustReductionPosition({*image, {}, {9, 7}}, spot, CCopyStampInfo::kDustDelete);
      ASSERT_EQ(spot.EncodeBrushMask(cells, {2 * radius + 1, 2 * radius + 1}), kZelError_None);
      // The picture has the columns 0 to 8, with 4 in the middle. With radius 2 this holds for at
      // from -1 to 9; at -2 just the outermost column of the mask would touch, which doesn't
      // count. Outside this range kDustRepair0 has to return false.
      const bool reaches = radius > 0 && std::abs(at - 4) < 4 + static_cast<int32_t>(radius);
      EXPECT_TRUE(reaches || !ReplayDustReductionPosition({*image, {}, {9, 7}}, spot, CCopyStampInfo::kDustRepair0));
      ReplayDustReductionPosition({*image, {}, {9, 7}}, spot, CCopyStampInfo::kDustRepair1);
    }
  }
}

TEST(DustList, FollowsPupilApertureAndDistortion) {
  // Gives the centre and radius of the first entry, or three zeros where the list yields no
  // entries, which is what Spot{} stands for below.
  const auto read = [](const std::vector<uint8_t>& list, double aperture, int32_t distortion = 0,
                       tagZelSize size = {6000, 4000}) {
    ZelDustDeleteParameters photo;
    photo.list = list, photo.imageSize = size, photo.aperture = aperture;
    photo.distortion.assign(12288, distortion);
    const auto entries = ReadDustDeleteEntries(photo);
    if (entries.empty()) return std::array<int32_t, 3>{};
    return std::array{entries[0].searched.centre.x, entries[0].searched.centre.y, entries[0].searched.radius};
  };
  using Spot = std::array<int32_t, 3>;
  EXPECT_EQ(read(ListOfOneEntry({}), 8), (Spot{3100, 2000, 23}));
  // The spot lies 100 pixels right of the middle of a 6000 x 4000 photo and on its middle row.
  // Shifts along the radius therefore change x and leave y at 2000: by 1 for half the pupil, by 5
  // for the distortion of 5000.
  EXPECT_EQ(read(ListOfOneEntry({.pupil = 5000}), 8), (Spot{3101, 2000, 23}));
  EXPECT_EQ(read(ListOfOneEntry({.referenceAperture = 22}), 4), (Spot{3100, 2000, 55}));
  EXPECT_EQ(read(ListOfOneEntry({}), 8, 5000), (Spot{3105, 2000, 23}));

  for (const auto& list : {ListOfOneEntry({.version = 4}), ListOfOneEntry({.pupil = 0}), ListOfOneEntry({.grid = 0})})
    EXPECT_EQ(read(list, 8), Spot{});
  EXPECT_EQ(read(ListOfOneEntry({}), std::nan("")), Spot{});
  // At half the width x becomes 3100 / 2 = 1550. A height that is off by 10 in 2000 still counts
  // as the same shape.
  for (const uint32_t height : {1990u, 2000u, 2010u})
    EXPECT_EQ(read(ListOfOneEntry({}), 8, 0, {3000, height})[0], 1550);
  for (const tagZelSize changed : {tagZelSize{4000, 4000}, {4000, 6000}, {6000, 3375}})
    EXPECT_EQ(read(ListOfOneEntry({}), 8, 0, changed), Spot{}) << "another program has cut or turned the picture";
  // Takes one byte off the end each time, so the lengths 55 down to 0 are tried, the empty list
  // included.
  for (std::vector<uint8_t> cut = ListOfOneEntry({}); !cut.empty();) {
    cut.pop_back();
    EXPECT_EQ(read(cut, 8), Spot{}) << cut.size();
  }
}
