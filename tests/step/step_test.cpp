/*
 * Checks how image steps are run: how rows are split into bands for the workers, how an error or a
 * request to stop gets out of a band, how progress adds up, and in which order a graph runs its
 * steps. AddOne is the step used for this. Its Prepare makes the output image, its Process fills
 * one band of it, and two hooks let a test watch the work or make it fail. Band plans and progress
 * are also tested alone, without any images.
 */
#include "step/step.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <set>
#include <string>

#include "base/parallel.h"
#include "step/sequencer.h"
#include "tests/support/fake_run.h"

using namespace zel;
using zel::test::FakeRun;

namespace {

ZelRef<CZelImage> Picture(uint32_t width, uint32_t height) {
  return CZelImage::Create({width, height}, 9, kZelPixelOrder_Planar, true, 16);
}

// Adds one to every sample of its input and lets a test look into its bands.
class AddOne : public CZelBaseProc {
 public:
  AddOne(ZelRef<CZelPropertyServer> run, uint32_t kind = kStepDummy, std::string name = "")
      : CZelBaseProc(std::move(run), kind), name(std::move(name)) {
    // Allows the rows to be shared among workers; the failure test below relies on it to get its 8
    // bands.
    bands.banding = true;
  }
  std::string name;
  std::function<ZelError(Band&)> onBand;
  std::function<void(AddOne&)> onPrepare;

 protected:
  ZelError Prepare(CZelImage* input) override {
    // The hook runs before the output exists, so the graph test counts the images that are alive
    // without the one this step is about to add.
    if (onPrepare) onPrepare(*this);
    // The picture comes from the argument of Execute or from a linked step, which is why
    // `second->Execute()` below can go without one.
    const CZelImage* source = sourceImage(input);
    if (!source) return kZelError_NoInputImage;
    SetOutputImage(CZelImage::CreateLike(*source, 9, kZelPixelOrder_Planar, true, 16));
    return kZelError_None;
  }
  ZelError Process(Band& band) override {
    // Bands can run on several workers at once, so a hook must not write to shared data without a
    // lock.
    if (onBand) {
      if (const ZelError error = onBand(band); error != kZelError_None) return error;
    }
    const auto in = band.in(0);
    const auto out = band.out(0);
    for (int32_t y = band.top(); y < band.bottom(); ++y) {
      // The sum is cut to 16 bits, so 65535 becomes 0.
      for (int32_t x = band.left(); x < band.right(); ++x) out[y][x] = static_cast<uint16_t>(in[y][x] + 1);
      // A request to stop arrives as the result of ReportRow. If it were dropped, the band would
      // go on through its remaining rows.
      if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
    }
    return kZelError_None;
  }
};

// The worker count is shared by the whole process. The destructor takes the override back even
// when a failed ASSERT leaves the test early, so later tests do not inherit it.
struct EightWorkers {
  EightWorkers() { SetWorkerCountOverride(8); }
  ~EightWorkers() { SetWorkerCountOverride(0); }
};

}  // namespace

TEST(Bands, SplitAsTheirRulesSay) {
  struct Case {
    int32_t rows, workers, rim, count, height, last;
  };
  // Heights are even and the last band takes the remainder: 1000 / 8 = 125 becomes 124, and 1000 -
  // 7 * 124 = 132 rows are left. A rim of 2 removes two rows at the top and at the bottom, so 996
  // - 868 = 128 remain. Small images get fewer bands than there are workers: 10 rows make bands of
  // 2, 2 and 6.
  for (const Case& c : {Case{1000, 8, 0, 8, 124, 132}, Case{1000, 8, 2, 8, 124, 128}, Case{10, 8, 0, 3, 2, 6},
                        Case{12, 8, 0, 4, 2, 6}}) {
    const BandPlan plan = PlanBands({40, c.rows}, {true, c.rim}, c.workers);
    EXPECT_EQ(plan.count, c.count) << c.rows;
    EXPECT_EQ(plan.height, c.height) << c.rows;
    EXPECT_EQ(plan.BandRect(plan.count - 1).height, c.last) << c.rows;
  }
  // A rim of 2 on both sides needs more than the 3 rows and columns there are, so no work is left.
  EXPECT_TRUE(PlanBands({3, 3}, {true, 2}, 8).work.empty());
}

TEST(Bands, CoverEveryRowOnce) {
  for (int32_t rows = 1; rows <= 300; ++rows)
    for (int32_t workers = 1; workers <= 64; ++workers) {
      const BandPlan plan = PlanBands({40, rows}, {true}, workers);
      int64_t next = plan.work.y;
      for (int32_t i = 0; i < plan.count; ++i) {
        const Rect band = plan.BandRect(i);
        // Each band must start where the one before it ended, which rules out both gaps and
        // overlaps. With the check after the loop, a plan without bands fails too.
        ASSERT_EQ(band.y, next);
        ASSERT_GT(band.height, 0);
        next = band.bottom();
      }
      ASSERT_EQ(next, rows);
      ASSERT_LE(plan.count, workers);
    }
}

TEST(Step, AFailureInAnyBandIsTheResult) {
  const EightWorkers eight;
  const auto picture = Picture(16, 400);
  for (int32_t failing : {0, 2, 5}) {
    for (const bool throws : {false, true}) {
      const FakeRun run;
      const auto step = MakeZel<AddOne>(run);
      // The failure is either returned or thrown. An exception must not escape from a worker
      // thread, so Execute has to hand back its code just as it does for a returned error.
      step->onBand = [&](Band& band) -> ZelError {
        const bool hit = band.top() / 50 == failing;  // 8 bands of 50 rows
        if (hit && throws) throw CZelException(kZelError_DataMissing);
        return hit ? kZelError_NotSupported : kZelError_None;
      };
      EXPECT_EQ(step->Execute(picture.get()), throws ? kZelError_DataMissing : kZelError_NotSupported) << failing;
    }
  }
}

TEST(Step, OneRequestToStopIsNeverLost) {
  const EightWorkers eight;
  struct Host {
    int calls = 0, callsAfterStop = 0;
    bool stopped = false;
    uint32_t stopAt;
  };
  // At 30 there is work left to be cut short. At 100 no higher percentage can follow, so the
  // request must not be lost just because the work is done.
  for (const uint32_t stopAt : {30u, 100u}) {
    const FakeRun run;
    Host host{.stopAt = stopAt};
    run->progress = {[](uint32_t percent, void* context, uint32_t* stop) -> uint32_t {
                       auto& host = *static_cast<Host*>(context);
                       // Counted before the request is made, so the call that asks for the stop is
                       // not counted itself. The host asks just once, and the run has to remember
                       // it.
                       host.callsAfterStop += host.stopped;
                       if (!host.stopped && percent >= host.stopAt) *stop = 1, host.stopped = true;
                       return 0;
                     },
                     0, &host};
    const auto picture = Picture(16, 400);
    const auto first = MakeZel<AddOne>(run), second = MakeZel<AddOne>(run);
    first->LinkTo(second.get());
    ZelError result = first->Execute(picture.get());
    // The stop may show in either step, so the second one runs only if the first one ended well.
    if (result == kZelError_None) result = second->Execute();
    EXPECT_EQ(result, kZelError_Stopped);
    EXPECT_EQ(run->reports.stopCode(), kZelError_Stopped);
    EXPECT_EQ(host.callsAfterStop, 0);
  }
}

TEST(Progress, GrowsByTheWeightsOfTheSteps) {
  std::vector<uint32_t> seen;
  const ProgressTarget target{[](uint32_t percent, void* context, uint32_t*) -> uint32_t {
                                static_cast<std::vector<uint32_t>*>(context)->push_back(percent);
                                return 0;
                              },
                              0, &seen};
  RunProgress progress;
  // The weights add up to 110. Half of the first step is 50 / 110, or 45 percent, and the whole of
  // it 91; half of the next makes 104 / 110, rounded to 95. The report of 40 falls behind the 50
  // before it and is not passed on, which leaves three calls.
  for (const uint32_t weight : {100u, 8u, 2u}) progress.AddWeight(weight);
  EXPECT_EQ(progress.Report(target, 100, 50, false), kZelError_None);
  EXPECT_EQ(progress.Report(target, 100, 40, false), kZelError_None);
  EXPECT_EQ(progress.Report(target, 100, 100, false), kZelError_None);
  EXPECT_EQ(progress.Report(target, 8, 50, false), kZelError_None);
  EXPECT_EQ(seen, (std::vector<uint32_t>{45, 91, 95}));

  seen.clear();
  // The percentage stays at 95 throughout, so these are pure repeats; they are thinned out so that
  // the host is not flooded.
  for (int i = 0; i < 25; ++i) EXPECT_EQ(progress.Report(target, 8, 50, true), kZelError_None);
  EXPECT_EQ(seen.size(), 11u);  // the 1st to 10th and the 20th repeat
}

TEST(Graph, RunsProducersFirstAndFreesWhatNobodyAwaits) {
  const FakeRun run;
  struct Diamond : CZelProcSequencer {
    Diamond(const FakeRun& run, std::string& order, int& mostAlive) : CZelProcSequencer(run) {
      auto make = [&](const char* name) -> CZelBaseProc& {
        auto step = MakeZel<AddOne>(server(), kStepDummy, name);
        // The hook keeps references to the order and the count, so both must outlive the graph;
        // the test declares them before it.
        step->onPrepare = [this, &order, &mostAlive](AddOne& self) {
          order += self.name;
          int alive = 0;
          for (const auto& each : steps()) alive += each->outputImage() != nullptr;
          mostAlive = std::max(mostAlive, alive);
        };
        return AddProc(std::move(step));
      };
      auto& source = AddProc(MakeZel<CZelThroughProc>(server()));
      // The source gets its image here by hand. It is no AddOne, so it leaves no letter in the
      // order.
      source.SetOutputImage(Picture(8, 8));
      auto &a = make("A"), &b = make("B"), &c = make("C"), &out = make("O");
      source.LinkTo(&a);
      source.LinkTo(&b);
      a.LinkTo(&c);
      // B is linked to O before C is, which makes the image of B the first input of O.
      b.LinkTo(&out);
      c.LinkTo(&out);
    }
  };
  std::string order;
  int mostAlive = 0;
  const auto graph = MakeZel<Diamond>(run, order, mostAlive);
  ASSERT_EQ(graph->Run(), kZelError_None);
  // C runs straight after A, ahead of B, although B was added first. The image of A can then be
  // freed before B makes its own.
  EXPECT_EQ(order, "ACBO");
  // When C prepares, the images of the source and of A are alive; for B they are those of the
  // source and C, and for O those of B and C.
  EXPECT_EQ(mostAlive, 2);
  int alive = 0;
  for (const auto& step : graph->steps()) alive += step->outputImage() != nullptr;
  // Only the image of the last step is left, as no other step waits for it and it is the result.
  EXPECT_EQ(alive, 1);
  ASSERT_TRUE(graph->GetOutputImage());
  // The samples start at 0 and pass through B and O, which makes 2. The way through A and C would
  // give 3, so this also shows which input O reads.
  EXPECT_EQ(graph->GetOutputImage()->Samples<uint16_t>(0)[3][3], 2);
}
