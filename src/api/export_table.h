// One table of all exported functions. It feeds the guard, the list of symbols for the linker (exports.map, compared
// by a test) and the test that gives every function a null in every place that refuses one.
#pragma once

#include <cstdint>
#include <string_view>

namespace zel {

// A set of arguments by their places, counted from 1.
template <class... Places>
consteval uint16_t At(Places... places) {
  return static_cast<uint16_t>((0u | ... | (1u << places)));
}

inline constexpr uint32_t kWorks = 0xFFFFFFFE;  // the function does its job without a core

struct Export {
  std::string_view name;
  uint16_t ordinal;             // the number by which hosts of other systems know the function
  uint16_t refused = 0;         // arguments that answer 96 when they are null
  uint16_t refusedOutputs = 0;  // arguments that answer 98 when they are null or 0; tested first
  uint16_t outputs = 0;         // arguments that are set to null or zero before anything can fail
  uint32_t withoutCore = 2;     // the answer before ZelInitializeSDK and after ZelTerminateSDK
};

inline constexpr Export kExports[] = {
#define EXPORT(function, number, ...) {.name = #function, .ordinal = number __VA_OPT__(, ) __VA_ARGS__},
#include "api/exports.inc"
#undef EXPORT
};

// The row of a function; a wrong name does not compile.
consteval Export Row(std::string_view name) {
  for (const Export& row : kExports)
    if (row.name == name) return row;
  throw "no such function";
}

}  // namespace zel
