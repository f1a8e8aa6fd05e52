#include "os/processor.h"

#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <vector>

namespace zel::os {

int32_t ProcessorCount() {
  static const int32_t count = [] {
    // Machines with more processors than one set holds need several; the call fails until there are enough.
    for (size_t sets = 1; sets <= 64; sets *= 2) {
      std::vector<cpu_set_t> allowed(sets);
      const size_t bytes = sets * sizeof(cpu_set_t);
      CPU_ZERO_S(bytes, allowed.data());
      if (::sched_getaffinity(0, bytes, allowed.data()) == 0) return std::max(CPU_COUNT_S(bytes, allowed.data()), 1);
    }
    return static_cast<int>(std::max(::sysconf(_SC_NPROCESSORS_ONLN), 1L));
  }();
  return count;
}

bool HasAvx2() {
#if defined(__x86_64__) || defined(__i386__)
  static const bool has = __builtin_cpu_supports("avx2") != 0;
  return has;
#else
  return false;
#endif
}

bool HasAvx512() {
#if defined(__x86_64__)
  static const bool has = __builtin_cpu_supports("avx512bw") != 0;
  return has;
#else
  return false;
#endif
}

}  // namespace zel::os
