// Brightens a picture towards its corners by as much as the lens darkened it. Works on linear light: colour planes with
// or without luminance, or the balanced mosaic.
#pragma once

#include <optional>

#include "lens/radial_table.h"
#include "proc/raw/raw_values.h"
#include "step/step.h"

namespace zel {

// The gains of the correction for the pixels of one picture.
class VignettingGains {
 public:
  VignettingGains() = default;
  // For a picture whose valid rectangle begins at `corner`; `scale` as for the step. Throws the code of a failure.
  VignettingGains(CZelPropertyServer& run, tagZelFPoint corner, bool mosaic, std::optional<double> scale = {});

  bool empty() const { return table_.empty(); }  // there is nothing to correct
  void FillRow(int32_t y, float* gains, int32_t width) const;

 private:
  RadialTable table_;
  tagZelFPoint centre_{};  // in pixels of the planes
};

}  // namespace zel

class CZelVignettingCorrectionProc final : public CZelBaseProc {
 public:
  // `scale` is for a picture of the whole photo in a size of its own: its pixels for each of the sensor.
  explicit CZelVignettingCorrectionProc(zel::ZelRef<CZelPropertyServer> server, std::optional<double> scale = {});

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  void CorrectRow(zel::Band& band, int32_t y, const float* gains) const;

  const std::optional<double> scale_;
  zel::VignettingGains gains_;
  zel::CellValues black_{};
  bool inPlace_ = false;
};
