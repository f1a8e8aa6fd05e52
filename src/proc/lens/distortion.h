// Brings a developed picture into its final form: for every new pixel the place in the source is worked out through
// fine rotation, and the source is sampled there. Lens distortion is not corrected yet.
#pragma once

#include "base/plane.h"
#include "step/step.h"

namespace zel {

// Where the pixels of a new picture lie in the old one: column x, row y at start + x * column + y * row.
struct PictureMapping {
  tagZelFPoint start, column, row;
  tagZelFRect photo;  // the edges of the whole source in the same measure; the old picture may be a piece of it
};

// One row of up to four channels, columns 0 to `width`. Pixels outside the photo are black; those that only
// lie outside the old picture repeat its edge.
template <class T>
void SampleMappedRow(const Plane<const T> (&from)[4], T* const (&to)[4], int32_t channels, int32_t y, int32_t width,
                     const PictureMapping& mapping);

}  // namespace zel

class CZelDistortionCorrectionProc final : public CZelBaseProc {
 public:
  // `area` is the part of the source that the input shows, in pixels of the source.
  CZelDistortionCorrectionProc(zel::ZelRef<CZelPropertyServer> run, const tagZelFRect& area)
      : CZelBaseProc(std::move(run), zel::kStepRGBWb), area_(area) {
    bands.banding = true;
  }

  // Whether the settings ask for the step; 7 where they ask for more than it does.
  static ZelError IsNeeded(CZelPropertyServer& run, bool& needed);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage*) override { source_ = nullptr; }

 private:
  template <class T>
  ZelError Sample(zel::Band& band) const;

  const tagZelFRect area_;
  zel::ZelRef<CZelImage> source_;
  zel::PictureMapping mapping_{};
};
