// Spreads the progress of a step's bands over the run: the average of the bands, weighted by the kind of the step.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "run/property_server.h"
#include "step/band.h"

class CZelPropertyServerProgress {
 public:
  CZelPropertyServerProgress(CZelPropertyServer* server, uint32_t weight, bool keepAlive);

  // Before any band runs. The bands must live until ClearBands.
  void SetBands(const std::vector<zel::Band*>& bands);
  void ClearBands() { SetBands({}); }

  ZelError Update(zel::Band& band, double percent);
  ZelError Start();
  ZelError End();
  // Whether the run was stopped, by whomever.
  ZelError StopCode() const;

 private:
  CZelPropertyServer* server_;  // the step that owns this holds the reference
  const uint32_t weight_;
  const bool keepAlive_;
  std::mutex lock_;
  std::vector<zel::Band*> bands_;
  int32_t lastPercent_ = -1;
};
