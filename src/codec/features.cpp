/*
 * Asks the processor for its instruction sets and keeps each answer in a function-local static, so
 * the query runs once, even when several threads make the first call.
 */
#include "codec/features.h"

#if defined(__x86_64__)
#include <cpuid.h>
#endif

namespace zel::codec {

uint32_t JpegFeatureWord() {
  static const uint32_t word = [] {
    uint32_t features = 0;
#if defined(__x86_64__)
    uint32_t a = 0, b = 0, c = 0, d = 0;
    // The call fails when the processor lacks this leaf; its flags then stay clear.
    if (__get_cpuid(1, &a, &b, &c, &d)) {
      if (d & 1u << 23) features |= kJpegFeatureMmx;
      if (d & 1u << 25) features |= kJpegFeatureSse;
      if (d & 1u << 26) features |= kJpegFeatureSse2;
      if (c & 1u << 0) features |= kJpegFeatureSse3;
    }
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) {
      if (d & 1u << 31) features |= kJpegFeature3DNow;
      if (d & 1u << 30) features |= kJpegFeatureExtended3DNow;
      if (d & 1u << 22) features |= kJpegFeatureExtendedMmx;
    }
#else
    features = kJpegFeatureSse2;
#endif
    return features;
  }();
  return word;
}

bool HasAvx2() {
#if defined(__x86_64__)  // chosen at run time, so the sanitizers see these kernels too
  // Both sets are required, so AVX2 without BMI2 gives false.
  static const bool has = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("bmi2");
  return has;
#else
  return false;
#endif
}

}  // namespace zel::codec
