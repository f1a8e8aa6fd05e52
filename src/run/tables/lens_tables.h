// Fills the lens tables of a run from the lens data of the picture.
#pragma once

#include "run/process_data.h"

namespace zel {

// What a develop of a RAW file needs: 0 also for a lens without data, which then has no tables.
ZelError BuildLensTables(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind);
// Makes the distortion table if it is missing. 13 when there are no lens data.
ZelError PrepareLensCorrectionData(CZelProcessData& process, ICZelPropertyContainer& settings);

}  // namespace zel

// What the tables of a lens were made for: all settings that choose a record of the lens data, or a place in it.
struct ZelDistortionKey {
  double distance;
  double focalLength;
  uint32_t distortionMode;
  uint32_t assumedLensType;

  static ZelDistortionKey Of(ICZelPropertyContainer& settings);
};
