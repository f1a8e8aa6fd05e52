/*
 * Turns the percentages of a step's bands into reports to the property server. The constructor
 * registers the step's weight, Start reports 0, Update the average of the bands and End 100; lock_
 * guards the bands and the last value sent.
 */
#include "step/step_progress.h"

#include "base/numbers.h"
#include "base/parallel.h"

CZelPropertyServerProgress::CZelPropertyServerProgress(CZelPropertyServer* server, uint32_t weight, bool keepAlive)
    : server_(server), weight_(weight), keepAlive_(keepAlive) {
  if (server_) server_->reports.AddWeight(weight_);
}

void CZelPropertyServerProgress::SetBands(const std::vector<zel::Band*>& bands) {
  std::lock_guard guard(lock_);
  bands_ = bands;
}

ZelError CZelPropertyServerProgress::StopCode() const { return server_ ? server_->reports.stopCode() : kZelError_None; }

// StopCode is called with lock_ held here, so it must not take the lock itself.
ZelError CZelPropertyServerProgress::Update(zel::Band& band, double percent) {
  if (!server_) return kZelError_None;
  std::lock_guard guard(lock_);
  band.percent_ = percent;
  if (zel::IsWorker()) return StopCode();  // the calling thread reports, with its own bands
  double sum = 0;
  for (const zel::Band* each : bands_) sum += each->percent_;
  // Two bands at 50 and 25 give 37.5, which becomes 38. An average that has not grown is sent
  // again only with keepAlive_, and only below 100.
  const int32_t average = zel::ToInt(sum / static_cast<double>(bands_.empty() ? 1 : bands_.size()) + 0.5);
  const bool grew = average > lastPercent_;
  if (average > 100 || average < 0 || (!grew && (!keepAlive_ || average >= 100))) return StopCode();
  lastPercent_ = average;
  return server_->reports.Report(server_->progress, weight_, static_cast<uint32_t>(average), keepAlive_);
}

ZelError CZelPropertyServerProgress::Start() {
  if (!server_) return kZelError_None;
  std::lock_guard guard(lock_);
  if (lastPercent_ >= 0) return StopCode();
  lastPercent_ = 0;
  return server_->reports.Report(server_->progress, weight_, 0, false);
}

ZelError CZelPropertyServerProgress::End() {
  if (!server_) return kZelError_None;
  std::lock_guard guard(lock_);
  if (lastPercent_ >= 100) return StopCode();
  lastPercent_ = 100;
  return server_->reports.Report(server_->progress, weight_, 100, false);
}
