// What every exported function does before and after the one call into the engine: refuse null pointers, clear the
// outputs, answer when the library is not started, and turn exceptions into codes.
#pragma once

#include <type_traits>

#include "ZelCore.h"
#include "api/export_table.h"
#include "base/call_scope.h"
#include "base/error.h"
#include "engine/core.h"

namespace zel {

template <class T>
bool IsNothing(const T& argument) {
  if constexpr (std::is_pointer_v<T> || std::is_integral_v<T>) {
    return !argument;
  } else {
    return false;
  }
}

template <class T>
void ClearOutput(const T& argument) {
  if constexpr (requires { *argument = {}; })
    if (argument) *argument = {};
}

// 98, 96 or 0; on 0 the outputs are cleared. Outputs that answer 98 are cleared before the other tests.
template <class... Args>
ZelError TestArguments(const Export& row, const Args&... args) {
  const auto clear = [&]([[maybe_unused]] uint32_t places) {
    (((places >>= 1) & 1 ? ClearOutput(args) : void()), ...);
  };
  uint32_t nulls = 0;
  [[maybe_unused]] uint32_t place = 1;
  ((place <<= 1, nulls |= IsNothing(args) ? place : 0), ...);
  if (nulls & row.refusedOutputs) return kZelError_NullOutput;
  clear(row.outputs & row.refusedOutputs);
  if (nulls & row.refused) return kZelError_NullPointer;
  clear(row.outputs);
  return kZelError_None;
}

// Calls a function that works without a core.
template <class Function, class... Args>
ZelError Serve(const Export& row, Function&& function, Args... args) {
  if (const ZelError refused = TestArguments(row, args...); refused != kZelError_None) return refused;
  const OrdinaryArithmetic arithmetic;
  return Guarded([&] { return function(args...); });
}

// Calls an operation of the core when `valid`; else 96, also without a core.
template <class Result, class... Parameters, class... Args>
Result ForwardIf(bool valid, const Export& row, Result (CZelCore::*operation)(Parameters...), Args... args) {
  if (const ZelError refused = TestArguments(row, args...); refused != kZelError_None)
    return static_cast<Result>(refused);
  if (!valid) return static_cast<Result>(kZelError_NullPointer);
  CZelCore* core = ZelGetCoreObject();
  if (!core) return static_cast<Result>(row.withoutCore);
  const CallScope call;
  return static_cast<Result>(Guarded([&] { return static_cast<ZelError>((core->*operation)(args...)); }));
}

template <class Result, class... Parameters, class... Args>
Result Forward(const Export& row, Result (CZelCore::*operation)(Parameters...), Args... args) {
  return ForwardIf(true, row, operation, args...);
}

}  // namespace zel
