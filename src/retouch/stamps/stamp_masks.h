// The brushes of copy stamps. Their weights are worked out when they are first needed and kept until the brush changes.
#pragma once

#include <optional>

#include "retouch/weight_grid.h"

class ZelBrushMask {
 public:
  // From the middle to the edge of the square that it can touch. Look at it before asking for the weights.
  virtual int64_t radius() const = 0;
  // Its lines are painted in one sweep, not dab by dab.
  virtual bool IsHard() const { return false; }
  virtual bool IsEmpty() const { return false; }
  bool HasWeights() const { return weights_.has_value(); }
  const zel::WeightGrid& Weights();

 protected:
  ~ZelBrushMask() = default;
  virtual uint16_t WeightAt(double distance) const = 0;
  void Set(uint32_t& parameter, uint32_t value);

 private:
  std::optional<zel::WeightGrid> weights_;
};

// For stamps within one picture.
class CZelStampMask final : public ZelBrushMask {
 public:
  enum Shape : uint32_t { kSoft = 0, kHard = 1 };
  // `size` is the radius of the hard brush; the soft one has all but faded there.
  void SetParams(uint32_t shape, uint32_t size) { Set(shape_, shape), Set(size_, size); }
  uint32_t shape() const { return shape_; }
  uint32_t size() const { return size_; }

  static constexpr int64_t RadiusOf(uint32_t size) { return 3 * int64_t{size} / 2; }
  int64_t radius() const override { return RadiusOf(size_); }
  bool IsHard() const override { return shape_ != kSoft; }
  bool IsEmpty() const override { return shape_ == kSoft && size_ == 0; }

 private:
  uint16_t WeightAt(double distance) const override;
  uint32_t shape_ = kSoft, size_ = 0;
};

// For stamps from a second picture.
class CZelStampGainMask final : public ZelBrushMask {
 public:
  // Full up to the radius `size`, with a soft edge of `strength` percent of that around it.
  void SetParams(uint32_t size, uint32_t strength) { Set(size_, size), Set(strength_, strength); }
  uint32_t size() const { return size_; }
  uint32_t strength() const { return strength_; }

  int64_t radius() const override { return static_cast<int64_t>(size_ + uint64_t{strength_} * size_ / 100); }

 private:
  uint16_t WeightAt(double distance) const override;
  uint32_t size_ = 32, strength_ = 100;
};
