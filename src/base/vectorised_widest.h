// ZEL_VECTORISED_WIDEST in the place of ZEL_VECTORISED: the kernel is also built for vectors of 512 bits. That is for
// the few in which a develop spends its time on arithmetic; one that waits for memory would only grow.
#pragma once

#include "base/vectorised.h"

#if defined(__GNUC__) && __GNUC__ >= 12 && !defined(__clang__) && defined(__x86_64__) && !defined(ZEL_PLAIN_KERNELS)
#define ZEL_VECTORISED_WIDEST __attribute__((flatten, target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define ZEL_VECTORISED_WIDEST ZEL_VECTORISED
#endif
