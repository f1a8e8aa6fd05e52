// Noise reduction of RAW pictures that are not demosaiced at full quality: those at half size and less, quick ones of
// several frames, and thumbnails of very high sensitivity.
#pragma once

#include <optional>

#include "proc/detail/raw_noise/pony_filters.h"
#include "step/step.h"

// Takes and makes luma with two colour differences; thumbnails come as red, green and blue, and leave with a border
// around their valid rectangle. Hands its input on when both levels are 0, and for small RAW data.
class CZelPonyProc final : public CZelBaseProc {
 public:
  // `strengthOffset` is added to both levels.
  explicit CZelPonyProc(zel::ZelRef<CZelPropertyServer> server, double strengthOffset = 0)
      : CZelBaseProc(std::move(server), zel::kStepPony), strengthOffset_(strengthOffset) {}

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { source_ = nullptr; }

  const double strengthOffset_;
  zel::ZelRef<CZelImage> source_;
  std::optional<zel::PonyFilters> filters_;  // none: nothing to do
};

namespace zel {

// The quick demosaicing leaves more noise than the one at half size, so the step is made stronger behind it.
double PonyOffsetAtFullSize(CZelPropertyServer& run);

}  // namespace zel
