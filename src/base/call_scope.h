// What lasts as long as a call into the engine: the team of workers and the planes that are kept for the next step. The
// last call to end sends the workers home, so that nothing runs between calls, and offers the memory to the system.
#pragma once

#include "base/ordinary_arithmetic.h"
#include "base/parallel.h"
#include "base/plane_memory.h"

namespace zel {

struct CallScope {
  OrdinaryArithmetic arithmetic;
  PlaneCacheScope planes;
  WorkerScope workers;  // ends first: a worker may still free planes
};

}  // namespace zel
