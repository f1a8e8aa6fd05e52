// How far a tone mapping has come. Each stage is handed the span of the whole run that it may fill.
#pragma once

#include "core/object.h"

namespace zel::hdr {

class ToneProgress {
 public:
  ToneProgress() = default;  // tells nobody
  explicit ToneProgress(const ProgressTarget& target) : target_(target) {}

  // `percent` of this span. Throws 5 when the host wants to stop.
  void Report(int64_t percent) const {
    uint32_t stop = 0;
    if (target_.function && (target_.function(Overall(percent), target_.context, &stop) != 0 || stop != 0))
      throw CZelException(kZelError_Stopped);
  }
  ToneProgress Span(int64_t from, int64_t to) const {
    ToneProgress span(target_);
    span.from_ = Overall(from), span.to_ = Overall(to);
    return span;
  }

 private:
  uint32_t Overall(int64_t percent) const { return static_cast<uint32_t>(from_ + (to_ - from_) * percent / 100); }

  ProgressTarget target_;
  uint32_t from_ = 0, to_ = 100;
};

}  // namespace zel::hdr
