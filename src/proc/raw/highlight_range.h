// Brings back highlights where the range of the picture reaches above what its sensor can hold: a channel that clips is
// led towards the brighter ones, and green is made from red and blue. Full-quality demosaicing uses HighlightRange by
// itself; the other chains have a step for it.
#pragma once

#include <optional>
#include <span>

#include "base/plane_memory.h"
#include "proc/raw/raw_values.h"
#include "step/step.h"

namespace zel {

class HighlightRange {
 public:
  // Whether the white level of the run asks for it.
  static bool IsNeeded(CZelPropertyServer& run);
  // Thumbnails and a few older cameras have simpler rules, without a white balance of their own.
  static bool IsSimple(CZelPropertyServer& run);

  // `gains`: the white balance that is in the data. Thumbnails come without white balance and hold no values below 0.
  // `highest`: where the data were cut before, if anywhere.
  using Colours = std::array<int32_t, 3>;
  HighlightRange(CZelPropertyServer& run, const CellValues& gains, bool thumbnail,
                 const Colours& highest = {65535, 65535, 65535});

  // Where red, green and blue clip in data with this white balance.
  static Colours ClipLevels(CZelPropertyServer& run, const CellValues& gains, bool simple, int32_t offset = 2048);

  // Red, green, blue and luminance; `out` may be `in`. Values from 63488 on are negative ones. Without a luminance in
  // the input it comes from the colours.
  void Apply(const Plane<const uint16_t> (&in)[4], const Plane<uint16_t> (&out)[4], const Rect& area) const;

 private:
  struct Pixel {
    int32_t red, green, blue;
  };
  // A share for each value of a channel: none below 0, and the last one for all that are higher.
  class Shares {
   public:
    std::span<double> Clear(int32_t count);  // from 1 to 65536 of them
    double At(int32_t value) const { return value < 0 ? 0 : values_[static_cast<size_t>(std::min(value, last_))]; }

   private:
    PlaneBuffer<double> values_;
    int32_t last_ = 0;
  };
  // How far a channel goes towards a brighter one, by its own value up to where it clips.
  struct Ramp : Shares {
    int32_t clip = 0;
  };
  void MakeRamp(Ramp& ramp, double widthBlend, bool raised, double strength) const;
  PlaneBuffer<uint16_t> MakeCalmTable(const Ramp& ramp) const;
  bool IsCalm(int32_t red, int32_t green, int32_t blue, int32_t spread) const;
  void ApplyToEach(const Plane<const uint16_t> (&in)[4], const Plane<uint16_t> (&out)[4], int32_t y, int32_t left,
                   int32_t right) const;
  bool MayBeCalm(const Plane<const uint16_t> (&in)[4]) const;
  Pixel Restore(Pixel pixel) const;
  Pixel RestoreSimply(Pixel pixel) const;
  void Extend(Pixel& pixel) const;
  double GreenShare(int32_t green) const;

  bool simple_ = false, scalesRamps_ = true;
  int32_t offset_ = 2048;
  int32_t white_ = 0;  // of the picture, on 14 bits
  int32_t cap_ = 0;
  int32_t redLevel_ = 1024, blueLevel_ = 1024;  // 1/1024, for thumbnails that lack their white balance
  Ramp red_, green_, blue_;
  Shares redFromGreen_, blueFromGreen_;
  bool blendsRatio_ = false;
  double redLed_[2]{}, blueLed_[2]{};  // upper and lower limit
  // By stored value of each channel: pixels whose channels lie closer together keep their values. Entries never rise.
  PlaneBuffer<uint16_t> calm_[3];
};

}  // namespace zel

// In previews for the screen it first gives the data the white balance of the moment.
class CZelHighlightRangeCorrectionProc final : public CZelBaseProc {
 public:
  explicit CZelHighlightRangeCorrectionProc(zel::ZelRef<CZelPropertyServer> server, bool thumbnail = false);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Finish(CZelImage* input) override;

 private:
  struct Rebalance {
    std::array<float, 3> ratios;
    std::array<int32_t, 3> clips;
  };
  static void RebalanceRow(Rebalance rebalance, std::array<const uint16_t*, 4> in, std::array<uint16_t*, 4> out,
                           int32_t width);

  const bool thumbnail_;
  std::optional<Rebalance> rebalance_;
  std::unique_ptr<zel::HighlightRange> range_;  // none: the picture passes unchanged
};
