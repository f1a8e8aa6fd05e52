// Brings a developed picture into its final form: for every new pixel the place in the source is worked out through
// fine rotation and the distortion of the lens, and the source is sampled there.
#pragma once

#include <optional>

#include "proc/lens/resampling.h"
#include "run/geometry/lens_map.h"
#include "step/step.h"

class CZelDistortionCorrectionProc final : public CZelBaseProc {
 public:
  // `area` is the part of the source that the input shows, in pixels of the source.
  CZelDistortionCorrectionProc(zel::ZelRef<CZelPropertyServer> run, const tagZelFRect& area)
      : CZelBaseProc(std::move(run), zel::kStepRGBWb), area_(area) {
    bands.banding = true;
  }

  // Whether the settings ask for the step; 7 where the file lacks what it takes.
  static ZelError IsNeeded(CZelPropertyServer& run, bool& needed);
  // Where in the source the step will look for the requested rectangle; nothing while the lens moves no point.
  static std::optional<tagZelFRect> AreaBehindLens(CZelPropertyServer& run);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { source_ = nullptr; }

 private:
  template <class T>
  ZelError Sample(zel::Band& band) const;

  const tagZelFRect area_;
  zel::ZelRef<CZelImage> source_;
  zel::LensMap lens_;
  zel::PictureMapping mapping_{};  // looks into lens_
  zel::Interpolation interpolation_ = zel::Interpolation::SixTaps;
};
