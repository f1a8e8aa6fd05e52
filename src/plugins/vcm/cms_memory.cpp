/*
 * Makes the one Little CMS context that the module shares, with memory and lock functions of its
 * own. When one of them gets no memory, it sets a flag of the current thread, which
 * UnlessMemoryWasShort clears before its work and reads after it. Work must therefore allocate on
 * the thread that asked for it.
 */
#include "plugins/vcm/cms_memory.h"

#include <lcms2_plugin.h>

#include <cstdlib>
#include <mutex>

namespace zel::vcm {
namespace {

// The limit of Little CMS itself: only damaged profiles ask for more.
constexpr cmsUInt32Number kLargestBlock = 512u << 20;

void* Resize(cmsContext, void* block, cmsUInt32Number size) {
  // Such a size is refused without setting the flag, so it counts as a bad profile and not as a
  // lack of memory.
  if (size == 0 || size > kLargestBlock) return nullptr;
  // With a null block this is a plain allocation. On failure the old block stays valid and still
  // belongs to the caller.
  void* resized = std::realloc(block, size);
  if (!resized) cmsAllocationFailed = true;
  return resized;
}

// Little CMS does not check whether its own locks got their memory.
void* CreateLock(cmsContext) {
  auto* lock = new (std::nothrow) std::mutex;
  if (!lock) cmsAllocationFailed = true;
  return lock;
}

cmsContext CreateContext() {
  static cmsPluginMutex locks{{cmsPluginMagicNumber, 2060, cmsPluginMutexSig, nullptr},
                              CreateLock,
                              [](cmsContext, void* lock) { delete static_cast<std::mutex*>(lock); },
                              [](cmsContext, void* lock) -> cmsBool {
                                // A lock that could not be made is null and is passed over;
                                // CreateLock has already noted the failure.
                                if (lock) static_cast<std::mutex*>(lock)->lock();
                                return TRUE;
                              },
                              [](cmsContext, void* lock) {
                                if (lock) static_cast<std::mutex*>(lock)->unlock();
                              }};
  // Leads to `locks` through its header, so one pointer installs both. The three null entries are
  // optional, and Little CMS fills in its defaults.
  static cmsPluginMemHandler memory{
      {cmsPluginMagicNumber, 2060, cmsPluginMemHandlerSig, &locks.base},
      [](cmsContext context, cmsUInt32Number size) { return Resize(context, nullptr, size); },
      [](cmsContext, void* block) { std::free(block); },
      Resize,
      nullptr,
      nullptr,
      nullptr};
  const cmsContext context = cmsCreateContext(&memory, nullptr);
  if (!context) throw std::bad_alloc();
  return context;
}

}  // namespace

cmsContext CmsContext() {
  // Made by the first call, even if several threads arrive at once. If CreateContext throws, the
  // next call tries again.
  static const cmsContext context = CreateContext();  // the module stays mapped to the end
  return context;
}

}  // namespace zel::vcm
