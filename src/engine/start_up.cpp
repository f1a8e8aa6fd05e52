#include "engine/start_up.h"

#include <array>
#include <memory>

#include "base/error.h"
#include "engine/core.h"

namespace {

struct StartStep {
  const char* name;
  ZelError (*start)();
  void (*stop)();    // harmless when the step was never started
  size_t stopPlace;  // shutdown has an order of its own
};

// In the order of starting.
constexpr std::array<StartStep, 0> kStartSteps{};

std::unique_ptr<CZelCore> core;  // the host starts and stops while no other call is under way

void StopEverything() {
  for (size_t place = 1; place <= std::size(kStartSteps); ++place)
    for (const StartStep& step : kStartSteps)
      if (step.stopPlace == place && step.stop) step.stop();
}

}  // namespace

CZelCore* ZelGetCoreObject() { return core.get(); }

ZelError zel::StartLibrary() {
  if (core) return kZelError_NotInitialized;
  core = std::make_unique<CZelCore>();  // steps hand out callbacks that ask for it
  for (const StartStep& step : kStartSteps) {
    const ZelError failed = Guarded(step.start);
    if (failed == kZelError_None) continue;
    StopEverything();
    core.reset();
    return failed;
  }
  return kZelError_None;
}

ZelError zel::StopLibrary() {
  StopEverything();
  core.reset();
  return kZelError_None;
}

void zel::HookObjectRegistry() {}
