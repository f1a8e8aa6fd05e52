#include "platform/os/mutex.h"

#include <pthread.h>

#include <cerrno>

namespace zel::platform {

struct Mutex::Block {
  pthread_mutex_t mutex;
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
  while (pthread_mutex_unlock(&block_->mutex) == 0) {
  }
  // Destroying a robust mutex that another thread holds would answer success; only trying tells.
  const int taken = pthread_mutex_trylock(&block_->mutex);
  if (taken == EBUSY) return;  // the block stays for its holder
  if (taken == EOWNERDEAD) pthread_mutex_consistent(&block_->mutex);
  pthread_mutex_unlock(&block_->mutex);
  pthread_mutex_destroy(&block_->mutex);
  delete block_;
}

void Mutex::Lock() {
  if (pthread_mutex_lock(&block_->mutex) == EOWNERDEAD) pthread_mutex_consistent(&block_->mutex);
}

void Mutex::Unlock() { pthread_mutex_unlock(&block_->mutex); }

}  // namespace zel::platform
