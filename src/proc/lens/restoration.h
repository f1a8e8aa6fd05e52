// Takes the blur of the lens out of the decoded mosaic, before anything else is done with it. The result takes the
// place of the decoded source: it has the same size, and is restored as far as the develop of `area` will look.
#pragma once

#include <optional>

#include "proc/lens/deconvolution.h"
#include "step/step.h"

class CZelCVXProc final : public CZelBaseProc {
 public:
  // `area` counts from the corner of the photo.
  CZelCVXProc(zel::ZelRef<CZelPropertyServer> server, const tagZelFRect& area)
      : CZelBaseProc(std::move(server), zel::kStepCVX), area_(area) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  const tagZelFRect area_;
  std::optional<zel::Deconvolution> filter_;  // none for a lens without data
};
