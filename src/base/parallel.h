// The only place where threads start. Work is cut into parts of rows; the caller works too, and results never depend
// on how the rows were cut.
#pragma once

#include <cstdint>
#include <functional>
#include <type_traits>

#include "ZelCore.h"
#include "base/error.h"

// How many bands of a picture are worth their overlap: at least 1, at most `most`.
int32_t ZelClampBandCount(int32_t most, int32_t overlapRows, int32_t rows);

namespace zel {

// How many workers one operation may use: the host's override (1 to 64), else the processors of this process.
int32_t WorkerCount();
void SetWorkerCountOverride(int32_t count);  // 0: the processor count applies

// Whether this thread only works for others. Those threads must not call the host: it may hold a lock on the thread
// that made the call, which waits for them.
bool IsWorker();

// While one of these lives, the workers stay ready between loops. The last one to go ends them, so that nothing runs
// between calls into the engine.
class WorkerScope {
 public:
  WorkerScope();
  ~WorkerScope();
  WorkerScope(const WorkerScope&) = delete;
  WorkerScope& operator=(const WorkerScope&) = delete;
};

// Loops that this thread starts while one of these lives use at most so many workers.
class WorkerLimit {
 public:
  explicit WorkerLimit(int32_t most);
  ~WorkerLimit();
  WorkerLimit(const WorkerLimit&) = delete;
  WorkerLimit& operator=(const WorkerLimit&) = delete;

 private:
  const int32_t before_;
};

namespace detail {
using RowsFunction = std::function<ZelError(int32_t begin, int32_t end)>;
ZelError RunRows(int32_t rows, int32_t step, int32_t workers, const RowsFunction& part);
}  // namespace detail

struct RowsOptions {
  int32_t step = 1;     // parts begin at multiples of this
  int32_t workers = 0;  // 0: WorkerCount()
};

// Calls part(begin, end) until all rows were covered once. `part` answers nothing or a ZelError; exceptions become
// codes; the first failing part in row order is the result. A call inside a part runs in place.
template <class Part>
ZelError ParallelRows(int32_t rows, Part&& part, RowsOptions options = {}) {
  return detail::RunRows(rows, options.step, options.workers, [&part](int32_t begin, int32_t end) -> ZelError {
    if constexpr (std::is_void_v<std::invoke_result_t<Part&, int32_t, int32_t>>) {
      part(begin, end);
      return kZelError_None;
    } else {
      return part(begin, end);
    }
  });
}

// Calls row(y) for every row, on all workers. Throws the code of a failure.
template <class Row>
void ForEachRow(int32_t rows, Row&& row, RowsOptions options = {}) {
  const auto part = [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) row(y);
  };
  Check(ParallelRows(rows, part, options));
}

}  // namespace zel
