#include "os/mutex.h"

#include <pthread.h>

#include <atomic>
#include <cerrno>

namespace zel::os {

// The owner is known here too, so that a wrong unlock never reaches the system.
struct Mutex::Block {
  pthread_mutex_t mutex;
  std::atomic<pthread_t> owner{};
  int depth = 0;

  void Taken(int result) {
    if (result == EOWNERDEAD) {
      pthread_mutex_consistent(&mutex);
      depth = 0;
    }
    owner = pthread_self();
    ++depth;
  }
  bool GiveBack() {
    if (!pthread_equal(owner, pthread_self())) return false;
    if (--depth == 0) owner = pthread_t{};
    return pthread_mutex_unlock(&mutex) == 0;
  }
};

Mutex::Mutex() : block_(new Block) {
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
  pthread_mutex_init(&block_->mutex, &attributes);
  pthread_mutexattr_destroy(&attributes);
}

Mutex::~Mutex() {
  while (block_->GiveBack()) {
  }
  // Destroying a robust mutex that another thread holds would answer success; only trying tells.
  const int result = pthread_mutex_trylock(&block_->mutex);
  if (result != 0 && result != EOWNERDEAD) return;  // the block stays for its holder
  block_->Taken(result);
  block_->GiveBack();
  pthread_mutex_destroy(&block_->mutex);
  delete block_;
}

void Mutex::Lock() { block_->Taken(pthread_mutex_lock(&block_->mutex)); }

void Mutex::Unlock() { block_->GiveBack(); }

}  // namespace zel::os
