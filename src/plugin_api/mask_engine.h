/*
 * The C interface between the engine and a mask engine: the optional module "RMX.so", which makes a mask of a developed
 * picture and the two maps of its second photodiodes. It is looked for at the first picture that wants a mask, in the
 * folder that the text file "Extension/Wexo2Module.ini" beside the library names with a line
 *
 *     InstallPath=/opt/masks/
 *
 * What follows the last separator is left out; a path that is not absolute counts from the folder "Extension".
 */
#ifndef ZEL_PLUGIN_API_MASK_ENGINE_H
#define ZEL_PLUGIN_API_MASK_ENGINE_H

#include "ZelCore.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RMXImage {
  uint32_t width, height;
  uint64_t rowBytes;
  uint32_t channels, bitsPerSample; /* maps: 1 and 8; the picture: 3 and 16 */
  uint32_t interleaved;             /* 1 for the picture */
  uint32_t colorCode;               /* 0 sRGB, 1 Adobe RGB, 3 anything else */
  uint64_t reserved;
  void* pixels;
} RMXImage;

/* The shot and its maps. Hosts get the same with the mask, as kZelPropertyRunSpecialProcessingRecord. */
typedef struct RMXShot {
  const ZelWChar* path;     /* null for a photo in memory */
  uint32_t constants[5];    /* 1, 1, 7, 7, 38 */
  uint32_t focusShift;      /* the value of the shift map that is meant to be sharp */
  int32_t lowestShift;      /* in pixels, at the two ends of the shift map */
  int32_t highestShift;     /* they are -6 and 6 */
  uint32_t reserved40;      /* 0 */
  uint32_t highestMapValue; /* 255 */
  uint32_t apertureFactor;  /* in millionths, how far apart the two halves of the light are; 0 when not known */
  uint32_t pixelPitch;      /* nanometres */
  tagZelRational fNumber;
  uint32_t iso;
  uint8_t reserved[124];
} RMXShot;

/* An engine whose version is below 0x10000 is not used. */
ZEL_API uint32_t RMX_GetEngineVersion(uint32_t* version);

/*
 * Fills `mask` and answers 0; one call at a time. All four have the same size. `shift`: 128 is in focus. `certainty`:
 * 0 to 255, how sure the shift is. `hdr`: the 160 bytes of kZelPropertyRunHDRInformation for HDR output, else null.
 */
ZEL_API uint32_t RMX_CalculateRMXMask(const RMXImage* shift, const RMXImage* mask, const RMXImage* certainty,
                                      const RMXImage* picture, const RMXShot* shot, const void* hdr);

#ifdef __cplusplus
}
static_assert(sizeof(RMXImage) == 48 && offsetof(RMXImage, pixels) == 40);
static_assert(sizeof(RMXShot) == 192 && offsetof(RMXShot, focusShift) == 28 && offsetof(RMXShot, iso) == 64);
#endif
#endif
