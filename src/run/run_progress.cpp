#include "base/numbers.h"
#include "run/run_values.h"

namespace zel {
namespace {

// A long step that does not grow still shows life: ten times at once, then ever more rarely.
bool IsKeepAliveBeat(int32_t repeats) {
  return repeats <= 10 || (repeats < 100 ? repeats % 10 == 0 : repeats % 100 == 0);
}

}  // namespace

void RunProgress::AddWeight(uint32_t weight) {
  std::lock_guard guard(lock_);
  if (!off_) totalWeight_ += weight;  // steps that are made meanwhile will never be heard of
}

uint32_t RunProgress::totalWeight() const {
  std::lock_guard guard(lock_);
  return totalWeight_;
}

ZelError RunProgress::stopCode() const {
  std::lock_guard guard(lock_);
  return stopCode_;
}

void RunProgress::SetOff(bool off) {
  std::lock_guard guard(lock_);
  off_ = off;
}

bool RunProgress::off() const {
  std::lock_guard guard(lock_);
  return off_;
}

ZelError RunProgress::Call(const ProgressTarget& target, int32_t percent) {
  lastReported_ = percent;
  uint32_t stop = 0;
  // A function of the host that throws is not called again either.
  const ZelError answer = Guarded(
      [&] { return static_cast<ZelError>(target.function(static_cast<uint32_t>(percent), target.context, &stop)); });
  if (answer != kZelError_None)
    stopCode_ = answer;
  else if (stop == 1)
    stopCode_ = kZelError_Stopped;
  return stopCode_;
}

ZelError RunProgress::Report(const ProgressTarget& target, uint32_t weight, uint32_t percent, bool keepAlive) {
  std::lock_guard guard(lock_);
  if (stopCode_ != kZelError_None) return stopCode_;
  if (off_ || !target.function) return kZelError_None;

  const double total = totalWeight_ ? totalWeight_ : 1;
  const auto now = ToInt(static_cast<double>(weight) * percent / total + accumulated_ + 0.5);
  ZelError result = kZelError_None;
  if (now > lastReported_) {
    repeats_ = 0;
    if (now <= 100) result = Call(target, now);
  } else if (keepAlive && lastReported_ < 100 && IsKeepAliveBeat(++repeats_)) {
    result = Call(target, lastReported_);
  }
  if (percent == 100) accumulated_ += static_cast<double>(weight) * 100 / total;
  return result;
}

}  // namespace zel
