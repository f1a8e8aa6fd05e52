// CZelPluralProgressWrapper, one progress for an operation made of several steps. It takes the host's callback over
// from an object, weighs what each step reports, and never lets the host see the progress go back.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "core/arrays.h"

// Destroy it before the object that it was attached to; that gives the object its own callback back.
class CZelPluralProgressWrapper : public CZelObject {
 public:
  CZelPluralProgressWrapper() : CZelObject(kZelObjectType_Object) {}
  ~CZelPluralProgressWrapper() override;

  // From now on, what is reported through the object comes here. Once for each run, before the first report.
  void Attach(CZelObject* object);
  // One weight for each step; the host sees 100 at the end when they add up to 100.
  void SetStepWeights(std::span<const uint32_t> weights);
  void SetStepWeights(const CZelNumberArray& weights) { SetStepWeights(weights.items()); }
  // Reports go to this callback instead of the object's own.
  void SetTarget(const zel::ProgressTarget& target);
  // Hands the percentages of the steps on as they are.
  void SetPassThrough(bool on) { passThrough_ = on; }

  // The callback that the object has meanwhile; the context is the wrapper. Answers 5 when the host wants to stop.
  static uint32_t OnProgress(uint32_t percent, void* wrapper, uint32_t* stop);

 private:
  uint32_t Report(uint32_t percent, uint32_t* stop);

  CZelObject* hooked_ = nullptr;
  zel::ProgressTarget saved_;
  std::vector<uint32_t> weights_{100};
  uint32_t total_ = 100;
  uint32_t step_ = 0;     // the one that runs now
  bool begun_ = false;    // it has reported something below 100
  uint32_t base_ = 0;     // what the steps before it add up to
  int32_t last_ = -1;     // the last value that the host saw,
  uint32_t repeats_ = 0;  // and how often again
  bool passThrough_ = false;
};
