/*
 * Turns priority and thread count into workers; a given count wins, and 0 becomes 1.
 */
#include "run/run_values.h"

#include <algorithm>

#include "base/parallel.h"

int32_t zel::WorkersFor(uint32_t threadPriority, int32_t threadCount) {
  if (threadCount >= 0) return std::max(threadCount, 1);
  return threadPriority == 1 ? 1 : threadPriority == 2 ? std::max(WorkerCount() / 2, 1) : WorkerCount();
}
