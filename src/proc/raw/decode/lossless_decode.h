// The first step for OR2 files: their RAW data as one plane of samples on a 14-bit scale, green first in the first row.
#pragma once

#include <optional>

#include "property/image_area_record.h"
#include "step/step.h"

class CZelLosslessDecodeProc final : public CZelBaseProc {
 public:
  explicit CZelLosslessDecodeProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepLosslessDecode) {}

  tagZelSize GetOutputSize() const override;

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  zel::ZelRef<CZelImage> Decode(zel::Band& band, bool& fromLogFile) const;

  zel::PlaneBuffer<uint8_t> stream_;
  uint64_t streamBytes_ = 0;
  tagZelSize size_{};
  std::optional<ZelImageAreaRecord> supplied_;  // a plug-in has the mosaic
};
