#include "base/parallel.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include "base/error.h"
#include "os/processor.h"

namespace zel {
namespace {

std::atomic<int32_t> workerOverride{0};
thread_local bool insidePart = false;
thread_local bool isWorker = false;
thread_local int32_t workerLimit = 64;

// Putting a thread to sleep and waking it takes longer than many a loop of a preview, so a thread that has to wait
// first stays awake. It earns the time for that by working: small pictures and a busy machine waste little.
class Patience {
 public:
  using Clock = std::chrono::steady_clock;

  void Earn(Clock::duration worked) { left_ = std::min(left_ + worked / 4, kMost); }
  // Tells whether the condition came true before the patience ended.
  template <class Condition>
  bool Await(Condition&& holds) {
    if (holds()) return true;
    for (const auto end = Clock::now() + left_; left_.count() > 0;) {
      left_ = end - Clock::now();
      if (holds()) return true;
    }
    left_ = {};
    return false;
  }
  // For a lock that is held for a few instructions, and wanted by all workers at once.
  void Lock(std::unique_lock<std::mutex>& guard) {
    if (!Await([&] { return guard.try_lock(); })) guard.lock();
  }

 private:
  static constexpr Clock::duration kMost = std::chrono::microseconds(500);
  Clock::duration left_{};
};
thread_local Patience patience;

// One loop: parts are taken from a counter by whoever is free.
struct Loop {
  const detail::RowsFunction* part;
  int32_t rows, partRows, parts;
  std::atomic<int32_t> next{0};
  std::atomic<int32_t> seats;  // how many more workers may join
  std::mutex lock;
  std::condition_variable finished;
  std::atomic<int32_t> busy{0};  // workers inside
  int32_t failedPart = INT32_MAX;
  ZelError error = kZelError_None;

  void Work() {
    const auto start = Patience::Clock::now();
    insidePart = true;
    for (int32_t i; (i = next.fetch_add(1, std::memory_order_relaxed)) < parts;) {
      const int32_t begin = i * partRows;
      const ZelError result = Guarded([&] { return (*part)(begin, std::min(rows, begin + partRows)); });
      if (result != kZelError_None) {
        std::lock_guard guard(lock);
        if (i < failedPart) failedPart = i, error = result;
      }
    }
    insidePart = false;
    patience.Earn(Patience::Clock::now() - start);
  }
};

class Team {
 public:
  void Enter() {
    std::lock_guard guard(lock_);
    ++users_;
  }
  void Leave() {
    std::vector<std::thread> gone;
    {
      std::lock_guard guard(lock_);
      if (--users_ > 0) return;
      ++crew_;  // sends these home; a call that begins meanwhile gets a crew of its own
      ++news_;
      gone.swap(threads_);
    }
    wake_.notify_all();
    for (auto& thread : gone) thread.join();
  }
  void Run(const std::shared_ptr<Loop>& loop, int32_t helpers) {
    std::unique_lock guard(lock_, std::defer_lock);
    patience.Lock(guard);
    while (static_cast<int32_t>(threads_.size()) < std::min(helpers + busy_, 64)) {
      try {
        threads_.emplace_back([this, crew = crew_] { Serve(crew); });
      } catch (const std::system_error&) {
        break;  // the caller does what nobody else can
      }
    }
    loops_.push_back(loop);
    ++news_;
    guard.unlock();
    wake_.notify_all();
    loop->Work();
    patience.Lock(guard);
    std::erase(loops_, loop);
    guard.unlock();
    const auto finished = [&] { return loop->busy == 0; };
    if (patience.Await(finished)) return;
    std::unique_lock inside(loop->lock);
    loop->finished.wait(inside, finished);
  }

 private:
  void Serve(uint64_t crew) {
    isWorker = true;
    std::unique_lock guard(lock_);
    while (crew == crew_) {
      const std::shared_ptr<Loop> loop = TakeSeat();
      if (!loop) {
        AwaitNews(guard);
        continue;
      }
      ++busy_;
      guard.unlock();
      loop->Work();
      --busy_;
      if (--loop->busy == 0) {
        std::lock_guard inside(loop->lock);
        loop->finished.notify_all();
      }
      patience.Lock(guard);
    }
  }
  void AwaitNews(std::unique_lock<std::mutex>& guard) {
    const auto isNew = [this, known = news_.load()] { return news_ != known; };
    guard.unlock();
    patience.Await(isNew);
    patience.Lock(guard);
    wake_.wait(guard, isNew);
  }
  // With the lock held: whoever ends a loop takes it off the list under the same lock and then waits for all seats.
  std::shared_ptr<Loop> TakeSeat() {
    for (const auto& loop : loops_) {
      if (loop->seats == 0 || loop->next >= loop->parts) continue;
      --loop->seats;
      ++loop->busy;
      return loop;
    }
    return nullptr;
  }

  std::mutex lock_;
  std::condition_variable wake_;
  std::vector<std::thread> threads_;
  std::vector<std::shared_ptr<Loop>> loops_;
  uint64_t crew_ = 0;
  std::atomic<uint64_t> news_{0};  // counts new loops and crews
  std::atomic<int32_t> busy_{0};
  int32_t users_ = 0;
};

Team& TheTeam() {
  static auto* team = new Team;
  return *team;
}

}  // namespace

int32_t WorkerCount() {
  const int32_t wanted = workerOverride.load(std::memory_order_relaxed);
  return std::clamp(wanted != 0 ? wanted : os::ProcessorCount(), 1, 64);
}

void SetWorkerCountOverride(int32_t count) { workerOverride.store(count, std::memory_order_relaxed); }

bool IsWorker() { return isWorker; }

WorkerLimit::WorkerLimit(int32_t most) : before_(workerLimit) { workerLimit = std::clamp(most, 1, before_); }
WorkerLimit::~WorkerLimit() { workerLimit = before_; }

WorkerScope::WorkerScope() { TheTeam().Enter(); }
WorkerScope::~WorkerScope() { TheTeam().Leave(); }

ZelError detail::RunRows(int32_t rows, int32_t step, int32_t workers, const RowsFunction& part) {
  if (rows <= 0) return kZelError_None;
  step = std::max(step, 1);
  workers = insidePart ? 1 : std::min(workers > 0 ? workers : WorkerCount(), (rows + step - 1) / step);
  workers = std::min(workers, workerLimit);
  if (workers <= 1) return Guarded([&] { return part(0, rows); });

  // Some four parts for each worker: enough to even out unequal rows, few enough to stay cheap.
  const int64_t steps = (static_cast<int64_t>(rows) + step - 1) / step;
  const int64_t stepsPerPart = std::max<int64_t>(1, steps / (static_cast<int64_t>(workers) * 4));
  const auto loop = std::make_shared<Loop>();
  loop->part = &part;
  loop->rows = rows;
  loop->partRows = static_cast<int32_t>(stepsPerPart * step);
  loop->parts = (rows + loop->partRows - 1) / loop->partRows;
  loop->seats = workers - 1;
  WorkerScope scope;
  TheTeam().Run(loop, workers - 1);
  return loop->error;
}

}  // namespace zel

int32_t ZelClampBandCount(int32_t most, int32_t overlapRows, int32_t rows) {
  const int64_t smallest = std::max<int64_t>(int64_t{overlapRows} * 2, 0) + 1;
  return static_cast<int32_t>(std::min<int64_t>(std::max<int64_t>(rows / smallest, 1), most));
}
