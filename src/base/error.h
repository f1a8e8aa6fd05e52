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

// Three ways to go on after a failure, from the strictest to the most lenient. No result is ever cast away.
// A set of properties may lack the id, its value or the layer for it; any other failure is thrown.
inline void IfHeld(ZelError error) {
  if (error != kZelError_NotSupported && error != kZelError_DataMissing && error != kZelError_PartMissing) Check(error);
}
// A refusal leaves things as they were, and that is a sound answer too. Lack of memory is no refusal: it is thrown.
inline void IfPossible(ZelError error) {
  if (error == kZelError_OutOfMemory) Check(error);
}
// No result depends on the work: a log, a dump, a hint to the system, closing what was only read.
template <class Result>
void BestEffort(Result) noexcept {}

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
