// ZEL_VECTORISED before a kernel: the compiler builds it for AVX2 and for the plain processor and inlines all it calls.
#pragma once

#if defined(__GNUC__) && !defined(__clang__) && defined(__x86_64__) && !defined(ZEL_PLAIN_KERNELS)
#define ZEL_VECTORISED __attribute__((flatten, target_clones("avx2", "default")))
#else
#define ZEL_VECTORISED
#endif
