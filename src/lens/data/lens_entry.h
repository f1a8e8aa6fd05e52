// Which points correct the lens of a picture: those that the camera sent along, else those of the lens data. And what
// the lens data make of the distance setting.
#pragma once

#include "lens/data/lens_data_block.h"
#include "lens/lens_description.h"

namespace zel {

ZelLensDataQuery BuildLensDataQuery(const ZelLensDescription& description);

// False when there are none that count; the entry is then not to be used.
bool GetLensEntry(ICZelPropertyContainer& source, const ZelLensDescription& description, ZelLensEntry* entry);

// kZelPropertyLensDataFlags
struct ZelLensDataFlags {
  uint32_t isSpecialLens = 0;
  uint32_t distanceMatters = 0;
  uint32_t specialWords[2] = {};
};

}  // namespace zel

namespace zel::prop {
inline constexpr auto LensDataFlags = RecordProperty<ZelLensDataFlags, kZelPropertyLensDataFlags>();
}

namespace zel {

struct ZelLensDataDefaults {
  double distance = 10.0;  // where kZelPropertySubjectDistance starts
  ZelLensDataFlags flags;
};
// Also puts the focus position that belongs to that distance into the description.
ZelLensDataDefaults EvaluateLensDataDefaults(ZelLensDescription& description, bool hasStoredEntry,
                                             uint32_t recordedDistance);

}  // namespace zel
