// What steps see of a request are the values that its run was made with (imageserver/parameters/develop_request.h). A
// stage that has them see others holds a StageRun, and nothing else writes into the values of a run.
#pragma once

#include "run/property_server.h"

namespace zel {

// At its end the run has the values from before it, also when an exception passes.
class StageRun {
 public:
  explicit StageRun(CZelPropertyServer& run) : values(run.values_), before_(run.values_) {}
  ~StageRun() { values = before_; }
  StageRun(const StageRun&) = delete;
  StageRun& operator=(const StageRun&) = delete;

  RunValues& values;

 private:
  const RunValues before_;
};

}  // namespace zel
