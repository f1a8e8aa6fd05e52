// Lens ids as cameras record them and as the lens data are filed. Several lenses share an id, and some have one for
// each position of a built-in teleconverter.
#pragma once

#include <cstdint>

namespace zel {

// Focal lengths in mm; the shorter one is 0 for a lens that has only one.
uint32_t RemapLensId(uint32_t lensId, uint16_t minFocal, uint16_t maxFocal, uint32_t modelId);

struct ZelShotLens {
  uint32_t lensId;
  uint16_t minFocal, maxFocal;
  double focalLength;
};
// Corrects what the camera recorded by the state that the lens was in: its widest aperture, which tells a
// teleconverter, and the position of its zoom ring.
void ResolveLensVariant(ZelShotLens& lens, uint32_t modelId, uint16_t apertureCode, uint16_t lensStateWord,
                        uint16_t focalPositionIndex);

// 1, 3, 5 or 6; 0 for an unknown one.
uint32_t MapLensTypeCode(uint32_t modelId, uint16_t code);

}  // namespace zel
