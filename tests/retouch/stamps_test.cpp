// Brushes, the pixel work of stamps, and the choice of records for a part of the picture.
#include <random>

#include "image/picture_operations.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

constexpr tagZelSize kSize{200, 150};
const Rect kWhole{0, 0, kSize.width, kSize.height};

// x and y count from the middle of the mask and must not exceed its radius, as there is no check.
// The radius comes from SetParams, so that call has to go first.
int WeightAt(ZelBrushMask& mask, int64_t x, int64_t y) {
  return mask.Weights().Row(mask.radius() + y)[mask.radius() + x];
}

// Each move is a pair of source and destination. The first one opens the record and the others are
// added to it, so moves must not be empty.
void AddStroke(CZelCopyStampHistoryData& history, uint32_t shape, uint32_t size,
               const std::vector<std::pair<tagZelPoint, tagZelPoint>>& moves) {
  history.AddCopyStampRecord({}, shape, size, moves[0].first, moves[0].second, {}, 1);
  for (size_t i = 1; i < moves.size(); ++i)
    history.AddPosition(CCopyStampPositionInfo::Stamp(moves[i].first, moves[i].second, size, {}, 1));
}

}  // namespace

TEST(StampMasks, HaveTheirProfiles) {
  CZelStampMask mask;
  mask.SetParams(CZelStampMask::kSoft, 4);
  // The soft mask of size 4 reaches 6 pixels to each side of its middle, hence 13 x 13.
  EXPECT_EQ(mask.Weights().size(), (Size{13, 13}));
  EXPECT_EQ((std::array{WeightAt(mask, 0, 0), WeightAt(mask, 0, 3), WeightAt(mask, -6, 0)}),
            (std::array{16384, 2217, 5}));
  mask.SetParams(CZelStampMask::kHard, 10);
  // The hard mask is full up to its size and falls to 0 within one pixel. (8, -6) is exactly 10
  // away and full; (-3, 10) is 10.44 away, which leaves 0.56 * 16384 = 9170.
  EXPECT_EQ((std::array{WeightAt(mask, 8, -6), WeightAt(mask, -3, 10), WeightAt(mask, 0, 11)}),
            (std::array{16384, 9170, 0}));

  CZelStampGainMask gain;
  gain.SetParams(20, 50);
  // The gain mask is full up to 20, has half its weight at 25 and ends at 30, which is 50 % beyond
  // its size. (30, 1) is just past that end.
  EXPECT_EQ((std::array{WeightAt(gain, 20, 0), WeightAt(gain, 0, 25), WeightAt(gain, -30, 0), WeightAt(gain, 30, 1)}),
            (std::array{16384, 8192, 109, 0}));
}

// Also where source and destination overlap, and across every edge.
TEST(StampCopy, BlendsFromThePictureAsItWas) {
  const auto image = SampleImage(kSize, kZelColorModel_BGR);
  // From here on all coordinates count from the corner of the valid rectangle, so its offset of 7
  // and 5 doesn't appear in them.
  image->SetValidRect(7, 5, 180, 140);
  const Rect valid{0, 0, 180, 140};
  std::minstd_rand dice;
  // Both ends are included. The cast to a signed type comes first, so that a negative low works.
  const auto between = [&](int64_t low, int64_t high) { return low + static_cast<int64_t>(dice()) % (high - low + 1); };
  CZelStampMask mask;
  for (uint32_t round = 0; round < 60; ++round) {
    mask.SetParams(round % 2, static_cast<uint32_t>(between(1, 30)));
    // Two rounds of three move the source by 2 pixels at most, so that it overlaps the destination
    // in all but the smallest stamps.
    const int64_t far = round % 3 == 0 ? 100 : 2;
    const Point to{between(-20, 200), between(-20, 160)}, by{between(-far, far), between(-far, far)};
    // The expected picture is computed before the stamp is set. It reads from the untouched image
    // and writes to the copy, so no blended sample is read again.
    const auto expected = image->Duplicate();
    const RgbView16 before = *RgbView16::Of(*image), after = *RgbView16::Of(*expected);
    const Rect square = SquareAround(to, mask.radius()).Intersect(valid);
    for (auto y = static_cast<int32_t>(square.y); y < square.bottom(); ++y) {
      for (int64_t x = square.x; x < square.right(); ++x) {
        // A pixel whose source falls outside the valid area keeps its value, even under the full
        // weight of the mask.
        if (!valid.Contains({x + by.x, y + by.y, 1, 1})) continue;
        const double share = WeightAt(mask, x - to.x, y - to.y) / 16384.0;
        for (size_t c = 0; c < 3; ++c)
          after.planes[c][y][x] =
              RoundToInt<uint16_t>(before.planes[c][y + static_cast<int32_t>(by.y)][x + by.x] * share +
                                   before.planes[c][y][x] * (1 - share));
      }
    }
    ZelStampPosition(ZelStampCanvas(*image), {to.x + by.x, to.y + by.y}, to, std::nullopt, mask);
    ASSERT_NO_FATAL_FAILURE(ExpectSameImage(*image, *expected)) << round;
  }
}

// Workers share those rows of a large stamp that read none of each other.
TEST(StampCopy, ReadsNothingThatItHasWritten) {
  CZelStampMask mask;
  mask.SetParams(CZelStampMask::kSoft, 300);
  // The offsets range from source rows 300 away, in both directions, to the same row and the very
  // next one, where the order of the rows matters most.
  for (const Point by : {Point{5, 300}, {-5, -300}, {9, 0}, {0, 1}}) {
    const auto image = SampleImage({900, 900}), before = image->Duplicate(), expected = image->Duplicate();
    const Point to{440, 460}, source{to.x + by.x, to.y + by.y};
    ZelStampPosition(ZelStampCanvas(*image), source, to, std::nullopt, mask);
    // This canvas gets a second image to read from, so its result can't depend on the order in
    // which the rows are written.
    ZelStampPosition(ZelStampCanvas(*expected, before.get()), source, to, std::nullopt, mask);
    ASSERT_NO_FATAL_FAILURE(ExpectSameImage(*image, *expected)) << by.y;
  }
}

// Each record paints a square of its own grey, the picture turns meanwhile, and there is memory for the last records
// only.
TEST(CoveredPixels, BringBackTheLastRecordsAndTheStart) {
  auto image = SampleImage(kSize);
  std::vector<CZelImage::Ref> before;
  // The limit of 131072 bytes is less than one whole picture, which takes 200 * 150 * 3 * 2 =
  // 180000.
  ZelCoveredPixels covered(size_t{1} << 17);
  const auto turn = [](const CZelImage& picture) {
    CZelImage::Ref turned;
    // EXPECT and not ASSERT, since ASSERT returns without a value and the lambda has to return
    // one.
    EXPECT_EQ(picture.CreateRotatedImage(90, 0, nullptr, &turned), kZelError_None);
    return turned;
  };
  std::minstd_rand dice;
  const auto below = [&](int64_t end) { return static_cast<int64_t>(dice()) % end; };
  for (size_t record = 5; record < 25; ++record) {
    before.push_back(image->Duplicate());
    const RgbView16 pixels = *RgbView16::Of(*image);
    covered.Begin(record, pixels.size());
    for (int move = 0; move < 4; ++move) {
      // Halfway through, the same record is taken up again. What it saved in its first two moves
      // has to stay with it.
      if (move == 2) covered.Continue(record, pixels.size());
      const Rect square =
          Rect{below(220) - 20, below(220) - 20, 1 + below(60), 1 + below(60)}.Intersect(Rect::Of(pixels.size()));
      // Saving has to come before the fill below, or the grey would be kept in place of the
      // covered pixels. Squares of one record may overlap, and the first state is the one that
      // counts.
      covered.Save(pixels, square);
      for (int64_t y = square.y; y < square.bottom(); ++y)
        for (size_t c = 0; c < 3; ++c)
          std::fill_n(pixels.planes[c][static_cast<int32_t>(y)] + square.x, square.width,
                      static_cast<uint16_t>(record));
    }
    // Turns after the records 6, 12, 18 and 24. The saved pixels, the picture and all earlier
    // copies turn together, otherwise the comparisons at the end would not line up.
    if (record % 6 != 0) continue;
    covered.RotateQuarterTurn(ZelQuarterTurn::Clockwise);
    image = turn(*image);
    for (CZelImage::Ref& picture : before) picture = turn(*picture);
  }
  // Records 5 to 24 were begun, so 4 and 25 are unknown. Record 5 has been dropped for want of
  // room, which also ends the loop below before record - 5 could wrap.
  EXPECT_FALSE(covered.Knows(4) || covered.Knows(25) || covered.Holds(5));
  size_t held = 0;
  // Goes from the newest record backwards, because each restore starts from the picture as the
  // later ones left it. It stops at the first record that is no longer held.
  for (size_t record = 24; covered.Holds(record); --record, ++held) {
    covered.Restore(record, *RgbView16::Of(*image));
    ASSERT_NO_FATAL_FAILURE(ExpectSameImage(*image, *before[record - 5])) << record;
  }
  EXPECT_GT(held, 2u);
  // The start comes back although records in between have been dropped and can't be restored one
  // by one.
  covered.RestoreAll(*RgbView16::Of(*image));
  ExpectSameImage(*image, *before[0]);
}

TEST(CurveBlend, LooksLikeTheBlendOfTheCodedSamples) {
  BlendCurve::Table coded;
  for (size_t i = 0; i < coded.size(); ++i)
    coded[i] = RoundToInt<uint16_t>(16383 * std::sqrt(static_cast<double>(i) / 16383));
  // The square root stands for a tone curve: 4000 has the code 8095 and 12000 has 14021. Their
  // mean of 11058 leads back to 7464.
  const BlendCurve curve(coded);
  // Half way between the codes of 4000 and 12000 lies that of 7464, which is 56.7 % of the first.
  EXPECT_NEAR(ZelFindCurveBlendWeight(4000, 12000, 8192, curve), 9289, 8);
  EXPECT_EQ(ZelFindCurveBlendWeight(4000, 12000, 0, curve), 0);
  std::minstd_rand dice;
  for (int i = 0; i < 10000; ++i) {
    // Both samples start at 1000, so the steep beginning of the curve is left out. The weight
    // covers 0 to 16384, both included.
    const auto a = 1000 + static_cast<int32_t>(dice() % 15000), b = 1000 + static_cast<int32_t>(dice() % 15000),
               weight = static_cast<int32_t>(dice() % 16385);
    const int32_t found = ZelFindCurveBlendWeight(a, b, weight, curve);
    if (std::abs(found - weight) >= 3276) continue;  // as far as it may go
    ASSERT_NEAR(curve.Coded(BlendByWeight(a, b, found)), BlendByWeight(curve.Coded(a), curve.Coded(b), weight), 5)
        << a << ", " << b << ", " << weight;
  }
}

TEST(CopyStampApplyer, PlaysAPartFromTheAreasThatItNames) {
  const auto history = MakeZel<CZelCopyStampHistoryData>();
  std::minstd_rand dice;
  const auto anywhere = [&] {
    return tagZelPoint{static_cast<int32_t>(dice() % 240) - 20, static_cast<int32_t>(dice() % 190) - 20};
  };
  for (uint32_t i = 0; i < 12; ++i) {  // the source does not keep its offset from one move to the next
    const tagZelPoint to = anywhere();
    AddStroke(*history, i % 2, 2 + i / 2, {{anywhere(), to}, {anywhere(), {to.x + 30, to.y - 9}}});
  }
  // plain stays as it is to supply the areas, while whole gets the full history and is the
  // reference for each tile.
  const auto plain = SampleImage(kSize), whole = plain->Duplicate();
  ASSERT_EQ(CZelCopyStampApplyer(kWhole.size(), kWhole, *history, nullptr).ApplyToImage(*whole, kWhole),
            kZelError_None);

  // 8 columns and 6 rows of 25 x 25 pixels cover the 200 x 150 picture without a gap.
  for (int64_t tile = 0; tile < 48; ++tile) {
    const Rect request{tile % 8 * 25, tile / 8 * 25, 25, 25};
    CZelCopyStampApplyer applyer(kWhole.size(), request, *history, nullptr);
    const auto known = CZelImage::Create(kSize, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
    // Just the named areas and the request itself are copied from the picture. If the applyer left
    // out a source that it needs, the tile would come out different.
    std::vector<Rect> areas(applyer.GetRects().begin(), applyer.GetRects().end());
    areas.push_back(request);
    for (const Rect& area : areas)
      ASSERT_EQ(MergeImage(*plain, area.Record(), *known, {area.Record().x, area.Record().y}), kZelError_None);
    const Rect bounds = applyer.GetBounds();
    const auto canvas = CopyOfArea(*known, bounds);
    // An area that doesn't match the bounds is refused. The canvas must not change in that case,
    // since the next call plays on it.
    EXPECT_EQ(applyer.ApplyToImage(*canvas, Grown(bounds, -1)), kZelError_NullPointer);
    ASSERT_EQ(applyer.ApplyToImage(*canvas, bounds), kZelError_None);
    // The canvas begins at the corner of the bounds, so the request has to be moved by it before
    // the comparison.
    ASSERT_NO_FATAL_FAILURE(ExpectSameImage(*CopyOfArea(*canvas, {request.x - bounds.x, request.y - bounds.y, 25, 25}),
                                            *CopyOfArea(*whole, request)))
        << tile;
  }
}

TEST(CopyStampApplyer, PlaysSideBySideWhatAHandDidInOrder) {
  const auto history = MakeZel<CZelCopyStampHistoryData>();
  const auto byHand = SampleImage(kSize), replayed = byHand->Duplicate();
  std::minstd_rand dice;
  const auto anywhere = [&] {
    return tagZelPoint{static_cast<int32_t>(dice() % 200), static_cast<int32_t>(dice() % 150)};
  };
  CZelStampMask mask;
  // 600 small stamps on 200 x 150 pixels often read or cover what an earlier one painted. Records
  // may run side by side just where this makes no difference to the result.
  for (uint32_t i = 0; i < 600; ++i) {
    const tagZelPoint from = anywhere(), to = anywhere();
    AddStroke(*history, i % 2, 2 + i % 5, {{from, to}});
    mask.SetParams(i % 2, 2 + i % 5);
    ZelStampPosition(ZelStampCanvas(*byHand), {from.x, from.y}, {to.x, to.y}, std::nullopt, mask);
  }
  ASSERT_EQ(CZelCopyStampApplyer(kWhole.size(), kWhole, *history, nullptr).ApplyToImage(*replayed, kWhole),
            kZelError_None);
  ExpectSameImage(*replayed, *byHand);
}

TEST(CopyStampApplyer, NamesNothingForLaterOrUndoneRecords) {
  const auto history = MakeZel<CZelCopyStampHistoryData>();
  AddStroke(*history, 1, 4, {{{100, 100}, {20, 20}}});
  AddStroke(*history, 1, 4, {{{180, 20}, {100, 100}}});  // over the source of the first, but after it
  AddStroke(*history, 1, 4, {{{20, 120}, {22, 22}}});
  history->MoveCurrent(CZelCopyStampHistoryData::Move::Undo);
  const CZelCopyStampApplyer applyer(kWhole.size(), {0, 0, 40, 40}, *history, nullptr);
  // The second record paints over (100, 100) after the first has read from there, so its source is
  // not needed. The third would paint in the request but is undone. What is left is the source of
  // the first, 6 pixels to each side of 100.
  ASSERT_EQ(applyer.GetRects().size(), 1u);
  EXPECT_EQ(applyer.GetRects()[0], (Rect{94, 94, 13, 13}));
}
