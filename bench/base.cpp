// What the ground costs: planes beside ordinary allocation, and a parallel loop beside starting threads for it. The
// second run counts.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <memory>
#include <thread>
#include <vector>

#include "base/call_scope.h"
#include "base/error.h"

namespace {

// Prints two comparisons, and the times in both come from SecondRun. It runs the work twice and
// overwrites the time of the first pass, which only warms things up. FiveSteps takes the allocator
// as a parameter, so planes and ordinary memory go through the same stepping code. The loop
// comparison calls an empty body, which leaves only the cost of handing out work and waiting for
// it.
template <class Work>
double SecondRun(Work&& work) {
  double milliseconds = 0;
  for (int run = 0; run < 2; ++run) {
    const auto start = std::chrono::steady_clock::now();
    work();
    milliseconds = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  }
  return milliseconds;
}

constexpr int32_t kWidth = 8192, kHeight = 5500;  // 45 megapixels
constexpr size_t kSamples = size_t{kWidth} * kHeight;

void Step(const uint16_t* in, uint16_t* out) {
  zel::Check(zel::ParallelRows(kHeight, [=](int32_t begin, int32_t end) {
    // Rows become sample indices: rows 10 to 12 cover samples 81920 to 98303. Bands do not
    // overlap, so they need no lock.
    for (size_t i = size_t{kWidth} * begin; i < size_t{kWidth} * end; ++i) out[i] = static_cast<uint16_t>(in[i] + 1);
  }));
}

// Five steps, each of which makes its result and frees its input.
template <class Make>
void FiveSteps(Make&& make) {
  const zel::CallScope call;
  auto picture = make();
  // Memory made for overwriting has no defined content, and the first step reads it.
  std::memset(picture.get(), 0, kSamples * 2);
  for (int i = 0; i < 5; ++i) {
    auto next = make();
    Step(picture.get(), next.get());
    // The old input is freed here, so no more than two pictures exist at once.
    picture = std::move(next);
  }
}

}  // namespace

int main() {
  const double planes = SecondRun([] { FiveSteps([] { return zel::MakePlaneBuffer<uint16_t>(kSamples); }); });
  const double ordinary =
      SecondRun([] { FiveSteps([] { return std::make_unique_for_overwrite<uint16_t[]>(kSamples); }); });
  std::printf("five steps over 45 megapixels: planes %.0f ms, ordinary allocation %.0f ms\n", planes, ordinary);

  constexpr int kLoops = 1000;
  const auto work = [](int32_t, int32_t) {};
  const double loops = SecondRun([&] {
    const zel::CallScope call;
    for (int i = 0; i < kLoops; ++i) zel::Check(zel::ParallelRows(64, work));
  });
  const double threads = SecondRun([&] {
    for (int i = 0; i < kLoops; ++i) {
      std::vector<std::thread> team;
      // Counting starts at 1 because the calling thread is one of the workers: 8 workers mean 7
      // new threads.
      for (int k = 1; k < zel::WorkerCount(); ++k) team.emplace_back([&] { work(0, 0); });
      for (auto& thread : team) thread.join();
    }
  });
  std::printf("an empty loop: %.1f us, with threads of its own %.1f us\n", loops * 1000 / kLoops,
              threads * 1000 / kLoops);
}
