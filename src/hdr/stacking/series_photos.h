// What opened photos tell about belonging to one series of shots with different focus.
#pragma once

#include <span>

#include "hdr/stacking/series.h"

namespace zel {

// 0; 7 when one of them cannot be stacked at all; 81 when they were not shot alike.
ZelError CanBeStackedTogether(CZelObject& photo, CZelObject& other);
// Whether the camera marked all of them as one series.
bool AreOneSeries(std::span<const ZelRef<CZelObject>> photos);

}  // namespace zel
