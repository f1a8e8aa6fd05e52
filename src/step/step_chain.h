// A short, fixed run of steps: each gets the picture of the one before it.
#pragma once

#include <utility>
#include <vector>

#include "step/step.h"

namespace zel {

class StepChain {
 public:
  explicit StepChain(ZelRef<CZelPropertyServer> run) : run_(std::move(run)) { Add<CZelThroughProc>(); }

  template <class Step, class... Arguments>
  Step& Add(Arguments&&... arguments) {
    auto step = MakeZel<Step>(run_, std::forward<Arguments>(arguments)...);
    Step& added = *step;
    Add(std::move(step));
    return added;
  }
  void Add(ZelRef<CZelBaseProc> step) {
    if (!steps_.empty()) steps_.back()->LinkTo(step.get());
    steps_.push_back(std::move(step));
  }

  // The first failing step ends the run; `output` then keeps what it held. It may hold `source`.
  ZelError Run(CZelImage& source, ZelRef<CZelImage>& output) {
    for (size_t i = 0; i < steps_.size(); ++i)
      if (const ZelError error = steps_[i]->Execute(i == 0 ? &source : nullptr); error != kZelError_None) return error;
    if (CZelImage* made = steps_.back()->outputImage()) output = ZelRef<CZelImage>::Retain(made);
    return kZelError_None;
  }

 private:
  const ZelRef<CZelPropertyServer> run_;
  std::vector<ZelRef<CZelBaseProc>> steps_;
};

}  // namespace zel
