// What the sharpening of RAW data finds on its way, as planes in the folder of the image log.
#pragma once

#include <array>

#include "image/image.h"

namespace zel::sharpening {

enum class Logged : size_t {
  Level,
  Rapc,
  HMix,
  VMix,
  X,
  Amount,
  Detail,
  HBand,
  HHigh,
  VBand,
  VHigh,
  Gained,
  Correction,
  RapcCored,
  HBandCored,
  HHighCored,
  VBandCored,
  VHighCored,
};

// Does nothing while the image log is off.
class DetailLog {
 public:
  explicit DetailLog(const CZelImage& picture);
  bool on() const { return static_cast<bool>(planes_[0]); }

  // `count` values of a row, from column x on. Workers may note different places at the same time.
  template <class Value>
  void Note(Logged what, int32_t x, int32_t y, const Value* values, int32_t count) const {
    if (!on()) return;
    int16_t* row = planes_[static_cast<size_t>(what)]->Samples<int16_t>(0)[y] + x;
    for (int32_t i = 0; i < count; ++i) row[i] = static_cast<int16_t>(values[i]);
  }
  void Write() const;

 private:
  std::array<CZelImage::Ref, static_cast<size_t>(Logged::VHighCored) + 1> planes_;
};

}  // namespace zel::sharpening
