// Little CMS does not say that memory was short: a tag is then missing, and the colours come out differently. Our
// context notes every allocation that fails.
#pragma once

#include <lcms2.h>

#include <new>

namespace zel::vcm {

// For every call of Little CMS that takes one. Throws std::bad_alloc.
cmsContext CmsContext();

inline thread_local bool cmsAllocationFailed = false;

// What `work` made; throws std::bad_alloc when it had to do with less memory than it asked for.
template <class Work>
auto UnlessMemoryWasShort(Work&& work) {
  cmsAllocationFailed = false;
  auto made = work();
  if (cmsAllocationFailed) throw std::bad_alloc();
  return made;
}

}  // namespace zel::vcm
