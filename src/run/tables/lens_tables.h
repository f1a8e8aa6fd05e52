// Fills the lens tables of a run from the lens data of the picture.
#pragma once

#include "run/process_data.h"

// What a develop of a RAW file needs: 0 also for a lens without data, which then has no tables.
ZelError BuildLensTables(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind);
// Makes the distortion, vignetting and aberration tables that are missing. 13 when there are no lens data.
ZelError PrepareLensCorrectionData(CZelProcessData& process, ICZelPropertyContainer& settings);

// What a distortion table was made for.
struct ZelDistortionKey {
  double distance;
  double focalLength;
  uint32_t distortionMode;
  uint32_t zero;

  static ZelDistortionKey Of(ICZelPropertyContainer& settings);
};
