// What is known about a series of shots that is being stacked. It lies in the host's ZelFSHandler, holds no pointers,
// and can come from a file by way of CZelFocusStackingCache, so nothing in it is believed before it was checked.
#pragma once

#include <cstddef>
#include <vector>

#include "core/object.h"
#include "platform/focusstacking/focus_stacking.h"

// How one shot was brought into the place of the first.
struct ZelFSRegistrationRecord {
  struct Transform {
    uint32_t valid, padding;
    double h[8];  // projective, of which ours use the first six
  };
  Transform transforms[5];            // the first counts
  uint32_t left, top, right, bottom;  // inclusive; of record 0: what all shots cover
  uint32_t areaWord;
  uint8_t areaInUse, padding[3];
  uint32_t gainWord, padding2;
  double gains[28];  // red, green, blue

  static ZelFSRegistrationRecord Of(const zel::stacking::Transform& transform, const zel::stacking::Gain& gain);
  void SetArea(const zel::Rect& area);
  // These throw 96 for what no registration gives.
  zel::stacking::Transform transform() const;
  zel::stacking::Gain gain() const;
  zel::Rect AreaIn(zel::Size picture) const;
};
static_assert(sizeof(ZelFSRegistrationRecord) == 616 && offsetof(ZelFSRegistrationRecord, left) == 360 &&
              offsetof(ZelFSRegistrationRecord, areaInUse) == 380 && offsetof(ZelFSRegistrationRecord, gains) == 392);

namespace zel {

inline constexpr uint32_t kMostStackedShots = 999;

// The head of a handler.
struct SeriesState {
  enum Mode : uint32_t { kNotSet, kAnyShots, kOneSeries };
  uint32_t width, height;  // 0 until the first mask is made
  uint8_t unused[10512];
  Mode mode;
  uint32_t zero;
  uint32_t index;  // of the shot that is being worked on
  uint32_t adjustsGain;
  uint32_t retouching;
  uint32_t padding;
};
static_assert(offsetof(SeriesState, mode) == 10520 && offsetof(SeriesState, index) == 10528 &&
              sizeof(SeriesState) + kMostStackedShots * sizeof(ZelFSRegistrationRecord) == sizeof(ZelFSHandler));

SeriesState SeriesStateOf(const ZelFSHandler& handler);
void Store(ZelFSHandler& handler, const SeriesState& state);
// Both throw 99 for an index that no shot can have.
ZelFSRegistrationRecord RecordOf(const ZelFSHandler& handler, uint32_t index);
void Store(ZelFSHandler& handler, uint32_t index, const ZelFSRegistrationRecord& record);

}  // namespace zel

// Keeps the records of a series from one handler to the next, and in streams.
class CZelFocusStackingCache final : public CZelObject {
 public:
  CZelFocusStackingCache() : CZelObject(kZelObjectType_Object) {}

  // Throws 99 for a handler that counts more shots than it can hold.
  void SetParam(const ZelFSHandler& handler);
  void GetParam(ZelFSHandler& handler) const;

  ZelError Write(CZelStream& stream) override;
  // A failure, and a version that is not known, leave the cache as it was.
  ZelError Read(CZelStream& stream) override;

 private:
  uint32_t adjustsGain_ = 0;
  std::vector<ZelFSRegistrationRecord> records_;
};
