// For work that other steps do on the way.
#pragma once

#include "step/step_chain.h"

namespace zel {

// While one of these lives the host hears nothing: the share of such work was not known when the run began to count.
class SilentProgress {
 public:
  explicit SilentProgress(CZelPropertyServer& run) : reports_(run.reports), wasOff_(reports_.off()) {
    reports_.SetOff(true);
  }
  ~SilentProgress() { reports_.SetOff(wasOff_); }
  SilentProgress(const SilentProgress&) = delete;
  SilentProgress& operator=(const SilentProgress&) = delete;

 private:
  RunProgress& reports_;
  const bool wasOff_;
};

// The picture that one step silently makes of another, which stays as it is. Throws the code of a failure.
template <class Step, class... Arguments>
ZelRef<CZelImage> RunInnerStep(CZelPropertyServer& run, CZelImage& picture, Arguments&&... arguments) {
  const SilentProgress silent(run);
  StepChain chain(ZelRef<CZelPropertyServer>::Retain(&run));
  chain.Add<Step>(std::forward<Arguments>(arguments)...);
  return chain.Run(*CZelImage::CreateView(picture));
}

}  // namespace zel
