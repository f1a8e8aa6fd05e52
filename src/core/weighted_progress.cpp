/*
 * Stands between an object and the host's callback. Attach and SetTarget save a callback and put
 * OnProgress into the object, and the destructor puts the saved one back. Report turns the
 * percentage of the running step into an overall value by its weight and passes on only values
 * that do not fall.
 */
#include "core/weighted_progress.h"

#include <numeric>

namespace {
constexpr uint32_t kMostRepeats = 10;
}

CZelPluralProgressWrapper::~CZelPluralProgressWrapper() {
  if (hooked_) hooked_->progress = saved_;
}

void CZelPluralProgressWrapper::Attach(CZelObject* object) {
  if (!object) return;
  if (hooked_) hooked_->progress = saved_;  // else a second call for one object would make the wrapper its own target
  hooked_ = object;
  step_ = base_ = repeats_ = 0;
  begun_ = false;
  SetTarget(object->progress);
}

void CZelPluralProgressWrapper::SetStepWeights(std::span<const uint32_t> weights) {
  weights_.assign(weights.begin(), weights.end());
  total_ = std::accumulate(weights.begin(), weights.end(), 0u);
}

void CZelPluralProgressWrapper::SetTarget(const zel::ProgressTarget& target) {
  if (!hooked_) return;
  saved_ = target;
  hooked_->progress = {OnProgress, target.option, this};
}

uint32_t CZelPluralProgressWrapper::OnProgress(uint32_t percent, void* wrapper, uint32_t* stop) {
  return wrapper ? static_cast<CZelPluralProgressWrapper*>(wrapper)->Report(percent, stop) : 0;
}

uint32_t CZelPluralProgressWrapper::Report(uint32_t percent, uint32_t* stop) {
  const uint32_t weight = step_ < weights_.size() ? weights_[step_] : 0;
  // With weights 30 and 70, the second step at 50 gives 70 * 50 / 100 = 35, and base_ adds 30, so
  // the host sees 65. Weights that add up to 0 divide by 100 instead.
  const uint32_t share = weight * percent / (total_ == 0 ? 100 : total_);
  uint32_t overall = passThrough_ ? percent : base_ + share;
  if (percent == 100) {
    // A step after the first has to report something below 100 before its 100 counts; otherwise a
    // repeated end would advance step_ twice.
    if (!begun_ && step_ > 0) return 0;  // the previous step tells its end again
    begun_ = false;
    base_ += weight;
    if (++step_ == weights_.size()) base_ = total_;
    overall = base_;
  } else {
    begun_ = true;
  }
  if (!saved_.function) return 0;

  const auto value = static_cast<int32_t>(overall);
  if (value > last_) repeats_ = 0;
  if (value == last_) ++repeats_;
  // A value passes when it is new and on ten repeats; the eleventh repeat is swallowed.
  if (value < last_ || repeats_ > kMostRepeats) return 0;
  last_ = value;
  const uint32_t answer = saved_.function(overall, saved_.context, stop);
  return stop && *stop == 1 ? uint32_t{kZelError_Stopped} : answer;
}
