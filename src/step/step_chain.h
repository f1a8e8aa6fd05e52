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

  // The picture of the last step, which may be the source itself. The first failing step ends the run: its code is
  // thrown.
  ZelRef<CZelImage> Run(CZelImage& source) {
    for (size_t i = 0; i < steps_.size(); ++i) Check(steps_[i]->Execute(i == 0 ? &source : nullptr));
    CZelImage* made = steps_.back()->outputImage();
    if (!made) throw CZelException(kZelError_OutOfMemory);
    return ZelRef<CZelImage>::Retain(made);
  }

 private:
  const ZelRef<CZelPropertyServer> run_;
  std::vector<ZelRef<CZelBaseProc>> steps_;
};

}  // namespace zel
