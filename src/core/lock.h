// CZelLockObject, a lock that hosts can hold by a handle. One thread may take it again and must give it back as often;
// giving back what one does not hold does nothing.
#pragma once

#include "core/object.h"
#include "os/mutex.h"

class CZelLockObject : public CZelObject {
 public:
  CZelLockObject() : CZelObject(kZelObjectType_Lock) {}
  void Lock() { mutex_.Lock(); }
  void Unlock() { mutex_.Unlock(); }

 private:
  zel::os::Mutex mutex_;
};

// The locks that the whole process shares; they live as long as the library.
class CZelLock final : public CZelLockObject {
 public:
  ~CZelLock() override = default;
};

namespace zel {

// Holds a lock until the end of the block.
class LockScope {
 public:
  explicit LockScope(CZelLockObject& lock) : lock_(lock) { lock_.Lock(); }
  ~LockScope() { lock_.Unlock(); }
  LockScope(const LockScope&) = delete;
  LockScope& operator=(const LockScope&) = delete;

 private:
  CZelLockObject& lock_;
};

}  // namespace zel
