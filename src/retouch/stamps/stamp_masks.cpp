/*
 * Turns a distance from the middle of a brush into a weight; the grid of these weights is built on
 * first demand and dropped when a parameter really changes, which ends references to it.
 */
#include "retouch/stamps/stamp_masks.h"

#include <cmath>

using namespace zel;

const WeightGrid& ZelBrushMask::Weights() {
  if (!weights_) weights_ = WeightGrid::Round(radius(), [this](double distance) { return WeightAt(distance); });
  return *weights_;
}

void ZelBrushMask::Set(uint32_t& parameter, uint32_t value) {
  if (parameter != value) weights_.reset();
  parameter = value;
}

uint16_t CZelStampMask::WeightAt(double distance) const {
  // With size 10 the weight is full up to distance 10, half at 10.5 and 0 from 11 on.
  if (shape_ == kHard) return RoundToInt<uint16_t>(std::clamp(size_ + 1.0 - distance, 0.0, 1.0) * kFullWeight);
  if (shape_ != kSoft || size_ == 0) return 0;
  const auto edge = static_cast<double>(radius());
  const double sigmas = 4 * distance / edge;
  return sigmas < edge + 1 ? RoundToInt<uint16_t>(std::exp(-sigmas * sigmas / 2) * kFullWeight) : 0;
}

uint16_t CZelStampGainMask::WeightAt(double distance) const {
  // Also keeps the division below from a zero: with size or strength 0 the radius equals the size,
  // so nothing gets that far.
  if (distance <= size_) return kFullWeight;
  return distance <= static_cast<double>(radius()) ? SoftEdgeWeight((distance - size_) / (strength_ / 100.0 * size_))
                                                   : 0;
}
