// The lock behind every lock object: one thread may take it again and again, and giving back what one does not hold
// does nothing. A thread that ends while it holds the lock does not stop the others.
#pragma once

namespace zel::os {

class Mutex {
 public:
  Mutex();
  ~Mutex();  // gives back what this thread still holds
  Mutex(const Mutex&) = delete;
  Mutex& operator=(const Mutex&) = delete;

  void Lock();
  void Unlock();

 private:
  struct Block;
  Block* block_;  // on its own, because it must outlive this object while another thread holds it
};

}  // namespace zel::os
