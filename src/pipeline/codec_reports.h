// Reports of the picture codec on their way into the progress of a run.
#pragma once

#include "image/open_picture.h"
#include "run/property_server.h"

namespace zel {

class CodecReports {
 public:
  explicit CodecReports(CZelPropertyServer& run) : run_(run) {
    run_.reports.AddWeight(kWeight);
    ZelComplibInitDecodeCallback(holder, &OnProgress, reinterpret_cast<uint64_t>(this));
  }
  CodecReports(const CodecReports&) = delete;
  CodecReports& operator=(const CodecReports&) = delete;

  ZelComplibCallbacks holder;

 private:
  static constexpr uint32_t kWeight = 20;  // as the decoding step of RAW files

  static uint32_t OnProgress(uint32_t percent, uint64_t context, uint32_t*) {
    CZelPropertyServer& run = reinterpret_cast<CodecReports*>(context)->run_;
    return run.reports.Report(run.progress, kWeight, percent, false);
  }

  CZelPropertyServer& run_;
};

}  // namespace zel
