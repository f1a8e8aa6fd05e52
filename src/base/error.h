// Result codes as exceptions and back. Whatever makes or loads something throws CZelException; operations of objects
// answer a ZelError. Check() turns a code into the exception, Guarded() everything thrown into a code.
#pragma once

#include <exception>
#include <new>
#include <stdexcept>
#include <utility>

#include "ZelCore.h"

class CZelException : public std::exception {
 public:
  explicit CZelException(ZelError code) : code_(code) {}
  ZelError code() const { return code_; }

 private:
  ZelError code_;
};

namespace zel {

inline void Check(ZelError error) {
  if (error != kZelError_None) throw CZelException(error);
}

// The code for the exception that is being handled; call it inside a catch block only.
inline ZelError CodeOfCurrentException() noexcept {
  try {
    throw;
  } catch (const CZelException& e) {
    return e.code();
  } catch (const std::bad_alloc&) {
    return kZelError_OutOfMemory;
  } catch (const std::length_error&) {
    return kZelError_OutOfMemory;
  } catch (...) {
    return kZelError_NotInitialized;
  }
}

// Runs `work` (which answers a ZelError) and turns whatever it throws into a code.
template <class Work>
ZelError Guarded(Work&& work) noexcept {
  try {
    return std::forward<Work>(work)();
  } catch (...) {
    return CodeOfCurrentException();
  }
}

}  // namespace zel
