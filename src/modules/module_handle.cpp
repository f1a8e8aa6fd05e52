/*
 * Gives module handles back exactly once, whether their owner or the module ends first. Each
 * ModuleHandle enters itself in the OpenHandles of its module and leaves it when destroyed, under
 * the same mutex that Close holds while it empties them.
 */
#include "modules/module_handle.h"

#include <utility>

namespace zel {

void OpenHandles::Open(Release release) {
  const std::lock_guard lock(mutex_);
  release_ = release;
}

void OpenHandles::Close() {
  const std::lock_guard lock(mutex_);
  for (ModuleHandle* handle : handles_) GiveBack(*handle);
  release_ = nullptr;
}

// The caller holds the mutex. The handle is set to null before the release, so a second call for
// the same owner does nothing.
void OpenHandles::GiveBack(ModuleHandle& handle) const {
  void* const given = std::exchange(handle.handle_, nullptr);
  if (given && release_) release_(given);
}

ModuleHandle::ModuleHandle(OpenHandles& all) : all_(all) {
  const std::lock_guard lock(all_.mutex_);
  all_.handles_.insert(this);
}

ModuleHandle::~ModuleHandle() {
  const std::lock_guard lock(all_.mutex_);
  all_.handles_.erase(this);
  all_.GiveBack(*this);
}

}  // namespace zel
