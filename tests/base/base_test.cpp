/*
 * Checks bounded byte reads, saturating number conversions, quarter turns of rectangles, row work
 * split among threads, and plane memory kept between calls. The threaded tests count rows in
 * atomics and compare the totals only once the work has returned or the threads are joined. The
 * plane tests open a PlaneCacheScope to stand for a call, and let scopes follow or overlap each
 * other.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <fstream>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "base/parallel.h"
#include "base/plane.h"
#include "base/plane_memory.h"
#include "tests/support/sanitized.h"

using namespace zel;

TEST(Bytes, ReadsNeverPassTheEnd) {
  const uint8_t bytes[] = {1, 2, 3, 4, 5};
  const ByteView view(bytes, sizeof bytes, ByteOrder::Big);
  // Offset 1 is the last that fits: four bytes from there end exactly at byte 5.
  EXPECT_EQ(view.Get<uint32_t>(1), 0x02030405u);
  EXPECT_THROW((void)view.Get<uint32_t>(2), CZelException);
  // Adding 2 to this offset would wrap round to 1, so a plain sum compared with the size would let
  // it through.
  EXPECT_FALSE(view.TryGet<uint16_t>(UINT64_MAX));
  EXPECT_EQ(view.Part(3, UINT64_MAX).size(), 2u);
  EXPECT_TRUE(view.Part(5).empty());
}

TEST(Numbers, ConversionsSaturate) {
  EXPECT_EQ(ToInt(1e20), INT32_MAX);
  EXPECT_EQ(ToInt(-1e20), INT32_MIN);
  EXPECT_EQ(ToInt(std::nan("")), 0);
  EXPECT_EQ(ToInt<int64_t>(9.3e18), INT64_MAX);
  EXPECT_EQ(ToInt(-1.9), -1);
}

TEST(Geometry, FourQuarterTurnsGiveTheSameRectangle) {
  const Size whole{100, 60};
  const Rect part{10, 5, 20, 7};
  Rect turned = part;
  Size size = whole;
  for (int i = 0; i < 4; ++i) {
    // The rectangle turns first, because it needs the size from before the turn: 100x60, then
    // 60x100, and so on.
    turned = turned.Turned(size, 90);
    size = size.Turned(90);
  }
  EXPECT_EQ(turned, part);
  EXPECT_EQ(part.Turned(whole, 180), part.Turned(whole, 90).Turned({60, 100}, 90));
}

TEST(Parallel, EveryRowOnceAndTheFirstFailureInRowOrder) {
  for (int workers : {1, 3, 8}) {
    std::vector<std::atomic<int>> seen(1001);
    const ZelError error = ParallelRows(1001,
                                        [&](int32_t begin, int32_t end) -> ZelError {
                                          EXPECT_EQ(begin % 4, 0);
                                          for (int32_t y = begin; y < end; ++y) ++seen[y];
                                          // Rows are counted before the throw, so the check for
                                          // exactly one visit also holds for the failing block.
                                          if (end > 900) throw CZelException(kZelError_DataMissing);
                                          return begin == 0 ? kZelError_Stopped : kZelError_None;
                                        },
                                        {.step = 4, .workers = workers});
    // One worker gets all 1001 rows in one block, which throws before it can return Stopped. With
    // more, the block at row 0 ends by row 900 and its Stopped outranks the later throw.
    EXPECT_EQ(error, workers == 1 ? kZelError_DataMissing : kZelError_Stopped);
    for (auto& count : seen) ASSERT_EQ(count, 1);
  }
}

TEST(Parallel, ManyCallersShareOneTeam) {
  std::vector<std::thread> callers;
  std::atomic<int64_t> sum{0};
  for (int i = 0; i < 6; ++i)
    callers.emplace_back([&] {
      for (int k = 0; k < 50; ++k)
        (void)ParallelRows(64, [&](int32_t begin, int32_t end) { sum += end - begin; }, {.workers = 8});
    });
  for (auto& caller : callers) caller.join();
  EXPECT_EQ(sum, 6 * 50 * 64);
}

// Calls that begin while the last one before them sends its workers home.
TEST(Parallel, CallsThatComeAndGoNeverWaitForEachOther) {
  std::vector<std::thread> callers;
  std::atomic<int64_t> sum{0};
  for (int i = 0; i < 4; ++i)
    callers.emplace_back([&, i] {
      for (int k = 0; k < 300; ++k) {
        const WorkerScope call;
        // Only callers 0 and 2 hand out rows, hence 2 * 300 * 8 = 4800; the others just open and
        // close scopes in between.
        if (i % 2 == 0) (void)ParallelRows(8, [&](int32_t begin, int32_t end) { sum += end - begin; }, {.workers = 4});
      }
    });
  for (auto& caller : callers) caller.join();
  EXPECT_EQ(sum, 2 * 300 * 8);
}

TEST(PlaneMemory, KeptPlanesComeBackAndClearedOnesAreZero) {
  constexpr uint64_t kBytes = 5 << 20;
  for (int call = 0; call < 3; ++call) {  // planes live on from one call to the next
    const PlaneCacheScope scope;
    auto* plane = static_cast<uint8_t*>(AllocatePlane(kBytes));
    ASSERT_TRUE(plane);
    // Leaves nonzero bytes behind, so a kept plane handed out again uncleared would spoil the zero
    // sum below.
    std::fill(plane, plane + kBytes, 7);
    FreePlane(plane);
  }
  auto* cleared = static_cast<uint8_t*>(AllocateClearedPlane(kBytes));
  EXPECT_EQ(std::accumulate(cleared, cleared + kBytes, 0), 0);
  FreePlane(cleared);
  EXPECT_EQ(AllocatePlane((1ull << 30) + 1), nullptr);
}

// A server whose calls overlap all day would hold the planes of its largest photos for ever.
TEST(PlaneMemory, IsOfferedToTheSystemThoughCallsOverlap) {
  if (ZEL_SANITIZED) GTEST_SKIP() << "planes are not kept then";
  const auto offered = [] {  // KiB
    std::ifstream file("/proc/self/smaps_rollup");
    uint64_t sum = 0;
    for (std::string word; file >> word;)
      if (word == "LazyFree:") file >> sum;
    return sum;
  };
  // Stays open to the end, so the short scopes inside it are never the last to close.
  const PlaneCacheScope longCall;
  { const PlaneCacheScope call; }
  std::vector<void*> planes(6);
  // Writing makes the pages resident; untouched ones would not show up in the count.
  for (void*& plane : planes) std::memset(plane = AllocatePlane(32 << 20), 1, 32 << 20);
  for (void* plane : planes) FreePlane(plane);
  const uint64_t before = offered();
  std::this_thread::sleep_for(std::chrono::milliseconds(220));
  { const PlaneCacheScope call; }
  // Six planes make 192 MiB; the count, in KiB, must grow by more than 32 MiB, the size of one.
  EXPECT_GT(offered(), before + (32 << 10));
}
