// What retouching takes on one thread, beside the prices in retouch/work_budget.h, which have to lie above it on every
// machine: a price that is too low lets a file keep a develop busy for longer than anybody waits.
#include <cstdio>

#include "base/parallel.h"
#include "bench/timing.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/parts/stroke_mask.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "tests/support/sample_image.h"

using namespace zel;

namespace {

// Runs one kind of retouching after another on a single worker and sets the quickest of 15 runs
// against what the price constants charge for the same work. `Compare` prints both and their
// ratio, which has to stay above 1. The stamps work on one sample image, the local light on
// histories built for the purpose, and the dust repair on a small square with a speck drawn into
// it.
constexpr tagZelSize kSize{3000, 2000};
const Rect kWhole{0, 0, kSize.width, kSize.height};

// `work` does something `count` times.
template <class Work>
void Compare(const char* name, double price, double count, Work&& work) {
  // `BestTime` gives milliseconds, so 1e6 turns them into nanoseconds: 2 ms over 1,000,000 pixels
  // is 2 ns each.
  const double measured = BestTime(15, work) * 1e6 / count;
  std::printf("%-44s %9.2f ns, price %7.2f (%.1f)\n", name, measured, price, price / measured);
}

// The square around a dab, centre row and column included: radius 800 gives 1601 * 1601 =
// 2,563,201.
double Pixels(int64_t radius) { return static_cast<double>((2 * radius + 1) * (2 * radius + 1)); }

}  // namespace

int main() {
  const WorkerLimit alone(1);
  const auto image = test::SampleImage(kSize);
  const auto stamp = [&](uint32_t shape, uint32_t size, const BlendCurve* curve, Point by) {
    static CZelStampMask brush;
    brush.SetParams(shape, size);
    ZelStampCanvas canvas(*image);
    canvas.curve = curve;
    const Point to{900, 900}, from{to.x + by.x, to.y + by.y};
    // Without an offset there is no line and a single dab is stamped; {-700, 700} gives a diagonal
    // from (200, 1600) to (900, 900).
    const auto way = by == Point{} ? std::nullopt : std::optional<LineWalk>({{from, to}, brush.radius()});
    ZelStampPosition(canvas, {2000, 1000}, to, way, brush);
  };
  Compare("the weight of a brush", price::kBrushWeight, Pixels(800), [] { BuildPartBrushDab({400, 100}); });
  Compare("a stamped pixel", price::kStampedPixel, Pixels(600), [&] { stamp(0, 400, nullptr, {}); });
  BlendCurve::Table coded;
  // Lifts the codes below 16383 and leaves that one in place: 4096 becomes 8191.
  for (size_t i = 0; i < coded.size(); ++i) coded[i] = static_cast<uint16_t>(std::sqrt(static_cast<double>(i) * 16383));
  const BlendCurve curve(coded);
  Compare("a stamped pixel through a curve", price::kCurvedPixel, Pixels(60), [&] { stamp(0, 40, &curve, {}); });
  // Seven rows of seven pixels make the 49. One such stamp is too short to time, so a run makes
  // 100.
  Compare("a stamp of 7 rows", price::kStamp + 7 * price::kStampedRow + 49 * price::kStampedPixel, 100, [&] {
    for (int i = 0; i < 100; ++i) stamp(0, 2, nullptr, {});
  });
  // The counts here take a brush to reach 1.5 times its size: 700 pixels of line and 30 at either
  // end make 760.
  Compare("a pixel around a long hard line", price::kLinePixel + price::kStampedPixel, 760 * 760, [&] {
    stamp(1, 20, nullptr, {-700, 700});
  });
  // 600 pixels of brush and half of the 30 pixels of line make the radius of 615.
  Compare("a pixel around a short one, and its end", price::kLinePixel + 2 * price::kStampedPixel, Pixels(615), [&] {
    stamp(1, 400, nullptr, {-30, 30});
  });

  ZelPartBrushes brushes;
  constexpr int kLines = 20;
  const auto light = [&](uint32_t size, int32_t length) {
    const auto history = MakeZel<CZelPartAdjustmentHistoryData>();
    history->AddPartAdjustmentRecord({}, {1000, 900}, size, 100, 1);
    for (int line = 0; line < kLines; ++line)
      history->AddPosition(CCopyStampPositionInfo::SingleValue({1000 + (line % 2 ? 0 : length), 900}, size, 100, 1));
    ZelPartAdjustmentMask(*history, kWhole, brushes).ForEachTile([](const Rect&, auto) {});
  };
  // One untimed round of both sizes on the shared `brushes` keeps the work of a first use out of
  // the runs below.
  light(400, 1), light(2, 1);
  const auto drawn = [](int64_t radius, double dabs) {
    return dabs * (price::kLight + static_cast<double>(2 * radius + 1) * price::kLightRow +
                   Pixels(radius) * price::kLightWeight);
  };
  // Charged as 5 dabs for a line of 800 pixels, 100 in all; the small brush below is charged one
  // dab a pixel.
  Compare("a large dab of local light", drawn(800, 1), kLines * 5, [&] { light(400, 800); });
  Compare("a small dab of local light", drawn(4, 1), kLines * 1000, [&] { light(2, 1000); });

  constexpr int32_t kSide = 401, kMiddle = 200;
  const auto dusty = CopyOfArea(*image, {0, 0, kSide, kSide});
  const RgbView16 pixels = *RgbView16::Of(*dusty);
  // A disc of less than 12 pixels around the middle, half as bright as its ground.
  for (const Plane<uint16_t>& plane : pixels.planes)
    for (int32_t y = 0; y < kSide; ++y)
      for (int32_t x = 0; x < kSide; ++x) plane[y][x] = std::hypot(x - kMiddle, y - kMiddle) < 12 ? 15000 : 30000;
  WorkBudget budget(kWhole.size());
  auto spot = CreateDustReductionPosition(*dusty->Duplicate(), {kMiddle, kMiddle}, 50, 0, budget);
  std::vector<uint8_t> cells;
  tagZelSize size{};
  if (!spot || spot->DecodeBrushMask(cells, &size) != kZelError_None) return std::printf("found no speck\n"), 1;
  // Every run repairs a fresh duplicate, as a repaired one would have no speck left; the copying
  // is part of the measured time.
  const auto repair = [&] {
    ReplayDustReductionPosition({*dusty->Duplicate(), {}, {kSide, kSide}}, *spot, CCopyStampInfo::kDustRepair0);
  };
  Compare("a speck of dust",
          price::kSpot + Pixels(50) * price::kSpotCell +
              static_cast<double>(std::ranges::count(cells, 127)) * price::kRepairedCell,
          1, repair);
  // `repair` refers to `spot`, so emptying the mask here changes what the next measurement
  // replays.
  spot->mask.clear();
  Compare("one that is looked for again", price::kSpot + Pixels(50) * price::kSearchedCell, 1, repair);
}
