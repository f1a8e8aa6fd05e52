// How the benches measure: the best of several runs, so that memory is warm and the machine's other work counts little.
#pragma once

#include <algorithm>
#include <chrono>

// Milliseconds of the best of `runs`.
template <class Work>
double BestTime(int runs, Work&& work) {
  double best = 1e30;
  for (int i = 0; i < runs; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

// Microseconds for one of `calls` short calls.
template <class Work>
double Microseconds(int calls, Work&& work) {
  return BestTime(5,
                  [&] {
                    for (int i = 0; i < calls; ++i) work();
                  }) *
         1000 / calls;
}
