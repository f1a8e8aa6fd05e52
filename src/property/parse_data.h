// CZelParseData, what was learnt from the picture file itself: kind, areas, camera, lens and the settings as the camera
// recorded them. The readers of files fill it, every develop step may ask it.
#pragma once

#include "property/property_container.h"

class CZelParseData : public CZelPropertyContainer {
 public:
  // All ids that a file can tell, without a value.
  CZelParseData();

  zel::ZelRef<CZelObject> Clone() const override;
  // What a file says counts as the default value.
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
};
