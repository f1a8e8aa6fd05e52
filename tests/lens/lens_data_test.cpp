// Blocks of lens data: which record a lens finds, and the points that its grids give a shot.
#include <gtest/gtest.h>

#include "camera/model_table.h"
#include "lens/coefficients.h"
#include "lens/data/lens_entry.h"
#include "lens/data/lens_grids.h"
#include "property/parse_data.h"
#include "tests/support/lens_shots.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr ZelLensDataQuery kPrime{.lensId = 1, .focalLength = 50, .fNumber10 = 56, .setAperture = 160};

// No matching record and a refused block both come back as nullopt, so tests that need to tell
// them apart must use a block known to be good.
std::optional<ZelLensEntry> Evaluate(const std::vector<LensDataRecord>& records, const ZelLensDataQuery& query) {
  ZelLensEntry entry{};
  return EvaluateLensCorrectionData(entry, query, LensDataBlock(records)) ? std::optional(entry) : std::nullopt;
}

// The description only points into the block, so the caller has to keep the block alive, and
// unchanged in size, as long as the description is used.
ZelLensDescription DescriptionOf(uint32_t modelIndex, uint32_t lensId, const std::vector<uint8_t>& block) {
  ZelLensDescription description{};
  description.modelId = GetModelIdFromIndex(modelIndex);
  description.lensId = lensId;
  description.focalLength = 50;
  description.coarseDistance = 100;
  description.lensData = block.data();
  description.lensDataSize = static_cast<uint32_t>(block.size());
  return description;
}

TEST(LensData, ALensFindsTheFirstRecordWithItsKey) {
  std::vector<LensDataRecord> records;
  // Each record carries its own position as its light value: record 3 holds 103 everywhere. The
  // result of a query thus tells which record was found.
  const auto add = [&](std::array<uint16_t, 8> key, std::array<uint8_t, 16> marks = {}) {
    records.push_back(
        {.key = key, .marks = marks, .vignetting = LensDataRecord::Same(100 + static_cast<int>(records.size()))});
  };
  add({7, 9, 50, 0, 450});
  add({7, 0, 50, 0, 450});
  add({7, 0, 70, 24, 380});
  add({7, 0, 50, 0, 450}, {0, 0, 0, 0, 1});
  add({65535, 0, 28, 6, 10, 0x354});
  add({94, 0, 50, 0, 450, 0, 0, 5});
  add({8, 0, 50, 0, 450, 0, 0, 5});
  add({13, 0, 50, 0, 450}, {1, 2});
  add({124, 0, 50, 0, 450}, {0, 0, 1, 1});
  // The expected number is the record's position, or -1 for none. Focal lengths lose their
  // fraction, so 50.9 finds 50 and 51 finds nothing. Record 1 repeats the key of record 0 and is
  // never reached. For lens 0x354FFFF the low half is 65535 and the high half has to equal the
  // sixth word of the key, so 0x355FFFF fails. The last word of 5 is tolerated for lens 94 but not
  // for lens 8.
  const struct {
    ZelLensDataQuery query;
    int record;
  } kCases[] = {{{.lensId = 7, .focalLength = 50.9}, 0},
                {{.lensId = 7, .focalLength = 50, .shortestFocalLength = 24, .longestFocalLength = 70}, 2},
                {{.lensId = 7, .focalLength = 50, .hasConverter = true}, 3},
                {{.lensId = 7, .focalLength = 51}, -1},
                {{.lensId = 0x354FFFF, .focalLength = 9}, 4},
                {{.lensId = 0x355FFFF, .focalLength = 9}, -1},
                {{.lensId = 94, .focalLength = 50}, 5},
                {{.lensId = 8, .focalLength = 50}, -1},
                {{.lensId = 13, .focalLength = 50, .distortionMode = 2}, 7},
                {{.lensId = 13, .focalLength = 50}, -1},
                {{.lensId = 124, .focalLength = 50}, 8}};
  for (const auto& [query, record] : kCases) {
    const auto entry = Evaluate(records, query);
    EXPECT_EQ(entry ? entry->Vignetting[0] - 100 : -1, record) << std::hex << query.lensId;
  }
}

TEST(LensData, BlocksWhoseSizesDoNotAddUpAreRefused) {
  // Makes one fault at a time: a single word is overwritten in a good block, and the end is then
  // cut or padded with zeros.
  const auto changed = [](size_t offset, uint16_t word, std::ptrdiff_t more = 0) {
    auto block = LensDataBlock({{}});
    StoreAs(block.data() + offset, word, ByteOrder::Big);
    block.resize(static_cast<size_t>(std::ssize(block) + more));
    return block;
  };
  ZelLensEntry entry{};
  // The unchanged length must be accepted first; otherwise the refusals below would prove nothing.
  EXPECT_TRUE(EvaluateLensCorrectionData(entry, kPrime, changed(0, 0)));
  // Besides the faults noted at their lines, the list holds lengths that are one byte off either
  // way, a block without records and one of only five bytes.
  for (const auto& block : {changed(0, 0, -1), changed(0, 0, 1), changed(4, 65535), changed(2, 2),
                            changed(18, 830, -2),            // a grid that is too short
                            changed(26, 48 + 62768, 62768),  // the parts sum up to 65536
                            changed(48 + 48 + 828, 0x4400),  // the mark at the end of a grid
                            LensDataBlock({}), std::vector<uint8_t>(5)})
    EXPECT_FALSE(EvaluateLensCorrectionData(entry, kPrime, block)) << block.size();
}

TEST(LensData, GridsAreLinearInTheReciprocalsAndLevelBeyondTheirEnds) {
  // Four focal lengths form the zones. Each grid below varies along one axis only, so a result
  // shows the interpolation along that axis alone.
  LensDataRecord record{.key = {1, 0, 100, 20, 1000}, .focals = {20, 40, 60, 100}};
  record.vignetting = [](int, int, int aperture, int) { return 3000 + 1000 * aperture; };
  // Red and blue points alternate in the grid: index 4 is the third red one and index 5 the third
  // blue one. The blue value read below is therefore 5.
  record.aberration = [](int, int distance, int, int index) { return index % 2 == 0 ? 3000 + 1000 * distance : index; };
  record.distortion = [](int focal, int, int, int) { return 1000 * focal; };
  const auto at = [&](double focalLength, int16_t aperture, uint32_t position) {
    return Evaluate({record}, {.lensId = 1,
                               .focalLength = focalLength,
                               .focusPosition = position,
                               .shortestFocalLength = 20,
                               .longestFocalLength = 100,
                               .setAperture = aperture})
        .value();
  };
  // The grid levels are 3000, 4000, 5000 and 6000. 160 falls a little past the third level, while
  // 64 and 256 stay at the outer levels and are not carried further.
  for (const auto& [aperture, light] :
       {std::pair<int16_t, int>{256, 6000}, {192, 6000}, {160, 5058}, {128, 4000}, {64, 3000}})
    EXPECT_EQ(at(20, aperture, 0).Vignetting[5], light) << aperture;
  // In reciprocals 30 mm lies two thirds of the way from 20 to 40: (1/20 - 1/30) / (1/20 - 1/40)
  // gives 666. 48 mm is exactly halfway from 40 to 60, hence 1500. 10 and 200 mm take the values
  // of the end zones.
  for (const auto& [focalLength, value] : {std::pair{10.0, 1}, {30.0, 666}, {48.0, 1500}, {200.0, 3000}})
    EXPECT_NEAR(at(focalLength, 128, 0).Distortion[0], value, 1) << focalLength;
  // The near limit is 100, so the inverse distance runs from 1.5 to 1000 with the focus position.
  for (const auto& [position, value] : {std::pair{0u, 6000}, {152u, 4500}, {306u, 3500}, {1024u, 3000}})
    EXPECT_NEAR(at(20, 128, position).ChromaticAberrationR[2], value, 12) << position;
  EXPECT_EQ(at(20, 128, 0).ChromaticAberrationB[2], 5);
  EXPECT_EQ(at(20, 128, 0).DistortionBase[4], 4095);
}

TEST(LensData, ZoomsAreReadAtTheirRealAperture) {
  // Wide open the lens has f/2.8 at 20 mm and f/5.6 at 40 mm; the second focal zone was measured from there on.
  LensDataRecord record{.key = {1, 0, 100, 20, 1000}, .focals = {20, 40, 60, 100}, .openAperture = {0, 0, -11200, 840}};
  // The zone of 40 mm begins at f/5.6, where the lens opens, so the same index means another
  // f-number than in the first zone.
  record.apertures[1] = {56, 80, 110, 160};
  record.vignetting = [](int focal, int, int aperture, int) {
    return focal == 0 ? 2000 + 1000 * aperture : 7000 + 100 * aperture;
  };
  ZelLensDataQuery query{.lensId = 1,
                         .focalLength = 40,
                         .fNumber10 = 160,
                         .shortestFocalLength = 20,
                         .longestFocalLength = 100,
                         .openAperture = 96,
                         .setAperture = 96};
  // The set aperture equals the open one, so the shot counts as wide open at 40 mm. That is f/5.6,
  // the first level of the zone, and the recorded f/16 is ignored.
  EXPECT_EQ(Evaluate({record}, query)->Vignetting[0], 7000);
  query.openAperture = 100;  // wider than open: the recorded f-number holds
  // f/16 is the fourth level of the zone, so 7000 + 3 * 100.
  EXPECT_EQ(Evaluate({record}, query)->Vignetting[0], 7300);

  // At 30 mm and f/8 the zone of 20 mm weighs a third with 5000; that of 40 mm is carried from f/11 and f/16 to f/8.
  query.focalLength = 30, query.fNumber10 = 80;
  // In reciprocals the line through 7200 at f/11 and 7300 at f/16 reaches 7080 at f/8. The zone's
  // own f/8 level of 7100 is not used. The weighted result is about 6387.
  EXPECT_NEAR(Evaluate({record}, query)->Vignetting[0], (5000 + 2 * 7080) / 3, 2);
}

TEST(LensData, BlotSwitchesLookAtTheCellsAround) {
  // The query stays the same and a single byte of the grid is set, so only its place decides.
  // Bytes 3 and 23 turn the switch on with different colours; byte 0 does not, and the colour is
  // then 3.
  for (const auto& [byte, switched, colour] : {std::tuple{3, 1, 1}, {16 + 7, 1, 0}, {0, 0, 3}}) {
    LensDataRecord record;
    record.blot[static_cast<size_t>(byte)] = 1;
    const auto entry = Evaluate({record}, kPrime);
    EXPECT_EQ(entry->BlotSwitch, switched);
    EXPECT_EQ(entry->BlotColor, colour);
  }
}

TEST(LensData, TheDistanceSettingStartsWhereTheCameraFocused) {
  const auto block = LensDataBlock({{.key = {14, 0, 50, 0, 1000}},
                                    {.key = {1, 0, 50, 0, 1000}},
                                    {.key = {124, 0, 50, 0, 500}, .marks = {0, 0, 1, 1}, .farCode = 50},
                                    {.key = {15, 0, 50, 0, 1000}, .farCode = 1000}});
  const struct {
    uint32_t model, lens, recorded;
    int32_t position;
    uint32_t matters, special;
  } kCases[] = {{20, 14, 200, 511, 1, 0}, {20, 14, 50, 1023, 1, 0}, {20, 14, 0, 0, 1, 0},
                {20, 1, 200, 511, 0, 0},  {5, 14, 200, 0, 0, 0},    {30, 124, 0, 682, 1, 500},
                {20, 124, 0, 0, 0, 500},  {30, 15, 50, 0, 1, 0},    {30, 99, 200, 0, 0, 0}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << "camera " << c.model << ", lens " << c.lens << ", at " << c.recorded);
    // The call below writes the focus position into the description, so each case needs a fresh
    // one.
    ZelLensDescription description = DescriptionOf(c.model, c.lens, block);
    const ZelLensDataDefaults defaults = EvaluateLensDataDefaults(description, false, c.recorded);
    EXPECT_EQ(description.focusPosition, c.position);
    // The setting runs against the position: 0 gives 10, and 511 gives 513 * 10 / 1024, about
    // 5.01.
    EXPECT_DOUBLE_EQ(defaults.distance, (1024 - c.position) * 10.0 / 1024);
    EXPECT_EQ(defaults.flags.distanceMatters, c.matters);
    EXPECT_EQ(defaults.flags.specialWords[0], c.special);
  }
}

TEST(LensData, ShiftLensesCountOnlyWhereTheShotNamesThemSo) {
  const auto block = LensDataBlock({{.key = {94, 0, 50, 0, 450}}});
  const auto shot = MakeZel<CZelParseData>();
  ZelLensEntry entry{};
  // The record fits the lens by its key, yet it is refused until the shot itself is marked as
  // taken with such a lens. Nothing else changes between the two calls.
  EXPECT_FALSE(GetLensEntry(*shot, DescriptionOf(79, 94, block), &entry));
  shot->SetIfHeld(prop::IsTiltShiftLens, 1);
  EXPECT_TRUE(GetLensEntry(*shot, DescriptionOf(79, 94, block), &entry));
}

TEST(LensData, GroupsWithoutRadiiLeaveTablesThatHoldTheirValues) {
  // A value of 16384 everywhere means no distortion. Even with no radii to interpolate between,
  // the forward part must then be zero throughout.
  const auto block = LensDataBlock({{.radii = {}, .distortion = LensDataRecord::Same(16384)}});
  const auto shot = MakeZel<CZelParseData>();
  std::vector<int32_t> table(ZelLensTableEntries(ZelLensTable::Distortion));
  ASSERT_TRUE(BuildLensCorrectionParams(*shot, ZelLensTable::Distortion, DescriptionOf(79, 1, block), table));
  EXPECT_EQ(std::count(table.begin(), table.begin() + kForwardEntries, 0), kForwardEntries);
}

}  // namespace
